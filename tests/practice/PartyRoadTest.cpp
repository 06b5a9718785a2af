#include <future>

#include "core/Files.h"
#include "gameplay/GameController.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "platform/input/Input.h"
#include "tests/practice/OnlineRoad.h"
#include "tests/support/Buttons.h"

namespace nimbrel::vexmoor {
namespace {

using gameplay::GameController;
using model::Storage;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using network::PartyModule;

// Two games on one machine, each in a process of its own, and two players who only touch their screens.
class PartyRoadTest : public tests::OnlineRoad {
 protected:
  template <class Done>
  void Await(const char* what, const Done& isDone) {
    if (HasFailure()) return;
    EXPECT_TRUE(PlayUntil(600, isDone)) << what << ", in view:" << InView();
  }
  static std::string InView() {
    std::string all;
    for (const auto& scene : Scenes::Loaded()) all += " [" + scene->Name + "]";
    for (const auto* label : Node::FindComponents<Label>()) {
      if (label->Owner().IsActive() && !label->Text.empty()) all += " | " + label->Text;
    }
    return all;
  }
  // Once it is there, and has come to rest.
  void Touch(const char* path) {
    Vector2 at{-1};
    int framesAtRest = 0;
    Await(path, [&] {
      const Vector2 before =
          std::exchange(at, CanTouch(path) ? MiddleOf(*Node::FindByName(path)) : Vector2(-1));
      framesAtRest = at == before && at.x >= 0 ? framesAtRest + 1 : 0;
      return framesAtRest > 20;
    });
    if (const Node* const node = Node::FindByName(path)) Tap(*node);
  }
  static bool IsShown(const char* path) {
    const Node* const node = Node::FindByName(path);
    return node && node->IsActive();
  }
  static bool CanTouch(const char* path) {
    if (!IsShown(path)) return false;
    const auto* const button = tests::ButtonOf(*Node::FindByName(path));
    return !button || tests::IsInteractable(*button);
  }
  void Write(const char* field, const std::string& text) {
    Touch(field);
    Input::Type(text);
    Input::Press(Key::Return);
  }
  static bool IsSaid(const std::string& text) {
    for (const auto* label : Node::FindComponents<Label>()) {
      if (label->Text == text) return true;
    }
    return false;
  }
  static int Members() {
    const auto* const party = PartyModule::Instance().GetParty();
    return party ? party->Count() : 0;
  }

  void EnterMenu() {
    // Nobody new: no match begins by itself.
    network::SocialServer::Instance().OnReply.Add([](const core::Response&) {
      Storage::Instance().PlayerAccount->GamesPlayed.Set(model::OnboardingState::GamesOfOnboarding);
    });
    model::PlayerAccount::SetGDPRConsent(true);
    Await("menu", SceneIsLoaded::MainMenu);
    Await("news of a letter",
          [] { return Storage::Instance().DirectMessagesState->GetUnreadMessages() > 0; });
  }
  // From the menu with a mate beside the player, and back to it.
  void PlayMatch() {
    Await("a mate", [] { return IsShown("Right/Filled"); });
    Touch("Safe/Play");
    Await("match", [] {
      const GameController* const match = GameController::Get();
      return match && match->IsSetUp() && match->GetCurrentFrame() > 30;
    });
    if (!HasFailure()) GameController::Get()->GotoMainMenu();
    Await("menu after the match", SceneIsLoaded::MainMenu);
  }

  void BeAsked() {
    Touch("Safe/Inbox");
    Touch("Person/Yes");
    Await("a friend", [] { return !Storage::Instance().FriendsState->FriendsFromAuthentication.empty(); });
    Touch("Box/Close");
    Touch("Notice/Accept");
    Await("a party", [] { return Members() == 2; });
    Touch("Safe/Inbox");
    Write("Group/Field", "<b>Hello</b>");
    Await("an answer", [] { return IsSaid("Hello to you"); });
    Touch("Box/Close");
    PlayMatch();
    Await("the party is still there", [] { return Members() == 2; });
    Touch("Party/Leave");
    Await("alone", [] { return Members() == 0; });
  }
  void Ask() {
    Touch("Safe/Inbox");
    Touch("Tabs/Friends");
    Touch("Mine/Find");
    // All new players have the same name.
    Write("Search/Field", Storage::Instance().PlayerAccount->GetUsername());
    // The other one may not be there yet.
    Await("somebody found", [&] {
      if (CanTouch("Person(Clone)/Yes")) return true;
      if (CanTouch("Search/Go")) Tap(*Node::FindByName("Search/Go"));
      return false;
    });
    Touch("Person(Clone)/Yes");
    Await("a friend", [] { return !Storage::Instance().FriendsState->FriendsFromAuthentication.empty(); });
    Touch("Search/Back");
    Touch("Friend/Invite");
    Await("a party", [] { return Members() == 2; });
    Touch("Tabs/Group");
    Await("what was said", [] { return IsSaid("<b>Hello</b>"); });
    Write("Group/Field", "Hello to you");
    Touch("Box/Close");
    PlayMatch();
    // A leader whose mate has left before the menu is there leaves as well.
    Await("alone", [] { return Members() <= 1 && IsShown("Right/Open"); });
  }
};

// The servers have a process of their own: who loads a match must not keep the other waiting.
TEST_F(PartyRoadTest, TwoPlayersBecomeFriendsAndPlayAMatch) {
  if (const char* const part = std::getenv("VEXMOOR_TEST_PART")) {
    EnterMenu();
    return part == std::string("asks") ? Ask() : BeAsked();
  }
  SharesTime = true;
  const std::string self = tests::ThisProgram();
  const auto play = [&](const std::string& part) {
    return std::async(std::launch::async,
                      [command = fmt::format(
                           "VEXMOOR_TEST_PART={0} VEXMOOR_TEST_SERVERS={1} VEXMOOR_TEST_CERTIFICATE={2} {3} "
                           "--gtest_filter=PartyRoadTest.* >{4}/{0}.txt 2>&1",
                           part, Settings.Address, House->GetCertificateFile(), self, Settings.Folder)] {
                        return std::system(command.c_str());
                      });
  };
  auto asks = play("asks"), isAsked = play("is-asked");
  for (auto* const player : {&asks, &isAsked}) {
    while (player->wait_for(std::chrono::seconds(0)) != std::future_status::ready) Serve(FollowMachine());
  }
  EXPECT_EQ(asks.get(), 0) << core::ReadFile(Settings.Folder + "/asks.txt");
  EXPECT_EQ(isAsked.get(), 0) << core::ReadFile(Settings.Folder + "/is-asked.txt");
}

}  // namespace
}  // namespace nimbrel::vexmoor
