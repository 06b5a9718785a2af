#include "network/KeptChoices.h"

#include <algorithm>
#include <cstdlib>

#include "core/json/JsonForm.h"
#include "model/KeptRecord.h"
#include "model/Storage.h"

namespace nimbrel::vexmoor::network {

using Normal = records::VexRequestTypes::Normal;

namespace {

constexpr const char* Key = "choicesToSend";

// Of one player: whoever has another account now has chosen nothing there.
struct Kept {
  std::string Player;
  std::map<std::string, std::string> Requests;  // by type; more of one have a plus behind it each

  static constexpr auto Fields() {
    return describe::List(describe::Field("player", &Kept::Player),
                          describe::Field("requests", &Kept::Requests));
  }
};

Kept Read() {
  const std::string& player = model::Storage::Instance().PlayerAccount->GetPlayerId();
  auto kept = model::ReadKept<Kept>(Key);
  return kept.Player == player ? kept : Kept{player, {}};
}

template <class Request>
bool Find(const Kept& kept, Normal type, Request& request) {
  const auto found = kept.Requests.find(std::to_string(static_cast<int>(type)));
  if (found == kept.Requests.end()) return false;
  try {
    describe::ReadJson(describe::ParseJson(found->second), request);
    return true;
  } catch (const describe::JsonError&) {
    return false;
  }
}

}  // namespace

void KeptChoices::Keep(int requestType, const std::string& text) {
  Kept kept = Read();
  kept.Requests[std::to_string(requestType)] = text;
  model::Keep(Key, kept);
}

void KeptChoices::KeepOneMore(int requestType, const std::string& text) {
  Kept kept = Read();
  std::string type = std::to_string(requestType);
  while (!kept.Requests.emplace(type, text).second) type += '+';
  model::Keep(Key, kept);
}

std::multimap<int, std::string> KeptChoices::All() const {
  std::multimap<int, std::string> all;
  for (const auto& [type, text] : Read().Requests) all.emplace(std::atoi(type.c_str()), text);
  return all;
}

void KeptChoices::OnAnswered(int requestType) {
  const auto sent = _unanswered.find(requestType);
  if (sent == _unanswered.end()) return;
  const int open = --sent->second;
  if (open == 0) _unanswered.erase(sent);
  Kept kept = Read();
  const auto isLike = [=](const auto& one) { return std::atoi(one.first.c_str()) == requestType; };
  auto answered = std::ranges::count_if(kept.Requests, isLike) - open;
  if (answered <= 0) return;
  std::erase_if(kept.Requests, [&](const auto& one) { return isLike(one) && answered-- > 0; });
  model::Keep(Key, kept);
}

void KeptChoices::ApplyTo(records::AuthenticationResponse& account) const {
  const Kept kept = Read();
  records::ChangeOutfitRequest outfit;
  if (Find(kept, Normal::ChangeOutfit, outfit)) {
    const auto index = static_cast<std::size_t>(outfit.IndexToChange);
    if (index < account.Outfits.size())
      account.Outfits[index].AvatarComponentList = outfit.OutfitToSet.AvatarComponentList;
  }
  records::SetPlayerIconRequest icon;
  if (Find(kept, Normal::SetPlayerIcon, icon)) account.ActiveIcon = icon.PlayerIcon;
  records::SetLanguageRequest language;
  if (Find(kept, Normal::SetLanguage, language)) account.LanguageCode = language.LanguageCode;
}

}  // namespace nimbrel::vexmoor::network
