#include "client/hud/map_picture.h"

#include <cmath>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/widgets/marks.h"
#include "engine/render/material.h"
#include "engine/ui/image.h"
#include "engine/ui/interface_shader.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/poison_circle_config.h"

namespace client::MapPicture {

using engine::Property, engine::PropertyId, glm::vec2, glm::vec4;

namespace {

// Circles are given as x, y and radius, relative to the map's centre and in fractions of its edge length. _ScaleOffset
// selects the part of the map that the image shows.
constexpr const char* MapText = R"(
uniform sampler2D _MapTex;
uniform vec4 _UVRect, _ScaleOffset, _PoisonPointRadius, _NextSafePointRadius, _NextSafePointRadius2;
vec4 Look(vec4 color, vec2 at) {
    vec2 place = (at - 0.5) * _ScaleOffset.xy + _ScaleOffset.zw;
    float px = max(length(fwidth(place)) * 0.7071, 1e-6);
    vec3 map = texture(_MapTex, mix(_UVRect.xy, _UVRect.zw, place + 0.5)).rgb;
    float out_ = length(place - _PoisonPointRadius.xy) - _PoisonPointRadius.z;
    float stripe = smoothstep(0.3, 0.7, abs(fract((place.x - place.y) / px / 14.0) - 0.5) * 2.0);
    map = mix(map, mix(vec3(0.36, 0.10, 0.62), vec3(0.48, 0.17, 0.85), stripe), clamp(out_ / px + 0.5, 0.0, 1.0) * 0.62);
    map = mix(map, vec3(0.86, 0.62, 1.0), clamp(1.8 - abs(out_) / px, 0.0, 1.0));
    float next = length(place - _NextSafePointRadius.xy);
    vec2 ring = _NextSafePointRadius.zw, rim = _NextSafePointRadius2.zw;
    float shade = clamp((next - rim.x) / px + 0.5, 0.0, 1.0) * clamp((rim.y - next) / px + 0.5, 0.0, 1.0);
    float line = clamp((next - ring.x) / px + 1.0, 0.0, 1.0) * clamp((ring.y - next) / px + 1.0, 0.0, 1.0);
    map = mix(mix(map, vec3(0.04, 0.06, 0.11), shade * 0.5), vec3(1.0), line);
    float inside = IsRound ? clamp((0.5 - length(at - 0.5)) / max(fwidth(at.x), 1e-6), 0.0, 1.0) : 1.0;
    return vec4(map, color.a * inside);
}
)";

constexpr const char* LineText = R"(
uniform float _TotalLength, _Length, _Interval;
uniform vec4 _Color;
vec4 Look(vec4 color, vec2 at) {
    float along = at.x * _TotalLength, period = max(_Length + _Interval, 0.01);
    float px = max(fwidth(along), 1e-4);
    float dash = _Length * 0.5 - abs(mod(along, period) - _Length * 0.5);
    return vec4(_Color.rgb, _Color.a * color.a * clamp(dash / px + 0.5, 0.0, 1.0));
}
)";

const PropertyId UVRect = Property("_UVRect"), ScaleOffset = Property("_ScaleOffset"), MapTex = Property("_MapTex"),
                 NextSafePointRadius = Property("_NextSafePointRadius"),
                 NextSafePointRadius2 = Property("_NextSafePointRadius2"),
                 PoisonPointRadius = Property("_PoisonPointRadius");
const PropertyId TotalLength = Property("_TotalLength"), DashLength = Property("_Length"),
                 Interval = Property("_Interval"), LineColor = Property("_Color");

[[maybe_unused]] const bool AreKnown[] = {
    engine::AddInterfaceShader(
        "UI/BigMap", {MapTex, UVRect, ScaleOffset, PoisonPointRadius, NextSafePointRadius, NextSafePointRadius2},
        std::string("const bool IsRound = false;") + MapText),
    engine::AddInterfaceShader(
        "UI/MiniMap", {MapTex, UVRect, ScaleOffset, PoisonPointRadius, NextSafePointRadius, NextSafePointRadius2},
        std::string("const bool IsRound = true;") + MapText),
    engine::AddInterfaceShader("UI/DottedLine", {TotalLength, DashLength, Interval, LineColor}, LineText),
};

} // namespace

