#include "sim/bots/ai_check.h"

#include <set>

#include "common/errors.h"
#include "lockstep/assets/location.h"
#include "sim/bots/ai_blackboard_asset.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/ai_function.h"
#include "sim/bots/goap.h"

namespace sim::AICoreSystem {
namespace {

template <class T>
const T* At(const AssetRegistry& assets, std::span<const AssetId> ids, size_t index) { // null: invalid or not found
    return index < ids.size() && ids[index].IsValid() ? assets.Find<T>(AssetLink{ids[index]}) : nullptr;
}

// Checks all assets reachable from a root.
class KeyCheck {
  public:
    KeyCheck(const AssetRegistry& assets, const AIBlackboard& board) : m_assets(assets), m_board(board) {}

    void Check(const GOAPRoot& root) {
        for (const GOAPGoal* each : root.Goals) {
            Check(*each);
            if (const auto* goal = dynamic_cast<const GOAPDefaultGoal*>(each))
                Check({&goal->OnInitPlanningLinks, &goal->OnActivateLinks, &goal->OnDeactivateLinks});
        }
        for (const GOAPAction* each : root.Actions) {
            Check(*each);
            if (const auto* action = dynamic_cast<const GOAPDefaultAction*>(each))
                Check({&action->OnActivateLinks, &action->OnUpdateLinks, &action->OnDeactivateLinks});
        }
    }

  private:
    void Check(std::initializer_list<const AIActionList*> lists) {
        for (const AIActionList* list : lists)
            for (const AIAction* action : list->Actions) Check(*action);
    }
    void Check(const AIAsset& asset) {
        if (!m_seen.insert(&asset).second) return;
        std::vector<const AIBlackboardValueKey*> keys;
        std::vector<const AIParam*> params;
        asset.ListKeys(keys);
        asset.ListParams(params);
        for (const AIParam* param : params) {
            if (param->Source == AIParamSource::Blackboard) keys.push_back(&param->Key);
            if (param->Source != AIParamSource::Function || !param->FunctionRef.IsValid()) continue;
            if (const auto* function = m_assets.Find<AIFunction>(param->FunctionRef)) Check(*function);
        }
        for (const AIBlackboardValueKey* key : keys)
            if (!key->Key.empty() && !m_board.HasEntry(*key))
                throw common::DataError(LocationOfText(asset, key->Key) + ": " + m_board.Path + " has no entry " +
                                        key->Key);
    }

    const AssetRegistry& m_assets;
    const AIBlackboard& m_board;
    std::set<const AIAsset*> m_seen;
};

} // namespace

void CheckBlackboardKeys(const AssetRegistry& assets, const IAIData& data) {
    const AIBlackboard* board = nullptr;
    for (size_t i = 0; i < data.RootGUIDs.size(); ++i) {
        if (i % size_t(AIGOAPRootCount) == 0) { // all roots of a game mode use its first blackboard
            const auto* initializer = At<AIBlackboardInitializer>(assets, data.BbiGUIDs, i);
            board = initializer ? assets.Find<AIBlackboard>(initializer->AIBlackboard) : nullptr;
        }
        const auto* root = At<GOAPRoot>(assets, data.RootGUIDs, i);
        if (root && board) KeyCheck(assets, *board).Check(*root);
    }
}

} // namespace sim::AICoreSystem
