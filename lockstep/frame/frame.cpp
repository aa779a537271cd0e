#include "lockstep/frame/frame.h"

#include <cstring>

#include "common/profiler.h"
#include "lockstep/assets/entity_template.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/sim_log.h"
#include "lockstep/physics/physics.h"

namespace lockstep {
namespace {

std::vector<uint32_t> BlockSizes(FrameSharedContext& context) {
    return {sizeof(CoreGlobals), std::max(context.Config().GlobalsBytes, 1u),
            std::max(context.Physics().FrameBytes(), 1u)};
}
int CapacityOf(FrameSharedContext& context) {
    return context.Config().Simulation ? context.Config().Simulation->EntityCapacity : 2048;
}

} // namespace

void SystemBase::LogFailure(FrameCore& frame, EntityHandle entity, const std::exception& error) const {
    SimLog::Error("{0} failed for {1} at tick {2}: {3}", Name, entity, frame.Number(), error.what());
}

FrameCore::FrameCore(FrameSharedContext& context)
    : m_context(context), m_store(CapacityOf(context), BlockSizes(context)) {
    const auto& config = context.Config();
    CoreGlobals& core = Core();
    core.Map = AssetRef<SimMap>(config.Map);
    core.DeltaTime = FixedNum(1) / config.Session.UpdateRate;
    core.NavMeshRegions = NavRegionMask::Default();
    core.Rng = SessionRandom::FromSeed(config.Seed);
    for (const auto& system : config.Systems)
        if (system->StartEnabled) core.Systems.Set(system->RuntimeIndex);
    context.Physics().Initialize(*this);
}

FrameCore::~FrameCore() = default;

void FrameCore::LogFailure(const SystemBase& system, const std::exception& error) const {
    SimLog::Error("{0} failed at tick {1}: {2}", system.Name, Number(), error.what());
}

void FrameCore::FailMissing(int type, EntityHandle e) const {
    throw common::InvalidOperationError(common::Format("{0} has no {1}", e, ComponentRegistry::Get()[type].Name));
}

EntityHandle FrameCore::Create(const EntityTemplate* entityTemplate) {
    if (!entityTemplate) throw common::ArgumentNullError("entityTemplate");
    EntityHandle entity = Create();
    entityTemplate->Materialize(*this, entity, {});
    Raise(&SignalHandlers::EntityMaterialized, entity);
    return entity;
}

void FrameCore::Destroy(EntityHandle e) {
    if (!Exists(e)) return;
    for (Removal& removal : m_removals) {
        if (removal.Entity != e) continue;
        removal.DestroyAfter = true;
        return;
    }
    int types = ComponentRegistry::Get().Count();
    bool any = true;
    // Handlers may add components to the entity, so this repeats; after some rounds the rest is removed without
    // handlers. The framework's components are removed last, so that the game's handlers can still read the position.
    for (int round = 0; any && round < 8; ++round) {
        any = false;
        for (int n = 0; n < types; ++n) {
            int type = (n + FirstGameComponent) % types;
            any |= type != 0 && RemoveComponent(type, e);
            if (!Exists(e)) return;
        }
    }
    for (int type = 1; type < types; ++type)
        if (m_store.Has(type, e.Index)) m_store.Remove(type, e.Index);
    m_store.Destroy(e);
}

bool FrameCore::SetComponent(int type, EntityHandle e, const void* value) {
    if (!Exists(e)) return false;
    uint32_t size = ComponentRegistry::Get()[type].Size;
    if (m_store.Has(type, e.Index)) {
        if (value) std::memmove(m_store.Data(type, e.Index), value, size);
        return false;
    }
    ASSERT(!m_context.Slices().Working, "a slice adds a component");
    std::byte* data = m_store.Add(type, e.Index);
    if (value) std::memcpy(data, value, size);
    for (const auto& handler : m_context.Added(type)) {
        if (!SystemIsEnabledInHierarchy(*handler.System)) continue;
        Guard(*handler.System, [&] { (*handler.Handler)(*this, e, data); });
        if (!Exists(e) || !m_store.Has(type, e.Index)) break;
    }
    return true;
}

bool FrameCore::RemoveComponent(int type, EntityHandle e) {
    if (!Exists(e) || !m_store.Has(type, e.Index)) return false;
    ASSERT(!m_context.Slices().Working, "a slice removes a component");
    std::byte* data = m_store.Data(type, e.Index);
    bool destroy = false;
    if (!m_context.Removed(type).empty()) {
        for (const Removal& removal : m_removals)
            if (removal.Entity == e && removal.Type == type) return false;
        m_removals.push_back({e, type, false});
        for (const auto& handler : m_context.Removed(type))
            if (SystemIsEnabledInHierarchy(*handler.System))
                Guard(*handler.System, [&] { (*handler.Handler)(*this, e, data); });
        destroy = m_removals.back().DestroyAfter;
        m_removals.pop_back();
    }
    if (auto clear = ComponentRegistry::Get()[type].ClearPointers) clear(data);
    m_store.Remove(type, e.Index);
    if (destroy) Destroy(e);
    return true;
}

std::span<const std::shared_ptr<const CommandBase>> FrameCore::PlayerCommands(PlayerSlot player) const {
    if (!m_inputs || uint32_t(player.Index()) >= m_inputs->Commands.size()) return {};
    return m_inputs->Commands[size_t(player.Index())];
}

const PlayerTickInput* FrameCore::RawInput(int player) const {
    return m_inputs && uint32_t(player) < m_inputs->Players.size() ? &m_inputs->Players[size_t(player)] : nullptr;
}

bool FrameCore::IsPlayerConnected(int player) const {
    const PlayerTickInput* input = RawInput(player);
    return input && !HasFlag(input->Flags, TickInputFlags::Absent);
}

int FrameCore::PlayerToActorId(int player) const {
    auto found = m_playerData->find(player);
    return found == m_playerData->end() ? -1 : found->second->ActorId;
}

PlayerSlot FrameCore::ActorIdToFirstPlayer(int actor) const {
    for (const auto& [player, data] : *m_playerData)
        if (data->ActorId == actor) return PlayerSlot(player);
    return {};
}

std::vector<PlayerSlot> FrameCore::ActorIdToAllPlayers(int actor) const {
    std::vector<PlayerSlot> players;
    for (const auto& [player, data] : *m_playerData)
        if (data->ActorId == actor) players.push_back(PlayerSlot(player));
    return players;
}

bool FrameCore::SystemIsEnabledInHierarchy(const SystemBase& s) const {
    for (const SystemBase* each = &s; each; each = each->Parent)
        if (!SystemIsEnabledSelf(*each)) return false;
    return true;
}

void FrameCore::SystemEnable(SystemBase& s) {
    if (SystemIsEnabledSelf(s)) return;
    Core().Systems.Set(s.RuntimeIndex);
    if (SystemIsEnabledInHierarchy(s)) Guard(s, [&] { s.OnEnabled(*this); });
}

void FrameCore::SystemDisable(SystemBase& s) {
    if (!SystemIsEnabledSelf(s)) return;
    bool ran = SystemIsEnabledInHierarchy(s);
    Core().Systems.Clear(s.RuntimeIndex);
    if (ran) Guard(s, [&] { s.OnDisabled(*this); });
}

bool FrameCore::InPredictionArea(FixedVector3 position) const {
    FixedNum radius = m_context.PredictionRadius;
    if (radius <= FixedNum(0)) return true;
    FixedVector2 offset = position.XZ() - m_context.PredictionCenter.XZ();
    return offset.SqrLength() <= radius * radius;
}

bool FrameCore::IsCulled(EntityHandle e) const {
    if (!m_predicted || m_context.PredictionRadius <= FixedNum(0)) return false;
    const Pose3D* pose = TryGet<Pose3D>(e);
    return pose && !InPredictionArea(pose->Position);
}

void FrameCore::Start() {
    if (m_context.Scene) SceneValues::Enter(m_context.Scene);
    Core().Number = std::max(Core().Number, 1);
    for (const auto& system : m_context.Systems()) Guard(*system, [&] { system->OnInit(*this); });
    for (const auto& system : m_context.Systems())
        if (SystemIsEnabledInHierarchy(*system)) Guard(*system, [&] { system->OnEnabled(*this); });
}

void FrameCore::UpdatePlayerData() {
    std::vector<int> stored;
    std::shared_ptr<PlayerDataMap> map;
    for (int player = 0; player < PlayerCount(); ++player) {
        const PlayerTickInput* input = RawInput(player);
        if (!input || input->Data.empty() || HasFlag(input->Flags, TickInputFlags::Command)) continue;
        try {
            // The relay appended the sender's actor number to the game's data.
            if (input->Data.size() < 4) throw common::DataError("join data are too short");
            auto data = std::make_shared<RawPlayerData>();
            std::memcpy(&data->ActorId, input->Data.data() + input->Data.size() - 4, 4);
            data->Data = input->Data;
            DecodePlayerData(player, *data);
            if (!map) map = std::make_shared<PlayerDataMap>(*m_playerData);
            (*map)[player] = std::move(data);
            stored.push_back(player);
        } catch (const std::exception& error) {
            SimLog::Warn("Join data of player {0} are dropped: {1}", player, error.what());
        }
    }
    if (map) m_playerData = std::move(map);
    for (int player : stored) Raise(&SignalHandlers::PlayerDataSet, PlayerSlot(player));
}

void FrameCore::Simulate(const TickInputs& inputs, bool predicted) {
    ASSERT(!m_inputs, "a tick within a tick");
    Core().Number = inputs.Tick;
    m_predicted = predicted;
    m_inputs = &inputs;
    if (m_context.Scene) SceneValues::Enter(m_context.Scene);
    UpdatePlayerData();
    for (int player = 0; player < PlayerCount(); ++player) {
        const PlayerTickInput* input = RawInput(player);
        try {
            SetPlayerInput(player, input ? std::span<const std::byte>(input->Input) : std::span<const std::byte>());
        } catch (const std::exception& error) { // invalid input from another peer
            SimLog::Warn("The input of player {0} at tick {1} is dropped: {2}", player, Number(), error.what());
            SetPlayerInput(player, {});
        }
    }
    OnTickStart();
    for (const auto& system : m_context.Systems()) {
        if (!SystemIsEnabledInHierarchy(*system)) continue;
        common::ProfilerScope scope(system->Name);
        Guard(*system, [&] { system->Run(*this); });
    }
    OnTickEnd();
    m_inputs = nullptr;
}

void FrameCore::CopyFrom(const FrameCore& other) {
    ASSERT(!m_inputs && !other.m_inputs, "a frame is copied in the middle of a tick");
    m_store.CopyFrom(other.m_store);
    m_playerData = other.m_playerData;
    m_predicted = other.m_predicted;
    CopyGame(other);
}

} // namespace lockstep
