#include "engine/animation/tween.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>
#include <limits>

#include "common/asserts.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/animation/animated_value.h"
#include "engine/scene/guard.h"
#include "engine/scene/maths.h"
#include "engine/scene/object.h"

namespace engine {

using glm::vec4;
constexpr float Endless = std::numeric_limits<float>::infinity();

// The pose depends only on the time since the start, so a sequence can seek its members to any moment, even backwards.
struct Tween::State : std::enable_shared_from_this<Tween::State> {
    virtual ~State() = default;
    virtual void Begin() {}     // called once; reads the current values
    virtual void Pose(float) {} // applies the values at a time within one loop
    virtual void ToStart() {}   // back to the start, without callbacks
    virtual void ToEnd() {}     // to the end of the current loop, for endless tweens
    virtual bool IsGone() const { return (HasTarget && !Target) || (IsBound && !Bound); }

    float Total() const { return Rounds < 0 ? Endless : Wait + Length * float(Rounds); }
    void Seek(float time);
    void End(bool isComplete);
    void Rewind();

    float Length = 0, Wait = 0, Time = 0;
    int Rounds = 1, Round = 0;
    bool IsPingPong = false, IsReversed = false;
    bool IsMember = false, IsPaused = false, HasBegun = false, IsStarted = false, IsComplete = false, IsEnded = false,
         IsEnding = false;
    bool HasTarget = false, IsBound = false;
    AnyRef Target, Bound; // the tween ends when either is destroyed
    engine::Ease Easing = Ease::OutQuad;
    Curve Shape; // replaces Way if it has keys
    std::function<void()> Started, Completed, Killed;
    std::function<void(float)> Updated;
};

static auto& AllTweens = common::PerGame<std::vector<std::shared_ptr<Tween::State>>>();

static void Call(const std::function<void()>& call) {
    if (!call) return;
    std::function<void()> kept = call; // copied: it may be replaced while it runs
    try {
        kept();
    } catch (const std::exception& error) {
        common::SimLog::Error("A tween's callback: {0}", error.what());
    }
}

void Tween::State::Seek(float time) {
    if (IsEnded || IsGone()) return;
    Time = time;
    if (time < Wait && !IsStarted) return;
    if (!HasBegun) Begin();
    HasBegun = true;
    if (!IsStarted) {
        IsStarted = true;
        Call(Started);
    }
    float played = std::max(time - Wait, 0.f);
    bool isLast = Rounds >= 0 && played >= Length * float(Rounds);
    int round = isLast ? std::max(Rounds - 1, 0) : Length > 0 && Length < Endless ? int(played / Length) : 0;
    float moment = isLast || Length <= 0 ? Length : round > 0 ? played - float(round) * Length : played;
    if (round > Round && !IsPingPong) {
        Pose(Length); // passes through the end of the loop, where callbacks of a sequence may be
        if (IsEnded) return;
        ToStart();
    }
    Round = round;
    Pose(IsPingPong && round % 2 ? Length - moment : moment);
    if (IsEnded) return;
    if (Updated) {
        float total = Rounds < 0 ? Length : Length * float(Rounds);
        auto call = std::move(Updated); // it may be replaced while it runs
        Guarded("A tween's callback", [&] {
            call(total <= 0 || isLast ? 1 : Rounds < 0 ? moment / Length : played / total);
        });
        if (!Updated) Updated = std::move(call);
    }
    if (isLast && !IsComplete && !IsEnded) {
        IsComplete = true;
        Call(Completed);
    }
    if (!isLast) IsComplete = false;
}

void Tween::State::End(bool isComplete) {
    if (IsEnded || IsEnding) return;
    IsEnding = true; // prevents recursion from its callbacks
    if (isComplete && !IsComplete && !IsGone()) {
        if (Total() < Endless) {
            Seek(Total());
        } else {
            if (!HasBegun) Begin();
            HasBegun = IsComplete = true;
            ToEnd();
            Call(Completed);
        }
    }
    IsEnded = true;
    IsEnding = false;
    Call(Killed);
}

void Tween::State::Rewind() {
    if (HasBegun) ToStart();
    IsStarted = IsComplete = false;
    Round = 0;
    Time = 0;
}

void StepTweens(float seconds) {
    // Tweens started by callbacks begin in the next frame.
    for (size_t i = 0, count = AllTweens.size(); i < count; ++i) {
        std::shared_ptr<Tween::State> tween = AllTweens[i];
        if (tween->IsMember || tween->IsEnded || tween->IsPaused) continue;
        if (tween->IsGone()) {
            tween->IsEnded = true;
            continue;
        }
        Guarded("A tween", [&] { tween->Seek(tween->Time + seconds); });
        if (tween->IsComplete) tween->End(false);
    }
    std::erase_if(AllTweens, [](const auto& tween) { return tween->IsMember || tween->IsEnded; });
}

// --- Tweens of a single value

namespace {

struct ValueTween : Tween::State {
    void Begin() override {
        Start = Get();
        if (IsReversed) std::swap(Start, Goal);
    }
    void Pose(float moment) override {
        if (IsGone()) return;
        float progress = Length > 0 ? moment / Length : 1;
        progress = Shape.keys.empty() ? Eased(Easing, progress) : Shape.At(progress);
        Set(Start + (Goal - Start) * progress);
    }
    void ToStart() override { Pose(0); }
    void ToEnd() override { Pose(IsPingPong && Round % 2 ? 0 : Length); }
    virtual vec4 Get() const = 0;
    virtual void Set(vec4 value) const = 0;
    vec4 Start{0}, Goal{0};
};

struct NamedTween : ValueTween {
    AnimatedValue Value;
    bool IsGone() const override { return !Value.IsValid() || State::IsGone(); }
    vec4 Get() const override { return Value.Get(); }
    void Set(vec4 value) const override { Value.Set(value); }
};

struct WorldPositionTween : ValueTween {
    vec4 Get() const override { return vec4(static_cast<Object*>(Target.Target())->WorldPosition(), 0); }
    void Set(vec4 value) const override {
        auto* object = static_cast<Object*>(Target.Target());
        glm::vec3 at(value);
        if (object->Parent()) at = glm::vec3(glm::inverse(object->Parent()->World()) * vec4(at, 1));
        object->Position = at;
    }
};

struct AnglesTween : ValueTween { // interpolates the rotation, which takes the shorter way
    vec4 Get() const override { return vec4(0); }
    void Begin() override {
        Object* object = static_cast<Object*>(Target.Target());
        First = object->Rotation;
        if (IsReversed) std::swap(First, Last);
        Goal = vec4(1);
    }
    void Set(vec4 progress) const override {
        glm::quat end = glm::dot(First, Last) < 0 ? -Last : Last;
        static_cast<Object*>(Target.Target())->Rotation = glm::normalize(glm::slerp(First, end, progress.x));
    }
    glm::quat First{1, 0, 0, 0}, Last{1, 0, 0, 0};
};

struct OwnTween : ValueTween {
    std::function<vec4()> GetIt;
    std::function<void(vec4)> SetIt;
    vec4 Get() const override { return GetIt(); }
    void Set(vec4 value) const override { SetIt(value); }
};

template <class T>
Tween Started(std::shared_ptr<T> state, vec4 to, float seconds) {
    state->Goal = to;
    state->Length = std::max(seconds, 0.f);
    AllTweens.push_back(state);
    return Tween(std::move(state));
}

template <class T>
Tween OnObject(Object& target, vec4 to, float seconds) {
    auto state = std::make_shared<T>();
    state->Target = AnyRef(&target);
    state->HasTarget = true;
    return Started(std::move(state), to, seconds);
}

} // namespace

Tween TweenNamed(Object& target, std::string_view value, vec4 to, float seconds) {
    auto state = std::make_shared<NamedTween>();
    state->Value = AnimatedValue(target, value);
    return Started(std::move(state), to, seconds);
}
Tween TweenPosition(Object& target, glm::vec3 to, float seconds) {
    return TweenNamed(target, "Position", vec4(to, 0), seconds);
}
Tween TweenScale(Object& target, glm::vec3 to, float seconds) {
    return TweenNamed(target, "Scale", vec4(to, 0), seconds);
}
Tween TweenAlpha(Object& target, float to, float seconds) { return TweenNamed(target, "Alpha", vec4(to), seconds); }
Tween TweenColor(Object& target, Color to, float seconds) {
    return TweenNamed(target, "Color", vec4(to.R, to.G, to.B, to.A) / 255.f, seconds);
}
Tween TweenWorldPosition(Object& target, glm::vec3 to, float seconds) {
    return OnObject<WorldPositionTween>(target, vec4(to, 0), seconds);
}
Tween TweenAngles(Object& target, glm::vec3 toDegrees, float seconds) {
    auto state = std::make_shared<AnglesTween>();
    state->Target = AnyRef(&target);
    state->HasTarget = true;
    state->Last = FromAngles(toDegrees);
    return Started(std::move(state), vec4(1), seconds);
}

Tween TweenValue(float from, float to, float seconds, std::function<void(float)> set) {
    return TweenValue([from] { return from; }, to, seconds, std::move(set));
}
Tween TweenValue(std::function<float()> get, float to, float seconds, std::function<void(float)> set) {
    auto state = std::make_shared<OwnTween>();
    state->GetIt = [get = std::move(get)] { return vec4(get(), 0, 0, 0); };
    state->SetIt = [set = std::move(set)](vec4 value) { set(value.x); };
    return Started(std::move(state), vec4(to, 0, 0, 0), seconds);
}
Tween TweenValue(std::function<glm::vec2()> get, glm::vec2 to, float seconds, std::function<void(glm::vec2)> set) {
    auto state = std::make_shared<OwnTween>();
    state->GetIt = [get = std::move(get)] { return vec4(get(), 0, 0); };
    state->SetIt = [set = std::move(set)](vec4 value) { set(glm::vec2(value)); };
    return Started(std::move(state), vec4(to, 0, 0), seconds);
}

void KillTweens(const Referable& target) {
    AnyRef wanted(&target);
    for (size_t i = 0; i < AllTweens.size(); ++i) {
        auto* named = dynamic_cast<NamedTween*>(AllTweens[i].get());
        bool isOn =
            AllTweens[i]->Target == wanted || AllTweens[i]->Bound == wanted || (named && named->Value.IsOn(target));
        if (isOn) std::shared_ptr(AllTweens[i])->End(false);
    }
}

// --- Sequences

struct SequenceState : Tween::State {
    struct Member {
        std::shared_ptr<State> Played;
        float Start;
    };
    std::vector<Member> Members;
    float LastStart = 0, Moment = 0;

