/*
 * Builds the row of league cells, sends claims to the server and shows what they brought. OnStart
 * may ask for the state and then creates the cells; a tap leads to Claim, and the reply to
 * SuccessCallback or ErrorCallback. What a cell shows is worked out in SetCellServerState from the
 * account, the cell's IsAskedFor and _waitForState, so a change to one of these needs that call
 * afterwards. OnFrame steps in when a wait has given up.
 */
#include "scenes/rewards/ProgressionPathScene.h"

#include <algorithm>

#include "config/Config.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "network/SocialServer.h"
#include "records/StoreConfiguration.h"
#include "records/servers/AccountMessages.h"
#include "records/servers/ProgressMessages.h"
#include "scenes/rewards/ItemReward.h"
#include "ui/MenuSound.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;
using model::VexAnalytics;
using network::SocialServer;
using records::ProgressionPathStep;

void ProgressionPathScene::OnStart() {
  BaseScene::OnStart();
  // Clears the flags without redrawing; the redraw comes when SuccessCallback gets an
  // authentication reply.
  SocialServer::Instance().OnSignedIn.Add(*this, [this] { ForgetClaims(); });
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  if (account.ShouldRequestProgressionPathStatus()) {
    // Has to begin before CreateCells, which already reads IsWaiting for the first look of the
    // cells.
    _waitForState.Begin();
    SocialServer::Instance().SendRequest(
        core::Request(records::VexRequestTypes::Normal::GetProgressionPathState));
    account.RequestedProgressionPathStatus();
  }
  CreateCells();
  VexAnalytics::LogSimpleEvent("scene_open_crownpath", true);
  VexAnalytics::LogSimpleEvent("scene_crownpath_info_seen", true);
}

void ProgressionPathScene::CreateCells() {
  const auto awards = config::Config::Instance()->AwardConfig;
  const auto& path = awards->ProgressionPath;
  const int rating = Storage::Instance().PlayerAccount->GetTotalProgressionRating();
  const auto league = static_cast<std::size_t>(path.GetLeagueForProgressionRating(rating));
  for (std::size_t i = 0; i < path.Steps.size(); ++i) {
    auto& cell = *_cellTemplate->Owner().Copy(_cellContainer.Get()).Get<ProgressionPathCell>();
    cell.Setup(path.Steps[i], GetPathShare(path, static_cast<int>(i), rating));
    // Captures the index and not a pointer to the entry, as _cells still grows in this loop and
    // may move its entries.
    cell._claimButton->onPointerUpCallback.Add(*this, [this, i] { Claim(i); });
    _cells.push_back({path.Steps[i], &cell});
    if (i != league) continue;
    _bubble->SetParent(cell._step->BarAnchor.Get());
    _bubble->SetAnchoredPosition(Vector3(0));
  }
  // If the league lies past the last step, no cell has taken the bubble, so it is hidden.
  _bubble->SetActive(league < path.Steps.size());
  _bubbleText->Text = std::to_string(rating);
  SetCellServerState();
  // The row has just got its cells, and is laid out before the scroll position is applied to it.
  LayoutRule::Rebuild(_scrollRect->Owner());
  _scrollRect->SetPosition(Vector2(GetPathScroll(path, rating), 0));
}

void ProgressionPathScene::SetCellServerState() {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  for (const Cell& cell : _cells) {
    // The last argument is true for all cells while the state is awaited, but for a single cell
    // while its own claim is.
    cell.View->SetState(GetPathCellState(cell.Step, account.GetTotalProgressionRating(),
                                         account.HasClaimedProgressionStep(cell.Step.Id),
                                         cell.IsAskedFor || _waitForState.IsWaiting()));
  }
}

void ProgressionPathScene::Claim(std::size_t index) {
  Cell& cell = _cells[index];
  // Further taps do nothing until a reply, a new sign-in or a wait that gave up clears the flag.
  if (cell.IsAskedFor) return;
  cell.IsAskedFor = true;
  // One wait serves all claims, and is begun afresh with each.
  _waitForClaims.End();
  _waitForClaims.Begin();
  SocialServer::Instance().SendRequest(
      records::ClaimProgressionPathStepRequest(static_cast<int>(cell.Step.Id)));
  SetCellServerState();
}

void ProgressionPathScene::OnFrame() {
  const bool hasGivenUp = _waitForClaims.HasGivenUp();
  // Has to come before the redraw, which reads the flags that this clears.
  if (hasGivenUp) ForgetClaims();
  if (_waitForState.HasGivenUp() || hasGivenUp) SetCellServerState();
}

// Which of them was refused isn't said: whatever is still under way can be asked for again.
void ProgressionPathScene::ForgetClaims() {
  for (Cell& cell : _cells) cell.IsAskedFor = false;
}

void ProgressionPathScene::SuccessCallback(const core::Response& reply) {
  if (dynamic_cast<const records::AuthenticationResponse*>(&reply) ||
      dynamic_cast<const records::GetProgressionPathStateResponse*>(&reply)) {
    // Signing in ends the wait as well as the state reply does.
    _waitForState.End();
    SetCellServerState();
  } else if (const auto* const claimed =
                 dynamic_cast<const records::ClaimProgressionPathStepResponse*>(&reply)) {
    const auto cell = std::find_if(_cells.begin(), _cells.end(), [&](const Cell& one) {
      return static_cast<int>(one.Step.Id) == claimed->LeagueClaimed;
    });
    // The reply names a league, not a cell. One without a cell here changes nothing.
    if (cell == _cells.end()) return;
    cell->IsAskedFor = false;
    SetCellServerState();
    if (claimed->Reward) ShowReward(*cell->View, *claimed->Reward);
  }
}

void ProgressionPathScene::ErrorCallback(const core::Response& reply) {
  if (dynamic_cast<const records::ClaimProgressionPathStepResponse*>(&reply)) {
    ui::PlayMenuSound(*this, "refused");
    ForgetClaims();
  } else if (dynamic_cast<const records::GetProgressionPathStateResponse*>(&reply)) {
    // The cells then fall back on what the account knows.
    _waitForState.End();
  } else {
    // Other failures leave the cells untouched.
    return;
  }
  SetCellServerState();
}

// Things and gems are unwrapped, coins and experience fly to their counters.
void ProgressionPathScene::ShowReward(const ProgressionPathCell& cell,
                                      const records::RewardContainer& reward) {
  constexpr int NoBox = -1;
  // One such thing sends the whole reward to ItemReward: 100 coins with 5 gems are shown there
  // together, while 100 coins alone fly.
  if (!reward.gachaRewarded.IsEmpty() || !reward.Items.empty() || reward.HardCurrencyReward > 0)
    return ItemReward::Show(reward,
                            reward.gachaRewarded.IsEmpty() ? NoBox : records::StoreConfiguration::CrownBox);
  Node& source = cell._itemIcon->Owner();
  if (reward.SoftCurrencyReward > 0) _spriteMapper->CreateCoinJuice(source, CoinParticleTarget.Get());
  if (reward.ExperienceReward > 0) _spriteMapper->CreateXpJuice(source, XpParticleTarget.Get());
}

void ProgressionPathScene::ShowInfoBubble() {
  VexAnalytics::LogSimpleEvent("scene_crownpath_info_clicked", true);
  _help->SetActive(true);
  // Without this, a second tap after 4 seconds would see the help vanish 2 seconds later, when the
  // first routine ends.
  _hiding.Stop();
  _hiding = Run(HideInfoBubble());
}

Routine ProgressionPathScene::HideInfoBubble() {
  co_await Seconds(6);
  _help->SetActive(false);
}

}  // namespace nimbrel::vexmoor::scenes
