#include "engine/render/gfx.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <tuple>

namespace engine {
using glm::vec3, glm::vec4, glm::mat4;

std::string CommandBuffer::Text() const {
    std::string out;
    char line[160];
    struct Writer {
        char* L;
        void operator()(const Cmd::Begin& c) { std::snprintf(L, 160, "-- %s\n", c.Pass); }
        void operator()(const Cmd::Target& c) { std::snprintf(L, 160, "target %s %dx%d%s\n", c.Name, c.Width, c.Height, c.Clear ? " clear" : ""); }
        void operator()(const Cmd::Global& c) { std::snprintf(L, 160, "set %s %g %g %g %g\n", c.Name, c.Value.x, c.Value.y, c.Value.z, c.Value.w); }
        void operator()(const Cmd::Matrix& c) { std::snprintf(L, 160, "set %s\n", c.Name); }
        void operator()(const Cmd::State& c) { std::snprintf(L, 160, "use %s depth %c%s%s\n", c.Shader, c.Depth, c.DepthWrite ? " write" : "", c.Blend ? " blend" : ""); }
        void operator()(const Cmd::Draw& c) { std::snprintf(L, 160, "draw %d triangles x %d\n", c.Geometry->Count / 3, c.Count); }
    };
    for (const Command& c : Commands) std::visit(Writer{line}, c), out += line;
    return out;
}

Frustum::Frustum(const mat4& m) {
    mat4 t = glm::transpose(m);
    for (int i = 0; i < 3; ++i) Planes[i * 2] = t[3] + t[i], Planes[i * 2 + 1] = t[3] - t[i];
    for (vec4& p : Planes) p /= glm::length(vec3(p));
}
bool Frustum::Sees(vec3 c, float r) const {
    for (const vec4& p : Planes)
        if (glm::dot(vec3(p), c) + p.w < -r) return false;
    return true;
}

// A material's values and the object's own go where the shader finds them.
static Instance Pack(const Item& item) {
    Instance out = item.Data;
    const Material& m = *item.Look;
    uint32_t has = m.Values.Has | (item.Block ? item.Block->Has : 0);
    if (!has) return out;
    auto value = [&](Property p, vec4 other) {
        if (item.Block && item.Block->Has >> p & 1) return item.Block->Values[p];
        return m.Values.Has >> p & 1 ? m.Values.Values[p] : other;
    };
    if (has >> BaseColor & 1) out.Base = Bytes(value(BaseColor, vec4(1)));
    if (m.Keywords & EnableBlink) out.Blink = Bytes(vec4(vec3(value(BlinkColor, vec4(1))), value(BlinkIntensity, vec4(0)).x / 2));
    if (m.Keywords & EnableGlow) out.Glow = Bytes(value(GlowColor, vec4(0)));
    if (m.Keywords & EnableDissolve) out.Fx.y = glm::clamp(1 - value(DissolveClip, vec4(2)).x / 2, 0.f, 1.f);
    if (has >> OutlineColor & 1) out.Outline = Bytes(value(OutlineColor, vec4(0)));
    return out;
}

void DrawByTag(CommandBuffer& out, ItemLists lists, const DrawSettings& s, const mat4& vp, StateOf state) {
    Frustum frustum(vp);
    struct Entry { const Item* I; const Mesh* G; float Depth; };
    static std::vector<Entry> seen;
    seen.clear();
    for (std::span<const Item> items : lists)
    for (const Item& i : items) {
        if (s.Mode == TagOutline && !(i.Look->Keywords & EnableOutline)) continue;
        if (!(i.Look->Tags & s.Mode) || i.Look->Queue < s.QueueFrom || i.Look->Queue >= s.QueueTo) continue;
        const vec4* r = i.Data.Row;
        vec4 c(i.Geometry->Center, 1);
        vec3 p(glm::dot(r[0], c), glm::dot(r[1], c), glm::dot(r[2], c));
        float scale = std::max({glm::length(vec3(r[0])), glm::length(vec3(r[1])), glm::length(vec3(r[2]))});
        if (!frustum.Sees(p, i.Geometry->Radius * scale)) continue;
        float depth = (vp * vec4(p, 1)).w;
        if (i.Geometry->Radius * scale < depth * .004f) continue; // a dot
        bool low = i.Geometry->Low && (s.Mode == TagShadow || s.Mode == TagOcclusion || depth > i.Geometry->LowFrom);
        seen.push_back({&i, low ? i.Geometry->Low.get() : i.Geometry, depth});
    }
    std::sort(seen.begin(), seen.end(), [&](const Entry& a, const Entry& b) {
        if (s.BackToFront) return std::tuple(a.I->Look->Queue, -a.Depth, a.I) < std::tuple(b.I->Look->Queue, -b.Depth, b.I);
        return std::tuple(a.I->Look->Queue, a.I->Look->Shader, a.G, a.I) < std::tuple(b.I->Look->Queue, b.I->Look->Shader, b.G, b.I);
    });
    auto same = [](const Material* a, const Material* b) { return a == b || (a && a->Queue == b->Queue && a->Shader == b->Shader); };
    const Material* look = nullptr;
    for (size_t i = 0; i < seen.size();) {
        const Item& first = *seen[i].I;
        const Mesh* geometry = seen[i].G;
        int start = int(out.Instances.size());
        for (; i < seen.size() && seen[i].G == geometry && same(seen[i].I->Look, first.Look); ++i)
            out.Instances.push_back(Pack(*seen[i].I));
        if (!same(look, first.Look)) out.Commands.push_back(state(*first.Look));
        look = first.Look;
        out.Commands.push_back(Cmd::Draw{geometry, start, int(out.Instances.size()) - start});
    }
}

static void Check(bool ok, const char* what) {
    if (!ok) std::fprintf(stderr, "gfx: %s\n", what), std::exit(1);
}

Device::Device(int width, int height, int samples) : Width(width), Height(height) {
    GLuint b[4];
    glGenFramebuffers(1, &m_color);
    glGenFramebuffers(1, &m_resolved);
    glGenRenderbuffers(3, b);
    glBindFramebuffer(GL_FRAMEBUFFER, m_color);
    glBindRenderbuffer(GL_RENDERBUFFER, b[0]);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_RGBA8, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, b[0]);
    glBindRenderbuffer(GL_RENDERBUFFER, b[1]);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_DEPTH_COMPONENT24, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, b[1]);
    Check(glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE, "no colour target");
    glBindFramebuffer(GL_FRAMEBUFFER, m_resolved);
    glBindRenderbuffer(GL_RENDERBUFFER, b[2]);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, b[2]);
    glGenBuffers(1, &m_instances);
    glGenFramebuffers(1, &m_shadow);
    glGenTextures(1, &m_shadowTexture);
    glGenTextures(1, &m_joints);
    glFrontFace(GL_CW); // the world is left-handed
    m_textures = {{"_ToonShadowMap", m_shadowTexture}, {"_Joints", m_joints}};
}

