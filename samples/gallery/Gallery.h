#pragma once
#include <memory>

#include "platform/draw/Canvas.h"
#include "platform/draw/CommandBuffer.h"
#include "platform/draw/Particles.h"
#include "platform/motion/Animator.h"
#include "platform/ui/Graphics.h"
#include "utils/Common.h"

namespace nimbrel::vexmoor::utils {
class Sequencer;
}

namespace nimbrel::vexmoor {

// Brings the gallery's scene to life: shows the fox, fills the list, and answers the buttons.
class Gallery : public Component {
 public:
  Handle<RawImage> Stage;
  Handle<Node> List;
  Handle<LineRenderer> Path;
  Handle<utils::Sequencer> Stars;
  Handle<CanvasGroup> Gift;
  Handle<ParticleSystem> Sparks, Confetti;

  void Cheer();
  void OfferGift();
  void SwitchLanguage();

  void OnStart() override;
  void OnLateFrame() override;

  static constexpr auto Fields() {
    using G = Gallery;
    return describe::List(describe::Field("Stage", &G::Stage), describe::Field("List", &G::List),
                          describe::Field("Path", &G::Path), describe::Field("Stars", &G::Stars),
                          describe::Field("Gift", &G::Gift), describe::Field("Sparks", &G::Sparks),
                          describe::Field("Confetti", &G::Confetti));
  }
  static constexpr auto Operations() {
    return std::tuple(Operation("Cheer", &Gallery::Cheer), Operation("OfferGift", &Gallery::OfferGift),
                      Operation("SwitchLanguage", &Gallery::SwitchLanguage));
  }

 private:
  void MakeStage();

  Handle<Animator> _fox;
  CommandBuffer _picture;
};

}  // namespace nimbrel::vexmoor
