/*
 * Declares messages as plain structs, each with a Fields list that pairs a short JSON key with a
 * member; the conversion from and to JSON works from that list. A request's constructor hands its
 * type to core::Request. Registering or signing in yields a player id and an auth token,
 * AuthenticationRequest presents them on a connection, and its reply brings the account. Requests
 * of a Secure type that act on an existing account carry the id and token themselves, while the
 * Normal ones that follow authentication add no credentials. Keys have a meaning only within their
 * own message.
 */
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/json/JsonMessages.h"
#include "engine/vexmoorcore/Common.h"
#include "records/DailyChallenges.h"
#include "records/DailyRewards.h"
#include "records/Friends.h"
#include "records/Gacha.h"
#include "records/Outfit.h"
#include "records/Product.h"
#include "records/Quests.h"
#include "records/Rewards.h"
#include "records/servers/RequestTypes.h"

// Who somebody is: registration, sign-in, and what an account shows of itself. This folder has the messages
// of the social server, for the game and for the server: requests as they are sent, replies as they arrive.
// The game derives a class of each reply that does something:
//
//   struct AuthenticationResponse : records::AuthenticationResponse { void Execute() override; };
//
// A reply without members of its own is a core::Response.
namespace nimbrel::vexmoor::records {

// How to reach the player's phone with notices.
struct PushToken {
  // Read together with Platform: the token alone doesn't say which notice service it belongs to.
  std::string Token;
  int Platform = 0;  // 0: iOS, 1: Android

  static constexpr auto Fields() {
    return describe::List(describe::Field("t", &PushToken::Token),
                          describe::Field("p", &PushToken::Platform));
  }
};

// The first message on every connection.
struct AuthenticationRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;  // secret
  std::string Version;
  // Optional, since a player may have no token to give, for example without permission for
  // notices. The type is qualified because the member has the same name, which would otherwise
  // change its meaning inside the struct.
  std::optional<records::PushToken> PushToken;
  // The build of the app as a number, apart from Version, which is text, and from EngineVersion,
  // which describes the simulation code.
  int BuildNumber = 0;
  std::string DeviceId;
  std::string Platform;
  // Filled in from the constant that this program was compiled with, so a sender needn't set it.
  int EngineVersion = vexmoorcore::EngineVersion;

  // The type is given here once, so that callers fill in nothing but the fields.
  AuthenticationRequest() : Request(VexRequestTypes::Normal::Autentication) {}

  static constexpr auto Fields() {
    using S = AuthenticationRequest;
    using describe::Field;
    // Extend puts these after the fields of core::Request. Both ends must agree on the keys:
    // renaming a member changes nothing in the JSON, but changing a key breaks the exchange. The
    // same letter can differ elsewhere: "p" is the player here and the platform in
    // RegisterRequest.
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken),
                                           Field("v", &S::Version), Field("u", &S::PushToken),
                                           Field("b", &S::BuildNumber), Field("d", &S::DeviceId),
                                           Field("e", &S::Platform), Field("g", &S::EngineVersion));
  }
};

