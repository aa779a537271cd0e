#include "engine/render/model.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "common/errors.h"
#include "common/log.h"
#include "engine/render/formula.h"
#include "engine/render/shapes.h"

namespace engine {
using common::JsonValue;
using glm::mat4, glm::vec2, glm::vec3;

vec3 HexColor(std::string_view text) {
    unsigned value = 0;
    bool isRight = text.size() == 7 && text[0] == '#';
    for (size_t i = 1; i < text.size() && isRight; ++i) {
        size_t digit = std::string_view("0123456789abcdef").find(char(std::tolower(text[i])));
        isRight = digit != std::string_view::npos;
        value = value << 4 | unsigned(digit & 15);
    }
    if (!isRight) throw common::FormatError("not a colour: " + std::string(text));
    return vec3(value >> 16 & 255, value >> 8 & 255, value & 255) / 255.f;
}

Palette ReadPalette(const JsonValue& colors) {
    Palette palette;
    for (const JsonValue& color : colors.AsObject()) try {
            palette[std::string(color.Name())] = HexColor(color.AsText());
        } catch (const common::FormatError& error) {
            color.Fail(error.what());
        }
    return palette;
}

namespace {

float Random(uint32_t seed) { // deterministic, 0 to 1
    seed = (seed ^ seed >> 16) * 0x7feb352du;
    seed = (seed ^ seed >> 15) * 0x846ca68bu;
    return float((seed ^ seed >> 16) & 0xffff) / 65535.f;
}

// Evaluates the numbers and formulas of a shape.
struct Numbers {
    const Vars& Variables;

