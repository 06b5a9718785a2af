#include <array>

#include "config/Config.h"
#include "gameplay/Components.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "gameplay/avatar/MeshToImage.h"
#include "gameplay/avatar/MeshToTexture.h"
#include "gameplay/avatar/SkinnedMeshCombiner.h"
#include "platform/draw/Drawing.h"
#include "platform/loading/SceneFiles.h"
#include "platform/loop/Window.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::gameplay;
using testing::ElementsAre;

class AvatarTest : public nimbrel::tests::ClientTest {
 protected:
  AvatarTest() { RegisterAvatar(); }

  // A part as a model file brings it: a mesh on bones of its own.
  static SkinnedMeshRenderer& Part(const std::string& name, const std::vector<std::string>& bones,
                                   std::size_t vertices = 3) {
    Node& node = Node::Make(name);
    auto& part = node.Add<SkinnedMeshRenderer>();
    part.Mesh = std::make_shared<Mesh>();
    for (std::size_t i = 0; i < vertices; ++i) part.Mesh->Vertices.emplace_back(float(i), 0, 0);
    part.Mesh->BoneWeights.resize(vertices);
    part.Mesh->BoneWeights.back().Bones[0] = static_cast<std::uint16_t>(bones.size() - 1);
    part.Mesh->TextureCoordinates.assign(vertices, Vector3(0.5f, 0.5f, 0));
    part.Mesh->Triangles = {0, 1, 2};
    part.Mesh->BindPoses.resize(bones.size(), Matrix(1));
    for (const std::string& bone : bones) part.Bones.emplace_back(&Node::Make(bone, &node));
    return part;
  }

  const std::shared_ptr<Texture> First = std::make_shared<Texture>(1, 1),
                                 Second = std::make_shared<Texture>(1, 1);
};

TEST_F(AvatarTest, PartsBecomeOneMesh) {
  auto& body = Part("Body", {"Hips", "Chest"}, 4);
  auto& hat = Part("Hat", {"Head"}, 3);
  auto& armor = Part("Armor", {"Arm"}, 3);
  armor.Bones.push_back(body.Bones[1]);  // shared, and so stored once
  armor.Mesh->BindPoses.emplace_back(1);
  auto& hidden = Part("Hidden", {"Tail"});
  hidden.Owner().SetActive(false);
  body.Values.SetTexture("_MainTex", First);
  hat.Values.SetTexture("_MainTex", First);
  armor.Values.SetTexture("_MainTex", First);
  armor.Values.SetTexture("_ArmorTex", Second);

  auto& combined = Node::Make("Combined").Add<SkinnedMeshRenderer>();
  const std::array parts{&body, &hat, &hidden, &armor};
  for (int round = 0; round < 2; ++round) {
    ConstructCharacter(parts, combined);
    const Mesh& mesh = *combined.Mesh;
    std::vector<float> slots;
    std::vector<int> bones;
    for (std::size_t i = 0; i < mesh.Vertices.size(); ++i) {
      slots.push_back(mesh.TextureCoordinates[i].z);
      bones.push_back(mesh.BoneWeights[i].Bones[0]);
    }
    EXPECT_THAT(slots, ElementsAre(0, 0, 0, 0, 0, 0, 0, 6, 6, 6));
    EXPECT_THAT(bones, ElementsAre(0, 0, 0, 1, 2, 2, 2, 3, 3, 3));
    EXPECT_THAT(mesh.Triangles, ElementsAre(0, 1, 2, 4, 5, 6, 7, 8, 9));
    EXPECT_THAT(combined.Bones, ElementsAre(body.Bones[0], body.Bones[1], hat.Bones[0], armor.Bones[0]));
    EXPECT_EQ(mesh.Normals.size(), 10u);
    EXPECT_EQ(combined.Values.GetTexture("_Texture0"), First);
    EXPECT_EQ(combined.Values.GetTexture("_Layered1"), Second);
  }
  ConstructCharacter({}, combined);
  EXPECT_EQ(combined.Mesh, nullptr);
}

