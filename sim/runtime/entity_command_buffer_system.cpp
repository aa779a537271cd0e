#include "sim/runtime/entity_command_buffer_system.h"

#include <array>
#include <atomic>
#include <tuple>

#include "sim/model/bullet.h"
#include "sim/model/effect.h"
#include "sim/model/harm.h"
#include "sim/model/prop.h"
#include "sim/model/qrandom.h"
#include "sim/model/shake.h"
#include "sim/model/systems.h"

namespace sim::EntityCommandBufferSystem {
namespace {

struct Record {
    void (*Raise)(Frame&, const Record&);
    EntityHandle Entity;
    bool WithoutEntity;
};
template <class Fn, class... P>
struct RecordOf : Record {
    std::tuple<P...> Params;
};

// Each thread writes into its own memory, so a push takes no lock and, once warm, allocates nothing.
struct alignas(64) Thread {
    static constexpr size_t ChunkBytes = 64 << 10;
    std::vector<std::unique_ptr<std::byte[]>> Chunks;
    size_t Chunk = 0, Used = 0;
    std::vector<std::pair<int32_t, Record*>> Records; // with their numbers

    void* Take(size_t bytes) {
        bytes = (bytes + 15) & ~size_t(15);
        if (Chunk == Chunks.size()) Chunks.emplace_back(new std::byte[ChunkBytes]);
        if (Used + bytes > ChunkBytes) {
            ++Chunk, Used = 0;
            if (Chunk == Chunks.size()) Chunks.emplace_back(new std::byte[ChunkBytes]);
        }
        void* memory = Chunks[Chunk].get() + Used;
        Used += bytes;
        return memory;
    }
};
std::array<Thread, MaxSliceThreads> g_threads;
std::atomic<int32_t> g_last{-1}; // number of the newest record; -1: none waits
std::vector<Record*> g_ordered;

template <class Fn, class... P>
void Store(int thread, EntityHandle entity, bool withoutEntity, Fn, const P&... params) {
    using Kind = RecordOf<Fn, P...>;
    static_assert((std::is_trivially_copyable_v<P> && ...));
    Thread& t = g_threads.at(size_t(thread));
    auto* record = new (t.Take(sizeof(Kind))) Kind{{}, {params...}};
    record->Raise = [](Frame& f, const Record& r) {
        std::apply([&](const P&... p) { Fn()(f, r.Entity, p...); }, static_cast<const Kind&>(r).Params);
    };
    record->Entity = entity;
    record->WithoutEntity = withoutEntity;
    t.Records.emplace_back(g_last.fetch_add(1, std::memory_order_relaxed) + 1, record);
}

// Where a number appears on the screen.
FixedNum DrawFor(Frame& frame, EntityHandle entity) {
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    return random ? random->Next() : FixedNum();
}

class System : public MainThreadSystem {
  public:
    System() : MainThreadSystem("EntityCommandBufferSystem") {}
    void Update(Frame& frame) override { ExecuteEntityEventCommandBuffers(frame); }
};

} // namespace

void Buffered<EventTriggerAttack>::Push(int thread, EntityHandle entity, int32_t weaponId) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& weaponId) { f.Events.TriggerAttack(e, weaponId); }, weaponId);
}
void Buffered<EventTriggerThrow>::Push(int thread, EntityHandle entity, int32_t propId, FixedNum distance) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& propId, const FixedNum& distance) {
            f.Events.TriggerThrow(e, propId, distance);
        },
        propId, distance);
}
void Buffered<EventTriggerSwitch>::Push(int thread, EntityHandle entity, int32_t weaponId) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& weaponId) { f.Events.TriggerSwitch(e, weaponId); }, weaponId);
}
void Buffered<EventAbilityEnd>::Push(int thread, EntityHandle entity, int32_t abilityId) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& abilityId) { f.Events.AbilityEnd(e, abilityId); }, abilityId);
}
void Buffered<EventEffectEvent>::Push(int thread, EntityHandle entity, EffectEventType eventType,
                                      const sim::EffectInst& effectInst, int32_t followType,
                                      EffectVisibleType visibleType, EntityHandle target) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const EffectEventType& eventType, const sim::EffectInst& effectInst,
           const int32_t& followType, const EffectVisibleType& visibleType, const EntityHandle& target) {
            f.Events.EffectEvent(e, eventType, effectInst, followType, visibleType, target);
        },
        eventType, effectInst, followType, visibleType, target);
}
void Buffered<EventWarnEffect>::Push(int thread, EntityHandle entity, const sim::EffectInst& effectInst,
                                     const FixedVector3& scale, FixedNum duration) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const sim::EffectInst& effectInst, const FixedVector3& scale,
           const FixedNum& duration) { f.Events.WarnEffect(e, effectInst, scale, duration); },
        effectInst, scale, duration);
}
void Buffered<EventPropChange>::Push(int thread, EntityHandle entity, PropType type, int32_t val, int32_t propId) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const PropType& type, const int32_t& val, const int32_t& propId) {
            f.Events.PropChange(e, type, val, propId);
        },
        type, val, propId);
}
void Buffered<EventSwitchWeapon>::Push(int thread, EntityHandle entity, int32_t weaponId, int32_t previousId) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& weaponId, const int32_t& previousId) {
            f.Events.SwitchWeapon(e, weaponId, previousId);
        },
        weaponId, previousId);
}
void Buffered<EventCombatFsmChange>::Push(int thread, EntityHandle entity, CombatState state, CombatState previousState,
                                          FixedNum rNG) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const CombatState& state, const CombatState& previousState, const FixedNum& rNG) {
            f.Events.CombatFsmChange(e, state, previousState, rNG);
        },
        state, previousState, rNG);
}
void Buffered<EventAvatarPropertyChange>::Push(int thread, EntityHandle entity, EntityHandle target, RecoverType type,
                                               int32_t val, Bool32 isExtra, sim::HarmSource harmSource,
                                               sim::RecoverSource recoverSource) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const EntityHandle& target, const RecoverType& type, const int32_t& val,
           const Bool32& isExtra, const sim::HarmSource& harmSource, const sim::RecoverSource& recoverSource) {
            f.Events.AvatarPropertyChange(e, target, type, val, isExtra, DrawFor(f, e), harmSource, recoverSource);
        },
        target, type, val, isExtra, harmSource, recoverSource);
}
void Buffered<EventBulletEvent>::Push(int thread, EntityHandle entity, Bool32 isAdd, const sim::Bullet& bullet,
                                      EntityHandle initiator, EntityHandle other, const FixedVector3& position) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const Bool32& isAdd, const sim::Bullet& bullet, const EntityHandle& initiator,
           const EntityHandle& other,
           const FixedVector3& position) { f.Events.BulletEvent(isAdd, e, bullet, initiator, other, position); },
        isAdd, bullet, initiator, other, position);
}
void Buffered<EventConsumeBullet>::Push(int thread, EntityHandle entity) {
    Store(thread, entity, false, [](Frame& f, EntityHandle e) { f.Events.ConsumeBullet(e); });
}
void Buffered<EventSelectProp>::Push(int thread, EntityHandle entity, int32_t propId, int32_t count) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& propId, const int32_t& count) {
            f.Events.SelectProp(e, propId, count);
        },
        propId, count);
}
void Buffered<EventPickPropStart>::Push(int thread, EntityHandle entity) {
    Store(thread, entity, false, [](Frame& f, EntityHandle e) { f.Events.PickPropStart(e); });
}
void Buffered<EventSelectPropFail>::Push(int thread, EntityHandle entity, int32_t nodeId, int32_t instId) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& nodeId, const int32_t& instId) {
            f.Events.SelectPropFail(e, nodeId, instId);
        },
        nodeId, instId);
}
void Buffered<EventThrowingProp>::Push(int thread, EntityHandle entity, int32_t propId, FixedNum distance) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& propId, const FixedNum& distance) {
            f.Events.ThrowingProp(e, propId, distance);
        },
        propId, distance);
}
void Buffered<EventTransfer>::Push(int thread, EntityHandle entity, const FixedVector3& point) {
    Store(
        thread, entity, false, [](Frame& f, EntityHandle e, const FixedVector3& point) { f.Events.Transfer(e, point); },
        point);
}
void Buffered<EventChangeAbility>::Push(int thread, EntityHandle entity, int32_t abilityId) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& abilityId) { f.Events.ChangeAbility(e, abilityId); }, abilityId);
}
void Buffered<EventAnimatorEvent>::Push(int thread, EntityHandle entity, int32_t anId, int32_t type, FixedNum val,
                                        Bool32 isClose) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& anId, const int32_t& type, const FixedNum& val,
           const Bool32& isClose) { f.Events.AnimatorEvent(e, anId, type, val, isClose); },
        anId, type, val, isClose);
}
void Buffered<EventOtherAttackEvent>::Push(int thread, EntityHandle entity, EntityHandle target) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const EntityHandle& target) { f.Events.OtherAttackEvent(e, target); }, target);
}
void Buffered<EventUIEvent>::Push(int thread, EntityHandle entity, int32_t key) {
    Store(
        thread, entity, false, [](Frame& f, EntityHandle e, const int32_t& key) { f.Events.UIEvent(e, key); }, key);
}
void Buffered<EventTriggerEffect>::Push(int thread, EntityHandle entity, int32_t effId, Bool32 enable) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& effId, const Bool32& enable) {
            f.Events.TriggerEffect(e, effId, enable);
        },
        effId, enable);
}
void Buffered<EventTriggerAnimator>::Push(int thread, EntityHandle entity, int32_t animId, int32_t paramIndex,
                                          FixedNum paramValue) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& animId, const int32_t& paramIndex, const FixedNum& paramValue) {
            f.Events.TriggerAnimator(e, animId, paramIndex, paramValue);
        },
        animId, paramIndex, paramValue);
}
void Buffered<EventTriggerAnimation>::Push(int thread, EntityHandle entity, int32_t animId, int32_t animIndex,
                                           Bool32 stopAtEnd) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& animId, const int32_t& animIndex, const Bool32& stopAtEnd) {
            f.Events.TriggerAnimation(e, animId, animIndex, stopAtEnd);
        },
        animId, animIndex, stopAtEnd);
}
void Buffered<EventTriggerVibration>::Push(int thread, EntityHandle entity, VibrateParam param, VibrateType type,
                                           FixedNum intensity, FixedNum sharpness, FixedNum duration) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const VibrateParam& param, const VibrateType& type, const FixedNum& intensity,
           const FixedNum& sharpness,
           const FixedNum& duration) { f.Events.TriggerVibration(e, param, type, intensity, sharpness, duration); },
        param, type, intensity, sharpness, duration);
}
void Buffered<EventTriggerCameraShake>::Push(int thread, EntityHandle entity, sim::ShakeReceiver shakeReceiver,
                                             const FixedVector3& shakePos, FixedNum shakeRange,
                                             const sim::ShakeInfo& shakeInfo) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const sim::ShakeReceiver& shakeReceiver, const FixedVector3& shakePos,
           const FixedNum& shakeRange, const sim::ShakeInfo& shakeInfo) {
            f.Events.TriggerCameraShake(e, shakeReceiver, shakePos, shakeRange, shakeInfo);
        },
        shakeReceiver, shakePos, shakeRange, shakeInfo);
}
void Buffered<EventCauseHarm>::Push(int thread, EntityHandle entity, const sim::HarmInfo& harmInfo) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const sim::HarmInfo& harmInfo) { f.Events.CauseHarm(e, harmInfo); }, harmInfo);
}
void Buffered<EventFallingPropItem>::Push(int thread, EntityHandle entity, const sim::EffectInst& effectInst,
                                          int32_t startTime, int32_t time, const FixedVector3& startPoint,
                                          const FixedVector3& endPoint, const PropDistributeData& propInfo) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const sim::EffectInst& effectInst, const int32_t& startTime, const int32_t& time,
           const FixedVector3& startPoint, const FixedVector3& endPoint, const PropDistributeData& propInfo) {
            f.Events.FallingPropItem(e, effectInst, startTime, time, startPoint, endPoint, propInfo);
        },
        effectInst, startTime, time, startPoint, endPoint, propInfo);
}
void Buffered<EventReloadBullet>::Push(int thread, EntityHandle entity, int32_t index) {
    Store(
        thread, entity, false, [](Frame& f, EntityHandle e, const int32_t& index) { f.Events.ReloadBullet(e, index); },
        index);
}
void Buffered<EventShowBattle>::Push(int thread, EntityHandle entity) {
    Store(thread, entity, false, [](Frame& f, EntityHandle e) { f.Events.ShowBattle(e); });
}
void Buffered<EventOnBattleChange>::Push(int thread, EntityHandle entity) {
    Store(thread, entity, false, [](Frame& f, EntityHandle e) { f.Events.OnBattleChange(e); });
}
void Buffered<EventOnTeleportTrigger>::Push(int thread, EntityHandle entity, int32_t teleportId) {
    Store(
        thread, entity, true,
        [](Frame& f, EntityHandle, const int32_t& teleportId) { f.Events.OnTeleportTrigger(teleportId); }, teleportId);
}
void Buffered<EventOnAttack>::Push(int thread, EntityHandle entity) {
    Store(thread, entity, false, [](Frame& f, EntityHandle e) { f.Events.OnAttack(e); });
}
void Buffered<EventOnMachineTrigger>::Push(int thread, EntityHandle entity, int32_t machineId) {
    Store(
        thread, entity, true,
        [](Frame& f, EntityHandle, const int32_t& machineId) { f.Events.OnMachineTrigger(machineId); }, machineId);
}
void Buffered<EventOnUseCacheCommand>::Push(int thread, EntityHandle entity, int32_t number) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& number) { f.Events.OnUseCacheCommand(e, number); }, number);
}
void Buffered<EventOnBoxOpen>::Push(int thread, EntityHandle entity, int32_t instId) {
    Store(
        thread, entity, true, [](Frame& f, EntityHandle, const int32_t& instId) { f.Events.OnBoxOpen(instId); },
        instId);
}
void Buffered<EventOnStealProp>::Push(int thread, EntityHandle entity, const sim::EffectInst& effectInst,
                                      const FixedVector3& targetPos) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const sim::EffectInst& effectInst, const FixedVector3& targetPos) {
            f.Events.OnStealProp(e, effectInst, targetPos);
        },
        effectInst, targetPos);
}
void Buffered<EventOnHitTarget>::Push(int thread, EntityHandle entity, EntityHandle target) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const EntityHandle& target) { f.Events.OnHitTarget(e, target); }, target);
}
void Buffered<EventOnPropGet>::Push(int thread, EntityHandle entity, int32_t propId, int32_t val) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const int32_t& propId, const int32_t& val) { f.Events.OnPropGet(e, propId, val); },
        propId, val);
}
void Buffered<EventOnKillNpc>::Push(int thread, EntityHandle entity, Bool32 isBoss) {
    Store(
        thread, entity, false, [](Frame& f, EntityHandle e, const Bool32& isBoss) { f.Events.OnKillNpc(e, isBoss); },
        isBoss);
}
void Buffered<EventOnHarmLog>::Push(int thread, EntityHandle entity, EntityHandle target, sim::HarmSource harmSource,
                                    int32_t val) {
    Store(
        thread, entity, false,
        [](Frame& f, EntityHandle e, const EntityHandle& target, const sim::HarmSource& harmSource,
           const int32_t& val) { f.Events.OnHarmLog(e, target, harmSource, val); },
        target, harmSource, val);
}
void Buffered<EventOnRecoverLog>::Push(int thread, EntityHandle entity, int32_t val) {
    Store(
        thread, entity, false, [](Frame& f, EntityHandle e, const int32_t& val) { f.Events.OnRecoverLog(e, val); },
        val);
}
void Buffered<EventOnNewbieLog>::Push(int thread, EntityHandle entity, int32_t val) {
    Store(
        thread, entity, false, [](Frame& f, EntityHandle, const int32_t& val) { f.Events.OnNewbieLog(val); }, val);
}

void ExecuteEntityEventCommandBuffers(Frame& frame) {
    int32_t count = g_last.load(std::memory_order_relaxed) + 1;
    if (count == 0) return;
    g_ordered.resize(size_t(count));
    for (Thread& thread : g_threads) {
        for (auto [number, record] : thread.Records) g_ordered[size_t(number)] = record;
        thread.Records.clear();
        thread.Chunk = thread.Used = 0;
    }
    g_last = -1; // whatever an event's dispatch throws, no record comes again
    for (const Record* record : g_ordered)
        if (record->WithoutEntity || frame.Exists(record->Entity)) record->Raise(frame, *record);
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::EntityCommandBufferSystem
