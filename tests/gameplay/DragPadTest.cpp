#include "gameplay/hud/MatchControls.h"
#include "platform/draw/Canvas.h"
#include "platform/input/Input.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using gameplay::ButtonType;
using gameplay::DpadStyle;
using gameplay::TouchInputDPad;
using nimbrel::tests::ClientTest;
using nimbrel::vexmoorcore::VornInput;

class DragPadTest : public ClientTest {
 protected:
  // A base 200 wide on an area whose units are pixels, measured from its centre.
  DragPadTest() {
    Node& canvas = MakeCanvas();
    Node& area = Box("Area", canvas, {0, 0}, {1920, 1080});
    area.Rect->Pivot = Vector2(0.5f);
    area.SetAnchoredPosition({960, 540, 0});
    const auto part = [&](const char* name, float size) {
      Node& node = Box(name, area, {0, 0}, {size, size});
      node.Rect = RectLayout{Vector2(0.5f), Vector2(0.5f), Vector2(0.5f), Vector2(size)};
      node.SetAnchoredPosition({-600, -300, 0});
      return node.Get<Image>();
    };
    Node& holder = Node::Make("Pad", &area);
    holder.SetActive(false);
    Pad = &holder.Add<TouchInputDPad>();
    Pad->BasePad = part("Base", 200);
    Pad->Knob = part("Knob", 80);
    Pad->Area = &area;
    holder.SetActive(true);
  }
  static Touch At(float x, float y) {
    Touch touch;
    touch.Position = Vector2(960 + x, 540 + y);
    return touch;
  }
  Vector2 Base() const { return Vector2(Pad->BasePad->Owner().AnchoredPosition()); }

  TouchInputDPad* Pad;
};

TEST_F(DragPadTest, FollowsAFingerThatRunsAway) {
  Pad->OnPointerDown(At(-400, -300));
  EXPECT_EQ(Pad->GetCurrentNormalizedDrag(), Vector2(0));
  Pad->OnDrag(At(-250, -300));
  EXPECT_EQ(Base(), Vector2(-350, -300));
  EXPECT_EQ(Pad->GetCurrentNormalizedDrag(), Vector2(1, 0));
  Pad->OnDrag(At(-300, -300));
  EXPECT_EQ(Pad->GetCurrentNormalizedDrag(), Vector2(0.5f, 0));
  Pad->OnPointerUp(At(-300, -300));
  EXPECT_EQ(Pad->GetCurrentNormalizedDrag(), Vector2(0));
  EXPECT_EQ(Base(), Vector2(-600, -300));
}

TEST_F(DragPadTest, HidesNobodyWhileNoFingerIsOnIt) {
  const auto seenAfter = [&](float seconds) {
    for (float passed = 0; passed < seconds; passed += 0.02f) Engine::Tick(0.02);
    return Pad->BasePad->Alpha();
  };
  EXPECT_EQ(seenAfter(1), Pad->BasePadAlphaInactive);
  Pad->OnPointerDown(At(-400, -300));
  EXPECT_EQ(seenAfter(0.02f), Pad->BasePadAlphaActive);
  Pad->OnPointerUp(At(-400, -300));
  EXPECT_EQ(seenAfter(1), Pad->BasePadAlphaInactive);
}

TEST_F(DragPadTest, APressNearTheEdgeDoesNotRun) {
  Pad->OnPointerDown(At(-200, -300));
  Pad->OnDrag(At(-201, -300));
  EXPECT_LT(glm::length(Pad->GetCurrentNormalizedDrag()), 0.02f);
  // Up is up there, too.
  Pad->OnPointerDown(At(-400, 100));
  Pad->OnDrag(At(-400, 200));
  EXPECT_EQ(Pad->GetCurrentNormalizedDrag(), Vector2(0, 1));
}

// Knocked out, many keep their thumb where it is.
TEST_F(DragPadTest, AThumbThatWasNeverLiftedSteersWhoIsBack) {
  Pad->OnPointerDown(At(-400, -300));
  Pad->OnDrag(At(-300, -300));
  Pad->Owner().SetActive(false);
  Pad->Owner().SetActive(true);
  EXPECT_EQ(Pad->GetCurrentNormalizedDrag(), Vector2(0));
  Touch thumb = At(-400, -200);
  thumb.PressedAt = At(-400, -300).Position;
  Pad->OnDrag(thumb);
  EXPECT_EQ(Pad->GetCurrentNormalizedDrag(), Vector2(0, 1));
}

TEST(DragPadStyles, TurnADragIntoADirection) {
  const auto polar = [](float degrees) {
    return Vector2(std::cos(glm::radians(degrees)), std::sin(glm::radians(degrees))) * 50.0f;
  };
  const Vector2 diagonal = glm::normalize(Vector2(1, 1));
  EXPECT_NEAR(TouchInputDPad::ClampDirections({3, -3}, DpadStyle::FourDirections).x, 4.2426f, 1e-3f);
  EXPECT_EQ(TouchInputDPad::ClampDirections(polar(29), DpadStyle::EightDirections), Vector2(1, 0));
  EXPECT_EQ(TouchInputDPad::ClampDirections(polar(31), DpadStyle::EightDirections), diagonal);
  Curve flat;
  flat.Keys = {{0, 1}, {1, 1}};
  EXPECT_EQ(TouchInputDPad::NormalizedToMax(Vector2(0), 100, flat), Vector2(0));
}

