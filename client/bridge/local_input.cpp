#include "client/bridge/local_input.h"

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "common/lifetimes.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"
#include "sim/model/input_link.h"
#include "sim/model/log_utils.h"
#include "sim/runtime/simple_frame.h"

namespace client {

using lockstep::FixedVector2;
using sim::InputType;

COMPONENT(LocalInput, engine::Component)

InputBuffer& InputBuffer::Instance() {
    static auto& buffer = common::PerBattle<InputBuffer>();
    return buffer;
}

void InputBuffer::PushInputFrame(const InputFrame& frame) {
    InputFrame& slot = (*this)[frame.Number];
    if (frame.Number <= slot.Number && slot.Number != 0) return;
    slot = frame;
    if (Index < 0) Index = frame.Number % CacheInputCount;
    ++Count;
}

bool InputBuffer::TryPopSimpleFrame(int tick, InputFrame& frame) const {
    const InputFrame& slot = (*this)[tick];
    frame = slot.Number == tick ? slot : InputFrame();
    return slot.Number == tick;
}

namespace {

struct Slot {
    lockstep::EntityHandle Entity; // its character
    glm::vec2 MoveAxis{0}, AttackAxis{0}, InputSingle{0};
    InputType Type = InputType::Invalid;
    bool AttackIsDown = false, PropIsDown = false, SkillIsDown = false;
    bool Cure = false, PickProp = false, Reload = false;
    int Switch = 0;
};
auto& s_slots = common::PerBattle<std::array<Slot, LocalInput::SlotCount>>();

Slot* SlotAt(int slot) { return slot >= 0 && slot < LocalInput::SlotCount ? &s_slots[size_t(slot)] : nullptr; }
template <class T>
bool Set(int slot, T Slot::* field, T value) {
    Slot* found = SlotAt(slot);
    if (found) found->*field = value;
    return found;
}
template <class T>
T Get(int slot, T Slot::* field, T otherwise = T()) {
    const Slot* found = SlotAt(slot);
    return found ? found->*field : otherwise;
}

} // namespace

void LocalInput::Show() {
    if (!Instance) {
        engine::Object& made = engine::NewObject("LocalInput");
        engine::KeepOverLoads(made);
        Instance = &made.Add<LocalInput>();
    }
    Instance->Owner().SetActive(true);
}
void LocalInput::Hide() {
    if (Instance) Instance->Owner().SetActive(false);
}

void LocalInput::SetMoveAxis(int slot, float x, float y) { Set(slot, &Slot::MoveAxis, {x, y}); }
glm::vec2 LocalInput::GetMoveAxis(int slot) { return Get(slot, &Slot::MoveAxis, glm::vec2(0)); }
void LocalInput::SetAttackAxis(int slot, float x, float y) { Set(slot, &Slot::AttackAxis, {x, y}); }
glm::vec2 LocalInput::GetAttackAxis(int slot) { return Get(slot, &Slot::AttackAxis, glm::vec2(0)); }
bool LocalInput::SetInputType(int slot, InputType type) { return Set(slot, &Slot::Type, type); }
InputType LocalInput::GetInputType(int slot) { return Get(slot, &Slot::Type, InputType::Attack); }
InputType LocalInput::GetCurInputType(int slot) {
    return GetSkillIsDown(slot)    ? InputType::Ability
           : GetPropIsDown(slot)   ? InputType::Prop
           : GetAttackIsDown(slot) ? InputType::Attack
                                   : InputType::Invalid;
}
void LocalInput::SetAttackIsDown(int slot, bool isDown) { Set(slot, &Slot::AttackIsDown, isDown); }
void LocalInput::SetPropIsDown(int slot, bool isDown) { Set(slot, &Slot::PropIsDown, isDown); }
void LocalInput::SetSkillIsDown(int slot, bool isDown) { Set(slot, &Slot::SkillIsDown, isDown); }
bool LocalInput::GetAttackIsDown(int slot) { return Get(slot, &Slot::AttackIsDown); }
bool LocalInput::GetPropIsDown(int slot) { return Get(slot, &Slot::PropIsDown); }
bool LocalInput::GetSkillIsDown(int slot) { return Get(slot, &Slot::SkillIsDown); }

bool LocalInput::SetInputSingle(int slot, float x, float y) { return Set(slot, &Slot::InputSingle, {x, y}); }
glm::vec2 LocalInput::GetInputSingle(int slot) { return Get(slot, &Slot::InputSingle, glm::vec2(0)); }
bool LocalInput::SetCure(int slot, bool on) { return Set(slot, &Slot::Cure, on); }
bool LocalInput::GetCure(int slot) { return Get(slot, &Slot::Cure); }
bool LocalInput::SetPickProp(int slot, bool on) { return Set(slot, &Slot::PickProp, on); }
bool LocalInput::GetPickProp(int slot) { return Get(slot, &Slot::PickProp); }
bool LocalInput::SetReload(int slot, bool on) { return Set(slot, &Slot::Reload, on); }
bool LocalInput::GetReload(int slot) { return Get(slot, &Slot::Reload); }
bool LocalInput::SetSwitch(int slot, int index) { return Set(slot, &Slot::Switch, index); }
int LocalInput::GetSwitch(int slot) { return Get(slot, &Slot::Switch, -1); }

void LocalInput::ResetInput() {
    for (Slot& slot : s_slots) {
        slot.Type = InputType::Invalid;
        slot.MoveAxis = slot.AttackAxis = slot.InputSingle = glm::vec2(0);
        slot.AttackIsDown = slot.PropIsDown = slot.SkillIsDown = false;
    }
}

void LocalInput::UpdateLookup(sim::Frame& frame) {
    for (auto [entity, link] : frame.All<sim::InputLink>()) Set(link->Player.Index(), &Slot::Entity, entity);
}

static void LogInput(int tick, const sim::Input& input) {
    using common::Format;
    if (!sim::LogUtils::EnableInfo) return;
    const std::string text = Format("{0} {1} {2}", input.Type, input.ADirection, input.MDirection);
    if (input.MDirection.Length() > 0)
        sim::LogUtils::Info(Format("[{0}]Set Input[{1}] Move->{2}", tick, text, input.MDirection));
    if (input.ADirection.Length() > 0)
        sim::LogUtils::Info(
            Format("[{0}]Set Input[{1}] Attack->{2} Type->{3}", tick, text, input.ADirection, input.Type));
}

void LocalInput::PollInput(lockstep::InputPollCallback& poll) {
    if (poll.Game.Session()->IsPaused() || &poll.Game != VorlanTools::GetVorlanGame()) return;
    InputFrame = poll.Frame;
    sim::SimpleFrameUtils::BeginInputMeasure(poll.Frame);
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    Slot* slot = SlotAt(poll.Player.Index());
    if (!frame || !slot) return;
    if (!frame->Exists(slot->Entity)) UpdateLookup(*frame);
    if (!slot->Entity) return;
    const sim::AIAgent* agent = frame->TryGet<sim::AIAgent>(slot->Entity);
    if (!agent || agent->AIType != sim::AvatarAIType::Training) slot->Type = GetCurInputType(poll.Player.Index());

    sim::Input input;
    input.Type = slot->Type;
    input.ADirection = ToSim(slot->AttackAxis);
    input.MDirection = ToSim(slot->MoveAxis);
    LogInput(poll.Frame, input);
    poll.SetInput(input.ToByteArray(), lockstep::TickInputFlags::Repeatable);
    if (poll.Player == poll.Game.LocalPlayers()[0])
        InputBuffer::Instance().PushInputFrame({poll.Frame, input.MDirection, input.ADirection});
}

void LocalInput::OnEnable() {
    ResetInput();
    lockstep::SimEventDispatcher::Subscribe<lockstep::InputPollCallback>(
        this, [this](lockstep::InputPollCallback& poll) { PollInput(poll); });
    // A new battle counts its ticks from 1, and has other characters.
    lockstep::SimEventDispatcher::Subscribe<lockstep::GameStartCallback>(this, [](lockstep::GameStartCallback&) {
        InputBuffer::Instance().Clear();
        for (Slot& slot : s_slots) slot.Entity = {};
    });
}

void LocalInput::OnDisable() {
    ResetInput();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}

} // namespace client
