#include "engine/ui/drawer.h"

#include <GLES3/gl3.h>

#include <cmath>
#include <cstddef>
#include <cstring>

#include "common/log.h"
#include "engine/render/material.h"
#include "engine/render/shader.h"
#include "engine/scene/time.h"
#include "engine/ui/canvas.h"
#include "engine/ui/interface_shader.h"
#include "engine/ui/lens.h"

namespace engine {

// Texture units: 0 is the atlas, 1 to 4 are a batch's pictures, from 5 on its material's textures, 13 and 14 its masks.
static constexpr int FirstLookUnit = 5, FirstMaskUnit = 13;

InterfaceDrawer::InterfaceDrawer() {
    m_plain = Build("interface", nullptr, false);
    glGenBuffers(1, &m_buffer);
    glGenVertexArrays(1, &m_array);
    glGenTextures(1, &m_atlas);
}

InterfaceDrawer::~InterfaceDrawer() {
    glDeleteProgram(m_plain.Id);
    for (auto& [number, program] : m_programs) glDeleteProgram(program.Id);
    glDeleteBuffers(1, &m_buffer);
    glDeleteVertexArrays(1, &m_array);
    glDeleteTextures(1, &m_atlas);
}

// --- Programs

static bool Attach(GLuint program, GLenum kind, std::initializer_list<const char*> parts, const char* name) {
    GLuint shader = glCreateShader(kind);
    glShaderSource(shader, GLsizei(parts.size()), parts.begin(), nullptr);
    glCompileShader(shader);
    GLint works;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &works);
    if (!works) {
        char log[2000] = "";
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        common::SimLog::Error("Shader program {0} of the interface doesn't compile: {1}", name, log);
    }
    glAttachShader(program, shader);
    glDeleteShader(shader);
    return works;
}

InterfaceDrawer::Program InterfaceDrawer::Build(const char* name, const char* look, bool isMasked) {
    Program program;
    GLuint id = glCreateProgram();
    bool compiles = Attach(id, GL_VERTEX_SHADER, {InterfaceVertexText}, name) &&
                    Attach(id, GL_FRAGMENT_SHADER,
                           {InterfaceFragmentHead, isMasked ? InterfaceMasked : InterfaceUnmasked,
                            look ? look : InterfacePlainLook, InterfaceFragmentText},
                           name);
    GLint works = 0;
    if (compiles) {
        glLinkProgram(id);
        glGetProgramiv(id, GL_LINK_STATUS, &works);
    }
    if (!works) {
        glDeleteProgram(id);
        return program;
    }
    program.Id = id;
    glUseProgram(id);
    program.View = glGetUniformLocation(id, "uView");
    program.AtlasSize = glGetUniformLocation(id, "uAtlasSize");
    program.Time = glGetUniformLocation(id, "uTime");
    glUniform1i(glGetUniformLocation(id, "uAtlas"), 0);
    const GLint units[] = {1, 2, 3, 4};
    glUniform1iv(glGetUniformLocation(id, "uPictures"), 4, units);
    const GLint masks[] = {FirstMaskUnit, FirstMaskUnit + 1};
    glUniform1iv(glGetUniformLocation(id, "uMasks"), 2, masks);
    program.MaskAxes = glGetUniformLocation(id, "uMaskAxes");
    program.MaskUvs = glGetUniformLocation(id, "uMaskUvs");
    program.MaskMore = glGetUniformLocation(id, "uMaskMore");
    program.MaskOffsets = glGetUniformLocation(id, "uMaskOffsets");
    GLint count;
    glGetProgramiv(id, GL_ACTIVE_UNIFORMS, &count);
    int unit = FirstLookUnit;
    for (GLint i = 0; i < count; ++i) {
        char text[100];
        GLint size;
        GLenum type;
        glGetActiveUniform(id, GLuint(i), sizeof text, nullptr, &size, &type, text);
        if (text[0] == 'u') continue; // built-in uniforms
        if (char* bracket = std::strchr(text, '[')) *bracket = 0;
        Program::Value value{glGetUniformLocation(id, text), Property(text), int(type), -1, 0};
        if (text[0] != '_') value.Keyword = Keyword(text); // the uniform is 1 while this keyword is enabled
        if (type == GL_SAMPLER_2D) glUniform1i(value.Location, value.Unit = unit++);
        program.Values.push_back(value);
    }
    return program;
}

// The shader of a material and mask. If it doesn't compile, the default shader is used.
const InterfaceDrawer::Program& InterfaceDrawer::ProgramFor(const Material* look, bool isMasked) {
    const std::string* text = look ? InterfaceShaderText(look->Shader()) : nullptr;
    if (!text && !isMasked) return m_plain;
    auto [place, isNew] = m_programs.try_emplace({text ? &look->Shader() : nullptr, isMasked});
    if (isNew)
        place->second =
            Build(text ? look->Shader().Name.c_str() : "interface", text ? text->c_str() : nullptr, isMasked);
    return place->second.Id ? place->second : m_plain;
}

static void Bind(int unit, const Texture& texture) {
    const GLuint id = texture.Id(); // may upload the texture, which binds it to another unit
    glActiveTexture(GLenum(GL_TEXTURE0 + unit));
    glBindTexture(GL_TEXTURE_2D, id);
}