engine::MaterialPtr NewMaterial(const char* path) {
    const auto* original = ResManager::Instance().LoadAssetSync<engine::Material>(path);
    return original ? std::make_shared<engine::Material>(*original) : nullptr;
}

void SetSprite(engine::Material& material, engine::Image& image) {
    const engine::Sprite& sprite = image.ActiveSprite();
    material.Values.Set(UVRect, sprite.Uv);
    material.Values.Set(MapTex, sprite.Texture);
    if (!material.Values.Has(ScaleOffset)) material.Values.Set(ScaleOffset, vec4(1, 1, 0, 0));
}

const sim::PoisonCircle* CircleOf(sim::Frame& frame) {
    return frame.TryGet<sim::PoisonCircle>(frame.Global()->PoisonCircleEntity);
}
float NextRadius(const sim::PoisonCircle& circle) {
    const sim::PoisonCircleData* stage = sim::PoisonCircleConfig::GetPoisonCircleDataByIndex(circle.CurrIndex);
    return stage ? ToFloat(stage->MinRadius) : 0;
}
bool HasCircleAppeared(sim::Frame& frame, const sim::PoisonCircle& circle) {
    return circle.CreateTime != 0 && frame.Number() >= circle.CreateTime;
}

void SetCircles(engine::Material& material, sim::Frame& frame, float length) {
    const sim::PoisonCircle* circle = CircleOf(frame);
    const auto* pose = frame.TryGet<lockstep::Pose3D>(frame.Global()->PoisonCircleEntity);
    if (!circle || !pose || length <= 0) return;
    const bool isHidden = frame.GameStatus() == sim::GameStatus::End || !HasCircleAppeared(frame, *circle);
    const glm::vec3 at = ToScene(pose->Position) / length, next = ToScene(circle->EndPosition) / length;
    const float radius = NextRadius(*circle);
    auto part = [&](float r) { return isHidden ? 1 : r / length; };
    material.Values.Set(PoisonPointRadius, vec4(at.x, at.z, isHidden ? 2 : ToFloat(circle->CurrRadius) / length, 0));
    material.Values.Set(NextSafePointRadius, vec4(next.x, next.z, part(radius), part(radius + 1)));
    material.Values.Set(NextSafePointRadius2, vec4(next.x, next.z, part(radius + 1), part(radius + 2)));
}

bool FindPathToSafety(sim::Frame& frame, PathToSafety& path) {
    const lockstep::EntityHandle followed = CameraFollow::Followed();
    if (!frame.Exists(followed) || frame.GameStatus() != sim::GameStatus::Gaming) return false;
    const RoomData* data = RoomData::GetData(followed);
    const sim::PoisonCircle* circle = CircleOf(frame);
    if (!data || data->State == sim::CombatState::Death || !circle || !HasCircleAppeared(frame, *circle)) return false;
    const glm::vec3 at = ToScene(data->Point), middle = ToScene(circle->EndPosition);
    path = {{at.x, at.z}, {middle.x, middle.z}, 0};
    path.ToEdge = glm::distance(path.From, path.Middle) - NextRadius(*circle);
    return true;
}

void ShowSafeLine(engine::Object& line, vec2 from, vec2 to, float toEdge) {
    float length = std::min(toEdge, glm::distance(from, to));
    length -= std::fmod(length, 5.f);
    SetShown(&line, length > 0);
    if (length <= 0) return;
    line.Rect->Pivot = vec2(0.5f, 0); // the line starts at the player
    line.Rect->Position = from;
    line.Rect->SizeDelta.y = length;
    Marks::Turn(line, Marks::Angle(to - from) - 90);
}

void ShowDottedLine(engine::Image& line, engine::MaterialPtr& material, vec2 a, vec2 b, const Dots& dots) {
    if (!material) material = NewMaterial("Prefabs/Battle/Unlit_Line");
    line.Material = material;
    const float length = glm::distance(a, b);
    if (material) {
        material->Values.Set(TotalLength, length);
        material->Values.Set(DashLength, dots.Length);
        material->Values.Set(Interval, dots.Interval);
        material->Values.Set(LineColor, dots.Color);
    }
    engine::Object& object = line.Owner();
    object.Rect->Pivot = vec2(0, 0.5f);
    object.Rect->Position = a;
    object.Rect->SizeDelta.x = length;
    Marks::Turn(object, Marks::Angle(b - a));
    SetShown(&object, true);
}

} // namespace client::MapPicture
