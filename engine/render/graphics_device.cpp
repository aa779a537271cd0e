#include "engine/render/graphics_device.h"

#include "engine/render/texture.h"

namespace engine {
namespace {

GraphicsDevice* s_current = nullptr;

class NullDevice final : public GraphicsDevice {
  public:
    bool Draws() const override { return false; }
    uint32_t AddMesh(const MeshData&) override { return ++m_last; }
    void FreeMesh(uint32_t) override {}
    uint32_t AddTexture(const TextureSettings&, const void*) override { return ++m_last; }
    void FreeTexture(uint32_t) override {}
    void Finish(const Texture&) override {}
    void SetPixels(const Texture&, const void*) override {}
    void Compile() override {}
    void Resize(int width, int height) override { m_pixels = size_t(width) * size_t(height); }
    std::vector<uint8_t> ReadWindow() override { return std::vector<uint8_t>(m_pixels * 4); }
    void Run(const CommandBuffer&) override {}
    std::vector<uint8_t> Read(const Texture& texture) override {
        return std::vector<uint8_t>(size_t(texture.Width()) * size_t(texture.Height()) * 4);
    }

  private:
    uint32_t m_last = 0;
    size_t m_pixels = 0;
};

} // namespace

GraphicsDevice::GraphicsDevice() : m_before(s_current) {
    static int last = 0;
    m_number = ++last;
    s_current = this;
}
GraphicsDevice::~GraphicsDevice() {
    if (s_current == this) s_current = m_before;
}
std::unique_ptr<GraphicsDevice> GraphicsDevice::Nothing() { return std::make_unique<NullDevice>(); }
GraphicsDevice& GraphicsDevice::Current() {
    if (!s_current) {
        static NullDevice& nothing = *new NullDevice; // outlives all that was made with it
        s_current = &nothing;
    }
    return *s_current;
}

Texture::Texture(const TextureSettings& settings, const void* pixels)
    : Settings(settings),
      Id(GraphicsDevice::Current().AddTexture(settings, pixels)),
      m_device(GraphicsDevice::Current().Number()) {}
Texture::~Texture() {
    if (GraphicsDevice::Current().Number() == m_device)
        GraphicsDevice::Current().FreeTexture(Id); // else it went with its device
}
TexturePtr MakeTexture(const TextureSettings& settings, const void* pixels) {
    return std::make_shared<Texture>(settings, pixels);
}
void EnsureTexture(TexturePtr& texture, const TextureSettings& settings) {
    if (!texture || texture->Settings != settings) texture = MakeTexture(settings);
}

static const TexturePtr& Plain(uint32_t color, TexturePtr& texture, int& device) {
    if (!texture || device != GraphicsDevice::Current().Number()) {
        device = GraphicsDevice::Current().Number();
        texture = MakeTexture({1, 1}, &color);
    }
    return texture;
}
const TexturePtr& WhiteTexture() {
    static TexturePtr texture;
    static int device;
    return Plain(0xffffffffu, texture, device);
}
const TexturePtr& BlackTexture() {
    static TexturePtr texture;
    static int device;
    return Plain(0xff000000u, texture, device);
}

} // namespace engine
