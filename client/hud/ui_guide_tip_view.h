#pragma once
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "engine/scene/object.h"
#include "lockstep/math/vector.h"
#include "sim/model/prop_type.h"

// Short hints, one at a time: from the battle's graphs, from other panels ("GuideTip" with the hint's id), and from
// what it sees itself around the own hero. An id of 0 switches a hint off.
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
    int32_t minShowTime = 3000, maxShowTime = 10000; // ms: while another waits; while none does
    int32_t maxCount = 1;                            // that may wait
    engine::Ref<engine::Object> node, textNode;
    engine::Ref<DuvText> text;
    int32_t pickWeaponTipId = 0; // a better weapon is within reach
    int32_t weaponTipId = 0;     // no weapon, and one lies near
    float weaponTipDistance = 3;
    int32_t bloodTipId = 0; // nothing to heal with, and it lies near
    float bloodTipDistance = 3;
    int32_t gunSoundTipId = 0;
    int32_t poisonTipId = 0; // near the circle's edge
    float poisonTipDistance = 5;
    int32_t team1TipId = 0, team5TipId = 0; // so many other squads are left

    void OnGuideTipEvent(int32_t id);
    int32_t CurrentId() const { return m_currentId; } // 0: none shows

    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;
    void OnFrame() override;

  private:
    struct Scene {
        sim::Frame& Frame;
        const RoomData& Self;
    };
    enum class Check { Goes, Handled, Open }; // on to the next one; no more; look
    Check CanCheck(int32_t id) const;
    bool IsUsedUp(int32_t id) const;
    std::optional<Scene> Look() const;
    void RunChecks();
    bool CheckPoison(const Scene& scene) const;
    bool CheckBetterWeapon(const Scene& scene) const;
    bool CheckWeapon(const Scene& scene) const;
    bool CheckHealing(const Scene& scene) const;
    static bool LiesNear(const Scene& scene, sim::PropType type, float distance);
    void CheckSquads(const lockstep::SimGame& game);
    void ShowNext();

    std::vector<int32_t> m_cacheIds; // the oldest first
    std::map<int32_t, int32_t> m_maxDict;
    int32_t m_currentId = 0;
    int64_t m_currentStartTime = 0;
    int32_t m_lastTeamNum = 22;
};

} // namespace client
