#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <vector>

#include "sim/model/core.h"

// Poses of moving entities by tick, from which views place and smooth them. Each entity has one ring buffer, outside
// the frame, so it doesn't roll back. The simulation writes poses of verified ticks only; the view adds predicted poses
// for later ticks.
namespace sim {

struct SimpleFrame {
    bool IsVerified = false; // written by the simulation, not predicted by the view
    bool IsHardSync = false; // the view jumps to this pose instead of smoothing
    bool Success = false;    // confirmed by a verified tick
    int32_t Number = 0;
    FixedVector3 Position;
    FixedQuaternion Rotation{};

    SimpleFrame() = default;
    SimpleFrame(int32_t number, FixedVector3 position, const FixedQuaternion& rotation, bool isVerified,
                bool isHardSync)
        : IsVerified(isVerified), IsHardSync(isHardSync), Number(number), Position(position), Rotation(rotation) {}
    bool IsSameValue(const SimpleFrame& other) const {
        return Position == other.Position && Rotation == other.Rotation;
    }
    bool operator==(const SimpleFrame& other) const { return Number == other.Number && IsSameValue(other); }
    SimpleFrame Clone() const { return {Number, Position, Rotation, IsVerified, IsHardSync}; }
};
std::string ToText(const SimpleFrame& frame);

class SimpleFrameBuffer {
  public:
    explicit SimpleFrameBuffer(int count) : Data(size_t(count)) {}

    std::vector<SimpleFrame> Data; // tick n is stored in slot n % Capacity()
    int32_t Index = -1;            // slot of the oldest pose; -1: empty
    int32_t Count = 0;             // exceeds the capacity if poses aren't read; readers then skip to the newest
    int32_t Verified = 0;

    int32_t Capacity() const { return int32_t(Data.size()); }
    int32_t Tail() const { return (Index + Count - 1) % Capacity(); }
    int32_t PreTail() const { return (Index + Count - 2) % Capacity(); }
    SimpleFrame& operator[](int slot) { return Data.at(size_t(slot)); }

    void Reset();
    void Resize(int count); // never shrinks
    // Returns 0: not stored; 1: a new tick, or it replaced a wrong prediction; 2: equal to the prediction; 3: the tick
    // was simulated again.
    int PushSimpleFrame(SimpleFrame frame, int32_t entityIndex, bool isShowNewFrame);
    int RemoveSimpleFrame(int count); // removes the oldest poses
    bool PopSimpleFrame(SimpleFrame& frame);
    SimpleFrameBuffer Clone() const { return *this; }
    void CopyTo(SimpleFrameBuffer& buffer) const;
    void DumpBufferNumbers() const;
    void DumpBufferNumbers(int count) const;
    std::string ToString() const;
};

// Measures wall-clock time; for diagnostics only.
class Stopwatch {
  public:
    void Restart() {
        m_elapsed = 0;
        m_start = Now();
    }
    void Stop() {
        m_elapsed = Micros();
        m_start = 0;
    }
    int64_t Micros() const { return m_start ? m_elapsed + Now() - m_start : m_elapsed; }
    int64_t ElapsedMilliseconds() const { return Micros() / 1000; }

  private:
    static int64_t Now();

    int64_t m_start = 0;   // in microseconds; 0: stopped
    int64_t m_elapsed = 0; // in microseconds, up to the last Stop
};

// Access to the ring buffers, and measurement of the latency from an input to its first effect.
namespace SimpleFrameUtils {

// Creates the ring buffer if needed. Only views may call it, between ticks.
SimpleFrameBuffer& GetSimpleFrameBuffer(EntityHandle entity, int count);
// Stores nothing for entities without a view, which have no ring buffer. Also ends the measurement of the input
// latency.
void InsertSimpleFrame(EntityHandle entity, const SimpleFrame& frame, bool isShowFrame = false);
// Stores the entity's pose of this tick, on verified frames only. A predicted frame ignores the players' input, so its
// pose would be worse than the view's own prediction.
void InsertPose(ThreadFrameView frame, EntityHandle entity);
void RemoveSimpleFrame(EntityHandle entity, int count);
void ClearSimpleFrame(EntityHandle entity);
// For systems: does nothing on predicted frames.
void ClearPoses(const Frame& frame, EntityHandle entity);
// Empties the ring buffers but keeps them. After a resync, old predictions would block all later ticks.
void ClearAll();
void Reset(); // deletes all ring buffers

extern std::vector<std::unique_ptr<SimpleFrameBuffer>> SimpleFrameBuffers; // by entity index; null: no ring buffer
// One pose per entity index, for external users; the game stores none.
extern std::array<SimpleFrame, 1024> LastSimpleFrame;

extern int32_t InputFrame;                       // tick whose input latency is measured; 0: none
extern Stopwatch Input2Simulate, Input2View;     // time since the input was polled
extern std::atomic<bool> Input2SimulateUpdate;   // the simulation hasn't reached the tick yet
extern bool Input2ViewUpdate;                    // the view hasn't shown the tick yet
extern int64_t Input2SimulateLag, Input2ViewLag; // last results, in milliseconds
void BeginInputMeasure(int32_t tick);            // called by the input poll; ignored while a measurement runs
void EndViewMeasure(int32_t shownTick);          // called by the entity view

} // namespace SimpleFrameUtils

// Logs the duration of its scope.
class StopwatchBlock {
  public:
    explicit StopwatchBlock(std::string_view blockName);
    ~StopwatchBlock();

  private:
    Stopwatch m_stopwatch;
    std::string_view m_name;
};

} // namespace sim
