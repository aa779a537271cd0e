#include "lockstep/session/sim_game.h"

#include "common/format.h"
#include "lockstep/frame/sim_log.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/raised_events.h"

namespace lockstep {

SimGame::SimGame(std::unique_ptr<FrameSharedContext> context, FrameFactory makeFrame,
                 std::span<const std::byte> snapshot)
    : m_context(std::move(context)), m_makeFrame(std::move(makeFrame)), m_verified(m_makeFrame(*m_context)) {
    m_verified->Start();
    if (!snapshot.empty()) {
        m_verified->Deserialize(snapshot);
        m_verified->OnResync();
        DropEvents();
    }
    m_firstKeyTick = m_verified->Number();
}

SimGame::~SimGame() = default;

void SimGame::SendCommand(CommandBase& command) {
    if (!LocalPlayers().empty()) SendCommand(LocalPlayers().front(), command);
}

void SimGame::SendCommand(PlayerSlot player, CommandBase& command) {
    CommandBase* const commands[] = {&command};
    m_session->SendData(player, m_context->Commands().Encode(commands), true);
}

void SimGame::SendPlayerData(PlayerSlot player, std::span<const std::byte> data) {
    m_session->SendData(player, {data.begin(), data.end()}, false);
}

void SimGame::SetPredictionArea(FixedVector3 center, FixedNum radius) {
    m_context->PredictionCenter = center;
    m_context->PredictionRadius = radius;
}

void SimGame::Update(int64_t microseconds) {
    m_session->Advance(microseconds);
    if (m_stopped || !m_session->HasStarted()) return;
    if (!m_isAnnounced) {
        m_isAnnounced = true;
        SimEventDispatcher::Deliver(GameStartCallback{*this});
    }
    if (m_hasJumped) {
        m_hasJumped = false;
        SimEventDispatcher::Deliver(GameResyncCallback{*this});
    }
    // A handler may stop or pause the game after any tick.
    int ticks = 0;
    while (!m_stopped && !m_session->Paused && ticks < m_ticksPerUpdate) {
        const TickInputs* inputs = m_session->NextVerified();
        if (!inputs) break;
        SimulateVerified(*inputs);
        ++ticks;
    }
    m_session->CatchingUp = ticks == m_ticksPerUpdate;
    m_ticksPerUpdate = m_session->CatchingUp ? std::min(2 * m_ticksPerUpdate, MaxTicksPerUpdate) : MinTicksPerUpdate;
    if (!m_stopped && !m_session->Paused) Predict();
    if (!m_stopped) SimEventDispatcher::Deliver(UpdateViewCallback{*this});
}

void SimGame::SimulateVerified(const TickInputs& inputs) {
    ASSERT(inputs.Tick == m_verified->Number() + 1, "a tick is skipped, or simulated twice");
    m_verified->Simulate(inputs, false);
    int interval = m_context->Config().Session.ChecksumInterval;
    if (interval > 0 && inputs.Tick % interval == 0) {
        uint64_t checksum = m_verified->CalculateChecksum();
        if (m_keepsChecksumFrames) {
            if (!m_checksumFrame) m_checksumFrame = m_makeFrame(*m_context);
            LogDifference(*m_verified);
            if (m_checksumFrame->Number() <= inputs.Tick) m_checksumFrame->CopyFrom(*m_verified);
        }
        m_session->OnChecksum(inputs.Tick, checksum);
    }
    DeliverEvents();
    for (; m_firstKeyTick <= inputs.Tick; ++m_firstKeyTick)
        if (!m_keys.empty()) m_keys.pop_front();
}

// A misprediction causes a rollback: the prediction restarts from a copy of the verified frame.
void SimGame::Predict() {
    int verified = m_session->VerifiedTick(), last = m_session->PredictTo();
    bool wrong = m_session->TakeMisprediction();
    if (last <= verified) {
        m_isPredicting = false;
        m_predictedEvents.Clear();
        return;
    }
    int age = m_context->Config().Session.PredictionAge;
    if (!m_isPredicting || wrong || m_predicted->Number() <= verified ||
        (age > 0 && verified - m_predictedFrom >= age)) {
        if (!m_predicted) m_predicted = m_makeFrame(*m_context);
        m_predicted->CopyFrom(*m_verified);
        m_predictedFrom = verified;
        m_isPredicting = true;
        m_predictedEvents.Begin();
    }
    for (int tick = m_predicted->Number() + 1; tick <= last && !m_stopped; ++tick) {
        const TickInputs& inputs = m_session->Predict(tick);
        if (m_predictionHook) m_predictionHook(*m_predicted, inputs);
        m_predicted->Simulate(inputs, true);
        DeliverEvents();
    }
    m_predictedEvents.End();
}

void SimGame::DeliverEvents() {
    DispatchEvents(m_context->Events(), [this](SimEventBase& event) {
        if (m_stopped || !IsDue(event)) return;
        event.Driver = this;
        SimEventDispatcher::Deliver(event);
    });
}

// A tick may be predicted several times, but each of its events is delivered once. Synced events wait for the verified
// tick. Others are delivered from predicted ticks if DeliversPredictions is set; if not, only those with a FeedbackKey
// are. Equal events of one tick count as one, unless they are synced.
bool SimGame::IsDue(const SimEventBase& event) {
    const bool isVerified = m_session->IsVerified(event.Tick);
    if (HasFlag(event.Flags, SimEventFlags::Synced)) return isVerified;
    if (m_context->Config().Session.DeliversPredictions) return IsNew(event);
    const uint64_t key = m_feedbackKey ? m_feedbackKey(event) : 0;
    if (!isVerified) return key != 0 && m_predictedEvents.IsNew(key, event.Tick);
    return IsNew(event) && !(key != 0 && m_predictedEvents.TakeVerified(key, event.Tick));
}

void SimGame::DropEvents() { lockstep::DropEvents(m_context->Events()); }

bool SimGame::IsNew(const SimEventBase& event) {
    int index = event.Tick - m_firstKeyTick;
    if (index < 0) return true; // raised between ticks on the verified frame
    if (size_t(index) >= m_keys.size()) m_keys.resize(size_t(index) + 1);
    std::vector<EventKey>& keys = m_keys[size_t(index)];
    EventKey key{event.Id, event.GetHashCode()};
    if (std::find(keys.begin(), keys.end(), key) != keys.end()) return false;
    keys.push_back(key);
    return true;
}

// After a desync the tick that was wrong comes again, from a snapshot.
void SimGame::LogDifference(FrameCore& right) {
    if (!m_checksumFrame || m_checksumFrame->Number() != right.Number()) return;
    if (std::string difference = m_checksumFrame->FirstDifference(right); !difference.empty())
        SimLog::Error("The state of tick {0} was wrong: {1}", right.Number(), difference);
}

int SimGame::LoadSnapshot(std::span<const std::byte> snapshot, int first, int last) {
    std::unique_ptr<FrameCore> loaded = m_makeFrame(*m_context);
    loaded->Deserialize(snapshot);
    if (loaded->Number() < first || loaded->Number() > last)
        throw common::DataError(common::Format("its tick {0} is out of the expected range", loaded->Number()));
    LogDifference(*loaded);
    m_verified->CopyFrom(*loaded);
    m_verified->OnResync();
    m_isPredicting = false;
    m_predictedEvents.Clear();
    m_hasJumped = true;
    // Ticks after the snapshot may run a second time here. Their events are delivered again: the ones before may have
    // been wrong, and the end of the match may have been missed.
    m_keys.clear();
    m_firstKeyTick = m_verified->Number() + 1;
    DropEvents();
    return m_verified->Number();
}

} // namespace lockstep
