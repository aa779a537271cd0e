#include "engine/render/model.h"
#include <algorithm>
#include <cctype>

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

#include "common/errors.h"

namespace engine {
using common::JsonValue;
using glm::mat4, glm::vec2, glm::vec3;

const vec3 Pivots[JointCount] = {{0, 0, 0},        {0, .55f, 0},     {0, 1.1f, 0},    {-.28f, .95f, 0},
                                 {.28f, .95f, 0}, {-.14f, .5f, 0}, {.14f, .5f, 0}, {.1f, .8f, .42f}};
static const char* const JointNames[] = {"Root", "Body", "Head", "ArmL", "ArmR", "LegL", "LegR", "Hand"};

static uint32_t Hash(uint32_t x) {
    x ^= x >> 16, x *= 0x7feb352dU, x ^= x >> 15, x *= 0x846ca68bU;
    return x ^ (x >> 16);
}
static float Rand(uint32_t x) { return float(Hash(x) & 0xffff) / 65535.f; }

vec3 HexColor(std::string_view t) {
    unsigned v = unsigned(std::stoul(std::string(t.substr(1)), nullptr, 16));
    return vec3(v >> 16 & 255, v >> 8 & 255, v & 255) / 255.f;
}
Palette ReadPalette(const JsonValue& v) {
    Palette p;
    for (const JsonValue& c : v) p[std::string(c.Name())] = HexColor(c.AsText());
    return p;
}

void MeshData::Add(const MeshData& o, const mat4& m) {
    uint32_t base = uint32_t(Vertices.size());
    glm::mat3 nm = glm::transpose(glm::inverse(glm::mat3(m)));
    for (Vertex v : o.Vertices) {
        v.Pos = vec3(m * glm::vec4(v.Pos, 1));
        vec3 n = glm::normalize(nm * vec3(v.Normal[0], v.Normal[1], v.Normal[2]));
        for (int i = 0; i < 3; ++i) v.Normal[i] = int8_t(std::lround(n[i] * 127));
        Vertices.push_back(v);
    }
    bool flip = glm::determinant(glm::mat3(m)) < 0;
    for (size_t i = 0; i < o.Indices.size(); i += 3) {
        Indices.push_back(base + o.Indices[i]);
        Indices.push_back(base + o.Indices[i + (flip ? 2 : 1)]);
        Indices.push_back(base + o.Indices[i + (flip ? 1 : 2)]);
    }
}

namespace {

// "w/2-0.1": numbers, variables, + - * / and brackets.
struct Formula {
    std::string_view S;
    const Vars& V;
    size_t P = 0;
    char Peek() {
        while (P < S.size() && S[P] == ' ') ++P;
        return P < S.size() ? S[P] : 0;
    }
    float Sum() {
        float v = Product();
        while (Peek() == '+' || Peek() == '-') v = S[P++] == '+' ? v + Product() : v - Product();
        return v;
    }
    float Product() {
        float v = Atom();
        while (Peek() == '*' || Peek() == '/') v = S[P++] == '*' ? v * Atom() : v / Atom();
        return v;
    }
    float Atom() {
        char c = Peek();
        if (c == '-') return ++P, -Atom();
        if (c == '(') {
            ++P;
            float v = Sum();
            return Peek(), ++P, v;
        }
        size_t a = P;
        if (std::isalpha(c)) {
            while (P < S.size() && std::isalpha(S[P])) ++P;
            auto it = V.find(S.substr(a, P - a));
            return it == V.end() ? 0 : it->second;
        }
        while (P < S.size() && (std::isdigit(S[P]) || S[P] == '.')) ++P;
        if (a == P) throw common::Error("formula: " + std::string(S));
        return std::stof(std::string(S.substr(a, P - a)));
    }
};
float Num(const JsonValue& v, const Vars& vars) {
    return v.IsText() ? Formula{v.AsText(), vars}.Sum() : float(v.AsDouble());
}
float Num(const JsonValue& s, std::string_view name, const Vars& vars, float def) {
    const JsonValue* v = s.Find(name);
    return v ? Num(*v, vars) : def;
}
vec3 Vec(const JsonValue& v, const Vars& vars) {
    if (!v.IsList()) return vec3(Num(v, vars));
    return {Num(v[0], vars), Num(v[1], vars), Num(v[2], vars)};
}
vec3 Vec(const JsonValue& s, std::string_view name, const Vars& vars, vec3 def) {
    const JsonValue* v = s.Find(name);
    return v ? Vec(*v, vars) : def;
}

struct Builder {
    MeshData M;
    void Put(vec3 p, vec3 n) {
        Vertex v{};
        v.Pos = p;
        n = glm::normalize(n);
        for (int i = 0; i < 3; ++i) v.Normal[i] = int8_t(std::lround(n[i] * 127));
        M.Vertices.push_back(v);
    }
    // Turned so that it faces the way of its normals.
    void Tri(uint32_t a, uint32_t b, uint32_t c) {
        auto& v = M.Vertices;
        vec3 f = glm::cross(v[b].Pos - v[a].Pos, v[c].Pos - v[a].Pos);
        if (glm::dot(f, f) < 1e-14f) return;
        vec3 n(0);
        for (uint32_t i : {a, b, c}) n += vec3(v[i].Normal[0], v[i].Normal[1], v[i].Normal[2]);
        if (glm::dot(f, n) < 0) std::swap(b, c);
        M.Indices.insert(M.Indices.end(), {a, b, c});
    }
};

// 24 vertices, 44 triangles: each corner has one vertex per face, the gaps between them are the bevel. The normals run
// over it, so it looks round, and the hull is closed, which the outline needs.
MeshData Box(vec3 size, float bevel, vec2 taper) {
    Builder b;
    vec3 h = size * .5f;
    bevel = std::min(bevel, .98f * std::min(h.x, std::min(h.y, h.z)));
    auto at = [](int corner, int face) { return uint32_t(corner * 3 + face); };
    for (int c = 0; c < 8; ++c)
        for (int f = 0; f < 3; ++f) {
            vec3 s(c & 1 ? 1 : -1, c & 2 ? 1 : -1, c & 4 ? 1 : -1), n(0), p = s * (h - bevel);
            n[f] = s[f], p[f] = s[f] * h[f];
            // Narrower at the top: scale the place, turn the normal with the slope.
            float t = p.y / size.y + .5f;
            vec2 k = glm::max(glm::mix(vec2(1), taper, t), vec2(.001f)), slope = (taper - 1.f) / size.y;
            n = vec3(n.x / k.x, n.y - p.x * slope.x / k.x * n.x - p.z * slope.y / k.y * n.z, n.z / k.y);
            b.Put({p.x * k.x, p.y, p.z * k.y}, n);
        }
    for (int f = 0; f < 3; ++f) {
        int u = 1 << (f + 1) % 3, v = 1 << (f + 2) % 3;
        for (int s = 0; s < 2; ++s) {
            int o = s << f;
            b.Tri(at(o, f), at(o | u, f), at(o | u | v, f));
            b.Tri(at(o, f), at(o | u | v, f), at(o | v, f));
        }
        // The four edges along axis f join the faces of the two other axes.
        if (bevel > 0)
            for (int e = 0; e < 4; ++e) {
                int c0 = (e & 1 ? u : 0) | (e & 2 ? v : 0), c1 = c0 | 1 << f, fu = (f + 1) % 3, fv = (f + 2) % 3;
                b.Tri(at(c0, fu), at(c0, fv), at(c1, fv));
                b.Tri(at(c0, fu), at(c1, fv), at(c1, fu));
            }
    }
    if (bevel > 0)
        for (int c = 0; c < 8; ++c) b.Tri(at(c, 0), at(c, 1), at(c, 2));
    return std::move(b.M);
}

// A profile turned around Y. Neighbouring segments share a normal unless they meet at a sharp angle.
MeshData Turn(const std::vector<vec2>& line, int sides) {
    Builder b;
    auto normal = [&](size_t i) {
        vec2 d = line[i + 1] - line[i];
        return glm::length(d) < 1e-5f ? vec2(1, 0) : glm::normalize(vec2(d.y, -d.x));
    };
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        vec2 own = normal(i), n0 = own, n1 = own;
        if (i > 0 && glm::dot(own, normal(i - 1)) > .35f) n0 += normal(i - 1);
        if (i + 2 < line.size() && glm::dot(own, normal(i + 1)) > .35f) n1 += normal(i + 1);
        uint32_t base = uint32_t(b.M.Vertices.size());
        for (int s = 0; s <= sides; ++s) {
            float a = float(s % sides) / float(sides) * 6.2831853f, x = std::cos(a), z = std::sin(a);
            b.Put({x * line[i].x, line[i].y, z * line[i].x}, {x * n0.x, n0.y, z * n0.x});
            b.Put({x * line[i + 1].x, line[i + 1].y, z * line[i + 1].x}, {x * n1.x, n1.y, z * n1.x});
        }
        for (uint32_t s = 0; s < uint32_t(sides); ++s) {
            uint32_t k = base + s * 2;
            b.Tri(k, k + 1, k + 3);
            b.Tri(k, k + 3, k + 2);
        }
    }
    return std::move(b.M);
}
MeshData Ball(vec3 r, int sides) {
    std::vector<vec2> line;
    int rings = std::max(3, sides * 3 / 5);
    for (int i = 0; i <= rings; ++i) {
        float a = float(i) / float(rings) * 3.14159265f;
        line.push_back({std::max(0.f, std::sin(a)), -std::cos(a)});
    }
    MeshData m, unit = Turn(line, sides);
    m.Add(unit, glm::scale(mat4(1), r));
    return m;
}
MeshData Tube(float r1, float r2, float length, float bevel, int sides) {
    float h = length / 2, b1 = std::min({bevel, r1, h}), b2 = std::min({bevel, r2, h});
    std::vector<vec2> line{{0, -h}};
    if (r1 > 0) {
        line.push_back({r1 - b1, -h});
        if (b1 > 0) line.push_back({r1 - b1 * .3f, -h + b1 * .3f}), line.push_back({r1, -h + b1});
    }
    if (r2 > 0) {
        if (b2 > 0) line.push_back({r2, h - b2}), line.push_back({r2 - b2 * .3f, h - b2 * .3f});
        line.push_back({r2 - b2, h});
    }
    line.push_back({0, h});
    return Turn(line, sides);
}

// An outline in x and z, drawn up: hulls, stars, signs. Seen from its middle, every point must be visible.
MeshData Slab(std::vector<vec2> o, float height, float bevel, vec2 taper) {
    Builder b;
    uint32_t n = uint32_t(o.size());
    vec2 mid(0);
    for (vec2 p : o) mid += p / float(n);
    const float h = height / 2;
    for (int ring = 0; ring < 4; ++ring)
        for (uint32_t i = 0; i < n; ++i) {
            vec2 a = o[i] - o[(i + n - 1) % n], c = o[(i + 1) % n] - o[i], out = glm::normalize(vec2(a.y, -a.x)) + glm::normalize(vec2(c.y, -c.x));
            out = glm::length(out) < .01f ? glm::normalize(o[i] - mid) : glm::normalize(out);
            if (glm::dot(out, o[i] - mid) < 0) out = -out;
            bool cap = ring == 0 || ring == 3, top = ring > 1;
            vec2 p = (o[i] - out * (cap ? bevel : 0)) * (top ? taper : vec2(1));
            float y = (top ? 1.f : -1.f) * (cap ? h : h - bevel);
            b.Put({p.x, y, p.y}, cap ? vec3(0, top ? 1 : -1, 0) : vec3(out.x, 0, out.y));
        }
    for (uint32_t ring = 0; ring < 3; ++ring)
        for (uint32_t i = 0; i < n; ++i) {
            uint32_t k = ring * n + i, l = ring * n + (i + 1) % n;
            b.Tri(k, l, l + n), b.Tri(k, l + n, k + n);
        }
    for (uint32_t ring : {0u, 3u}) {
        float y = ring ? h : -h;
        b.Put({mid.x, y, mid.y}, {0, y, 0});
        uint32_t m = uint32_t(b.M.Vertices.size()) - 1;
        for (uint32_t i = 0; i < n; ++i) b.Tri(m, ring * n + i, ring * n + (i + 1) % n);
    }
    return std::move(b.M);
}

mat4 Placed(vec3 at, vec3 rot) {
    mat4 m = glm::translate(mat4(1), at);
    m = glm::rotate(m, glm::radians(rot.y), {0, 1, 0});
    m = glm::rotate(m, glm::radians(rot.x), {1, 0, 0});
    return glm::rotate(m, glm::radians(rot.z), {0, 0, 1});
}

} // namespace

