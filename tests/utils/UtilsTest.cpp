/*
 * Checks small helpers one by one: writing times and numbers, cleaning typed text, the screen
 * keyboard, labels that count time, movement by routines, lookups by enum, rounding and log
 * levels. The pure functions are compared with tables of inputs and results. The components are
 * put on nodes and driven by Engine::Tick or TickFor, and what they report is gathered in lists
 * that TakeSaid and TakeErrors hand over. Some tests set static state, such as the device's clock
 * and platform, the fixed step or the log levels, so the order of lines within a test matters.
 */
#include "platform/motion/Tween.h"
#include "support/ClientTest.h"
#include "ui/LocalizationParams.h"
#include "ui/TextInput.h"
#include "utils/EnumMapper.h"
#include "utils/FrameRateCounter.h"
#include "utils/FrameStepUtils.h"
#include "utils/LoggingController.h"
#include "utils/MathUtil.h"
#include "utils/StringUtils.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::ui;
using nimbrel::platform::Time;
using testing::ElementsAre;

// ScriptableSingleton finds the object by this path; the loader in the test answers to no other.
struct Config {
  static constexpr std::string_view FilePath = "AConfig";
};

class UtilsTest : public nimbrel::tests::ClientTest {};

TEST_F(UtilsTest, FrameRatesAreRememberedForTenSeconds) {
  utils::FrameRateCounter counter;
  // These 100 frames make only 2 seconds, so the ten are not filled yet: Min still reads 0, while
  // Avg leaves the empty part out.
  for (int i = 0; i < 100; ++i) counter.Update(1 / 50.0f);
  EXPECT_EQ(counter.ToString(), "Min:0, Max:50, Avg:50");
  counter.Update(1 / 80.0f);
  // At 25 frames a second this is 10.4 seconds, enough to push out all that came before. If the
  // single fast frame were still remembered, Max would read 80.
  for (int i = 0; i < 260; ++i) counter.Update(1 / 25.0f);
  EXPECT_EQ(counter.ToString(), "Min:25, Max:25, Avg:25");
}

TEST_F(UtilsTest, DurationsAreWritten) {
  using U = utils::StringUtils;
  const std::int64_t day = 86400;
  // With true FormatTime writes the two largest units, with false days, hours and minutes without
  // seconds. A zero below the largest unit is kept, as in "1h 0m". FormatTimeShort rounds days
  // half to even, so 1.5 and 2.5 both give "2d", but one second less than a day stays "23h". The
  // two StringUtils classes differ: 45 seconds is "0m 45s" from one's FormatTimeOld and "45
  // seconds" from the other's FormatTime.
  const std::pair<std::string, std::string> cases[] = {
      {U::FormatTime(day + 2 * 3600 + 3 * 60 + 4, true), "1d 2h"},
      {U::FormatTime(day + 2 * 3600 + 3 * 60 + 4, false), "1d 2h 3m"},
      {U::FormatTime(3600, true), "1h 0m"},
      {U::FormatTime(61, true), "1m 1s"},
      {U::FormatTime(59, true), "59s"},
      {U::FormatTime(0, false), "0d 0h 0m"},
      {U::FormatTimeShort(day * 3 / 2), "2d"},
      {U::FormatTimeShort(day * 5 / 2), "2d"},
      {U::FormatTimeShort(day - 1), "23h"},
      {U::FormatTimeVerbose(60), "1 minute"},
      {U::FormatTimeVerbose(120), "2 minutes"},
      {U::FormatTimeVerbose(0), "0 seconds"},
      {U::FormatTimeOld(45), "0m 45s"},
      {vexapp::StringUtils::FormatTime(45), "45 seconds"},
      {vexapp::StringUtils::FormatTime(3 * 3600 + 60), "3h 1m"},
  };
  for (const auto& [written, expected] : cases) EXPECT_EQ(written, expected);
}