Mesh Device::Upload(const MeshData& d) {
    Mesh m;
    m.Count = int(d.Indices.size());
    vec3 low(1e9f), high(-1e9f);
    for (const Vertex& v : d.Vertices) low = glm::min(low, v.Pos), high = glm::max(high, v.Pos);
    m.Center = (low + high) / 2.f, m.Radius = glm::length(high - low) / 2 + .1f;
    glGenVertexArrays(1, &m.Vao);
    glBindVertexArray(m.Vao);
    glGenBuffers(1, &m.Vertices);
    glBindBuffer(GL_ARRAY_BUFFER, m.Vertices);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(d.Vertices.size() * sizeof(Vertex)), d.Vertices.data(), GL_STATIC_DRAW);
    glGenBuffers(1, &m.Indices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, m.Indices);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(d.Indices.size() * 4), d.Indices.data(), GL_STATIC_DRAW);
    auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), at(0));
    glVertexAttribPointer(1, 3, GL_BYTE, GL_TRUE, sizeof(Vertex), at(12));
    glVertexAttribPointer(2, 1, GL_UNSIGNED_BYTE, GL_FALSE, sizeof(Vertex), at(15));
    glVertexAttribPointer(3, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(Vertex), at(16));
    for (GLuint i = 0; i < 12; ++i) glEnableVertexAttribArray(i);
    for (GLuint i = 4; i < 12; ++i) glVertexAttribDivisor(i, 1);
    return m;
}

