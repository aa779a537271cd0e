#pragma once
#include <memory>

#include "engine/render/command_buffer.h"

// Runs commands. There is one at a time: on a window's context, or one that draws nothing, for tests and for clients
// without a GPU.
namespace engine {

class GraphicsDevice {
  public:
    static std::unique_ptr<GraphicsDevice> OnContext(); // OpenGL ES 3, on the thread's current context
    static std::unique_ptr<GraphicsDevice> Nothing();   // counts, but draws nothing
    static GraphicsDevice& Current();                   // one that draws nothing if there is no other
    virtual ~GraphicsDevice();
    int Number() const { return m_number; } // no other one ever has it

    virtual bool Draws() const = 0;
    virtual uint32_t AddMesh(const MeshData& data) = 0;
    virtual void FreeMesh(uint32_t id) = 0;
    virtual uint32_t AddTexture(const TextureSettings& settings, const void* pixels) = 0;
    virtual void FreeTexture(uint32_t id) = 0;
    virtual void Finish(const Texture& texture) = 0; // nothing more will be drawn into it: its picture stays
    virtual void SetPixels(const Texture& texture, const void* pixels) = 0; // of one that was made without any
    virtual void Compile() = 0;                     // all programs, so that none is compiled in the middle of a battle
    virtual void Resize(int width, int height) = 0; // of the window, in pixels
    virtual void Run(const CommandBuffer& commands) = 0;
    virtual std::vector<uint8_t> Read(const Texture& texture) = 0; // 4 bytes a pixel, the bottom row first
    virtual std::vector<uint8_t> ReadWindow() = 0;

  protected:
    GraphicsDevice();

  private:
    GraphicsDevice* m_before; // the current one, until this goes
    int m_number;
};

} // namespace engine