// The whole account.
struct AuthenticationResponse : core::Response {
  int ServerMinVersion = 0;  // the oldest build of the app that may play
  int ServerVersion = 0;
  std::string configVersion;
  // Qualified because the member is named like its type; the same goes for GachaDailyOffers below.
  records::DailyChallenges DailyChallenges;
  // Time left, not a point in time, so it goes stale: 3600 looked at ten minutes after it was set
  // really means 3000. Whoever keeps it has to remember when the reply came.
  std::int64_t SecondsToNextDailyChallengeUnlock = 0;
  std::string Username;
  int UsernameCode = 0;
  // Absent and empty are different states here and for the Apple id, so test whether there is a
  // value before using it.
  std::optional<std::string> GooglePlayerId;
  std::optional<std::string> ApplePlayerId;
  int Level = 0;
  int Experience = 0;
  int SoftCurrency = 0;  // coins
  int HardCurrency = 0;  // gems
  int Spins = 0;
  describe::OrderedMap<int, int> progressionPerAnimal;  // crowns
  std::vector<int> AlreadyClaimedProgressionPathLeagues;
  int Rating = 0;
  int CurrentLeague = 0;
  int Prestige = 0;
  int gamesPlayed = 0;
  int soloGamesPlayed = 0;
  int teamGamesPlayed = 0;
  // Not optional like the other two ids, so without a linked account there is only the initial 0
  // to go by.
  std::int64_t FacebookId = 0;
  describe::OrderedMap<int, int> Consumables;
  // Belongs to Outfits. It is 0 even while that list is empty, so check the size before using it
  // as an index.
  int SelectedOutfitIndex = 0;
  std::vector<Outfit> Outfits;  // of seven ids each
  std::vector<Friend> Friends;
  std::vector<Friend> FriendRequests;
  // No value isn't the same as 0: 0 says that none are left, while an absent one says nothing
  // about the number.
  std::optional<int> VideosRemaining;
  // An absent list and an empty one can be told apart; the same is true of giftsReceived.
  std::optional<std::vector<Quest::Progression>> QuestProgressions;
  // One progression of the same kind as those above, but kept apart, so code that walks
  // QuestProgressions doesn't meet it.
  std::optional<Quest::Progression> DailyGachaQuest;
  std::int64_t SecondsToNewDailyQuest = 0;
  int UnreadNewsItems = 0;
  bool HideNewsFeed = false;
  std::string NewsFeedUrl;
  std::vector<int> ItemsOwned;
  GachaMap GachaStatus;
  records::GachaDailyOffers GachaDailyOffers;
  DailyRewards RemainingDailyRewards;
  int XpBonusTimeRemaining = 0;
  int ActiveIcon = 0;
  std::vector<int> IconsManuallyUnlocked;
  bool FreeNameChange = false;
  // Has three states. A bare test of the optional asks only whether it is present, and so is true
  // for a present false; look at the value as well.
  std::optional<bool> PromptRateApp;
  std::optional<ConsecutiveLogin> ActiveConsecutiveLogin;
  std::optional<int> ConsecutiveLoginCount;
  // Minutes, unlike the waiting times above, which are in seconds: 90 here is 5400 there.
  int MinutesBeforeNewConsecutiveLogin = 0;
  int TopConsecutiveLoginCount = 0;
  std::optional<std::vector<GiftModel>> giftsReceived;
  int Country = 0;
  std::vector<SaleModel> ActiveSales;
  // At most one, of the same type as the entries of ActiveSales but under a key of its own, so a
  // lookup in that list won't find it.
  std::optional<SaleModel> SpecialOffer;
  std::optional<std::string> LanguageCode;

