#include "sim/graphs/sd_scopes.h"

#include <algorithm>

namespace sim::sd {
namespace {

// Event classes by their number of parameters. Events that aren't listed have none.
constexpr std::string_view WithOne[] = {"OnChallengeStateChangeEvent",
                                        "OnFlattenTargetEvent",
                                        "OnKillDamageableEvent",
                                        "OnNewbieStateChangeEvent",
                                        "OnNewbieTipClickEvent",
                                        "OnRemoveDeleteFlyerEvent",
                                        "OnSdModelChangeEvent",
                                        "OnSdModelResetEvent",
                                        "OnSdOnceTimerEvent",
                                        "OnStealPropEvent",
                                        "OnTreatedEvent",
                                        "SdAbilityEndEvent",
                                        "SdAbilityUpdateEvent",
                                        "SdAttackEvent",
                                        "SdBeingHitEvent",
                                        "SdBeingKillEvent",
                                        "SdBeingTransferEvent",
                                        "SdBulletRemoveEvent",
                                        "SdEnterGrasslandEvent",
                                        "SdGameStatusEvent",
                                        "SdHealthChangeEvent",
                                        "SdKillEvent",
                                        "SdOnBanFruitChange",
                                        "SdOnMoveEvent",
                                        "SdReplenishBloodEvent",
                                        "SdTransferEndEvent",
                                        "SdTransferStartEvent",
                                        "SdTransferStopEvent"};
constexpr std::string_view WithTwo[] = {"OnAddDeleteFlyerEvent",  "OnPickPropEvent",       "SdAddBuffToEvent",
                                        "SdAddedBuffRemoveEvent", "SdCastSpellEvent",      "SdFamStateChange3Event",
                                        "SdFsmStateChange2Event", "SdFsmStateChangeEvent", "SdHitEvent",
                                        "SdOnCastingEnd",         "SdPrepareAttackEvent",  "SdReceiveHarmEvent",
                                        "SdSpellObjEffectEvent",  "SdSufferHarmEvent",     "SdSwitchWeapon2Event",
                                        "SdSwitchWeaponEvent",    "SdThreatChanged"};
constexpr std::string_view WithThree[] = {"OnDeleteFlyerEvent", "OnScoutEvent", "OnScoutTargetsEvent",
                                          "SdOnMeleeAttackEvent"};

template <size_t N>
bool Has(const std::string_view (&events)[N], std::string_view name) {
    return std::find(events, events + N, name) != events + N;
}

} // namespace

std::string_view ExecuteEventScope(const SdNodeClass& event) {
    std::string_view name = event.Name;
    if (Has(WithOne, name)) return "StateDevSystem ExecuteEvent<E1, P1>";
    if (Has(WithTwo, name)) return "StateDevSystem ExecuteEvent<E1, P1, P2>";
    if (Has(WithThree, name)) return "StateDevSystem ExecuteEvent<E1, P1, P2, P3>";
    if (name == "OnSdUseTacEvent" || name == "SdMeleeHitEvent" || name == "SdBeingMeleeHitEvent")
        return "StateDevSystem ExecuteEvent<E1, P1, P2, P3, P4, P5>";
    if (name == "SdCommonHitEvent") return "StateDevSystem ExecuteEvent<E1, P1, P2, P3,P4, P5, P6>";
    if (name == "SdOnOtherAttackEvent") return "StateDevSystem ExecuteEvent<E1, P1, P2, P3, P4, P5, P6, P7, P8, P9>";
    return "StateDevSystem ExecuteEvent<E1>";
}

std::string_view ExecuteSdNodeScope(bool hasValue) {
    return hasValue ? "StateDevSystem ExecuteSdNode<E1, P1>" : "StateDevSystem ExecuteSdNode<E1>";
}

} // namespace sim::sd
