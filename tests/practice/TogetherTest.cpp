/*
 * Has whole games meet on the servers and checks that parties, chat and matches hold over time.
 * Its one test plays two roles: started without VEXMOOR_TEST_PLAYER it runs the servers, makes the
 * accounts and starts this same program once for each of them; started with it, it is one of those
 * players. A player lives by Act, called again and again, which takes one small step according to
 * what is on the screen. Each game gets its identity and its mates by the command line, and its
 * exit code tells the parent whether its checks held.
 */
#include <fmt/format.h>

#include <fstream>
#include <future>
#include <map>
#include <random>
#include <set>

#include "core/Files.h"
#include "gameplay/GameController.h"
#include "model/GameStateData.h"
#include "navigation/ChangeScene.h"
#include "network/PartyModule.h"
#include "network/SocialServer.h"
#include "platform/input/Input.h"
#include "platform/scene/Scenes.h"
#include "records/servers/FriendMessages.h"
#include "scenes/social/FriendActions.h"
#include "tests/practice/OnlineRoad.h"
#include "ui/ModalDialogue.h"

namespace nimbrel::vexmoor {
namespace {

using gameplay::GameController;
using model::Storage;
using navigation::ChangeScene;
using navigation::SceneIsLoaded;
using network::PartyMessageType;
using network::PartyModule;
using records::PlayerState;
using scenes::FriendActions;

// In MB.
std::size_t ResidentMemory() {
  std::size_t pages = 0, resident = 0;
  // The second number counts resident pages, and 256 pages of 4 KB are one MB: 51200 pages give
  // 200. If the file can't be read, the result is 0.
  std::ifstream("/proc/self/statm") >> pages >> resident;
  return resident / 256;
}

// Whole games, each in a process of its own, whose players meet in parties of three, talk, play one match
// after the other, and come and go as they please. VEXMOOR_SOAK=SECONDS has twelve of them play that long,
// while the servers start again every three minutes.
class Together : public tests::OnlineRoad {
 protected:
  // The number of players must be a multiple of this, since parties are cut from the list of ids
  // in blocks: 12 make four of them.
  static constexpr std::size_t PartySize = 3;

  int Draw(int below) { return static_cast<int>(_random() % static_cast<unsigned>(below)); }

  // --- one game

  void PlayOn(double seconds) {
    _id = std::getenv("VEXMOOR_TEST_PLAYER");
    std::string mates = std::getenv("VEXMOOR_TEST_MATES");
    // Each id ends with a comma, also the last: "a,b,c," gives a, b and c. Anything behind the
    // last comma would be left out.
    for (std::size_t end = 0; (end = mates.find(',')) != std::string::npos; mates.erase(0, end + 1))
      _party.push_back(mates.substr(0, end));
    _random.seed(std::hash<std::string>()(_id));
    model::PlayerAccount::SetGDPRConsent(true);
    Storage::Instance().PlayerAccount->SetIdentity(_id, std::getenv("VEXMOOR_TEST_TOKEN"));
    network::SocialServer::Instance().OnReply.Add([this](const core::Response& reply) {
      const auto* const news = dynamic_cast<const records::SetPlayerStateResponse*>(&reply);
      if (news && news->FriendStateChange && news->FriendStateChange->State == PlayerState::Playing)
        _sawFriendPlaying = true;
    });
    const auto hasSeenAll = [this] { return !_matches.empty() && _heardLines > 0 && _sawFriendPlaying; };
    // The short run ends as soon as a match, a chat line and a playing friend have been seen, or
    // fails after 600.
    if (seconds == 0) {
      EXPECT_TRUE(PlayUntil(600, [&] {
        Act();
        return hasSeenAll();
      }));
    }
    // In slices, so that memory and counts are printed on the way: 250 is played as 100, 100 and
    // 50. Without VEXMOOR_SOAK there is nothing left to play here.
    for (double left = seconds * Speed; left > 0; left -= 100) {
      PlayUntil(std::min(left, 100.0), [this] {
        Act();
        return false;
      });
      fmt::print("{0} MB, {1} matches, {2} lines heard\n", ResidentMemory(), _matches.size(), _heardLines);
      std::fflush(stdout);
    }
    EXPECT_TRUE(hasSeenAll());
    for (const auto& [text, times] : _told) fmt::print("{0} x {1}\n", times, text);
    // The servers have counted every match.
    ChangeScene::LoadScene(ChangeScene::softRestart, false);
    // The old menu may still be there right after the call. Without waiting for it to go, the next
    // line would be content with it at once.
    PlayUntil(10, [] { return !SceneIsLoaded::MainMenu(); });
    EXPECT_TRUE(PlayUntil(300, SceneIsLoaded::MainMenu));
    // At least, not exactly: after three different matches an account that began with 20 must have
    // 23 or more.
    EXPECT_GE(Storage::Instance().PlayerAccount->GamesPlayed.Get(),
              GamesBefore + static_cast<int>(_matches.size()));
    TakeErrors();
  }

