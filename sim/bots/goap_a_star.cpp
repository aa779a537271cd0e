#include "sim/bots/goap_a_star.h"

#include <algorithm>

#include "common/log.h"

namespace sim {

void GOAPHeap::MoveUp(size_t position) {
    while (position > 0) {
        size_t parent = (position - 1) / 2;
        if (m_heap[position].F >= m_heap[parent].F) return;
        std::swap(m_heap[position], m_heap[parent]);
        position = parent;
    }
}

void GOAPHeap::Push(const GOAPNode& node) {
    m_heap.push_back(node);
    MoveUp(m_heap.size() - 1);
}

GOAPNode GOAPHeap::Pop() {
    GOAPNode top = m_heap.front();
    m_heap.front() = m_heap.back();
    m_heap.pop_back();
    for (size_t position = 0, left; (left = position * 2 + 1) < m_heap.size();) {
        size_t child = left + 1 == m_heap.size() || m_heap[left].F < m_heap[left + 1].F ? left : left + 1;
        if (m_heap[position].F < m_heap[child].F) break; // nodes of equal cost move down
        std::swap(m_heap[position], m_heap[child]);
        position = child;
    }
    return top;
}

void GOAPHeap::Update(const GOAPNode& node) {
    auto found =
        std::find_if(m_heap.begin(), m_heap.end(), [&](const GOAPNode& each) { return each.Hash == node.Hash; });
    if (found == m_heap.end()) {
        common::SimLog::Error("Cannot update node: Node with hash {0} is not present in the heap", node.Hash);
        return;
    }
    *found = node;
    MoveUp(size_t(found - m_heap.begin()));
}

GOAPAStar::Slot& GOAPAStar::Find(int32_t hash) {
    size_t mask = m_nodes.size() - 1;
    size_t at = size_t(uint32_t(hash) * 0x9E3779B1u >> 7) & mask;
    while (m_nodes[at].Round == m_round && m_nodes[at].Node.Hash != hash) at = (at + 1) & mask;
    return m_nodes[at];
}

void GOAPAStar::Grow() {
    std::vector<Slot> old(m_nodes.size() * 2);
    old.swap(m_nodes);
    for (const Slot& slot : old)
        if (slot.Round == m_round) Find(slot.Node.Hash) = slot;
}

const std::vector<const GOAPAction*>* GOAPAStar::Run(ThreadFrameView frame, const GOAPEntityContext& context,
                                                     AIContext& aiContext, const GOAPState& start,
                                                     const GOAPState& target, const GOAPHeuristic* heuristic,
                                                     int32_t maxPlanSize) {
    Statistics = {};
    int32_t key = Search(frame, context, aiContext, start, target, heuristic, maxPlanSize);
    Statistics.Success = key != 0;
    Statistics.ClosedNodes = m_closed;
    Statistics.OpenNodes = m_open.Size();
    Statistics.ActiveNodes = m_active;
    if (key == 0) return nullptr;
    m_plan.clear();
    while (key != 0) {
        const GOAPNode& node = Find(key).Node;
        if (node.ActionIndex >= 0) m_plan.push_back(context.Actions[size_t(node.ActionIndex)]);
        key = node.Parent;
    }
    return &m_plan;
}

int32_t GOAPAStar::Search(ThreadFrameView frame, const GOAPEntityContext& context, AIContext& aiContext,
                          const GOAPState& start, const GOAPState& target, const GOAPHeuristic* heuristic,
                          int32_t maxPlanSize) {
    m_open.Clear();
    ++m_round;
    m_active = m_closed = 0;
    m_actionData.assign(context.Actions.size(), {});
    GOAPNode first;
    first.Hash = target.GetHashCode();
    first.State = target;
    m_open.Push(first);
    Find(first.Hash) = {m_round, false, first};
    ++m_active;

    while (m_open.Size() > 0) {
        GOAPNode node = m_open.Pop();
        Find(node.Hash).IsClosed = true;
        ++m_closed;
        if (start.Contains(node.State)) return node.Hash;
        if (node.Depth >= maxPlanSize) continue;
        for (int32_t i = int32_t(context.Actions.size()) - 1; i >= 0; --i) {
            const GOAPAction& action = *context.Actions[size_t(i)];
            ActionData& data = m_actionData[size_t(i)];
            if ((data.IsProcessed && !data.IsValid) || !action.Effects.ContainsAny(node.State)) continue;
            GOAPState done = GOAPState::Merge(action.Conditions, action.Effects);
            if (!GOAPState::Merge(done, node.State).Contains(done)) continue; // the action undoes part of the state
            if (!data.IsProcessed) {
                bool valid = action.ValidateAction(frame, context, aiContext, start, data.Cost);
                data.IsProcessed = true;
                data.IsValid = valid && data.Cost > FixedNum(0);
            }
            if (!data.IsValid) {
                ++Statistics.ValidationReturns;
                continue;
            }
            ++Statistics.ValidationCalls;
            GOAPState before = GOAPState::Merge(GOAPState::Remove(node.State, action.Effects), action.Conditions);
            if (!action.UsePlanStateValidation()) {
                TryAddNode(node, start, before, i, data.Cost, heuristic);
                continue;
            }
            m_validations.clear();
            action.ValidatePlanState(frame, context, aiContext, before, node.State, data.Cost, m_validations);
            ++Statistics.PlanStateValidationCalls;
            for (const StateBackValidation& each : m_validations)
                TryAddNode(node, start, each.ValidatedState, i, each.CostToNextState, heuristic);
        }
    }
    return 0;
}

void GOAPAStar::TryAddNode(const GOAPNode& parent, const GOAPState& start, const GOAPState& state, int32_t action,
                           FixedNum cost, const GOAPHeuristic* heuristic) {
    int32_t key = state.GetHashCode();
    Slot* slot = &Find(key);
    bool known = slot->Round == m_round;
    if (known && slot->IsClosed) {
        ++Statistics.InClosedReturns;
        return;
    }
    int32_t left = heuristic ? heuristic->GetHeuristicCost(start, state)
                             : GOAPDefaultHeuristic::BitmaskDifferenceUInt32(start, state);
    ++Statistics.ProcessedNodes;
    GOAPNode node;
    node.Hash = key;
    node.Depth = uint8_t(parent.Depth + 1);
    node.Parent = parent.Hash;
    node.ActionIndex = int16_t(action);
    node.State = state;
    node.G = int16_t((cost.Raw * 100 + int64_t(parent.G) * 65536) >> 16);
    node.F = int16_t(node.G + 100 * left);
    if (known) {
        if (slot->Node.F <= node.F) return;
        slot->Node = node;
        m_open.Update(node);
        return;
    }
    if (size_t(++m_active) * 2 > m_nodes.size()) {
        Grow();
        slot = &Find(key);
    }
    *slot = {m_round, false, node};
    m_open.Push(node);
}

namespace {

std::string_view ActionPath(const GOAPNode& node, std::span<const GOAPAction* const> actions) {
    bool isAction = node.ActionIndex >= 0 && size_t(node.ActionIndex) < actions.size();
    return isAction ? std::string_view(actions[size_t(node.ActionIndex)]->Path) : "NoAction";
}

} // namespace

void GOAPAStar::PrintHeap(std::span<const GOAPAction* const> actions) const {
    std::string text = "HEAP: ";
    int32_t position = 0;
    for (const GOAPNode& node : m_open)
        text += common::Format("{0}: COST: {1} {2}\n", position++, node.F, ActionPath(node, actions));
    common::SimLog::Write(common::SimLog::Level::Info, text);
}

std::string ToText(const GOAPNode& node, std::span<const GOAPAction* const> actions) {
    return common::Format("{0}, real cost (G): {1}, total heuristic cost (F): {2}, hash: {3}, parent: {4}",
                          ActionPath(node, actions), float(node.G) / 100, float(node.F) / 100, node.Hash, node.Parent);
}

std::string ToText(const GOAPAStar::StatisticsData& s) {
    return common::Format(
        "Success: {0}, Closed: {1}, Open: {2}, Active: {3}\nValidation calls: {4}\nValidation returns: {5}\nPlan "
        "State Validation calls: {6}\nIn Closed returns: {7}\n Processed nodes: {8}",
        s.Success, s.ClosedNodes, s.OpenNodes, s.ActiveNodes, s.ValidationCalls, s.ValidationReturns,
        s.PlanStateValidationCalls, s.InClosedReturns, s.ProcessedNodes);
}

} // namespace sim
