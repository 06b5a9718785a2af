/*
 * Carries the match's questions and news to the parts that answer them. The simulation in Match
 * calls back through the MatchOwner methods: the controls fill in the player's input, server
 * events go to the event presenter, and bodies that come and go to the entity presenter. The
 * connection supplies the round trip, which sets the input buffer once at the start and is then
 * watched for slow frames.
 */
#include "gameplay/MatchLoop.h"

#include "gameplay/GameController.h"
#include "gameplay/hud/MatchControls.h"
#include "gameplay/hud/MatchDisplays.h"
#include "gameplay/visuals/EntityPresenter.h"
#include "gameplay/visuals/EventPresenter.h"
#include "gameplay/visuals/PlayerAim.h"
#include "gameplay/visuals/PlayerVisualizer.h"
#include "model/VexRemoteConfig.h"

namespace nimbrel::vexmoor::gameplay {

using model::VexRemoteConfig;

MatchLoop::MatchLoop(const GameController& match, network::GameServerModule& server)
    : Match(*match.GetGameSession(), *this), _controller(match), _server(&server) {
  // In the body, since GetHalfRTT reads _server, which is declared after Match and so set after
  // it.
  const VexRemoteConfig& values = VexRemoteConfig::Instance();
  Match.Clock.AdjustInputBuffer(values.GetValueInt(VexRemoteConfig::InputBufferFrames),
                                values.GetValueInt(VexRemoteConfig::InputBufferCompensationThreshold),
                                GetHalfRTT());
}

void MatchLoop::MeasureConnection() {
  constexpr int SlowHalfRTT = 200;  // milliseconds
  // Half a round trip of 200 is 400 there and back. The countdown and the 30 frames after it are
  // not counted.
  if (_controller.GetCurrentFrame() > _controller.GetGameConfig().CountDownFrames + 30)
    _slowFrames += GetHalfRTT() >= SlowHalfRTT;
}

bool MatchLoop::MayShiftClock() const {
  // Without a known server time at the start the clock may shift, whatever the remote value says.
  return !_server->Talk().KnewServerTimeAtStart() ||
         VexRemoteConfig::Instance().GetValueBool(VexRemoteConfig::AlowClientClockAdjust);
}

void MatchLoop::ReadControls(vexmoorcore::VornInput& input, bool isShown) {
  const vexmoorcore::VornPlayer& player = *_controller.GetLocalMainPlayer();
  const bool isAlive = player.GetCurrentState().Health >= 1;
  MatchControls* controls = Displays().Controls.Get();
  if (!controls) return;
  controls->ReadControls(input, isAlive, isShown);
  // After the controls, so that the autopilot has the last word and the aim is told the input it
  // leaves.
  if (MatchControls::Autopilot) MatchControls::Autopilot(*_controller.GetGameSession(), input);
  if (PlayerVisualizer* visual = Entities().GetPlayerVisualizer(player))
    visual->Aim().OnInputSubmitted(input, controls->GetMove(), controls->IsMoving());
}

void MatchLoop::HandleServerEvent(const vexmoorcore::VornEvent& event, int) {
  Events().HandleServerEvent(event);
}

void MatchLoop::HandleEvent(const hux::HuxEvent<vexmoorcore::VornEntity>& event) {
  // Whatever is not a removal counts as a creation.
  event.EventType == hux::HuxEventType::DestroyObject ? Entities().OnBodyDeleted(event)
                                                      : Entities().OnBodyCreated(event);
}

}  // namespace nimbrel::vexmoor::gameplay
