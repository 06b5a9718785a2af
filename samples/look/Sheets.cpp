// Sheets that explain a match: all its effects, and what lies over it.
#include <algorithm>
#include <set>

#include "gameplay/hud/MatchHud.h"
#include "gameplay/match/EventPresenter.h"
#include "gameplay/match/MatchEffects.h"
#include "platform/scene/Camera.h"
#include "platform/ui/Canvas.h"
#include "platform/ui/Graphics.h"
#include "samples/look/Example.h"
#include "samples/look/MatchExamples.h"

namespace nimbrel::vexmoor::look {
namespace {

using namespace platform;

void AddText(Node& canvas, Vector2 at, Vector2 size, const std::string& text) {
  Node& box = Node::Make("Text", &canvas);
  box.Rect.emplace().SizeDelta = size;
  box.SetPosition(canvas.Get<Canvas>()->ToWorld(at));
  auto& ground = box.Add<Image>();
  ground.Tint = Color(0.12f, 0.07f, 0.25f, 0.85f);
  Node& words = Node::Make("Words", &box);
  words.Rect.emplace().SizeDelta = size - Vector2(16, 4);
  auto& label = words.Add<RichLabel>();
  label.Text = text;
  label.FontSize = 30;
  label.MinFontSize = 14;
  label.Alignment = RichLabel::AlignmentAt(Place::Center);
}

Node& MakeCanvas() {
  Node& canvas = Node::Make("Notes");
  canvas.Layer = LayerNumber("UI");
  auto& front = canvas.Add<Canvas>();
  front.SortingLayer = SortingLayer::UI;
  front.SortingOrder = 100;
  front.Fit();
  return canvas;
}

// Each effect once, in a field of its own; look at it after 0.15 seconds.
void ShowEffects() {
  gameplay::GameController& match = BegunMatch();
  match.SetEnabled(false);
  for (const char* name : {"Level", "KeyShrines", "Display", "Storm", "Pools"})
    if (Node* node = Node::FindByName(name)) node->SetActive(false);
  Camera& camera = *Camera::Main();
  camera.Background = Color(0.36f, 0.55f, 0.35f, 1);
  Node& canvas = MakeCanvas();
  std::set<const Node*> shown;
  constexpr int Columns = 10;
  for (const auto& entry : match.Effects->Pools) {
    if (!entry.Template || !shown.insert(entry.Template.Get()).second) continue;
    const int place = static_cast<int>(shown.size()) - 1;
    const Vector2 cell(static_cast<float>(place % Columns) - 4.5f,
                       2.5f - static_cast<float>(place / Columns));
    const Vector2 at = Vector2(camera.Owner().Position()) + cell * Vector2(3.55f, 3.3f);
    Node& effect = entry.Template->CopyAt(Vector3(at, 0));
    effect.SetActive(true);
    if (auto* visual = effect.Get<gameplay::Visualizer>()) visual->SetEnabled(false);
    for (ParticleSystem* particles : effect.GetAllBelow<ParticleSystem>(true)) {
      particles->Clear();
      particles->Play();
    }
    AddText(canvas, Vector2(camera.ToScreen(Vector3(at - Vector2(0, 1.35f), 0))), {182, 34},
            entry.Template->Name);
  }
}
const Example effects("ingame/effects", BeginTeamMatch, ShowEffects);

void ExplainDisplay() {
  const gameplay::GameController& match = BegunMatch();
  match.Hud->ShowMapButtonNotification();
  const struct {
    const char *Object, *Text;
    Vector2 Away;  // in units of the canvas
  } notes[] = {
      {"Safe/MapButton", "map", {-60, 0}},
      {"Safe/ChatButton", "quick chat", {200, 0}},
      {"Team/Mate1", "a team mate: level, health, shield, gear", {0, -80}},
      {"Counters/Keys", "keys for booths", {0, -66}},
      {"Counters/Kills", "knocked out", {0, -66}},
      {"Counters/Teams", "teams left", {0, -66}},
      {"PadArea/Base", "run", {0, 190}},
      {"Thumbs/Primary", "strike; drag to aim", {0, -128}},
      {"Safe/Secondary", "gear, and how much is left", {-60, 128}},
      {"Safe/Ability", "the animal's own gift", {-250, 0}},
  };
  Node& canvas = MakeCanvas();

  for (const auto& note : notes) {
    const Node* node = Node::FindByName(note.Object);
    if (!node) continue;
    const Vector3 middle = node->ToWorld(Vector3(node->RectMin() + node->Size() / 2.0f, 0));
    const float width = 16.5f * static_cast<float>(std::string_view(note.Text).size()) + 30;
    const Canvas* under = Canvas::RootOf(*node);
    Vector2 at = under->ToScreen(middle) + note.Away;
    const Vector2 half(width / 2 + 12, 30), size = Camera::Main()->PixelSize();
    at = glm::clamp(at, half, size - half);
    AddText(canvas, at, {width, 46}, note.Text);
  }
}
const Example display("ingame/display", BeginTeamMatch, ExplainDisplay);

}  // namespace
}  // namespace nimbrel::vexmoor::look
