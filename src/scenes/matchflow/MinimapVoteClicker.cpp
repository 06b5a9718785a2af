#include "scenes/matchflow/MinimapVoteClicker.h"

#include <cmath>
#include <numbers>

#include "config/Config.h"
#include "core/log/Logger.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/level/MapPicture.h"
#include "model/GameStateData.h"
#include "model/Storage.h"
#include "network/GameServerModule.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Material.h"
#include "platform/loading/SceneFiles.h"
#include "platform/motion/Tween.h"
#include "platform/values/Random.h"
#include "utils/MathUtil.h"
#include "utils/Sequencer.h"

namespace nimbrel::vexmoor::scenes {

using core::Loggers;
using hux::FixedMath;
using hux::Vector2D;
using model::Storage;
using network::GameServerModule;

namespace {

const netplay::gameserver::LobbyState* Lobby() {
  const auto& lobby = Storage::Instance().GameStateData->LobbyState;
  return lobby ? &*lobby : nullptr;
}

}  // namespace

Vector3 LandmarkArrow::GetAnchoredPositionFromNormalizedWorld(Vector2 normalized) const {
  return Vector3(normalized * Owner().Parent()->Size() * 0.5f, 0);
}
void LandmarkArrow::SetNormalizedPosition(Vector2 normalized) {
  Owner().SetAnchoredPosition(GetAnchoredPositionFromNormalizedWorld(normalized));
}

// --- The map ---

void MinimapVoteClicker::OnWake() {
  const model::GameStateData& state = *Storage::Instance().GameStateData;
  const auto rules = config::Config::Instance()->VornGameConfig;
  _rules = rules;
  _level = rules->GetLevelConfig(state.Settings.CurrentLevel);
  if (!state.LobbyState) {
    Loggers::System.Error("Storage.Instance.GameStateData.LobbyState is null! MinimapVoteClicker.Awake");
  }
  if (!state.LobbyState || !_level) return;
  _canVote = true;
  _mapScale = Vector2(_level->LevelTiles.Width, _level->LevelTiles.Height) * 0.5f;
  _eyeCenter = Vector2D::Tiles(state.LobbyState->firstEyeCenterX, state.LobbyState->firstEyeCenterY);
  _eyeRadius = state.LobbyState->firstEyeRadius;
  SetEyeOfTheStorm();
  SetupLearnToVote();
}

Vector2 MinimapVoteClicker::GetNormalizedWorld(Vector2D world) const {
  return utils::MathUtil::ToVector2(world) / _mapScale;
}

// The first storm leaves this much of the map, and so much is open to the vote.
void MinimapVoteClicker::SetEyeOfTheStorm() {
  const float radius = static_cast<float>(_eyeRadius) / (2 * _mapScale.x);
  if (stormContainer) {
    const Vector2 size = Owner().Size();
    stormContainer->SetAnchoredPosition(Vector3(GetNormalizedWorld(_eyeCenter) * 0.5f * size, 0));
    const std::size_t count = stormContainer->ChildCount();
    for (std::size_t i = 0; i < count; ++i) {
      const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / static_cast<float>(count);
      stormContainer->Child(i).SetLocalPosition(Vector3(std::cos(angle), std::sin(angle), 0) * radius *
                                                size.x);
    }
  }
  auto* const picture = Owner().Get<RawImage>();
  if (!picture) return;
  picture->Texture = gameplay::MakeMapPicture(*_level);
  if (!picture->Material) return;
  picture->Material = picture->Material->Copy();
  const Color center(GetNormalizedWorld(_eyeCenter) * 0.5f + 0.5f, 0, 0);
  for (const char* circle : {"Target", "Current"}) {
    picture->Material->SetVector(Property(std::string("_") + circle + "EyeCenter"), center);
    picture->Material->SetFloat(Property(std::string("_") + circle + "Radius"), radius);
  }
}

void MinimapVoteClicker::SetupLearnToVote() {
  const Node* const help = SceneFiles::Template("Prefab/UI/Onboarding/LearnToVote");
  if (!help || !HelpParent || Storage::Instance().PlayerAccount->GamesPlayed.Get() > GamesWithHelp) return;
  _votingHelp = &help->Copy(HelpParent.Get());
  Vector3 place = _votingHelp->AnchoredPosition();
  place.x = GetNormalizedWorld(_eyeCenter).x * 0.5f * Owner().Size().x;
  _votingHelp->SetAnchoredPosition(place);
}

void MinimapVoteClicker::RemoveVoteHelp() {
  if (_votingHelp) _votingHelp->Destroy();
}

// --- The player's wish ---

void MinimapVoteClicker::OnPointerDown(const Touch& touch) {
  if (!_canVote) return;
  RemoveVoteHelp();
  const Canvas* const canvas = Owner().GetInParents<Canvas>();
  const Vector2 place = ScreenToLocal(Owner(), touch.Position, canvas ? canvas->RenderCamera.Get() : nullptr);
  const Vector2 world = place / (Owner().Size() * 0.5f) * _mapScale;
  const auto landing = FindLandingNear(Vector2D::FromDoubles(world.x, world.y));
  if (!landing) return;
  const int x = FixedMath::ToInt(landing->X), y = FixedMath::ToInt(landing->Y);
  // A wish beside a team-mate's supports it.
  const Vector2D spot = Vector2D::Tiles(x, y);
  SendMapVote(_votes.FindNear(GameServerModule::Identity, spot, voteSnapDistance).value_or(spot));
  SetVote(GameServerModule::Identity, x, y);
}

std::optional<Vector2D> MinimapVoteClicker::FindLandingNear(Vector2D point) const {
  const auto& tiles = _level->LevelTiles;
  if (tiles.CanSpawnHere(point, _eyeCenter, _eyeRadius)) return point;
  hux::HuxRandom random(Random::Range(0, 10000));
  tiles.FixSpawnCoordinate(random, point, _eyeCenter, _eyeRadius);
  return tiles.CanSpawnHere(point, _eyeCenter, _eyeRadius) ? std::optional(point) : std::nullopt;
}

void MinimapVoteClicker::SendMapVote(Vector2D spot) const {
  GameServerModule* const server = GameServerModule::Get();
  if (!server) return Loggers::NetworkGame.Error("Cannot send message, missing gameservermodule");
  network::GameServerMessage message;
  message.type = netplay::gameserver::MessageType::MAP_VOTING;
  message.mapVoteMessage = {.senderIdentity = GameServerModule::Identity,
                            .x = FixedMath::ToInt(spot.X),
                            .y = FixedMath::ToInt(spot.Y)};
  server->Send(message);
}

void MinimapVoteClicker::SetVote(int playerIdentity, int x, int y) {
  if (!_canVote || !Lobby()) return;
  const Vector2D spot = Vector2D::Tiles(x, y);
  const bool isNew = _votes.Set(playerIdentity, spot);
  const bool isOwn = playerIdentity == GameServerModule::Identity;
  const auto mate =
      GetMateIndex(*Lobby(), GameServerModule::Team, GameServerModule::Identity, playerIdentity);
  if (!isOwn && !mate) return;
  LandmarkArrow* const marker = votePooler->GetVisualizer(VisualizerKey::OfId(playerIdentity));
  if (!marker) return;
  const Color color = isOwn ? mapper->LocalPlayerColor : mapper->GetTeamMateColor(*mate, false);
  marker->SetColor(color);
  AnimateVote(*marker, isNew, marker->GetAnchoredPositionFromNormalizedWorld(GetNormalizedWorld(spot)),
              isOwn ? 0 : static_cast<std::size_t>(*mate) + 1, color);
}

// A new marker flies out of the player's name, which flashes and hops each time.
void MinimapVoteClicker::AnimateVote(LandmarkArrow& marker, bool isNew, Vector3 target, std::size_t origin,
                                     const Color& color) {
  Node& arrow = marker.Owner();
  Tween::KillAllOf(arrow);
  arrow.Scale = Vector3(1);
  Label* const name = origin < playerVoteOrigins.size() ? playerVoteOrigins[origin].Get() : nullptr;
  if (name) {
    Tween::KillAllOf(name->Owner());
    Tween::Sequence()
        .Append(Tween::To(*name, &Label::Tint, Color(1), 0.2f))
        .AppendInterval(0.4f)
        .Append(Tween::To(*name, &Label::Tint, color, 0.2f));
    if (auto* const hop = name->Owner().Get<utils::Sequencer>()) hop->Play();
    if (isNew) {
      arrow.SetPosition(name->Owner().Position());
      arrow.Scale = Vector3(0);
      Tween::To(arrow, &Node::Scale, Vector3(1), 0.2f).SetEase(Ease::OutCubic);
    }
  } else if (isNew) {
    arrow.SetAnchoredPosition(target);
  }
  Tween::To(arrow, &Node::AnchoredPosition, &Node::SetAnchoredPosition, target, voteTravelTime);
}

// --- The result ---

void MinimapVoteClicker::ResolveVotes() {
  RemoveVoteHelp();
  if (!std::exchange(_canVote, false) || !Lobby()) return;
  const Landings landings = Landings::Of(*Lobby(), GameServerModule::Team);
  ShowEnemies(landings.Enemies);
  if (!landings.Own) return;
  if (!_votes.All().empty()) return GatherVotes(*landings.Own);
  if (LandmarkArrow* const marker = votePooler->GetVisualizer()) {
    marker->SetColor(mapper->LocalPlayerColor);
    marker->SetNormalizedPosition(GetNormalizedWorld(*landings.Own));
    marker->Owner().Scale = Vector3(0);
    Tween::To(marker->Owner(), &Node::Scale, Vector3(1), 0.2f).SetEase(Ease::OutCubic);
  }
}

void MinimapVoteClicker::ShowEnemies(const std::vector<Vector2D>& landings) {
  for (const Vector2D& landing : landings) {
    LandmarkArrow* const marker = enemySpawnLocation->GetVisualizer();
    if (!marker) continue;
    marker->SetNormalizedPosition(GetNormalizedWorld(landing));
    marker->Owner().Scale = Vector3(0);
    Tween::To(marker->Owner(), &Node::Scale, Vector3(1), 0.2f)
        .SetEase(Ease::OutCubic)
        .SetDelay(Random::Range(2.0f, 3.5f));
  }
}

// All wishes fly to where the team lands. The nearest one becomes the team's, and the others vanish.
void MinimapVoteClicker::GatherVotes(Vector2D landing) {
  const auto winner = _votes.FindWinner(landing);
  for (const LandingVotes::Vote& vote : _votes.All()) {
    LandmarkArrow* const marker = votePooler->Find(VisualizerKey::OfId(vote.Identity));
    if (!marker) continue;
    Node& arrow = marker->Owner();
    Tween::KillAllOf(arrow);
    arrow.Scale = Vector3(1);
    const bool isWinner = vote.Identity == winner;
    const Vector3 target = marker->GetAnchoredPositionFromNormalizedWorld(GetNormalizedWorld(landing));
    if (isWinner) {
      arrow.SetSiblingIndex(arrow.Parent()->ChildCount());
    } else {
      Tween::To(arrow, &Node::Scale, Vector3(0), 0.5f).SetEase(Ease::OutCubic).SetDelay(1);
    }
    Tween::To(arrow, &Node::AnchoredPosition, &Node::SetAnchoredPosition, target, 1.5f)
        .SetEase(Ease::OutCubic)
        .OnComplete(WhileAlive(*marker, [this, marker, isWinner] {
          marker->Owner().SetActive(false);
          if (!isWinner || !mapMarkerFinal) return;
          Node& final = mapMarkerFinal->Copy(marker->Owner().Parent());
          final.SetAnchoredPosition(marker->Owner().AnchoredPosition());
        }));
  }
}

}  // namespace nimbrel::vexmoor::scenes
