#pragma once
#include <span>

#include "sim/bots/goap.h"

// Backward A* search for a plan: from the target state of a goal, by actions that produce what is still missing, to the
// bot's current state. Every peer must find the same plan, so the order of nodes with equal cost matters.
namespace sim {

// A state visited by the search.
struct GOAPNode {
    int32_t Hash = 0; // of State; the node's key
    uint8_t Depth = 0;
    int32_t Parent = 0;
    int16_t ActionIndex = -1; // action that leads from this state to the parent's
    GOAPState State;          // facts still to be reached
    int16_t F = 0;            // estimated total cost, in hundredths
    int16_t G = 0;            // cost from here to the goal, in hundredths
};

// Binary heap of the open nodes, cheapest first.
class GOAPHeap {
  public:
    explicit GOAPHeap(int32_t capacity = 1024) { m_heap.reserve(size_t(capacity)); }
    void Push(const GOAPNode& node);
    GOAPNode Pop();
    void Update(const GOAPNode& node); // replaces the open node with the same key by a cheaper one
    void Clear() { m_heap.clear(); }
    int32_t Size() const { return int32_t(m_heap.size()); }
    const GOAPNode* begin() const { return m_heap.data(); }
    const GOAPNode* end() const { return m_heap.data() + m_heap.size(); }

  private:
    void MoveUp(size_t position);
    std::vector<GOAPNode> m_heap;
};

class GOAPAStar {
  public:
    struct StatisticsData {
        bool Success = false;
        int32_t ClosedNodes = 0, OpenNodes = 0, ActiveNodes = 0, ValidationCalls = 0, ValidationReturns = 0,
                PlanStateValidationCalls = 0, InClosedReturns = 0, ProcessedNodes = 0;
    };
    StatisticsData Statistics; // of the last run

    // Returns the plan's actions in order of execution, valid until the next run; null: no plan. heuristic: null for
    // the default one.
    const std::vector<const GOAPAction*>* Run(ThreadFrameView frame, const GOAPEntityContext& context,
                                              AIContext& aiContext, const GOAPState& start, const GOAPState& target,
                                              const GOAPHeuristic* heuristic, int32_t maxPlanSize);
    // Logs the nodes that the last run left open.
    void PrintHeap(std::span<const GOAPAction* const> actions) const;

  private:
    struct ActionData {
        bool IsProcessed = false, IsValid = false; // an action is validated once per search
        FixedNum Cost;
    };
    // Slot of the hash table of visited nodes (open addressing). Slots of earlier rounds count as empty.
    struct Slot {
        uint32_t Round = 0;
        bool IsClosed = false;
        GOAPNode Node;
    };
    Slot& Find(int32_t hash);
    int32_t Search(ThreadFrameView frame, const GOAPEntityContext& context, AIContext& aiContext,
                   const GOAPState& start, const GOAPState& target, const GOAPHeuristic* heuristic,
                   int32_t maxPlanSize);
    void TryAddNode(const GOAPNode& parent, const GOAPState& start, const GOAPState& state, int32_t action,
                    FixedNum cost, const GOAPHeuristic* heuristic);
    void Grow();

    GOAPHeap m_open;
    std::vector<Slot> m_nodes = std::vector<Slot>(1024);
    uint32_t m_round = 0;
    int32_t m_active = 0, m_closed = 0;
    std::vector<ActionData> m_actionData;
    std::vector<const GOAPAction*> m_plan;
    std::vector<StateBackValidation> m_validations;
};
std::string ToText(const GOAPAStar::StatisticsData& statistics);
std::string ToText(const GOAPNode& node, std::span<const GOAPAction* const> actions);

} // namespace sim
