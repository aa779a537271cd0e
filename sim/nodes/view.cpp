/*
 * Graph action nodes that turn wired inputs and configured fields into notifications. When a chain
 * reaches a node, its Do resolves the values, usually with the field as fallback for the input
 * port. It then pushes an event for the view, calls a function that raises events in graphs, or
 * writes to the log. Nodes that send effects may first draw an instance id from the counter in an
 * entity's EffectContainer, so running them advances that counter in the frame. SdLog and
 * SdLogVector share the writing code of SdLogLines.
 */
#include "common/text.h"
#include "sim/combat/combat_signals_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "sim/model/bullet.h"
#include "sim/model/effect.h"
#include "sim/model/frame.h"
#include "sim/model/harm.h"
#include "sim/model/log_utils.h"
#include "sim/model/shake.h"
#include "sim/model/weapon.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/effect_util.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/weapon_config.h"

// Graph nodes that notify the view or other graphs, or write to the log. They don't change the simulation themselves.
namespace sim::nodes {

namespace {

using EntityCommandBufferSystem::PushEvent;

// Returns `skin`, or the character's skin if that is 0.
int32_t SkinOr(int32_t skin, const Frame& frame, EntityHandle entity) {
    // A nonzero skin skips the lookup, so an explicit choice wins over the character's own skin.
    // If the skin is 0 and the entity has no Avatar, the result stays 0.
    const Avatar* avatar = skin == 0 ? frame.TryGet<Avatar>(entity) : nullptr;
    return avatar ? avatar->SkinId : skin;
}

// Sends an effect event for the target and puts the instance id in InstId. Wire that output to
// RemoveInstId of a second node with Type Remove to address the same instance again.
struct SdEffectDispatch : SdAction {
    int32_t EffectId = 0; // 0: no effect is shown
    bool IsFollow = false;
    SdIn<SdPortInt> InputEffectId;
    SdIn<SdPortEntity> Target;
    SdIn<SdPortEntity> Source; // selects the skin; default: the target
    EffectEventType Type = EffectEventType::Auto;
    EffectVisibleType Visible{};
    SdIn<SdPortV3> Point; // default: the target's position
    bool IsLocal = false; // Point is in the target's local space
    SdIn<SdPortV2> Direction;
    SdIn<SdPortInt> RemoveInstId; // effect instance to remove, if Type is Remove
    SdOut<SdPortInt> InstId;
    SdIn<SdPortEntity> Extra;
    int32_t SkinId = 0;
    SdIn<SdPortInt> InputSkinId;
    SD_NODE(SdEffectDispatch, SdAction, EffectId, IsFollow, InputEffectId, Target, Source, Type, Visible, Point,
            IsLocal, Direction, RemoveInstId, InstId, Extra, SkinId, InputSkinId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdEffectDispatch Execute");
        Frame& frame = context.F;
        int32_t effect = InputEffectId.Or(EffectId);
        // Leaves before an id is drawn, so the target's counter doesn't move and InstId isn't
        // written.
        if (effect == 0) return;
        EntityHandle target = Target.OrIfNone(context.Entity);
        // A removal has to name the id that the effect was started with, so it takes the wired
        // one. Other types draw a new id, which increments the target's counter: if that stood at
        // 4, this instance becomes 5. The draw needs an EffectContainer on the target.
        int32_t instId =
            Type == EffectEventType::Remove ? RemoveInstId.Value() : CommonUtils::EffectInstId(frame, target);
        InstId = instId;
        FixedVector3 point = Point.Value();
        // A local point is an offset from the target's pose at this tick, so the target needs a
        // Pose3D. For an unrotated target at (10, 0, 0), the offset (0, 1, 2) becomes (10, 1, 2).
        if (IsLocal) point = frame.Get<Pose3D>(target).TransformPoint(point);
        // A source that isn't a character has no skin to offer, so the lookup then uses the
        // target.
        EntityHandle wearer = frame.Has<Avatar>(Source.Value()) ? Source.Value() : target;
        // The input port and SkinId are tried before the wearer, whose skin counts only if they
        // give 0.
        EffectUtil::DispatchEvent(frame, target, effect, SkinOr(InputSkinId.Or(SkinId), frame, wearer), Type, instId,
                                  IsFollow ? 1 : -1, Visible, FromXZ(Direction.Value()), point, Extra.Value());
    }
};

// Shows a warning at a position that is about to become dangerous.
struct SdEffectWarn : SdAction {
    int32_t DefaultEffectId = 8999;
    FixedVector3 DefaultScale = FixedVector3::One();
    FixedNum DefaultTime = 5; // seconds
    SdIn<SdPortInt> EffectId;
    SdIn<SdPortV3> Position; // if not wired, nothing is shown
    SdIn<SdPortV3> Scale;
    SdIn<SdPortFP> Duration;
    int32_t SkinId = 0;
    SdIn<SdPortInt> InputSkinId;
    SD_NODE(SdEffectWarn, SdAction, DefaultEffectId, DefaultScale, DefaultTime, EffectId, Position, Scale, Duration,
            SkinId, InputSkinId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdEffectWarn Execute");
        // Returning here also leaves the effect id counter untouched.
        if (!Position) return;
        EffectInst effect;
        effect.EffectId = EffectId.Or(DefaultEffectId);
        effect.SkinId = SkinOr(InputSkinId.Or(SkinId), context.F, context.Entity);
        // The id comes from the counter of the entity that runs the graph, as this node has no
        // target port. There is no output for it either, so the graph can't use this node's id to
        // remove the warning early; Duration sets how long it lasts.
        effect.SrcInstId = CommonUtils::EffectInstId(context.F, context.Entity);
        effect.Position = Position.Value();
        PushEvent<EventWarnEffect>(context.F, context.Entity, effect, Scale.Or(DefaultScale), Duration.Or(DefaultTime));
    }
};

// Sends the steal event with an effect that starts at Point and faces the target. TargetPos is
// handed on as it is and plays no part in the direction.
struct SdStealEffectDispatch : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV3> Point; // default: the target's position
    SdIn<SdPortV3> TargetPos;
    int32_t EffectId = 0;
    SdIn<SdPortInt> InputEffectId;
    int32_t SkinId = 0;
    SdIn<SdPortInt> InputSkinId;
    SD_NODE(SdStealEffectDispatch, SdAction, Target, Point, TargetPos, EffectId, InputEffectId, SkinId, InputSkinId)