  static constexpr auto Fields() {
    using S = AuthenticationResponse;
    using describe::Field;
    // The order of the entries doesn't matter to a JSON object, but each key must occur once. Many
    // short ones are taken, such as "i", "ib", "ic", "id" and "ie", so search the list before
    // adding another. Most numbers here are plain ints, so exchanging two members compiles without
    // a word: coins under "h" and gems under "d" would show up only at run time.
    return describe::Extend<core::Response>(
        Field("hf", &S::ServerMinVersion), Field("he", &S::ServerVersion), Field("ih", &S::configVersion),
        Field("fd", &S::DailyChallenges), Field("fe", &S::SecondsToNextDailyChallengeUnlock),
        Field("u", &S::Username), Field("t", &S::UsernameCode), Field("gc", &S::GooglePlayerId),
        Field("gb", &S::ApplePlayerId), Field("fk", &S::Level), Field("fl", &S::Experience),
        Field("d", &S::SoftCurrency), Field("h", &S::HardCurrency), Field("fb", &S::Spins),
        Field("oj", &S::progressionPerAnimal), Field("ob", &S::AlreadyClaimedProgressionPathLeagues),
        Field("hh", &S::Rating), Field("fm", &S::CurrentLeague), Field("hk", &S::Prestige),
        Field("fc", &S::gamesPlayed), Field("oc", &S::soloGamesPlayed), Field("od", &S::teamGamesPlayed),
        Field("z", &S::FacebookId), Field("ix", &S::Consumables), Field("hi", &S::SelectedOutfitIndex),
        Field("hj", &S::Outfits), Field("f", &S::Friends), Field("q", &S::FriendRequests),
        Field("ar", &S::VideosRemaining), Field("g", &S::QuestProgressions), Field("oh", &S::DailyGachaQuest),
        Field("oi", &S::SecondsToNewDailyQuest), Field("ik", &S::UnreadNewsItems),
        Field("il", &S::HideNewsFeed), Field("im", &S::NewsFeedUrl), Field("i", &S::ItemsOwned),
        Field("of", &S::GachaStatus), Field("og", &S::GachaDailyOffers),
        Field("fh", &S::RemainingDailyRewards), Field("hq", &S::XpBonusTimeRemaining),
        Field("id", &S::ActiveIcon), Field("ic", &S::IconsManuallyUnlocked), Field("ie", &S::FreeNameChange),
        Field("as", &S::PromptRateApp), Field("fi", &S::ActiveConsecutiveLogin),
        Field("fj", &S::ConsecutiveLoginCount), Field("hw", &S::MinutesBeforeNewConsecutiveLogin),
        Field("hx", &S::TopConsecutiveLoginCount), Field("ij", &S::giftsReceived), Field("ib", &S::Country),
        Field("o", &S::ActiveSales), Field("p", &S::SpecialOffer), Field("iz", &S::LanguageCode));
  }
};

// --- over HTTPS

struct RegisterRequest : core::Request {
  // A wish, not yet the name of the account: the reply gives the name that holds, together with
  // its code.
  std::string Username;
  std::string DeviceId;
  std::string Language;
  std::string Architecture;
  std::string Model;
  std::string Platform;
  std::string Version;
  // The two platform identities are optional, so an account can be registered with neither.
  std::optional<std::string> GooglePlayServerAuthToken;
  std::optional<std::string> ApplePlayerId;
  int EngineVersion = vexmoorcore::EngineVersion;

  // A Secure type, unlike that of AuthenticationRequest: there is no account yet with which a
  // connection could be authenticated.
  RegisterRequest() : Request(VexRequestTypes::Secure::Register) {}

  static constexpr auto Fields() {
    using S = RegisterRequest;
    using describe::Field;
    // Here "a" is the processor architecture, not an auth token, and the engine version goes under
    // "ra", not "g" as in AuthenticationRequest. Don't carry keys over from one message to
    // another.
    return describe::Extend<core::Request>(Field("u", &S::Username), Field("d", &S::DeviceId),
                                           Field("l", &S::Language), Field("a", &S::Architecture),
                                           Field("i", &S::Model), Field("p", &S::Platform),
                                           Field("v", &S::Version), Field("s", &S::GooglePlayServerAuthToken),
                                           Field("r", &S::ApplePlayerId), Field("ra", &S::EngineVersion));
  }
};

// Gives the new account its credentials. The player id and the token are what
// AuthenticationRequest and the account requests below need, so the game has to keep both; either
// one alone isn't enough to fill them in.
struct RegisterResponse : core::Response {
  std::string playerId;
  std::string username;
  std::string authToken;  // secret
  int usernameCode = 0;

  static constexpr auto Fields() {
    using S = RegisterResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("p", &S::playerId), Field("u", &S::username),
                                            Field("a", &S::authToken), Field("t", &S::usernameCode));
  }
};

