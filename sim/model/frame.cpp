#include "sim/model/frame.h"

#include <cstring>

#include "lockstep/frame/every_field.h"
#include "sim/model/casting.h"
#include "sim/model/command_setup.h"
#include "sim/model/components.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/event_buffers.h"
#include "sim/model/events.h"
#include "sim/model/falling.h"
#include "sim/model/frame_pools.h"
#include "sim/model/grassland.h"
#include "sim/model/hit_list_pool.h"
#include "sim/model/machine.h"
#include "sim/model/npc_spawn.h"
#include "sim/model/prop.h"
#include "sim/model/qrandom.h"
#include "sim/model/register_components.h"
#include "sim/model/scout.h"

namespace sim {
namespace {

FrameSharedContext::Settings WithGlobals(FrameSharedContext::Settings settings) {
    ComponentRegistry::Initialize(&RegisterComponents);
    settings.GlobalsBytes = Frame::GlobalsBytes();
    if (settings.Events.empty()) settings.Events = FrameEvents::Factories();
    return settings;
}

} // namespace

FrameContextUser::FrameContextUser(Settings settings)
    : FrameSharedContext(WithGlobals(std::move(settings))),
      m_hitLists(std::make_unique<HitListPools>(Slices().Threads())),
      m_pushedEvents(std::make_unique<EventBuffers>(Slices().Threads())) {
    CommandFactorySetup::AddCommandFactoriesUser(Commands());
}
FrameContextUser::~FrameContextUser() = default;

uint32_t Frame::GlobalsBytes() { return sizeof(Globals); }

Frame::Frame(FrameContextUser& context)
    : FrameCore(context), m_events(std::make_unique<FrameEvents>(*this)), Events(*m_events) {}
Frame::~Frame() = default;

GameStatus Frame::GameStatus() const {
    const _globals_& g = *Global();
    if (g.GameInitTick == 0) return sim::GameStatus::UnInit;
    if (g.MatchEndTick == 0) return sim::GameStatus::Matching;
    if (g.GameBanInteractTick == 0) return sim::GameStatus::Waiting;
    if (g.GameStartTick == 0) return sim::GameStatus::BanInteracting;
    if (g.GameEndTick == 0) return sim::GameStatus::Gaming;
    return sim::GameStatus::End;
}

void Frame::SetMainLinkData(int player, int64_t userId) {
    MainLink& link = Global()->MainLink;
    if (link.IsValid && link.UserId != userId) return;
    link = {PlayerSlot(player), true, userId};
}

Input* Frame::GetPlayerInput(int player) const {
    if (uint32_t(player) >= uint32_t(MaxPlayers)) throw common::ArgumentOutOfRangeError("player");
    return &reinterpret_cast<Globals*>(GameGlobals())->Inputs[size_t(player)];
}

std::optional<RuntimePlayer> Frame::GetPlayerData(int player) const {
    auto found = PlayerData().find(player);
    if (found == PlayerData().end()) return std::nullopt;
    return RuntimePlayer::FromByteArray(found->second->Data);
}

void Frame::FreePoolInsts(bool ignoreValid) {
    for (const FramePool* pool : PoolInsts) pool->Free(*this, ignoreValid);
}
int32_t Frame::SortPoolInsts(const FramePool& a, const FramePool& b) { return a.Priority - b.Priority; }

uint64_t Frame::CalculateChecksum() { return Global()->HashCode = Checksum(); }

void Frame::SerializeGlobals(StateSerializer& s) {
    static_assert(lockstep::NamesEveryField<_globals_>() && lockstep::NamesEveryField<Input>());
    auto& globals = *reinterpret_cast<Globals*>(GameGlobals());
    lockstep::Serialize(s, globals.Record);
    lockstep::Serialize(s, globals.Inputs);
}

// Worker slices can't add a missing component, so every entity must have its random generator.
void Frame::CheckState() {
    if (CountOf<QRandom>() != Store().AliveCount()) throw common::DataError("entity without a random generator");
}

void Frame::DumpGlobals(std::string& out) {
    auto& globals = *reinterpret_cast<Globals*>(GameGlobals());
    lockstep::Dump(out, "Globals", globals.Record, &Heap());
    lockstep::Dump(out, "Input", globals.Inputs, &Heap());
}

void Frame::SetPlayerInput(int player, std::span<const std::byte> bytes) {
    Input input;
    if (!bytes.empty()) {
        BitPacker stream(bytes);
        try {
            StateSerializer s(stream, &Heap());
            lockstep::Serialize(s, input);
            input.ADirection = Bounded(input.ADirection);
            input.MDirection = Bounded(input.MDirection);
        } catch (const std::exception& error) {
            SimLog::Warn("Input of player {0} dropped: {1}", player, error.what());
            input = {};
        }
    }
    *GetPlayerInput(player) = input;
}

void Frame::DecodePlayerData(int, const RawPlayerData& data) {
    // 16 bytes of player data, then at least the 4 bytes of the sender's actor number.
    if (data.Data.size() < 20) throw common::DataError("join data are too short");
    RuntimePlayer::FromByteArray(data.Data);
}

// Handlers in the last system may have pushed more events: none may remain queued for the next tick.
void Frame::OnTickEnd() { Context().PushedEvents().RaiseAll(*this); }
// Events pushed before the resync belong to the discarded state.
void Frame::OnResync() { Context().PushedEvents().Clear(); }

// Worker slices draw from their entity's own generator and can't add one, so every entity gets it on creation.
void Frame::OnEntityCreated(EntityHandle entity) { Set(entity, QRandom::SeedFor(*this, entity)); }

} // namespace sim