    void Do(const SdContext& context) override {
        EntityHandle target = Target.Or(context.Entity);
        // Read even if Point is wired, because the direction below needs the target's position
        // too.
        FixedVector3 place = context.F.Get<Pose3D>(target).Position;
        EffectInst effect;
        effect.EffectId = InputEffectId.Or(EffectId);
        effect.SkinId = SkinOr(InputSkinId.Or(SkinId), context.F, target);
        effect.SrcInstId = CommonUtils::EffectInstId(context.F, target);
        effect.Position = Point.Or(place);
        // Points from the effect to the target. With Point at (0, 0, 0) and the target at (4, 0,
        // 0), the difference (4, 0, 0) is normalized to (1, 0, 0).
        effect.Direction = (place - effect.Position).Normalized();
        PushEvent<EventOnStealProp>(context.F, target, effect, TargetPos.Value());
    }
};

// Plays or stops the effects of the entity's model with this trigger id. An id below 1 is ignored.
struct SdTriggerEffect : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> TriggerID;
    SdIn<SdPortBool> Enable;
    int32_t DefaultID = 0;
    bool DefaultEnable = true;
    SD_NODE(SdTriggerEffect, SdAction, Target, TriggerID, Enable, DefaultID, DefaultEnable)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdTriggerEffect Execute");
        // The fallback is applied before the check, so a node with neither a wired id nor a
        // configured DefaultID sends nothing.
        if (int32_t id = TriggerID.Or(DefaultID); id > 0)
            PushEvent<EventTriggerEffect>(context.F, Target.OrIfNone(context.Entity), id, Enable.Or(DefaultEnable));
    }
};

// Sets a parameter of the animators of the entity's model with this trigger id. An id below 1 is ignored.
struct SdTriggerAnimator : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> TriggerID;
    SdIn<SdPortInt> ParamIndex;
    SdIn<SdPortFP> ParamValue;
    int32_t DefaultID = 0;
    sim::AcPresetFlag AcPresetFlag{}; // if set, the view uses these preset parameters, not ParamIndex
    int32_t DefaultIndex = 0;
    // A whole number, so a fractional default isn't possible; fractions have to come through
    // ParamValue.
    int32_t DefaultValue = 0;
    SD_NODE(SdTriggerAnimator, SdAction, Target, TriggerID, ParamIndex, ParamValue, DefaultID, AcPresetFlag,
            DefaultIndex, DefaultValue)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdTriggerAnimator Execute");
        // The event carries the parameter index and the preset flags in one integer: the index in
        // the low 6 bits, the flags above them. Index 3 with flag value 2 gives 3 | 2 << 6 = 3 |
        // 128 = 131. The index must stay within 0 to 63, or its bits mix with the flags. Whoever
        // reads the event has to split it in the same way, so change the shift on both sides
        // together.
        if (int32_t id = TriggerID.Or(DefaultID); id > 0)
            PushEvent<EventTriggerAnimator>(context.F, Target.OrIfNone(context.Entity), id,
                                            ParamIndex.Or(DefaultIndex) | int32_t(AcPresetFlag) << 6,
                                            ParamValue.Or(DefaultValue));
    }
};

