#pragma once
#include <optional>
#include <string>

#include "services/Service.h"

namespace nimbrel::vexmoor::services {

// The phone's sheet for sending a text or a picture to somebody.
class ShareSocialMedia : public Service<ShareSocialMedia> {
 public:
  // The file is a path in the app's data folder.
  virtual void ShareImage(const std::string& /*imageFileName*/, const std::string& /*subject*/,
                          const std::string& /*title*/, const std::string& /*message*/) {}
  // Leaves out what is none.
  virtual void ShareText(const std::optional<std::string>& /*subject*/,
                         const std::optional<std::string>& /*title*/,
                         const std::optional<std::string>& /*text*/) {}
};

}  // namespace nimbrel::vexmoor::services
