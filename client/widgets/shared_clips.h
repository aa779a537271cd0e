#pragma once
#include "client/tables/resource_asset_config.h"
#include "engine/animation/clip.h"

// Default animations of widgets whose templates don't set any. Null: no animation.
namespace client {

engine::ClipRef SharedClip(ClipAsset ResourceAssetConfig::* clip);
// Returns the widget's own clip if it is set, otherwise the shared one.
engine::ClipRef ChooseClip(const ClipAsset& own, ClipAsset ResourceAssetConfig::* shared);

} // namespace client