// Plays a clip of the animations of the entity's model with this trigger id. An id below 1 is ignored.
struct SdTriggerAnimation : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> TriggerID;
    SdIn<SdPortInt> AnimIndex;
    SdIn<SdPortBool> StopAtEnd;
    int32_t DefaultID = 0;
    int32_t DefaultIndex = 0;
    bool DefaultStopAtEnd = false;
    SD_NODE(SdTriggerAnimation, SdAction, Target, TriggerID, AnimIndex, StopAtEnd, DefaultID, DefaultIndex,
            DefaultStopAtEnd)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdTriggerAnimation Execute");
        if (int32_t id = TriggerID.Or(DefaultID); id > 0)
            PushEvent<EventTriggerAnimation>(context.F, Target.OrIfNone(context.Entity), id, AnimIndex.Or(DefaultIndex),
                                             StopAtEnd.Or(DefaultStopAtEnd));
    }
};

// Sends an animator event whose contents come from the fields alone; only the target can be wired.
struct SdAnimatorDispatch : SdAction {
    int32_t AnId = 0; // 0: ignored
    int32_t Type = 0;
    FixedNum Value;
    bool IsClose = false;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdAnimatorDispatch, SdAction, AnId, Type, Value, IsClose, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAnimatorDispatch Execute");
        // Only 0 is filtered here, whereas the trigger nodes above drop negative ids too.
        if (AnId != 0)
            PushEvent<EventAnimatorEvent>(context.F, Target.OrIfNone(context.Entity), AnId, Type, Value, IsClose);
    }
};

// Requests a vibration for the entity that runs the graph. There are no input ports, so a graph
// that needs different strengths needs one node for each.
struct SdTriggerVibration : SdAction {
    sim::VibrateParam VibrateParam{};
    sim::VibrateType VibrateType = sim::VibrateType::Simple;
    // The values go into the event unchanged, so the graph has to keep to this range.
    FixedNum Intensity, Sharpness; // 0 to 1
    FixedNum Duration;             // ignored by the client
    SD_NODE(SdTriggerVibration, SdAction, VibrateParam, VibrateType, Intensity, Sharpness, Duration)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdTriggerVibration Execute");
        PushEvent<EventTriggerVibration>(context.F, context.Entity, VibrateParam, VibrateType, Intensity, Sharpness,
                                         Duration);
    }
};

// Sends a camera shake with its receivers, place and range; the type, time, amount and speed
// travel together as a ShakeInfo.
struct SdTriggerCameraShake : SdAction {
    FixedVector3 ShakePos; // zero: only allowed for ShakeReceiver::Self
    SdIn<SdPortV3> InputShakePos;
    sim::ShakeReceiver ShakeReceiver = sim::ShakeReceiver::Self;
    FixedNum ShakeRange = 10;
    sim::ShakeType ShakeType{};
    FixedNum ShakeTime = FixedNum::Half(); // seconds
    FixedNum ShakeAmount = 1;
    FixedNum ShakeSpeed;
    SD_NODE(SdTriggerCameraShake, SdAction, ShakePos, InputShakePos, ShakeReceiver, ShakeRange, ShakeType, ShakeTime,
            ShakeAmount, ShakeSpeed)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdTriggerCameraShake Execute");
        FixedVector3 point = InputShakePos.Or(ShakePos);
        // A zero vector stands for "no position", whether it comes from the port or the field. A
        // shake for Self is still sent then, while one for other receivers is dropped. A wired
        // point that happens to be exactly (0, 0, 0) is treated the same way.
        if (point == FixedVector3() && ShakeReceiver != sim::ShakeReceiver::Self) return;
        PushEvent<EventTriggerCameraShake>(context.F, context.Entity, ShakeReceiver, point, ShakeRange,
                                           ShakeInfo{ShakeType, ShakeTime, ShakeAmount, ShakeSpeed});
    }
};