// Signs in with the proof of identity that Game Center hands to the app. The signature covers the
// player id, the timestamp and the salt, so these must be passed on exactly as they came from the
// same call; mixing values from two calls makes the check fail.
struct LoginWithGameCenterRequest : core::Request {
  std::string GameCenterId;
  // JSON strings hold text, so the raw bytes of the signature and of the salt have to be encoded
  // before they are put here.
  std::string Signature;
  // Game Center counts in milliseconds, which needs 64 bits: one day is already 86,400,000, and 32
  // signed bits end after about 25 days.
  std::int64_t Timestamp = 0;
  std::string PublicKeyUrl;
  std::string Salt;
  std::string DeviceId;
  std::string Platform;

  LoginWithGameCenterRequest() : Request(VexRequestTypes::Secure::LoginGameCenter) {}

  static constexpr auto Fields() {
    using S = LoginWithGameCenterRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::GameCenterId), Field("s", &S::Signature),
                                           Field("t", &S::Timestamp), Field("k", &S::PublicKeyUrl),
                                           Field("l", &S::Salt), Field("d", &S::DeviceId),
                                           Field("e", &S::Platform));
  }
};

// Carries no player id, unlike the Game Center sign-in: the account has to be found through the
// code.
struct LoginWithGoogleGamesRequest : core::Request {
  // A code from Google is meant to be exchanged once, so a new attempt needs a new one.
  std::string AuthCode;
  std::string DeviceId;
  std::string Platform;

  LoginWithGoogleGamesRequest() : Request(VexRequestTypes::Secure::LoginGooglePlayGames) {}

  static constexpr auto Fields() {
    using S = LoginWithGoogleGamesRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("t", &S::AuthCode), Field("d", &S::DeviceId),
                                           Field("e", &S::Platform));
  }
};

// To both.
struct LoginResponse : core::Response {
  // The player learns here which account the sign-in led to. It uses the same keys "p" and "a" as
  // AuthenticationRequest, which takes both values next.
  std::string PlayerId;
  std::string AuthToken;  // secret

  static constexpr auto Fields() {
    using S = LoginResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("p", &S::PlayerId), Field("a", &S::AuthToken));
  }
};

// Links a platform identity to an account that exists already, which is why it carries the
// credentials as well as the ids.
struct RegisterGameServiceRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;
  // Either id can be left out, so a device sends just the one that its platform has.
  std::optional<std::string> AppleGameCenterId;
  std::optional<std::string> GooglePlayServicesId;

  RegisterGameServiceRequest() : Request(VexRequestTypes::Secure::RegisterGameServices) {}

  static constexpr auto Fields() {
    using S = RegisterGameServiceRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken),
                                           Field("r", &S::AppleGameCenterId),
                                           Field("s", &S::GooglePlayServicesId));
  }
};

// Tells whether the link was made. When the identity belongs to another account, the remaining
// fields describe that account, not the one that asked.
struct RegisterGameServiceResponse : core::Response {
  // False until the reply says otherwise, so a default object never passes for a success.
  bool Success = false;
  std::string ErrorString;  // name of the account that is linked already
  std::string ExistingAccountId;
  std::string ExistingAccountToken;  // only whether there is one

  static constexpr auto Fields() {
    using S = RegisterGameServiceResponse;
    using describe::Field;
    // "s" is the outcome here, though it is the Google id in the request.
    return describe::Extend<core::Response>(Field("s", &S::Success), Field("p", &S::ErrorString),
                                            Field("h", &S::ExistingAccountId),
                                            Field("i", &S::ExistingAccountToken));
  }
};

struct RemoveGameCenterRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;

  // The defaults allow an empty object that is then filled from JSON. Being explicit keeps a lone
  // string from turning into a request by itself. The strings are taken by value and moved, so a
  // temporary isn't copied.
  explicit RemoveGameCenterRequest(std::string playerId = {}, std::string authToken = {})
      : Request(VexRequestTypes::Secure::RemoveGameCenter),
        PlayerId(std::move(playerId)),
        AuthToken(std::move(authToken)) {}

  static constexpr auto Fields() {
    using S = RemoveGameCenterRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken));
  }
};