TEST_F(UtilsTest, NumbersAreWritten) {
  using U = utils::StringUtils;
  // 11, 12, 13 and 111 take "th" in spite of their last digit, so the last two digits have to be
  // looked at. Zero and negative numbers take "th" as well.
  const std::pair<int, const char*> suffixes[] = {{1, "st"},   {2, "nd"},   {3, "rd"},  {4, "th"},
                                                  {11, "th"},  {12, "th"},  {13, "th"}, {21, "st"},
                                                  {101, "st"}, {111, "th"}, {0, "th"},  {-1, "th"}};
  for (const auto& [number, suffix] : suffixes) EXPECT_EQ(U::GetNumberSuffix(number), suffix) << number;
  // The zero before the point is left out, also after a minus. Rounding comes first: 0.96 becomes
  // "1.0" and not ".0" or ".10".
  const std::pair<float, const char*> decimals[] = {{3, "3.0"},     {2.5f, "2.5"}, {12.04f, "12.0"},
                                                    {0.5f, ".5"},   {0, ".0"},     {0.15f, ".2"},
                                                    {0.96f, "1.0"}, {-0.5f, "-.5"}};
  for (const auto& [number, text] : decimals) EXPECT_EQ(U::FloatStringWith1Decimal(number), text);
  EXPECT_EQ(utils::TarnixPrototypeUtils::CreateMessage(7), "[7]");
  EXPECT_EQ(utils::TarnixPrototypeUtils::CreateMessage(7, 1, "a"), "[7,1,a]");
  const std::vector<int> list = {1, 2, 3};
  EXPECT_EQ(utils::Extensions::ToCsv(list), "1,2,3");
  EXPECT_EQ(utils::Extensions::ToSpacedCsv(list), "1, 2, 3");
  // An empty list gives an empty text, without a separator.
  EXPECT_EQ(utils::Extensions::ToCsv(std::vector<int>()), "");
}

TEST_F(UtilsTest, TextsFromTheRightAreSeenAndAligned) {
  using U = vexapp::StringUtils;
  EXPECT_TRUE(U::IsAnyCharacterRightToLeft("abc\u05D0"));
  EXPECT_TRUE(U::IsAnyCharacterRightToLeft("\u200F"));
  // Lies beyond the 16-bit range and takes four bytes in UTF-8, so the text has to be read by code
  // points, not by bytes or 16-bit units.
  EXPECT_TRUE(U::IsAnyCharacterRightToLeft("\U00010B7F"));
  // U+05BF is Hebrew too, but a mark that is set on letters and has no direction of its own.
  // U+200E is the left-to-right counterpart of the mark above.
  EXPECT_FALSE(U::IsAnyCharacterRightToLeft("\u200E a\u05BF\U0001F600"));
  EXPECT_EQ(U::CheckArabic("plain"), "plain");
  // The vowel mark U+064E is dropped, while the letters stay in the order in which they were
  // written.
  EXPECT_EQ(U::CheckArabic("\u0633\u064E\u0644\u0627\u0645 12"), "\u0633\u0644\u0627\u0645 12");
  Node& node = Node::Make("label");
  PlainLabel& plain = node.Add<PlainLabel>();
  RichLabel& rich = node.Add<RichLabel>();
  // A plain label counts three columns to a row, so left to right is plus 2 and the middle, 1,
  // stays. A rich label keeps the column in the low bits, 1 for left and 4 for right: 257 is 256 +
  // 1 and becomes 260. 513 is expected to stay as it is.
  const std::tuple<Label*, int, int> cases[] = {{&plain, 0, 2},      {&plain, 3, 5},    {&plain, 6, 8},
                                                {&plain, 1, 1},      {&rich, 257, 260}, {&rich, 4097, 4100},
                                                {&rich, 1025, 1028}, {&rich, 513, 513}};
  for (const auto& [label, before, after] : cases) {
    label->Alignment = before;
    U::RightAdjustTextIfContainsArabic("left", label);
    // Text without right-to-left letters must leave the alignment alone, which also means that the
    // second call starts from the same value.
    EXPECT_EQ(label->Alignment, before);
    U::RightAdjustTextIfContainsArabic("\u05D0", label);
    EXPECT_EQ(label->Alignment, after);
  }
}

