#include "client/tables/table_load.h"

#include "lockstep/frame/component.h"
#include "sim/model/register_components.h"

namespace client {

std::vector<std::string> SplitText(std::string_view text) {
    std::vector<std::string> pieces;
    for (size_t comma; (comma = text.find(',')) != text.npos; text.remove_prefix(comma + 1))
        pieces.emplace_back(text.substr(0, comma));
    pieces.emplace_back(text);
    return pieces;
}

static engine::Keep KeepOf(bool stays) { return stays ? engine::Keep::World : engine::Keep::Local; }

engine::Object* InstantiateNamed(const ModelAsset& reference, engine::Object* parent, bool stays) {
    const engine::Object* model = LoadNamed(reference);
    return model ? &engine::Instantiate(*model, parent, KeepOf(stays)) : nullptr;
}
common::Task<engine::Object*> InstantiateLater(ModelAsset reference, engine::Object* parent, bool stays) {
    if (!reference.IsSet()) co_return nullptr;
    engine::Ref<engine::Object> under = parent;
    const engine::Object* model = co_await engine::LoadAsync<engine::Object>(reference.Path);
    if (parent && !under) co_return nullptr;
    co_return &engine::Instantiate(*model, under.Get(), KeepOf(stays));
}

lockstep::AssetRegistry& SimAssets() {
    static auto& assets = []() -> lockstep::AssetRegistry& {
        lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents); // tables link to templates, which name them
        return *new lockstep::AssetRegistry;                               // for the whole run
    }();
    return assets;
}

} // namespace client
