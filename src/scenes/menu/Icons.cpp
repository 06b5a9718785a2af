#include "scenes/menu/Icons.h"

#include <algorithm>

#include "config/PlayerIcons.h"
#include "model/Storage.h"
#include "network/SocialServer.h"
#include "records/servers/AccountMessages.h"
#include "ui/Badges.h"
#include "ui/MenuSound.h"

namespace nimbrel::vexmoor::scenes {

using model::Storage;

void Icons::OnStart() {
  BaseScene::OnStart();
  model::PlayerAccount& account = *Storage::Instance().PlayerAccount;
  account.GetUnseenPlayerIconCount();  // finds the new ones
  account.SetSeenPlayerIconCount();
  const std::vector<int> icons = config::PlayerIcons::GetPlayerIconList(account.GetIconOwner(), false, false);
  for (std::size_t i = 0; i < icons.size(); ++i) {
    const int icon = icons[i];
    if (icon == -1) continue;
    Node& cell = IconTemplate->Owner().Copy(GridLayout.Get());
    cell.Find("Icon")->Get<Image>()->Sprite = SpriteMapper->GetPlayerIcon(icon);
    cell.Find("New")->SetActive(
        std::ranges::count(ui::NotificationIcon::PlayerIconIndex, static_cast<int>(i)) > 0);
    cell.Get<ui::VornButton>()->onPointerUpCallback.Add(*this, [this, icon] { Select(icon); });
    _cells.emplace_back(icon, &cell);
  }
  ui::NotificationIcon::PlayerIconIndex.clear();
  ShowSelected();
}

void Icons::Select(int icon) {
  ui::PlayMenuSound(*this, "click");
  int& chosen = Storage::Instance().PlayerAccount->Icon;
  if (std::exchange(chosen, icon) == icon) return;
  network::SocialServer::Instance().SendRequest(records::SetPlayerIconRequest(icon));
  ShowSelected();
}

void Icons::ShowSelected() {
  const int chosen = std::max(Storage::Instance().PlayerAccount->Icon, 1);  // nobody is without
  Shown->Sprite = SpriteMapper->GetPlayerIcon(chosen);
  for (const auto& [icon, cell] : _cells) cell->Find("Chosen")->SetActive(icon == chosen);
}

void NewIconsBadge::OnStart() {
  Owner().SetActive(Storage::Instance().PlayerAccount->GetUnseenPlayerIconCount() > 0);
}

}  // namespace nimbrel::vexmoor::scenes
