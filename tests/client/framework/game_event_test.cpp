#include "client/framework/game_event.h"

#include <gtest/gtest.h>

#include "common/errors.h"

using namespace client;

namespace {

struct Events : testing::Test {
    std::string Heard;
    int A = 0, B = 0; // owners
    void Listen(const void* owner, const char* name) {
        GameEvent::RegEvent("X", owner, [this, name](const GameEvent::Args&) { Heard += name; });
    }
    ~Events() override {
        for (const void* owner : {&A, &B}) GameEvent::UnRegAllEvent(owner);
        GameEvent::ToScripts = nullptr;
        GameEvent::DisableLuaEvent = false;
    }
};

TEST_F(Events, ReachScriptsThenTheNewestOwner) {
    Listen(&A, "a1 ");
    Listen(&B, "b1 ");
    Listen(&A, "a2 ");
    GameEvent::ToScripts = [this](std::string_view name, const GameEvent::Args& args) {
        Heard += std::string(name) + std::to_string(args.size()) + " ";
    };
    GameEvent::DispatchEvent("X", {1, "two"});
    GameEvent::DispatchEvent("Nobody");
    EXPECT_EQ(Heard, "X2 b1 a1 a2 Nobody0 ");
    Heard.clear();
    GameEvent::DisableLuaEvent = true;
    GameEvent::DispatchEvent("X");
    EXPECT_EQ(Heard, "b1 a1 a2 ");
}

TEST_F(Events, OwnersMayRegisterAndLeaveDuringDispatch) {
    Listen(&A, "a ");
    GameEvent::RegEvent("X", &B, [this](const GameEvent::Args&) {
        GameEvent::UnRegAllEvent(&A);
        GameEvent::RegEvent("X", this, [this](const GameEvent::Args&) { Heard += "new "; });
    });
    GameEvent::DispatchEvent("X");
    EXPECT_EQ(Heard, "");
    GameEvent::UnRegAllEvent(&B);
    GameEvent::DispatchEvent("X");
    EXPECT_EQ(Heard, "new ");
    GameEvent::RegEvent("X", this, [this](const GameEvent::Args&) { Listen(this, "late "); });
    EXPECT_THROW(GameEvent::DispatchEvent("X"), common::InvalidOperationError);
    GameEvent::UnRegAllEvent(this);
}

TEST_F(Events, OwnersThatRegisterAgainGetOnlyTheirNewHandler) {
    Listen(&A, "old ");
    GameEvent::RegEvent("X", &B, [this](const GameEvent::Args&) {
        GameEvent::UnRegAllEvent(&A);
        Listen(&A, "new ");
    });
    GameEvent::DispatchEvent("X");
    EXPECT_EQ(Heard, "new ");
}

TEST_F(Events, ASingleHandlerCanBeRemoved) {
    auto call = [this](const GameEvent::Args&) { Heard += "x"; };
    int first = GameEvent::RegEvent("X", &A, call);
    GameEvent::RegEvent("X", &A, call);
    GameEvent::UnRegEvent("X", &A, first);
    GameEvent::UnRegEvent("X", &B, first);
    GameEvent::DispatchEvent("X");
    EXPECT_EQ(Heard, "x");
}

} // namespace
