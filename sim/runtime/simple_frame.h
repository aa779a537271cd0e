#pragma once
#include <array>
#include <atomic>
#include <memory>
#include <vector>

#include "sim/model/core.h"

// The poses of moving entities by tick, for the views that place and smooth them: one ring per entity, kept outside the
// rolled-back frame. The simulation writes the poses of verified ticks only; the view adds guesses of ticks to come.
namespace sim {

struct SimpleFrame {
    bool IsVerified = false; // written by the simulation, not guessed by the view
    bool IsHardSync = false; // the view jumps here
    bool Success = false;    // confirmed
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

    std::vector<SimpleFrame> Data; // tick n lies in slot n % Capacity()
    int32_t Index = -1;            // slot of the oldest; -1: empty
    int32_t Count = 0;             // grows past the capacity when nobody reads: readers then go to the newest
    int32_t Verified = 0;

    int32_t Capacity() const { return int32_t(Data.size()); }
    int32_t Tail() const { return (Index + Count - 1) % Capacity(); }
    int32_t PreTail() const { return (Index + Count - 2) % Capacity(); }
    SimpleFrame& operator[](int slot) { return Data.at(size_t(slot)); }

    void Reset();
    void Resize(int count); // only grows
    // 0: not stored; 1: a new tick, or a guess that was wrong; 2: equal to the guess; 3: the tick was simulated again.
    int PushSimpleFrame(SimpleFrame frame, int32_t entityIndex, bool isShowNewFrame);
    int RemoveSimpleFrame(int count); // the oldest ones
    bool PopSimpleFrame(SimpleFrame& frame);
    SimpleFrameBuffer Clone() const { return *this; }
    void CopyTo(SimpleFrameBuffer& buffer) const;
    void DumpBufferNumbers() const;
    void DumpBufferNumbers(int count) const;
    std::string ToString() const;
};

// Real time, for measurements only.
class Stopwatch {
  public:
    void Restart() { m_elapsed = 0, m_start = Now(); }
    void Stop() { m_elapsed = Micros(), m_start = 0; }
    int64_t Micros() const { return m_start ? m_elapsed + Now() - m_start : m_elapsed; }
    int64_t ElapsedMilliseconds() const { return Micros() / 1000; }

  private:
    static int64_t Now();

    int64_t m_start = 0; // 0: stopped
    int64_t m_elapsed = 0;
};

// The store, and the time from polling an input to its first effect.
namespace SimpleFrameUtils {

// Made when there is none. Views call it between ticks; nobody else adds rings.
SimpleFrameBuffer& GetSimpleFrameBuffer(EntityHandle entity, int count);
// Entities without a view have no ring: their snapshots go nowhere.
void InsertSimpleFrame(EntityHandle entity, const SimpleFrame& frame, bool isShowFrame = false);
// The entity's pose at this tick. Nothing on a predicted frame, where nobody's input counts: what it makes of a tick is
// worse than the view's own guess, and must not stand in its way.
void InsertPose(ThreadFrameView frame, EntityHandle entity);
void RemoveSimpleFrame(EntityHandle entity, int count);
void ClearSimpleFrame(EntityHandle entity);
// For systems: only on a verified frame.
void ClearPoses(const Frame& frame, EntityHandle entity);
// The rings stay, empty: after a jump of the session, old guesses would refuse every later tick.
void ClearAll();
void Reset(); // forgets every ring

extern std::vector<std::unique_ptr<SimpleFrameBuffer>> SimpleFrameBuffers; // by entity index; null: no ring
extern std::array<SimpleFrame, 1024> LastSimpleFrame;                      // for whoever wants to note one per entity

extern int32_t InputFrame;                       // tick whose input is measured; 0: none
extern Stopwatch Input2Simulate, Input2View;     // since the input was polled
extern std::atomic<bool> Input2SimulateUpdate;   // the simulation hasn't got there yet
extern bool Input2ViewUpdate;                    // the view hasn't
extern int64_t Input2SimulateLag, Input2ViewLag; // of the last measurement, in milliseconds
void BeginInputMeasure(int32_t tick);            // by the input poll; nothing while one runs
void EndViewMeasure(int32_t shownTick);          // by the entity view

} // namespace SimpleFrameUtils

// Logs how long its scope took.
class StopwatchBlock {
  public:
    explicit StopwatchBlock(std::string_view blockName);
    ~StopwatchBlock();

  private:
    Stopwatch m_stopwatch;
    std::string_view m_name;
};

} // namespace sim
