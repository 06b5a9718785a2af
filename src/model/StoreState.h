#pragma once
#include <optional>
#include <vector>

#include "core/time/Clock.h"
#include "records/Product.h"

namespace nimbrel::vexmoor::model {

// What the server sells at a special price now.
struct StoreState {
  std::vector<records::SaleModel> activeSales;
  std::optional<records::SaleModel> specialOffer;
  core::Time SampledAt{};  // sales end so many seconds after this
};

}  // namespace nimbrel::vexmoor::model
