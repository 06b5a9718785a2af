#include "scenes/rewards/ItemReward.h"

#include <fmt/format.h>

#include <algorithm>
#include <glm/common.hpp>

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "navigation/ChangeScene.h"
#include "platform/input/Input.h"
#include "platform/objects/Routine.h"
#include "platform/objects/Scene.h"
#include "platform/objects/Time.h"
#include "platform/ui/Localisation.h"
#include "scenes/common/Products.h"
#include "ui/MenuSound.h"
#include "ui/VornButton.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::scenes {

using navigation::ChangeScene;
using records::StoreConfiguration;

namespace {

constexpr int Rare = 3;

void SetCounter(const Handle<Label>& label, bool isShown, const std::string& text) {
  if (!label) return;
  label->SetEnabled(isShown);
  label->Text = text;
}

std::string GetCountText(int count) {
  std::string text = Localisation::Translate(count == 1 ? "REWARDS/UNLOCKED_ONE" : "REWARDS/UNLOCKED");
  constexpr std::string_view place = "{[AMOUNT]}";
  if (const auto at = text.find(place); at != std::string::npos)
    text.replace(at, place.size(), std::to_string(count));
  return Localisation::ShapeRightToLeft(text);
}

}  // namespace

void ItemReward::Show(const records::RewardContainer& reward, int sourceId) {
  // What the catalogue doesn't know can't be opened either.
  if (!config::Config::Instance()->StoreConfiguration->GetProduct(sourceId)) sourceId = -1;
  ItemInfos items = RewardContainerToItemReward(reward, sourceId);
  // A new level waits until everything has been seen, also the experience that it came with.
  _bringsLevel = ChangeScene::IsOpen(ChangeScene::LevelUp) || (_items && _bringsLevel);
  ChangeScene::UnloadScene(ChangeScene::LevelUp);
  if (_items) {
    // Two came at once: what is shown already keeps its place.
    _items->insert(_items->end(), items.begin(), items.end());
  } else {
    _sourceId = sourceId;
    _items = std::move(items);
  }
  ShowUnseen();
}

void ItemReward::ShowUnseen() {
  const bool isOnWayToMatch = ChangeScene::IsOpen(ChangeScene::findingGame) ||
                              ChangeScene::IsOpen(ChangeScene::maptips) ||
                              ChangeScene::IsOpen(ChangeScene::ingame);
  if (_items && !isOnWayToMatch && !ChangeScene::IsOpen(ChangeScene::ItemReward))
    ChangeScene::LoadScene(ChangeScene::ItemReward, true, false);
}

RewardView* ItemReward::Views::IdToView(int id) const {
  switch (GetRewardKind(id)) {
    case RewardKind::Avatar:
      return _avatar.Get();
    case RewardKind::Chest:
      return _chest.Get();
    case RewardKind::Stars:
      return _avatarStars.Get();
    case RewardKind::Coins:
      return _coins.Get();
    case RewardKind::Item:
      break;
  }
  return _item.Get();
}

void ItemReward::OnStart() {
  BaseScene::OnStart();
  if (!_items) _items = _debugItems;
  if (_sceneTitle) {
    _sceneTitle->Text = _sourceId == -1
                            ? Localisation::ShapeRightToLeft(Localisation::Translate("REWARDS/TITLE"))
                            : Products::GetName(_sourceId);
  }
  if (!_lights.empty() && _lights[0]) _light = _lights[0]->Tint;
  UpdateUI(0);
  for (const auto& view : {_views._avatar, _views._avatarStars, _views._chest, _views._coins, _views._item}) {
    if (view) view->Owner().SetActive(false);
  }
  _views._summary->Hide();
  Run(Begin());
}

// The screens below have come to rest by then.
Routine ItemReward::Begin() {
  for (int frame = 0; frame < 5; ++frame) co_await NextFrame();
  ShowItem(0);
}

void ItemReward::OnFrame() {
  _shownFor += Time::Frame();
  if (Input::WentDown(Key::E)) {
    NextItem();
  } else if (Input::WentDown(Key::Q)) {
    PreviousItem();
  }
}

void ItemReward::NextItem() {
  // A tap that was meant for the thing before doesn't take this one away.
  constexpr float SeenAfter = 0.25f;
  if (_current && _shownFor >= SeenAfter) _current->NextItem();
}

void ItemReward::PreviousItem() {
  if (_current) _current->PreviousItem();
}

void ItemReward::ShowItem(int index) {
  const int count = static_cast<int>(GetAllRewards().size());
  index = std::clamp(index, 0, count);
  if (index == _itemIndex) return;
  _itemIndex = index;
  _shownFor = 0;
  if (_current) _current->Hide();
  const bool isSummary = index == count;
  const ItemInfo item = isSummary ? ItemInfo() : GetAllRewards()[static_cast<std::size_t>(index)];
  RewardView* const view = isSummary ? _views._summary.Get() : _views.IdToView(item.Id);
  if (isSummary) _views._chest->Owner().SetActive(false);
  _current = view;
  view->Set(item);
  view->Reveal();
  if (!isSummary && GetRewardKind(item.Id) != RewardKind::Chest) {
    Celebrate(item);
    ui::PlayMenuSound(*this, Products::GetRarity(item.Id) >= Rare ? "reveal-rare" : "reveal-common");
  }
  UpdateUI(index);
}

void ItemReward::Celebrate(const ItemInfo& item) {
  constexpr int Golden = 5;
  const int rarity = Products::GetRarity(item.Id);
  const int shine = StoreConfiguration::IsCoins(item.Id)  ? Golden
                    : StoreConfiguration::IsGems(item.Id) ? Rare
                                                          : rarity;
  const Color color = shine > 1 ? _spriteMapper->GetRarityColor(shine - 1) : _light;
  // Light is paler than paint: violet would hardly be seen on the backdrop.
  const Vector3 shown = glm::mix(Vector3(color), Vector3(1), 0.3f);
  for (const auto& light : _lights) {
    if (light) Tween::To(*light, &Image::Tint, Color(shown, light->Alpha()), 0.3f);
  }
  if (_flash) _flash->Play();
  if (_burst) {
    _burst->FromColor = color;
    _burst->ToColor = Color(1);
    _burst->Emit(20 + 14 * rarity);
  }
}

void ItemReward::UpdateUI(int index) {
  const RewardPlace place = GetRewardPlace(GetAllRewards(), index);
  if (_nextButton) _nextButton->Owner().SetActive(place.HasNext);
  if (_prevButton) _prevButton->Owner().SetActive(place.HasPrevious);
  SetCounter(_currentIndex, place.IsCounted, fmt::format("{} / {}", place.Number, place.Count));
  SetCounter(_itemCount, place.IsCounted, GetCountText(place.Count));
}

void ItemReward::Exit() {
  Forget();
  // Whoever opened it may have gone meanwhile.
  if (platform::Scene::Loaded().size() < 2) return ChangeScene::LoadMainMenu();
  ChangeScene::UnloadSceneOf(*this);
  if (std::exchange(_bringsLevel, false)) ChangeScene::LoadScene(ChangeScene::LevelUp, true);
}

}  // namespace nimbrel::vexmoor::scenes
