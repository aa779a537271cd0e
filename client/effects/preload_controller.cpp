#include "client/effects/preload_controller.h"

#include <utility>

#include "client/effects/effect_controller.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "common/log.h"
#include "common/pools/leased_pool.h"
#include "engine/animation/animator_controller.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/time.h"
#include "sim/bots/ai_preload.h"
#include "sim/graphs/sd_graph.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/register_components.h"
#include "sim/setup/offline_battle.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/npc_config.h"

namespace client {

using common::SimLog::Info;
namespace AI = sim::AICoreSystem;
using Clock = std::chrono::steady_clock;

COMPONENT(PreloadController, engine::Component, PreloadAll)

static constexpr const char* SdGraphConfigAssetPath = "DB/Combat/Invariant/SdGraphConfig";
static constexpr const char* AvatarConfigAssetPath = "DB/Combat/Invariant/AvatarConfig";
static constexpr const char* NpcConfigAssetPath = "DB/Combat/Invariant/NpcConfig";

// Rows of an effect and its number of instances, then pairs of a skin and its number. Missing numbers are DefaultCount.
static const std::vector<std::vector<int32_t>> PreloadEffectArray = {
    {1001, 12}, {1013, 12}, {7001, 4}, {7002, 12}, {7003, 12}, {7004, 8}, {7005, 4}, {9110, 8}, {9111, 8}};
static constexpr int32_t DefaultCount = 4;

static int64_t MillisecondsSince(Clock::time_point start) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start).count();
}

PreloadController::BulletPools& PreloadController::Pools() {
    static BulletPools pools;
    return pools;
}

void PreloadController::PreloadAll() {
    DumpCacheCounts();
    if (std::exchange(_isLoaded, true)) return;
    for (auto step :
         {&PreloadController::PreloadEffect, &PreloadController::PreloadBullet, &PreloadController::PreloadViews,
          &PreloadController::PreloadSdGraphs, &PreloadController::PreloadAIAssetSync})
        try {
            (this->*step)();
        } catch (const std::exception& error) { // preloading is optional
            common::SimLog::Exception(error);
        }
}

void PreloadController::OnDestroy() {
    if (SubThread.joinable()) SubThread.join();
}

// --- Effects and bullets

void PreloadController::PreloadEffect() {
    const auto start = Clock::now();
    int32_t requests = 0;
    auto request = [&](int32_t effect, int32_t skin, int32_t count) {
        EffectController::PreloadEffectInstAsync(effect, skin, count);
        ++requests;
    };
    for (const std::vector<int32_t>& row : PreloadEffectArray) {
        if (row.empty()) continue;
        request(row[0], 0, row.size() > 1 ? row[1] : DefaultCount);
        for (size_t i = 2; i < row.size(); i += 2)
            request(row[0], row[i], i + 1 < row.size() ? row[i + 1] : DefaultCount);
    }
    // Loads the templates of all other effects, without instances.
    for (const EffectAssetData& each : EffectAssetConfig::Instance().effects)
        if (!each.NoModel()) EffectInstPools::GetEffectPrefabAsync(each);
    Info("Preload Effect {0} asset cost {1} ms", requests, MillisecondsSince(start));
}

void PreloadController::PreloadBullet() {
    const PropAssetConfig* table = PropAssetConfig::TryInstance();
    if (!table) return;
    const auto start = Clock::now();
    int32_t count = 0;
    auto request = [&](const ModelAsset& asset, const auto& preload, int32_t id) {
        if (!asset.IsSet() || !preload) return;
        preload(id, DefaultCount);
        count += DefaultCount;
    };
    for (const AssetBulletData& bullet : table->bullets) {
        request(bullet.bulletEffect, Pools().PreloadBullet, bullet.id);
        request(bullet.hitEffect, Pools().PreloadHitEffect, bullet.id);
        request(bullet.outEffect, Pools().PreloadOutEffect, bullet.id);
    }
    Info("Preload Bullet {0} asset cost {1} ms", count, MillisecondsSince(start));
}

// Templates and animations that first appear during a battle.
void PreloadController::PreloadViews() {
    const auto warm = [](const std::string& path) {
        const engine::Object* read = engine::TryLoad<engine::Object>(path);
        if (!read) return;
        for (const engine::Animator* each : read->AllBelow<engine::Animator>(engine::Which::All))
            engine::FindController(each->controller.Path);
    };
    for (const char* path :
         {"Views/Bullet", "Views/Npc", "Views/Thrown", "Views/Barrel", "Views/LobsterPot", "Views/LittleGun",
          "Prefabs/ShootText/ShootText", "Packages/Prefabs/UI/Game/Info/NpcInfo",
          "Packages/Prefabs/UI/Game/Info/OtherPlayerInfo", "Packages/Prefabs/UI/Game/Info/DamageableInfo",
          "Packages/Prefabs/UI/Game/Info/PropBoxInfo"})
        warm(path);
    for (const AssetGameModel& kind : BattleAssetConfig::Instance().NpcModels) warm(kind.model.Path);
    for (const PropSkinAssetData& skin : PropSkinAssetConfig::Instance().propSkins) warm(skin.handModel.Path);
    for (const char* clip : {"Animations/Effects|Turns", "UI/HudClips|Hurt"})
        engine::FindClip(clip); // loads all clips of that file
    engine::FindController("Animations/Hero|Hero");
    engine::TryLoad<engine::Material>("Prefabs/Battle/HealthPoint");
}

