#include "engine/scene/rect.h"

#include "engine/reflect/read_value.h"

namespace engine {

using common::JsonValue;

// {"AnchorMin": [0, 0], "AnchorMax": [1, 1], ...}
static void ReadRectFields(const JsonValue& json, Rect& rect) {
    for (const JsonValue& member : json) {
        vec2* field = member.Name() == "AnchorMin"   ? &rect.AnchorMin
                      : member.Name() == "AnchorMax" ? &rect.AnchorMax
                      : member.Name() == "Pivot"     ? &rect.Pivot
                      : member.Name() == "Position"  ? &rect.Position
                      : member.Name() == "SizeDelta" ? &rect.SizeDelta
                                                     : nullptr;
        if (!field) member.Fail("a rectangle has no such field");
        ReadFloats(member, {&field->x, 2});
    }
}

static void Stretch(Rect& rect, int axis, float low, float high) { // by the distances to the parent's edges
    rect.AnchorMin[axis] = 0;
    rect.AnchorMax[axis] = 1;
    rect.Position[axis] = (low - high) / 2;
    rect.SizeDelta[axis] = -low - high;
}

// Short forms: ["TopLeft", x, y, width, height], ["Fill", left, top, right, bottom], ["FillTop", left, y, right,
// height] or ["FillLeft", x, top, width, bottom].
void ReadRect(const JsonValue& json, Rect& rect) {
    if (json.IsObject()) return ReadRectFields(json, rect);
    if (json.AsList().Count() < 1 || json.Count() > 5) json.Fail("expected a place and up to four numbers");
    std::string_view name = json[0].AsText();
    auto has = [&](std::string_view part) { return name.find(part) != name.npos; };
    bool left = has("Left"), right = has("Right"), top = has("Top"), bottom = has("Bottom"), fill = has("Fill");
    if (!left && !right && !top && !bottom && !fill && name != "Center") json[0].Fail("no such place in a rectangle");
    float n[4] = {};
    for (size_t i = 1; i < json.Count(); ++i) n[i - 1] = float(json[i].AsDouble());

    rect.Pivot = {left ? 0 : right ? 1 : 0.5f, top ? 1 : bottom ? 0 : 0.5f};
    rect.AnchorMin = rect.AnchorMax = rect.Pivot;
    rect.Position = {n[0], n[1]};
    rect.SizeDelta = {n[2], n[3]};
    if (!fill) return;
    if (!left && !right) Stretch(rect, 0, n[0], n[2]);
    if (!top && !bottom) Stretch(rect, 1, n[3], n[1]);
}

} // namespace engine
