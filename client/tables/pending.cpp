// What tables need of rooms that are being built. The real functions win by themselves.
#include "client/framework/analytics_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/http_manager.h"
#include "client/tables/table.h"
#include "client/widgets/ra_controller.h"

namespace client {

__attribute__((weak)) int32_t GameData::TotalStars = 0;
__attribute__((weak)) int32_t GameData::UserId() { return 0; }
__attribute__((weak)) void PushUtils::InitPushUrl(const std::string&) {}
__attribute__((weak)) void HttpManager::SetBaseUrl(const std::string& url) { m_baseUrl = url; }

__attribute__((weak)) void RAController::Init() {}

} // namespace client
