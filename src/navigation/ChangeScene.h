#pragma once
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>

#include "describe/Enums.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::navigation {

// Opens and closes screens: each is a scene of its own.
//
//   ChangeScene::LoadScene(ChangeScene::Friends, true, true);
//
// What is open is asked of the engine, so it counts however it was loaded. Buttons in scene files use the
// component of the same name.
//
// A new screen is a file in data/scenes, with a place at the end of order.json there, and a member below with
// its name at the end of this file. Its components are made known in scenes/Components.cpp.
class ChangeScene {
 public:
  // The scene is named like its member, in lower case: "mainmenu".
  enum LoadableScene : int {
    NONE = 0,
    loadingAssets = 1,
    main = 2,  // what stays while the others come and go
    MainMenu = 3,
    ingame = 4,
    findingGame = 5,
    Settings = 6,
    Friends = 7,
    postgame = 8,
    maptips = 9,
    updateApp = 10,
    Shop = 11,
    softRestart = 12,
    maintenance = 13,
    AdInfoOverlay = 15,
    Customize = 16,
    Clan = 17,
    Quests = 18,
    Social = 19,
    PlayerProfile = 21,
    Leagues = 22,
    BattlePass = 23,
    ScheduledDeletion = 24,
    News = 25,
    Support = 26,
    LevelUp = 27,
    ChooseName = 28,
    GDPR = 29,
    Report = 30,
    RegionWarning = 31,
    RateTheApp = 32,
    Progression = 33,
    Farm_solo = 34,  // levels of matches, beside ingame
    Farm_team = 35,
    Canyon_solo = 36,
    Canyon_team = 37,
    Onboarding_solo = 38,
    Onboarding_team = 39,
    CustomizeGacha = 40,
    ShopGacha = 41,
    ItemReward = 42,
  };

  // Beside the others (additive) or in their place, with the next frame. False, and nothing happens, when it
  // is open already.
  static bool LoadScene(LoadableScene scene, bool additive);
  // The device's back key closes it.
  static void LoadScene(LoadableScene scene, bool additive, bool removeOnAndroidBackButton);
  static void UnloadScene(LoadableScene scene);
  // For screens that close themselves.
  static void UnloadSceneOf(const Component& component);
  static void LoadMainMenu() { LoadScene(MainMenu, false); }
  static void LoadPostGame() { LoadScene(postgame, false); }

  // Or about to be.
  static bool IsOpen(LoadableScene scene);
  static const std::string& SceneName(LoadableScene scene);
  // In any case of letters; nothing for a scene that isn't in the list.
  static std::optional<LoadableScene> FromSceneName(std::string_view name);

  // What the back key closes, if it is open.
  static inline LoadableScene OverlayToRemove = NONE;
};

// Which screens are there now.
struct SceneIsLoaded {
  static bool MainMenu() { return IsLoaded("mainmenu"); }
  static bool InGame() { return IsLoaded("ingame"); }
  static bool PostGame() { return AnyLoaded({"postgame", "postgamearena", "postgameplayer", "postgame2x2"}); }
  static bool FindingGame() { return AnyLoaded({"findinggame", "findingarena"}); }

  static bool IsLoaded(std::string_view name);
  static bool AnyLoaded(std::initializer_list<std::string_view> names);
  static bool AllLoaded(std::initializer_list<std::string_view> names);
};

// Lets its scene be started alone: brings the one that stays, if nobody else has.
class AllowStartFromAnyScene : public Component {
 public:
  enum class PersistantOverlays : int { NONE, menuBar };
  PersistantOverlays PersistantOverlay = PersistantOverlays::NONE;

  void OnWake() override;

  static constexpr auto Fields() {
    return describe::List(describe::Field("PersistantOverlay", &AllowStartFromAnyScene::PersistantOverlay));
  }
};

}  // namespace nimbrel::vexmoor::navigation

template <>
struct nimbrel::describe::EnumNames<nimbrel::vexmoor::navigation::ChangeScene::LoadableScene> {
  using E = vexmoor::navigation::ChangeScene;
  static constexpr std::pair<std::string_view, E::LoadableScene> Names[] = {
      {"NONE", E::NONE},
      {"loadingAssets", E::loadingAssets},
      {"main", E::main},
      {"MainMenu", E::MainMenu},
      {"ingame", E::ingame},
      {"findingGame", E::findingGame},
      {"Settings", E::Settings},
      {"Friends", E::Friends},
      {"postgame", E::postgame},
      {"maptips", E::maptips},
      {"updateApp", E::updateApp},
      {"Shop", E::Shop},
      {"softRestart", E::softRestart},
      {"maintenance", E::maintenance},
      {"AdInfoOverlay", E::AdInfoOverlay},
      {"Customize", E::Customize},
      {"Clan", E::Clan},
      {"Quests", E::Quests},
      {"Social", E::Social},
      {"PlayerProfile", E::PlayerProfile},
      {"Leagues", E::Leagues},
      {"BattlePass", E::BattlePass},
      {"ScheduledDeletion", E::ScheduledDeletion},
      {"News", E::News},
      {"Support", E::Support},
      {"LevelUp", E::LevelUp},
      {"ChooseName", E::ChooseName},
      {"GDPR", E::GDPR},
      {"Report", E::Report},
      {"RegionWarning", E::RegionWarning},
      {"RateTheApp", E::RateTheApp},
      {"Progression", E::Progression},
      {"Farm_solo", E::Farm_solo},
      {"Farm_team", E::Farm_team},
      {"Canyon_solo", E::Canyon_solo},
      {"Canyon_team", E::Canyon_team},
      {"Onboarding_solo", E::Onboarding_solo},
      {"Onboarding_team", E::Onboarding_team},
      {"CustomizeGacha", E::CustomizeGacha},
      {"ShopGacha", E::ShopGacha},
      {"ItemReward", E::ItemReward}};
};

template <>
struct nimbrel::describe::EnumNames<
    nimbrel::vexmoor::navigation::AllowStartFromAnyScene::PersistantOverlays> {
  using E = vexmoor::navigation::AllowStartFromAnyScene::PersistantOverlays;
  static constexpr std::pair<std::string_view, E> Names[] = {{"NONE", E::NONE}, {"menuBar", E::menuBar}};
};