// Requests a screen colour for the target. It is raised directly on the frame's Events, not
// through PushEvent as in other nodes here.
struct SdSplashScreen : SdAction {
    FixedVector3 Color = FixedVector3::One(); // red, green and blue
    SdIn<SdPortV3> InputColor;
    int32_t Duration = 3; // ticks
    SdIn<SdPortInt> InputDuration;
    // Half divided by 2 gives 0.25, computed in fixed point without a floating-point literal.
    FixedNum A = FixedNum::Half() / 2; // alpha
    SdIn<SdPortFP> InputA;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdSplashScreen, SdAction, Color, InputColor, Duration, InputDuration, A, InputA, Target)

    void Do(const SdContext& context) override {
        context.F.Events.SplashScreen(Target.OrIfNone(context.Entity), InputColor.Or(Color), InputA.Or(A),
                                      InputDuration.Or(Duration));
    }
};

// Sends Key for the target. The key isn't interpreted here, and 0 is sent like other values.
struct SdDispatchUIEvent : SdAction {
    int32_t Key = 0;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdDispatchUIEvent, SdAction, Key, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchUIEvent Execute");
        PushEvent<EventUIEvent>(context.F, Target.Or(context.Entity), Key);
    }
};

// Sends the text index together with the entity that runs the graph. Unlike in SdDispatchUIEvent,
// no port can choose another entity.
struct SdDispatchVersusTxtEvent : SdAction {
    int32_t TxtIndex = 0;
    SD_NODE(SdDispatchVersusTxtEvent, SdAction, TxtIndex)

    void Do(const SdContext& context) override {
        ProfilerScope scope("DispatchVersusTxtEvent Execute");
        context.F.Events.OnVersusTxt(TxtIndex, context.Entity);
    }
};

// Runs the target's SdGameEvent nodes with this name, before the chain continues.
struct SdDispatchGameEvent : SdAction {
    std::string KeyName;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdDispatchGameEvent, SdAction, KeyName, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchGameEvent Execute");
        // Nodes after this one already see what those event nodes changed in the frame.
        SdGameEvent::ExecuteEvent(context.F, Target.Or(context.Entity), KeyName, false);
    }
};

// Triggers the events of a melee hit, in the graphs of Source and Target, for a hit that this graph performs.
struct SdDispatchMeleeHit : SdAction {
    int32_t WeaponId = 0;
    SdIn<SdPortInt> InputWeaponId;
    SdIn<SdPortBool> IsChargeAttack;
    SdNeeded<SdPortV2> Direction;
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SdIn<SdPortEntity> Source, Target;
    SD_NODE(SdDispatchMeleeHit, SdAction, WeaponId, InputWeaponId, IsChargeAttack, Direction, HarmInfo, Source, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchMeleeHit Execute");
        EntityHandle source = Source.Or(context.Entity), target = Target.Or(context.Entity);
        // Both ends default to the entity that runs the graph, so at least one must be wired to
        // another entity; otherwise nothing happens. An entity can't hit itself through this node.
        if (source != target)
            CombatSignalsUtils::OnMeleeHit(context.F, source, target, InputWeaponId.Or(WeaponId),
                                           IsChargeAttack.Value(), HarmInfo.Value(), Direction.Value());
    }
};

// Triggers SdOnMeleeAttackEvent, for a melee attack that this graph performs.
struct SdDispatchOnMeleeAttack : SdAction {
    SdNeeded<SdPortInt> WeaponId;
    SdIn<SdPortBool> IsChargeAttack;
    SdIn<SdPortV2> Direction;
    SdIn<SdPortObj<sim::HarmInfo>> HarmInfo; // not used; for graph editors
    SdIn<SdPortEntity> Target;
    SD_NODE(SdDispatchOnMeleeAttack, SdAction, WeaponId, IsChargeAttack, Direction, HarmInfo, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchOnMeleeAttack Execute");
        // An unwired direction becomes (1, 1), which is neither zero nor of unit length.
        SdOnMeleeAttackEvent::ExecuteEvent(context.F, Target.Or(context.Entity), WeaponId.Value(),
                                           Direction.Or(FixedVector2{1, 1}), IsChargeAttack.Value());
    }
};

