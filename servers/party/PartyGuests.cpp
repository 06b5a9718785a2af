#include "servers/party/PartyGuests.h"

#include <algorithm>

namespace nimbrel::servers {

using namespace std::chrono_literals;

namespace {

// Longer than invitations are shown.
constexpr auto Patience = 2min;
constexpr std::size_t MostInvitations = 20;

}  // namespace

void PartyGuests::Expect(const std::string& playerId, const std::string& partyId) {
  auto& expected = _guests[playerId].ExpectedUntil;
  std::erase_if(expected, [&](const auto& one) { return one.second < _clock.Now(); });
  if (expected.size() < MostInvitations) expected[partyId] = _clock.Now() + Patience;
}

void PartyGuests::OnSignedIn(const std::string& playerId) {
  const auto guest = _guests.find(playerId);
  if (guest == _guests.end()) return;
  if (guest->second.IsThere || guest->second.MayReturnUntil >= _clock.Now())
    guest->second.MayReturnUntil = _clock.Now() + Patience;
}

bool PartyGuests::IsExpected(const std::string& playerId, const std::string& partyId) const {
  const auto found = _guests.find(playerId);
  if (found == _guests.end()) return false;
  const Guest& guest = found->second;
  if (!partyId.empty() && guest.Party == partyId && guest.MayReturnUntil >= _clock.Now()) return true;
  const auto expected = guest.ExpectedUntil.find(partyId);
  return expected != guest.ExpectedUntil.end() && expected->second >= _clock.Now();
}

void PartyGuests::OnEntered(const std::string& playerId, const std::string& partyId, bool isNew) {
  Guest& guest = _guests[playerId];
  guest.ExpectedUntil.erase(isNew ? "" : partyId);
  guest.Party = partyId;
  guest.IsThere = true;
  guest.MayReturnUntil = {};
}

void PartyGuests::OnLeft(const std::string& playerId, bool mayReturn) {
  Guest& guest = _guests[playerId];
  guest.IsThere = false;
  guest.MayReturnUntil = mayReturn ? _clock.Now() + Patience : core::Time();
}

void PartyGuests::ForgetOld() {
  std::erase_if(_guests, [&](const auto& entry) {
    const Guest& guest = entry.second;
    return !guest.IsThere && guest.MayReturnUntil < _clock.Now() &&
           std::ranges::all_of(guest.ExpectedUntil,
                               [&](const auto& one) { return one.second < _clock.Now(); });
  });
}

}  // namespace nimbrel::servers
