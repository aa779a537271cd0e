#include <cstdio>
#include <filesystem>

#include "client/effects/effect_controller.h"
#include "client/effects/effect_warn.h"
#include "client/screens/offline_battle.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/views/camera_follow.h"
#include "engine/animation/animator.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"

namespace tools {

using engine::Object;

// A hero without an entity, for effects to play on.
static Object& MakeHero(glm::vec3 place, int number) {
    static const char* const names[] = {"Hedda", "Corvin", "Tansy", "Ilmari"};
    Object& hero = engine::Instantiate(engine::Load<Object>("Packages/Prefabs/Effects/Host|Hero"));
    engine::Instantiate(engine::Load<Object>(std::string("Packages/Prefabs/Models/Fighters|") + names[number % 4]),
                        hero.Find("Model"));
    hero.Position = place;
    hero.SetAngles({0, 20, 0});
    return hero;
}

// Twelve effects on each sheet, row by row in the order of the table, at three moments, on heroes.
int TakeEffectPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Effects"});
    client::OfflineBattleScene battle({.Map = "Drill", .Players = 2, .Steered = true});
    app.DrawsPixels = false;
    for (int i = 0; i < 470; ++i) app.Frame(1 / 30.);
    for (Object* panels : engine::Scene::Find("MainUINode")->Children())
        if (panels->Rect) panels->SetActive(false);
    const glm::vec3 middle = client::CameraFollow::Instance->PlayerPosition();
    const auto& effects = client::EffectAssetConfig::Instance().effects;
    constexpr int Columns = 4, Rows = 3;
    int sheet = 0, shown = 0;
    std::vector<Object*> made;
    for (size_t i = 0; i < effects.size(); ++i) {
        if (effects[i].SpecialType != client::EffectSpecialType::UIFOLLOW) {
            const int column = shown % Columns, row = shown / Columns;
            made.push_back(
                &MakeHero(middle + glm::vec3((float(column) - 1.5f) * 3.6f, 0, (1.1f - float(row)) * 3.f), shown));
            sim::EffectInst inst;
            inst.EffectId = effects[i].Id;
            auto& controller = *made.back()->Get<client::EffectController>();
            controller.AddEffectAsync({}, inst, 1, {});
            app.Frame(0);
            Object* effect = effects[i].NoModel() ? nullptr : controller.GetEffectObj(inst);
            if (auto* warning = effect ? effect->Get<client::EffectWarn>() : nullptr) warning->SetDuration(1);
            std::printf("sheet %d, %d-%d: %s\n", sheet + 1, row + 1, column + 1, effects[i].Name.c_str());
            ++shown;
        }
        if (shown < Columns * Rows && i + 1 < effects.size()) continue;
        ++sheet;
        for (const auto& [moment, frames] : {std::pair{"a", 3}, {"b", 7}, {"c", 12}}) {
            for (int frame = 0; frame < frames; ++frame) {
                app.DrawsPixels = frame + 2 >= frames;
                app.Frame(1 / 30.);
            }
            Save(app, std::filesystem::path(folder) / ("effects-" + std::to_string(sheet) + moment + ".png"));
        }
        for (Object* each : made) {
            each->Get<client::EffectController>()->ResetEffects();
            each->Destroy();
        }
        made.clear();
        shown = 0;
    }
    // Each kind of monster, at rest and in the midst of what it does.
    const char* const states[] = {"Idle", "Attack", "Alarm", "Spell", "Death"};
    float z = 3.2f;
    for (const client::AssetGameModel& kind : client::BattleAssetConfig::Instance().NpcModels) {
        for (int i = 0; i < 5; ++i) {
            Object& monster = engine::Instantiate(engine::Load<Object>(kind.model));
            monster.Position = middle + glm::vec3((float(i) - 2) * 3.1f, 0, z);
            monster.SetAngles({0, 150, 0});
            made.push_back(&monster);
            app.Frame(0);
            monster.GetBelow<engine::Animator>(engine::Which::All)->Play(states[i], 0, i == 4 ? 0.9f : 0.4f);
        }
        z -= 3.1f;
    }
    app.DrawsPixels = true;
    app.Frame(0.001);
    Save(app, std::filesystem::path(folder) / "monsters.png");
    return 0;
}

} // namespace tools