TEST_F(UtilsTest, TypedTextsAreCleaned) {
  const std::string typed = "a\U0001F600b \u00E9#1!";
  // With the first flag set both the space and the "!" go; in the next call, without it, both
  // stay. The emoji is removed in all of these calls.
  EXPECT_EQ(InputChecker::CheckInputString(typed, true, false, true, nullptr), "ab\u00E9#1");
  EXPECT_EQ(InputChecker::CheckInputString(typed, false, false, true, nullptr), "ab \u00E9#1!");
  EXPECT_EQ(InputChecker::CheckInputString("\U0001F600", false, true, false, nullptr), "");
  // A search keeps "#", which a user name does not; both drop the accented letter.
  EXPECT_EQ(InputChecker::SanitizePlayerSearch(typed), "ab#1");
  EXPECT_EQ(InputChecker::SanitizeUsername(typed), "ab1");

  Node& node = Node::Make("field");
  auto& field = node.Add<InputField>();
  auto& checker = node.Add<InputChecker>();
  checker.Input = &field;
  checker.RemoveWhitespace = true;
  // Joins the two by hand: setting the field's text raises the event, and the checker writes the
  // cleaned text back into its Input.
  field.OnValueChanged.Add([&](const std::string&) { checker.OnValueChanged(); });
  field.SetText("a b");
  EXPECT_EQ(field.Text(), "ab");
}

TEST_F(UtilsTest, KeyboardReportsOncePerFrame) {
  Node& fieldNode = Node::Make("field");
  auto& field = fieldNode.Add<InputField>();
  field.CharacterLimit = 5;
  MobileKeyboardController::OpenKeyboard(field, nullptr, nullptr, nullptr);
  EXPECT_THAT(TakeErrors(), ElementsAre("System:Error! No mobile keyboard controller instance"));
  Node& node = Node::Make("keyboard");
  node.Add<MobileKeyboardController>();
  // Opens the keyboard for the same field with callbacks that note what they are told. The first
  // also puts a cleaned text into the field, so the field and the keyboard can differ until the
  // controller brings them together.
  const auto open = [&] {
    MobileKeyboardController::OpenKeyboard(
        field,
        [&](const std::string& text) {
          Said.push_back(text);
          field.SetText(InputChecker::SanitizeUsername(text));
        },
        [&](const std::string& text) { Said.push_back("submit " + text); },
        [&](const std::string& text) { Said.push_back("cancel " + text); });
    return ScreenKeyboard::Current();
  };
  auto keyboard = open();
  // The second "abc" changes nothing and must not be reported again.
  for (const char* text : {"a", "abc", "abc"}) {
    keyboard->Text = text;
    Engine::Tick(0.1);
  }
  // Inactive alone, neither done nor cancelled, is not an end yet, so this tick reports nothing.
  keyboard->IsActive = false;
  Engine::Tick(0.1);
  keyboard->IsCancelled = true;
  // The keyboard's text is emptied together with the cancelling, but the report has to carry the
  // last text seen, "abc".
  keyboard->Text = "";
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("a", "abc", "cancel abc"));

  // It goes on with what stands in the field, which takes no more than its own.
  keyboard = open();
  EXPECT_EQ(keyboard->CharacterLimit, 5);
  // The callback hears "abc-", cleans it to "abc" for the field, and the keyboard then has to take
  // over the field's text.
  keyboard->Text += "-";
  Engine::Tick(0.1);
  EXPECT_EQ(keyboard->Text, "abc");
  keyboard->Text = "x";
  keyboard->IsActive = false;
  keyboard->IsDone = true;
  Engine::Tick(0.1);
  // One tick more, to see that the end is reported once. The "x" that came with it is told as
  // submitted, not as a change before that.
  Engine::Tick(0.1);
  EXPECT_THAT(TakeSaid(), ElementsAre("abc-", "submit x"));
  // It goes with the field, as when another page is opened.
  open();
  fieldNode.SetActive(false);
  Engine::Tick(0.1);
  EXPECT_FALSE(ScreenKeyboard::IsVisible());
  node.Destroy();
  // The instance is looked at only after a tick, which gives the destruction its time.
  Engine::Tick(0.1);
  EXPECT_EQ(MobileKeyboardController::Instance(), nullptr);

  for (const auto kind : {Platform::Other, Platform::Android}) {
    Device::Kind = kind;
    Node& field = Node::Make("field");
    field.Add<InputField>();
    Node& blocker = Node::Make("blocker", &field);
    // Acts while it is being added, as no tick follows. It needs its parent with the input field
    // by then: on Android it switches the field off and stays, elsewhere the field is left on and
    // the blocker's node is destroyed.
    blocker.Add<MobileKeyboardBlocker>();
    EXPECT_EQ(field.Get<InputField>()->IsEnabled(), kind == Platform::Other);
    EXPECT_EQ(blocker.IsDestroyed(), kind == Platform::Other);
  }
}

