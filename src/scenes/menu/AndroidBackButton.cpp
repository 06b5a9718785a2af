#include "scenes/menu/AndroidBackButton.h"

#include <utility>

#include "navigation/ChangeScene.h"
#include "platform/device/Log.h"
#include "platform/draw/Canvas.h"
#include "platform/input/Input.h"
#include "platform/loading/Scenes.h"
#include "platform/loop/Engine.h"
#include "scenes/matchflow/FindingGame.h"
#include "ui/ForceClickOverlay.h"
#include "ui/ModalDialogue.h"
#include "ui/VornButton.h"

namespace nimbrel::vexmoor::scenes {

using navigation::ChangeScene, navigation::SceneIsLoaded;
using ui::BackKeyButton, ui::ModalDialogue;

namespace {

// Of several windows the one in front; of those on canvases of one order the later one.
const BackKeyButton* FindWay() {
  const auto order = [](const BackKeyButton* way) {
    const Canvas* const canvas = Canvas::RootOf(way->Owner());
    return canvas ? std::pair(canvas->SortingLayer, canvas->SortingOrder) : std::pair(SortingLayer(), 0);
  };
  const BackKeyButton* front = nullptr;
  for (const BackKeyButton* const way : Node::FindComponents<BackKeyButton>()) {
    if (!front || order(way) >= order(front)) front = way;
  }
  return front;
}

}  // namespace

bool AndroidBackButton::HaveOverlayToClose() {
  return Scenes::IsLoaded(ChangeScene::SceneName(ChangeScene::OverlayToRemove));
}

void AndroidBackButton::OnFrame() {
  if (!Input::WentDown(Key::Escape)) return;
  const auto answer = [](bool isSo) { return isSo ? "True" : "False"; };
  Log::Info("Back button");
  Log::Info("HaveOverlayToClose {0}", answer(HaveOverlayToClose()));
  Log::Info("In main menu {0}", answer(SceneIsLoaded::MainMenu()));
  Log::Info("PostGame {0}", answer(SceneIsLoaded::PostGame()));
  Log::Info("InGame {0}", answer(SceneIsLoaded::InGame()));
  if (ui::ForceClickOverlay::LockDown()) {
    Log::Info("No back button click while in this tutorial mode");
  } else if (ModalDialogue::DialogueExists()) {
    ModalDialogue::DestroyDialogueInstance();
  } else if (const BackKeyButton* const way = FindWay()) {
    const auto* const button = way->Owner().Get<ui::VornButton>();
    if (button && button->IsInteractable()) button->onPointerUpCallback();
  } else if (HaveOverlayToClose()) {
    ChangeScene::UnloadScene(ChangeScene::OverlayToRemove);
  } else if (SceneIsLoaded::FindingGame()) {
    if (FindingGame* const search = Node::FindComponent<FindingGame>()) search->Cancel();
  } else if (SceneIsLoaded::PostGame()) {
    ChangeScene::LoadMainMenu();
  } else if (SceneIsLoaded::MainMenu()) {
    Engine::Quit();
  }
}

}  // namespace nimbrel::vexmoor::scenes
