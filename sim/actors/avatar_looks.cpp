#include "sim/actors/avatar_utils.h"
#include "sim/model/frame.h"
#include "sim/model/personalize.h"
#include "sim/tables/prop_config.h"

// The skins that a player has chosen.
namespace sim::AvatarUtils {

void InitPersonalize(Frame& frame, EntityHandle entity, int32_t deathBoxSkinId, int32_t killEffectId,
                     std::span<const int32_t> propSkinIds) {
    Personalize* looks = frame.TryGet<Personalize>(entity);
    if (!looks) return;
    looks->DeathBoxSkinId = deathBoxSkinId;
    looks->KillEffectId = killEffectId;
    auto skins = frame.Resolve(looks->PropSkinDict);
    for (size_t i = 0; i + 1 < propSkinIds.size(); i += 2) skins.Add(propSkinIds[i], propSkinIds[i + 1]);
}

int32_t GetSelfPropSkinId(ThreadFrameView frame, EntityHandle entity, int32_t kindId) {
    const Personalize* looks = frame->TryGet<Personalize>(entity);
    const int32_t* skin = looks ? frame->Resolve(looks->PropSkinDict).TryGet(kindId) : nullptr;
    return skin ? *skin : 0;
}

int32_t GetPropSkinId(ThreadFrameView frame, EntityHandle entity, int32_t propId, int32_t skinId) {
    return GetPropSkinId(frame, entity, PropConfig::GetPropDataById(propId), skinId);
}

int32_t GetPropSkinId(ThreadFrameView frame, EntityHandle entity, const PropData& prop, int32_t skinId) {
    if (skinId != 0 && skinId != prop.SkinId) return skinId;
    const int32_t own = GetSelfPropSkinId(frame, entity, prop.KId);
    return own != 0 ? own : prop.SkinId;
}

} // namespace sim::AvatarUtils
