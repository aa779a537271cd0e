#pragma once
#include <memory>

#include "sim/model/core.h"

// Visibility of characters. A character is invisible for a set time (OpenInvisible), or while in grass that hides.
// OpenManifest reveals it in grass only, for a set time; ChangeManifest reveals it everywhere, until switched off.
// Entities without AvatarInvisible are always visible, and these functions don't affect them.
namespace sim::AvatarThreadSystem {

bool CheckInvisible(ThreadFrameView frame, EntityHandle entity); // computed now
bool IsInvisible(ThreadFrameView frame, EntityHandle entity);    // as of the last update
void OpenInvisible(ThreadFrameView frame, EntityHandle entity, int32_t ticks);
void CloseInvisible(ThreadFrameView frame, EntityHandle entity);
void OpenManifest(ThreadFrameView frame, EntityHandle entity, int32_t ticks);
void ChangeManifest(ThreadFrameView frame, EntityHandle entity, bool isManifest);
// A grassId of 0 means outside of grass, an enterEffectId of 0 no effect.
void UpdateGrassInvisible(ThreadFrameView frame, EntityHandle entity, int32_t grassId, int32_t enterEffectId);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::AvatarThreadSystem
