#include "wire/match_packets.h"

#include "common/format.h"
#include "common/json_record.h"

namespace wire {

using common::Format;

std::string BattleWeaponResult::JsonName(std::string_view field) { return common::LowerFirst(field); }
std::string BattlePlayerResult::JsonName(std::string_view field) { return common::LowerFirst(field); }
std::string BattleResult::JsonName(std::string_view field) {
    return field == "IsEnd" ? "end" : common::LowerFirst(field);
}

template <class T>
static std::string Join(const std::vector<T>& items) {
    std::string out;
    for (const T& item : items) out += (out.empty() ? "" : ",") + ToText(item);
    return out;
}

std::string ToText(const BattleWeaponResult& r) {
    return Format("W1Val:{0},W2Val:{1},W3Val:{2},W4Val:{3},W5Val:{4},W6Val:{5},W7Val:{6}", r.W1Val, r.W2Val, r.W3Val,
                  r.W4Val, r.W5Val, r.W6Val, r.W7Val);
}
std::string ToText(const BattlePlayerResult& r) {
    return Format("UserId:{0},Name:{1},AvatarId:{2},SkinId:{3},Art:{4},Flag:{5},PersonalRank:{6},Rank:{7},", r.Id,
                  r.Name, r.AvatarId, r.SkinId, r.Art, r.TeamId, r.SelfRank, r.TeamRank) +
           Format("KillNun:{0},SkillHarm:{1},TacHarm:{2},Cure:{3},Bear:{4},SkillKillNum:{5},", r.KillNum, r.SkillHarm,
                  r.TacHarm, r.Cure, r.Bear, r.SkillKillNum) +
           Format("TacKillNum:{0},SurviveTime:{1},UseTacNum:{2},PickNum:{3},KillNpcNum:{4},", r.TacKillNum,
                  r.SurviveTime, r.UseTacNum, r.PickNum, r.KillNpcNum) +
           Format("KillEliteNpcNum:{0},TotalHarmVal:{1},NpcHarmVal：{2},WeaponHarm:{3},WeaponKill:{4}",
                  r.KillEliteNpcNum, r.TotalHarmVal, r.NpcHarmVal, r.WeaponHarm, r.WeaponKill);
}
std::string ToText(const BattleResult& r) {
    return Format("IsEnd:{0},RoomId:{1},Players:{2}", r.IsEnd, r.RoomId, Join(r.Players));
}
std::string ToText(const MatchPlayerPacket& p) {
    return Format("Id:{0}, NickName:{1}, Art:{2}, Strength:{3}, HeroId:{4}, HeroLevel:{5},", p.Id, p.NickName, p.Art,
                  p.Strength, p.HeroId, p.HeroLevel) +
           Format("Equipments:{0}, HeroSkinId:{1}, DeathBoxSkinId:{2}, KillEffectId:{3}, ", p.Equipments, p.HeroSkinId,
                  p.DeathBoxSkinId, p.KillEffectId) +
           Format("PlaneSkinId:{0}, PropSkinIds:{1}, CustomData:{2}, TeamId:{3}, IsConnected:{4}, IsLeft:{5}",
                  p.PlaneSkinId, p.PropSkinIds, p.CustomData, p.TeamId, p.IsConnected, p.IsLeft);
}
std::string ToText(const MatchRoomPacket& r) {
    return Format("RoomId:{0},Time:{1},Status:{2}", r.RoomId, r.Time, r.State) +
           Format("MaxPlayerCount:{0},BotWeights:{1},Seed:{2}", r.MaxPlayers, r.BotWeights, r.Seed) + "Players:[" +
           Join(r.Players) + "]";
}

} // namespace wire
