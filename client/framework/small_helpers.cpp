#include "client/framework/small_helpers.h"

#include "client/framework/game_data.h"
#include "client/framework/time_utils.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "common/task.h"
#include "engine/app/credentials.h"
#include "engine/net/web.h"
#include "engine/script/bind.h"

namespace client {

// --- Short ids

// Must not change: players know ids in this form.
static constexpr std::string_view CharMap = "0123456789ABCDEFGHJKMNPQRSTUVWXY";
static_assert(CharMap.size() == 32);

std::string ShortIdUtils::ToShortId(int32_t id) {
    std::string text;
    for (int i = 0; i < 6; ++i, id >>= 5) text += CharMap[size_t(id & 31)];
    return text;
}
int32_t ShortIdUtils::FromShortId(std::string_view shortId) {
    uint32_t id = 0;
    for (size_t i = 0; i < shortId.size(); ++i)
        if (size_t value = CharMap.find(shortId[i]); value != CharMap.npos) id |= uint32_t(value) << (5 * i & 31);
    return int32_t(id);
}

// --- Reconnecting

static constexpr const char* ReconnectKey = "m_reconnect_info";
static constexpr int64_t TicksPerMillisecond = 10'000, TicksBefore1970 = 621'355'968'000'000'000;

int64_t ReconnectInfo::Timeout() const { return (TimeoutInTicks - TicksBefore1970) / TicksPerMillisecond; }
void ReconnectInfo::SetTimeout(int64_t localMilliseconds) {
    TimeoutInTicks = localMilliseconds * TicksPerMillisecond + TicksBefore1970;
}
bool ReconnectInfo::IsValid() const { return Timeout() >= TimeUtils::LocalNowLongTimeStamp(); }

std::string ReconnectInfo::ToString() const {
    return common::Format(
        "Room: {0}, Region: {1}, Timeout: {2}, AppVersion: {3}, UserId: {4}, MasterServerAddress: {5}", Room, Region,
        TimeUtils::GetTimeStr(Timeout() / 1000), AppVersion, UserId, MasterServerAddress);
}

ReconnectInfo ReconnectInfo::Instance() {
    std::string stored = engine::Credentials::Get(ReconnectKey);
    if (stored.empty()) return {};
    try {
        return common::FromJson<ReconnectInfo>(std::move(stored));
    } catch (const common::DataError&) { // the error's text may quote the token
        common::SimLog::Warn("The stored room can't be read.");
        return {};
    }
}
void ReconnectInfo::SetInstance(const ReconnectInfo& info) {
    engine::Credentials::Set(ReconnectKey, common::ToJson(info));
}
void ReconnectInfo::Reset() { engine::Credentials::Delete(ReconnectKey); }

void ReconnectInfo::Refresh(const RealtimeClient& client, int64_t milliseconds) {
    ReconnectInfo info{
        client.Room,          client.Region, client.AppVersion, client.UserId, client.MasterServerAddress,
        GameData::UserToken()};
    info.SetTimeout(TimeUtils::LocalNowLongTimeStamp() + milliseconds);
    SetInstance(info);
}

// --- Reports

static auto& s_url = common::PerGame<std::string>();
static auto& s_roomData = common::PerGame<std::string>();
static auto& s_version = common::PerGame<int32_t>();
static auto& s_uid = common::PerGame<int32_t>();

void TestUtils::SetUrl(std::string url, int32_t version, int32_t uid) {
    s_url = std::move(url);
    s_version = version;
    s_uid = uid;
}
void TestUtils::SetData(std::string roomData) { s_roomData = std::move(roomData); }

static common::Task<> Post(engine::WebRequest request) { // doesn't log the URL: it is a secret
    engine::WebReply reply = co_await engine::SendWeb(std::move(request));
    if (reply.IsSuccess())
        common::SimLog::Error("The report is posted: {0}", reply.Body);
    else
        common::SimLog::Error("The report is not posted: {0} {1}", reply.Status, reply.ErrorText);
}

void TestUtils::PostAsync(const std::string& content) {
    if (s_url.empty()) return;
    common::JsonWriter body(true);
    body.Object().Name("msg_type").Value("text").Name("content").Object().Name("text");
    body.Value(common::Format("{0}_UserId:[{1}]_Version:[{2}]", content, s_uid, s_version)).End().End();
    engine::WebRequest request;
    request.Url = s_url;
    request.Method = "POST";
    request.Headers = {{"Content-Type", "application/json; charset=utf-8"}};
    request.Body = body.Text();
    request.Timeout = 15000;
    Post(std::move(request));
}

// --- For scripts. Records are passed as tables: ReconnectInfo.IsValid(ReconnectInfo.Instance)

SCRIPT_NAMESPACE(ShortIdUtils).Functions(SCRIPT_MEMBERS(ShortIdUtils, ToShortId, FromShortId));
SCRIPT_NAMESPACE(BitUtil).Functions(SCRIPT_MEMBERS(BitUtil, SetBit, GetBit, IsBitSet, IsBitClear));
SCRIPT_NAMESPACE(ReconnectInfo)
    .Property("Instance", &ReconnectInfo::Instance, &ReconnectInfo::SetInstance)
    .Functions(SCRIPT_MEMBERS(ReconnectInfo, Reset, Refresh))
    .Function(
        "IsValid", +[](const ReconnectInfo& info) { return info.IsValid(); })
    .Function("ToString", +[](const ReconnectInfo& info) { return info.ToString(); });
SCRIPT_NAMESPACE(TestUtils).Functions(SCRIPT_MEMBERS(TestUtils, SetUrl, SetData, PostAsync));

} // namespace client
