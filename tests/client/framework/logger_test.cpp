#include <gtest/gtest.h>

#include "client/framework/console.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/lua_manager.h"
#include "common/errors.h"
#include "common/log.h"
#include "engine/scene/scene.h"
#include "lockstep/frame/sim_log.h"
#include "sim/model/log_utils.h"

namespace client {

class LoggerTest : public testing::Test {
  protected:
    LoggerTest() {
        auto keep = [this](const char* kind) {
            return [this, kind](std::string_view line) { m_lines += std::string(kind) + std::string(line) + "\n"; };
        };
        common::SimLog::Init(keep("I "), keep("W "), keep("E "), keep("X "));
        SetAll({false, false, false});
    }
    ~LoggerTest() override {
        engine::Scene::Quit(); // destroys the script host, too
        SetAll({});
        LoggerManager::OpenTest = false;
        lockstep::SimLog::Reset();
        sim::LogUtils::Init({}, {}, {}, {});
        sim::LogUtils::InitAI({}, {}, {}, {});
        common::SimLog::Reset();
    }
    static void SetAll(AssetLogData data) {
        LoggerManager::SetULogData(data);
        LoggerManager::SetQLogData(data, data);
        LoggerManager::SetLuaLogData(data);
    }
    std::string Lines() { return std::exchange(m_lines, {}); }

  private:
    std::string m_lines;
};

TEST_F(LoggerTest, EachChannelFollowsItsSwitches) {
    auto writeAll = [] {
        LoggerManager::UInfo("Login", 3);
        LoggerManager::UError("a", "", 7);
        lockstep::SimLog::Warn("tick {0}", 5);
        sim::LogUtils::Info("hit", 4);
        sim::LogUtils::AIError("lost");
        LuaManager::Instance().InitLuaEnv();
        LuaManager::Instance().LuaEnv()->Run("Manager.Logger:LuaInfo('Bought', nil, 7)");
    };
    writeAll();
    EXPECT_EQ(Lines(), "");
    SetAll({true, true, true});
    writeAll();
    EXPECT_EQ(Lines(),
              "I Vesko_Info==>: __Login__3\nE Vesko_Error==>: __a____7\nW VelmarBase_Warn==>: tick 5\n"
              "I Velmar_Info==>: __hit__4\nE Velmar_AIError==>: __lost\nI Lua_Info==>: __Bought____7\n");
    SetAll({false, false, false});
    LoggerManager::OpenTest = true;
    writeAll();
    EXPECT_EQ(Lines(), "I Vesko_Info==>: __Login__3\nE Vesko_Error==>: __a____7\n")
        << "the test switch enables the client's channel";
}

TEST_F(LoggerTest, ExceptionsAreAlwaysWritten) {
    const common::ArgumentError error("broken");
    LoggerManager::UExn(error);
    lockstep::SimLog::Exception(error);
    sim::LogUtils::Exn(error);
    sim::LogUtils::AIExn(error);
    EXPECT_EQ(Lines(),
              "E Vesko_Exn==>: broken\nE VelmarBase_Exn==>: broken\nE Velmar_Exn==>: broken\n"
              "E Velmar_AIExn==>: broken\n");
}

TEST_F(LoggerTest, TheConsoleGetsOtherInfosOnlyWithTheClientsChannel) {
    auto written = [count = Console::Count()]() mutable {
        std::string lines;
        for (const Console::Line& line :
             Console::Last(size_t(Console::Count() - std::exchange(count, Console::Count()))))
            lines += line.Text + "\n";
        return lines;
    };
    auto writeAll = [] {
        common::SimLog::Info("loaded {0}", 3);
        common::SimLog::Warn("slow");
        LoggerManager::UInfo("Login");
        LuaManager::Instance().LuaEnv()->Run("Manager.Logger:LuaInfo('Bought')");
    };
    LuaManager::Instance().InitLuaEnv();
    LoggerManager::OpenConsole();
    LoggerManager::SetLuaLogData({true, true, true});
    writeAll();
    EXPECT_EQ(written(), "slow\nLua_Info==>: __Bought\n");
    LoggerManager::OpenTest = true;
    GameEvent::DispatchEvent("Reporter_Test");
    written();
    writeAll();
    EXPECT_EQ(written(), "loaded 3\nslow\nVesko_Info==>: __Login\nLua_Info==>: __Bought\n");
    LoggerManager::CloseConsole();
}

} // namespace client
