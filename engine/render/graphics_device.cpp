#include "engine/render/graphics_device.h"

#include "common/asserts.h"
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
    void Save() override {}
    void Restore() override {}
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
    ASSERT(s_current == this, "devices must be destroyed in reverse order of their creation");
    if (s_current == this) s_current = m_before;
}
std::unique_ptr<GraphicsDevice> GraphicsDevice::Null() { return std::make_unique<NullDevice>(); }
GraphicsDevice& GraphicsDevice::Current() {
    if (!s_current) {
        static NullDevice& nothing = *new NullDevice; // never destroyed: static resources may be freed after it
        s_current = &nothing;
    }
    return *s_current;
}

Texture::Texture(const TextureSettings& settings, const void* pixels)
    : Settings(settings),
      m_id(GraphicsDevice::Current().AddTexture(settings, pixels)),
      m_device(GraphicsDevice::Current().Number()) {}
Texture::~Texture() {
    if (GraphicsDevice::Current().Number() == m_device)
        GraphicsDevice::Current().FreeTexture(m_id); // otherwise it was freed with its device
}
uint32_t Texture::Id() const {
    GraphicsDevice& device = GraphicsDevice::Current();
    if (m_device != device.Number()) {
        m_id = device.AddTexture(Settings, Pixels ? Pixels().data() : nullptr);
        m_device = device.Number();
    }
    return m_id;
}
TexturePtr MakeTexture(const TextureSettings& settings, const void* pixels) {
    return std::make_shared<Texture>(settings, pixels);
}
TexturePtr MakePersistentTexture(const TextureSettings& settings, std::function<std::vector<uint8_t>()> pixels) {
    TexturePtr texture = MakeTexture(settings, pixels().data());
    texture->Pixels = std::move(pixels);
    return texture;
}
void EnsureTexture(TexturePtr& texture, const TextureSettings& settings) {
    if (!texture || texture->Settings != settings) texture = MakeTexture(settings);
}

static TexturePtr Plain(uint8_t shade) {
    return MakePersistentTexture({1, 1}, [shade] { return std::vector<uint8_t>{shade, shade, shade, 255}; });
}
const TexturePtr& WhiteTexture() {
    static const TexturePtr texture = Plain(255);
    return texture;
}
const TexturePtr& BlackTexture() {
    static const TexturePtr texture = Plain(0);
    return texture;
}

} // namespace engine
