#include "sim/bots/ai_asset.h"

#include "common/errors.h"
#include "sim/bots/ai_action.h"
#include "sim/bots/ai_function.h"

namespace sim {

std::vector<AssetLink> AIAsset::RefsOf(std::initializer_list<const AIParam*> params) {
    std::vector<AssetLink> refs;
    for (const AIParam* param : params) refs.push_back(param->FunctionRef);
    return refs;
}
std::vector<AssetLink> AIAsset::GetFunctionRefs() const {
    std::vector<const AIParam*> params;
    ListParams(params);
    std::vector<AssetLink> refs;
    for (const AIParam* param : params) refs.push_back(param->FunctionRef);
    return refs;
}

void AIAsset::Loaded(AssetRegistry& assets) {
    std::vector<const AIParam*> params;
    ListParams(params);
    for (const AIParam* param : params) const_cast<AIParam*>(param)->Link(assets);
}

namespace {

// Does nothing: a placeholder in lists of actions.
struct TestAction : AIAction {
    AI_ASSET(TestAction, AIAction)
};

} // namespace

// Linked assets are loaded before the asset itself, so a function that isn't loaded yet is part of a cycle.
void AIFunction::Loaded(AssetRegistry& assets) {
    AIAsset::Loaded(assets);
    std::vector<const AIParam*> params;
    ListParams(params);
    for (const AIParam* param : params) {
        if (!param->FunctionRef.IsValid()) continue;
        const auto* function = assets.Find<AIFunction>(param->FunctionRef);
        if (function && !function->m_isLoaded)
            throw common::ArgumentError("the function depends on itself: " + function->Path);
    }
    m_isLoaded = true;
}

void AIAction::Init(ThreadFrameView frame, EntityHandle entity, AIContext& context) const {
    std::vector<const AIParam*> params;
    ListParams(params);
    for (const AIParam* param : params) param->Touch(frame, entity, context);
}

} // namespace sim