Mesh Device::Upload(const MeshData& d, const MeshData& low, float lowFrom) {
    Mesh m = Upload(d);
    m.Low = std::make_shared<Mesh>(Upload(low)), m.LowFrom = lowFrom;
    return m;
}

GLuint Device::Texture(const std::string& name, int w, int h, const void* rgba, bool repeat) {
    GLuint t;
    glGenTextures(1, &t);
    glBindTexture(GL_TEXTURE_2D, t);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, w, h, 0, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    glGenerateMipmap(GL_TEXTURE_2D);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
    for (GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, wrap, repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    m_textures.push_back({name, t});
    return t;
}

// Three texels a joint, 256 joints a row.
void Device::Joints(const std::vector<mat4>& joints) {
    size_t rows = std::max<size_t>(1, (joints.size() + 255) / 256);
    std::vector<vec4>& texels = m_texels;
    texels.resize(rows * 768);
    for (size_t i = 0; i < joints.size(); ++i)
        for (int r = 0; r < 3; ++r) texels[i * 3 + size_t(r)] = Instance::At(joints[i]).Row[r];
    glBindTexture(GL_TEXTURE_2D, m_joints);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, 768, GLsizei(rows), 0, GL_RGBA, GL_FLOAT, texels.data());
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
}

void Device::AddShader(const std::string& name, const char* vertex, const char* fragment, const char* defines) {
    Program p{glCreateProgram(), {}};
    for (auto [kind, text] : {std::pair(GL_VERTEX_SHADER, vertex), std::pair(GL_FRAGMENT_SHADER, fragment)}) {
        const char* parts[] = {"#version 300 es\nprecision highp float;\nprecision highp sampler2DShadow;\n", defines, text};
        GLuint s = glCreateShader(GLenum(kind));
        glShaderSource(s, 3, parts, nullptr);
        glCompileShader(s);
        GLint ok;
        char log[2000];
        glGetShaderiv(s, GL_COMPILE_STATUS, &ok);
        if (!ok) glGetShaderInfoLog(s, 2000, nullptr, log), Check(false, (name + ": " + log).c_str());
        glAttachShader(p.Id, s);
    }
    glLinkProgram(p.Id);
    GLint ok, count;
    glGetProgramiv(p.Id, GL_LINK_STATUS, &ok);
    Check(ok, (name + " doesn't link").c_str());
    glGetProgramiv(p.Id, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
        char n[100];
        GLint size;
        GLenum type;
        glGetActiveUniform(p.Id, GLuint(i), 100, nullptr, &size, &type, n);
        p.Places[n] = glGetUniformLocation(p.Id, n);
    }
    m_programs[name] = p;
}

template <class M, class V>
static void Put(M& map, std::string_view name, const V& value) {
    auto it = map.find(name);
    it == map.end() ? void(map.emplace(std::string(name), value)) : void(it->second = value);
}

