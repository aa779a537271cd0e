#include <gtest/gtest.h>

#include <thread>

#include "common/clock.h"
#include "common/event.h"
#include "common/lifetimes.h"
#include "common/routine.h"
#include "common/task.h"
#include "tests/common/log_capture.h"

using namespace common;

TEST(Task, ResumesOnTheMainThread) {
    TaskSource<std::unique_ptr<int>> source;
    std::thread::id resumedOn;
    bool began = false;
    auto work = [&]() -> Task<int> {
        began = true;
        std::unique_ptr<int> value = co_await source.GetTask();
        resumedOn = std::this_thread::get_id();
        co_return *value + 1;
    };
    Task<int> task = work();
    auto twice = [&]() -> Task<int> { co_return co_await task + co_await task; };
    Task<int> sum = twice();
    EXPECT_TRUE(began);
    EXPECT_THROW(task.Result(), InvalidOperationError);

    std::thread([&] { source.SetResult(std::make_unique<int>(4)); }).join();
    EXPECT_FALSE(task.IsDone());
    MainThread::Pump();
    EXPECT_EQ(resumedOn, std::this_thread::get_id());
    EXPECT_EQ(sum.Result(), 10);
}

TEST(Task, ExceptionsReachTheAwaiterOrTheLog) {
    LogCapture log;
    auto fail = []() -> Task<int> {
        co_await Delay(0);
        throw FormatError("broken");
    };
    std::string caught;
    auto wait = [&]() -> Task<> {
        try {
            co_await fail();
        } catch (const FormatError& error) {
            caught = error.what();
        }
    };
    wait();
    MainThread::Pump();
    EXPECT_EQ(caught, "broken");
    EXPECT_TRUE(log.Errors.empty());

    fail(); // dropped
    MainThread::Pump();
    EXPECT_EQ(log.Errors, std::vector<std::string>{"broken"});

    Task<> orphan = TaskSource<>().GetTask();
    EXPECT_THROW(orphan.Result(), InvalidOperationError);
}

TEST(Task, WaitingCoroutinesEndWithTheGame) {
    TaskSource<> answer;
    auto held = std::make_shared<int>();
    bool hasResumed = false, isRead = false;
    auto inner = [&](std::shared_ptr<int>) -> Task<> {
        co_await answer.GetTask();
        hasResumed = true;
    };
    auto outer = [&](std::shared_ptr<int> own) -> Task<> {
        co_await inner(own);
        hasResumed = true;
    };
    auto pause = [&]() -> Task<> {
        co_await Delay(5);
        hasResumed = true;
    };
    LogCapture log;
    Clock::Set(0);
    outer(held);
    pause();
    MainThread::Post([&] { hasResumed = true; }, 5);
    MainThread::Post([&] { isRead = true; }); // work without a delay still runs, even in the next game
    EndLifetime(Lifetime::Game);
    EXPECT_EQ(held.use_count(), 1);
    Clock::Set(10);
    answer.SetResult();
    MainThread::Pump();
    EXPECT_FALSE(hasResumed);
    EXPECT_TRUE(isRead);
    EXPECT_TRUE(log.Errors.empty());
    Clock::Reset();
}

TEST(Task, DelaysWorkAcrossTheWrapOfTheClock) {
    Clock::Set(INT32_MAX - 5);
    Task<> delay = Delay(10);
    Clock::Set(INT32_MIN + 3);
    MainThread::Pump();
    EXPECT_FALSE(delay.IsDone());
    Clock::Set(INT32_MIN + 4);
    MainThread::Pump();
    EXPECT_TRUE(delay.IsDone());
    Clock::Reset();
}

namespace {

Routine Inner(std::string& out) {
    out += "i";
    co_await Frames(2);
    out += "I";
}

Routine Outer(std::string& out, const bool& isOpen) {
    out += "a";
    co_await Frames();
    out += "b";
    co_await Seconds(0.5);
    out += "c";
    co_await Inner(out);
    out += "d";
    co_await Until([&] { return isOpen; });
    throw FormatError("end");
}

} // namespace

TEST(Routine, WaitsForFramesTimeAndOtherRoutines) {
    LogCapture log;
    std::string out;
    bool isOpen = false;
    RoutineHost host;
    int id = host.Start(Outer(out, isOpen));
    for (const char* expected : {"ab", "ab", "abci", "abci", "abciId", "abciId"}) {
        host.Step(0.25);
        EXPECT_EQ(out, expected);
    }
    EXPECT_TRUE(host.IsRunning(id));
    isOpen = true;
    host.Step(0.25);
    EXPECT_FALSE(host.IsRunning(id));
    EXPECT_EQ(log.Errors, std::vector<std::string>{"end"});
}

TEST(Routine, MayStopItselfAndStartOthers) {
    RoutineHost host;
    int steps = 0, own = 0;
    auto other = [&]() -> Routine {
        for (;; ++steps) co_await Frames();
    };
    auto self = [&]() -> Routine {
        co_await Frames();
        host.Stop(own);
        host.Start(other());
        co_await Frames();
        ADD_FAILURE() << "a stopped routine was resumed";
    };
    own = host.Start(self());
    for (int i = 0; i < 3; ++i) host.Step(1);
    EXPECT_EQ(steps, 2);
}

TEST(Event, HandlersMayAddAndRemoveHandlersWhileRaised) {
    auto event = std::make_unique<Event<int>>();
    std::string calls;
    int owner = 0;
    Connection last;
    event->Add([&](int x) {
        calls += "a" + std::to_string(x);
        last.Disconnect();
        event->Add([&](int) { calls += "new"; }, &owner);
    });
    event->Add([&](int) { calls += "b"; }, &owner);
    last = event->Add([&](int) { calls += "gone"; });
    event->Raise(1);
    EXPECT_EQ(calls, "a1b");
    event->RemoveOwner(&owner);
    event->Raise(2);
    EXPECT_EQ(calls, "a1ba2");

    event->Clear();
    event->Add([&](int) { event.reset(); });
    Connection after = event->Add([&](int) { calls += "after"; });
    event->Raise(3);
    EXPECT_EQ(calls, "a1ba2");
    after.Disconnect();
}
