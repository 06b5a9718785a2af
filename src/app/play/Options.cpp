/*
 * Turns the words of the command line into an Options record, in one pass from left to right. An
 * option with a value takes the word after it, whatever that looks like, and numbers go through
 * one parser that enforces a range. What can't be understood ends in std::invalid_argument, so the
 * caller gets a complete record or none. Whether the options fit together isn't judged here, and a
 * repeated option overwrites its earlier value.
 */
#include "Options.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <stdexcept>

namespace nimbrel::app {

const char* const Usage =
    "play                 the game, in its window\n"
    "  --player NAME      with an account of its own: two players on one machine\n"
    "  --watch            a bot plays, and you look on\n"
    "  --pictures FOLDER  draws a match of bots, a picture every few seconds\n"
    "  --bots             tells of a match of bots in text\n"
    "  --mode solo|team   everybody alone, or teams of three\n"
    "  --map NAME         on this map\n"
    "  --seed N           the same number gives the same match\n"
    "  --matches N        so many matches on all cores, with a summary\n"
    "  --hash             end with a line that tells two matches apart\n"
    "  --online N         N clients play on a server over this machine's network, in real time\n"
    "    --latency MS     each way between them\n"
    "    --jitter MS      up to so much more\n"
    "    --loss PERCENT   of the datagrams get lost\n"
    "  --address A        with the servers at this address; 127.0.0.1, which only this machine reaches\n"
    "  --folder F         and their accounts in this folder; otherwise beside the player's own data\n"
    "  --serve            is only the servers: accounts, friends, parties and matches\n"
    "    --speed N        with clocks that run N times as fast\n";

namespace {

// Accepts the text only if all of it is a number within both limits, which are themselves allowed.
// from_chars stops at the first foreign character, so "12x" leaves `end` short of the text's end;
// an empty text, a leading plus or a number beyond 64 bits reports an error.
std::int64_t ParseNumber(const std::string& name, const std::string& text, std::int64_t min,
                         std::int64_t max) {
  std::int64_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size() || number < min || number > max) {
    throw std::invalid_argument(
        fmt::format("{0} takes a whole number from {1} to {2}, not \"{3}\".", name, min, max, text));
  }
  return number;
}

}  // namespace

Options ParseOptions(const std::vector<std::string>& arguments) {
  Options options;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string& name = arguments[i];
    // Moves `i` onto the value, so the loop doesn't take that word for the next option. Each call
    // consumes a word, so an option calls it once.
    const auto value = [&]() -> const std::string& {
      if (i + 1 == arguments.size()) throw std::invalid_argument(fmt::format("{0} needs a value.", name));
      return arguments[++i];
    };
    if (name == "--watch") {
      options.Watch = true;
    } else if (name == "--player") {
      options.Player = value();
      // The parameter is an unsigned char because isalnum is undefined for the negative values
      // that a plain char can have beyond ASCII. An empty name passes too, and means the usual
      // player.
      if (!std::ranges::all_of(options.Player, [](unsigned char c) { return std::isalnum(c) != 0; }))
        throw std::invalid_argument("--player takes a name of letters and digits.");
    } else if (name == "--bots") {
      options.Bots = true;
    } else if (name == "--pictures") {
      options.Pictures = value();
    } else if (name == "--mode") {
      const std::string& mode = value();
      if (mode != "solo" && mode != "team") {
        throw std::invalid_argument(fmt::format("--mode is solo or team, not \"{0}\".", mode));
      }
      options.Solo = mode == "solo";
    } else if (name == "--map") {
      options.Map = value();
    } else if (name == "--seed") {
      // 0 is a seed like the others, so HasSeed has to tell it from no seed at all.
      options.Seed = ParseNumber(name, value(), 0, 1'000'000'000);
      options.HasSeed = true;
    } else if (name == "--matches") {
      // The summary is text, so this brings --bots along; otherwise Run would try the window
      // first.
      options.Matches = static_cast<int>(ParseNumber(name, value(), 1, 1'000'000));
      options.Bots = true;
    } else if (name == "--hash") {
      options.Hash = options.Bots = true;
    } else if (name == "--online") {
      options.OnlineClients = static_cast<int>(ParseNumber(name, value(), 1, 31));
    } else if (name == "--latency") {
      options.Lag.OneWayLatency = std::chrono::milliseconds(ParseNumber(name, value(), 0, 5000));
    } else if (name == "--jitter") {
      options.Lag.Jitter = std::chrono::milliseconds(ParseNumber(name, value(), 0, 5000));
    } else if (name == "--loss") {
      // Percent become a fraction: 25 is stored as 0.25.
      options.Lag.PacketLossRate = static_cast<double>(ParseNumber(name, value(), 0, 90)) / 100;
    } else if (name == "--serve") {
      options.Serve = true;
    } else if (name == "--address") {
      const std::string& address = value();
      // A place to listen, but none to go to: players are sent on to the address named here.
      if (address == "0.0.0.0" || address == "::")
        throw std::invalid_argument(fmt::format(
            "{0} is no address at which others find this machine; \"hostname -I\" tells those.", address));
      // Both spellings of this machine end up as the same text for whatever reads the address
      // later.
      options.Servers.Address = address == "localhost" ? "127.0.0.1" : address;
    } else if (name == "--folder") {
      options.Servers.Folder = value();
    } else if (name == "--speed") {
      options.Servers.Speed = static_cast<int>(ParseNumber(name, value(), 1, 100));
    } else if (name == "--help") {
      options.Help = true;
    } else {
      throw std::invalid_argument(fmt::format("There is no option {0}; --help lists them.", name));
    }
  }
  return options;
}

}  // namespace nimbrel::app