    float Get(const JsonValue& value) const {
        if (!value.IsText()) return float(value.AsDouble());
        try {
            return Calculate(value.AsText(), Variables);
        } catch (const common::FormatError& error) {
            value.Fail(error.what());
        }
    }
    float Get(const JsonValue& shape, std::string_view name, float otherwise) const {
        const JsonValue* value = shape.Find(name);
        return value ? Get(*value) : otherwise;
    }
    const JsonValue& Item(const JsonValue& list, size_t index) const {
        if (list.AsList().Count() <= index) list.Fail("too few numbers");
        return list[index];
    }
    vec2 GetPair(const JsonValue& value) const {
        return value.IsList() ? vec2(Get(Item(value, 0)), Get(Item(value, 1))) : vec2(Get(value));
    }
    vec3 GetVector(const JsonValue& value) const {
        if (!value.IsList()) return vec3(Get(value));
        return {Get(Item(value, 0)), Get(Item(value, 1)), Get(Item(value, 2))};
    }
    vec3 GetVector(const JsonValue& shape, std::string_view name, vec3 otherwise) const {
        const JsonValue* value = shape.Find(name);
        return value ? GetVector(*value) : otherwise;
    }
    std::vector<vec2> GetLine(const JsonValue& points) const {
        std::vector<vec2> line;
        for (const JsonValue& point : points.AsList()) line.push_back(GetPair(point));
        if (line.size() < 2) points.Fail("a line has two points or more");
        return line;
    }
};

const char* const ShapeKinds[] = {"box", "ball", "tube", "limb", "slab", "turn"};
const char* const ShapeFields[] = {"at",    "rot",  "color", "joint", "mirror", "repeat", "vary",
                                   "rough", "glow", "up",    "when",  "sides",  "bevel",  "taper",
                                   "from",  "to",   "high",  "with",  "use",    "colors"};

MeshData MakeShape(const JsonValue& shape, const Numbers& numbers, bool low, bool fine) {
    const float bevel = low ? 0 : numbers.Get(shape, "bevel", .04f);
    const float around = numbers.Get(shape, "sides", 14);
    if (!(around >= 3 && around <= 100)) shape.At("sides").Fail("expected 3 to 100 sides");
    int sides = int(around);
    if (low) sides = std::max(std::min(sides, 5), sides * 9 / 20);
    if (fine) sides = sides * 2;
    if (const JsonValue* size = shape.Find("box")) {
        const JsonValue* taper = shape.Find("taper");
        return shapes::Box(numbers.GetVector(*size), bevel, taper ? numbers.GetPair(*taper) : vec2(1));
    }
    if (const JsonValue* radius = shape.Find("ball")) return shapes::Ball(numbers.GetVector(*radius), sides);
    if (const JsonValue* tube = shape.Find("tube")) {
        vec3 size = numbers.GetVector(*tube);
        return shapes::Tube(size.x, size.y, size.z, bevel, sides);
    }
    if (const JsonValue* limb = shape.Find("limb")) {
        vec2 radii = numbers.GetPair(*limb);
        return shapes::Limb(numbers.GetVector(shape.At("from")), numbers.GetVector(shape.At("to")), radii.x, radii.y,
                            std::min(sides, fine ? 24 : 10),
                            low    ? 1
                            : fine ? 6
                                   : 3);
    }
    if (const JsonValue* outline = shape.Find("slab")) {
        float high = numbers.Get(shape, "high", .1f);
        return shapes::Slab(numbers.GetLine(*outline), high, std::min(bevel, high / 2.1f),
                            numbers.Get(shape, "taper", 1));
    }
    if (const JsonValue* profile = shape.Find("turn")) return shapes::Lathe(numbers.GetLine(*profile), sides);
    shape.Fail("a shape is a box, ball, tube, limb, slab, turn or use");
}

// "wood-", "wood", "wood+": a palette colour darkened, as it is, or lightened; or "#rrggbb".
vec3 FindColor(const JsonValue& value, const Palette& palette) {
    std::string_view name = value.AsText();
    if (name.empty()) value.Fail("no colour");
    float step = name.back() == '-' ? .72f : name.back() == '+' ? 1.22f : 1;
    if (step != 1) name.remove_suffix(1);
    vec3 color;
    if (name.starts_with('#')) try {
            color = HexColor(name);
        } catch (const common::FormatError& error) {
            value.Fail(error.what());
        }
    else if (auto found = palette.find(name); found != palette.end())
        color = found->second;
    else
        value.Fail("no such colour: " + std::string(name));
    return glm::min(color * step, vec3(1));
}

uint8_t FindJoint(const JsonValue& name) {
    for (int joint = 0; joint < JointCount; ++joint)
        if (name.AsText() == JointNames[joint]) return uint8_t(joint);
    name.Fail("no such joint");
}

void Roughen(MeshData& mesh, float amount, uint32_t seed) {
    // The offset depends on the position, so vertices at the same corner move together.
    for (Vertex& vertex : mesh.Vertices) {
        vec3 at = glm::round(vertex.Pos * 50.f);
        uint32_t key = uint32_t(int(at.x) * 73856 ^ int(at.y) * 19349 ^ int(at.z) * 83492) + seed;
        vertex.Pos *= 1 + amount * (Random(key) - .5f);
    }
}

void PaintMesh(MeshData& mesh, vec3 color, float glow) {
    for (Vertex& vertex : mesh.Vertices) {
        for (int i = 0; i < 3; ++i) vertex.Color[i] = uint8_t(glm::clamp(color[i], 0.f, 1.f) * 255);
        vertex.Glow = uint8_t(glm::clamp(glow, 0.f, 1.f) * 255);
    }
}

mat4 Placed(vec3 at, vec3 degrees) {
    mat4 place = glm::translate(mat4(1), at);
    place = glm::rotate(place, glm::radians(degrees.y), {0, 1, 0});
    place = glm::rotate(place, glm::radians(degrees.x), {1, 0, 0});
    return glm::rotate(place, glm::radians(degrees.z), {0, 0, 1});
}

} // namespace

ModelLibrary::ModelLibrary(const std::string& file) : m_file(common::JsonDocument::Load(file)) {
    for (const JsonValue& model : m_file.Root().AsObject()) try {
            Check(model);
        } catch (const common::DataError& error) {
            m_broken.emplace(model.Name(), error);
        }
}

void ModelLibrary::Check(const JsonValue& model) const {
    for (const JsonValue& shape : model.At("Shapes").AsList()) {
        for (const JsonValue& field : shape.AsObject()) {
            auto isField = [&](const char* name) { return field.Name() == name; };
            if (!std::any_of(std::begin(ShapeFields), std::end(ShapeFields), isField) &&
                !std::any_of(std::begin(ShapeKinds), std::end(ShapeKinds), isField))
                field.Fail("no such field");
        }
        if (const JsonValue* used = shape.Find("use"); used && !Has(used->AsText())) used->Fail("no such model");
        if (const JsonValue* joint = shape.Find("joint")) FindJoint(*joint);
    }
}

MeshData ModelLibrary::BuildOrBox(std::string_view name, const Vars& vars, const Palette& palette) const {
    try {
        return Build(name, vars, palette);
    } catch (const common::Error& error) {
        if (m_logged.emplace(name).second)
            common::SimLog::Error("Model {0} is replaced by a box: {1}", name, error.what());
    }
    auto size = [&](const char* side) {
        const auto found = vars.find(side);
        return found == vars.end() ? 1 : found->second;
    };
    MeshData box; // stands on the ground, as all models do
    box.Add(shapes::Box({size("w"), size("h"), size("d")}, .05f, vec2(1)),
            glm::translate(mat4(1), {0, size("h") / 2, 0}));
    return box;
}

// dress: colours that override those of the model's own palette; depth: number of models around this one.
MeshData ModelLibrary::Build(std::string_view name, const Vars& given, const Palette& outer, const Palette& dress,
                             int depth) const {
    constexpr int MaxDepth = 50; // a model that uses itself would never end
    constexpr size_t MaxVertices = 1'000'000;
    if (const auto broken = m_broken.find(name); broken != m_broken.end()) throw broken->second;
    const JsonValue& model = m_file.Root().At(name);
    Palette palette = outer;
    if (const JsonValue* own = model.Find("Palette"))
        for (auto& [each, color] : ReadPalette(*own)) palette[each] = color;
    for (auto& [each, color] : dress) palette[each] = color;
    Vars vars = given;
    const Numbers numbers{vars};
    if (const JsonValue* defaults = model.Find("Vars"))
        for (const JsonValue& value : *defaults)
            if (!vars.contains(value.Name())) vars[std::string(value.Name())] = numbers.Get(value);
    const bool low = vars["low"] > 0, fine = vars["fine"] > 0;
    uint32_t seed = uint32_t(int(vars["seed"])) * 977 + 1;
    MeshData out;
    for (const JsonValue& shape : model.At("Shapes")) {
        if (numbers.Get(shape, "when", 1) <= 0) continue;
        MeshData made;
        const JsonValue* used = shape.Find("use");
        if (used) {
            if (depth == MaxDepth) used->Fail("models are nested too deeply");
            Vars inner = vars;
            if (const JsonValue* with = shape.Find("with"))
                for (const JsonValue& value : *with) inner[std::string(value.Name())] = numbers.Get(value);
            Palette worn = dress;
            if (const JsonValue* colors = shape.Find("colors")) worn.merge(ReadPalette(*colors));
            made = Build(used->AsText(), inner, palette, worn, depth + 1);
        } else
            made = MakeShape(shape, numbers, low, fine);

        if (float rough = numbers.Get(shape, "rough", 0); rough > 0) Roughen(made, rough, seed);
        if (shape.Find("up")) // grass is lit like the ground below it
            for (Vertex& vertex : made.Vertices) {
                vertex.Normal[0] = vertex.Normal[2] = 0;
                vertex.Normal[1] = 127;
            }
        const JsonValue* colorName = shape.Find("color");
        const vec3 color = colorName ? FindColor(*colorName, palette) : vec3(1);
        const float vary = numbers.Get(shape, "vary", 0), glow = numbers.Get(shape, "glow", 0);
        const JsonValue* jointName = shape.Find("joint");
        const uint8_t joint = jointName ? FindJoint(*jointName) : 0;
        const vec3 at = numbers.GetVector(shape, "at", vec3(0)), turn = numbers.GetVector(shape, "rot", vec3(0));
        vec3 step(0);
        int count = 1;
        if (const JsonValue* repeat = shape.Find("repeat")) {
            count = std::clamp(int(numbers.Get(numbers.Item(*repeat, 0))), 0, 1000);
            step = numbers.GetVector(numbers.Item(*repeat, 1));
        }
        const int mirrored = shape.Find("mirror") ? 2 : 1;
        for (int i = 0; i < count; ++i)
            for (int side = 0; side < mirrored; ++side) {
                ++seed;
                if (!used) PaintMesh(made, color * (1 + vary * (Random(seed) - .5f) * 2), glow);
                if (joint) // mirrored limbs belong to the opposite joint
                    for (Vertex& vertex : made.Vertices)
                        vertex.Joint = joint + (side && (joint == JointArmL || joint == JointLegL) ? 1 : 0);
                mat4 place = Placed(at + step * (float(i) - float(count - 1) / 2), turn);
                out.Add(made, side ? glm::scale(mat4(1), {-1, 1, 1}) * place : place);
                if (out.Vertices.size() > MaxVertices) shape.Fail("too many vertices");
            }
    }
    return out;
}

} // namespace engine
