#include "sim/runtime/generate_entity_utils.h"

#include "sim/graphs/state_dev_system.h"
#include "sim/model/create_container.h"
#include "sim/model/delay_create.h"
#include "sim/model/frame.h"
#include "sim/model/obstacle.h"
#include "sim/model/poison_circle.h"
#include "sim/model/qrandom.h"
#include "sim/model/state_dev.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/prototype_config.h"

namespace sim::GenerateEntityUtils {

void GenerateEntity(Frame& frame, const EndEntity& end) {
    EntityHandle entity = frame.Create(PrototypeConfig::GetPrototype(end.EntityIndex));
    frame.Set(entity, QRandom::Create(frame));
    frame.Set(entity, CreateContainer{frame.Number(), end.Initiator});
    TransformUtils::SetPosition(frame, entity, end.Point);
    TransformUtils::Rotation(frame, entity, end.Direction);
    if (Obstacle* obstacle = frame.TryGet<Obstacle>(entity)) obstacle->Val = end.Flag;
    if (end.GraphId == 0) return;
    frame.Add<StateDevContainer>(entity);
    StateDevSystem::AddStateDev(frame, entity, end.GraphId, 0);
}

void DelayCreateEntity(Frame& frame, EntityHandle source, int32_t delay, FixedVector3 point, FixedVector2 direction,
                       int32_t flag, std::string_view templateKey, int32_t graphId) {
    PoisonCircle* circle = frame.TryGet<PoisonCircle>(frame.Global()->PoisonCircleEntity);
    if (!circle) return;
    EndEntity end{PrototypeConfig::GetPrototypeId(templateKey), flag, graphId, source, direction, point};
    int32_t due = frame.Number() + delay;
    auto dictionary = frame.Resolve(circle->delayCreateDict);
    DelayCreateData* data = dictionary.TryGet(due);
    if (!data) data = &dictionary.Add(due, DelayCreateData{frame.AllocateList<EndEntity>()});
    frame.Resolve(data->delayCreateList).Add(end);
}

} // namespace sim::GenerateEntityUtils
