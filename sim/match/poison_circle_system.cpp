#include "sim/match/poison_circle_system.h"

#include <algorithm>

#include "lockstep/math/fixed_math.h"
#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/harm.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/model/systems.h"
#include "sim/runtime/generate_entity_utils.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prototype_config.h"

namespace sim::PoisonCircleSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::PoisonCircle* Circle;
};

void HarmOutside(Frame& frame, const Filter& filter, const PoisonCircleData& stage) {
    if (frame.Number() % PoisonCircleConfig::HarmInterval1 != 0) return;
    PooledList<EntityHandle> outside; // collected first: damage may remove characters
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
        const Pose3D* pose = frame.TryGet<Pose3D>(entity);
        if (!pose || (fsm && fsm->State == CombatState::Death)) continue;
        if (Distance(pose->Position, filter.Pose->Position) >= filter.Circle->CurrRadius) outside.push_back(entity);
    }
    for (EntityHandle entity : outside) {
        const Damageable* damageable = frame.TryGet<Damageable>(entity);
        int32_t total = damageable ? damageable->MaxHealth + damageable->MaxReplyHealth : 0;
        if (total < 1) continue;
        int32_t value = CombatFilterUtils::GetValueByFormula(total, 0, stage.HarmVal - 1000, 0);
        if (value < 1) continue;
        HarmInfo harm =
            CombatUtils::CreateHarm(frame, filter.Entity, value, HarmSource::Poison, false, WeaponHarmType::Default);
        CombatUtils::ReceiveDamage(frame, entity, harm);
    }
}

void Shrink(Frame& frame, const Filter& filter, const PoisonCircleData& stage) {
    PoisonCircle& circle = *filter.Circle;
    if (frame.Number() < circle.StartShrinkTime) return;
    if (circle.CurrRadius <= stage.MinRadius) {
        if (circle.CurrIndex < PoisonCircleConfig::GetMaxIndex())
            CreateNewPoisonCircle(frame, filter.Entity, circle.CurrIndex + 1);
        return;
    }
    circle.CurrRadius -= (circle.MaxRadius - stage.MinRadius) / stage.ShrinkTime;
    filter.Pose->Position += (circle.EndPosition - circle.StartPosition) / stage.ShrinkTime;
    circle.InShrink = true;
    if (circle.CurrRadius > stage.MinRadius) return;
    circle.InShrink = false;
    circle.CurrRadius = stage.MinRadius;
    filter.Pose->Position = circle.EndPosition;
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("PoisonCircleSystem") {
        HandleAdded<PoisonCircle>(
            [](Frame& frame, EntityHandle, PoisonCircle& circle) { frame.Allocate(circle.delayCreateDict); });
        HandleRemoved<PoisonCircle>([](Frame& frame, EntityHandle, PoisonCircle& circle) {
            for (auto [tick, due] : frame.Resolve(circle.delayCreateDict)) frame.Free(due.delayCreateList);
            frame.Free(circle.delayCreateDict);
        });
    }
    void Update(Frame& frame, Filter& filter) override {
        PoisonCircle& circle = *filter.Circle;
        CheckCreateEntity(frame, circle);
        if (!FrameExtensions::InGaming(frame)) return;
        const PoisonCircleData* stage = PoisonCircleConfig::GetPoisonCircleDataByIndex(circle.CurrIndex);
        if (!stage) return;
        if (PoisonCircleConfig::GetFirstCircleDelayTime() < 0) { // negative delay: the first circle never shrinks
            int32_t waiting = circle.StartShrinkTime - circle.CreateTime;
            circle.CreateTime = frame.Number() + 99999;
            circle.StartShrinkTime = circle.CreateTime + waiting;
        }
        HarmOutside(frame, filter, *stage);
        Shrink(frame, filter, *stage);
    }
};

} // namespace

void InitPoisonCircle(Frame& frame) {
    if (frame.Global()->PoisonCircleEntity) return;
    EntityHandle entity = frame.Create(PrototypeConfig::PoisonCirclePrototype);
    frame.Global()->PoisonCircleEntity = entity;
    frame.Set(entity, QRandom::Create(frame));
    PoisonCircle& circle = frame.Get<PoisonCircle>(entity);
    circle.CurrRadius = circle.MaxRadius = PoisonCircleConfig::GetFirstCircleRadius() * 10;
    circle.StartPosition = circle.EndPosition = PoisonCircleConfig::GetCenterPosition();
    frame.Get<Pose3D>(entity).Position = circle.StartPosition;
    StateDevSystem::AddStateDev(frame, entity, PoisonCircleConfig::GetGraphId(), 0);
}

void UpdatePoisonCircle(Frame& frame) {
    InitPoisonCircle(frame);
    CreateNewPoisonCircle(frame, frame.Global()->PoisonCircleEntity, 0);
}

void CreateNewPoisonCircle(Frame& frame, EntityHandle entity, int32_t index) {
    PoisonCircle* circle = frame.TryGet<PoisonCircle>(entity);
    const PoisonCircleData* stage = PoisonCircleConfig::GetPoisonCircleDataByIndex(index);
    if (!circle || !stage) return;
    bool first = index == 0;
    FixedNum radius = first ? PoisonCircleConfig::GetFirstCircleRadius() : stage->MaxRadius;
    circle->StartPosition = first ? PoisonCircleConfig::GetCenterPosition() : circle->EndPosition;
    circle->EndPosition = circle->StartPosition;
    circle->InShrink = false;
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    if (const PoisonCircleData* next = PoisonCircleConfig::GetPoisonCircleDataByIndex(index + 1); next && random) {
        // The next circle lies inside this one, so its centre is drawn from a square that fits.
        static const FixedNum sine = FixedMath::Sin(45 * FixedMath::DegToRad());
        FixedNum bound = sine * (radius - next->MaxRadius) - PoisonCircleConfig::GetCoefficient();
        FixedNum x = random->Next(-bound, bound), z = random->Next(-bound, bound);
        circle->EndPosition += {x, 0, z};
    }
    if (stage->CenterPosition != FixedVector3::Zero()) circle->EndPosition = stage->CenterPosition;
    if (Pose3D* pose = frame.TryGet<Pose3D>(entity)) pose->Position = circle->StartPosition;
    circle->CurrIndex = index;
    circle->CurrRadius = circle->MaxRadius = Max(stage->MaxRadius, radius);
    circle->CreateTime = frame.Number() + (first ? PoisonCircleConfig::GetFirstCircleDelayTime() : 0);
    circle->StartShrinkTime = circle->CreateTime + stage->WaitingTime;
}

void CheckCreateEntity(Frame& frame, PoisonCircle& circle) {
    auto pending = frame.Resolve(circle.delayCreateDict);
    DelayCreateData* due = pending.TryGet(frame.Number());
    if (!due) return;
    PooledList<EndEntity> entities;
    for (const EndEntity& end : frame.Resolve(due->delayCreateList)) entities.push_back(end);
    frame.Free(due->delayCreateList);
    pending.Remove(frame.Number());
    for (const EndEntity& end : entities) GenerateEntityUtils::GenerateEntity(frame, end);
}

void SetWaiting(Frame& frame, int32_t ticks, bool isLonger) {
    PoisonCircle* circle = frame.TryGet<PoisonCircle>(frame.Global()->PoisonCircleEntity);
    if (!circle) return;
    const int32_t now = frame.Number();
    circle->StartShrinkTime = (isLonger ? std::max(now, circle->StartShrinkTime) : now) + ticks;
    circle->InShrink = false; // shrinking resumes from the current radius
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::PoisonCircleSystem
