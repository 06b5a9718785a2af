#pragma once
#include <optional>
#include <vector>

#include "core/time/Clock.h"
#include "model/Countdowns.h"
#include "records/Product.h"

namespace nimbrel::vexmoor::model {

// What the server sells at a special price now.
struct StoreState {
  std::vector<records::SaleModel> activeSales;
  std::optional<records::SaleModel> specialOffer;
  core::Time SampledAt{};  // sales end so many seconds after this
  Countdown NextDay{};     // brings other ones, also where there are none

  int GetSecondsLeft(const records::SaleModel& sale) const {
    return Countdown(std::chrono::seconds(sale.EndTime), SampledAt).GetSecondsLeft();
  }
};

}  // namespace nimbrel::vexmoor::model
