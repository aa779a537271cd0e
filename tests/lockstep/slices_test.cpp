#include "lockstep/frame/slices.h"

#include <gtest/gtest.h>

#include <atomic>

namespace lockstep {
namespace {

TEST(Slices, EachRunsOnceWithAnExclusiveThreadIndex) {
    for (int threads : {1, 2, 4}) {
        SliceScheduler scheduler(threads);
        EXPECT_EQ(scheduler.Threads(), threads);
        struct Job {
            std::vector<std::atomic<int>> Runs = std::vector<std::atomic<int>>(100);
            std::atomic<int> Busy[MaxSliceThreads]{};
            std::atomic<int> Clashes = 0;
        } job;
        for (int round = 0; round < 500; ++round) // 0 to 100 slices, without a pause between the runs
            scheduler.Run(
                round % 101,
                [](void* context, int slice) {
                    Job& j = *static_cast<Job*>(context);
                    auto& busy = j.Busy[ThreadIndex()];
                    j.Clashes += busy++ != 0;
                    ++j.Runs[size_t(slice)];
                    --busy;
                },
                &job);
        int expected = 0;
        for (int slice = 99; slice >= 0; --slice) {
            expected = 0;
            for (int round = 0; round < 500; ++round) expected += round % 101 > slice;
            EXPECT_EQ(job.Runs[size_t(slice)], expected);
        }
        EXPECT_EQ(job.Clashes, 0);
        EXPECT_EQ(ThreadIndex(), 0);
    }
}

TEST(Slices, ExceptionsDontStopOtherSlices) {
    for (int threads : {1, 4}) {
        SliceScheduler scheduler(threads);
        std::atomic<int> runs = 0;
        for (int round = 1; round <= 20; ++round) {
            try {
                scheduler.Run(
                    16,
                    [](void* context, int slice) {
                        ++*static_cast<std::atomic<int>*>(context);
                        if (slice % 5 == 3) throw std::runtime_error(std::to_string(slice));
                    },
                    &runs);
                ADD_FAILURE();
            } catch (const std::runtime_error& error) {
                EXPECT_STREQ(error.what(), "3"); // of the lowest slice, on whichever thread
            }
            EXPECT_EQ(runs, round * 16);
        }
    }
}

} // namespace
} // namespace lockstep
