#include "sim/runtime/simple_frame.h"

#include <chrono>
#include <memory>

#include "lockstep/frame/sim_log.h"
#include "sim/model/frame.h"

namespace sim {

int64_t Stopwatch::Now() {
    return std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

std::string ToText(const SimpleFrame& f) {
    return common::Format("[{0}]IsVerified:{1}, Success:{2}, Position:{3}, Rotation:{4}, IsHardSync:{5}", f.Number,
                          f.IsVerified, f.Success, f.Position, f.Rotation, f.IsHardSync);
}

void SimpleFrameBuffer::Reset() {
    Index = -1;
    Count = Verified = 0;
    Data.assign(Data.size(), {});
}

void SimpleFrameBuffer::Resize(int count) {
    if (Capacity() < count) Data.resize(size_t(count));
}

int SimpleFrameBuffer::PushSimpleFrame(SimpleFrame frame, int32_t entityIndex, bool isShowNewFrame) {
    int slot = frame.Number % Capacity();
    SimpleFrame& present = (*this)[slot];
    bool isEmpty = present.Number == 0 && present.Position == FixedVector3() && present.Rotation == FixedQuaternion{};
    int result = 0;
    if ((frame.Number > present.Number && present.IsVerified) || isEmpty) {
        frame.Success = frame.IsVerified;
        present = frame;
        if (Count == 0) Index = slot;
        ++Count;
        Verified += frame.IsVerified;
        result = 1;
    } else if (frame.Number == present.Number && present.IsVerified && frame.IsVerified) {
        frame.Success = present.Success;
        present = frame;
        result = 3;
    } else if (frame.Number == present.Number && !present.IsVerified) {
        bool same = present.IsSameValue(frame);
        frame.Success = same && frame.IsVerified;
        present = frame;
        Verified += frame.IsVerified;
        result = same ? 2 : 1;
    }
    if (isShowNewFrame)
        lockstep::SimLog::Info("[Entity_{0}]SimpleFrameBuffer[{1}] Add New Frame:[{2}] ret:[{3}]", entityIndex, Count,
                               frame, result);
    return result;
}

int SimpleFrameBuffer::RemoveSimpleFrame(int count) {
    if (count <= 0) return count;
    Count -= count;
    Index = (Index + count) % Capacity();
    return count;
}

bool SimpleFrameBuffer::PopSimpleFrame(SimpleFrame& frame) {
    frame = {};
    if (Count < 1) return false;
    frame = (*this)[Index];
    Index = (Index + 1) % Capacity();
    --Count;
    Verified -= frame.IsVerified;
    return true;
}

void SimpleFrameBuffer::CopyTo(SimpleFrameBuffer& buffer) const {
    if (buffer.Capacity() < Capacity()) throw common::IndexOutOfRangeError();
    buffer.Index = Index;
    buffer.Count = Count;
    buffer.Verified = Verified;
    std::copy(Data.begin(), Data.end(), buffer.Data.begin());
}

void SimpleFrameBuffer::DumpBufferNumbers() const {
    std::string text = common::Format("[{0}]SimpleFrameBuffer->{{", Capacity());
    for (int slot = 0; slot < Capacity(); ++slot) {
        if (slot == Index) text += "Head->";
        if (Count > 0 && slot == Tail()) text += "tail->";
        text += common::Format("[{0}]", Data[size_t(slot)].Number);
    }
    lockstep::SimLog::Info("{0}", text + "}");
}

void SimpleFrameBuffer::DumpBufferNumbers(int count) const {
    std::string frames;
    for (int i = 0, slot = Count > 0 ? Tail() : 0; i < std::min(count, Capacity());
         ++i, slot = (slot + Capacity() - 1) % Capacity()) {
        const SimpleFrame& f = Data[size_t(slot)];
        frames = common::Format("[{0}|{1}|{2}|{3}]", f.Number, f.IsVerified, f.Success, f.Position) + frames;
    }
    lockstep::SimLog::Info("{0}", common::Format("[{0}]SimpleFrameBuffer->{{", count) + frames + "}");
}

std::string SimpleFrameBuffer::ToString() const {
    std::string text = "{";
    for (int slot = 0; slot < Capacity(); ++slot) {
        const SimpleFrame& f = Data[size_t(slot)];
        if (slot == Index) text += "Head->";
        if (Count > 0 && slot == Tail()) text += "tail->";
        text += common::Format("[{0}|{1}|{2}|{3}|{4}|{5}]", f.Number, f.IsVerified, f.Success, f.Position, f.Rotation,
                               f.IsHardSync);
    }
    return text + "}";
}

namespace SimpleFrameUtils {
// Only views add elements, between ticks; worker slices only read.
std::vector<std::unique_ptr<SimpleFrameBuffer>> SimpleFrameBuffers;
std::array<SimpleFrame, 1024> LastSimpleFrame;

int32_t InputFrame = 0;
Stopwatch Input2Simulate, Input2View;
std::atomic<bool> Input2SimulateUpdate{false};
bool Input2ViewUpdate = false;
int64_t Input2SimulateLag = 0, Input2ViewLag = 0;

static SimpleFrameBuffer* Find(EntityHandle entity) {
    return size_t(entity.Index) < SimpleFrameBuffers.size() ? SimpleFrameBuffers[size_t(entity.Index)].get() : nullptr;
}

SimpleFrameBuffer& GetSimpleFrameBuffer(EntityHandle entity, int count) {
    if (size_t(entity.Index) >= SimpleFrameBuffers.size()) SimpleFrameBuffers.resize(size_t(entity.Index) + 1);
    auto& buffer = SimpleFrameBuffers[size_t(entity.Index)];
    if (!buffer) buffer = std::make_unique<SimpleFrameBuffer>(count);
    buffer->Resize(count);
    return *buffer;
}

void InsertSimpleFrame(EntityHandle entity, const SimpleFrame& frame, bool isShowFrame) {
    if (SimpleFrameBuffer* buffer = Find(entity)) buffer->PushSimpleFrame(frame, entity.Index, isShowFrame);
    bool waits = true;
    if (Input2SimulateUpdate.load(std::memory_order_relaxed) && frame.Number == InputFrame &&
        Input2SimulateUpdate.compare_exchange_strong(waits, false)) {
        Input2Simulate.Stop();
        Input2SimulateLag = Input2Simulate.ElapsedMilliseconds();
    }
}

void InsertPose(ThreadFrameView frame, EntityHandle entity) {
    if (frame->IsPredicted()) return;
    if (const Pose3D* pose = frame->TryGet<Pose3D>(entity))
        InsertSimpleFrame(entity, {frame->Number(), pose->Position, pose->Rotation, true, false});
}

void RemoveSimpleFrame(EntityHandle entity, int count) {
    if (SimpleFrameBuffer* buffer = Find(entity)) buffer->RemoveSimpleFrame(count);
}

void ClearSimpleFrame(EntityHandle entity) {
    if (SimpleFrameBuffer* buffer = Find(entity)) buffer->Reset();
}

void ClearPoses(const Frame& frame, EntityHandle entity) {
    if (frame.IsVerified()) ClearSimpleFrame(entity);
}

void ClearAll() {
    for (auto& buffer : SimpleFrameBuffers)
        if (buffer) buffer->Reset();
}

void Reset() {
    SimpleFrameBuffers.clear();
    Input2SimulateUpdate = Input2ViewUpdate = false;
    InputFrame = 0;
}

void BeginInputMeasure(int32_t tick) {
    if (InputFrame != 0) return;
    InputFrame = tick;
    Input2Simulate.Restart();
    Input2View.Restart();
    Input2SimulateUpdate = Input2ViewUpdate = true;
}

void EndViewMeasure(int32_t shownTick) {
    if (!Input2ViewUpdate || shownTick < InputFrame) return;
    InputFrame = 0;
    Input2ViewUpdate = false;
    Input2ViewLag = Input2View.ElapsedMilliseconds();
}

} // namespace SimpleFrameUtils

StopwatchBlock::StopwatchBlock(std::string_view blockName) : m_name(blockName) { m_stopwatch.Restart(); }
StopwatchBlock::~StopwatchBlock() {
    lockstep::SimLog::Info("{0}: {1} ms", m_name, double(m_stopwatch.Micros()) / 1000);
}

} // namespace sim
