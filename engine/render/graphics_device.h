#pragma once
#include <memory>

#include "engine/render/command_buffer.h"

// Executes command buffers and owns GPU resources. The latest device is the current one: on a window's context, or a
// null device for tests and clients without a GPU.
namespace engine {

class GraphicsDevice {
  public:
    static std::unique_ptr<GraphicsDevice> OnContext(); // OpenGL ES 3, on the current context of this thread
    static std::unique_ptr<GraphicsDevice> Null();      // renders nothing
    static GraphicsDevice& Current();                   // a null device if there is no other
    virtual ~GraphicsDevice();
    int Number() const { return m_number; } // unique among all devices of the process

    virtual bool Draws() const = 0;
    virtual uint32_t AddMesh(const MeshData& data) = 0;
    virtual void FreeMesh(uint32_t id) = 0;
    virtual uint32_t AddTexture(const TextureSettings& settings, const void* pixels) = 0;
    virtual void FreeTexture(uint32_t id) = 0;
    virtual void Finish(const Texture& texture) = 0; // ends rendering to it: frees its framebuffers
    virtual void SetPixels(const Texture& texture, const void* pixels) = 0; // only for textures created without pixels
    virtual void Compile() = 0;                     // compiles all programs in advance, to avoid stalls during a battle
    virtual void Resize(int width, int height) = 0; // size of the window in pixels
    virtual void Run(const CommandBuffer& commands) = 0;
    virtual std::vector<uint8_t> Read(const Texture& texture) = 0; // RGBA, bottom row first
    virtual std::vector<uint8_t> ReadWindow() = 0;
    // Phones may take the graphics context away while the game is in the background. Save copies the resources to
    // memory that it hasn't copied yet; if the context is a new one, Restore creates them again, with the same ids.
    virtual void Save() = 0;
    virtual void Restore() = 0;

  protected:
    GraphicsDevice();

  private:
    GraphicsDevice* m_before; // becomes current again when this one is destroyed
    int m_number;
};

} // namespace engine
