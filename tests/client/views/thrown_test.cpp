#include <gtest/gtest.h>

#include "client/views/tactical_prop_view.h"
#include "sim/model/tactical_prop.h"
#include "sim/tables/tactical_prop_config.h"

namespace client {

// A thrown prop flies from the hand to its landing point. A parabola is highest half-way.
TEST(Thrown, FliesInAnArcOrStraight) {
    sim::TacticalProp prop;
    prop.CreateTime = 100;
    prop.LandingTime2 = 130;
    prop.LandingTime = 140;
    prop.MaxHeight = 3;
    sim::TacticalPropData data;
    const glm::vec3 hand{-6, 1, 3};
    auto at = [&](float tick) { return TacticalPropView::FlightPoint(prop, data, hand, tick); };
    auto isAt = [&](float tick, glm::vec3 point) { EXPECT_LT(glm::distance(at(tick), point), 0.01f) << tick; };

    data.CurveType = sim::CurveType::Parabola;
    isAt(101, hand);
    isAt(116, {-3, 3, 1.5f});
    EXPECT_GT(at(108).y, 2);
    EXPECT_LT(at(129).y, 1);
    isAt(130, glm::vec3(0));
    isAt(150, glm::vec3(0));
    data.CurveType = sim::CurveType::Line;
    isAt(116, {-3, 0.5f, 1.5f});
}

} // namespace client
