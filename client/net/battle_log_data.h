#pragma once
#include <cstdint>
#include <string>

#include "sim/model/core.h"
#include "sim/model/harm_source.h"

namespace sim {
class Frame;
}

// Analytics events of battles.
namespace client::BattleLogData {

using sim::FixedVector2;
using sim::FixedVector3;
using sim::HarmSource;

void SendPickPropLog(int32_t id, int32_t val, FixedVector3 point);
void SendUseTacLog(int32_t id, FixedVector3 point);
void SendKillNpcLog(bool isBoss);
void SendSpellSkillLog(int32_t id, FixedVector3 point);
void SendKillTargetLog(int32_t source, int32_t weaponId, FixedVector3 point, FixedVector2 targetPoint);
void SendCauseHarmLog(HarmSource source, int32_t val, int32_t weaponId, FixedVector3 point);
void SenMatchStart();
void SenMatchSuccess();
void LoadMap(const std::string& map);
void LoadMapSuccess(const std::string& map, int64_t time); // time in ms
void Dead(int32_t time);                                   // time in ticks
void Leave(int32_t rank);                                  // sent only for ranks 1 to 10
void BattleLatency(int32_t ping);                          // ping in ms
void TotalHarm(int32_t val);
void LogEvent(const std::string& eventName, const std::string& json);
void SendNewbieLog(const std::string& key, const std::string& json);

// These send nothing; they exist for their callers.
inline void UpdateStartJoinMatchLogTime(bool /*isReset*/) {}
inline void SendJoinMatchLog() {}
inline void SenLeaveMatchLog() {}
inline void SendMovePointLog(FixedVector3 /*point*/, bool /*isFirst*/) {}
inline void SendPropLog(sim::Frame& /*f*/) {}
inline void SendSufferHarmLog(HarmSource /*source*/, int32_t /*val*/, FixedVector3 /*point*/) {}
inline void SendRecoverLog(int32_t /*val*/, FixedVector3 /*point*/) {}

} // namespace client::BattleLogData