  // The order matters: a dialogue goes first, then a match, then its result, and only a menu with
  // nothing above it leads on to the party. Each case returns at once, so that the next call looks
  // at the screen afresh.
  void Act() {
    if (ui::ModalDialogue::DialogueExists()) {
      if (const auto* const box = Node::FindComponent<ui::ModalDialogue>()) ++_told[box->BodyText->Text];
      return ui::ModalDialogue::DestroyDialogueInstance();
    }
    if (GameController* const match = GameController::Get()) return Fight(*match);
    _hasBegun = false;
    if (SceneIsLoaded::PostGame()) return ChangeScene::LoadMainMenu();
    if (!SceneIsLoaded::MainMenu() || Node::FindByName("Safe/Play") == nullptr) return;
    if (Scenes::Loaded().size() > 1) {
      Input::Press(Key::Escape);
      return Input::Release(Key::Escape);
    }
    // Drawn once after each match, as the exchange takes the flag back. Leaving, restarting and
    // pausing have one chance in six each; otherwise the party is gathered straight away.
    if (std::exchange(_isBack, false)) {
      switch (Draw(6)) {
        case 0:
          return PartyModule::Instance().LeaveParty();
        case 1:
          ChangeScene::LoadScene(ChangeScene::softRestart, false);
          return;
        case 2:
          Engine::Pause(true);
          // This thread sleeps, so the game doesn't tick, while the servers and the other games,
          // in processes of their own, go on.
          usleep(200'000);
          return Engine::Pause(false);
        default:
          break;
      }
    }
    Gather();
  }

  // Some stay to the end, others have enough sooner.
  void Fight(GameController& match) {
    if (!match.IsSetUp()) return;
    if (!std::exchange(_hasBegun, true)) {
      // Whoever has lost the way comes back to the same one.
      _matches.insert(Storage::Instance().GameStateData->SessionSeed);
      // Between 300 and 6270 frames from now: a draw of 50 gives 1800. Whoever comes back to a
      // match draws again, from the frame it has reached by then.
      _leavesAt = match.GetCurrentFrame() + 30 * (10 + Draw(200));
    }
    if (match.GetCurrentFrame() < _leavesAt && !match.IsGameOver()) return;
    _isBack = true;
    match.GotoPostLobby();
  }

  void Gather() {
    PartyModule& party = PartyModule::Instance();
    // One listener for each module: a second one on the same module would hear each line twice,
    // and Hear would take that for a repeated number.
    if (_listensTo.Get() != &party) {
      _listensTo = &party;
      _heard.clear();
      party.OnChatLine.Add([this](const network::ChatMessageBacklog& line) { Hear(line); });
    }
    if (!party.InParty()) _heard.clear();
    const bool leads = _party.front() == _id;
    const bool hasLeader = party.InParty() && party.GetParty()->GetPlayerIndexInTeam(_party.front()) >= 0;
    // Without the leader in the party there is nothing to do but take the first invitation, even
    // when already in a party with others.
    if (!leads && !hasLeader) {
      const auto& invites = Storage::Instance().FriendsState->GetPartyInvites();
      if (!invites.empty()) FriendActions::AcceptInvite(invites.front());
      return;
    }
    const bool isWhole = party.InParty() && party.GetParty()->Count() == static_cast<int>(_party.size());
    if (!isWhole) {
      // A party that is whole again talks again before anybody gets ready.
      _saidLines = 0;
      for (const std::string& id : _party) {
        if (leads && id != _id) FriendActions::Invite(id);
      }
      return;
    }
    if (_saidLines < 5) {
      // One line for each call. This counter starts over with each gathering, but _lastLine runs
      // on through the whole game: 1 to 5 first, then 6 to 10.
      ++_saidLines;
      return party.SendChatMessage(std::to_string(++_lastLine));
    }
    network::PlayerLobbyState own = *party.GetLocalPlayer();
    if (own.readyToPlay) return;
    own.readyToPlay = true;
    party.SendUpdatePlayerLobbyState(own);
  }

  // Everybody counts their lines: none may be missing, or come twice.
  void Hear(const network::ChatMessageBacklog& line) {
    if (line.MessageType != PartyMessageType::Chat) return _heard.clear();
    ++_heardLines;
    const int number = std::stoi(line.Parameters.at(1));
    const auto before = _heard.find(line.Parameters[0]);
    // The first line heard from somebody only sets the start: after a 7 must come 8, and both 7
    // and 9 fail. The number is kept even then, so one gap is reported once.
    if (before != _heard.end()) {
      EXPECT_EQ(number, before->second + 1);
    }
    _heard[line.Parameters[0]] = number;
  }

  // --- the house, with all games

  static constexpr int GamesBefore = 20;  // nobody is a newcomer

  std::vector<std::string> MakePlayers(std::size_t count) {
    servers::Economy economy(
        House->GetClock(),
        servers::EconomyData::Load(Settings.Data, netplay::LoadQuestConfig(core::ReadFile(
                                                      Settings.Data + "/config/questConfig.json"))),
        1);
    std::vector<std::string> ids;
    for (std::size_t i = 0; i < count; ++i) {
      servers::Account account = economy.CreateAccount("English");
      account.Shown.Username = "Player" + std::to_string(i);
      account.Shown.gamesPlayed = GamesBefore;
      account.Shown.FreeNameChange = false;
      House->GetAccounts().Add(account);
      // Befriends each newcomer with all before them, who are in the accounts already: three
      // players give three friendships, twelve give 66.
      for (const std::string& other : ids) House->GetAccounts().MakeFriends(account.Id, other);
      ids.push_back(account.Id);
    }
    return ids;
  }

 private:
  std::mt19937 _random;
  std::string _id;
  std::vector<std::string> _party;  // its leader first
  Handle<PartyModule> _listensTo;
  bool _hasBegun = false, _isBack = false, _sawFriendPlaying = false;
  int _leavesAt = 0;
  std::set<std::int64_t> _matches;
  int _saidLines = 0, _lastLine = 0, _heardLines = 0;
  std::map<std::string, int> _heard;
  std::map<std::string, int> _told;
};

TEST_F(Together, FriendsMeetAndPlayOneMatchAfterTheOther) {
  const char* const longer = std::getenv("VEXMOOR_SOAK");
  const double seconds = longer ? std::atof(longer) : 0;
  if (std::getenv("VEXMOOR_TEST_PLAYER")) return PlayOn(seconds);

  SharesTime = true;
  const std::vector<std::string> ids = MakePlayers(longer ? 12 : PartySize);
  std::vector<std::future<int>> games;
  for (std::size_t i = 0; i < ids.size(); ++i) {
    std::string party;
    // The division rounds down to the start of the block: player 7 gets the ids 6, 7 and 8. The
    // first of them leads, and PlayOn needs the comma after the last.
    for (std::size_t mate = 0; mate < PartySize; ++mate) party += ids[i / PartySize * PartySize + mate] + ",";
    const std::string command = fmt::format(
        "VEXMOOR_TEST_SERVERS={} VEXMOOR_TEST_CERTIFICATE={} VEXMOOR_TEST_PLAYER={} VEXMOOR_TEST_TOKEN={} "
        "VEXMOOR_TEST_MATES={} {} --gtest_filter=Together.* >{}/{}.txt 2>&1",
        Settings.Address, House->GetCertificateFile(), ids[i], House->GetAccounts().AddToken(ids[i]), party,
        tests::ThisProgram(), Settings.Folder, i);
    // Each call blocks a thread until its game ends. It has to be async: a deferred one would not
    // start before get, and isPlaying would stay true forever.
    games.push_back(std::async(std::launch::async, [command] { return std::system(command.c_str()); }));
  }
  using Steady = std::chrono::steady_clock;
  const auto begin = Steady::now();
  int minutes = 0;
  auto restarted = begin;
  std::set<std::string> missing;  // since the servers have started again
  const auto isPlaying = [](const std::future<int>& game) {
    return game.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
  };
  // The servers run in this process, so they have to be served for as long as any game lives.
  while (std::ranges::any_of(games, isPlaying)) {
    Serve(FollowMachine());
    if (!longer) continue;
    const auto now = Steady::now();
    const auto isHere = [&](const std::string& id) {
      return std::ranges::find(Infos, "NetworkSocial:" + id + " is here, from 127.0.0.1") != Infos.end();
    };
    if (!missing.empty() && std::erase_if(missing, isHere) > 0 && missing.empty())
      fmt::print("All are back after {0:.1f} s\n", std::chrono::duration<double>(now - restarted).count());
    if (now < begin + std::chrono::minutes(minutes)) continue;
    fmt::print("Minute {0}: the servers take {1} MB\n", minutes, ResidentMemory());
    std::fflush(stdout);
    // Minutes count from 0, so the servers start again after the reports of minute 2, 5, 8 and so
    // on, but not in the last minute. With 600 seconds that makes three times.
    if (++minutes % 3 != 0 || now > begin + std::chrono::duration<double>(seconds - 60)) continue;
    EXPECT_TRUE(missing.empty()) << testing::PrintToString(missing);
    House.reset();
    StartServers();
    restarted = now;
    missing = {ids.begin(), ids.end()};
    // Otherwise the lines from before the restart would count everybody as back.
    Infos.clear();
  }
  for (std::size_t i = 0; i < games.size(); ++i) {
    const std::string said = core::ReadFile(fmt::format("{}/{}.txt", Settings.Folder, i));
    // The loop above has waited for all processes, so the output is complete, and get gives the
    // status at once.
    EXPECT_EQ(games[i].get(), 0) << said;
    if (longer) fmt::print("--- {0}\n{1}", i, said);
  }
}

}  // namespace
}  // namespace nimbrel::vexmoor
