#include <GLES3/gl3.h>

#include <array>
#include <cstring>
#include <deque>
#include <unordered_map>
#include <utility>

#include "common/errors.h"
#include "common/log.h"
#include "engine/render/globals.h"
#include "engine/render/graphics_device.h"
#include "engine/render/shader_text.h"

// The OpenGL ES 3 implementation of GraphicsDevice. All GPU calls for the 3D scene are here.
namespace engine {
namespace {
using glm::vec4;

constexpr GLuint GlobalsBinding = 1;
constexpr int LastUnit = 15; // texture unit reserved for uploads, so that they don't replace bound textures
const char* const Version =
    "#version 300 es\nprecision highp float;\nprecision highp int;\nprecision highp sampler2DShadow;\n";

struct Program {
    struct Uniform { // a uniform outside the Globals buffer
        PropertyId Name;
        GLint Location;
        GLenum Type;
        int Count;
        int Unit; // texture unit; -1: not a texture
    };
    GLuint Id = 0;
    int Version = -1;
    bool Works = false;
    std::vector<Uniform> Values;
    bool HasOwnValues = false; // uniforms other than textures
};
struct GpuMesh {
    GLuint Array = 0, Vertices = 0, Indices = 0;
    GLsizei Count = 0;
    GLenum IndexType = GL_UNSIGNED_SHORT;
};
struct GpuTexture {
    GLuint Id = 0, Frame = 0, Depth = 0;
    GLuint SampledFrame = 0, SampledColor = 0; // framebuffer for multisampling
    TextureSettings Settings;
    bool HasLevels = false;
};

class GlDevice final : public GraphicsDevice {
  public:
    GlDevice() {
        SetUp();
        m_blocks.resize(size_t(GlobalSize()), vec4(0));
        Vertex corners[3]{};
        corners[0].Pos = {-1, -1, 0};
        corners[1].Pos = {-1, 3, 0};
        corners[2].Pos = {3, -1, 0};
        MeshData triangle{{corners, corners + 3}, {0, 1, 2}};
        m_full = AddMesh(triangle);
    }
    void SetUp() { // on a new context
        glGenBuffers(1, &m_instances);
        glGenBuffers(1, &m_globals);
        glGenTextures(1, &m_joints);
        glFrontFace(GL_CW); // the world is left-handed, so front faces are clockwise
        glGetIntegerv(GL_FRAMEBUFFER_BINDING, reinterpret_cast<GLint*>(&m_window));
    }
    ~GlDevice() override {
        for (auto& [id, mesh] : m_meshes) Free(mesh);
        for (auto& [id, texture] : m_textures) Free(texture);
        for (Program& program : m_programs) glDeleteProgram(program.Id);
        glDeleteBuffers(1, &m_instances);
        glDeleteBuffers(1, &m_globals);
        glDeleteTextures(1, &m_joints);
    }

    bool Draws() const override { return true; }
    void Resize(int width, int height) override {
        m_width = width;
        m_height = height;
    }

