#pragma once
#include <span>

#include "sim/bots/goap.h"

// Finds a plan backwards: from the state that a goal wants, by actions that bring about what is still missing, to the
// state that the bot is in. Every peer finds the same plan, so the order in which equals are taken is part of the
// rules.
namespace sim {

// One state visited.
struct GOAPNode {
    int32_t Hash = 0; // its key
    uint8_t Depth = 0;
    int32_t Parent = 0;
    int16_t ActionIndex = -1; // leads from here to the parent
    GOAPState State;          // what must still hold
    int16_t F = 0;            // estimated whole cost, in hundredths
    int16_t G = 0;            // from here to the goal
};

// The open nodes, the cheapest first.
class GOAPHeap {
  public:
    explicit GOAPHeap(int32_t capacity = 1024) { m_heap.reserve(size_t(capacity)); }
    void Push(const GOAPNode& node);
    GOAPNode Pop();
    void Update(const GOAPNode& node); // the open node of its key has become cheaper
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

    // In the order of execution, valid until the next run; null: no plan. heuristic: null for the default one.
    const std::vector<const GOAPAction*>* Run(ThreadFrameView frame, const GOAPEntityContext& context,
                                              AIContext& aiContext, const GOAPState& start, const GOAPState& target,
                                              const GOAPHeuristic* heuristic, int32_t maxPlanSize);
    // The nodes that the last run left open, to the simulation's log.
    void PrintHeap(std::span<const GOAPAction* const> actions) const;

  private:
    struct ActionData {
        bool IsProcessed = false, IsValid = false; // an action is validated once per search
        FixedNum Cost;
    };
    // Every node of the search by key: an open table, emptied by a new round number.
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