    void Add(std::shared_ptr<State> member, float start) {
        ASSERT(!member->IsMember, "a tween can belong to only one sequence");
        member->IsMember = true;
        Length = std::max(Length, start + member->Total());
        LastStart = start;
        Members.push_back({std::move(member), start});
    }
    static void Show(const Member& member, float moment) {
        float time = moment - member.Start;
        if (time < 0 && member.Played->Time <= 0) return;
        // Finished: another tween may use its value now.
        if (member.Played->IsComplete && time >= member.Played->Total()) return;
        member.Played->Seek(std::max(time, 0.f));
    }
    void Pose(float moment) override {
        bool isBackwards = moment < Moment;
        Moment = moment;
        for (size_t i = 0, count = Members.size(); i < count && !IsEnded; ++i)
            Show(Member(Members[isBackwards ? count - 1 - i : i]), moment);
    }
    void ToStart() override {
        Moment = 0;
        // In reverse, so that the first tween of each value determines it.
        for (size_t i = Members.size(); i-- > 0;) Members[i].Played->Rewind();
    }
    void ToEnd() override {
        for (size_t i = 0; i < Members.size(); ++i) std::shared_ptr(Members[i].Played)->End(true);
    }
};

static SequenceState& Of(const std::shared_ptr<Tween::State>& state) { return static_cast<SequenceState&>(*state); }

Sequence::Sequence() : Tween(std::make_shared<SequenceState>()) { AllTweens.push_back(m_state); }
Sequence& Sequence::Append(Tween tween) {
    if (tween.m_state) Of(m_state).Add(tween.m_state, m_state->Length);
    return *this;
}
Sequence& Sequence::Join(Tween tween) {
    if (tween.m_state) Of(m_state).Add(tween.m_state, Of(m_state).LastStart);
    return *this;
}
Sequence& Sequence::Wait(float seconds) {
    m_state->Length += std::max(seconds, 0.f);
    return *this;
}
Sequence& Sequence::Call(std::function<void()> call) {
    auto moment = std::make_shared<State>();
    moment->Completed = std::move(call);
    Of(m_state).Add(std::move(moment), m_state->Length);
    return *this;
}

// --- Handle

Tween::State& Tween::It() const {
    static State none; // receives the settings of an empty handle
    none.IsEnded = true;
    return m_state ? *m_state : none;
}
Tween& Tween::Ease(engine::Ease ease) {
    It().Easing = ease;
    It().Shape.keys.clear();
    return *this;
}
Tween& Tween::Ease(const Curve& curve) {
    It().Shape = curve;
    return *this;
}
Tween& Tween::Loops(int count, bool isPingPong) {
    It().Rounds = count;
    It().IsPingPong = isPingPong;
    return *this;
}
Tween& Tween::Delay(float seconds) {
    It().Wait = std::max(seconds, 0.f);
    return *this;
}
Tween& Tween::From() {
    It().IsReversed = true;
    return *this;
}
Tween& Tween::EndWith(const Referable& owner) {
    It().Bound = AnyRef(&owner);
    It().IsBound = true;
    return *this;
}
Tween& Tween::OnStart(std::function<void()> call) {
    It().Started = std::move(call);
    return *this;
}
Tween& Tween::OnUpdate(std::function<void(float)> call) {
    It().Updated = std::move(call);
    return *this;
}
Tween& Tween::OnComplete(std::function<void()> call) {
    It().Completed = std::move(call);
    return *this;
}
Tween& Tween::OnKill(std::function<void()> call) {
    It().Killed = std::move(call);
    return *this;
}

void Tween::Pause() { It().IsPaused = true; }
void Tween::Play() { It().IsPaused = false; }
void Tween::Kill() {
    if (auto state = m_state) state->End(false);
}
void Tween::Complete() {
    if (auto state = m_state) state->End(true);
}
void Tween::Restart() {
    auto state = m_state; // the handle may be destroyed by a callback
    if (!state) return;
    state->Rewind();
    if (!state->IsEnded) return;
    state->IsEnded = false;
    if (std::ranges::find(AllTweens, state) == AllTweens.end()) AllTweens.push_back(state);
}
bool Tween::IsAlive() const { return !It().IsEnded && !It().IsGone(); }

} // namespace engine
