#pragma once
#include <memory>

#include "sim/model/core.h"

// Who can be seen. Invisible for a while, or in hiding grass; manifest, for a while or until told otherwise, beats
// both. Nothing happens to an entity without AvatarInvisible, and it is visible.
namespace sim::AvatarThreadSystem {

bool CheckInvisible(ThreadFrameView frame, EntityHandle entity); // what the next update will find
bool IsInvisible(ThreadFrameView frame, EntityHandle entity);
void OpenInvisible(ThreadFrameView frame, EntityHandle entity, int32_t ticks);
void CloseInvisible(ThreadFrameView frame, EntityHandle entity);
void OpenManifest(ThreadFrameView frame, EntityHandle entity, int32_t ticks);
void ChangeManifest(ThreadFrameView frame, EntityHandle entity, bool isManifest);
void UpdateGrassInvisible(ThreadFrameView frame, EntityHandle entity, int32_t grassId,
                          int32_t enterEffectId); // 0: none

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::AvatarThreadSystem
