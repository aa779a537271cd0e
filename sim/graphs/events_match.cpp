#include "sim/graphs/events_plain.h"
#include "sim/model/frame.h"
#include "sim/model/frame_events.h"
#include "sim/model/game_status.h"
#include "sim/model/state_dev.h"
#include "sim/tables/challenge_config.h"

// State-graph events for the match and its modes, and SdGameEvent, which is selected by name.
SD_PLAIN_EVENT(SdRewardTargetEvent, On, "StateDevSystem SdRewardTargetEvent")

namespace sim {
namespace nodes {
namespace {

// Never triggered, but graphs may contain it.
struct SdStartEvent : SdEvent {
    SD_NODE(SdStartEvent, SdEvent)
};

struct SdGameEvent : SdEvent {
    std::string KeyName;
    SD_NODE(SdGameEvent, SdEvent, KeyName)
};

struct SdGameStatusEvent : SdEvent {
    SdLink Waiting, BanInteract, BanWaitingEnd, Start, OneTeam, ZeroTeam, End;
    SD_NODE(SdGameStatusEvent, SdEvent, Waiting, BanInteract, BanWaitingEnd, Start, OneTeam, ZeroTeam, End)
    const SdLink* Chosen = nullptr;

    void Choose(GameStatus type) {
        Chosen = type == GameStatus::Waiting          ? &Waiting
                 : type == GameStatus::BanInteracting ? &BanInteract
                 : type == GameStatus::Gaming         ? &Start
                 : type == GameStatus::End            ? &End
                                                      : nullptr;
    }
    void ChooseOther(int32_t value) {
        Chosen = value == 1 ? &BanWaitingEnd : value == 2 ? &OneTeam : value == 3 ? &ZeroTeam : nullptr;
    }
    SdLink Execute(const SdContext& context) override {
        if (Chosen) Chosen->Execute(context);
        return SdEvent::Execute(context);
    }
};

struct OnChallengeStartEvent : SdEvent {
    SdOut<SdPortInt> levelId;
    SD_NODE(OnChallengeStartEvent, SdEvent, levelId)
};
struct OnChallengeStateChangeEvent : SdEvent {
    int32_t State = 0;
    SD_NODE(OnChallengeStateChangeEvent, SdEvent, State)
};
struct OnNewbieStateChangeEvent : SdEvent {
    int32_t State = 0;
    SD_NODE(OnNewbieStateChangeEvent, SdEvent, State)
};
struct OnNewbieTipClickEvent : SdEvent {
    int32_t TextKey = 0;
    SD_NODE(OnNewbieTipClickEvent, SdEvent, TextKey)
};

struct SdOnBanFruitChange : SdEvent {
    bool isBan = false;
    SD_NODE(SdOnBanFruitChange, SdEvent, isBan)

    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("OnBanFruitChange");
        context.F.Events.FruitBanChange(isBan);
        return SdEvent::Execute(context);
    }
};

} // namespace
} // namespace nodes

namespace {

template <class Write>
void RaiseStatus(Frame& frame, const Write& write) {
    for (auto [entity, container] : frame.All<StateDevContainer>())
        StateDevSystem::ExecuteEvent<nodes::SdGameStatusEvent>(frame, entity, write);
}

} // namespace

void SdGameEvent::ExecuteEvent(Frame& frame, EntityHandle entity, std::string_view key, bool isForce) {
    ProfilerScope scope("StateDevSystem Being Game Event 2");
    StateDevSystem::ExecuteEventIf<nodes::SdGameEvent>(
        frame, entity, [&](const auto& node) { return node.KeyName == key; }, nullptr, isForce);
}

void SdGameStatusEvent::ExecuteEvent(Frame& frame, GameStatus type) {
    ProfilerScope scope("StateDevSystem Game Status Event");
    RaiseStatus(frame, [&](auto& node) { node.Choose(type); });
}
void SdGameStatusEvent::ExecuteOtherEvent(Frame& frame, int32_t tempValue) {
    ProfilerScope scope("StateDevSystem ExecuteBanWaitingEndEvent");
    RaiseStatus(frame, [&](auto& node) { node.ChooseOther(tempValue); });
}

void OnChallengeStartEvent::ExecuteEvent(Frame& frame, EntityHandle entity) {
    ProfilerScope scope("ChallengeStartEvent");
    StateDevSystem::ExecuteEvent<nodes::OnChallengeStartEvent>(
        frame, entity, [](auto& node) { node.levelId = ChallengeConfig::LevelId; });
}
void OnChallengeStateChangeEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t state) {
    StateDevSystem::ExecuteEventIf<nodes::OnChallengeStateChangeEvent>(
        frame, entity, [&](const auto& node) { return node.State == state; });
}
void OnNewbieStateChangeEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t state) {
    StateDevSystem::ExecuteEventIf<nodes::OnNewbieStateChangeEvent>(
        frame, entity, [&](const auto& node) { return node.State == state; });
}
void OnNewbieTipClickEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t textKey) {
    StateDevSystem::ExecuteEventIf<nodes::OnNewbieTipClickEvent>(
        frame, entity, [&](const auto& node) { return node.TextKey == textKey; });
}
void SdOnBanFruitChange::ExecuteEvent(Frame& frame, EntityHandle entity, bool isBan) {
    StateDevSystem::ExecuteEventIf<nodes::SdOnBanFruitChange>(frame, entity,
                                                              [&](const auto& node) { return node.isBan == isBan; });
}

} // namespace sim
