/*
 * Checks how the sound and sprite mappers answer: when a set of clips stays silent, what is
 * returned for an index or id that is absent, and in which order tips come. These tests fill small
 * mappers by hand and look at the results and at the errors logged on the way. The last one loads
 * the real audio mapper and walks over its described fields instead.
 */
#include "engine/vexmoorcore/VornLootType.h"
#include "engine/vexmoorcore/session/rules/VornConfig.h"
#include "gameplay/Components.h"
#include "gameplay/assets/PlayerAnimationMapper.h"
#include "gameplay/assets/VornAudioMapper.h"
#include "gameplay/assets/VornSpriteMapper.h"
#include "support/ClientTest.h"

namespace {
using namespace nimbrel::vexmoor;
using namespace nimbrel::vexmoor::gameplay;

class MappersTest : public nimbrel::tests::ClientTest {
 protected:
  MappersTest() { RegisterMappers(); }
};

TEST_F(MappersTest, AskedOnceTooOftenASetIsSilent) {
  AudioSource& source = Node::Make("Source").Add<AudioSource>();
  RandomAudio set;
  set.Clips.push_back(std::make_shared<AudioClip>());
  // The distance is the witness: a clip that plays sets it to 25. It goes back to 1 before each
  // call, or an earlier play would count for a later one.
  const auto plays = [&](float random) {
    source.MaxDistance = 1;
    set.PlayRandomClip(&source, random);
    return source.MaxDistance == 25;
  };
  EXPECT_FALSE(plays(1)) << "silent until its author says how often";
  set.LikelihoodToPlay = 0.5f;
  // A random number above the likelihood keeps the set silent: 1 is above 0.5, while 0.3 is below
  // it.
  EXPECT_FALSE(plays(1));
  EXPECT_TRUE(plays(0.3f));
}

TEST_F(MappersTest, AnswersForWhatIsMissing) {
  VornSpriteMapper mapper;
  mapper.TeamMateColors = {Color(0.5f)};
  mapper.LocalPlayerColor = Color(0.25f);
  EXPECT_EQ(mapper.GetTeamMateColor(0, false), Color(0.5f));
  // For the local player the index does not matter, so 7 is no error.
  EXPECT_EQ(mapper.GetTeamMateColor(7, true), Color(0.25f));
  EXPECT_EQ(TakeErrors().size(), 0u);
  EXPECT_EQ(mapper.GetTeamMateColor(1, false), Color(1));
  EXPECT_EQ(mapper.GetTeamMateColor(-1, false), Color(1));
  EXPECT_EQ(mapper.GetAvatar(1000), nullptr);
  // One error each for the indices 1 and -1, which gave white, and for the avatar 1000.
  EXPECT_EQ(TakeErrors().size(), 3u);

  LootGraphics first, second;
  first.Id = second.Id = 8000;
  second.RuneEffectOffset.x = 1;
  mapper.Graphics = {first, second};
  EXPECT_EQ(mapper.GetGraphics(8000)->RuneEffectOffset.x, 1) << "the later one counts";
}

TEST_F(MappersTest, ShowsEachTipOnceBeforeAnyAgain) {
  VornSpriteMapper mapper;
  mapper.Tips = {{"A", nullptr}, {"B", nullptr}, {"C", nullptr}};
  // Three draws use up the three tips, so every round has to bring each of them once, in whatever
  // order.
  for (int round = 0; round < 3; ++round) {
    std::vector<std::string> terms;
    for (int i = 0; i < 3; ++i) terms.push_back(mapper.GetRandomTip()->LocalizedTerm);
    EXPECT_THAT(terms, testing::UnorderedElementsAre("A", "B", "C"));
  }
}

TEST_F(MappersTest, EverySoundOfTheMatchIsThere) {
  const auto sounds = Resources::Load<VornAudioMapper>("Mappers/Audio");
  ASSERT_TRUE(sounds);
  const auto expectHeard = [](const RandomAudio& set, std::string_view name) {
    EXPECT_GE(set.Clips.size(), 2u) << name;
    // Not every blow comes with a cry.
    if (name.ends_with("Grunt")) {
      EXPECT_GT(set.LikelihoodToPlay, 0) << name;
    } else {
      EXPECT_EQ(set.LikelihoodToPlay, 1) << name;
    }
  };
  nimbrel::describe::ForEachValue(*sounds, [&](const auto& field, const auto& value) {
    using T = std::remove_cvref_t<decltype(value)>;
    if constexpr (std::is_same_v<T, RandomAudio>) expectHeard(value, field.Name);
    if constexpr (std::is_same_v<T, SoundDictionary>) {
      expectHeard(value.Default, field.Name);
      for (const auto& pair : value.SoundPairs) {
        // The storm's own sound is heard then.
        if (pair.Key != nimbrel::vexmoorcore::VornLootType::Storm) expectHeard(pair.Clips, field.Name);
      }
    }
  });
}

}  // namespace