// --- Graphs and bots. Their files are loaded here, on the main thread; only copying graphs has a thread of its own.

template <class T>
static const T* LoadTable(const char* path) {
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents); // needed to load entity templates
    return sim::SharedAssets()->Find<T>(path);
}

void PreloadController::PreloadSdGraphs() {
    if (sim::SdGraphConfig::Count > 0 || SubThread.joinable()) return; // loaded already
    const auto* table = LoadTable<sim::SdGraphConfig>(SdGraphConfigAssetPath);
    std::vector<const sim::SdGraph*> graphs;
    if (table)
        for (const auto& link : table->SdGraphs)
            if (const auto* graph = sim::SharedAssets()->Find<sim::SdGraph>(link)) graphs.push_back(graph);
    SubThread = std::thread([graphs = std::move(graphs)] {
        const auto start = Clock::now();
        int32_t copies = 0;
        for (const sim::SdGraph* graph : graphs) try {
                copies += sim::StateDevSystem::PreloadSdGraph(*graph);
            } catch (const std::exception& error) { // the battle tries again and reports the error
                common::SimLog::Exception(error);
            }
        Info("Preload SdGraph [{0}]{1} asset cost {2} ms", graphs.size(), copies, MillisecondsSince(start));
    });
}

namespace {
struct BotTables {
    const sim::AvatarConfig* Avatars = LoadTable<sim::AvatarConfig>(AvatarConfigAssetPath);
    const sim::NpcConfig* Npcs = LoadTable<sim::NpcConfig>(NpcConfigAssetPath);
    explicit operator bool() const { return Avatars && Npcs && !Avatars->Avatars.empty() && !Npcs->NpcDatas.empty(); }
};
} // namespace

void PreloadController::PreloadAIAssetSync() {
    if (!AI::AssetObjectCache.empty()) return;
    PreloadCount = 0;
    m_aiStart = Clock::now();
    if (BotTables tables; tables)
        AI::PreloadAIAssetsSync(*sim::SharedAssets(), *tables.Avatars, *tables.Npcs, PreloadCount);
    Info("Preload AIAssetSync {0}/{1} assets cost {2} ms", PreloadCount, AI::AssetObjectCache.size(),
         MillisecondsSince(m_aiStart));
}

void PreloadController::PreloadAIAssetAsync() {
    if (!AI::AssetObjectCache.empty()) return;
    PreloadCount = 0;
    m_aiStart = Clock::now();
    if (BotTables tables; tables) AI::PreloadAIAssetsAsync(*sim::SharedAssets(), *tables.Avatars, *tables.Npcs);
}

void PreloadController::OnFrame() {
    if (AI::AssetResourceAsyncList.empty()) return;
    for (const AI::AssetLoadHandle& handle : std::exchange(AI::AssetResourceAsyncList, {}))
        AI::AssetResourceAsyncDone(*sim::SharedAssets(), handle, PreloadCount);
    Info("Preload AIAssetAsync {0}/{1} asset cost {2} ms", PreloadCount, AI::AssetObjectCache.size(),
         MillisecondsSince(m_aiStart));
}

common::Routine PreloadController::PreloadAIAssetCoroutine() {
    const auto start = Clock::now();
    if (!AI::AssetObjectCache.empty()) co_return;
    if (BotTables tables; tables) {
        AI::PreloadAIAssetsCoroutine steps(*sim::SharedAssets(), *tables.Avatars, *tables.Npcs);
        while (steps.MoveNext()) co_await common::Frames();
    }
    Info("Preload AIAssetCoroutine {0} asset cost {1} ms", AI::AssetObjectCache.size(), MillisecondsSince(start));
}

// --- The log

static size_t ChildrenOf(const engine::Object* object, size_t others = 0) {
    size_t count = object ? object->Children().size() : 0;
    return count > others ? count - others : 0;
}
static size_t ChildrenOf(std::string_view className) { // of the only view of that class, without its template
    const engine::ClassInfo* type = engine::FindClass(className);
    engine::Component* view = type ? engine::Scene::Find(*type) : nullptr;
    return ChildrenOf(view ? &view->Owner() : nullptr, 1);
}

void PreloadController::DumpCacheCounts() {
    if (m_LastDumpTime > 0) {
        m_LastDumpTime -= engine::Time::Delta();
        return;
    }
    m_LastDumpTime += 10;
    Info("SdGraph Cache Count: {0}", std::max(sim::SdGraphConfig::Count - 1, 0));
    Info("AI Asset Cache Count: {0}", AI::AssetObjectCache.size());
    Info("Effect Obj Cache Count: {0}", ChildrenOf(engine::Scene::Find("ObjEffetCaches")));
    Info("Bullet Obj Cache Count: {0}", ChildrenOf(engine::Scene::Find("ObjBulletCaches")));
    Info("Audio Obj Cache Count: {0}", ChildrenOf(&GlobalGameObject(), 2));
    Info("Prop Box Cache Count: {0}", ChildrenOf("PropBoxControl"));
    Info("Prop Node Cache Count: {0}", ChildrenOf("PropNodeControl"));
    Info("Smoke Grass Cache Count: {0}", ChildrenOf("SmokeGrassControl"));
}

} // namespace client
