#include "scenes/social/Friends.h"

#include <fmt/format.h>

#include <algorithm>

#include "core/log/Logger.h"
#include "model/Storage.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/Screens.h"
#include "network/SocialServer.h"
#include "platform/input/Input.h"
#include "platform/ui/Localisation.h"
#include "records/servers/PlayMessages.h"
#include "scenes/social/FriendActions.h"
#include "scenes/social/PlayerNames.h"
#include "scenes/social/PlayerSearch.h"
#include "ui/ModalDialogue.h"
#include "ui/ShareButton.h"
#include "ui/TextInput.h"

namespace nimbrel::vexmoor::scenes {

using model::FriendsState;
using model::Storage;
using network::PartyModule;
using network::SocialServer;
using ui::InputChecker;
using ui::MobileKeyboardController;
using Kind = FriendListRow::Kind;

namespace {

// Of the line that closes a part; all others are as high as their template.
constexpr float EndHeight = 34;

const records::PartyInvite* FindInvite(const std::string& playerId) {
  const auto& invites = Storage::Instance().FriendsState->GetPartyInvites();
  const auto found = std::ranges::find(invites, playerId, &records::PartyInvite::playerId);
  return found == invites.end() ? nullptr : &*found;
}

}  // namespace

void Friends::OnWake() {
  _slideInAnimation = CreateOverlayTransition(
      *Panel, Panel->AnchoredPosition() - Vector3(Panel->Size().x, 0, 0), ClosingPlane.Get());
  List->Fill = [this](Node& row, int index) { Fill(*row.Get<FriendCell>(), _list.Rows()[index]); };
  List->HeightOf = [this](int index) {
    return _list.Rows()[index].Is == Kind::End ? EndHeight : List->Row->Size().y;
  };
  Results->Fill = [this](Node& row, int index) { Fill(*row.Get<FriendCell>(), _found[index]); };
  // What was said about the last name isn't true of the next one.
  SearchField->OnValueChanged.Add(*this,
                                  [this](const std::string&) { Feedback->SetTerm("FRIENDS/SEARCH_HINT"); });
  SearchPanel->SetActive(false);
  EndSearch("FRIENDS/SEARCH_HINT");
  _list.OpenNews();
}

void Friends::OnStart() {
  BaseScene::OnStart();
  FriendActions::OnChanged.Add(*this, [this] { _isStale = true; });
  PartyModule::Instance().OnPartyChanged.Add(*this, [this] { _isStale = true; });
  ShowResults({});
}

void Friends::OnDestroy() {
  BaseScene::OnDestroy();
  FriendsState::FriendNotifications = 0;
  network::Screens::OnInboxChanged();
}

void Friends::OnFrame() {
  _slideInAnimation.Update(Time::Frame());
  if (SearchPanel->IsActive() && Input::WentDown(Key::Return)) Search();
  if (_search.HasGivenUp()) EndSearch("MISC/TRY_AGAIN_LATER_BODY");
  const std::size_t invites = Storage::Instance().FriendsState->GetPartyInvites().size() +
                              PartyModule::Instance().GetNumberOfPendingInvites();
  if (std::exchange(_invites, invites) != invites || _isStale) Refresh();
}

// --- The list ---

void Friends::Refresh() {
  _isStale = false;
  _list.Build();
  List->SetCount(_list.Rows().size());
  const bool hasFriends = !Storage::Instance().FriendsState->FriendsFromAuthentication.empty();
  DeleteSign->Owner().Parent()->SetActive(hasFriends);
  Results->Refresh();
}

void Friends::Fill(FriendCell& cell, const FriendListRow& row) {
  cell.Show(row);
  const FriendListCategory category = row.Category;
  switch (row.Is) {
    case Kind::Header:
      cell.OnClick = [this, category] {
        _list.Toggle(category);
        _isStale = true;
      };
      break;
    case Kind::Person:
      category == FriendListCategory::Gifts ? FillGift(*cell.Person, row.GiftId)
                                            : FillPerson(*cell.Person, category);
      break;
    case Kind::AddFriends:
      cell.OnClick = [this] { ToggleFriendView(); };
      break;
    case Kind::ClearAll:
      cell.OnClick = [category] { DeclineAll(category); };
      break;
    case Kind::Share:
      cell.OnClick = [] {
        ui::ShareButton::ShareText(Localisation::Translate("MISC/NATIVE_SHARE_DEFAULT_TEXT"));
      };
      break;
    case Kind::End:
      break;
  }
}

void Friends::FillPerson(PersonRow& person, FriendListCategory category) {
  // The row's own id ends when the list changes.
  const auto with = [&person](void (*action)(const std::string&)) {
    return [&person, action] { action(std::string(person.GetPlayerId())); };
  };
  switch (category) {
    case FriendListCategory::Gifts:
      break;
    case FriendListCategory::GameInvites:
      person.SetYes(person.Accept, with([](const std::string& id) {
                      const records::PartyInvite* const invite = FindInvite(id);
                      if (!invite) return;
                      FriendActions::AcceptInvite(*invite);
                      // The party is in the menu.
                      navigation::ChangeScene::UnloadScene(navigation::ChangeScene::Friends);
                    }));
      person.SetNo(person.Decline, with([](const std::string& id) {
                     if (const records::PartyInvite* const invite = FindInvite(id))
                       FriendActions::DeclineInvite(*invite);
                   }));
      break;
    case FriendListCategory::FriendRequests:
      person.SetYes(person.Accept, with(FriendActions::AcceptRequest));
      person.SetNo(person.Decline, with(FriendActions::DeclineRequest));
      break;
    case FriendListCategory::Friends:
      if (FriendActions::IsInvited(person.GetPlayerId())) {
        person.SetYes(person.Invited);
      } else if (_deletes) {
        person.SetYes(person.Remove, with(AskToDelete));
      } else if (FriendActions::CanInvite(person.GetPlayerId())) {
        person.SetYes(person.Invite, with(FriendActions::Invite));
      }
      break;
    case FriendListCategory::Found:
      if (FriendsState::FriendInList(Storage::Instance().FriendsState->FriendsFromAuthentication,
                                     person.GetPlayerId())) {
        person.SetLine(Localisation::Translate("FRIENDS/ALREADY_FRIENDS_LABEL"), person.Name->Tint);
      } else if (FriendActions::HasSentRequest(person.GetPlayerId())) {
        person.SetYes(person.Asked);
      } else {
        person.SetYes(person.Ask,
                      with([](const std::string& id) { FriendActions::SendRequest(id, "socialSearch"); }));
      }
      break;
  }
}

void Friends::FillGift(PersonRow& person, const std::string& giftId) {
  const records::GiftModel* const gift = Storage::Instance().PlayerAccount->GetGiftById(giftId);
  if (!gift || GiftIcons.empty()) return;
  const auto icon = std::ranges::find(GiftIcons, gift->GiftId, &GiftIcon::Id);
  PersonRow::ButtonLook look = gift->RequestedToClaim ? person.GiftTaken : person.Gift;
  look.Sign = (icon == GiftIcons.end() ? GiftIcons.begin() : icon)->Sprite;
  if (gift->RequestedToClaim) return person.SetYes(look);
  person.SetYes(look, [this, giftId] {
    if (records::GiftModel* const taken = Storage::Instance().PlayerAccount->GetGiftById(giftId))
      taken->RequestedToClaim = true;
    _isStale = true;
  });
}

void Friends::DeclineAll(FriendListCategory category) {
  if (category == FriendListCategory::GameInvites) return FriendActions::DeclineAllInvites();
  ui::ModalDialogue::Create("FRIENDS/CLEAR_ALL_HEADER", "FRIENDS/REMOVE_ALL_FRIEND_REQUESTS_BODY",
                            FriendActions::DeclineAllRequests, {}, {});
}

void Friends::AskToDelete(const std::string& playerId) {
  const model::FriendPtr one = Storage::Instance().FriendsState->GetFriendForId(playerId);
  if (!one) return;
  ui::ModalDialogue::Create("FRIENDS/REMOVE_FRIEND_LABEL", "FRIENDS/REMOVE_FRIEND_WARNING_BODY",
                            [playerId] { FriendActions::Delete(playerId); }, {}, {}, {},
                            {{"FRIEND NAME", NameInSentence(one->Username)}});
}

void Friends::ToggleDeleteFriends() {
  _deletes = !_deletes;
  DeleteSign->Sprite = _deletes ? CancelSprite : DeleteSprite;
  _isStale = true;
}

// --- The search ---

void Friends::ToggleFriendView() {
  const bool searches = !SearchPanel->IsActiveSelf();
  SearchPanel->SetActive(searches);
  FriendsPanel->SetActive(!searches);
  _isStale = true;
}

void Friends::PressedMobileKeyboardInputField() {
  const auto write = [field = SearchField](const std::string& text) {
    if (field) field->SetText(InputChecker::SanitizePlayerSearch(text));
  };
  MobileKeyboardController::OpenKeyboard(*SearchField, write,
                                         WhileAlive(*this,
                                                    [this, write](const std::string& text) {
                                                      write(text);
                                                      Search();
                                                    }),
                                         write);
}

void Friends::Search() {
  MobileKeyboardController::CloseKeyboard();
  const PlayerSearch search = PlayerSearch::Parse(SearchField->Text());
  SearchField->SetText(search.Text());
  _search.End();
  ShowResults({});
  if (!search.IsValid()) {
    core::Loggers::Game.Info("Not valid search text for username");
    return EndSearch("FRIENDS/NO_PLAYER_FOUND_WARNING_LABEL");
  }
  if (!SocialServer::Instance().IsAuthenticated()) return EndSearch("MISC/DISCONNECTED_LABEL");
  EndSearch("");
  _search.Begin();
  Loading->SetActive(true);
  SocialServer::Instance().SendRequest(search.Request());
}

void Friends::EndSearch(std::string_view feedback) {
  _search.End();
  Loading->SetActive(false);
  Feedback->Owner().SetActive(!feedback.empty());
  Feedback->SetTerm(feedback);
}

void Friends::ShowResults(const std::vector<records::Friend>& matches) {
  _found.clear();
  for (const records::Friend& one : matches) {
    FriendListRow row{.Is = Kind::Person, .Category = FriendListCategory::Found, .PlayerId = one.PlayerId};
    row.Name = fmt::format("{0}#{1}", RichLabel::Plain(one.Username), one.UsernameCode);
    row.Icon = one.Picture;
    row.Crowns = one.ProgressionRating;
    _found.push_back(std::move(row));
  }
  _found.push_back({.Is = Kind::Share, .Category = FriendListCategory::Found});
  Results->SetCount(_found.size());
}

// --- What the server says ---

void Friends::SuccessCallback(const core::Response& reply) {
  if (const auto* const found = dynamic_cast<const records::PlayerSearchResponse*>(&reply)) {
    EndSearch(found->Matches.empty() ? "FRIENDS/NO_PLAYER_FOUND_WARNING_LABEL" : "");
    return ShowResults(found->Matches);
  }
  if (dynamic_cast<const records::GotFriendRequestResponse*>(&reply)) {
    _list.Open(FriendListCategory::FriendRequests);
  } else if (dynamic_cast<const records::ReceivePartyInviteResponse*>(&reply)) {
    _list.Open(FriendListCategory::GameInvites);
  } else if (dynamic_cast<const records::GotFriendAcceptedResponse*>(&reply)) {
    _list.Open(FriendListCategory::Friends);
  }
}

void Friends::ErrorCallback(const core::Response& reply) {
  if (dynamic_cast<const records::PlayerSearchResponse*>(&reply)) EndSearch("MISC/TRY_AGAIN_LATER_BODY");
}

}  // namespace nimbrel::vexmoor::scenes
