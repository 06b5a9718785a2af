#include "servers/party/PartyGuests.h"

#include <algorithm>

namespace nimbrel::servers {

using namespace std::chrono_literals;

namespace {

// Invitations are shown for a shorter time.
constexpr core::Ticks Longest = 2min, Shown = 1min;

}  // namespace

core::Time PartyGuests::Later() const {
  return _clock.Now() + Longest;
}

void PartyGuests::OnSignedIn(const std::string& playerId) {
  const auto guest = _guests.find(playerId);
  if (guest == _guests.end()) return;
  if (guest->second.IsThere || !IsOver(guest->second.MayReturnUntil)) guest->second.MayReturnUntil = Later();
  if (guest->second.IsThere) OnDoubt(playerId, guest->second.Party);
}

std::vector<PartyGuests::Invitation> PartyGuests::GetOpenInvitations(const std::string& playerId) const {
  std::vector<Invitation> open;
  const auto guest = _guests.find(playerId);
  if (guest == _guests.end()) return open;
  for (const auto& [inviter, one] : guest->second.Expected) {
    const auto host = _guests.find(inviter);
    if (!IsOver(one.Until - Longest + Shown) && host != _guests.end() && IsMember(host->second, one.PartyId))
      open.push_back({inviter, one.PartyId});
  }
  return open;
}

bool PartyGuests::IsOutside(const std::string& playerId, const std::string& partyId) const {
  const auto found = _guests.find(playerId);
  if (found != _guests.end() && IsMember(found->second, partyId)) return false;
  return std::ranges::any_of(_guests, [&](const auto& entry) { return IsMember(entry.second, partyId); });
}

bool PartyGuests::IsExpected(const std::string& playerId, const std::string& partyId) const {
  const auto found = _guests.find(playerId);
  if (found == _guests.end()) return false;
  const Guest& guest = found->second;
  if (!partyId.empty() && guest.Party == partyId && !IsOver(guest.MayReturnUntil)) return true;
  return std::ranges::any_of(guest.Expected, [&](const auto& one) {
    return one.second.PartyId == partyId && !IsOver(one.second.Until);
  });
}

void PartyGuests::OnEntered(const std::string& playerId, const std::string& partyId, bool isNew) {
  Guest& guest = _guests[playerId];
  std::erase_if(guest.Expected,
                [&](const auto& one) { return one.second.PartyId == (isNew ? "" : partyId); });
  guest.Party = partyId;
  guest.IsThere = true;
  guest.MayReturnUntil = {};
}

void PartyGuests::OnLeft(const std::string& playerId, bool mayReturn) {
  Guest& guest = _guests[playerId];
  guest.IsThere = false;
  guest.MayReturnUntil = mayReturn ? Later() : core::Time();
}

void PartyGuests::ForgetOld() {
  std::erase_if(_guests, [&](const auto& entry) {
    const Guest& guest = entry.second;
    return !guest.IsThere && IsOver(guest.MayReturnUntil) &&
           std::ranges::all_of(guest.Expected, [&](const auto& one) { return IsOver(one.second.Until); });
  });
}

}  // namespace nimbrel::servers
