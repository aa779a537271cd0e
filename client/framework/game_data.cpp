#include "client/framework/game_data.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <optional>

#include "client/framework/game_setting.h"
#include "client/framework/time_utils.h"
#include "common/errors.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "engine/app/credentials.h"

namespace client::GameData {

using engine::Credentials::Get;
using engine::Credentials::Set;
using GameSetting::ServerKey;

static auto& s_lastRefreshTokenTime = common::PerPlayer<int64_t>();
static auto& s_userId = common::PerPlayer<int32_t>();
static auto& s_avatarId = common::PerPlayer<int32_t>();
static auto& s_userName = common::PerPlayer<std::string>();
static auto& s_resultLuaData = common::PerPlayer<std::optional<client::ResultLuaData>>();

void UpdateToken(std::string_view refresh, std::string_view access, bool isGuest) {
    const auto keep = isGuest ? &engine::Credentials::SetForGuest : &Set;
    keep(ServerKey(RefreshTokenKey), refresh); // a stored refresh token signs the player in at the next start
    keep(ServerKey(AccessTokenKey), access);   // guests aren't asked for the keyring's password
    s_lastRefreshTokenTime = TimeUtils::NowLongTimeStamp();
}
bool NeedRefreshToken() { return TimeUtils::NowLongTimeStamp() - s_lastRefreshTokenTime > RefreshTokenTime; }
std::string UserToken() { return Get(ServerKey(RefreshTokenKey)); }
std::string AccessToken() { return Get(ServerKey(AccessTokenKey)); }
void SetAccessToken(std::string_view token) { Set(ServerKey(AccessTokenKey), token); }
void ClearTokens() {
    engine::Credentials::Delete(ServerKey(RefreshTokenKey));
    engine::Credentials::Delete(ServerKey(AccessTokenKey));
    s_lastRefreshTokenTime = 0;
}

int32_t UserId() { return s_userId; }
void SetUserId(int32_t id) { s_userId = id; }
const std::string& UserName() { return s_userName; }
void SetUserName(const std::string& name) { s_userName = name; }
int32_t AvatarId() { return s_avatarId; }
void SetAvatarId(int32_t id) { s_avatarId = id == 0 ? 1001 : id; }

std::vector<int32_t> ParseIntArguments(std::string_view text) {
    std::vector<int32_t> numbers;
    while (!text.empty()) {
        std::string_view piece = text.substr(0, text.find(','));
        text.remove_prefix(std::min(text.size(), piece.size() + 1));
        while (!piece.empty() && std::isspace(static_cast<unsigned char>(piece.front()))) piece.remove_prefix(1);
        while (!piece.empty() && std::isspace(static_cast<unsigned char>(piece.back()))) piece.remove_suffix(1);
        if (piece.empty()) continue;
        int32_t number = 0;
        auto [end, error] = std::from_chars(piece.data(), piece.data() + piece.size(), number);
        if (error != std::errc() || end != piece.data() + piece.size())
            throw common::FormatError("\"" + std::string(piece) + "\" is no number");
        numbers.push_back(number);
    }
    return numbers;
}

void SetResultLuaData(const std::string& json) { s_resultLuaData = common::FromJson<client::ResultLuaData>(json); }
client::ResultLuaData GetResultLuaData() { return s_resultLuaData.value_or(client::ResultLuaData()); }

} // namespace client::GameData