Stats Device::Run(const CommandBuffer& cb) {
    Stats stats;
    glBindBuffer(GL_ARRAY_BUFFER, m_instances);
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(cb.Instances.size() * sizeof(Instance)), cb.Instances.data(), GL_STREAM_DRAW);
    for (const Command& command : cb.Commands) {
        if (auto* t = std::get_if<Cmd::Target>(&command)) {
            bool shadow = std::string_view(t->Name) == "shadow", resolve = std::string_view(t->Name) == "screen";
            if (resolve) {
                glBindFramebuffer(GL_READ_FRAMEBUFFER, m_color);
                glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_resolved);
                glBlitFramebuffer(0, 0, Width, Height, 0, 0, Width, Height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
                continue;
            }
            glBindFramebuffer(GL_FRAMEBUFFER, shadow ? m_shadow : m_color);
            if (shadow && m_shadowSize != t->Width) {
                m_shadowSize = t->Width;
                glBindTexture(GL_TEXTURE_2D, m_shadowTexture);
                glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT16, t->Width, t->Height, 0, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, nullptr);
                glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
                glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
                glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
                for (GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T}) glTexParameteri(GL_TEXTURE_2D, wrap, GL_CLAMP_TO_EDGE);
                glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, m_shadowTexture, 0);
            }
            glViewport(0, 0, t->Width, t->Height);
            glDepthMask(GL_TRUE), glColorMask(1, 1, 1, 1);
            glClearColor(t->Color.r, t->Color.g, t->Color.b, 1);
            if (t->Clear) glClear(GL_DEPTH_BUFFER_BIT | (shadow ? 0 : GL_COLOR_BUFFER_BIT));
        } else if (auto* g = std::get_if<Cmd::Global>(&command)) {
            Put(m_vectors, g->Name, g->Value);
        } else if (auto* g = std::get_if<Cmd::Matrix>(&command)) {
            Put(m_matrices, g->Name, g->Value);
        } else if (auto* s = std::get_if<Cmd::State>(&command)) {
            ++stats.States;
            auto found = m_programs.find(std::string_view(s->Shader));
            Check(found != m_programs.end(), s->Shader);
            const Program& p = found->second;
            glUseProgram(p.Id);
            for (auto& [name, place] : p.Places) {
                if (auto v = m_vectors.find(name); v != m_vectors.end()) glUniform4fv(place, 1, &v->second.x);
                if (auto m = m_matrices.find(name); m != m_matrices.end()) glUniformMatrix4fv(place, 1, GL_FALSE, &m->second[0][0]);
                for (size_t i = 0; i < m_textures.size(); ++i)
                    if (m_textures[i].first == name) {
                        glActiveTexture(GLenum(GL_TEXTURE0 + i));
                        glBindTexture(GL_TEXTURE_2D, m_textures[i].second);
                        glUniform1i(place, GLint(i));
                        glActiveTexture(GL_TEXTURE15); // so that an upload disturbs nothing
                    }
            }
            glEnable(GL_DEPTH_TEST);
            glDepthFunc(s->Depth == '<' ? GL_LEQUAL : s->Depth == '=' ? GL_EQUAL : s->Depth == '>' ? GL_GREATER : GL_ALWAYS);
            glDepthMask(s->DepthWrite);
            glColorMask(s->ColorWrite, s->ColorWrite, s->ColorWrite, s->ColorWrite);
            s->Blend ? glEnable(GL_BLEND) : glDisable(GL_BLEND);
            glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA); // premultiplied: alpha 0 adds light
            s->Cull == '-' ? glDisable(GL_CULL_FACE) : glEnable(GL_CULL_FACE);
            glCullFace(s->Cull == 'f' ? GL_FRONT : GL_BACK);
        } else if (auto* d = std::get_if<Cmd::Draw>(&command)) {
            glBindVertexArray(d->Geometry->Vao);
            glBindBuffer(GL_ARRAY_BUFFER, m_instances);
            // ES 3.0 has no first instance: the places of the attributes move instead.
            for (int i = 0; i < 8; ++i)
                glVertexAttribPointer(GLuint(4 + i), 4, i < 4 ? GL_FLOAT : GL_UNSIGNED_BYTE, i >= 4, sizeof(Instance), reinterpret_cast<const void*>(size_t(d->First) * sizeof(Instance) + size_t(i < 4 ? i * 16 : 48 + i * 4)));
            glDrawElementsInstanced(GL_TRIANGLES, d->Geometry->Count, GL_UNSIGNED_INT, nullptr, d->Count);
            ++stats.Draws, stats.Instances += d->Count, stats.Triangles += long(d->Geometry->Count / 3) * d->Count;
        }
    }
    return stats;
}

void Device::Show(int width, int height) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, m_resolved);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glBlitFramebuffer(0, 0, Width, Height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, width == Width ? GL_NEAREST : GL_LINEAR);
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glViewport(0, 0, width, height);
    // What the interface takes for granted.
    glDisable(GL_DEPTH_TEST), glDisable(GL_CULL_FACE), glColorMask(1, 1, 1, 1);
}
std::vector<uint8_t> Device::Read(bool) {
    std::vector<uint8_t> raw(size_t(Width * Height) * 4);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, m_resolved);
    glReadPixels(0, 0, Width, Height, GL_RGBA, GL_UNSIGNED_BYTE, raw.data());
    return raw;
}

} // namespace engine
