#include "client/widgets/widget_tools.h"

#include "client/widgets/shared_clips.h"
#include "common/format.h"
#include "engine/assets/assets.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/sprite.h"

namespace client {

engine::TexturePtr PictureOf(const std::string& sprite, const engine::TexturePtr& otherwise) {
    if (sprite.empty()) return otherwise;
    const engine::TexturePtr& picture = engine::Load<engine::Sprite>(std::string_view(sprite)).Texture;
    return picture ? picture : otherwise;
}

std::string GetNumStr(int32_t num) {
    return num < 10 ? common::Format("<sprite={0}>", num) : GetNumStr(num / 10) + GetNumStr(num % 10);
}

engine::Tween TweenLocalPosition(engine::Object& object, glm::vec2 to, float seconds) {
    const glm::vec2 place = object.Rect->Position + to - engine::LocalPosition(object);
    return engine::TweenPosition(object, glm::vec3(place, 0), seconds);
}

engine::ClipRef SharedClip(ClipAsset ResourceAssetConfig::* clip) {
    const ResourceAssetConfig* table = ResourceAssetConfig::TryInstance();
    return table ? engine::FindClip((table->*clip).Path) : nullptr;
}
engine::ClipRef ChooseClip(const ClipAsset& own, ClipAsset ResourceAssetConfig::* shared) {
    return own.IsSet() ? engine::FindClip(own.Path) : SharedClip(shared);
}

} // namespace client
