#pragma once
#include <optional>
#include <vector>

#include "records/Product.h"

namespace nimbrel::vexmoor::model {

// What the server sells at a special price now.
struct StoreState {
  std::vector<records::SaleModel> activeSales;
  std::optional<records::SaleModel> specialOffer;
};

}  // namespace nimbrel::vexmoor::model
