#pragma once
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "engine/scene/object.h"
#include "lockstep/math/vector.h"
#include "sim/model/prop_type.h"

// Short hints, one at a time. They come from the battle's graphs, from other panels (event "GuideTip" with the hint's
// id), and from checks of what is near the player's hero. An id of 0 disables a hint.
namespace lockstep {
class SimGame;
}
namespace sim {
class Frame;
}
namespace client {

class DuvText;
struct RoomData;

class UIGuideTipView : public engine::Component {
  public:
    int32_t minShowTime = 3000, maxShowTime = 10000; // ms that a hint shows if another one is queued, and if none is
    int32_t maxCount = 1;                            // maximum number of queued hints
    engine::Ref<engine::Object> node, textNode;
    engine::Ref<DuvText> text;
    int32_t pickWeaponTipId = 0; // a better weapon is within reach
    int32_t weaponTipId = 0;     // the player has no weapon, and one is near
    float weaponTipDistance = 3;
    int32_t bloodTipId = 0; // the player has nothing to heal with, and a refill is near
    float bloodTipDistance = 3;
    int32_t gunSoundTipId = 0;
    int32_t poisonTipId = 0; // the player is near the edge of the poison circle
    float poisonTipDistance = 5;
    int32_t team1TipId = 0, team5TipId = 0; // 1 or 5 other squads are left

    void OnGuideTipEvent(int32_t id);
    int32_t CurrentId() const { return m_currentId; } // 0: no hint is shown

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnFrame() override;

  private:
    struct Scene {
        sim::Frame& Frame;
        const RoomData& Self;
    };
    enum class Check { Skip, SkipAll, Evaluate }; // skip this hint; skip all; evaluate its condition
    Check CanCheck(int32_t id) const;
    bool IsUsedUp(int32_t id) const;
    std::optional<Scene> FindScene() const;
    void RunChecks();
    bool CheckPoison(const Scene& scene) const;
    bool CheckBetterWeapon(const Scene& scene) const;
    bool CheckWeapon(const Scene& scene) const;
    bool CheckHealing(const Scene& scene) const;
    static bool IsPropNear(const Scene& scene, sim::PropType type, float distance);
    void CheckSquads(const lockstep::SimGame& game);
    void ShowNext();

    std::vector<int32_t> m_cacheIds;      // queued hints, the oldest first
    std::map<int32_t, int32_t> m_maxDict; // how often each hint was shown in this battle
    int32_t m_currentId = 0;
    int64_t m_currentStartTime = 0;
    int32_t m_lastTeamNum = 22;
};

} // namespace client
