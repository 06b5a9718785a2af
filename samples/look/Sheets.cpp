// Sheets that explain a match: all its effects, and what lies over it.
#include <algorithm>
#include <set>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/match/EventPresenter.h"
#include "gameplay/match/MatchEffects.h"
#include "gameplay/visuals/EffectVisualizer.h"
#include "platform/draw/Particles.h"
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

void ClearTheGround() {
  for (const char* name : {"Level", "KeyShrines", "Storm", "Dust"})
    if (Node* node = Node::FindByName(name)) node->SetActive(false);
  Camera::Main()->Background = Color(0.36f, 0.55f, 0.35f, 1);
}

// An effect of the sheet, which begins so that its fullest moment is the one in the picture.
struct Sample {
  Node* Effect;
  std::vector<ParticleSystem*> Particles;
  int BestFrame = 0;
  float Most = 0, Largest = 0;

  void Play() const {
    for (ParticleSystem* particles : Particles) particles->Clear();
    for (ParticleSystem* particles : Particles) particles->Play();
  }
  void Judge(int frame) {
    float filled = 0;
    for (ParticleSystem* particles : Particles) {
      for (const ParticleSystem::Particle& one : particles->Live()) {
        const float life = one.Age / one.Lifetime;
        const auto share = [&](const Curve& curve) { return curve.Keys.empty() ? 1 : curve.At(life); };
        const float size = one.Size * share(particles->SizeOverLife);
        Largest = std::max(Largest, size);
        filled += size * size * one.Tint.a * share(particles->AlphaOverLife);
      }
    }
    if (filled <= Most) return;
    Most = filled;
    BestFrame = frame;
  }
};

// Each effect once, in a field of its own and in its best moment.
void ShowEffects() {
  gameplay::GameController& match = BegunMatch();
  match.SetEnabled(false);
  ClearTheGround();
  for (const char* name : {"Display", "Pools"})
    if (Node* node = Node::FindByName(name)) node->SetActive(false);
  const Camera& camera = *Camera::Main();
  Node& canvas = MakeCanvas();
  std::set<const Node*> shown;
  std::vector<Sample> samples;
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
    // As with a legendary weapon.
    const auto* swing = effect.Get<gameplay::AttackVisualizer>();
    if (swing && swing->LightningRuneEffects) swing->LightningRuneEffects->SetActive(true);
    samples.push_back({&effect, effect.GetAllBelow<ParticleSystem>()});
    AddText(canvas, Vector2(camera.ToScreen(Vector3(at - Vector2(0, 1.35f), 0))), {182, 34},
            entry.Template->Name);
  }
  constexpr int Frames = 40, Drawn = 2;
  for (const Sample& sample : samples) sample.Play();
  for (int frame = 1; frame <= Frames; ++frame) {
    PassFrame();
    for (Sample& sample : samples) sample.Judge(frame);
  }
  constexpr float Room = 2.7f;
  for (const Sample& sample : samples) sample.Effect->Scale = Vector3(Room / std::max(sample.Largest, Room));
  // The last frames pass while the picture is drawn.
  for (int left = Frames; left >= Drawn; --left) {
    for (const Sample& sample : samples) {
      if (std::max(sample.BestFrame, Drawn) == left) sample.Play();
    }
    if (left > Drawn) PassFrame();
  }
}
const Example effects("ingame/effects", BeginTeamMatch, ShowEffects);

// A number at each thing, and what they mean in the middle.
void ExplainDisplay() {
  const gameplay::GameController& match = BegunMatch();
  const auto isShown = [](const char* name) {
    const Node* node = Node::FindByName(name);
    return node && node->IsActive();
  };
  // Something lies in reach.
  for (int i = 0; i < 3000; ++i) {
    if (match.GetLocalMainPlayer()->GetCurrentState().SecondaryWeaponAmmo > 0 &&
        (isShown("Safe/SwapPrimary") || isShown("Safe/SwapSecondary")))
      break;
    PassFrame();
  }
  ClearTheGround();
  match.Hud->ShowMapButtonNotification();
  match.Hud->KeyCountContainer->SetActive(true);
  constexpr std::pair<const char*, const char*> notes[] = {
      {"Safe/MapButton", "the map; a mark tells of news"},
      {"Safe/ChatButton", "quick chat"},
      {"Team/Mate1", "a team mate: level, health, gear"},
      {"Counters/Keys", "keys for booths"},
      {"Counters/Kills", "knocked out by the team"},
      {"Counters/Teams", "teams left"},
      {"PadArea/Base", "run; the pad follows the thumb"},
      {"Thumbs/Primary", "strike; drag to aim"},
      {"Safe/Secondary", "gear, and how much is left"},
      {"Safe/Ability", "the animal's own gift"},
      {"Safe/SwapPrimary", "take the weapon that lies here"},
      {"Safe/SwapSecondary", "take the gear that lies here"},
  };
  Node& canvas = MakeCanvas();
  const Vector2 size = Camera::Main()->PixelSize();
  constexpr float Row = 44;
  int number = 0;
  for (const auto& [object, text] : notes) {
    const Node* node = Node::FindByName(object);
    if (!node || !node->IsActive()) continue;
    const Vector3 corner = node->ToWorld(Vector3(node->RectMin() + node->Size() * Vector2(0.12f, 0.88f), 0));
    AddText(canvas, Canvas::RootOf(*node)->ToScreen(corner), {50, 44}, std::to_string(++number));
    const float below = static_cast<float>(number) * Row;
    AddText(canvas, {size.x / 2 - 500, size.y / 2 - 10 - below}, {50, 40}, std::to_string(number));
    AddText(canvas, {size.x / 2 - 200, size.y / 2 - 10 - below}, {540, 40}, text);
  }
}
const Example display("ingame/display", BeginTeamMatch, ExplainDisplay);

}  // namespace
}  // namespace nimbrel::vexmoor::look
