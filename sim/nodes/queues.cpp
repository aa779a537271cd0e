#define XXH_INLINE_ALL
#include <xxhash.h>

#include "sim/graphs/sd_core.h"
#include "sim/graphs/sd_dispatch.h"
#include "sim/model/frame.h"
#include "sim/model/state_dev.h"

// Bounded queues of entities, stored on an entity by name. Each entity that is removed from a full queue receives
// SdOnDequeue.
namespace sim::nodes {
namespace {

uint64_t QueueKey(const std::string& name) { return XXH64(name.data(), name.size(), 0); }

struct SdOnDequeue : SdEvent {
    SD_NODE(SdOnDequeue, SdEvent)
};

// Creates an empty queue; replaces an existing one with the same name.
struct SdCreateQueue : SdAction {
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> Size;
    std::string queueName;
    int32_t sizeField = 0;
    SD_NODE(SdCreateQueue, SdAction, Target, Size, queueName, sizeField)

    uint64_t Key = 0;
    void Init() override { Key = QueueKey(queueName); }
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateQueue Execute");
        Frame& frame = context.F;
        auto queues = frame.Resolve(frame.Get<StateDevContainer>(Target.Or(context.Entity)).QueueDict);
        if (Queue* old = queues.TryGet(Key)) frame.Free(old->data);
        Queue queue;
        queue.head = queue.tail = -1;
        queue.size = Size.Or(sizeField);
        queue.data = frame.AllocateList<LinkedListEntity>();
        queues.Set(Key, queue);
    }
};

// Adds an entity to a queue; ignored if the queue doesn't exist.
struct SdQueuePush : SdAction {
    SdNeeded<SdPortEntity> Value;
    SdIn<SdPortEntity> Target;
    std::string queueName;
    SD_NODE(SdQueuePush, SdAction, Value, Target, queueName)

    uint64_t Key = 0;
    void Init() override { Key = QueueKey(queueName); }
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdQueuePush Execute");
        Frame& frame = context.F;
        Queue* queue = frame.Resolve(frame.Get<StateDevContainer>(Target.Or(context.Entity)).QueueDict).TryGet(Key);
        if (!queue) return;
        EntityHandle out = Push(frame, *queue, Value.Value());
        if (out) StateDevSystem::ExecuteEvent<SdOnDequeue>(frame, out);
    }

    // Returns the entity that was removed: the first one that no longer exists, else the oldest. The list never
    // shrinks; its entries are reused.
    static EntityHandle Push(Frame& frame, Queue& queue, EntityHandle entity) {
        FrameList<LinkedListEntity> entries = frame.Resolve(queue.data);
        if (entries.Count() < queue.size) {
            int32_t added = entries.Count();
            entries.Add({-1, queue.tail, entity});
            if (queue.tail >= 0) entries[queue.tail].Next = added;
            if (queue.head < 0) queue.head = added;
            queue.tail = added;
            return {};
        }
        if (entries.Empty()) return {}; // the queue has no capacity
        int32_t reused = 0;
        while (reused < entries.Count() && frame.Exists(entries[reused].Entity)) ++reused;
        if (reused == entries.Count()) reused = queue.head;

        LinkedListEntity& entry = entries[reused];
        EntityHandle out = std::exchange(entry.Entity, entity);
        if (reused == queue.tail) return out;
        if (entry.Prev >= 0)
            entries[entry.Prev].Next = entry.Next;
        else
            queue.head = entry.Next;
        entries[entry.Next].Prev = entry.Prev;
        entry.Prev = queue.tail;
        entry.Next = -1;
        entries[queue.tail].Next = reused;
        queue.tail = reused;
        return out;
    }
};

} // namespace
} // namespace sim::nodes