MeshData ModelLibrary::Build(std::string_view name, const Vars& given, const Palette& outer) const {
    const JsonValue& model = m_doc.Root().At(name);
    Palette palette = outer;
    if (const JsonValue* own = model.Find("Palette"))
        for (auto& [n, c] : ReadPalette(*own)) palette[n] = c;
    Vars vars = given;
    if (const JsonValue* defaults = model.Find("Vars"))
        for (const JsonValue& v : *defaults)
            if (!vars.contains(v.Name())) vars[std::string(v.Name())] = Num(v, vars);
    MeshData out;
    uint32_t seed = uint32_t(vars["seed"]) * 977 + 1;
    const bool low = vars["low"] > 0; // half the sides, boxes without bevels
    for (const JsonValue& s : model.At("Shapes")) {
        if (const JsonValue* when = s.Find("when"); when && Num(*when, vars) <= 0) continue;
        MeshData m;
        float bevel = low ? 0 : Num(s, "bevel", vars, .04f);
        int sides = int(Num(s, "sides", vars, 14));
        if (low) sides = std::max(std::min(sides, 5), sides * 9 / 20);
        if (auto* v = s.Find("box")) {
            vec2 taper(1);
            if (auto* t = s.Find("taper")) taper = t->IsList() ? vec2(Num((*t)[0], vars), Num((*t)[1], vars)) : vec2(Num(*t, vars));
            m = Box(Vec(*v, vars), bevel, taper);
        } else if (auto* v = s.Find("ball")) {
            m = Ball(Vec(*v, vars), sides);
        } else if (auto* v = s.Find("tube")) {
            vec3 t = Vec(*v, vars);
            m = Tube(t.x, t.y, t.z, bevel, sides);
        } else if (auto* v = s.Find("limb")) { // between two points, round at both ends
            vec3 a = Vec(s.At("from"), vars), b = Vec(s.At("to"), vars), d = b - a;
            float r1 = Num((*v)[0], vars), r2 = Num((*v)[1], vars), l = glm::length(d);
            std::vector<vec2> line;
            const int arc = low ? 1 : 3;
            const float part = 1.5708f / float(arc);
            for (int i = 0; i <= arc; ++i) line.push_back({r1 * std::sin(float(i) * part), -r1 * std::cos(float(i) * part)});
            for (int i = arc; i >= 0; --i) line.push_back({r2 * std::sin(float(i) * part), l + r2 * std::cos(float(i) * part)});
            d /= l;
            vec3 x = glm::normalize(std::abs(d.y) > .99f ? vec3(1, 0, 0) : glm::cross(d, vec3(0, 1, 0))), z = glm::cross(x, d);
            m.Add(Turn(line, std::min(sides, 10)), mat4(glm::vec4(x, 0), glm::vec4(d, 0), glm::vec4(z, 0), glm::vec4(a, 1)));
        } else if (auto* v = s.Find("slab")) {
            std::vector<vec2> line;
            for (const JsonValue& p : *v) line.push_back({Num(p[0], vars), Num(p[1], vars)});
            m = Slab(line, Num(s, "high", vars, .1f), std::min(bevel, Num(s, "high", vars, .1f) / 2.1f), vec2(Num(s, "taper", vars, 1)));
        } else if (auto* v = s.Find("turn")) {
            std::vector<vec2> line;
            for (const JsonValue& p : *v) line.push_back({Num(p[0], vars), Num(p[1], vars)});
            m = Turn(line, sides);
        } else if (auto* v = s.Find("use")) {
            Vars inner = vars;
            if (auto* with = s.Find("with"))
                for (const JsonValue& w : *with) inner[std::string(w.Name())] = Num(w, vars);
            m = Build(v->AsText(), inner, palette);
        } else
            s.Fail("a shape is a box, ball, tube, limb, slab, turn or use");

        float rough = Num(s, "rough", vars, 0), vary = Num(s, "vary", vars, 0), glow = Num(s, "glow", vars, 0);
        if (rough > 0)
            for (Vertex& v : m.Vertices) {
                vec3 q = glm::round(v.Pos * 50.f);
                uint32_t h = uint32_t(int(q.x) * 73856 ^ int(q.y) * 19349 ^ int(q.z) * 83492) + seed;
                v.Pos *= 1 + rough * (Rand(h) - .5f);
            }
        if (s.Find("up")) // leaves of grass are lit like the ground they grow on
            for (Vertex& v : m.Vertices) v.Normal[0] = v.Normal[2] = 0, v.Normal[1] = 127;
        uint8_t joint = 0;
        if (auto* j = s.Find("joint")) {
            while (joint < JointCount && j->AsText() != JointNames[joint]) ++joint;
            if (joint == JointCount) j->Fail("no such joint");
        }
        vec3 color(1);
        if (auto* c = s.Find("color")) {
            std::string_view t = c->AsText();
            float step = t.back() == '-' ? .72f : t.back() == '+' ? 1.22f : 1; // "wood-", "wood", "wood+"
            if (step != 1) t.remove_suffix(1);
            if (t[0] == '#')
                color = HexColor(t);
            else if (auto it = palette.find(t); it != palette.end())
                color = it->second;
            else
                c->Fail("no such colour");
            color = glm::min(color * step, vec3(1));
        }
        vec3 at = Vec(s, "at", vars, vec3(0)), rot = Vec(s, "rot", vars, vec3(0)), step(0);
        int count = 1;
        if (auto* r = s.Find("repeat")) count = std::max(0, int(Num((*r)[0], vars))), step = Vec((*r)[1], vars);
        bool mirror = s.Find("mirror") != nullptr;
        for (int i = 0; i < count; ++i)
            for (int side = 0; side < (mirror ? 2 : 1); ++side) {
                ++seed;
                bool colored = !s.Find("use");
                vec3 c = color * (1 + vary * (Rand(seed) - .5f) * 2);
                MeshData copy = m;
                for (Vertex& v : copy.Vertices) {
                    if (colored) {
                        for (int k = 0; k < 3; ++k) v.Color[k] = uint8_t(glm::clamp(c[k], 0.f, 1.f) * 255);
                        v.Glow = uint8_t(glow * 255);
                    }
                    if (joint) v.Joint = side && (joint == JointArmL || joint == JointLegL) ? joint + 1 : joint;
                }
                mat4 place = Placed(at + step * (float(i) - float(count - 1) / 2), rot);
                out.Add(copy, side ? glm::scale(mat4(1), {-1, 1, 1}) * place : place);
            }
    }
    return out;
}

} // namespace engine
