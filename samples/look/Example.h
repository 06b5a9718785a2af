#pragma once
#include <functional>
#include <string>
#include <vector>

namespace nimbrel::vexmoor::look {

// Made-up data for a scene that is looked at by itself. A file beside this one holds those of a group of
// screens; nothing else has to know of it:
//
//   const Example shop("shop", [] { Storage::Instance().PlayerAccount->SoftCurrency = 1250; });
//   const Example mate("mainmenu/mate", [] { ... },
//                      [] { Node::FindComponent<scenes::MenuParty>()->RightFriend->Tap(); });
//
// `scripts/look mainmenu/mate` shows the second one.
struct Example {
  // A scene or template, or one with a name for what is special: "mainmenu/mate".
  std::string Name;
  std::function<void()> Prepare;  // before the scene is loaded
  std::function<void()> Arrange;  // when it has started

  Example(std::string name, std::function<void()> prepare, std::function<void()> arrange = {})
      : Name(std::move(name)), Prepare(std::move(prepare)), Arrange(std::move(arrange)) {
    All().push_back(*this);
  }

  static std::vector<Example>& All() {
    static std::vector<Example> all;
    return all;
  }
};

// As a service for remote values would have it, for this scene: ("gacha_enabled", "false").
void SetRemoteValue(const std::string& key, const std::string& value);

// For examples that begin with a match: the frames of the engine are all the time that passes.
void UseEngineTime();

}  // namespace nimbrel::vexmoor::look