TEST_F(UtilsTest, LabelsCountTheirTime) {
  Provide("texts/English.json",
          R"({"TIME": {"MINUTES_SHORT": "{[NUM MINUTES]}m", "SECONDS_SHORT": "{[NUM SECONDS]}s",
    "DAYS_SHORT": "{[NUM DAYS]}d", "HOURS_SHORT": "{[NUM HOURS]}h"}, "A": {"B": "in {[TIME]}", "C": "{[time]}", "D": "<!-- -->"}})");
  Device::Moment now{};
  Device::UtcClock = [&] { return now; };
  Node& node = Node::Make("label");
  auto& label = node.Add<PlainLabel>();
  auto& time = node.Add<LocalizationTimeManager>();
  auto& term = node.Add<Localize>();
  term.SetTerm("A/B");
  // Moves the clock and the engine by the same quarter seconds, so that the label is looked at
  // several times in each second.
  const auto wait = [&](int seconds) {
    for (int i = 0; i < 4 * seconds; ++i) {
      now += std::chrono::milliseconds(250);
      Engine::Tick(0.25);
    }
    return label.Text;
  };
  time.SetSecondsRemaining(90, true, true);
  EXPECT_EQ(label.Text, "in 1m 30s");
  EXPECT_EQ(wait(1), "in 1m 29s");
  // Only the device's idea of the time jumps, by three hours. The countdown must go on from 29 to
  // 28 as if nothing had happened.
  Device::UtcChange = std::chrono::hours(-3);  // somebody corrects the device
  EXPECT_EQ(wait(1), "in 1m 28s");
  // Far more than what is left: it stops at zero and does not go below.
  EXPECT_EQ(wait(100), "in 0s");
  // Begun between two looks, the first second is as long as the others.
  now += std::chrono::milliseconds(500);
  Engine::Tick(0.5);
  time.SetSecondsRemaining(6, true, true);
  EXPECT_EQ(wait(1), "in 5s");
  time.SetSecondsAgo(30, true, true);
  EXPECT_EQ(wait(2), "in 32s");
  // With false as the second argument the time stands still and is still 10 after two seconds.
  time.SetSecondsRemaining(10, false, true);
  EXPECT_EQ(wait(2), "in 10s");
  time.SetSecondsRemaining(-5, true, true);
  EXPECT_EQ(label.Text, "in 0s");
  // This would be more than 115 days; what is shown ends at 100.
  time.SetSecondsRemaining(10000000, true, true);
  EXPECT_EQ(label.Text, "in 100d 0h");
  term.SetTerm("A/C");
  // Placeholders are matched with their case, so the one in small letters stays as text.
  EXPECT_EQ(label.Text, "{[time]}");
  // The term exists but holds nothing except a comment, which counts as missing: the label gets
  // the fallback and the Localize component is switched off.
  LocalizationParamUtils::SetTermIfExists(&term, "A/D", &label, "fallback");
  EXPECT_EQ(label.Text, "fallback");
  EXPECT_FALSE(term.IsEnabled());
}

