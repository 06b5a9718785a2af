/*
 * Draws small scenes into a hidden window and compares single texels of the captured picture with
 * the expected colours. The window is opened once for the suite, while each test gets its own
 * camera, canvas and white sprite. Square puts a sprite into the world, Box puts something on the
 * canvas, and Draw runs one tick and captures what it painted. Other tests look at the number of
 * draws, at which objects a camera sees, or at a scene that is loaded while frames go on.
 */
#include <SDL_keyboard.h>
#include <gmock/gmock.h>

#include <set>
#include <thread>

#include "platform/device/Device.h"
#include "platform/device/Screen.h"
#include "platform/draw/Canvas.h"
#include "platform/draw/CommandBuffer.h"
#include "platform/draw/Drawing.h"
#include "platform/loading/Assets.h"
#include "platform/loading/RegisterComponent.h"
#include "platform/loop/Window.h"
#include "platform/text/LetterAtlas.h"
#include "platform/ui/Graphics.h"
#include "platform/ui/Layout.h"
#include "support/Allocations.h"
#include "support/EngineTest.h"
#include "support/Paths.h"

namespace {
using namespace nimbrel::platform;
using testing::ElementsAre;

// Fully opaque, so they can be compared exactly. Where colours are blended the tests allow for
// rounding.
constexpr Texel red{255, 0, 0, 255}, green{0, 255, 0, 255}, blue{0, 0, 255, 255}, black{0, 0, 0, 255};

// Draws into a window of 100 x 100 pixels that nobody sees. The camera sees 10 x 10 units of the world around
// 0, 0; the canvas has a unit for each pixel.
class DrawTest : public nimbrel::tests::EngineTest {
 protected:
  static void SetUpTestSuite() { ASSERT_TRUE(Window::Open({"", 100, 100, true})); }
  static void TearDownTestSuite() {
    Window::Close();
    // The screen's size is shared by the whole program and must not stay at 100 x 100 for the
    // suites that come later.
    Screen::Resize(Vector2(1920, 1080));
  }
  DrawTest() {
    Resources::SetFolder(nimbrel::tests::SourcePath("data"));
    Screen::Resize(Vector2(100, 100));
    // In this class the member Canvas hides the type of that name, so the type is written in full.
    // A reference size equal to the screen's makes one unit one pixel.
    Canvas.Add<nimbrel::platform::Canvas>().ReferenceSize = Vector2(100, 100);
  }

  // The sprite is plain white, so the tint alone decides the colour. A square of size 8 at the
  // origin covers the pixels from 10 to 90.
  SpriteRenderer& Square(const Color& color, Vector3 at, float size) {
    Node& node = Node::Make("square");
    node.SetPosition(at);
    auto& square = node.Add<SpriteRenderer>();
    square.Sprite = White;
    square.Size = Vector2(size);
    square.Tint = color;
    return square;
  }
  // Anchors and pivot are zero, so the box has its lower left corner at the given place within its
  // parent. The colour is used for types derived from Graphic; others, such as CanvasGroup, have
  // no tint.
  template <class T = Image>
  T& Box(Node& parent, Vector2 at, Vector2 size, const Color& color = Color(1)) {
    Node& node = Node::Make("box", &parent);
    node.Rect = RectLayout{Vector2(0), Vector2(0), Vector2(0), size};
    node.SetAnchoredPosition(Vector3(at, 0));
    T& box = node.Add<T>();
    if constexpr (std::is_base_of_v<Graphic, T>) box.Tint = color;
    return box;
  }
  // The capture shows what the tick before it has painted, so changes made since the last call are
  // in it.
  Picture Draw() {
    Engine::Tick(0.02);
    return Drawing::Capture();
  }