void InterfaceDrawer::SetValues(const Program& program, const Material& look) {
    for (const Program::Value& value : program.Values) {
        if (value.Unit >= 0) {
            TexturePtr texture = look.Values.Texture(value.Property);
            if (!texture) texture = WhiteTexture();
            Bind(value.Unit, *texture);
            continue;
        }
        const vec4 v =
            value.Keyword ? vec4(look.KeywordMask & value.Keyword ? 1 : 0) : look.Values.Vector(value.Property);
        if (value.Type == GL_FLOAT) glUniform1f(value.Location, v.x);
        if (value.Type == GL_FLOAT_VEC2) glUniform2f(value.Location, v.x, v.y);
        if (value.Type == GL_FLOAT_VEC3) glUniform3f(value.Location, v.x, v.y, v.z);
        if (value.Type == GL_FLOAT_VEC4) glUniform4f(value.Location, v.x, v.y, v.z, v.w);
    }
}

// Sets two masks; a missing one is white.
void InterfaceDrawer::SetMask(const Program& program, const Painter& picture, int number) {
    vec4 axes[2]{}, uvs[2]{}, more[2]{};
    vec2 offsets[2]{};
    for (int i = 0; i < 2; ++i) {
        const Texture* texture = WhiteTexture().get();
        if (number) {
            const PictureMask& mask = picture.Mask(number);
            const vec2 x = mask.At.X * mask.Size.x, y = mask.At.Y * mask.Size.y;
            const float area = x.x * y.y - x.y * y.x;
            if (area != 0) axes[i] = vec4(y.y, -y.x, -x.y, x.x) / area;
            uvs[i] = mask.Uv;
            more[i] = vec4(mask.At.Center, mask.MinAlpha, mask.CutsInside);
            offsets[i] = mask.Offset;
            texture = mask.Picture;
            number = mask.Around;
        }
        Bind(FirstMaskUnit + i, *texture);
    }
    glUniform4fv(program.MaskAxes, 2, &axes[0].x);
    glUniform4fv(program.MaskUvs, 2, &uvs[0].x);
    glUniform4fv(program.MaskMore, 2, &more[0].x);
    glUniform2fv(program.MaskOffsets, 2, &offsets[0].x);
}

// --- Uploads

void InterfaceDrawer::SendAtlas(Atlas& atlas) {
    Atlas::Rows rows = atlas.TakeChanges();
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, m_atlas);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    if (m_atlasHeight != atlas.Height()) {
        m_atlasHeight = atlas.Height();
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, Atlas::Width, m_atlasHeight, 0, GL_RED, GL_UNSIGNED_BYTE,
                     atlas.Texels().data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    } else if (rows.First < rows.End)
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, rows.First, Atlas::Width, rows.End - rows.First, GL_RED, GL_UNSIGNED_BYTE,
                        &atlas.Texels()[size_t(rows.First) * Atlas::Width]);
}

void InterfaceDrawer::SendQuads(const Painter& picture) {
    auto quads = picture.Quads();
    glBindBuffer(GL_ARRAY_BUFFER, m_buffer);
    if (quads.size() == m_sent.size() && !std::memcmp(quads.data(), m_sent.data(), quads.size_bytes())) return;
    m_sent.assign(quads.begin(), quads.end());
    glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(quads.size_bytes()), quads.data(), GL_STREAM_DRAW);
}

// ES 3.0 has no base instance, so the attribute pointers are moved instead.
void InterfaceDrawer::PointTo(uint32_t firstQuad) {
    for (GLuint i = 0; i < 9; ++i) {
        const bool isColor = i >= 6;
        const size_t offset = isColor ? offsetof(Quad, Top) + (i - 6) * sizeof(Color) : i * sizeof(vec4);
        glEnableVertexAttribArray(i);
        glVertexAttribPointer(i, 4, isColor ? GL_UNSIGNED_BYTE : GL_FLOAT, isColor, sizeof(Quad),
                              reinterpret_cast<const void*>(firstQuad * sizeof(Quad) + offset));
        glVertexAttribDivisor(i, 1);
    }
}

void InterfaceDrawer::Draw(Painter& picture) {
    m_draws = 0;
    if (picture.Quads().empty()) return;
    SendAtlas(picture.Glyphs());
    glBindVertexArray(m_array);
    SendQuads(picture);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    const vec2 size = Screen::Size();
    const glm::mat3 view = Interface::Lens() * glm::mat3(2 / size.x, 0, 0, 0, 2 / size.y, 0, 0, 0, 1);
    for (const QuadBatch& batch : picture.Batches()) {
        const Program& program = ProgramFor(batch.Look, batch.Mask);
        glUseProgram(program.Id);
        glUniformMatrix3fv(program.View, 1, GL_FALSE, &view[0].x);
        glUniform2f(program.AtlasSize, float(Atlas::Width), float(m_atlasHeight));
        glUniform1f(program.Time, float(std::fmod(Time::Now(), 3600)));
        if (batch.Look) SetValues(program, *batch.Look);
        if (batch.Mask) SetMask(program, picture, batch.Mask);
        for (size_t i = 0; i < batch.Pictures.size(); ++i)
            if (batch.Pictures[i]) Bind(int(i) + 1, *batch.Pictures[i]);
        PointTo(batch.First);
        glDrawArraysInstanced(GL_TRIANGLE_STRIP, 0, 4, GLsizei(batch.Count));
        ++m_draws;
    }
    glBindVertexArray(0);
}

} // namespace engine
