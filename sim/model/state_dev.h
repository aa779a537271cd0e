#pragma once
#include "sim/model/record.h"

namespace sim {

// State of the graphs that run on an entity.
struct EventNodeRef {
    int32_t InstId = 0;
    int32_t NodeIndex = 0; // in the graph's node list
    RECORD(EventNodeRef, 1087, InstId, NodeIndex)
};

struct DelayParam {
    FrameListRef<EventNodeRef> EventNodes;
    RECORD(DelayParam, 1091, EventNodes)
};

struct TimerParam {
    FrameDictionaryRef<int32_t, int32_t> TimeKeyDict; // by timer key; 1: fires, 0: cancelled
    RECORD(TimerParam, 1093, TimeKeyDict)
};

struct EventNode {
    FrameListRef<int32_t> NodeIndexes; // in order of registration
    RECORD(EventNode, 1097, NodeIndexes)
};

struct StateEventInst {
    FrameDictionaryRef<int32_t, EventNode> NodeDict; // by graph instance id
    RECORD(StateEventInst, 1103, NodeDict)
};

struct LinkedListEntity {
    int32_t Next = 0; // index of the next element; -1: none
    int32_t Prev = 0;
    EntityHandle Entity;
    RECORD(LinkedListEntity, 1109, Next, Prev, Entity)
};

// A bounded queue of entities, stored as a linked list in a FrameList.
struct Queue {
    int32_t head = 0; // index of the oldest element; -1: empty
    int32_t size = 0; // capacity, not the current length
    int32_t tail = 0; // index of the newest element
    FrameListRef<LinkedListEntity> data;
    RECORD(Queue, 1117, head, size, tail, data)
};

// A running instance of a graph.
struct StateDevInst {
    int32_t CreatedAt = 0;
    int32_t Duration = 0;                             // in ticks; 0: until removed
    int32_t Id = 0;                                   // id of the graph; 0: empty instance
    int32_t InstId = 0;                               // key in StateDevDict
    int32_t KeyId = 0;                                // key id of the graph, from 1
    Bool32 IsDone;                                    // finished; to be freed
    FrameDictionaryRef<int32_t, FixedVector3> V3Dict; // variables of this instance, like VarDict
    FrameDictionaryRef<int32_t, FixedNum> VarDict;
    RECORD(StateDevInst, 1123, CreatedAt, Duration, Id, InstId, KeyId, IsDone, V3Dict, VarDict)

    bool IsDefault() const { return Id == 0; }
    // Returns whether the instance has finished. When its duration has passed, this ends it and raises the graph's
    // removal event.
    bool IsEnd(Frame& frame, EntityHandle entity);
};

struct StateDevParam {
    FrameDictionaryRef<int32_t, FixedVector3> V3Dict;
    FrameDictionaryRef<int32_t, FixedNum> VarDict;
    RECORD(StateDevParam, 1129, V3Dict, VarDict)
};

struct StateDevContainer {
    int32_t DefaultGraphId = 0;                             // graph started on the first update; 0: none
    int32_t InstId = 0;                                     // last graph instance id; incremented before use
    Bool32 IsInit;                                          // the default graph has been started
    FrameDictionaryRef<int32_t, DelayParam> DelayDict;      // by due tick
    FrameDictionaryRef<int32_t, StateEventInst> EventDict;  // listeners by event key
    FrameDictionaryRef<uint64_t, Queue> QueueDict;          // by xxHash of the queue's name
    FrameDictionaryRef<int32_t, StateDevInst> StateDevDict; // by instance id
    FrameDictionaryRef<int32_t, TimerParam> TimerParamDict; // by due tick
    FrameDictionaryRef<int32_t, FixedVector3> V3Dict; // variables that persist across graph instances, like VarDict
    FrameDictionaryRef<int32_t, FixedNum> VarDict;
    RECORD(StateDevContainer, 1151, DefaultGraphId, InstId, IsInit, DelayDict, EventDict, QueueDict, StateDevDict,
           TimerParamDict, V3Dict, VarDict)
};

} // namespace sim
