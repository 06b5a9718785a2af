// Sheets that explain a match: all its effects, and what lies over it.
#include <algorithm>
#include <set>

#include "engine/vexmoorcore/entity/VornPlayer.h"
#include "engine/vexmoorcore/session/VornSession.h"
#include "gameplay/effects/EffectVisualizer.h"
#include "gameplay/effects/MatchEffects.h"
#include "gameplay/hud/MatchAnnouncer.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/hud/MatchEnd.h"
#include "gameplay/hud/MatchHud.h"
#include "gameplay/visuals/EventPresenter.h"
#include "gameplay/visuals/SpeedVisualizer.h"
#include "platform/draw/Camera.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/Particles.h"
#include "platform/ui/Graphics.h"
#include "practice/PracticeMatch.h"
#include "samples/look/Example.h"
#include "samples/look/MatchExamples.h"

namespace nimbrel::vexmoor::look {
namespace {

using namespace platform;
using gameplay::Displays;
using gameplay::Effects;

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
  Vector2 Middle;  // of its field
  std::vector<ParticleSystem*> Particles;
  int BestFrame = 0;
  float Most = 0;
  // What it covers then, from its own place.
  Vector2 Min{0}, Max{0};

  void Play() const {
    for (ParticleSystem* particles : Particles) particles->Clear();
    for (ParticleSystem* particles : Particles) particles->Play();
  }
  void Judge(int frame) {
    float filled = 0;
    Vector2 min(1000), max(-1000);
    const Vector2 place(Effect->Position());
    const auto cover = [&](Vector2 from, Vector2 to) {
      min = glm::min(min, from - place);
      max = glm::max(max, to - place);
    };
    for (ParticleSystem* particles : Particles) {
      for (const ParticleSystem::Particle& one : particles->Live()) {
        const float life = one.Age / one.Lifetime;
        const auto share = [&](const Curve& curve) { return curve.Keys.empty() ? 1 : curve.At(life); };
        const float size = one.Size * share(particles->SizeOverLife);
        const float alpha = one.Tint.a * share(particles->AlphaOverLife);
        filled += size * size * alpha;
        const Vector2 at(particles->UsesWorld ? one.Position : particles->Owner().ToWorld(one.Position));
        if (alpha > 0.1f) cover(at - size / 2, at + size / 2);
      }
    }
    if (frame > 1 && filled <= Most) return;
    for (const SpriteRenderer* sprite : Effect->GetAllBelow<SpriteRenderer>()) {
      const Box box = sprite->WorldBox();
      cover(Vector2(box.Min), Vector2(box.Max));
    }
    Most = filled;
    BestFrame = frame;
    Min = min;
    Max = max;
  }
  // Fills its field as well as it can.
  void Fit(Vector2 room) const {
    const Vector2 size = glm::max(Max - Min, Vector2(0.1f));
    const float scale = std::min({room.x / size.x, room.y / size.y, 2.5f});
    Effect->Scale = Vector3(scale);
    Effect->SetPosition(Vector3(Middle - (Min + Max) / 2.0f * scale, 0));
  }
};

// Each effect once, in a field of its own and in its best moment.
void ShowEffects() {
  BegunMatch();
  HaltMatch();
  ClearTheGround();
  for (const char* name : {"Display", "Pools"})
    if (Node* node = Node::FindByName(name)) node->SetActive(false);
  const Camera& camera = *Camera::Main();
  Node& canvas = MakeCanvas();
  std::set<const Node*> shown;
  std::vector<Sample> samples;
  constexpr int Columns = 10;
  for (const auto& entry : Effects().Pools) {
    // After-images show somebody.
    if (entry.Template && entry.Template->Get<gameplay::SpeedVisualizer>()) continue;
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
    samples.push_back({&effect, at + Vector2(0, 0.3f), effect.GetAllBelow<ParticleSystem>()});
    AddText(canvas, Vector2(camera.ToScreen(Vector3(at - Vector2(0, 1.35f), 0))), {182, 34},
            entry.Template->Name);
  }
  constexpr int Frames = 40, Drawn = 2;
  for (const Sample& sample : samples) sample.Play();
  for (int frame = 1; frame <= Frames; ++frame) {
    PassFrame();
    for (Sample& sample : samples) sample.Judge(frame);
  }
  for (const Sample& sample : samples) sample.Fit({3.2f, 2.2f});
  // The last frames pass while the picture is drawn.
  for (int left = Frames; left >= Drawn; --left) {
    for (const Sample& sample : samples) {
      if (std::max(sample.BestFrame, Drawn) == left) sample.Play();
    }
    if (left > Drawn) PassFrame();
  }
}
const Example effects("ingame/effects", BeginTeamMatch, ShowEffects);

// A number at each thing, and above the middle what they mean.
void ExplainDisplay() {
  BegunMatch();
  const auto isShown = [](const char* name) {
    const Node* node = Node::FindByName(name);
    return node && node->IsActive();
  };
  // A weapon and gear lie in reach, and some gear is held.
  vexmoorcore::VornSession& host = *Node::FindComponent<practice::PracticeMatch>()->GetHostSession();
  vexmoorcore::VornPlayerState& self = host.GetPlayer(gameplay::ShownMatch::LocalPlayerId)->GetCurrentState();
  for (int i = 0; i < 900 && !(isShown("Safe/SwapPrimary") && isShown("Safe/SwapSecondary")); ++i) {
    if (i % 60 == 0) {
      self.PrimaryWeapon = vexmoorcore::VornLootType::IvoryMace;
      self.SecondaryWeapon = vexmoorcore::VornLootType::Bow;
      self.SecondaryWeaponAmmo = 2;
      self.EventKeys = 2;
      for (const int item : {vexmoorcore::VornLootType::Greatsword, vexmoorcore::VornLootType::Bomb}) {
        vexmoorcore::LootState loot(self.Position, item, 1);
        host.CreateLoot(loot, 0, 0, true);
      }
    }
    PassFrame();
  }
  // So it stays, while the buttons finish to come.
  HaltMatch();
  for (int i = 0; i < 16; ++i) PassFrame();
  ClearTheGround();
  for (const char* name : {"Pools/Loot", "WoodGib", "KeySign(Clone)"})
    if (Node* node = Node::FindByName(name)) node->SetActive(false);
  Displays().Announcer->DisableAllAnnouncements();
  Displays().Hud->MapButtonNotification->SetActive(true);
  Displays().Hud->KeyCountContainer->SetActive(true);
  const Node* heart = &Node::FindComponent<gameplay::HudHpPulse>()->Owner();
  const std::pair<const Node*, const char*> notes[] = {
      {Node::FindByName("Safe/MapButton"), "the map; a mark tells of news"},
      {Node::FindByName("Safe/ChatButton"), "quick chat"},
      {Node::FindByName("Team/Mate1"), "a team mate: level, health, gear"},
      {Node::FindByName("Counters/Keys"), "keys for booths"},
      {Node::FindByName("Counters/Kills"), "knocked out by the team"},
      {Node::FindByName("Counters/Teams"), "teams left"},
      {heart, "your health; the heart beats at the end"},
      {Node::FindByName("PadArea/Base"), "run; the pad follows the thumb"},
      {Node::FindByName("Thumbs/Primary"), "strike; drag to aim"},
      {Node::FindByName("Safe/Secondary"), "gear, and how much is left"},
      {Node::FindByName("Safe/Ability"), "the animal's own gift"},
      {Node::FindByName("Safe/SwapPrimary"), "take the weapon that lies here"},
      {Node::FindByName("Safe/SwapSecondary"), "take the gear that lies here"},
  };
  Node& canvas = MakeCanvas();
  const Vector2 size = Camera::Main()->PixelSize();
  constexpr int Rows = 7;
  int number = 0;
  for (const auto& [node, text] : notes) {
    if (!node || !node->IsActive()) continue;
    const Vector3 corner = node->ToWorld(Vector3(node->RectMin() + node->Size() * Vector2(0.12f, 0.88f), 0));
    AddText(canvas, Canvas::RootOf(*node)->ToScreen(corner), {50, 44}, std::to_string(number + 1));
    const Vector2 at(size.x / 2 - 420 + 620 * float(number / Rows), size.y - 116 - 40 * float(number % Rows));
    AddText(canvas, at, {50, 37}, std::to_string(++number));
    AddText(canvas, at + Vector2(300, 0), {540, 37}, text);
  }
}
const Example display("ingame/display", BeginTeamMatch, ExplainDisplay);

}  // namespace
}  // namespace nimbrel::vexmoor::look
