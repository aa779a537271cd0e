#include <sys/wait.h>

#include <csignal>
#include <thread>
#include <vector>

#include "client/framework/game_setting.h"
#include "client/net/platform_services.h"
#include "common/errors.h"
#include "engine/app/device.h"
#include "tests/client/net/server_fixture.h"

namespace client {

using CrashReportTest = tests::ServerFixture;

static const volatile int s_depth = 0;
static int Overflow(const volatile int* above) {
    const volatile int own = *above + 1;
    return own == 0 ? 0 : Overflow(&own) + own;
}
static void CrashTogether() {
    std::vector<std::jthread> workers;
    for (int i = 0; i < 4; ++i) workers.emplace_back([] { *static_cast<volatile int*>(nullptr) = 1; });
}
static void Fail() { throw common::DataError("/home/Ann Lee/table.json is damaged"); }

TEST_F(CrashReportTest, TheNextStartSendsThem) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "sanitizers report crashes themselves, and add calls to the stack";
#endif
    GameSetting::SetServerUrl(Server->BaseUrl());
    const PlatformServices services = MakeDesktopServices();
    const std::string version = engine::Device::AppVersion();
    struct Case {
        int Signal;
        std::string Report;
        void (*Crash)();
    };
    for (const Case& c : {
             Case{SIGSEGV, "SEGV " + version + " \\n", [] { *static_cast<volatile int*>(nullptr) = 1; }},
             Case{SIGSEGV, "SEGV " + version + " \\n", [] { Overflow(&s_depth); }},
             Case{SIGSEGV, "SEGV " + version + " \\n", &CrashTogether},
             Case{SIGABRT, "ABRT " + version + " \\n", [] { std::abort(); }},
             Case{SIGABRT, "ABRT " + version + " table.json is damaged\\n", []() noexcept { Fail(); }},
         }) {
        const pid_t game = fork();
        if (game == 0) {
            for (const int signal : {SIGSEGV, SIGABRT}) std::signal(signal, SIG_DFL); // sanitizers have their own
            services.App->ReportUncaughtErrors(true);
            c.Crash();
            _exit(0);
        }
        int status = 0;
        waitpid(game, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == c.Signal) << c.Report << status;
        services.App->CreateApp();
        EXPECT_TRUE(Until([&] { return Server->State().find('"' + c.Report + "tests_client(") != std::string::npos; }))
            << c.Report << Server->State();
        Server->Admin(R"({"Act": "reset"})");
    }
    GameSetting::SetServerUrl("");
}

} // namespace client
