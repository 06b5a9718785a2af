#pragma once
#include <array>
#include <map>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/effects/VisualizerPool.h"
#include "platform/draw/Canvas.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Localisation.h"

namespace nimbrel::vexmoor::gameplay {

class PlayerVisualizer;
class VornSpriteMapper;

// What a player says, for four seconds: above its head, or at the edge of the screen where it is.
class ChatPromptVisualizer : public Visualizer {
 public:
  // Where a point lies; Left means beyond the right edge, and Right beyond the left one, as the pointers
  // show.
  enum class AnchorDirection { OnScreen, Top, Bottom, Left, Right };
  static AnchorDirection GetAnchorDirection(const Camera& camera, Vector2 point, float paddingX,
                                            float paddingTop, float paddingBottom);
  // How far to the right a bubble hangs on its anchor, so that it stays inside the screen.
  static float GetSlide(float offset, float halfWidth);
  // How far up or down a bubble leaves another one that it would cover.
  static float GetShift(Vector2 min, Vector2 max, Vector2 otherMin, Vector2 otherMax, bool isDown);
  static std::string GetLocalizedTermForId(const VornSpriteMapper& mapper, int chatId, int chatParameter);
  static void SetLocalizedParams(LocalizationParams& params, int chatId, int chatParameter);

  Handle<Node> Bubble, Arrow;
  Handle<Label> Text;
  float PaddingX = 2, PaddingYTop = 4, PaddingYBottom = 0.5f;

  void PromptDialog(PlayerVisualizer& speaker, int chatId, int chatParameter);
  bool ShouldRecycle() const override { return _secondsLeft <= 0; }
  void OnFrame() override;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    using C = ChatPromptVisualizer;
    return describe::List(describe::Field("Bubble", &C::Bubble), describe::Field("Arrow", &C::Arrow),
                          describe::Field("Text", &C::Text));
  }

 private:
  // On the canvas; the bubble hangs there by that part of itself, so far away.
  void PlaceAt(Vector3 place, Vector2 anchor, Vector2 distance);
  const Node* FindPlaceOfTheFallen() const;
  static constexpr float Duration = 4;
  Handle<PlayerVisualizer> _toFollow;
  float _secondsLeft = Duration;
};
class ChatPromptPool : public VisualizerPool<ChatPromptVisualizer, vexmoorcore::VornPlayer> {};

// Eight things to say to the own team. One of them follows what the player does.
class ChatOptions : public Component {
 public:
  struct Context {
    int ChatId = 0, Parameter = 0;
    bool operator==(const Context&) const = default;
  };
  // What there is to say now, or `otherwise`.
  static Context FindContext(const vexmoorcore::VornPlayer& player, int frame, int otherwise);

  Handle<gameplay::ChatPromptPool> ChatPromptPool;
  // The panel has a text for each choice, in the order of their indexes.
  Handle<Node> Panel, ChatIcon, ChatIconClose;

  void Show();
  void Close();
  void Toggle() { Panel && Panel->IsActiveSelf() ? Close() : Show(); }
  void PressDialogChoice(int index);
  // -1 for an index that there isn't.
  int IndexToChatId(int index) const;

  // The team's chat and pings of the last frames, each once.
  void ShowTeamSignals();
  void PromptChat(int playerId, int chatId, int chatParameter);

  void OnWake() override;
  void OnStart() override;
  void OnFrame() override;

  static constexpr auto Fields() {
    using C = ChatOptions;
    using describe::Field;
    return describe::List(Field("ChatPromptPool", &C::ChatPromptPool), Field("Panel", &C::Panel),
                          Field("ChatIcon", &C::ChatIcon), Field("ChatIconClose", &C::ChatIconClose));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Toggle", &ChatOptions::Toggle), Operation("Close", &ChatOptions::Close),
                      Operation("PressDialogChoice", &ChatOptions::PressDialogChoice));
  }

 private:
  static constexpr int ContextChatIndex = 3;  // follows what the player does
  std::array<int, 8> _ids{};
  std::vector<Localize*> _labels;
  Context _current;
  // By player: the frames of its last signals that were shown.
  struct Seen {
    int Chat = -30, Ping = 0;
  };
  std::map<int, Seen> _seen;
};

}  // namespace nimbrel::vexmoor::gameplay
