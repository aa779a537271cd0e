#include "sim/graphs/events_plain.h"
#include "sim/model/bullet.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/frame.h"
#include "sim/model/log_utils.h"
#include "sim/model/missile.h"

// State-graph events for scouts, channelling, zones that delete projectiles, and props.
namespace sim {
namespace nodes {
namespace {

struct OnScoutEvent : SdEvent {
    SdVarKey KeyName;
    SdOut<SdPortEntity> Source;
    SdOut<SdPortV3> V3;
    SD_NODE(OnScoutEvent, SdEvent, KeyName, Source, V3)
};
struct OnScoutTargetsEvent : SdEvent {
    SdVarKey KeyName;
    SdOut<SdPortList> Entities;
    SdOut<SdPortV3> V3;
    SD_NODE(OnScoutTargetsEvent, SdEvent, KeyName, Entities, V3)
};

// Continues with Finish or Interrupt, never with Next.
struct SdOnCastingEnd : SdEvent {
    SdLink Finish, Interrupt;
    SdOut<SdPortInt> ID;
    SD_NODE(SdOnCastingEnd, SdEvent, Finish, Interrupt, ID)
    bool IsFinish = false;
    SdLink Execute(const SdContext&) override { return IsFinish ? Finish : Interrupt; }
};

// An event of a zone that deletes projectiles. KeyName selects zones by their key; a node or a zone without a key
// matches all.
struct ZoneEvent : SdEvent {
    SdVarKey KeyName;
    SdOut<SdPortInt> OutputInstId;
    SdOut<SdPortV3> OutputV3;

    bool Fits(const DeleteFlyerData& zone) const {
        int32_t key = KeyName.Key();
        return key < 1 || zone.KeyInt < 1 || key == zone.KeyInt;
    }
    void Set(const DeleteFlyerData& zone) const {
        OutputInstId = zone.InstId;
        OutputV3 = zone.V3;
    }
};
struct OnAddDeleteFlyerEvent : ZoneEvent {
    SdLink Add, Refresh;
    SD_NODE(OnAddDeleteFlyerEvent, ZoneEvent, KeyName, OutputInstId, OutputV3, Add, Refresh)
    bool IsRefresh = false;
    SdLink Execute(const SdContext& context) override {
        (IsRefresh ? Refresh : Add).Execute(context);
        return SdEvent::Execute(context);
    }
};
struct OnRemoveDeleteFlyerEvent : ZoneEvent {
    SD_NODE(OnRemoveDeleteFlyerEvent, ZoneEvent, KeyName, OutputInstId, OutputV3)
};

struct OnDeleteFlyerEvent : SdEvent {
    SdOut<SdPortV3> OutputV3;
    SdOut<SdPortInt> OutputBulletId;
    SdLink DeleteBullet, DeleteMissile;
    bool IsTest = true; // logs the position
    SD_NODE(OnDeleteFlyerEvent, SdEvent, OutputV3, OutputBulletId, DeleteBullet, DeleteMissile, IsTest)
    EntityHandle Flyer;
    FixedVector3 At, Center;

    SdLink Execute(const SdContext& context) override {
        OutputV3 = At;
        if (IsTest) {
            FixedVector2 offset{At.X - Center.X, At.Z - Center.Z};
            LogUtils::Error("OnDeleteFlyerEvent Execute", Center, At, offset.Length());
        }
        if (const auto* bullet = context.F.TryGet<Bullet>(Flyer)) {
            OutputBulletId = bullet->BulletId;
            DeleteBullet.Execute(context);
        } else if (context.F.Has<Missile>(Flyer)) {
            DeleteMissile.Execute(context);
        }
        return SdEvent::Execute(context);
    }
};

struct OnPickPropEvent : SdEvent {
    SdOut<SdPortInt> PropId, Level;
    SD_NODE(OnPickPropEvent, SdEvent, PropId, Level)
};
struct OnStealPropEvent : SdEvent {
    SdOut<SdPortInt> PropId;
    SD_NODE(OnStealPropEvent, SdEvent, PropId)
};

} // namespace
} // namespace nodes

void OnScoutEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle source, int32_t key, FixedVector3 v3) {
    StateDevSystem::ExecuteEventIf<nodes::OnScoutEvent>(
        frame, entity, [&](const auto& node) { return node.KeyName.Key() == key; },
        [&](auto& node) {
            node.Source = source;
            node.V3 = v3;
        });
}
void OnScoutTargetsEvent::ExecuteEvent(Frame& frame, EntityHandle source, const std::vector<EntityHandle>& list,
                                       int32_t key, FixedVector3 v3) {
    StateDevSystem::ExecuteEventIf<nodes::OnScoutTargetsEvent>(
        frame, source, [&](const auto& node) { return node.KeyName.Key() == key; },
        [&](auto& node) {
            if (node.Entities) node.Entities->template Fill<EntityHandle>() = list;
            node.V3 = v3;
        });
}
void SdOnCastingEnd::On(Frame& frame, EntityHandle entity, int32_t id, bool isFinish) {
    StateDevSystem::ExecuteEvent<nodes::SdOnCastingEnd>(frame, entity, [&](auto& node) {
        node.ID = id;
        node.IsFinish = isFinish;
    });
}
void OnAddDeleteFlyerEvent::ExecuteEvent(Frame& frame, EntityHandle entity, DeleteFlyerData data, bool isRefresh) {
    ProfilerScope scope("OnAddDeleteFlyerEvent ExecuteEvent");
    StateDevSystem::ExecuteEventIf<nodes::OnAddDeleteFlyerEvent>(
        frame, entity, [&](const auto& node) { return node.Fits(data); },
        [&](auto& node) {
            node.Set(data);
            node.IsRefresh = isRefresh;
        });
}
void OnRemoveDeleteFlyerEvent::ExecuteEvent(Frame& frame, EntityHandle entity, DeleteFlyerData data) {
    ProfilerScope scope("OnRemoveDeleteFlyerEvent ExecuteEvent");
    StateDevSystem::ExecuteEventIf<nodes::OnRemoveDeleteFlyerEvent>(
        frame, entity, [&](const auto& node) { return node.Fits(data); }, [&](auto& node) { node.Set(data); });
}
void OnDeleteFlyerEvent::ExecuteEvent(Frame& frame, EntityHandle entity, EntityHandle target, FixedVector3 v3,
                                      DeleteFlyerData data) {
    ProfilerScope scope("OnDeleteFlyerEvent ExecuteEvent");
    StateDevSystem::ExecuteEvent<nodes::OnDeleteFlyerEvent>(frame, entity, [&](auto& node) {
        node.Flyer = target;
        node.At = v3;
        node.Center = data.V3;
    });
}
void OnPickPropEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t id, int32_t level) {
    StateDevSystem::ExecuteEvent<nodes::OnPickPropEvent>(frame, entity, [&](auto& node) {
        node.PropId = id;
        node.Level = level;
    });
}
void OnStealPropEvent::ExecuteEvent(Frame& frame, EntityHandle entity, int32_t id) {
    StateDevSystem::ExecuteEvent<nodes::OnStealPropEvent>(frame, entity, [&](auto& node) { node.PropId = id; });
}

} // namespace sim