class CharacterTest : public AvatarTest {
 protected:
  CharacterTest() {
    Node& node = Node::Make("Character");
    Node& root = Node::Make("Root", &node);
    Node::Make("Head", &Node::Make("Chest", &root));
    Character = &node.Add<PlayerMesh>();
    Character->Skeleton = &root;
    Character->Mapper = Mapper;
    Node& parts = Node::Make("Parts", &node);
    parts.SetActive(false);
    const auto add = [&](const char* name) { return &Node::Make(name, &parts).Add<SkinnedMeshRenderer>(); };
    Character->AvatarRenderer = add("Avatar");
    Character->HeadRenderer = add("Head");
    Character->EyeLidRenderer = add("EyeLid");
    Character->EarsRenderer = add("Ears");
    Character->HatRenderer = add("Hat");
    Character->GlassesRenderer = add("Glasses");
    Character->ShoesRenderer = add("Shoes");
    Character->BodyRenderer = add("Body");
    Character->WeaponRenderer = add("Weapon");
    Character->BlinkBaseTime = 1000;

    AvatarGraphics fox;
    fox.Id = 1000;
    fox.Body = &Part("FoxBody", {"Root", "Chest"});
    fox.HeadIdle = &Part("FoxHead", {"Head"});
    fox.HeadFocused = &Part("FoxFocused", {"Head"});
    fox.HeadHurt = &Part("FoxHurt", {"Head"});
    fox.Ears = &Part("FoxEars", {"Head"});
    fox.EyeLids = &Part("FoxEyeLids", {"Head"});
    fox.Texture = First;
    Mapper->Avatars = {fox};
    AccessoryMapper hat, armor;
    hat.Id = 2001;
    hat.ExtraMesh = &Part("Straw", {"Head"});
    armor.Id = 4001;
    armor.AddToPlayerTexture = Second;
    Mapper->Hats.List = {hat};
    Mapper->Armors.List = {armor};
  }

  std::vector<std::string> Drawn() const {
    std::vector<SkinnedMeshRenderer*> drawn;
    Character->CollectDrawn(drawn);
    std::vector<std::string> names;
    for (const auto* part : drawn) names.push_back(part->Owner().Name);
    return names;
  }

  const std::shared_ptr<VornSpriteMapper> Mapper = std::make_shared<VornSpriteMapper>();
  Handle<PlayerMesh> Character;
};

TEST_F(CharacterTest, WearsWhatTheOutfitSays) {
  CharacterParts parts(1000);
  Character->SetupPlayer(parts);
  EXPECT_THAT(Drawn(), ElementsAre("Ears", "Head", "Avatar"));

  parts.Hat = 2001;
  parts.Chest = 4001;
  Character->SetupPlayer(parts);
  EXPECT_THAT(Drawn(), ElementsAre("Hat", "Ears", "Head", "Avatar"));
  EXPECT_EQ(Character->AvatarRenderer->Values.GetTexture("_ArmorTex"), Second);
  // The parts hang on the character's own bones.
  EXPECT_EQ(Character->HatRenderer->Bones[0], Node::FindByName("Character/Root/Chest/Head"));

  // A combined one has the same in fewer parts.
  Character->CombinedRenderer =
      &Node::Make("Combined", Character->HatRenderer->Owner().Parent()).Add<SkinnedMeshRenderer>();
  Character->SetupPlayer(parts);
  EXPECT_THAT(Drawn(), ElementsAre("Combined", "Head"));
  EXPECT_EQ(Character->CombinedRenderer->Mesh->Vertices.size(), 9u);
}

TEST_F(CharacterTest, AHelmetTakesThePlaceOfTheHead) {
  std::string store = nimbrel::tests::SourceText("data/config/storeConfig.json");
  const std::string hat = "\"title\": \"Straw Hat\"";
  store.insert(store.find(hat), "\"hideHead\": true, ");
  Provide("config/storeConfig.json", store);
  config::Config::Reload();
  CharacterParts parts(1000);
  parts.Hat = 2001;
  Character->SetupPlayer(parts);
  Character->SetEyesClosed(true);
  EXPECT_THAT(Drawn(), ElementsAre("Hat", "Avatar"));
  Engine::Reset();
  config::Config::Reload();
}

// What a newer version of the game sells comes along with its players.
TEST_F(CharacterTest, LeavesOutWhatItDoesNotKnow) {
  CharacterParts parts(1099);
  parts.Hat = 2099;
  parts.Chest = 4099;
  Character->SetupPlayer(parts);
  EXPECT_THAT(Drawn(), ElementsAre("Ears", "Head", "Avatar"));
  EXPECT_EQ(TakeErrors().size(), 3u);

  Mapper->Hats.List[0].ExtraMesh = &Part("Strange", {"Antenna"});
  parts = CharacterParts(1000);
  parts.Hat = 2001;
  Character->SetupPlayer(parts);
  EXPECT_THAT(Drawn(), ElementsAre("Ears", "Head", "Avatar"));
  EXPECT_THAT(TakeErrors(),
              ElementsAre(testing::HasSubstr("Missing bone named: Antenna for the mesh Strange")));
}

TEST_F(CharacterTest, KeepsItsFaceWhenItIsBuiltAnew) {
  Character->SetupPlayer(CharacterParts(1000));
  Character->SetFaceMesh(FaceState::Hurt);
  const auto hurt = Mapper->Avatars[0].HeadHurt->Mesh;
  EXPECT_EQ(Character->HeadRenderer->Mesh, hurt);
  Character->SetupPlayer(CharacterParts(1000));
  EXPECT_EQ(Character->HeadRenderer->Mesh, hurt);
}