TEST_F(UtilsTest, ObjectsMoveStepByStep) {
  Time::SetFixedStep(0.125f);
  Node& node = Node::Make("moved");
  auto& image = node.Add<Image>();
  using F = utils::FrameStepUtils;
  EXPECT_FLOAT_EQ(F::EaseOut(0.5, 3), 0.875f);
  EXPECT_FLOAT_EQ(F::EaseOut(0.5, 2), 0.75f);
  // The third argument is the value at the start and the fourth what is added to it by the end, so
  // the last result is 2 + 3 and not 3.
  EXPECT_FLOAT_EQ(F::EaseOut(0, 1, 2, 3), 2);
  EXPECT_FLOAT_EQ(F::EaseOut(1, 1, 2, 3), 5);
  const Vector3 a(1, 0, 0), b(3, 0, 0);
  RoutineHandle routine = image.Run(F::MoveFromTo(&node, a, b, 2));
  // Run goes as far as the routine's first wait, so one step is made without a tick: 1 + 2 *
  // 0.125. The 2 is a speed, and the way of 2 takes one second.
  EXPECT_FLOAT_EQ(node.Position().x, 1.25f);
  TickFor(1, 0.125);
  EXPECT_EQ(node.Position(), b);
  TickFor(0.25, 0.125);
  EXPECT_FALSE(routine.IsRunning());
  // With no way to go there is nothing to divide by; the node must simply stand at the goal.
  image.Run(F::MoveFromTo(&node, a, a, 2));
  EXPECT_EQ(node.Position(), a);
  for (const bool bounce : {false, true}) {
    routine = image.Run(F::ScaleIn(&node, 0.25f, 2, Vector3(0), Vector3(0.5f), bounce, Vector3(0.5f)));
    // The starting scale is there before the first tick. Bouncing may change the way, but not the
    // end or that it is reached within two seconds.
    EXPECT_EQ(node.Scale, Vector3(0.5f));
    TickFor(2, 0.125);
    EXPECT_EQ(node.Scale, Vector3(1));
    EXPECT_FALSE(routine.IsRunning());
  }
  std::vector<float> progress;
  for (const float time : {0.25f, 0.0f}) {
    image.Run(
        utils::TarnixPrototypeUtils::DoActionEveryFrame(0, time, [&](float p) { progress.push_back(p); }));
    TickFor(1, 0.125);
  }
  // 0.25 seconds are two steps of 0.125, which gives 0, 0.5 and 1. A time of zero still brings the
  // first 0 and the last 1.
  EXPECT_THAT(progress, ElementsAre(0, 0.5, 1, 0, 1));
}

TEST_F(UtilsTest, MappersHoldEveryMember) {
  struct Look : utils::Pair<LoopType, std::string> {};
  utils::RuntimeEnumMapper<Look, LoopType, std::string> mapper;
  // The mapper fills its list by itself, one entry for each LoopType in their order, so entry 1
  // belongs to Yoyo.
  ASSERT_EQ(mapper.List.size(), 3u);
  mapper.List[1].Value = "back";
  EXPECT_EQ(*mapper.Get(LoopType::Yoyo), "back");
  EXPECT_EQ(mapper.Get(static_cast<LoopType>(9)), nullptr);

  EXPECT_EQ(utils::ScriptableSingleton<Config>::Instance(), nullptr);
  Resources::SetLoader<Config>(
      [](const std::string& path) { return path == "AConfig" ? std::make_shared<Config>() : nullptr; });
  // The failed try before must not be remembered: once there is a loader, the next call finds the
  // object. The one error below is from that first try.
  EXPECT_NE(utils::ScriptableSingleton<Config>::Instance(), nullptr);
  EXPECT_EQ(TakeErrors().size(), 1u);
}

