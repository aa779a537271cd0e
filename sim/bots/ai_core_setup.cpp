#include <algorithm>
#include <optional>

#include "common/errors.h"
#include "sim/bots/ai_blackboard_asset.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/goap_manager.h"
#include "sim/bots/path_find_system.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"
#include "sim/model/npc.h"
#include "sim/model/patrol.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/npc_config.h"

// Sets up a character's planner: merges its assets and adds the components that run them.
namespace sim::AICoreSystem {
namespace {

template <class T>
const T* AssetOf(Frame& frame, AssetId id, EntityHandle entity, std::string_view missing) {
    const T* asset = id.IsValid() ? frame.Assets().Find<T>(AssetLink{id}) : nullptr;
    if (!asset) throw common::Error(common::Format(missing, entity.Index));
    return asset;
}

} // namespace

int32_t GetGameModeOffset(GameModel model) {
    return model == GameModel::Versus ? 3 : model == GameModel::Reward ? 2 : 0;
}

void EnableAIManage(Frame& frame, EntityHandle entity, const IAIData& data) {
    CheckAIComponents(frame, entity, data);
    InitAvatarAIData(frame, entity);
}
void DisableAIManage(Frame& frame, EntityHandle entity) { RemoveAIComponents(frame, entity); }

void CheckAIComponents(Frame& frame, EntityHandle entity, const IAIData& data) {
    if (data.RootGUIDs.empty() || data.BbiGUIDs.empty()) return;
    size_t base = size_t(AIGOAPRootCount * GetGameModeOffset(BirthConfig::GameModel1));
    if (base >= data.RootGUIDs.size() || base >= data.BbiGUIDs.size()) base = 0;
    constexpr std::string_view NoRoot = "[Entity_{0}]GOAP: Root asset is null or empty",
                               NoBoard = "[Entity_{0}]GOAP: Blackboard asset is null or empty";
    std::vector<const GOAPRoot*> roots{AssetOf<GOAPRoot>(frame, data.RootGUIDs[base], entity, NoRoot)};
    const auto* initializer = AssetOf<AIBlackboardInitializer>(frame, data.BbiGUIDs[base], entity, NoBoard);
    std::optional<AIBlackboardInitializer> merged;
    if (LogUtils::EnableAIInfo())
        LogAI(common::Format("[Entity_{0}]GOAP: Launch root->{1}, Blackboard->{2}", entity.Index, data.RootGUIDs[base],
                             data.BbiGUIDs[base]));
    uint32_t contextGuid = uint32_t(HashValue(data.RootGUIDs[base]));
    for (size_t i = base + 1; i < base + size_t(AIGOAPRootCount) && i < data.RootGUIDs.size(); ++i) {
        if (data.RootGUIDs[i].IsValid()) {
            roots.push_back(AssetOf<GOAPRoot>(frame, data.RootGUIDs[i], entity, NoRoot));
            contextGuid = contextGuid * 31 + uint32_t(HashValue(data.RootGUIDs[i]));
        }
        if (i >= data.BbiGUIDs.size() || !data.BbiGUIDs[i].IsValid()) continue;
        merged = MergeBlackboardInitAsset(frame, *initializer,
                                          *AssetOf<AIBlackboardInitializer>(frame, data.BbiGUIDs[i], entity, NoBoard));
        initializer = &*merged;
    }
    CheckAIComponents(frame, entity, roots, initializer, int32_t(contextGuid));
}

void CheckAIComponents(Frame& frame, EntityHandle entity, std::span<const GOAPRoot* const> roots,
                       const AIBlackboardInitializer* initializer, int32_t contextGuid) {
    PathFindSystem::InitPathFindComponent(frame, entity, int32_t(PathFindSystem::NavAgentId.Value));
    frame.Add<GOAPAgent>(entity);
    if (!roots.empty()) GOAPManager::Initialize(frame, entity, roots, contextGuid);
    AIBlackboardComponent* board = frame.Add<AIBlackboardComponent>(entity);
    if (initializer) AIBlackboardInitializer::InitializeBlackboard(frame, *board, *initializer);
    if (!frame.Has<Patrol>(entity)) frame.Set(entity, NpcConfig::CreatePatrol(frame, -1, -1));
}

void MergeBlackboards(AssetRegistry& assets, const IAIData& data) {
    auto boardAt = [&](size_t index) -> AIBlackboard* {
        if (index >= data.BbiGUIDs.size() || !data.BbiGUIDs[index].IsValid()) return nullptr;
        const auto* initializer = assets.Find<AIBlackboardInitializer>(AssetLink{data.BbiGUIDs[index]});
        return initializer ? assets.Find<AIBlackboard>(initializer->AIBlackboard) : nullptr;
    };
    for (size_t base = 0; base < data.RootGUIDs.size(); base += size_t(AIGOAPRootCount)) {
        AIBlackboard* board = boardAt(base);
        for (size_t i = base + 1; board && i < std::min(base + size_t(AIGOAPRootCount), data.RootGUIDs.size()); ++i)
            if (const AIBlackboard* further = boardAt(i)) board->Merge(*further);
    }
}

namespace {

template <class T>
void AddMissing(std::vector<T>& list, const std::vector<T>& more) {
    for (const T& each : more)
        if (std::find(list.begin(), list.end(), each) == list.end()) list.push_back(each);
}

} // namespace

AIBlackboardInitializer MergeBlackboardInitAsset(Frame& frame, const AIBlackboardInitializer& source,
                                                 const AIBlackboardInitializer& destination) {
    auto boardOf = [&](const AIBlackboardInitializer& initializer) {
        return initializer.Merged ? initializer.Merged.get()
                                  : frame.Assets().Find<AIBlackboard>(initializer.AIBlackboard);
    };
    AIBlackboardInitializer merged = source;
    const AIBlackboard *board = boardOf(source), *further = boardOf(destination);
    if (board && further && !board->HasEntriesOf(*further)) {
        auto both = std::make_shared<AIBlackboard>(*board);
        both->Merge(*further);
        merged.Merged = std::move(both);
    }
    AddMissing(merged.InitialValues, destination.InitialValues);
    return merged;
}

GOAPRoot MergeGOAPRootAsset(const GOAPRoot& source, const GOAPRoot& destination) {
    GOAPRoot merged = source;
    AddMissing(merged.Goals, destination.Goals);
    AddMissing(merged.Actions, destination.Actions);
    return merged;
}

void CheckAIRootParames(ThreadFrameView frame, EntityHandle entity, const GOAPRoot& root) {
    AIContext context;
    auto check = [&](const AIAsset& asset, std::initializer_list<const AIActionList*> lists) {
        std::vector<const AIParam*> params;
        asset.ListParams(params);
        for (const AIParam* param : params) param->Touch(frame, entity, context);
        for (const AIActionList* list : lists)
            for (const AIAction* action : list->Actions) action->Init(frame, entity, context);
    };
    for (const GOAPGoal* each : root.Goals)
        if (const auto* goal = dynamic_cast<const GOAPDefaultGoal*>(each))
            check(*goal, {&goal->OnInitPlanningLinks, &goal->OnActivateLinks, &goal->OnDeactivateLinks});
    for (const GOAPAction* each : root.Actions)
        if (const auto* action = dynamic_cast<const GOAPDefaultAction*>(each))
            check(*action, {&action->OnActivateLinks, &action->OnUpdateLinks, &action->OnDeactivateLinks});
}

void InitAvatarAIData(Frame& frame, EntityHandle entity) {
    AIAgent* agent = frame.TryGet<AIAgent>(entity);
    if (!agent) return;
    agent->CalcAttackPosNodeData = {FixedVector3::MaxValue(), {}, FixedVector3::MaxValue(), {}};
    agent->AIInfo.Response = 0;
    agent->AIInfo.Precision = 50;
}

void RemoveAIComponents(Frame& frame, EntityHandle entity) {
    frame.Remove<GOAPAgent>(entity);
    frame.Remove<AIBlackboardComponent>(entity);
    PathFindSystem::RemovePathFindComponent(frame, entity);
}

} // namespace sim::AICoreSystem

// The tables merge the blackboards of their AI characters once, on loading.
namespace sim {

void AvatarConfig::Loaded(AssetRegistry& assets) {
    for (const auto& data : Avatars) AICoreSystem::MergeBlackboards(assets, data);
}

void NpcConfig::Loaded(AssetRegistry& assets) {
    for (const auto& data : NpcDatas) AICoreSystem::MergeBlackboards(assets, data);
}

} // namespace sim
