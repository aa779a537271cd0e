#pragma once
#include "client/tables/resource_asset_config.h"
#include "engine/animation/clip.h"

// How widgets move whose templates say nothing else. Null: not at all.
namespace client {

engine::ClipRef SharedClip(ClipAsset ResourceAssetConfig::*clip);
engine::ClipRef ChooseClip(const ClipAsset& own, ClipAsset ResourceAssetConfig::*shared);

} // namespace client