// A canvas enlarges what is below it, by another factor on each screen.
TEST_F(CharacterTest, KeepsItsSizeInThePicture) {
  Node& place = Node::Make("Place");
  auto& portrait = place.Add<MeshToImage>();
  Node& picture = Box("Picture", place, {0, 0}, {200, 300});
  picture.Get<Image>()->Destroy();
  portrait.target = &picture.Add<RawImage>();
  portrait.playerMesh = Character;
  const auto expectNear = [](Color point, Vector3 expected) {
    EXPECT_LT(glm::distance(Vector3(point), expected), 1e-4f) << point.x << " " << point.y << " " << point.z;
  };
  for (const float scale : {1.0f, 1.5f, 0.01f}) {
    place.SetPosition(Vector3(10, 2, 0));
    place.Scale = Vector3(scale);
    const Matrix view = portrait.GetViewMatrix();
    expectNear(view * Color(10, 2, 0, 1), Vector3(0, -1.3f, -5));
    expectNear(view * Color(10 + scale, 2, 0, 1), Vector3(-1, -1.3f, -5));
  }
  const Matrix projection = portrait.GetProjectionMatrix();
  expectNear(projection * Color(0.933333f, 1.4f, -0.1f, 1), Vector3(1, 1, -1));
}

TEST_F(CharacterTest, IsDrawnAgainOnlyWhenItMoves) {
  ASSERT_TRUE(Window::Open({"", 960, 540, true}));
  Node& picture = Node::Make("Picture", &MakeCanvas());
  picture.Rect = RectLayout();
  auto& portrait = picture.Add<MeshToImage>();
  portrait.target = &picture.Add<RawImage>();
  portrait.playerMesh = Character;
  Character->Owner().SetParent(&picture);
  portrait.SetupRenderImage(CharacterParts(1000));
  const auto isDrawn = [&] {
    Engine::Tick(0.01);
    return Drawing::LastFrame().Passes == 2;
  };
  EXPECT_TRUE(isDrawn());
  EXPECT_FALSE(isDrawn());
  picture.SetAnchoredPosition(Vector3(50, 0, 0));
  EXPECT_FALSE(isDrawn()) << "the picture only moves";
  Node::FindByName("Character/Root/Chest")->Rotation = FromEuler(Vector3(0, 0, 10));
  EXPECT_TRUE(isDrawn());
  EXPECT_FALSE(isDrawn());
  Character->SetFaceMesh(FaceState::Focus);
  EXPECT_TRUE(isDrawn());
  picture.SetAnchoredPosition(Vector3(5000, 0, 0));
  Character->SetFaceMesh(FaceState::Idle);
  EXPECT_FALSE(isDrawn()) << "nobody sees it";
  Engine::Reset();
  Window::Close();
  Screen::Resize(Vector2(1920, 1080));
}

// With the game's own model: how much of it is drawn into its sprite.
TEST_F(AvatarTest, FiguresSinkIntoWater) {
  ASSERT_TRUE(Window::Open({"", 960, 540, true}));
  RegisterMappers();
  Node& eye = Node::Make("Eye");
  eye.Tag = "MainCamera";
  eye.SetPosition(Vector3(0, 0, -100));
  eye.Add<Camera>();
  Node& player = SceneFiles::Template("Avatar/Figure")->Copy();
  auto& figure = *player.Get<MeshToTexture>();
  auto& character = *player.GetBelow<PlayerMesh>();
  character.SetupPlayer(CharacterParts(1002));
  figure.SetCharacter(character);
  const auto drawn = [&](const std::shared_ptr<const Texture>& texture) {
    Engine::Tick(0.01);
    Engine::Tick(0.01);
    const Picture picture = Drawing::Capture(dynamic_cast<const RenderTexture&>(*texture));
    return std::ranges::count_if(picture.Texels, [](const Texel& texel) { return texel.A > 128; });
  };
  const auto sprite = figure.SpriteRenderer->Values.GetTexture("_MainTex");
  const auto onLand = drawn(sprite);
  EXPECT_GT(onLand, 3000);
  for (const MaterialMode mode : {MaterialMode::InWater, MaterialMode::FakeSilhouette}) {
    character.RefreshMaterials(mode);
    figure.SetOnGround();
    EXPECT_NEAR(drawn(sprite), onLand, 30);
  }
  character.RefreshMaterials(MaterialMode::InWater);
  figure.SetInShallowWater();
  const auto wading = drawn(sprite);
  figure.SetInDeepWater();
  const auto swimming = drawn(sprite);
  EXPECT_LT(wading, onLand * 0.9);
  EXPECT_LT(swimming, wading * 0.9);
  EXPECT_GT(swimming, onLand * 0.2);

  // An after-image has the outline too.
  figure.SetOnGround();
  const auto after = std::make_shared<RenderTexture>(figure.TextureSide(), figure.TextureSide());
  figure.OverrideTarget = after;
  EXPECT_GT(drawn(after), onLand);
  EXPECT_EQ(figure.OverrideTarget, nullptr);
  Engine::Reset();
  Window::Close();
  Screen::Resize(Vector2(1920, 1080));
}

}  // namespace
