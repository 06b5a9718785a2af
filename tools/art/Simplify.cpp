/*
 * Makes a mesh coarser by moving corners onto neighbours while the mean squared distance to the
 * old planes, plus a charge for bending, stays below `error` squared. Corners carry the summed
 * planes of their triangles, which give the cost of a move. Moves wait in a queue, cheapest first;
 * one that is carried out makes others stale and offers new ones. Finally the caller's arrays are
 * packed. `normals` must match `places` one to one.
 */
#include "tools/art/Simplify.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/mat4x4.hpp>
#include <map>
#include <queue>
#include <set>

namespace nimbrel::art {
namespace {

using platform::Vector3;
// The sum of the squared distances to planes, as a function of the place.
using Planes = glm::dmat4;

// `normal` must have length 1, or distances are scaled. For the plane y = 0 and weight 1, a place
// at height 0.1 gives an error of 0.01.
Planes PlaneThrough(Vector3 at, Vector3 normal, double weight) {
  const glm::dvec4 plane(normal, -glm::dot(normal, at));
  return glm::outerProduct(plane, plane) * weight;
}

double ErrorAt(const Planes& planes, Vector3 at) {
  const glm::dvec4 place(at, 1);
  return glm::dot(place, planes * place);
}

}  // namespace

void Simplify(Triangles& triangles, std::vector<Vector3>& places, std::vector<Vector3>& normals,
              float error) {
  const std::size_t count = places.size();
  std::vector<Planes> planes(count, Planes(0));
  std::vector<double> weights(count, 0);               // how many planes
  std::vector<std::set<std::uint32_t>> around(count);  // triangles
  std::map<std::pair<std::uint32_t, std::uint32_t>, int> uses;
  const auto normalOf = [&](const std::array<std::uint32_t, 3>& corners) {
    return glm::cross(places[corners[1]] - places[corners[0]], places[corners[2]] - places[corners[0]]);
  };
  for (std::size_t i = 0; i < triangles.size(); ++i) {
    const Vector3 normal = normalOf(triangles[i]);
    const float area = glm::length(normal);
    for (int k = 0; k < 3; ++k) {
      const std::uint32_t corner = triangles[i][k], next = triangles[i][(k + 1) % 3];
      around[corner].insert(static_cast<std::uint32_t>(i));
      // The smaller number goes first, so both directions count as one edge. A count of 1 marks an
      // open border.
      ++uses[{std::min(corner, next), std::max(corner, next)}];
      // Without an area there is no direction to divide out. The triangle still counts for its
      // edges and corners.
      if (area <= 1e-10f) continue;
      planes[corner] += PlaneThrough(places[corner], normal / area, 1);
      ++weights[corner];
    }
  }
  std::vector<bool> isOpen(count, false);
  for (const auto& [edge, sides] : uses) {
    if (sides != 1) continue;
    const Vector3 along = places[edge.second] - places[edge.first];
    for (const std::uint32_t end : {edge.first, edge.second}) {
      isOpen[end] = true;
      // A wall on the edge keeps it where it is.
      const Vector3 wall = glm::cross(along, normals[end]);
      // The wall isn't counted in `weights`, so its 30 isn't averaged away. Sliding along a
      // straight border stays free, leaving it is dear.
      if (glm::length(wall) > 1e-7f) planes[end] += PlaneThrough(places[end], glm::normalize(wall), 30);
    }
  }

  // The cheapest first: `from` moves onto `to`.
  struct Move {
    double Cost;
    std::uint32_t From, To;
    // Ages only grow, so a sum that differs from the present one shows that an end has changed
    // since the offer.
    int Age;
    bool operator<(const Move& other) const {
      // Turned round, because the queue gives its greatest first. Ties go by corner number, which
      // keeps the order definite.
      return std::tie(other.Cost, other.From, other.To) < std::tie(Cost, From, To);
    }
  };
  std::priority_queue<Move> moves;
  std::vector<int> age(count, 0);
  const double limit = double(error) * error;
  const auto offer = [&](std::uint32_t from, std::uint32_t to) {
    // A corner on the border may move only along the border, or the outline would shrink inward.
    if (isOpen[from] && uses[{std::min(from, to), std::max(from, to)}] != 1) return;
    // Where the surface bends, its light would change too.
    const double bend = 1 - glm::dot(normals[from], normals[to]);
    // With unit normals at a right angle, the bend alone takes 0.6 of the limit; opposite ones
    // take 1.2 and are refused.
    const double cost =
        ErrorAt(planes[from] + planes[to], places[to]) / std::max(weights[from] + weights[to], 1.0) +
        bend * limit * 0.6;
    if (cost < limit) moves.push({cost, from, to, age[from] + age[to]});
  };
  for (const auto& [edge, sides] : uses) {
    offer(edge.first, edge.second);
    offer(edge.second, edge.first);
  }
  std::vector<bool> isGone(triangles.size(), false), isMerged(count, false);
  while (!moves.empty()) {
    const Move move = moves.top();
    moves.pop();
    const std::uint32_t from = move.From, to = move.To;
    if (isMerged[from] || isMerged[to] || move.Age != age[from] + age[to]) continue;
    // Neighbours of both but those of the shared triangles would fold the surface.
    std::set<std::uint32_t> near, both;
    int shared = 0;
    for (const std::uint32_t triangle : around[from])
      near.insert(triangles[triangle].begin(), triangles[triangle].end());
    for (const std::uint32_t triangle : around[to]) {
      for (const std::uint32_t corner : triangles[triangle]) {
        if (near.count(corner) && corner != from && corner != to) both.insert(corner);
      }
      shared += static_cast<int>(around[from].count(triangle));
    }
    // An inner edge has two triangles and two common neighbours, a border edge one of each. A
    // third neighbour would leave triangles lying on each other.
    if (static_cast<int>(both.size()) != shared) continue;
    bool isFine = true;
    for (const std::uint32_t triangle : around[from]) {
      if (around[to].count(triangle)) continue;
      auto corners = triangles[triangle];
      const Vector3 before = normalOf(corners);
      std::replace(corners.begin(), corners.end(), from, to);
      const Vector3 after = normalOf(corners);
      const float longest = std::max({glm::distance(places[corners[0]], places[corners[1]]),
                                      glm::distance(places[corners[1]], places[corners[2]]),
                                      glm::distance(places[corners[2]], places[corners[0]])});
      // The triangle may tilt by about 53 degrees at most, and its height must exceed 0.12 of its
      // longest side. One without area fails too.
      isFine = isFine && glm::dot(before, after) > 0.6f * glm::length(before) * glm::length(after) &&
               glm::length(after) > 0.12f * longest * longest;
    }
    if (!isFine) continue;
    isMerged[from] = true;
    // The old planes are kept, so error adds up over many moves instead of starting afresh.
    planes[to] += planes[from];
    weights[to] += weights[from];
    for (const std::uint32_t triangle : around[from]) {
      auto& corners = triangles[triangle];
      if (around[to].count(triangle)) {
        isGone[triangle] = true;
        for (const std::uint32_t corner : corners) {
          if (corner != from) around[corner].erase(triangle);
        }
      } else {
        for (const std::uint32_t corner : corners) {
          if (corner == from) continue;
          const int sides = uses[{std::min(from, corner), std::max(from, corner)}];
          // An edge new to `to` starts at 0 and takes over the count, so a border edge stays at 1
          // for `offer`.
          auto& now = uses[{std::min(to, corner), std::max(to, corner)}];
          now = std::max(now, sides);
        }
        std::replace(corners.begin(), corners.end(), from, to);
        around[to].insert(triangle);
      }
    }
    around[from].clear();
    ++age[to];
    std::set<std::uint32_t> neighbours;
    for (const std::uint32_t triangle : around[to])
      neighbours.insert(triangles[triangle].begin(), triangles[triangle].end());
    neighbours.erase(to);
    for (const std::uint32_t corner : neighbours) {
      offer(corner, to);
      offer(to, corner);
    }
  }

  std::vector<std::uint32_t> numberOf(count, 0);
  std::vector<Vector3> keptPlaces, keptNormals;
  for (std::size_t i = 0; i < count; ++i) {
    // Corners without triangles go too. Dropped ones keep number 0, which no kept triangle looks
    // up.
    if (isMerged[i] || around[i].empty()) continue;
    numberOf[i] = static_cast<std::uint32_t>(keptPlaces.size());
    keptPlaces.push_back(places[i]);
    keptNormals.push_back(normals[i]);
  }
  Triangles kept;
  for (std::size_t i = 0; i < triangles.size(); ++i) {
    if (!isGone[i])
      kept.push_back({numberOf[triangles[i][0]], numberOf[triangles[i][1]], numberOf[triangles[i][2]]});
  }
  triangles = std::move(kept);
  places = std::move(keptPlaces);
  normals = std::move(keptNormals);
}

}  // namespace nimbrel::art
