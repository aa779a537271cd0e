#include "client/framework/start_up.h"

#include "client/framework/platform_manager.h"
#include "tests/client/framework/update_fixture.h"

namespace client {

class StartUpTest : public tests::UpdateFixture {};

TEST_F(StartUpTest, ASilentServerGivesWayToOneOfOnesOwn) {
    GameSetting::SetServerUrl("http://127.0.0.1:9");
    int started = 0;
    StartUp::StartOwnServer = [&] {
        ++started;
        GameSetting::SetServerUrl(Server->BaseUrl());
    };
    StartUp::CheckNetwork();
    ASSERT_TRUE(Shows("127.0.0.1:9 doesn't answer. Play on a server of your own?"));
    Press("TRY");
    ASSERT_TRUE(Until([] { // it is still silent, and the question comes back
        tests::Press("PLAY HERE");
        return PlatformManager::AreOnlineServicesInitialized();
    }));
    EXPECT_EQ(started, 1);
    EXPECT_FALSE(StartUp::StartOwnServer);
}

} // namespace client