// The same fields and keys as RemoveGameCenterRequest; only the type tells the two apart, so the
// JSON fields alone don't show which link goes.
struct RemovePlayServicesRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;

  explicit RemovePlayServicesRequest(std::string playerId = {}, std::string authToken = {})
      : Request(VexRequestTypes::Secure::RemovePlayServices),
        PlayerId(std::move(playerId)),
        AuthToken(std::move(authToken)) {}

  static constexpr auto Fields() {
    using S = RemovePlayServicesRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken));
  }
};

// Begins the link between devices: its reply brings a token to show, and CompleteLinkDeviceRequest
// takes that token back.
struct StartLinkDeviceRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;
  // A number here, whereas the sign-in requests above give the platform as text.
  int Platform = 0;

  explicit StartLinkDeviceRequest(std::string playerId = {}, std::string authToken = {}, int platform = {})
      : Request(VexRequestTypes::Secure::StartDeviceLink),
        PlayerId(std::move(playerId)),
        AuthToken(std::move(authToken)),
        Platform(platform) {}

  static constexpr auto Fields() {
    using S = StartLinkDeviceRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken),
                                           Field("f", &S::Platform));
  }
};

struct StartLinkDeviceResponse : core::Response {
  // To be shown to the player as it is and entered again as Token of CompleteLinkDeviceRequest.
  std::string TokenToDisplay;  // secret
  // Counts from the reply, so a countdown has to start on arrival: of 300 seconds, 240 are left a
  // minute later.
  int SecondsRemaining = 0;

  static constexpr auto Fields() {
    using S = StartLinkDeviceResponse;
    using describe::Field;
    // "a" is the token to show, not the auth token that has this key in the request.
    return describe::Extend<core::Response>(Field("a", &S::TokenToDisplay), Field("b", &S::SecondsRemaining));
  }
};

// Ends what StartLinkDeviceRequest began.
struct CompleteLinkDeviceRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;
  std::string Token;
  std::optional<std::string> GoogleRefreshToken;
  int Platform = 0;
  std::optional<std::string> AppleGameCenterPlayerId;

  // Takes only the credentials. Token and Platform have to be set afterwards, or the request goes
  // out with an empty token and platform 0.
  explicit CompleteLinkDeviceRequest(std::string playerId = {}, std::string authToken = {})
      : Request(VexRequestTypes::Secure::CompleteDeviceLink),
        PlayerId(std::move(playerId)),
        AuthToken(std::move(authToken)) {}

  static constexpr auto Fields() {
    using S = CompleteLinkDeviceRequest;
    using describe::Field;
    // The link token is under "t", though StartLinkDeviceResponse delivered it under "a".
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken),
                                           Field("t", &S::Token), Field("s", &S::GoogleRefreshToken),
                                           Field("f", &S::Platform), Field("r", &S::AppleGameCenterPlayerId));
  }
};

// Goes with its own credentials as a Secure type, so it doesn't depend on a connection that has
// been authenticated.
struct CancelScheduledDeletionRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;

  explicit CancelScheduledDeletionRequest(std::string playerId = {}, std::string authToken = {})
      : Request(VexRequestTypes::Secure::CancelScheduledDeletion),
        PlayerId(std::move(playerId)),
        AuthToken(std::move(authToken)) {}

  static constexpr auto Fields() {
    using S = CancelScheduledDeletionRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken));
  }
};

struct GetSupportCodeRequest : core::Request {
  std::string PlayerId;
  std::string AuthToken;

  explicit GetSupportCodeRequest(std::string playerId = {}, std::string authToken = {})
      : Request(VexRequestTypes::Secure::GetSupportCode),
        PlayerId(std::move(playerId)),
        AuthToken(std::move(authToken)) {}

