#include <filesystem>

#include "client/effects/effect_controller.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/player_model.h"
#include "client/views/weapon_view.h"
#include "engine/animation/animator.h"
#include "engine/animation/skeleton.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "sim/tables/prop_config.h"
#include "tools/pictures/pictures.h"
#include "tools/pictures/stage.h"

namespace tools {

using engine::Object;

namespace {

constexpr float WeaponDistance = 1.9f;

// The hero's animation controller for this weapon.
std::string ControllerOf(const std::string& weapon) {
    for (const char* own : {"Fists", "Pistol", "Shotgun", "Submachine gun", "Long rifle"})
        if (weapon == own) return std::string("Animations/Hero|") + own;
    return "Animations/Hero|Hero";
}

struct Holder {
    Object* Hero;
    client::WeaponEffect* Effect; // null for thrown props
    bool IsThrown;

    Holder(const client::PropSkinAssetData& skin, glm::vec3 place) {
        Hero = &engine::Instantiate(engine::Load<Object>("Packages/Prefabs/Models/Fighters|Hedda"));
        Hero->Position = place;
        Hero->SetAngles({0, 180, 0});
        engine::CharacterModel& body = *Hero->Get<client::PlayerModel>()->body;
        Object& weapon = engine::Instantiate(engine::Load<Object>(skin.handModel.Path), body.hand.Get());
        weapon.Scale = glm::vec3(1.15f);
        body.Owner().Get<engine::Skeleton>()->isArmed = skin.id != 1100;
        Effect = weapon.Get<client::WeaponEffect>();
        IsThrown = !Effect;
        Animator().SetController(ControllerOf(skin.name));
    }
    engine::Animator& Animator() const {
        return *Hero->Get<client::PlayerModel>()->body->Owner().Get<engine::Animator>();
    }
    void Pose() const {
        Animator().speed = 0;
        Animator().Play("Aim", 1, 0);
    }
};

} // namespace

// One column per weapon: firing in a hero's hands, its bullet, its model in each skin, icon and name.
int TakeWeaponPictures(const std::string& folder) {
    DrawInto(folder);
    Stage stage("Weapons", 1760, 900);
    stage.Look(stage.Open + glm::vec3(0, 15, -11.5f), stage.Open + glm::vec3(0, 0, 0), 29);
    const auto& table = client::PropSkinAssetConfig::Instance();
    std::vector<const client::PropSkinData*> weapons;
    for (const client::PropSkinData& each : table.skins) weapons.push_back(&each);

    std::vector<Holder> holders;
    std::vector<Object*> shots;
    auto place = [&](size_t i, float z) {
        return stage.Open + glm::vec3((float(i) - float(weapons.size() - 1) / 2) * WeaponDistance, 0, z);
    };
    for (size_t i = 0; i < weapons.size(); ++i) {
        const client::PropSkinData& weapon = *weapons[i];
        const auto& skin = client::PropSkinAssetConfig::GetPropSkinAssetData(weapon.skinIds.front());
        holders.emplace_back(skin, place(i, 3));
        const auto& bullet = client::PropAssetConfig::Instance().GetAssetBulletData(skin.bulletId);
        shots.push_back(&engine::Instantiate(engine::Load<Object>(bullet.bulletEffect.Path)));
        shots.back()->SetAngles({0, 180, 0});
        shots.back()->Position = place(i, 1.9f) + glm::vec3(0, 0.6f, 0);
        float z = -1.3f;
        for (const int32_t id : weapon.skinIds) {
            const auto& look = client::PropSkinAssetConfig::GetPropSkinAssetData(id);
            Object& thing = engine::Instantiate(engine::Load<Object>(look.sceneModel.Path));
            thing.Position = place(i, z) + glm::vec3(holders.back().IsThrown ? 0 : -0.4f, 0.3f, 0);
            thing.SetAngles({0, 90, 0});
            z -= 0.9f;
        }
        Caption(place(i, -3.1f), weapon.sprite.Path, client::MultilingualAssetConfig::GetContentByKey(weapon.nameKey));
    }
    constexpr int Frames = 5;
    for (int frame = 0; frame <= Frames; ++frame) {
        for (Object* shot : shots)
            if (frame < Frames) shot->Position.z -= 0.45f;
        for (const Holder& holder : holders) {
            holder.Pose();
            if (frame == Frames && holder.Effect) holder.Effect->PlayAttackEffect();
        }
        stage.App.DrawsPixels = frame + 1 >= Frames;
        stage.App.Frame(frame == Frames ? 0.001 : 1 / 30.);
    }
    Save(stage.App, std::filesystem::path(folder) / "weapons.png");
    return 0;
}

} // namespace tools