  // OrthographicSize is half the height: 5 gives 10 units over 100 pixels, or 10 pixels to a unit,
  // with 0, 0 at pixel 50, 50.
  Node& Eye = []() -> Node& {
    Node& eye = Node::Make("eye");
    eye.SetPosition(Vector3(0, 0, -100));
    eye.Add<Camera>().OrthographicSize = 5;
    return eye;
  }();
  Node& Canvas = Node::Make("canvas");
  const std::shared_ptr<Sprite> White = Sprite::Make(Picture(4, 4, {255, 255, 255, 255}));
};

TEST_F(DrawTest, AKeyboardThatThePhonePutsAwayStaysAway) {
  const auto keyboard = ScreenKeyboard::Open("a", 0);
  Window::Frame(0.02);
  EXPECT_TRUE(SDL_IsTextInputActive());
  SDL_StopTextInput();  // as SDL does when it hears of that
  // The frame must notice that the input was stopped from outside and cancel the keyboard. Were it
  // to start the input again, the keyboard would come back.
  Window::Frame(0.02);
  EXPECT_TRUE(keyboard->IsCancelled);
  EXPECT_FALSE(SDL_IsTextInputActive());
}

TEST_F(DrawTest, SortsByLayerThenOrderThenDistance) {
  const Color r(1, 0, 0, 1), g(0, 1, 0, 1);
  struct Case {
    SortingLayer Layer;
    int Order;
    float Z;
  };
  // The first lies in front of the second.
  const std::pair<Case, Case> cases[] = {{{SortingLayer::Player, 0, 0}, {SortingLayer::Default, 9, -9}},
                                         {{SortingLayer::Default, 1, 0}, {SortingLayer::Default, 0, -9}},
                                         {{SortingLayer::Default, 0, -1}, {SortingLayer::Default, 0, 0}}};
  // In each case the front one wins by one rule although it loses or ties by the rules below it.
  // In the first, the Player layer beats an order of 9 and a place 9 units nearer to the camera.
  for (const auto& [front, back] : cases) {
    // Both orders of creation are tried, so the result can't hang on which square was made first.
    for (const bool frontIsFirst : {true, false}) {
      auto& first = Square(frontIsFirst ? r : g, Vector3(0), 2);
      auto& second = Square(frontIsFirst ? g : r, Vector3(0), 2);
      for (const bool isFirst : {true, false}) {
        auto& square = isFirst ? first : second;
        // Picks the front case for the square that was given red. With frontIsFirst false that is
        // the second one.
        const Case& how = isFirst == frontIsFirst ? front : back;
        square.SortingLayer = how.Layer;
        square.SortingOrder = how.Order;
        square.Owner().SetPosition(Vector3(0, 0, how.Z));
      }
      EXPECT_EQ(Draw().At(50, 50), red) << front.Order << front.Z << frontIsFirst;
      first.Owner().Destroy();
      second.Owner().Destroy();
      // Lets the destroyed pair go before the next one is made in the same place.
      Engine::Tick(0.02);
    }
  }
}

// The camera stands 100 units before the square.
TEST_F(DrawTest, CanvasesStandBetweenSprites) {
  Square(Color(1, 0, 0, 1), Vector3(0), 9);
  auto& canvas = *Canvas.Get<nimbrel::platform::Canvas>();
  canvas.RenderCamera = Eye.Get<Camera>();
  Box(Canvas, {40, 40}, {20, 20}, Color(0, 1, 0, 1));
  // 3 units from the camera is before the square and 120 is behind it, so the canvas first covers
  // the square and is then covered by it.
  canvas.PlaneDistance = 3;
  EXPECT_EQ(Draw().At(50, 50), green);
  canvas.PlaneDistance = 120;
  EXPECT_EQ(Draw().At(50, 50), red);
}

TEST_F(DrawTest, GroupsFadeAndScrollViewsCutOff) {
  auto& group = Box<CanvasGroup>(Canvas, {0, 0}, {100, 100});
  group.Alpha = 0.5f;
  Box(group.Owner(), {0, 0}, {10, 10}, Color(1, 0, 0, 1));
  auto& view = Box<ScrollView>(Canvas, {20, 20}, {20, 20});
  // On the screen this box reaches from 10, 30 to 30, 50. The view covers 20 to 40 both ways,
  // which leaves 20, 30 to 30, 40. So 15, 35 is cut off at the left and 25, 45 at the top.
  auto& inside = Box(view.Owner(), {-10, 10}, {20, 20}, Color(0, 1, 0, 1));
  inside.Owner().Rotation = FromEuler(Vector3(0, 0, 0));
  Picture picture = Draw();
  EXPECT_NEAR(picture.At(5, 5).R, 128, 1);
  EXPECT_EQ(picture.At(25, 35), green);
  EXPECT_EQ(picture.At(15, 35), black);
  EXPECT_EQ(picture.At(25, 45), black);
  // Turned by 45 degrees about its corner it still ends at the edges of the view.
  inside.Owner().Rotation = FromEuler(Vector3(0, 0, -45));
  picture = Draw();
  EXPECT_EQ(picture.At(22, 30), green);
  EXPECT_EQ(picture.At(15, 30), black);
  // Disabling the view must not make the part appear that it had cut off.
  view.SetEnabled(false);
  EXPECT_EQ(Draw().At(15, 30), black);
  group.Alpha = 0;
  EXPECT_EQ(Draw().At(5, 5), black);
}

TEST_F(DrawTest, SlicedImagesKeepTheirBordersAndFilledOnesEndEarly) {
  // A red frame of 2 texels around green.
  Picture frame(8, 8, red);
  for (int y = 2; y < 6; ++y) {
    for (int x = 2; x < 6; ++x) frame.At(x, y) = green;
  }
  const auto sprite = Sprite::Make(frame);
  sprite->BorderMin = sprite->BorderMax = Vector2(2);
  Image& image = Box(Canvas, {10, 10}, {40, 40});
  image.Sprite = sprite;
  image.Type = Image::ImageType::Sliced;
  // The places lie 1, 7, 32 and 38 pixels from the left edge of an image 40 wide. Sliced, the
  // frame stays 2 wide, so the middle two are green. Simple, the picture is stretched five times
  // and the frame is 10 wide, which makes all four red. Half filled, the image ends after 20.
  const auto row = [&] {
    const Picture picture = Draw();
    return std::vector<Texel>{picture.At(11, 30), picture.At(17, 30), picture.At(42, 30), picture.At(48, 30)};
  };
  EXPECT_THAT(row(), ElementsAre(red, green, green, red));
  image.Type = Image::ImageType::Simple;
  EXPECT_THAT(row(), ElementsAre(red, red, red, red));
  image.Type = Image::ImageType::Filled;
  image.SetFillAmount(0.5f);
  EXPECT_THAT(row(), ElementsAre(red, red, black, black));

  // A clock's hand at half past four.
  image.Type = Image::ImageType::Radial;
  image.Sprite = nullptr;
  image.Tint = Color(1, 0, 0, 1);
  // Three eighths of a turn are 135 degrees clockwise from the top. Seen from the centre at 30,
  // 30, the place 45, 18 lies at about 129 degrees and is filled, while 42, 12 at about 146 is
  // not.
  image.SetFillAmount(3 / 8.0f);
  const Picture clock = Draw();
  for (const auto& [place, expected] : {std::pair(Vector2(32, 45), red),
                                        {Vector2(45, 45), red},
                                        {Vector2(45, 18), red},
                                        {Vector2(42, 12), black},
                                        {Vector2(28, 12), black},
                                        {Vector2(28, 45), black}}) {
    EXPECT_EQ(clock.At(int(place.x), int(place.y)), expected) << place.x << " " << place.y;
  }
}

TEST_F(DrawTest, AnIdlePictureIsNotDrawnAnew) {
  auto& square = Square(Color(1, 0, 0, 1), Vector3(0), 2);
  auto& label = Box<PlainLabel>(Canvas, {0, 0}, {100, 30});
  label.Text = "Hello";
  // Each call runs one tick, so a change is reported once and the next call must find the picture
  // unchanged.
  const auto isDrawn = [] {
    Engine::Tick(0.02);
    return Drawing::HasChanged();
  };
  EXPECT_TRUE(isDrawn());
  EXPECT_FALSE(isDrawn());
  square.Tint.g = 0.1f;
  EXPECT_TRUE(isDrawn());
  label.Text = "World";
  EXPECT_TRUE(isDrawn());
  // Taken after the label's new text has been drawn, so that the ten idle frames can be held to no
  // allocation at all.
  const std::size_t before = nimbrel::tests::Allocations();
  for (int i = 0; i < 10; ++i) EXPECT_FALSE(isDrawn());
  EXPECT_EQ(nimbrel::tests::Allocations(), before);
}

TEST_F(DrawTest, DrawsOnceForManyOfTheSameKind) {
  for (int i = 0; i < 50; ++i) Square(Color(1), Vector3(i % 10 - 5, i / 10 - 3, 0), 1);
  for (int i = 0; i < 10; ++i) Box<PlainLabel>(Canvas, {0, i * 10}, {100, 10}).Text = "text";
  Engine::Tick(0.02);
  // The world and the screen have different views.
  EXPECT_EQ(Drawing::LastFrame().Draws, 2u);
  // 50 squares and ten labels of four letters each: 50 + 40.
  EXPECT_EQ(Drawing::LastFrame().Quads, 90u);
}

// White letters on white, with half of black around and below them: no place is darker than once half.
TEST_F(DrawTest, EdgesOfLettersDontShowThroughEachOther) {
  Eye.Get<Camera>()->Background = Color(1);
  auto& label = Box<RichLabel>(Canvas, {5, 0}, {90, 90});
  label.Text = "xoy";
  label.FontSize = 50;
  label.Material = std::make_shared<Material>();
  label.Material->SetColor("_OutlineColor", Color(0, 0, 0, 0.5f));
  label.Material->SetFloat("_OutlineWidth", 0.1f);
  label.Material->SetColor("_ShadowColor", Color(0, 0, 0, 0.5f));
  label.Material->SetVector("_ShadowOffset", Color(0, -0.08f, 0, 0));
  // Looks for the darkest red value in the picture. The count makes sure that the shade covers a
  // real area and isn't one stray pixel.
  const auto isEven = [&](int darkest) {
    const Picture picture = Draw();
    int least = 255, count = 0;
    for (const Texel& texel : picture.Texels) {
      least = std::min<int>(least, texel.R);
      count += texel.R < darkest + 5;
    }
    EXPECT_NEAR(least, darkest, 10);
    EXPECT_GT(count, 200);
  };
  // Half of black over white leaves 128. Where an outline and a shadow, or two letters, were laid
  // over each other, it would fall to about 64.
  isEven(128);
  // A quarter of black is left when it fades, and the letters don't let it through.
  Canvas.Add<CanvasGroup>().Alpha = 0.5f;
  // Half of a half takes a quarter of 255 away, which leaves 191.
  isEven(191);
}

TEST_F(DrawTest, LettersSurviveAFullAtlas) {
  auto& first = Box<RichLabel>(Canvas, {0, 50}, {100, 50});
  first.Text = "Fox";
  first.FontSize = 40;
  first.Material = Resources::Load<Material>("Materials/Text/Button");
  const Picture before = Draw();
  // Adds blocks until the atlas begins a new round or the given number is reached, and returns how
  // many were added, including the one that brought on the new round.
  const auto fill = [](int most) {
    static const std::vector<std::uint8_t> junk(1000 * 20, 255);
    const std::uint32_t round = LetterAtlas::Get().Round();
    int count = 0;
    while (count < most && LetterAtlas::Get().Round() == round) {
      LetterAtlas::Get().Add(1000, 20, junk.data());
      ++count;
    }
    return count;
  };
  // The letters painted before are lost with the new round; the next picture has to bring them
  // back unchanged.
  fill(1000);
  EXPECT_LT(Draw().DifferenceFrom(before), 0.001);
  // Measured from the state that the fill and Draw above leave behind, which the next Draw brings
  // about again. The block that overflowed is counted, so room - 1 blocks fit, and room - 2 leave
  // space for one.
  const int room = fill(1000);
  Draw();
  // Full but for a little: the second label finds no room when the first is already painted.
  fill(room - 2);
  const std::uint32_t round = LetterAtlas::Get().Round();
  auto& second = Box<RichLabel>(Canvas, {0, -100}, {100, 50});  // below the screen
  // F is left out, and o and x occur only as capitals or not at all, so no letter is shared with
  // the first label and each needs a new place.
  second.Text = "ABCDEGHIJKLMNPQRSTUVWXYZ ABCDEGHIJKLMNPQRSTUVWXYZ";
  second.Material = first.Material;
  EXPECT_LT(Draw().DifferenceFrom(before), 0.001);
  // Makes sure that the atlas did overflow in that one picture; otherwise the comparison above
  // would prove nothing.
  EXPECT_GT(LetterAtlas::Get().Round(), round);
}

TEST_F(DrawTest, LinesAreAsWideAsTheirObjectSays) {
  Box(Canvas, {0, 0}, {100, 100}, Color(0, 0, 1, 1));
  auto& line = Box<LineRenderer>(Canvas, {0, 0}, {10, 10});
  line.UsesWorld = false;
  line.Points = {Vector3(0, 5, 0), Vector3(10, 5, 0)};
  line.StartWidth = line.EndWidth = 4;
  // The scale of 10 applies to the width too: 4 becomes 40, around the height 50. The line covers
  // 30 to 70, so 60 is on it and 75 shows the blue behind.
  line.Owner().Scale = Vector3(10);
  const Picture picture = Draw();
  EXPECT_EQ(picture.At(50, 60).R, 255);
  EXPECT_EQ(picture.At(50, 75), blue);
}

TEST_F(DrawTest, MasksKeepRedAlone) {
  const auto mask = std::make_shared<RenderTexture>(16, 16, false, RenderTexture::Channels::Red);
  auto& second = Eye.Add<Camera>();
  second.Target = mask;
  // Green and blue are full here, so a texture that kept them would show at once.
  second.Background = Color(0.5f, 1, 1, 1);
  auto& screen = Square(Color(1), Vector3(0), 8);
  screen.Values.SetTexture(Property::MainTexture, mask);
  // On another layer than the one the second camera sees, so that the camera doesn't draw the
  // square that shows its own target.
  screen.Owner().Layer = LayerNumber("shown");
  second.CullingMask = LayerMask::Of(0);
  const Texel texel = Draw().At(50, 50);
  EXPECT_NEAR(texel.R, 128, 1);
  EXPECT_EQ(texel.G, 0);
}

TEST_F(DrawTest, CamerasAndCommandBuffersFillTexturesThatSpritesShow) {
  const auto target = std::make_shared<RenderTexture>(16, 16);
  auto& second = Eye.Add<Camera>();
  second.Target = target;
  second.CullingMask = LayerMask::Of(LayerNumber("hidden"));
  second.Background = Color(0, 0, 1, 1);
  auto& hidden = Square(Color(0, 1, 0, 1), Vector3(0), 5);
  hidden.Owner().Layer = LayerNumber("hidden");
  // Keeps the green square out of the main picture; it can appear there only by way of the
  // texture.
  Eye.Get<Camera>()->CullingMask = LayerMask::Of(0);
  auto& screen = Square(Color(1), Vector3(0), 8);
  screen.Values.SetTexture(Property::MainTexture, target);
  Picture picture = Draw();
  EXPECT_EQ(picture.At(50, 50), green);
  EXPECT_EQ(picture.At(15, 50), blue);
  EXPECT_EQ(picture.At(5, 50), black);

  // Were this camera still at work, it would paint over what the buffer puts into the texture.
  second.SetEnabled(false);
  CommandBuffer buffer;
  buffer.SetRenderTarget(target);
  buffer.ClearRenderTarget(true, true, Color(1, 0, 0, 1));
  // With both matrices at identity, positions from -1 to 1 span the target.
  buffer.SetViewProjectionMatrices(Matrix(1), Matrix(1));
  buffer.DrawRenderer(hidden, nullptr);
  // Set after the command was recorded, but it must count when the buffer is executed. The square
  // then reaches from -0.5 to 0.5 and leaves the red edges free. At its old size of 5 it would
  // cover the whole target.
  hidden.Owner().Scale = Vector3(0.2f);
  buffer.Execute();
  picture = Draw();
  EXPECT_EQ(picture.At(50, 50), green);
  EXPECT_EQ(picture.At(15, 50), red);
  EXPECT_EQ(Drawing::Capture(*target).At(0, 0), red);
}

TEST_F(DrawTest, ShadersTakeTheirValuesByName) {
  const auto material = std::make_shared<Material>();
  material->Shader = std::make_shared<Shader>("half", R"(
uniform vec4 _Left;
uniform float _Edge;
vec4 Shade(Pixel pixel) {
#ifdef SWAP
  return pixel.Place.x < _Edge ? pixel.Color : _Left;
#else
  return pixel.Place.x < _Edge ? _Left : pixel.Color;
#endif
}
)");
  material->SetColor("_Left", Color(1, 0, 0, 1));
  // The shader has no such value, and setting it must do no harm to the picture and raise no
  // error.
  material->SetFloat("_Unknown", 7);
  auto& square = Square(Color(0, 1, 0, 1), Vector3(0), 8);
  square.Material = material;
  square.Values.SetFloat("_Edge", 0.75f);
  // Of the three places the first is left of both edges used below, the second lies between them
  // and the third is right of both.
  const auto row = [&] {
    const Picture picture = Draw();
    return std::vector<Texel>{picture.At(20, 50), picture.At(60, 50), picture.At(80, 50)};
  };
  EXPECT_THAT(row(), ElementsAre(red, red, green));
  square.Values.SetFloat("_Edge", 0.25f);
  EXPECT_THAT(row(), ElementsAre(red, green, green));
  // The square gets a material of its own, so the keyword must not reach the shared one. The red
  // from _Left comes along with the copy.
  square.OwnMaterial()->SetKeyword("SWAP", true);
  EXPECT_THAT(row(), ElementsAre(green, red, red));
  EXPECT_TRUE(material->Keywords().empty());

  // Each match reads its shaders anew. They are compiled once.
  square.Material = std::make_shared<Material>();
  for (int match = 0; match < 2; ++match) {
    square.Material->Shader =
        std::make_shared<Shader>("Shaders/broken", "vec4 Shade(Pixel pixel) { return 1; }\n");
    Draw();
  }
  EXPECT_THAT(TakeErrors(), ElementsAre(testing::HasSubstr("Shaders/broken")));
}

// What was painted is drawn later, and once more for a capture.
TEST_F(DrawTest, ValuesMayChangeBeforeThePictureIsMade) {
  auto& square = Square(Color(1), Vector3(0), 8);
  square.Material = std::make_shared<Material>();
  square.Material->Shader = std::make_shared<Shader>(
      "other", "uniform sampler2D _Other;\nvec4 Shade(Pixel pixel) { return texture(_Other, pixel.Uv); }\n");
  square.Values.SetTexture("_Other", std::make_shared<Texture>(Picture(4, 4, red)));
  square.OnWillBeDrawn.Add([&](Camera&) { EXPECT_TRUE(square.Values.Has("_Other")); });
  Engine::Tick(0.02);
  // The texture was handed over without keeping another reference, so what has been painted must
  // keep it alive by itself until the capture.
  square.Values.Clear();
  EXPECT_EQ(Drawing::Capture().At(50, 50), red);
}

TEST_F(DrawTest, SpritesWithoutAMaterialTakeTheCommonValues) {
  // Small pictures lie in one texture; a sprite that names it still shows its own part.
  const auto sprite = Sprite::Make(Picture(8, 8, green));
  auto& square = Square(Color(1), Vector3(0), 8);
  square.Sprite = sprite;
  square.Values.SetTexture(Property::MainTexture, sprite->Texture);
  EXPECT_EQ(Draw().At(20, 20), green);
  square.Sprite = White;
  square.Values.Clear();
  // With no material of its own the sprite must still heed a value set by name: white times red
  // gives red.
  square.Values.SetColor("_Color", Color(1, 0, 0, 1));
  EXPECT_EQ(Draw().At(20, 20), red);
}

// A component that refers to a template. Fields names the member, so that a scene file can fill it
// in; here that brings in a template with a picture of its own.
struct Stock : Component {
  Handle<Node> Template;
  static constexpr auto Fields() {
    return nimbrel::describe::List(nimbrel::describe::Field("Template", &Stock::Template));
  }
};

// With a window, a held scene is read beside the frames: pictures on another thread, objects bit by bit.
TEST_F(DrawTest, HeldScenesDontStopTheFrames) {
  std::string objects, png = Picture(8, 8, red).ToPng();
  for (int i = 0; i < 30; ++i) {
    const std::string name = "Images/" + std::to_string(i);
    Provide(name + ".png", png);
    // Each object is made from the template One but names a picture of its own, so 30 different
    // files have to be read.
    objects +=
        (i ? ", " : std::string()) + R"({"Template": "One", "SpriteRenderer": {"Sprite": ")" + name + "\"}}";
  }
  RegisterComponent<Stock>("Stock");
  objects += R"(, {"Stock": {"Template": "template:One"}})";
  Provide("templates/One.json", R"({"Name": "one", "SpriteRenderer": {"Sprite": "Images/inner"}})");
  Provide("Images/inner.png", png);
  Provide("scenes/game.json", R"({"Objects": [)" + objects + "]}");
  Provide("scenes/menu.json", R"({"Objects": [{"Name": "menu"}]})");
  Scenes::Load("menu", LoadMode::Single);
  Engine::Tick(0.001);
  std::set<std::thread::id> readers;
  Resources::SetLoader<Picture>([&](const std::string& path) {
    readers.insert(std::this_thread::get_id());
    return std::make_shared<Picture>(*Picture::Decode(*Resources::ReadText(path + ".png")));
  });
  // With no time to spend, loading moves on by its least step in each tick, which makes the number
  // of frames below tell something.
  Scenes::SecondsAFrame = 0;
  const auto held = Scenes::LoadHeld("game", LoadMode::Single);
  const auto missing = Scenes::LoadHeld("gone", LoadMode::Single);
  held->Allow();  // early: it comes when it is ready, and what is asked for later after it
  Scenes::Load("menu", LoadMode::Additive);
  int frames = 0;
  float last = 0;
  for (; !held->IsDone() && frames < 5000; ++frames) {
    // Gives the reading thread time to get on. The limit of 5000 frames ends the loop if the scene
    // never comes.
    std::this_thread::sleep_for(std::chrono::microseconds(100));
    Engine::Tick(0.001);
    EXPECT_GE(held->Progress, last);
    last = held->Progress;
    EXPECT_EQ(Scenes::IsLoaded("game"), held->IsDone());
  }
  // These settings outlive the test. The loader above also refers to the local set of threads and
  // must not stay in use.
  Scenes::SecondsAFrame = 0.002;
  RegisterDrawnAssets();
  EXPECT_GT(frames, 60);  // a root object or a component in each
  // The first menu had to go for the game, which was loaded alone; this is the one asked for
  // later.
  EXPECT_TRUE(Scenes::IsLoaded("menu"));
  EXPECT_EQ(Node::FindComponents<SpriteRenderer>().size(), 30u);
  EXPECT_EQ(readers.size(), 1u);
  EXPECT_FALSE(readers.contains(std::this_thread::get_id()));
  EXPECT_TRUE(missing->IsMissing);
  EXPECT_THAT(TakeErrors(), ElementsAre(testing::HasSubstr("scenes/gone.json: no such file")));
}

