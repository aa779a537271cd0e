#include "client/net/battle_log_data.h"

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "client/net/analytics_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/match_utils.h"
#include "common/json.h"

namespace client::BattleLogData {
namespace {

// Local time in units of 100 ns since the year 1.
int64_t Now() {
    constexpr int64_t Until1970 = 621'355'968'000'000'000;
    std::timespec now{};
    std::timespec_get(&now, TIME_UTC);
    std::tm local{};
    localtime_r(&now.tv_sec, &local);
    return Until1970 + (int64_t(now.tv_sec) + local.tm_gmtoff) * 10'000'000 + now.tv_nsec / 100;
}

template <class... Axis>
std::string PointText(Axis... axes) { // "(1.00, 2.50)", independent of the locale
    std::string text;
    auto add = [&text](sim::FixedNum axis) {
        int64_t hundredths = int64_t(axis.Raw) * 100;
        hundredths = (hundredths + (hundredths < 0 ? -32768 : 32768)) / 65536;
        char buffer[32];
        int64_t size = std::abs(hundredths);
        std::snprintf(buffer, sizeof buffer, "%s%lld.%02lld", hundredths < 0 ? "-" : "", (long long)(size / 100),
                      (long long)(size % 100));
        text += (text.empty() ? "" : ", ") + std::string(buffer);
    };
    (add(axes), ...);
    return "(" + text + ")";
}
std::string Text(FixedVector3 p) { return PointText(p.X, p.Y, p.Z); }
std::string Text(FixedVector2 p) { return PointText(p.X, p.Y); }

class Figures {
  public:
    explicit Figures(std::string name) : m_name(std::move(name)) { m_out.Object(); }
    template <class T>
    Figures& Add(const char* name, const T& value) {
        m_out.Name(name).Value(value);
        return *this;
    }
    void Send() { LogEvent(m_name, m_out.End().Text()); }

  private:
    std::string m_name;
    common::JsonWriter m_out{true};
};

} // namespace

void LogEvent(const std::string& eventName, const std::string& json) { AnalyticsManager::LuaLogEvent(eventName, json); }
void SendNewbieLog(const std::string& key, const std::string& json) { LogEvent(key, json); }

void SendPickPropLog(int32_t id, int32_t val, FixedVector3 point) {
    Figures("PickProp").Add("propId", id).Add("val", val).Add("now", Now()).Add("point", Text(point)).Send();
}
void SendUseTacLog(int32_t id, FixedVector3 point) {
    Figures("UseTac").Add("propId", id).Add("now", Now()).Add("point", Text(point)).Send();
}
void SendKillNpcLog(bool isBoss) { Figures("KillNpc").Add("now", Now()).Add("isBoss", int32_t(isBoss)).Send(); }
void SendSpellSkillLog(int32_t id, FixedVector3 point) {
    Figures("SpellSkill").Add("now", Now()).Add("point", Text(point)).Add("abilityId", id).Send();
}
void SendKillTargetLog(int32_t source, int32_t weaponId, FixedVector3 point, FixedVector2 targetPoint) {
    Figures log("KillTarget");
    log.Add("source", source).Add("weaponId", weaponId).Add("now", Now());
    log.Add("point", Text(point)).Add("targetPoint", Text(targetPoint)).Send();
}
void SendCauseHarmLog(HarmSource source, int32_t val, int32_t weaponId, FixedVector3 point) {
    Figures log("CauseHarm");
    log.Add("source", int32_t(source)).Add("weaponId", weaponId).Add("val", val).Add("now", Now());
    log.Add("point", Text(point)).Send();
}
// The battle's map isn't known yet: the chosen mode tells it.
void SenMatchStart() { Figures("MatchStart").Add("map", MatchUtils::ModeData().mapName).Send(); }
void SenMatchSuccess() { Figures("MatchSuccess").Add("map", MatchUtils::ModeData().mapName).Send(); }
void LoadMap(const std::string& map) { Figures("LoadMap_" + map).Add("map", map).Send(); }
void LoadMapSuccess(const std::string& map, int64_t time) {
    Figures("LoadMapSuccess_" + map).Add("time", std::min<int64_t>(time / 1000, 10)).Send();
}
void Dead(int32_t time) {
    Figures("BattleDead_" + BattleMatchData::MapName).Add("time", std::min(time / 60, 10)).Send();
}
void Leave(int32_t rank) {
    if (rank == 0 || rank > 10) return;
    Figures("BattleLeave_" + BattleMatchData::MapName).Add("rank", rank).Send();
}
void BattleLatency(int32_t ping) { Figures("BattleLatency").Add("ping", std::min(ping / 50, 10)).Send(); }
void TotalHarm(int32_t val) { Figures("TotalHarm").Add("val", val).Send(); }

} // namespace client::BattleLogData