TEST_F(UtilsTest, NumbersAreRoundedAndConverted) {
  using E = utils::Extensions;
  // Halves go to the even multiple: 2.5 to 2 and 3.5 to 4. With a step of 5, 7.5 is one and a half
  // steps and becomes two, 10.
  EXPECT_EQ(E::Round(2.5f, 1), 2);
  EXPECT_EQ(E::Round(3.5f, 1), 4);
  EXPECT_EQ(E::Round(7.5f, 5), 10);
  EXPECT_EQ(E::Ceil(0.1f, 0.25f), 0.25f);
  // Goes down, not towards zero.
  EXPECT_EQ(E::Floor(Vector3(-0.1f), Vector3(0.25f)), Vector3(-0.25f));
  // The difference must be less than the tolerance, so with a tolerance of 0 not even equal
  // numbers pass.
  EXPECT_FALSE(E::Approximately(1, 1, 0));
  EXPECT_NEAR(glm::distance(E::Rotate(Vector2(1, 0), 90), Vector2(0, 1)), 0, 1e-6);
  // Powers themselves stay, 64 for 64, and anything above goes to the next, 65 to 128. A negative
  // number gives 0.
  const std::pair<int, int> powers[] = {{0, 1}, {1, 1}, {2, 2}, {3, 4}, {5, 8}, {64, 64}, {65, 128}, {-3, 0}};
  for (const auto& [number, power] : powers) EXPECT_EQ(utils::MathUtil::GetMinPowerOf2(number), power);
  EXPECT_EQ(TakeErrors().size(), 1u);
  // One is 65536 raw units, so a half is 32768. The 1e-6 below is less than a tenth of a unit and
  // becomes 0.
  EXPECT_EQ(utils::MathUtil::ToVector2D(Vector2(0.5f, -0.5f)),
            nimbrel::hux::Vector2D(std::int64_t{32768}, std::int64_t{-32768}));
  EXPECT_EQ(utils::MathUtil::ToVector2D(Vector2(1e-6f, 0)).X, 0);
  EXPECT_EQ(utils::MathUtil::ToVector3(nimbrel::hux::Vector2D::Tiles(2, -3), 7), Vector3(2, -3, 7));

  std::vector<Image*> images;
  for (const float x : {3.0f, 1.0f, -1.0f}) {
    Node& node = Node::Make("image");
    node.SetPosition(Vector3(x, 0, 0));
    images.push_back(&node.Add<Image>());
  }
  using P = utils::TarnixPrototypeUtils;
  // The images at 1 and -1 are equally near; the earlier in the list wins. Excluding it leaves the
  // other, and with a reach of 0.5 there is none.
  EXPECT_EQ(P::GetClosestObjectWithin<Image>(Vector3(0), images, 5), images[1]);
  EXPECT_EQ(P::GetClosestObjectWithin<Image>(Vector3(0), images, 5, images[1]), images[2]);
  EXPECT_EQ(P::GetClosestObjectWithin<Image>(Vector3(0), images, 0.5f), nullptr);
}

TEST_F(UtilsTest, LevelsOfLogsAreSetAndTold) {
  using nimbrel::core::Loggers, nimbrel::core::LogLevel;
  // Names are compared with their case: "game" fits no logger, or Game would end up at Trace
  // instead of Debug.
  Provide("scenes/first.json", R"({"Objects": [{"Name": "Logs", "LoggingController": {"loggers": [
    {"_name": "System", "level": "Trace"}, {"_name": "Game", "level": "Debug"}, {"_name": "game", "level": "Trace"}]}}]})");
  Scenes::Load("first", LoadMode::Single);
  Engine::Tick(0.1);
  EXPECT_EQ(Loggers::System.Level, LogLevel::Trace);
  EXPECT_EQ(Loggers::Game.Level, LogLevel::Debug);
  EXPECT_THAT(Infos, ElementsAre("System:Changing level for Game"));
  EXPECT_THAT(TakeErrors(), ElementsAre("Log:WARNING: Logger System has low log level: Trace. DO NOT UPLOAD",
                                        "Log:WARNING: Logger Game has low log level: Debug. DO NOT UPLOAD"));
  // The loggers are static and outlive the test, so later tests in the same process would inherit
  // the low levels.
  Loggers::System.Level = Loggers::Game.Level = LogLevel::Info;
}

}  // namespace
