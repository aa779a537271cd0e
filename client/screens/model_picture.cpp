#include <algorithm>

#include "client/framework/game_data.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "common/lifetimes.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/pipeline.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"

namespace client {

// The armed model of the hero `after` rows behind the player's own in the table. 0: the player's own hero, in the
// selected skin.
static std::string ArmedHero(int after) {
    const auto& heroes = AvatarAssetConfig::Instance().avatars;
    const auto own = std::ranges::find(heroes, GameData::AvatarId(), &AssetAvatarData::id);
    const size_t place = (own == heroes.end() ? 0 : size_t(own - heroes.begin())) + size_t(after);
    const int32_t hero = heroes[place % heroes.size()].id;
    const int32_t skin = after == 0 && GameData::SkinId / 100 == hero ? int32_t(GameData::SkinId) : hero * 100 + 1;
    const engine::Object& shown = engine::Load<engine::Object>(SkinAssetConfig::GetSkinData(skin).modelReference);
    const auto* body = shown.GetBelow<engine::CharacterModel>(engine::Which::All);
    return body ? body->model + ", armed" : std::string();
}

// A model drawn once as a still picture, for screens without animation. Drawing takes as long as several frames, so
// only one picture is drawn per frame.
struct ModelPicture : engine::RawImage {
    std::string model;
    int hero = -1;   // replaces `model` unless -1: 0 is the player's hero, 1 the next one in the table
    float yaw = 200; // degrees; 180 faces the viewer

    void OnEnable() override {
        const std::string wanted = hero < 0 ? model : ArmedHero(hero);
        if (Texture && wanted == m_drawn) return;
        Texture = nullptr;
        m_drawn = wanted;
    }
    void OnFrame() override {
        static auto& last = common::PerGame<int>(-1); // frame of the last drawing
        engine::Pipeline* pipeline = engine::Pipeline::Main;
        if (Texture || m_drawn.empty() || !pipeline || last == engine::Time::Frame()) return;
        last = engine::Time::Frame();
        constexpr int width = 768, height = 1024;
        Texture = pipeline->DrawModel(m_drawn, engine::Pipeline::Portrait::Whole, width, height, yaw);
    }

  private:
    std::string m_drawn;
};
COMPONENT(ModelPicture, engine::RawImage, model, hero, yaw)

} // namespace client
