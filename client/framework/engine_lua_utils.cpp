/*
 * Gives scripts colours, lists, vectors, delays and tweens. The tween methods share one path: a
 * given start value is applied to the object at once, then the engine's tween towards the target
 * is created and Finish attaches the callback. The class keeps no state of its own, so its methods
 * can be called in any order.
 */
#include "client/framework/engine_lua_utils.h"

#include <glm/geometric.hpp>

#include "client/framework/time_utils.h"
#include "common/json_record.h"
#include "engine/animation/tween.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"

namespace client {

using engine::Color;
using engine::Object;
using glm::vec3;

// --- Values

static uint8_t HexByte(const std::string& hex, size_t at) {
    int value = 0;
    const char *first = hex.data() + at, *last = first + 2;
    // The size is checked before the characters are read. The parse must then stop exactly at
    // last, so "0G" throws instead of giving 0.
    if (hex.size() < at + 2 || std::from_chars(first, last, value, 16).ptr != last)
        throw common::FormatError("\"" + hex + "\" is no colour");
    return uint8_t(value);
}
// Clamps first, so that the result fits a byte, then adds 0.5 to round: 0.5 gives 127.5 + 0.5 =
// 128.
static uint8_t ToByte(float part) { return uint8_t(std::clamp(part, 0.f, 1.f) * 255 + 0.5f); }

Color EngineLuaUtils::GetColor(const std::string& hex, std::optional<float> alpha) const {
    // "FF8000" gives 255, 128 and 0 from the pairs at 0, 2 and 4. Without alpha the colour is
    // opaque, and characters after the sixth are ignored.
    return {HexByte(hex, 0), HexByte(hex, 2), HexByte(hex, 4), ToByte(alpha.value_or(1))};
}
Color EngineLuaUtils::NewColor(float r, float g, float b, float a) const {
    return {ToByte(r), ToByte(g), ToByte(b), ToByte(a)};
}
std::vector<int32_t> EngineLuaUtils::GetIntList(const std::string& json) const {
    return common::FromJson<std::vector<int32_t>>(json);
}
std::vector<std::string> EngineLuaUtils::GetStringList(const std::string& json) const {
    return common::FromJson<std::vector<std::string>>(json);
}

void EngineLuaUtils::Delay(int32_t ms, Action action) const { TimeUtils::DelayDo(std::move(action), ms); }

// --- Tweens

static bool IsGiven(vec3 start) { return glm::dot(start, start) >= 9.99999944e-11f; }
static void Finish(engine::Tween tween, EngineLuaUtils::Action done) {
    // An empty function isn't attached, as calling one would throw.
    if (done) tween.OnComplete(std::move(done));
}

void EngineLuaUtils::MoveTo(Object& object, vec3 target, float seconds, Action done, vec3 start) const {
    // A start vector shorter than about 0.00001 counts as not given. It is applied before the
    // tween is created.
    if (IsGiven(start)) object.SetWorldPosition(start);
    Finish(engine::TweenWorldPosition(object, target, seconds), std::move(done));
}
void EngineLuaUtils::LocalMoveTo(Object& object, vec3 target, float seconds, Action done, vec3 start) const {
    // An object with a Rect gets its start there instead of in Position.
    if (IsGiven(start) && object.Rect)
        object.Rect->Position = start;
    else if (IsGiven(start))
        object.Position = start;
    Finish(engine::TweenPosition(object, target, seconds), std::move(done));
}
void EngineLuaUtils::LocalScaleTo(Object& object, vec3 target, float seconds, Action done, vec3 start) const {
    if (IsGiven(start)) object.Scale = start;
    Finish(engine::TweenScale(object, target, seconds), std::move(done));
}
void EngineLuaUtils::LocalRotateTo(Object& object, vec3 degrees, float seconds, Action done, vec3 start) const {
    if (IsGiven(start)) object.SetAngles(start);
    Finish(engine::TweenAngles(object, degrees, seconds), std::move(done));
}

SCRIPT_TYPE(EngineLuaUtils)
    .Functions(SCRIPT_MEMBERS(EngineLuaUtils, GetColor, NewColor, GetIntList, GetStringList, GetVector2, GetVector2Int,
                              GetVector3, Delay, MoveTo, LocalMoveTo, LocalScaleTo, LocalRotateTo));

} // namespace client