TEST_F(DrawTest, WhoIsAboutToBeDrawnMayEndOthersAndMakeNewOnes) {
  std::vector<SpriteRenderer*> squares;
  std::vector<int> calls(4);
  for (int i = 0; i < 4; ++i) {
    squares.push_back(&Square(Color(1), Vector3(i, 0, 0), 1));
    squares.back()->OnWillBeDrawn.Add([&, i](Camera&) { ++calls[static_cast<std::size_t>(i)]; });
  }
  // The first is disabled for good, the last destroyed, and many join.
  squares[1]->OnWillBeDrawn.Add([&](Camera&) {
    squares[0]->SetEnabled(false);
    squares[3]->Owner().Destroy();
    for (int i = 0; i < 100; ++i) Square(Color(1), Vector3(0), 1);
  });
  Engine::Tick(0.02);
  EXPECT_EQ(calls[1], 1);
  EXPECT_EQ(calls[2], 1);
  // On the next tick the callback would otherwise reach for the square it has already destroyed.
  squares[1]->OnWillBeDrawn.Clear();
  Engine::Tick(0.02);
  EXPECT_EQ(calls[2], 2);
}

// Also without a window, since the game decides by it. What stands still is looked at only when a camera is
// near: it must be found all the same when the camera comes and goes.
TEST_F(DrawTest, TellsWhatCamerasSee) {
  for (const bool standsStill : {false, true}) {
    SCOPED_TRACE(standsStill);
    auto& square = Square(Color(1), Vector3(0), 2);
    square.StandsStill = standsStill;
    // Brings the square to x as seen from the camera, by moving the camera the other way if the
    // square stands still. The view ends at 5 and half the square is 1 wide, so it is seen up to
    // 6: at 5.5 in part, at 7 no longer.
    const auto after = [&](float x) {
      Eye.SetPosition(Vector3(standsStill ? -x : 0, 0, -100));
      if (!standsStill) square.Owner().SetPosition(Vector3(x, 0, 0));
      Engine::Tick(0.02);
      return square.IsVisible();
    };
    EXPECT_FALSE(after(7));
    EXPECT_TRUE(after(5.5f));
    EXPECT_TRUE(after(0));
    EXPECT_FALSE(after(-7));
    after(0);
    square.SetEnabled(false);
    EXPECT_FALSE(after(0));
    // Whoever is shown again may be elsewhere.
    square.Owner().SetPosition(Vector3(60, 0, 0));
    square.SetEnabled(true);
    // The still square is now at 60, so the camera goes there. The other one is moved back to 0.
    EXPECT_TRUE(after(standsStill ? -60 : 0));
    square.Owner().Destroy();
    Engine::Tick(0.02);
  }
}

TEST_F(DrawTest, NeighboursThatStandStillAreSeenEachByItself) {
  std::vector<SpriteRenderer*> squares;
  for (const float place : {1.0f, 8.0f, 15.0f}) {
    squares.push_back(&Square(Color(1), Vector3(place, place, 0), 1));
    squares.back()->StandsStill = true;
  }
  for (const SpriteRenderer* seen : squares) {
    // The squares are 7 apart in both directions. From the middle of one, the next begins at 6.5,
    // outside the 5 units that are seen.
    Eye.SetPosition(seen->Owner().Position() + Vector3(0, 0, -100));
    Engine::Tick(0.02);
    for (const SpriteRenderer* square : squares) EXPECT_EQ(square->IsVisible(), square == seen);
  }
}

}  // namespace
