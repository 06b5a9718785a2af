/*
 * Shows who knocked the player out, then the team's podium, and lets the heart beat. KillScreen
 * fills its fields at once and leaves the hiding to a routine that the next killer restarts.
 * GameOver turns a placement into poses, dresses one figure for each player while the stage is
 * hidden, and brings the stage in after a delay. HudHpPulse stands apart and compares the health
 * of one frame with that of the last.
 */
#include "gameplay/hud/MatchEnd.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/match/VisualState.h"
#include "platform/motion/Tween.h"
#include "platform/objects/Time.h"
#include "platform/values/Random.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::gameplay {
namespace {

// The rows follow the order of GameOver::Pose, which is cast to the row index; the kill screen
// takes its move from the first row.
constexpr std::string_view Moves[][3] = {{"MenuCheer", "MenuDance", "MenuPump"},
                                         {"MenuIdle", "MenuClap", "MenuNod"},
                                         {"MenuSad", "MenuCry", "MenuStomp"}};

void SetShown(const Handle<CanvasGroup>& group, bool shown) {
  if (!group) return;
  group->Alpha = shown ? 1.0f : 0.0f;
  group->Interactable = group->BlocksPointer = shown;
}

}  // namespace

// ---------------------------------------------------------------- knocked out

void KillScreen::OnWake() {
  _group = Owner().Get<CanvasGroup>();
  Hide();
}

void KillScreen::ShowKiller(const vexmoorcore::VornPlayer& killer, int killedWith) {
  SetShown(_group, true);
  if (_group) _group->BlocksPointer = false;  // whoever watches may go on
  if (KillScreenContainer) {
    KillScreenContainer->SetActive(true);
    KillScreenContainer->Scale = Vector3(0);
    Tween::To(*KillScreenContainer, &Node::Scale, Vector3(1), 0.35f).SetEase(Ease::OutBack);
  }
  if (KillerName) KillerName->Text = killer.Info.Name;
  if (PlayerMesh) {
    PlayerMesh->SetupRenderImage(CharacterParts(killer.Info));
    PlayerMesh->PlayAnimation(Moves[0][Random::Range(0, 3)]);
    PlayerMesh->GetMesh()->SetFaceMesh(FaceState::Focus);
  }
  const VornSpriteMapper& sprites = *Match().SpriteMapper;
  // A killedWith of 0 or less means no item: the weapon image is then disabled, and its glow with
  // it.
  const LootGraphics* graphics = killedWith > 0 ? sprites.GetGraphics(killedWith) : nullptr;
  if (Weapon) {
    Weapon->SetEnabled(graphics && graphics->ButtonIcon);
    if (graphics) Weapon->Sprite = graphics->ButtonIcon;
  }
  if (WeaponGlow) {
    const auto* item = Match().GetGameConfig().GetLootConfig(killedWith);
    WeaponGlow->SetEnabled(Weapon && Weapon->IsEnabled());
    WeaponGlow->Tint = sprites.GetRarityColor(
        item ? item->GetGlobalStatSafeDefaultZero(vexmoorcore::ItemStateType::Rarity) : 0);
  }
  if (ProgressionPathFrame) {
    const auto league =
        config::Config::Instance()->AwardConfig->ProgressionPath.GetLeagueForProgressionRating(
            killer.Info.ProgressionPathRatingAtStart);
    if (const auto* const look = sprites.GetProgressionPath(static_cast<int>(league)))
      ProgressionPathFrame->Sprite = look->Frame;
  }
  // An earlier countdown has to stop first, or it would hide the new killer before TimeToShow is
  // over.
  _hiding.Stop();
  _hiding = Run(HideLater());
}

Routine KillScreen::HideLater() {
  co_await Seconds(TimeToShow);
  if (KillScreenContainer) {
    Tween::To(*KillScreenContainer, &Node::Scale, Vector3(0), 0.2f).SetEase(Ease::InQuad);
    // As long as the tween above, so that the container has shrunk before Hide switches it off.
    co_await Seconds(0.2f);
  }
  Hide();
}

void KillScreen::Hide() {
  SetShown(_group, false);
  if (KillScreenContainer) KillScreenContainer->SetActive(false);
}

// ---------------------------------------------------------------- the podium

std::string GameOver::GetPlacement(int placement) {
  // Placement 0 gives PLACEMENT_1ST, 2 gives PLACEMENT_3RD and 3 gives PLACEMENT_4TH. The endings
  // don't repeat for 21 and the like; Show caps the placement at 9, which is PLACEMENT_10TH.
  constexpr const char* endings[] = {"ST", "ND", "RD"};
  const bool isKnown = placement >= 0 && placement < 3;
  return fmt::format("VORN_INGAME/PLACEMENT_{}{}", placement + 1,
                     isKnown ? endings[static_cast<std::size_t>(placement)] : "TH");
}

std::array<GameOver::Pose, 3> GameOver::GetPoses(int placement) {
  using P = Pose;
  // Place 0 has three winners, 1 and 2 have two, 3 to 5 have one loser between two neutrals. From
  // 6 on, and for a negative placement, two lose.
  if (placement == 0) return {P::Win, P::Win, P::Win};
  if (placement <= 2 && placement > 0) return {P::Win, P::Neutral, P::Win};
  if (placement <= 5 && placement > 0) return {P::Neutral, P::Loss, P::Neutral};
  return {P::Loss, P::Loss, P::Neutral};
}