  static constexpr auto Fields() {
    using S = GetSupportCodeRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("p", &S::PlayerId), Field("a", &S::AuthToken));
  }
};

// Answers GetSupportCodeRequest with a single text, to be handled with the same care as a token.
struct GetSupportCodeResponse : core::Response {
  std::string supportCode;  // secret

  static constexpr auto Fields() {
    using S = GetSupportCodeResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::supportCode));
  }
};

// --- profile and settings

// Said by the server: the account will be deleted, or is banned.
struct ScheduledDeletionResponse : core::Response {
  // The same field serves for a deletion and for a ban, and this struct adds nothing that tells
  // them apart. It is a time left, so it has to be counted down from the arrival of the message.
  std::int64_t secondsRemaining = 0;

  static constexpr auto Fields() {
    using S = ScheduledDeletionResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::secondsRemaining));
  }
};

struct ChangeUsernameRequest : core::Request {
  std::string NewUsername;

  // Explicit, so that a plain string passed by mistake doesn't become a request.
  explicit ChangeUsernameRequest(std::string newUsername = {})
      : Request(VexRequestTypes::Normal::ChangeUsername), NewUsername(std::move(newUsername)) {}

  static constexpr auto Fields() {
    using S = ChangeUsernameRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::NewUsername));
  }
};

// Name and code come back together and replace the pair from AuthenticationResponse. Taking over
// only the name could leave it beside an outdated code.
struct ChangeUsernameResponse : core::Response {
  std::string Username;
  int UsernameCode = 0;

  static constexpr auto Fields() {
    using S = ChangeUsernameResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::Username), Field("b", &S::UsernameCode));
  }
};

struct SetLanguageRequest : core::Request {
  std::string LanguageCode;

  explicit SetLanguageRequest(std::string languageCode = {})
      : Request(VexRequestTypes::Normal::SetLanguage), LanguageCode(std::move(languageCode)) {}

  static constexpr auto Fields() {
    using S = SetLanguageRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::LanguageCode));
  }
};

// Carries all four switches at once, not a change to one of them. Fill in the current state first:
// an object in which only GameInvites was set to 1 says 1, 0, 0, 0, and so turns the others off.
struct UpdateSettingsRequest : core::Request {
  int GameInvites = 0;  // 0 or 1 each
  int FriendRequests = 0;
  int GeneralUpdates = 0;
  int ClanUpdates = 0;

  UpdateSettingsRequest() : Request(VexRequestTypes::Normal::UpdatePushSettings) {}

  static constexpr auto Fields() {
    using S = UpdateSettingsRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("sa", &S::GameInvites), Field("sb", &S::FriendRequests),
                                           Field("sc", &S::GeneralUpdates), Field("sd", &S::ClanUpdates));
  }
};

struct SetPlayerIconRequest : core::Request {
  int PlayerIcon = 0;

  // Needs no player id, since the connection it is sent on was authenticated before.
  explicit SetPlayerIconRequest(int playerIcon = {})
      : Request(VexRequestTypes::Normal::SetPlayerIcon), PlayerIcon(playerIcon) {}

  static constexpr auto Fields() {
    using S = SetPlayerIconRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::PlayerIcon));
  }
};

struct ChangeOutfitRequest : core::Request {
  // Says which of the account's Outfits is meant; it doesn't change SelectedOutfitIndex by itself.
  int IndexToChange = 0;
  OutfitStruct OutfitToSet;

  explicit ChangeOutfitRequest(int indexToChange = {}, OutfitStruct outfitToSet = {})
      : Request(VexRequestTypes::Normal::ChangeOutfit),
        IndexToChange(indexToChange),
        OutfitToSet(std::move(outfitToSet)) {}

  static constexpr auto Fields() {
    using S = ChangeOutfitRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("i", &S::IndexToChange), Field("o", &S::OutfitToSet));
  }
};

