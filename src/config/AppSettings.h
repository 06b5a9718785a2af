#pragma once
#include <memory>
#include <string>

#include "describe/Fields.h"

namespace nimbrel::vexmoor::config {

// Addresses and names that belong to whoever runs the game, from data/settings.json.
struct AppSettings {
  std::string EntrypointAddress;  // host of the social server
  std::string OverrideAddress;    // a developer's own one, used instead unless empty

  std::string ConfigurationAddress;  // below it lie the configuration files, by version
  std::string StorePageAndroid;
  std::string StorePageIPhone;
  std::string PrivacyPage;
  std::string TermsPage;
  std::string HelpPage;
  std::string CommunityLink;  // invitation to the players' chat

  // The news site without its scheme: links that begin with it stay in the app. Of the others, those that
  // begin with the mobile prefix get the desktop one.
  std::string NewsHost;
  std::string MobileSitePrefix;
  std::string DesktopSitePrefix;

  // Gifts from the game itself come from this account.
  std::string SystemUsername;
  std::string SystemPlayerId;

  std::string AdListenerObject;  // made by the ad service; goes when the app starts anew
  std::string AdUnitAndroid;
  std::string AdUnitIPhone;
  std::string AdUnitOther;
  std::string AdUnitInterstitial;

  static std::shared_ptr<const AppSettings> Instance();

  static constexpr auto Fields() {
    using S = AppSettings;
    using describe::Field;
    // clang-format off
    return describe::List(
        Field("EntrypointAddress",    &S::EntrypointAddress),
        Field("OverrideAddress",      &S::OverrideAddress),
        Field("ConfigurationAddress", &S::ConfigurationAddress),
        Field("StorePageAndroid",     &S::StorePageAndroid),
        Field("StorePageIPhone",      &S::StorePageIPhone),
        Field("PrivacyPage",          &S::PrivacyPage),
        Field("TermsPage",            &S::TermsPage),
        Field("HelpPage",             &S::HelpPage),
        Field("CommunityLink",        &S::CommunityLink),
        Field("NewsHost",             &S::NewsHost),
        Field("MobileSitePrefix",     &S::MobileSitePrefix),
        Field("DesktopSitePrefix",    &S::DesktopSitePrefix),
        Field("SystemUsername",       &S::SystemUsername),
        Field("SystemPlayerId",       &S::SystemPlayerId),
        Field("AdListenerObject",     &S::AdListenerObject),
        Field("AdUnitAndroid",        &S::AdUnitAndroid),
        Field("AdUnitIPhone",         &S::AdUnitIPhone),
        Field("AdUnitOther",          &S::AdUnitOther),
        Field("AdUnitInterstitial",   &S::AdUnitInterstitial));
    // clang-format on
  }
};

}  // namespace nimbrel::vexmoor::config
