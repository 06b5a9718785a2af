#include "scenes/menu/Icons.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "config/PlayerIcons.h"
#include "model/Storage.h"
#include "network/SocialServer.h"
#include "platform/device/Preferences.h"
#include "platform/loading/Scenes.h"
#include "records/servers/AccountMessages.h"
#include "ui/Badges.h"
#include "ui/MenuSound.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;

namespace {

// Which icons the player has seen here, whenever that was: " 1 2 30 ".
constexpr const char* SeenIconsKey = "seenPlayerIcons";

bool HasSeen(int icon) {
  return Preferences::GetString(SeenIconsKey).find(fmt::format(" {} ", icon)) != std::string::npos;
}

void SeeAll() {
  const model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  const auto icons = config::PlayerIcons::GetPlayerIconList(account.GetIconOwner(), false, true);
  Preferences::SetString(SeenIconsKey, fmt::format(" {} ", fmt::join(icons, " ")));
}

}  // namespace

void Icons::OnStart() {
  BaseScene::OnStart();
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.SetSeenPlayerIconCount();
  // Places of another account, or of an older list, say nothing here.
  ui::NotificationIcon::PlayerIconIndex.clear();
  const auto icons = config::PlayerIcons::GetPlayerIconList(account.GetIconOwner(), false, false);
  for (int place = 0; place < std::ssize(icons); ++place) {
    const int icon = icons[static_cast<std::size_t>(place)];
    if (icon < 0) continue;
    Node& cell = IconTemplate->Owner().Copy(GridLayout.Get());
    cell.Find("Icon")->Get<Image>()->Sprite = SpriteMapper->GetPlayerIcon(icon);
    if (!HasSeen(icon)) ui::NotificationIcon::PlayerIconIndexList({place});
    cell.Get<ui::NotificationIcon>()->ApplyPlayerIconIndexNotification(place);
    cell.Get<ui::VornButton>()->onPointerUpCallback.Add(*this, [this, icon] { Select(icon); });
    _cells.emplace_back(icon, &cell);
  }
  SeeAll();
  ShowSelected();
}

void Icons::Select(int icon) {
  ui::PlayMenuSound(*this, "click");
  int& chosen = Storage::Instance().PlayerAccount->Icon;
  if (std::exchange(chosen, icon) == icon) return;
  network::SocialServer::Instance().SendChoice(records::SetPlayerIconRequest(icon));
  ShowSelected();
}

void Icons::ShowSelected() {
  const int chosen = std::max(Storage::Instance().PlayerAccount->Icon, 1);  // nobody is without
  Shown->Sprite = SpriteMapper->GetPlayerIcon(chosen);
  for (const auto& [icon, cell] : _cells) cell->Find("Chosen")->SetActive(icon == chosen);
}

void NewIconsBadge::OnStart() {
  // Those that everybody begins with aren't new.
  if (!Preferences::Has(SeenIconsKey)) SeeAll();
  // They are looked at in a window above this one.
  Scenes::OnUnloaded().Add(*this, [this](const Scene&) { Refresh(); });
  Refresh();
}

void NewIconsBadge::Refresh() {
  Owner().SetActive(Storage::Instance().PlayerAccount->GetUnseenPlayerIconCount() > 0);
}

}  // namespace nimbrel::vexmoor::scenes
