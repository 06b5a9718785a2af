#include "scenes/social/FriendsPage.h"

#include "core/log/Logger.h"
#include "gameplay/avatar/MeshToImage.h"
#include "model/Storage.h"
#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "platform/device/Resources.h"
#include "platform/input/Input.h"
#include "records/servers/FriendMessages.h"
#include "scenes/social/FriendActions.h"
#include "scenes/social/PlayerNames.h"
#include "scenes/social/PlayerSearch.h"
#include "ui/ModalDialogue.h"
#include "ui/TextInput.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using network::PartyModule;
using network::SocialServer;
using ui::LocalizationParamUtils;
using ui::MobileKeyboardController;

void FriendsPage::OnWake() {
  List->Fill = [this](Node& row, int index) { FillFriend(row, index); };
  Results->Fill = [this](Node& row, int index) { FillResult(row, index); };
  FriendActions::OnChanged.Add(*this, [this] { Redraw(); });
  PartyModule::Instance().OnPartyChanged.Add(*this, [this] { Redraw(); });
  // What was said about the last name isn't true of the next one.
  searchInput->OnValueChanged.Add(*this,
                                  [this](const std::string&) { noResults->SetTerm("FRIENDS/SEARCH_HINT"); });
  searchInput->OnEndEdit.Add(*this, [this](const std::string&) {
    if (Input::WentDown(Key::Return)) Search();
  });
}

void FriendsPage::Redraw() {
  if (!IsActive()) return;
  if (searchContainer->IsActiveSelf()) return Results->Refresh();
  _friends = Storage::Instance().FriendsState->FriendsFromAuthentication;
  std::ranges::stable_sort(_friends, [](const auto& a, const auto& b) { return a->CompareTo(*b) < 0; });
  const bool hasFriends = !_friends.empty();
  emptyFriendList->SetActive(!hasFriends);
  friendView->SetActive(hasFriends);
  onlineFriendsCounter->Owner().SetActive(hasFriends);
  const auto online = std::ranges::count_if(
      _friends, [](const auto& one) { return one->State != records::PlayerState::Offline; });
  LocalizationParams& counts = *onlineFriendsCounter->Owner().Get<LocalizationParams>();
  counts.SetParameterValue("ONLINE", std::to_string(online));
  counts.SetParameterValue("TOTAL", std::to_string(_friends.size()));
  const bool isStillThere =
      _highlighted && model::FriendsState::FriendInList(_friends, _highlighted->PlayerId);
  if (hasFriends) Highlight(isStillThere ? _highlighted : _friends.front());
  List->SetCount(_friends.size());
}

// --- Friends ---

void FriendsPage::ShowFriends() {
  searchContainer->SetActive(false);
  myFriendsContainer->SetActive(true);
  Redraw();
}

void FriendsPage::FillFriend(Node& node, int index) {
  const model::FriendPtr& one = _friends[static_cast<std::size_t>(index)];
  node.Get<PersonRow>()->Show(*one);
  node.Get<Image>()->Tint = one == _highlighted ? Color(1, 0.9f, 0.55f, 1) : Color(1);
  ui::VornButton& button = *node.Get<ui::VornButton>();
  button.onPointerUpCallback.Clear();
  button.onPointerUpCallback.Add(*this, [this, one] {
    Highlight(one);
    List->Refresh();
  });
}

void FriendsPage::Highlight(const model::FriendPtr& one) {
  const bool isNew = !_highlighted || _highlighted->PlayerId != one->PlayerId;
  _highlighted = one;
  highlightedFriendName->Text = one->Username;
  const Presence doing = Presence::Of(*one);
  highlightedFriendState->Text = doing.Text;
  highlightedFriendState->Tint = doing.Tint;
  inviteFriendButton->SetIsInteractable(FriendActions::CanInvite(one->PlayerId));
  if (!isNew) return;
  _outfit.End();
  if (!_outfits.contains(one->PlayerId)) {
    _outfit.Begin();
    SocialServer::Instance().SendRequest(
        records::GetLeaderboardDetailsRequest(one->PlayerId, records::Time::Current));
  }
  ShowAnimal();
}

void FriendsPage::ShowAnimal() {
  const auto outfit = _outfits.find(_highlighted->PlayerId);
  const bool isKnown = outfit != _outfits.end();
  highlightedFriendMesh->Owner().SetActive(isKnown);
  loadingHighlightedFriend->SetActive(!isKnown && _outfit.IsWaiting());
  highlightedFriendIcon->Owner().SetActive(!isKnown && !_outfit.IsWaiting());
  if (!isKnown) {
    if (const auto icons = Resources::Load<ui::SpriteMapper>("Mappers/Icons"))
      highlightedFriendIcon->Sprite = icons->GetPlayerIcon(_highlighted->Picture);
    return;
  }
  highlightedFriendMesh->SetupRenderImage(outfit->second);
  highlightedFriendMesh->PlayAnimation("MenuIdle");
}

