/*
 * Runs the same short battle twice with the profiler on, first with NoSystem and then with
 * TestSystem in the first place, and expects equal checksums. The profiler's report must then
 * contain the scopes of the graph and context calls.
 */
#include <gtest/gtest.h>

#include "common/profiler.h"
#include "sim/runtime/development_systems.h"
#include "tests/sim/battle_fixture.h"

namespace sim::tests {
namespace {

// The systems for measurements must not affect the simulation.
TEST(DevelopmentSystems, DontAffectTheSimulation) {
    // The id is shared state, so the old value is kept and put back after the runs.
    const int32_t measured = std::exchange(TestSystem::test.Id, 1); // a graph of the test content
    common::SimProfiler::Reset();
    common::SimProfiler::On = true;
    uint64_t checksums[2];
    for (auto create : {&NoSystem, &TestSystem::Create}) {
        Battle b{create, &FirstSystem::Create, &LastSystem::Create, &BotAddOnSystem::Create};
        b.Character(0, 1);
        b.Run(2);
        // The comparison serves as the index: 0 for NoSystem, 1 for TestSystem.
        checksums[create != &NoSystem] = b.Frame.CalculateChecksum();
    }
    common::SimProfiler::On = false;
    TestSystem::test.Id = measured;

    EXPECT_EQ(checksums[0], checksums[1]);
    std::string report = common::SimProfiler::Report();
    for (const char* scope : {"GetGraph 120031------>2", "RecycleGraph 120031------>1", "RecycleSdContext"})
        EXPECT_NE(report.find(scope), std::string::npos) << scope;
}

} // namespace
} // namespace sim::tests