    uint32_t AddMesh(const MeshData& data) override {
        m_meshes[++m_last] = Upload(data);
        return m_last;
    }
    static GpuMesh Upload(const MeshData& data) {
        GpuMesh mesh;
        mesh.Count = GLsizei(data.Indices.size());
        glGenVertexArrays(1, &mesh.Array);
        glBindVertexArray(mesh.Array);
        glGenBuffers(1, &mesh.Vertices);
        glBindBuffer(GL_ARRAY_BUFFER, mesh.Vertices);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(data.Vertices.size() * sizeof(Vertex)), data.Vertices.data(),
                     GL_STATIC_DRAW);
        glGenBuffers(1, &mesh.Indices);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, mesh.Indices);
        if (data.Vertices.size() <= 0x10000) {
            std::vector<uint16_t> small(data.Indices.begin(), data.Indices.end());
            glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(small.size() * 2), small.data(), GL_STATIC_DRAW);
        } else {
            mesh.IndexType = GL_UNSIGNED_INT;
            glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(data.Indices.size() * 4), data.Indices.data(),
                         GL_STATIC_DRAW);
        }
        auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
        glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), at(offsetof(Vertex, Pos)));
        glVertexAttribPointer(1, 3, GL_BYTE, GL_TRUE, sizeof(Vertex), at(offsetof(Vertex, Normal)));
        glVertexAttribPointer(2, 1, GL_UNSIGNED_BYTE, GL_FALSE, sizeof(Vertex), at(offsetof(Vertex, Joint)));
        glVertexAttribPointer(3, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(Vertex), at(offsetof(Vertex, Color)));
        for (GLuint i = 0; i < 12; ++i) glEnableVertexAttribArray(i);
        for (GLuint i = 4; i < 12; ++i) glVertexAttribDivisor(i, 1);
        glBindVertexArray(0);
        return mesh;
    }
    void FreeMesh(uint32_t id) override {
        auto found = m_meshes.find(id);
        if (found == m_meshes.end()) return;
        Free(found->second);
        m_meshes.erase(found);
    }

    uint32_t AddTexture(const TextureSettings& settings, const void* pixels) override {
        GpuTexture texture;
        texture.Settings = settings;
        texture.HasLevels = pixels && settings.Smooth && settings.Format != TextureFormat::Vectors;
        glGenTextures(1, &texture.Id);
        Fill(texture, pixels);
        m_textures[texture.Id] = texture;
        return texture.Id; // the interface binds it by this id
    }
    void Fill(GpuTexture& texture, const void* pixels) {
        const TextureSettings& settings = texture.Settings;
        glActiveTexture(GL_TEXTURE0 + LastUnit);
        glBindTexture(GL_TEXTURE_2D, texture.Id);
        const bool isShadow = settings.Format == TextureFormat::ShadowMap,
                   isVectors = settings.Format == TextureFormat::Vectors;
        if (isShadow)
            glTexImage2D(GL_TEXTURE_2D, 0, GL_DEPTH_COMPONENT16, settings.Width, settings.Height, 0, GL_DEPTH_COMPONENT,
                         GL_UNSIGNED_SHORT, nullptr);
        else
            glTexImage2D(GL_TEXTURE_2D, 0, isVectors ? GL_RGBA32F : GL_RGBA8, settings.Width, settings.Height, 0,
                         GL_RGBA, isVectors ? GL_FLOAT : GL_UNSIGNED_BYTE, pixels);
        if (texture.HasLevels) glGenerateMipmap(GL_TEXTURE_2D);
        const GLint filter = settings.Smooth && !isVectors ? GL_LINEAR : GL_NEAREST;
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, texture.HasLevels ? GL_LINEAR_MIPMAP_LINEAR : filter);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
        for (GLenum wrap : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
            glTexParameteri(GL_TEXTURE_2D, wrap, settings.Repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
        if (isShadow) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        if (settings.Depth || isShadow) MakeFramebuffers(texture, settings);
    }
    void SetPixels(const Texture& texture, const void* pixels) override {
        glActiveTexture(GL_TEXTURE0 + LastUnit);
        glBindTexture(GL_TEXTURE_2D, texture.Id());
        glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, texture.Width(), texture.Height(), GL_RGBA, GL_UNSIGNED_BYTE, pixels);
        m_savedPixels.erase(texture.Id());
    }
    void FreeTexture(uint32_t id) override {
        auto found = m_textures.find(id);
        if (found == m_textures.end()) return;
        Free(found->second);
        m_textures.erase(found);
        m_savedPixels.erase(id); // the next texture may get this id
    }

    void Finish(const Texture& texture) override {
        GpuTexture& done = m_textures.at(texture.Id());
        FreeFramebuffers(done);
        done.Frame = done.SampledFrame = done.Depth = done.SampledColor = 0;
        done.Settings.Depth = false;
    }

    void Compile() override {
        for (int i = 0; i < ProgramCount(); ++i)
            if (!GetProgram(i).Fragment.empty()) Get(i);
    }

    void Run(const CommandBuffer& commands) override {
        m_buffer = &commands;
        glBindBuffer(GL_ARRAY_BUFFER, m_instances);
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(commands.Instances.size() * sizeof(InstanceData)),
                     commands.Instances.data(), GL_STREAM_DRAW);
        SendJoints(commands.Joints);
        glEnable(GL_DEPTH_TEST);
        m_program = nullptr;
        m_isState = false;
        for (const Command& command : commands.Commands) std::visit([this](const auto& each) { Do(each); }, command);
        Leave(nullptr);
        glBindVertexArray(0);
        // The interface is drawn next and relies on this state.
        glDisable(GL_DEPTH_TEST);
        glDisable(GL_CULL_FACE);
        glColorMask(1, 1, 1, 1);
        glDepthMask(1);
        m_isState = false;
    }

    std::vector<uint8_t> Read(const Texture& texture) override { return Read(m_textures.at(texture.Id())); }
    std::vector<uint8_t> Read(const GpuTexture& from) const {
        std::vector<uint8_t> pixels(size_t(from.Settings.Width) * size_t(from.Settings.Height) * 4);
        GLuint frame = from.Frame;
        if (!frame) {
            glGenFramebuffers(1, &frame);
            glBindFramebuffer(GL_FRAMEBUFFER, frame);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, from.Id, 0);
        }
        glBindFramebuffer(GL_FRAMEBUFFER, frame);
        glPixelStorei(GL_PACK_ALIGNMENT, 1);
        glReadPixels(0, 0, from.Settings.Width, from.Settings.Height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        if (!from.Frame) glDeleteFramebuffers(1, &frame);
        glBindFramebuffer(GL_FRAMEBUFFER, m_window);
        return pixels;
    }
    std::vector<uint8_t> ReadWindow() override {
        std::vector<uint8_t> pixels(size_t(m_width) * size_t(m_height) * 4);
        glBindFramebuffer(GL_FRAMEBUFFER, m_window);
        glPixelStorei(GL_PACK_ALIGNMENT, 1);
        glReadPixels(0, 0, m_width, m_height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
        return pixels;
    }

    void Save() override {
        for (const auto& [id, mesh] : m_meshes)
            if (!m_savedMeshes.contains(id)) m_savedMeshes[id] = Read(mesh);
        for (const auto& [id, texture] : m_textures) // those with framebuffers are drawn anew in each frame
            if (!texture.Frame && !m_savedPixels.contains(id)) m_savedPixels[id] = Read(texture);
    }
    void Restore() override {
        const auto meshes = std::exchange(m_savedMeshes, {});
        const auto pixels = std::exchange(m_savedPixels, {});
        if (glIsVertexArray(m_meshes.at(m_full).Array)) return; // still the same context
        // Before SetUp, which may otherwise get their ids for new textures.
        for (auto& [id, texture] : m_textures) Fill(texture, pixels.contains(id) ? pixels.at(id).data() : nullptr);
        for (auto& [id, mesh] : m_meshes) mesh = Upload(meshes.contains(id) ? meshes.at(id) : MeshData());
        m_programs.clear();
        m_isSent = false;
        SetUp();
        Compile();
    }

  private:
    template <class T>
    static std::vector<T> Read(GLuint buffer) {
        GLint size = 0;
        glBindBuffer(GL_COPY_READ_BUFFER, buffer);
        glGetBufferParameteriv(GL_COPY_READ_BUFFER, GL_BUFFER_SIZE, &size);
        const auto* from = static_cast<const T*>(glMapBufferRange(GL_COPY_READ_BUFFER, 0, size, GL_MAP_READ_BIT));
        std::vector<T> data;
        if (from) data.assign(from, from + size_t(size) / sizeof(T));
        glUnmapBuffer(GL_COPY_READ_BUFFER);
        return data;
    }
    static MeshData Read(const GpuMesh& mesh) {
        if (mesh.IndexType == GL_UNSIGNED_INT) return {Read<Vertex>(mesh.Vertices), Read<uint32_t>(mesh.Indices)};
        const std::vector<uint16_t> small = Read<uint16_t>(mesh.Indices);
        return {Read<Vertex>(mesh.Vertices), {small.begin(), small.end()}};
    }

    static void Free(GpuMesh& mesh) {
        glDeleteVertexArrays(1, &mesh.Array);
        glDeleteBuffers(1, &mesh.Vertices);
        glDeleteBuffers(1, &mesh.Indices);
    }
    static void Free(GpuTexture& texture) {
        glDeleteTextures(1, &texture.Id);
        FreeFramebuffers(texture);
    }
    static void FreeFramebuffers(const GpuTexture& texture) {
        const GLuint frames[] = {texture.Frame, texture.SampledFrame},
                     buffers[] = {texture.Depth, texture.SampledColor};
        glDeleteFramebuffers(2, frames); // 0 is ignored
        glDeleteRenderbuffers(2, buffers);
    }

    void MakeFramebuffers(GpuTexture& texture, const TextureSettings& settings) {
        const bool isShadow = settings.Format == TextureFormat::ShadowMap;
        glGenFramebuffers(1, &texture.Frame);
        glBindFramebuffer(GL_FRAMEBUFFER, texture.Frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, isShadow ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                               texture.Id, 0);
        if (!isShadow) {
            GLint maxSamples = 1;
            glGetIntegerv(GL_MAX_SAMPLES, &maxSamples);
            const int samples = std::min(settings.Samples, int(maxSamples));
            if (samples > 1) {
                glGenFramebuffers(1, &texture.SampledFrame);
                glBindFramebuffer(GL_FRAMEBUFFER, texture.SampledFrame);
                glGenRenderbuffers(1, &texture.SampledColor);
                glBindRenderbuffer(GL_RENDERBUFFER, texture.SampledColor);
                glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_RGBA8, settings.Width, settings.Height);
                glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, texture.SampledColor);
            }
            glGenRenderbuffers(1, &texture.Depth);
            glBindRenderbuffer(GL_RENDERBUFFER, texture.Depth);
            glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? samples : 0, GL_DEPTH_COMPONENT24,
                                             settings.Width, settings.Height);
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, texture.Depth);
        }
        if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
            throw common::InvalidOperationError("the GPU can't render to this texture format");
        glBindFramebuffer(GL_FRAMEBUFFER, m_window);
    }

    // Uploads the joint matrices as a texture: three texels per joint, 256 joints per row.
    void SendJoints(const std::vector<vec4>& joints) {
        const size_t rows = std::max<size_t>(1, (joints.size() + 767) / 768);
        m_texels.assign(joints.begin(), joints.end());
        m_texels.resize(rows * 768);
        glActiveTexture(GL_TEXTURE0 + LastUnit);
        glBindTexture(GL_TEXTURE_2D, m_joints);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA32F, 768, GLsizei(rows), 0, GL_RGBA, GL_FLOAT, m_texels.data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        m_pictures[GlobalIds::Joints] = m_joints;
    }

    // Compiles the program on first use. If that fails, it logs an error once, and the program draws nothing.
    Program& Get(int number) {
        if (m_programs.size() <= size_t(number)) m_programs.resize(size_t(number) + 1);
        Program& program = m_programs[size_t(number)];
        const ProgramText& text = GetProgram(number);
        if (program.Version != text.Version) {
            glDeleteProgram(program.Id);
            program = {};
            program.Version = text.Version;
            Build(program, text);
        }
        return program;
    }
    static bool Attach(const Program& program, GLenum kind, const ProgramText& text) {
        static const std::string block = GlobalBlock();
        const bool isVertex = kind == GL_VERTEX_SHADER;
        const char* parts[] = {Version, text.Defines.c_str(), block.c_str(), isVertex ? VertexText : FragmentText,
                               isVertex ? "" : text.Fragment.c_str()};
        GLuint shader = glCreateShader(kind);
        glShaderSource(shader, 5, parts, nullptr);
        glCompileShader(shader);
        GLint works;
        glGetShaderiv(shader, GL_COMPILE_STATUS, &works);
        if (!works) {
            char log[2000] = "";
            glGetShaderInfoLog(shader, sizeof log, nullptr, log);
            common::SimLog::Error("Shader program {0} doesn't compile: {1}", text.Name, log);
        }
        glAttachShader(program.Id, shader);
        glDeleteShader(shader);
        return works;
    }
    static void Build(Program& program, const ProgramText& text) {
        program.Id = glCreateProgram();
        if (!Attach(program, GL_VERTEX_SHADER, text) || !Attach(program, GL_FRAGMENT_SHADER, text)) return;
        glLinkProgram(program.Id);
        GLint works, count;
        glGetProgramiv(program.Id, GL_LINK_STATUS, &works);
        if (!works) return common::SimLog::Error("Shader program {0} doesn't link", text.Name);
        program.Works = true;
        GLuint block = glGetUniformBlockIndex(program.Id, "Globals");
        if (block != GL_INVALID_INDEX) glUniformBlockBinding(program.Id, block, GlobalsBinding);
        glUseProgram(program.Id);
        glGetProgramiv(program.Id, GL_ACTIVE_UNIFORMS, &count);
        int unit = 0;
        for (GLint i = 0; i < count; ++i) {
            char name[100];
            GLint size;
            GLenum type;
            glGetActiveUniform(program.Id, GLuint(i), sizeof name, nullptr, &size, &type, name);
            if (char* bracket = std::strchr(name, '[')) *bracket = 0;
            GLint place = glGetUniformLocation(program.Id, name);
            if (place < 0) continue; // part of the Globals buffer
            const bool isTexture = type == GL_SAMPLER_2D || type == GL_SAMPLER_2D_SHADOW;
            program.Values.push_back({Property(name), place, type, size, isTexture ? unit : -1});
            if (isTexture)
                glUniform1i(place, unit++);
            else
                program.HasOwnValues = true;
        }
    }

    // Resolves a multisampled target before the next one is used.
    void Leave(const GpuTexture* next) {
        if (m_target && m_target != next && m_target->SampledFrame) {
            glBindFramebuffer(GL_READ_FRAMEBUFFER, m_target->SampledFrame);
            glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_target->Frame);
            const int width = m_target->Settings.Width, height = m_target->Settings.Height;
            glBlitFramebuffer(0, 0, width, height, 0, 0, width, height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
        }
        m_target = next;
        if (!next) {
            glBindFramebuffer(GL_FRAMEBUFFER, m_window);
            glViewport(0, 0, m_width, m_height);
        }
    }
    static GLuint DrawFramebuffer(const GpuTexture& texture) {
        return texture.SampledFrame ? texture.SampledFrame : texture.Frame;
    }

    void Do(const Cmd::Begin&) {}
    void Do(const Cmd::Target& command) {
        const GpuTexture* to = command.To ? &m_textures.at(command.To->Id()) : nullptr;
        Leave(to);
        if (to) glBindFramebuffer(GL_FRAMEBUFFER, DrawFramebuffer(*to));
        const int width = to ? to->Settings.Width : m_width, height = to ? to->Settings.Height : m_height;
        const vec4 part = command.Viewport * vec4(width, height, width, height);
        const GLint x = GLint(part.x + .5f), y = GLint(part.y + .5f);
        const GLsizei wide = GLsizei(part.z + .5f), high = GLsizei(part.w + .5f);
        glViewport(x, y, wide, high);
        if (!command.ClearColor && !command.ClearDepth) return;
        glDepthMask(GL_TRUE);
        glColorMask(1, 1, 1, 1);
        m_isState = false;
        glEnable(GL_SCISSOR_TEST);
        glScissor(x, y, wide, high);
        glClearColor(command.Color.r, command.Color.g, command.Color.b, command.Color.a);
        const bool hasColor = !command.To || command.To->Settings.Format != TextureFormat::ShadowMap;
        glClear((command.ClearDepth ? GL_DEPTH_BUFFER_BIT : 0u) |
                (command.ClearColor && hasColor ? GL_COLOR_BUFFER_BIT : 0u));
        glDisable(GL_SCISSOR_TEST);
    }
    void Do(const Cmd::Global& command) {
        const int place = GlobalPlace(command.Name);
        const vec4* from = &m_buffer->Vectors[command.First];
        if (place < 0) {
            m_others[command.Name].assign(from, from + command.Count);
            return;
        }
        const size_t count = std::min<size_t>(command.Count, m_blocks.size() - size_t(place));
        if (!std::memcmp(&m_blocks[size_t(place)], from, count * sizeof(vec4))) return;
        std::copy_n(from, count, &m_blocks[size_t(place)]);
        m_isSent = false;
    }
    void Do(const Cmd::GlobalTexture& command) {
        m_pictures[command.Name] = command.Value ? command.Value->Id() : 0;
        m_program = nullptr; // forces the next Use() to bind it
    }

    void Do(const Cmd::Use& command) {
        Program& program = Get(command.Program);
        if (m_program != &program || program.HasOwnValues) {
            m_program = &program;
            glUseProgram(program.Id);
            SetValues(nullptr, nullptr);
        }
        SetState(command.State);
    }
    void Do(const Cmd::Values& command) { SetValues(command.Of, command.Own); }
    void SetValues(const PropertyBlock* material, const PropertyBlock* own) {
        for (const Program::Uniform& value : m_program->Values) {
            const PropertyBlock* from = own && own->Has(value.Name)             ? own
                                        : material && material->Has(value.Name) ? material
                                                                                : nullptr;
            if (value.Unit >= 0) {
                GLuint texture = m_pictures[value.Name];
                if (from)
                    if (TexturePtr picture = from->Texture(value.Name)) texture = picture->Id();
                glActiveTexture(GLenum(GL_TEXTURE0 + value.Unit));
                glBindTexture(GL_TEXTURE_2D, texture);
                glActiveTexture(GL_TEXTURE0 + LastUnit);
                continue;
            }
            vec4 one(0);
            std::span<const vec4> many(&one, 1);
            if (from) {
                one = from->Vector(value.Name);
                if (!from->Vectors(value.Name).empty()) many = from->Vectors(value.Name);
            } else if (auto global = m_others.find(value.Name); global != m_others.end())
                many = global->second;
            SetUniform(value, many);
        }
    }
    static void SetUniform(const Program::Uniform& value, std::span<const vec4> from) {
        const GLsizei count = std::min(GLsizei(from.size()), GLsizei(value.Count));
        if (value.Type == GL_FLOAT_VEC4) glUniform4fv(value.Location, count, &from[0].x);
        if (value.Type == GL_FLOAT)
            glUniform1fv(value.Location, std::min(value.Count, int(from.size()) * 4), &from[0].x);
        if (value.Type == GL_FLOAT_VEC3) glUniform3f(value.Location, from[0].x, from[0].y, from[0].z);
        if (value.Type == GL_FLOAT_VEC2) glUniform2f(value.Location, from[0].x, from[0].y);
        if (value.Type == GL_FLOAT_MAT4 && from.size() >= 4)
            glUniformMatrix4fv(value.Location, 1, GL_FALSE, &from[0].x);
    }
    void SetState(const PassState& state) {
        if (m_isState && state == m_state) return;
        m_isState = true;
        m_state = state;
        const GLenum depths[] = {GL_LEQUAL, GL_EQUAL, GL_GREATER, GL_ALWAYS};
        glDepthFunc(depths[int(state.Depth)]);
        glDepthMask(state.DepthWrite);
        const GLboolean color = state.ColorWrite;
        glColorMask(color, color, color, color);
        state.Mix == Blend::Over ? glEnable(GL_BLEND) : glDisable(GL_BLEND);
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA); // premultiplied alpha: alpha 0 gives additive blending
        state.Sides == Cull::None ? glDisable(GL_CULL_FACE) : glEnable(GL_CULL_FACE);
        glCullFace(state.Sides == Cull::Front ? GL_FRONT : GL_BACK);
    }

    void Do(const Cmd::Draw& command) {
        if (!m_program || !m_program->Works) return;
        if (!m_isSent) {
            glBindBuffer(GL_UNIFORM_BUFFER, m_globals);
            glBufferData(GL_UNIFORM_BUFFER, GLsizeiptr(m_blocks.size() * sizeof(vec4)), m_blocks.data(),
                         GL_STREAM_DRAW);
            glBindBufferBase(GL_UNIFORM_BUFFER, GlobalsBinding, m_globals);
            m_isSent = true;
        }
        const GpuMesh& mesh = m_meshes.at(command.Geometry ? command.Geometry->Id : m_full);
        glBindVertexArray(mesh.Array);
        glBindBuffer(GL_ARRAY_BUFFER, m_instances);
        // ES 3.0 has no base instance, so the attribute pointers are moved instead.
        const size_t first = command.First * sizeof(InstanceData);
        for (GLuint i = 0; i < 8; ++i) {
            const size_t offset = i < 4 ? i * sizeof(vec4) : 4 * sizeof(vec4) + (i - 4) * sizeof(Color);
            glVertexAttribPointer(4 + i, 4, i < 4 ? GL_FLOAT : GL_UNSIGNED_BYTE, i >= 4, sizeof(InstanceData),
                                  reinterpret_cast<const void*>(first + offset));
        }
        glDrawElementsInstanced(GL_TRIANGLES, mesh.Count, mesh.IndexType, nullptr, GLsizei(command.Count));
    }
    void Do(const Cmd::Copy& command) {
        Leave(nullptr);
        const GpuTexture* from = command.From ? &m_textures.at(command.From->Id()) : nullptr;
        const GpuTexture* to = command.To ? &m_textures.at(command.To->Id()) : nullptr;
        glBindFramebuffer(GL_READ_FRAMEBUFFER, from ? from->Frame : m_window);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to ? to->Frame : m_window);
        const int width = from ? from->Settings.Width : m_width, height = from ? from->Settings.Height : m_height;
        const int wide = to ? to->Settings.Width : m_width, high = to ? to->Settings.Height : m_height;
        glBlitFramebuffer(0, 0, width, height, 0, 0, wide, high, GL_COLOR_BUFFER_BIT,
                          width == wide && height == high ? GL_NEAREST : GL_LINEAR);
        glBindFramebuffer(GL_FRAMEBUFFER, m_window);
    }
    void Do(const Cmd::Dispatch&) {}
    void Do(const Cmd::Procedural&) {}

    const CommandBuffer* m_buffer = nullptr;
    std::unordered_map<uint32_t, GpuMesh> m_meshes;
    std::unordered_map<uint32_t, GpuTexture> m_textures;
    std::unordered_map<uint32_t, MeshData> m_savedMeshes; // see Save
    std::unordered_map<uint32_t, std::vector<uint8_t>> m_savedPixels;
    std::deque<Program> m_programs; // a deque keeps pointers valid
    std::vector<vec4> m_blocks, m_texels;
    std::unordered_map<PropertyId, std::vector<vec4>> m_others; // globals that aren't part of the uniform buffer
    std::unordered_map<PropertyId, GLuint> m_pictures;
    const GpuTexture* m_target = nullptr;
    const Program* m_program = nullptr;
    PassState m_state;
    bool m_isState = false, m_isSent = false;
    GLuint m_instances = 0, m_globals = 0, m_joints = 0, m_window = 0;
    uint32_t m_last = 0, m_full = 0;
    int m_width = 0, m_height = 0;
};

} // namespace

std::unique_ptr<GraphicsDevice> GraphicsDevice::OnContext() { return std::make_unique<GlDevice>(); }

} // namespace engine