// Brings back both the index and the outfit, so the game can update the right entry without
// remembering what it asked for. The outfit is an Outfit, as in the account, and not the
// OutfitStruct of the request.
struct ChangeOutfitResponse : core::Response {
  int IndexChanged = 0;
  Outfit NewOutfit;

  static constexpr auto Fields() {
    using S = ChangeOutfitResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("a", &S::IndexChanged), Field("b", &S::NewOutfit));
  }
};

struct NewOnboardingStateRequest : core::Request {
  int NewState = 0;
  // Independent of NewState: a higher state doesn't set it. NewOnboardingStateRequest(3, true)
  // gives "a" 3 and "b" true, while leaving out the second argument gives false.
  bool CompletedOnboarding = false;

  explicit NewOnboardingStateRequest(int newState = {}, bool completedOnboarding = {})
      : Request(VexRequestTypes::Normal::NewOnboardingState),
        NewState(newState),
        CompletedOnboarding(completedOnboarding) {}

  static constexpr auto Fields() {
    using S = NewOnboardingStateRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::NewState), Field("b", &S::CompletedOnboarding));
  }
};

// The values follow from the order, None 0 to Manually 3. Add new ones at the end, because one put
// in between would shift those after it.
enum class RateAppState : int { None, Rated, Never, Manually };

struct RateTheGameRequest : core::Request {
  RateAppState State = RateAppState::None;

  // The empty default is the value 0, which is None, the same as the initial value of State.
  explicit RateTheGameRequest(RateAppState state = {})
      : Request(VexRequestTypes::Normal::SetRatedAppState), State(state) {}

  static constexpr auto Fields() {
    using S = RateTheGameRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("a", &S::State));
  }
};

// Numbered by hand from 100; without these numbers the first would be 0.
enum class ReportReasons : int { Cheating = 100, OffensiveLanguage = 101, Scamming = 102 };

struct ReportPlayerRequest : core::Request {
  std::string TargetPlayerId;
  int GameId = 0;
  ReportReasons Reason = ReportReasons::Cheating;
  int GameMode = 0;

  // GameId and GameMode are both ints with the reason between them, and the compiler doesn't
  // notice if they are exchanged. With game 7, Cheating and mode 2, "g" is 7, "r" stands for
  // Cheating and "a" is 2.
  explicit ReportPlayerRequest(std::string targetPlayerId = {}, int gameId = {}, ReportReasons reason = {},
                               int gameMode = {})
      : Request(VexRequestTypes::Normal::ReportPlayer),
        TargetPlayerId(std::move(targetPlayerId)),
        GameId(gameId),
        Reason(reason),
        GameMode(gameMode) {}

  static constexpr auto Fields() {
    using S = ReportPlayerRequest;
    using describe::Field;
    return describe::Extend<core::Request>(Field("t", &S::TargetPlayerId), Field("g", &S::GameId),
                                           Field("r", &S::Reason), Field("a", &S::GameMode));
  }
};

// How many reports the player may still make. Both values can be absent, and 0 remaining reports
// is a real answer, so test for presence before comparing.
struct ReportStatus {
  std::optional<int> RemainingReports;
  std::optional<std::int64_t> TimeToNextUnlock;

  static constexpr auto Fields() {
    return describe::List(describe::Field("r", &ReportStatus::RemainingReports),
                          describe::Field("t", &ReportStatus::TimeToNextUnlock));
  }
};

// A reply, despite its name. The status is an object of its own under "s", so with two reports
// left the count is found at "s" and then "r".
struct RequestRemainingReportsResponse : core::Response {
  ReportStatus CurrentReportStatus;

  static constexpr auto Fields() {
    using S = RequestRemainingReportsResponse;
    using describe::Field;
    return describe::Extend<core::Response>(Field("s", &S::CurrentReportStatus));
  }
};

}  // namespace nimbrel::vexmoor::records
