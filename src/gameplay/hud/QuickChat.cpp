#include "gameplay/hud/QuickChat.h"

#include <algorithm>

#include "core/log/Logger.h"
#include "engine/vexmoorcore/entity/VornLoot.h"
#include "engine/vexmoorcore/entity/VornShrine.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/hud/Compass.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/hud/Minimap.h"
#include "gameplay/match/FollowPlayer.h"
#include "gameplay/match/ShownMatch.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/HealthBars.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "model/Storage.h"
#include "model/VexAnalytics.h"
#include "platform/device/Screen.h"
#include "platform/objects/Time.h"

namespace nimbrel::vexmoor::gameplay {

namespace ItemSlot = vexmoorcore::ItemSlot;
using vexmoorcore::VornChatType;
using vexmoorcore::VornInput;
using vexmoorcore::VornPlayer;

namespace {

// Signals are looked for in so many frames: inputs may come late.
constexpr int SignalFrames = 10;

}  // namespace

// ---------------------------------------------------------------- bubbles

ChatPromptVisualizer::AnchorDirection ChatPromptVisualizer::GetAnchorDirection(const Camera& camera,
                                                                               Vector2 point, float paddingX,
                                                                               float paddingTop,
                                                                               float paddingBottom) {
  const Vector2 from = point - Vector2(camera.Owner().Position());
  const float height = camera.OrthographicSize, width = height * camera.Aspect();
  if (std::abs(from.x) <= width - paddingX && from.y <= height - paddingTop &&
      from.y >= paddingBottom - height)
    return AnchorDirection::OnScreen;
  if (from.y <= paddingBottom - height) return AnchorDirection::Bottom;
  if (from.y >= height - paddingTop) return AnchorDirection::Top;
  return from.x <= paddingX - width ? AnchorDirection::Right : AnchorDirection::Left;
}

float ChatPromptVisualizer::GetSlide(float offset, float halfWidth) {
  return (std::clamp(offset / halfWidth, -1.0f, 1.0f) + 1) * 0.5f * 0.7f + 0.15f;
}

std::string ChatPromptVisualizer::GetLocalizedTermForId(const VornSpriteMapper& mapper, int chatId,
                                                        int chatParameter) {
  if (chatId == VornChatType::PICK_UP)
    return mapper.HasGraphics(chatParameter) ? "VORN_INGAME/CHAT_PICK_UP"
                                             : "VORN_INGAME/CHAT_PICK_UP_GENERIC";
  const ChatMessageMapper* chat = mapper.GetChatMapperWithId(chatId);
  return chat ? chat->LocalizedTerm : "";
}

void ChatPromptVisualizer::SetLocalizedParams(LocalizationParams& params, int chatId, int chatParameter) {
  if (chatId != VornChatType::PICK_UP || chatParameter <= 0) return;
  const auto* item = Match().GetGameConfig().GetLootConfig(chatParameter);
  const int rarity = item ? item->GetGlobalStatSafeDefaultZero(vexmoorcore::ItemStateType::Rarity) : 0;
  const Vector3 own(Match().SpriteMapper->GetRarityColor(rarity));
  // As dark as the white bubble needs.
  const float lightness = glm::dot(own, Vector3(0.3f, 0.59f, 0.11f));
  const Vector3 color = own * std::min(1.0f, 0.42f / lightness) * 255.0f + 0.5f;
  params.SetParameterValue("COLOR", fmt::format("#{:02X}{:02X}{:02X}", static_cast<int>(color.r),
                                                static_cast<int>(color.g), static_cast<int>(color.b)));
  params.SetParameterValue("ITEM", fmt::format("ITEMS/{}", chatParameter));
}

void ChatPromptVisualizer::PromptDialog(PlayerVisualizer& speaker, int chatId, int chatParameter) {
  _toFollow = &speaker;
  _secondsLeft = Duration;
  auto* localize = Text ? Text->Owner().Get<Localize>() : nullptr;
  auto* params = Text ? Text->Owner().Get<LocalizationParams>() : nullptr;
  if (!localize || !params) return;
  const VornSpriteMapper& mapper = *Match().SpriteMapper;
  Text->Tint =
      chatId == VornChatType::HELP_ME
          ? mapper.RedChatColor
          : mapper.GetTeamMateDarkColor(ShownMatch::GetTeamColorIndex(speaker.Player->GetMyTeamMemberIndex()),
                                        speaker.MainPlayer);
  SetLocalizedParams(*params, chatId, chatParameter);
  localize->SetTerm(GetLocalizedTermForId(mapper, chatId, chatParameter));
  localize->Refresh();
}

void ChatPromptVisualizer::OnFrame() {
  _secondsLeft -= Time::Frame();
}

void ChatPromptVisualizer::PlaceAt(Vector3 place, Vector2 anchor, Vector2 distance) {
  Owner().SetPosition(place);
  if (Arrow) Arrow->SetAnchoredPosition(Vector3(distance, 0));
  if (!Bubble || !Bubble->Rect) return;
  Bubble->Rect->AnchorMin = Bubble->Rect->AnchorMax = Bubble->Rect->Pivot = anchor;
  Bubble->SetAnchoredPosition(Vector3(distance, 0));
  const auto* const canvas = Owner().GetInParents<Canvas>();
  if (!canvas || !Displays().ChatOptions) return;
  const float top = canvas->Owner().Corners()[2].y;
  const auto move = [&](float up) {
    Bubble->SetPosition(Bubble->Position() + Vector3(0, up, 0));
    if (Arrow) Arrow->SetPosition(Arrow->Position() + Vector3(0, up, 0));
  };
  move(std::min(0.0f, top - Bubble->Corners()[2].y));
  // Mates in one place often speak at once; at the upper edge there is only room below.
  const auto& bubbles = Displays().ChatOptions->ChatPromptPool->GetAllActiveVisualizers();
  for (std::size_t i = 0; i < 2; ++i) {
    for (const ChatPromptVisualizer* other : bubbles) {
      if (other == this) break;
      const auto own = Bubble->Corners(), its = other->Bubble->Corners();
      const float up = GetShift(own[0], own[2], its[0], its[2], anchor.y == 1);
      move(own[2].y + up > top ? GetShift(own[0], own[2], its[0], its[2], true) : up);
    }
  }
}

float ChatPromptVisualizer::GetShift(Vector2 min, Vector2 max, Vector2 otherMin, Vector2 otherMax,
                                     bool isDown) {
  if (min.x >= otherMax.x || max.x <= otherMin.x || min.y >= otherMax.y || max.y <= otherMin.y) return 0;
  return isDown ? otherMin.y - max.y : otherMax.y - min.y;
}

// Who waits to come back speaks beside the chat button, or beside its bar in the corner.
const Node* ChatPromptVisualizer::FindPlaceOfTheFallen() const {
  if (!_toFollow->Player || _toFollow->Player->GetCurrentState().Health > 0) return nullptr;
  if (_toFollow->MainPlayer) {
    const TouchButton* button = Displays().Controls ? Displays().Controls->ChatButton.Get() : nullptr;
    return button ? &button->Owner() : nullptr;
  }
  for (const auto& bar : Entities().HealthControllers) {
    if (bar && bar->Player == _toFollow->Player) return bar->BubbleAnchor.Get();
  }
  return nullptr;
}

void ChatPromptVisualizer::OnLateFrame() {
  const Camera* camera = FollowPlayer::Instance ? FollowPlayer::Instance->GetCam() : nullptr;
  const Canvas* canvas = Owner().GetInParents<Canvas>();
  if (!_toFollow || !camera || !canvas) return;
  constexpr float Distance = 12, Edge = 40;
  if (const Node* waiting = FindPlaceOfTheFallen())
    return PlaceAt(waiting->Position(), {0, 0.5f}, {waiting->Size().x / 2 + Distance, 0});
  const Vector2 place(_toFollow->Owner().Position());
  const float halfWidth = camera->OrthographicSize * camera->Aspect();
  const float slide = GetSlide(place.x - camera->Owner().Position().x, halfWidth - PaddingX);
  const Node& above = _toFollow->FloatingAbovePlayer ? *_toFollow->FloatingAbovePlayer : _toFollow->Owner();
  const Vector2 screen(camera->ToScreen(above.Position()));
  Vector3 atEdge = canvas->ToWorld(glm::clamp(screen, Screen::SafeMin + Edge, Screen::SafeMax - Edge));
  float away = Distance;
  // Beside the needle that points there: nothing covers that one.
  const Compass* compass = _toFollow->MainPlayer ? nullptr : Displays().Compass.Get();
  const CompassNeedle* needle = compass ? compass->GetNeedle(*_toFollow->Player) : nullptr;
  if (needle && needle->Owner().IsActive()) {
    atEdge = needle->Owner().Position();
    away += needle->Owner().Size().x / 2;
  }
  switch (GetAnchorDirection(*camera, place, PaddingX, PaddingYTop, PaddingYBottom)) {
    case AnchorDirection::OnScreen: {
      // Above the bar, and the name that others have over it.
      const float bar = _toFollow->MainPlayer ? 20 : 50;
      return PlaceAt(canvas->ToWorld(screen), {_toFollow->MainPlayer ? 0.5f : slide, 0}, {0, bar + Distance});
    }
    case AnchorDirection::Top:
      return PlaceAt(atEdge, {slide, 1}, {0, -away});
    case AnchorDirection::Bottom:
      return PlaceAt(atEdge, {slide, 0}, {0, away});
    case AnchorDirection::Left:
      return PlaceAt(atEdge, {1, 0.5f}, {-away, 0});
    case AnchorDirection::Right:
      return PlaceAt(atEdge, {0, 0.5f}, {away, 0});
  }
}

// ---------------------------------------------------------------- what to say

ChatOptions::Context ChatOptions::FindContext(const VornPlayer& player, int frame, int otherwise) {
  const auto& state = player.GetCurrentState();
  for (const int slot : {ItemSlot::None, ItemSlot::Weapon, ItemSlot::Gear}) {
    if (const vexmoorcore::VornLoot* loot = player.GetPickUpNearby(state, 0, slot))
      return {VornChatType::PICK_UP, loot->GetCurrentState().LootType};
  }
  const auto& tiles = player.GetLevelConfig().LevelTiles;
  if (tiles.GetBushAtWorld(state.Position.X, state.Position.Y)) return {VornChatType::HIDE_IN_GRASS, 0};
  const auto& rules = player.GetConfig();
  const auto& shrines = player.GetSession().GetActiveShrines();
  if (frame >= rules.ShrineAnnouncedAtFrame && frame <= rules.ShrineActivatesAtFrame) {
    for (const vexmoorcore::VornShrine* shrine : shrines) {
      // Nothing is to be waited for at one that is awake, as many are from the start.
      if (shrine->IsCurrentlyActive()) continue;
      const auto& close = shrine->GetPlayersClose(0);
      if (std::ranges::find(close, static_cast<const vexmoorcore::VornEntity*>(&player)) != close.end())
        return {VornChatType::PREPARE_FOR_SHRINE, 0};
    }
  }
  for (std::size_t i = shrines.size(); i-- > 0;) {
    if (shrines[i]->IsCurrentlyActive() && shrines[i]->IsStandingOnAnyPoints(state.Position))
      return {VornChatType::OPEN_SHRINE, 0};
  }
  return {otherwise, 0};
}

void ChatOptions::OnWake() {
  if (Panel) Panel->SetActive(false);
  if (ChatIconClose) ChatIconClose->SetActive(false);
}

void ChatOptions::OnStart() {
  if (!ShownMatch::Get()) return;
  const VornSpriteMapper& mapper = *Match().SpriteMapper;
  const auto idOf = [&](ChatMessageType type) {
    const ChatMessageMapper* chat = mapper.GetChatMapperFirstOfType(type);
    return chat ? chat->ChatId : -1;
  };
  using T = ChatMessageType;
  _ids = {idOf(T::FixedOption1),
          idOf(T::FixedOption2),
          idOf(T::FixedOption3),
          idOf(T::ContextSensitiveDefault),
          VornChatType::UNKNOWN_FROM_SHOP_1,
          VornChatType::UNKNOWN_FROM_SHOP_2,
          idOf(T::FixedOptionYes),
          idOf(T::FixedOptionNo)};
  _current = {_ids[ContextChatIndex], 0};
  if (Panel) _labels = Panel->GetAllBelow<Localize>(true);
  if (_labels.size() != _ids.size()) {
    core::Loggers::Game.Error("The panel has {0} texts for {1} things to say", _labels.size(), _ids.size());
    _labels.clear();
  }
  for (std::size_t i = 0; i < _labels.size(); ++i)
    _labels[i]->SetTerm(ChatPromptVisualizer::GetLocalizedTermForId(mapper, _ids[i], 0));
}

void ChatOptions::Show() {
  if (ChatIcon) ChatIcon->SetActive(false);
  if (ChatIconClose) ChatIconClose->SetActive(true);
  if (Panel) Panel->SetActive(true);
}

void ChatOptions::Close() {
  if (ChatIcon) ChatIcon->SetActive(true);
  if (ChatIconClose) ChatIconClose->SetActive(false);
  if (Panel) Panel->SetActive(false);
  model::Storage::Instance().VexOnboardingState->HasPressedChatButton.Set(true);
}

void ChatOptions::OnFrame() {
  if (!Panel || !Panel->IsActiveSelf() || !ShownMatch::Get() || !Match().IsSetUp()) return;
  const Context now =
      FindContext(*Match().GetLocalMainPlayer(), Match().GetCurrentFrame(), _ids[ContextChatIndex]);
  if (now == _current || _labels.empty()) return;
  _current = now;
  Localize& label = *_labels[ContextChatIndex];
  if (auto* params = label.Owner().Get<LocalizationParams>())
    ChatPromptVisualizer::SetLocalizedParams(*params, now.ChatId, now.Parameter);
  label.SetTerm(
      ChatPromptVisualizer::GetLocalizedTermForId(*Match().SpriteMapper, now.ChatId, now.Parameter));
  label.Refresh();
}

int ChatOptions::IndexToChatId(int index) const {
  if (index == ContextChatIndex) return _current.ChatId;
  return index >= 0 && index < static_cast<int>(_ids.size()) ? _ids[static_cast<std::size_t>(index)] : -1;
}

void ChatOptions::PressDialogChoice(int index) {
  const int id = IndexToChatId(index);
  if (id < 0) {
    core::Loggers::Game.Error("Clicked on index {0}, returned id {1} which is invalid", index, id);
    return;
  }
  const int parameter = id == _current.ChatId ? _current.Parameter : 0;
  Displays().Controls->Requests.SetChatToSubmitNextFrame(id, parameter, Match().GetCurrentFrame());
  Close();
  model::VexAnalytics::LogChatMessage(
      ChatPromptVisualizer::GetLocalizedTermForId(*Match().SpriteMapper, id, parameter));
}

// ---------------------------------------------------------------- what the team says

void ChatOptions::ShowTeamSignals() {
  const int now = Match().GetCurrentFrame();
  for (VornPlayer* player : ShownMatch::CachedLocalTeamPlayers) {
    Seen& seen = _seen[player->GetId()];
    Minimap* map = Displays().Map.Get();
    for (int frame = std::max(now - SignalFrames + 1, 1); frame <= now; ++frame) {
      const VornInput* input = player->GetInput(frame, now);
      if (!input) continue;
      if (input->Chat != 0 && frame >= seen.Chat + vexmoorcore::FramesPerSecond) {
        seen.Chat = frame;
        PromptChat(player->GetId(), input->Chat, input->ChatParameter);
      }
      if (!map || frame <= seen.Ping || (!input->HasPing && !input->RemovePing)) continue;
      seen.Ping = frame;
      if (input->RemovePing) map->RemovePing(*player);
      if (!input->HasPing) continue;
      const Color color = Match().SpriteMapper->GetTeamMateColor(
          ShownMatch::GetTeamColorIndex(player->GetMyTeamMemberIndex()),
          player == Match().GetLocalMainPlayer());
      map->CreatePingAtMap(*player, color, input->PingX, input->PingY);
      PromptChat(player->GetId(), VornChatType::LETS_GO_HERE, 0);
      if (player != Match().GetLocalMainPlayer() && Displays().Hud)
        Displays().Hud->ShowMapButtonNotification();
    }
  }
}

void ChatOptions::PromptChat(int playerId, int chatId, int chatParameter) {
  // Mates may have a newer game.
  if (!Match().SpriteMapper->GetChatMapperWithId(chatId)) return;
  PlayerVisualizer* speaker = Entities().GetPlayerVisualizer(playerId);
  ChatPromptVisualizer* bubble =
      speaker && ChatPromptPool ? ChatPromptPool->GetVisualizer(speaker->Player) : nullptr;
  if (!bubble) return;
  bubble->PromptDialog(*speaker, chatId, chatParameter);
  if (Match().FollowPlayerCamera)
    Match().AudioMapper->ChatPopup.PlayRandomClip(Match().FollowPlayerCamera->UiSounds.Get());
}

}  // namespace nimbrel::vexmoor::gameplay