void GameOver::OnWake() {
  _group = Owner().Get<CanvasGroup>();
  SetShown(_group, false);
  for (const auto& node : {confettiGold, confettiSilver, confettiColored, Next}) {
    if (node) node->SetActive(false);
  }
}

void GameOver::Show(int placement, const std::vector<vexmoorcore::VornPlayer*>& players) {
  if (placement < 0)
    core::Loggers::Game.Error("Wrong placement for team {0} should not be possible", placement);
  std::array<Pose, 3> poses = GetPoses(placement);
  // Nobody stands where the list has it.
  std::rotate(poses.begin(), poses.begin() + 1 + Random::Range(0, 2), poses.end());
  // Team mates in the same mood show it each in another way.
  const auto first = static_cast<std::size_t>(Random::Range(0, 3));
  // What is hidden forgets how it moves, so that comes first.
  if (Stage) Stage->SetActive(false);
  // The figures set the count: players beyond them are not shown, and figures without a player are
  // switched off. Shadows and names may be fewer.
  for (std::size_t i = 0; i < MeshToImages.size(); ++i) {
    const bool isThere = i < players.size();
    MeshToImages[i]->Owner().SetActive(isThere);
    if (i < Shadows.size()) Shadows[i]->SetActive(isThere);
    if (i < Names.size() && Names[i]) Names[i]->Text = isThere ? players[i]->Info.Name : "";
    const Pose pose = poses[i % poses.size()];
    // Moving on by one column for each place keeps three mates apart even in the same pose: with
    // first at 2 they take columns 2, 0 and 1.
    if (isThere) ShowMate(i, players[i]->Info, pose, Moves[static_cast<std::size_t>(pose)][(first + i) % 3]);
  }
  // A negative placement, logged above, is shown like the tenth place.
  if (Placement) Placement->SetTerm(GetPlacement(placement < 0 ? 9 : std::min(placement, 9)));
  const Handle<Node>* confetti[] = {&confettiGold, &confettiSilver, &confettiColored};
  if (placement >= 0 && placement < 3 && *confetti[placement]) (*confetti[placement])->SetActive(true);
  SetShown(_group, true);
  Run(Enter());
}

void GameOver::ShowMate(std::size_t place, const vexmoorcore::VornPlayerInfo& mate, Pose pose,
                        std::string_view move) {
  MeshToImages[place]->SetupRenderImage(CharacterParts(mate));
  gameplay::PlayerMesh& character = *MeshToImages[place]->GetMesh();
  character.SetFaceMesh(pose == Pose::Loss ? FaceState::Hurt : FaceState::Idle);
  Animator& animator = *character.GetAnimator();
  auto* const triggers = character.Owner().Get<PlayerAnimationTriggers>();
  // Some close their eyes at the beginning of the clip, and then keep them so.
  if (triggers) triggers->disableEyeUpdate = false;
  animator.Play(move, 0, 0);
  // A random start keeps mates from moving in step. The eyes may update only during this first
  // step, which opens them before the update is turned off again.
  animator.Advance(Random::Range(0.0f, 1.0f));
  if (triggers) triggers->disableEyeUpdate = true;
  const auto details = std::ranges::find(PerAnimationDetails, move, &AnimationDetails::animationName);
  // Without details for this move the shadow stays where it is. Either list may also be shorter
  // than the team, so each is checked by itself below.
  if (details == PerAnimationDetails.end() || place >= Shadows.size()) return;
  if (place < details->shadowAnchoredPosition.size())
    Shadows[place]->SetAnchoredPosition(Vector3(details->shadowAnchoredPosition[place], 0));
  if (place < details->shadowSizeDelta.size()) Shadows[place]->SetSize(details->shadowSizeDelta[place]);
}

Routine GameOver::Enter() {
  co_await RealSeconds(showDelayInSeconds);
  // The stage becomes active before the sequencer starts to play on it.
  if (Stage) Stage->SetActive(true);
  if (auto* const entrance = Owner().Get<utils::Sequencer>()) entrance->Play();
}

// ---------------------------------------------------------------- the heart

void HudHpPulse::OnFrame() {
  const ShownMatch* match = ShownMatch::Get();
  if (!match || !match->IsSetUp()) return;
  const auto* player = match->GetLocalMainPlayer();
  const int health = player->GetCurrentState().Health;
  // Any loss of health sets the pulse to full, which then fades by 2.5 a second and is gone after
  // 0.4 seconds. Since _lastHealth starts at 0, the rise to the first reading is no hit.
  if (health < _lastHealth) _pulse = 1;
  _lastHealth = health;
  _pulse = std::max(0.0f, _pulse - Time::Frame() * 2.5f);
  const bool isHurt = IsHurt(*player, player->GetCurrentState());
  // The phase grows by 9 a second, one beat in about 0.7 seconds, and starts anew once the player
  // is no longer hurt. The negative half of the sine is cut off below, which gives a rest between
  // beats. Both effects together reach at most 1 + 0.35 + 0.12 = 1.47.
  _beat = isHurt ? _beat + Time::Frame() * 9 : 0;
  const float scale = 1 + 0.35f * _pulse + (isHurt ? 0.12f * std::max(0.0f, std::sin(_beat)) : 0);
  Owner().Scale = Vector3(scale, scale, 1);
}

}  // namespace nimbrel::vexmoor::gameplay
