#include "sim/runtime/entity_command_buffer_system.h"

#include "sim/model/qrandom.h"
#include "sim/model/systems.h"

namespace sim::EntityCommandBufferSystem {

// The random number offsets the displayed damage number on the screen.
void Pushed<EventAvatarPropertyChange>::Raise(Frame& frame, EntityHandle entity, EntityHandle target, RecoverType type,
                                              int32_t val, Bool32 isExtra, HarmSource harmSource,
                                              RecoverSource recoverSource) {
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    const FixedNum draw = random ? random->Next() : FixedNum();
    frame.Events.AvatarPropertyChange(entity, target, type, val, isExtra, draw, harmSource, recoverSource);
}

void ExecuteEntityEventCommandBuffers(Frame& frame) { frame.Context().PushedEvents().RaiseAll(frame); }

namespace {

class System : public MainThreadSystem {
  public:
    System() : MainThreadSystem("EntityCommandBufferSystem") {}
    void Update(Frame& frame) override { ExecuteEntityEventCommandBuffers(frame); }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::EntityCommandBufferSystem