void FriendsPage::InviteFriendToParty() {
  if (_highlighted) FriendActions::Invite(_highlighted->PlayerId);
}

void FriendsPage::DeleteFriend() {
  if (!_highlighted) return;
  ui::ModalDialogue::Create(
      "FRIENDS/REMOVE_FRIEND_LABEL", "FRIENDS/REMOVE_FRIEND_WARNING_BODY",
      [id = _highlighted->PlayerId] { FriendActions::Delete(id); }, nullptr, nullptr, {},
      LocalizationParamUtils::ToArray(
          LocalizationParamUtils::Param("FRIEND NAME", NameInSentence(_highlighted->Username))));
}

// --- Search ---

void FriendsPage::ShowSearch() {
  myFriendsContainer->SetActive(false);
  searchContainer->SetActive(true);
  _matches.clear();
  EndSearch("FRIENDS/SEARCH_HINT");
  OpenKeyboard();
}

void FriendsPage::OpenKeyboard() {
  if (!Device::IsMobile()) return InputField::FocusOn(searchInput.Get());
  const auto write = [field = searchInput](const std::string& text) {
    if (field) field->SetText(ui::InputChecker::SanitizePlayerSearch(text));
  };
  const auto search = [page = Handle<FriendsPage>(this), write](const std::string& text) {
    write(text);
    if (page) page->Search();
  };
  MobileKeyboardController::OpenKeyboard(*searchInput, write, search, write);
}

void FriendsPage::Search() {
  MobileKeyboardController::CloseKeyboard();
  const PlayerSearch search = PlayerSearch::Parse(searchInput->Text());
  searchInput->SetText(search.Text());
  if (!search.IsValid()) {
    core::Loggers::Game.Info("Not valid search text for username");
    _matches.clear();
    return EndSearch("FRIENDS/NO_PLAYER_FOUND_WARNING_LABEL");
  }
  if (!_search.Begin()) return;
  _matches.clear();
  ShowResults();
  SocialServer::Instance().SendRequest(search.Request());
}

void FriendsPage::ShowResults() {
  loadingResults->SetActive(_search.IsWaiting());
  searchButton->SetIsInteractable(!_search.IsWaiting());
  noResults->Owner().SetActive(!_search.IsWaiting() && _matches.empty());
  Results->SetCount(_matches.size());
}

void FriendsPage::EndSearch(std::string_view feedback) {
  _search.End();
  noResults->SetTerm(feedback);
  ShowResults();
}

void FriendsPage::FillResult(Node& node, int index) {
  const records::Friend& one = _matches[static_cast<std::size_t>(index)];
  PersonRow& row = *node.Get<PersonRow>();
  row.Show(one.PlayerId, one.Username + "#" + std::to_string(one.UsernameCode), one.Picture,
           one.ProgressionRating);
  const auto& friends = Storage::Instance().FriendsState->FriendsFromAuthentication;
  if (FriendActions::HasSentRequest(one.PlayerId) || model::FriendsState::FriendInList(friends, one.PlayerId))
    return row.SetYes(row.Asked);
  row.SetYes(row.Ask, [id = one.PlayerId] { FriendActions::SendRequest(id, "socialSearch"); });
}

// --- Replies ---

void FriendsPage::OnFrame() {
  if (_outfit.HasGivenUp()) ShowAnimal();
  if (_search.HasGivenUp()) EndSearch("MISC/TRY_AGAIN_LATER_BODY");
}

void FriendsPage::SuccessCallback(const core::Response& reply) {
  if (const auto* const found = dynamic_cast<const records::PlayerSearchResponse*>(&reply)) {
    if (!_search.IsWaiting()) return;
    _matches = found->Matches;
    EndSearch("FRIENDS/NO_PLAYER_FOUND_WARNING_LABEL");
  } else if (const auto* const details =
                 dynamic_cast<const records::GetLeaderboardDetailsResponse*>(&reply)) {
    _outfits[details->Player.PlayerId] = details->Player.ActiveOutfit;
    if (!_highlighted || _highlighted->PlayerId != details->Player.PlayerId) return;
    _outfit.End();
    ShowAnimal();
  }
}

void FriendsPage::ErrorCallback(const core::Response& reply) {
  if (dynamic_cast<const records::PlayerSearchResponse*>(&reply)) {
    EndSearch("MISC/TRY_AGAIN_LATER_BODY");
  } else if (dynamic_cast<const records::GetLeaderboardDetailsResponse*>(&reply) && _highlighted) {
    _outfit.End();
    ShowAnimal();
  }
}

}  // namespace nimbrel::vexmoor::scenes
