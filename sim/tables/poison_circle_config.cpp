#include "sim/tables/poison_circle_config.h"

#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/match/poison_circle_ex.h"
#include "sim/model/frame.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

std::shared_ptr<const PoisonCircleConfig> s_table;
TableStatics s_statics(TableStatics::Of::Scene, s_table, PoisonCircleConfig::HarmInterval1);

const PoisonCircleConfig& Table() {
    static const PoisonCircleConfig none;
    return s_table ? *s_table : none;
}

} // namespace

REGISTER_ASSET(PoisonCircleConfig);
void PoisonCircleConfig::Read(const common::JsonValue& json) {
    ReadValue(json, *this);
    json.At("PoisonCircles"); // even an empty list is meant
}

void PoisonCircleConfig::InitConfig(FrameCore& f) {
    s_table = FindSceneTable<PoisonCircleConfig>(f);
    HarmInterval1 = std::max(1, s_table->HarmInterval);
}

FixedNum PoisonCircleConfig::GetFirstCircleRadius() { return Table().FirstCircleRadius; }
FixedNum PoisonCircleConfig::GetCoefficient() { return Table().PoisonCircleCoefficient; }
FixedVector3 PoisonCircleConfig::GetCenterPosition() { return Table().CenterPosition; }
int32_t PoisonCircleConfig::GetGraphId() { return Table().GraphId; }
int32_t PoisonCircleConfig::GetFirstCircleDelayTime() { return Table().FirstCircleDelayTime; }

int32_t PoisonCircleConfig::GetMaxIndex() { return int32_t(Table().PoisonCircles.size()) - 1; }
const PoisonCircleData* PoisonCircleConfig::GetPoisonCircleDataByIndex(int32_t index) {
    if (index < 0) throw common::ArgumentOutOfRangeError("index");
    return index > GetMaxIndex() ? nullptr : &Table().PoisonCircles[size_t(index)];
}
FixedNum PoisonCircleConfig::GetFinalCircleRadius() {
    return Table().PoisonCircles.empty() ? Table().FirstCircleRadius : Table().PoisonCircles.back().MinRadius;
}

FixedVector3 PoisonCircleConfig::GetSafePoint(ThreadFrameView f, EntityHandle entity, FixedVector3 start) {
    if (const Pose3D* pose = f->TryGet<Pose3D>(entity); pose && start == FixedVector3()) start = pose->Position;
    const PoisonCircle* circle = PoisonCircleEx::GetPoisonCircle(f);
    const PoisonCircleData* stage = PoisonCircleEx::GetPoisonCircleData(f);
    if (!circle || !stage) return {};
    if (Distance(start.XZ(), circle->EndPosition.XZ()) < stage->MinRadius) return start;

    FixedNum half = stage->MinRadius * FixedNum::Half();
    FixedVector3 target = circle->EndPosition + (start - circle->EndPosition).Normalized() * half;
    const NavigationMesh* mesh = f->Map() ? f->Map()->FindNavMesh("NavMesh") : nullptr;
    const PathfinderComponent* pathfinder = f->TryGet<PathfinderComponent>(entity);
    if (!mesh || !pathfinder) return start;
    QRandom random = QRandom::CreateTemp(entity.Version * entity.Index * f->Number());
    FixedVector3 point;
    return mesh->FindRandomPoint(target, half, random.Random(), pathfinder->RegionMask, &point) ? point
                                                                                                : FixedVector3();
}

} // namespace sim
