#include "client/screens/game_load_utils.h"

#include "client/effects/preload_controller.h"
#include "client/framework/http_requests.h"
#include "client/framework/time_utils.h"
#include "client/net/analytics_manager.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "client/views/map_preparation.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "engine/scene/routines.h"
#include "engine/scene/scene.h"
#include "engine/scene/time.h"
#include "sim/setup/map_path.h"

namespace client::GameLoadUtils {

static auto& s_load = common::PerGame<std::shared_ptr<engine::SceneLoad>>();
static int s_run = 0; // increased by SetMapData, which cancels earlier loads
static auto& s_isStarted = common::PerGame<bool>();
static auto& s_mapCanOpen = common::PerGame<bool>();

void SetMapData(const std::string& map) {
    s_load = nullptr;
    ++s_run;
    s_isStarted = s_mapCanOpen = false;
    Map = map;
}

float LoadProgress() { return s_load ? s_load->Progress() : 1; }
void OpenMatchScene() { s_mapCanOpen = true; }
void OpenScene(bool /*isAll*/) { s_mapCanOpen = true; }

static common::Routine Load(int run) {
    co_await common::Frames();
    if (run != s_run) co_return;
    auto load = s_load = engine::Scene::LoadAsync(Map);
    load->AllowActivation = false;
    int64_t begin = TimeUtils::PassedTime();
    BattleLogData::LoadMap(Map);
    PreloadController::Instance().PreloadAll();
    MapPreparation::Begin(sim::MapAssetPath(Map).substr(5)); // without "Maps/"
    while (MapPreparation::Step(engine::Time::ForLoading()) ||
           (!load->IsDone() && !(load->Progress() >= SceneLoadProgress && s_mapCanOpen))) {
        co_await common::Frames();
        if (run != s_run) co_return; // cancelled: this scene never opens
    }
    load->AllowActivation = true;
    if (!load->HasFailed()) BattleLogData::LoadMapSuccess(Map, TimeUtils::PassedTime() - begin);
}

void LoadMap(bool allowSceneActivation) {
    if (!std::exchange(s_isStarted, true)) engine::StartRoutine(CoroutineController::Instance(), Load(s_run));
    s_mapCanOpen = allowSceneActivation;
    const GameModeData& mode = BattleMatchData::ModeData;
    if (!mode.IsNull()) AnalyticsController::LogEvent(common::Format("Battle_{0}_{1}_Enter", mode.id, Map), "");
}

} // namespace client::GameLoadUtils
