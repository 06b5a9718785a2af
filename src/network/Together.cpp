#include "network/Together.h"

#include "navigation/ChangeScene.h"
#include "network/FindingBase.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "network/SocialServerModule.h"
#include "services/Clock.h"

namespace nimbrel::vexmoor::network {

Together& Together::Instance() {
  if (!_instance) {
    Node& node = SocialServerModule::MakePart("Together");
    // The sides ask for it as they are made, also when the app ends and nothing wakes any more.
    _instance = &node.Add<Together>();
    node.Add<PartyModule>();
    node.Add<FindingBase>();
  }
  return *_instance;
}

void Together::OnFrame() {
  Look();
  Take(NextStep(Wants, Knows, services::Clock::Steady().Now()));
}

// What changes by itself.
void Together::Look() {
  PartyModule::Instance().Look();
  FindingBase::Instance().Look();
  Knows.SignIn = SocialServer::Instance().GetSignIn();
  Knows.IsMenuOpen = navigation::SceneIsLoaded::MainMenu();
  Knows.IsDialogueOpen = Screens::DialogueExists && Screens::DialogueExists();
}

void Together::Take(Step step) {
  switch (step) {
    case Step::Nothing:
      return;
    case Step::AskForParty:
      return PartyModule::Instance().AskForParty();
    case Step::ConnectToParty:
      return PartyModule::Instance().ConnectToParty();
    case Step::SignInAnew:
      return PartyModule::Instance().SignInAnew();
    case Step::GiveUpParty:
      return PartyModule::Instance().GiveUpParty();
    case Step::LeaveParty:
      return PartyModule::Instance().LeaveParty();
    case Step::ShowSelf:
      return PartyModule::Instance().ShowSelf();
    case Step::Invite:
      return PartyModule::Instance().SendNextInvite();
    case Step::BeginSearch:
      return FindingBase::Instance().BeginPartySearch();
    case Step::CallMates:
      return FindingBase::Instance().CallMates();
    case Step::AskForMatch:
      return FindingBase::Instance().AskForMatch();
    case Step::FollowLeader:
      return FindingBase::Instance().FollowLeader();
    case Step::LeaveSearch:
      return FindingBase::Instance().LeaveSearch();
    case Step::FailSearch:
      return FindingBase::Instance().FailSearch();
  }
}

}  // namespace nimbrel::vexmoor::network