TEST(AimDrag, HoldsItsButtonUntilTheFingerIsLifted) {
  gameplay::AimDrag aim;
  VornInput aims, strikes, rests;
  aim.Drag(ButtonType::Secondary, {0, 50}, 100);
  aim.MoveInto(aims, true);
  EXPECT_TRUE(aims.SecondaryAttackButton && !aims.PrimaryAttackButton);
  EXPECT_EQ(aims.AttackJoystickStrength, 15);
  EXPECT_EQ(aims.AttackJoystickRotation, 16);

  aim.Release(ButtonType::Secondary, {-300, 0}, 100);
  aim.MoveInto(strikes, true);
  EXPECT_FALSE(strikes.SecondaryAttackButton);
  EXPECT_EQ(strikes.AttackJoystickStrength, 31);
  EXPECT_EQ(strikes.AttackJoystickRotation, 32);
  aim.MoveInto(rests, true);
  EXPECT_EQ(rests.AttackJoystickStrength, 0);
}

struct ControlsTest : ClientTest {
  using C = gameplay::MatchControls;
  struct Row {
    ButtonType Type;
    Handle<gameplay::TouchButton> C::*Button;
    bool VornInput::*Sent;
  };
  static constexpr Row Rows[] = {
      {ButtonType::Primary, &C::PrimaryAttackButton, &VornInput::PrimaryAttackButton},
      {ButtonType::Secondary, &C::SecondaryAttackButton, &VornInput::SecondaryAttackButton},
      {ButtonType::AnimalAbility, &C::AnimalAbilityButton, &VornInput::AbilityButton},
      {ButtonType::Primary, &C::SwapPrimaryWeaponButton, &VornInput::SwapPrimaryWeapon},
      {ButtonType::Secondary, &C::SwapSecondaryWeaponButton, &VornInput::SwapSecondaryWeapon},
      {ButtonType::Loot, &C::PickupLootButton, &VornInput::LootPickupButton}};

  ControlsTest() {
    Node& canvas = MakeCanvas();
    Node& holder = Node::Make("Controls");
    holder.SetActive(false);
    Controls = &holder.Add<C>();
    for (const Row& row : Rows) {
      Node& box = Box("Button", canvas, {200 * (&row - Rows), 0});
      box.SetActive(false);
      auto& button = box.Add<gameplay::TouchButton>();
      button.SwapIcon = row.Type;
      button.IconToChange = Box("Icon", box, {0, 8}).Get<Image>();
      button.OffsetIconWhilePressed = {0, -14};
      box.SetActive(true);
      Controls->*row.Button = &button;
    }
    holder.SetActive(true);
  }
  VornInput Read(bool isShown = true) {
    VornInput input;
    Controls->ReadControls(input, true, isShown);
    return input;
  }

  C* Controls;
};

// However short: each holds its button for one input whose frame is shown, and lets it go in the next.
TEST_F(ControlsTest, EachTapAndFlickCounts) {
  for (const Row& row : Rows) {
    const gameplay::TouchButton& button = *(Controls->*row.Button);
    const Vector2 place = MiddleOf(button.Owner());
    for (const bool flicks : {false, true}) {
      Input::Down(place);
      if (flicks) Input::Move(place + Vector2(0, 80));
      Input::Up(place + Vector2(0, flicks ? 80 : 0));
      // A picture may pass without an input.
      Engine::Tick(0.01);
      Engine::Tick(0.01);
      Read(false);
      EXPECT_TRUE(Read().*row.Sent) << &row - Rows << flicks;
      EXPECT_EQ(button.IconToChange->Owner().AnchoredPosition(), Vector3(0, 8, 0));
      Read(false);
      EXPECT_FALSE(Read().*row.Sent) << &row - Rows << flicks;
      EXPECT_FALSE(Read().*row.Sent) << &row - Rows << flicks;
    }
  }
}

// Whoever falls while aiming comes back with free hands.
TEST_F(ControlsTest, AButtonThatLeavesLetsGo) {
  Node& attack = Controls->PrimaryAttackButton->Owner();
  Input::Down(MiddleOf(attack));
  Input::Move(MiddleOf(attack) + Vector2(0, 80));
  Engine::Tick(0.01);
  EXPECT_TRUE(Read().PrimaryAttackButton);
  attack.SetActive(false);
  EXPECT_FALSE(Read().PrimaryAttackButton);
  attack.SetActive(true);
  EXPECT_FALSE(Read().PrimaryAttackButton);
}

TEST_F(ControlsTest, ALockedButtonTakesNoKey) {
  Input::Press(Key::L);
  Engine::Tick(0.01);
  EXPECT_TRUE(Read().AbilityButton);
  Controls->AnimalAbilityButton->SetLocked(true);
  EXPECT_FALSE(Read().AbilityButton);
}

}  // namespace
