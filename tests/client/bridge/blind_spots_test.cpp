#include "client/bridge/blind_spots.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace client::BlindSpotJobUtils {

using lockstep::FixedQuaternion;

static size_t BinAt(float degrees) { return size_t((degrees + 180) * 3) % Bins; }

// A box of two units on each side, and a cylinder of the same width, five units away in every direction: they hide what
// is behind them, but not what is beside them.
TEST(BlindSpots, LieBehindObstacles) {
    for (int degrees = -180; degrees < 180; degrees += 15) {
        SCOPED_TRACE(degrees);
        const float angle = float(degrees) * 0.017453292f;
        const glm::vec3 viewer(3, 0, -2), center = viewer + glm::vec3(5 * std::cos(angle), 0, 5 * std::sin(angle));
        sim::QFovObstacle box;
        box.BoxExtents = {1, 1, 1};
        box.Position = {lockstep::FixedNum::FromRaw(int64_t(center.x * 65536)), 0,
                        lockstep::FixedNum::FromRaw(int64_t(center.z * 65536))};
        box.Rotation = FixedQuaternion::Identity();
        std::array<BlindSpotBox, 1> boxes;
        std::array<BlindSpotCylinder, 1> columns{{{{}, {}, {center.x, center.z}, 1}}};
        std::array<float, Bins> map;

        ScheduleJob(viewer, {box}, boxes, {});
        ScheduleConvertToPolarMapJob(viewer, boxes, {}, map);
        const float faces = std::max(std::abs(std::cos(angle)), std::abs(std::sin(angle)));
        EXPECT_NEAR(map[BinAt(float(degrees) + 0.2f)], 5 - 1 / faces, 0.3f);
        EXPECT_EQ(map[BinAt(float(degrees) + 30)], Nothing);
        EXPECT_EQ(map[BinAt(float(degrees) - 30)], Nothing);

        ScheduleJob(viewer, {}, {}, columns);
        ScheduleConvertToPolarMapJob(viewer, {}, columns, map);
        EXPECT_NEAR(map[BinAt(float(degrees) + 0.2f)], 4, 0.15f);
        EXPECT_EQ(map[BinAt(float(degrees) + 14)], Nothing);
    }
}

TEST(BlindSpots, AViewerAtACylindersCenterSeesOut) {
    BlindSpotCylinder round = BlindSpotJobUtils::UpdateBlindSpotCylinder({3, 4}, {3, 4}, 1);
    std::vector<float> map(BlindSpotJobUtils::Bins);
    BlindSpotJobUtils::ScheduleConvertToPolarMapJob({3, 0, 4}, {}, {&round, 1}, map);
    EXPECT_GT(std::ranges::count(map, BlindSpotJobUtils::Nothing), BlindSpotJobUtils::Bins - 10);
}

} // namespace client::BlindSpotJobUtils