// Tells the view that Source attacks Target, as for the arc of an electric weapon.
struct SdDispatchOtherAttack : SdAction {
    SdIn<SdPortEntity> Source, Target;
    SD_NODE(SdDispatchOtherAttack, SdAction, Source, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchOtherAttack Execute");
        // Either end defaults to the entity that runs the graph, so wiring Target alone describes
        // an attack by that entity.
        PushEvent<EventOtherAttackEvent>(context.F, Source.Or(context.Entity), Target.Or(context.Entity));
    }
};

// Triggers the events of a bullet hit, in the graphs of shooter and target, for a hit that this graph performs.
struct SdDispatchProjectileHit : SdAction {
    SdIn<SdPortEntity> Bullet, Source, Target;
    SD_NODE(SdDispatchProjectileHit, SdAction, Bullet, Source, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdDispatchProjectileHit Execute");
        EntityHandle bullet = Bullet.Or(context.Entity), target = Target.Or(context.Entity);
        // The bullet defaults to the running entity, so Bullet may stay unwired only in a bullet's
        // own graph. Source serves just for this comparison, which stops a shooter from hitting
        // itself; it isn't passed on to the calls below.
        if (!context.F.Has<sim::Bullet>(bullet) || Source.Or(context.Entity) == target) return;
        // The general hit handling runs first and SdBeingHitEvent after it, so graphs that react
        // to the latter see a frame in which the former is done.
        CombatSignalsUtils::OnBulletHit(context.F, bullet, target);
        SdBeingHitEvent::ExecuteEvent(context.F, bullet, target);
    }
};

// Writes up to three log lines, each with a text and two values. Blank texts are skipped.
struct SdLogLines : SdAction {
    std::string InfoStr, WarnStr, ErrorStr;
    // Declares the texts once for the derived nodes. This base has no Do; they convert their
    // inputs and call Write.
    SD_FIELDS(SdAction, InfoStr, WarnStr, ErrorStr)

    template <class A, class B>
    void Write(const SdContext& context, const A& a, const B& b) const {
        int32_t tick = context.F.Number();
        // The three texts are tested separately, so one node can write at several levels in the
        // same tick, with the same two values on each line.
        if (!common::IsBlank(InfoStr)) LogUtils::Info(tick, InfoStr, a, b);
        if (!common::IsBlank(WarnStr)) LogUtils::Warn(tick, WarnStr, a, b);
        if (!common::IsBlank(ErrorStr)) LogUtils::Error(tick, ErrorStr, a, b);
    }
};
// Logs an integer and a fixed-point number.
struct SdLog : SdLogLines {
    SdIn<SdPortInt> InputInt;
    SdIn<SdPortFP> InputFP;
    SD_NODE(SdLog, SdLogLines, InputInt, InputFP)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdLog Execute");
        // An unwired port is logged as empty text, which keeps it distinct from a wired port that
        // holds 0.
        Write(context, InputInt ? std::to_string(InputInt.Value()) : std::string(),
              InputFP ? ToText(InputFP.Value()) : std::string());
    }
};
// Logs a 2D and a 3D vector. Both are passed on whether or not they are wired, so the log doesn't
// show the difference as SdLog does.
struct SdLogVector : SdLogLines {
    SdIn<SdPortV2> V2;
    SdIn<SdPortV3> V3;
    SD_NODE(SdLogVector, SdLogLines, V2, V3)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdLogVector Execute");
        Write(context, V2.Value(), V3.Value());
    }
};

// Logs the muzzle position of the current weapon, and the values that it is computed from.
struct SdLogMuzzleInfo : SdAction {
    SD_NODE(SdLogMuzzleInfo, SdAction)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdLogMuzzleInfo Execute");
        Frame& frame = context.F;
        // The entity needs a Pose3D here and an Avatar below, so this node belongs in the graphs
        // of characters.
        const Pose3D& pose = frame.Get<Pose3D>(context.Entity);
        int32_t weaponId = WeaponUtils::Weapon(frame, context.Entity).WeaponId;
        FixedVector3 own = AvatarConfig::GetLaunchPoint(frame.Get<Avatar>(context.Entity).AvatarId, weaponId);
        FixedVector3 weapon = WeaponConfig::GetData(weaponId).LaunchPoint;
        // Both launch points are offsets in the character's local space, so they are added before
        // the pose is applied. With own (0, 1, 0), weapon (0, 0, 1) and an unrotated character at
        // (10, 0, 0), the muzzle is at (10, 1, 1).
        LogUtils::Error(frame.Number(), pose.Position, own, weapon, pose.TransformPoint(own + weapon));
    }
};

} // namespace
} // namespace sim::nodes
