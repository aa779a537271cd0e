#pragma once
#include <string_view>

#include "sim/model/core.h"

// Values that an entity's state graphs set for combat, movement, perception and the views. A missing component answers
// with the default and takes no change. "isAdd" adds to the present value instead of replacing it.
namespace sim::ParamUtils {

// The countdown. It ends at its last tick with an event.
bool SetTime(ThreadFrameView frame, EntityHandle entity, int32_t total, bool isTimeGrow);
int32_t AddTime(ThreadFrameView frame, EntityHandle entity, int32_t val); // the ticks really added
// Ticks left, or gone by when it is shown growing; false when none is left.
bool GetTime(ThreadFrameView frame, EntityHandle entity, int32_t& total, int32_t& val);

// How many of the next bullets pass walls or players.
int32_t GetWallPenetrateBullet(ThreadFrameView frame, EntityHandle entity);
int32_t ChangeWallPenetrateBullet(ThreadFrameView frame, EntityHandle entity, int32_t val, bool isAdd);
int32_t GetPlayerPenetrateBullet(ThreadFrameView frame, EntityHandle entity);
int32_t ChangePlayerPenetrateBullet(ThreadFrameView frame, EntityHandle entity, int32_t val, bool isAdd);

int32_t GetAcState(ThreadFrameView frame, EntityHandle entity);
int32_t ChangeAcState(ThreadFrameView frame, EntityHandle entity, int32_t val);
int32_t GetShapeState(ThreadFrameView frame, EntityHandle entity);
int32_t ChangeShapeState(ThreadFrameView frame, EntityHandle entity, int32_t val, bool isAdd);
// As of the last update, so that all readers of a tick see one value.
bool GetPeculiarState(ThreadFrameView frame, EntityHandle entity);
bool ChangePeculiarState(Frame& frame, EntityHandle entity, bool isIn, std::string_view eventKey);
bool GetIsModelShow(ThreadFrameView frame, EntityHandle entity);
bool ChangeIsModelShow(ThreadFrameView frame, EntityHandle entity, bool isShow);
bool GetCanStillness(ThreadFrameView frame, EntityHandle entity);
bool ChangeCanStillness(ThreadFrameView frame, EntityHandle entity, bool isCan);

// Numbers by graph variable.
FixedNum ChangeNodeValue(Frame& frame, EntityHandle entity, int32_t key, FixedNum val, bool isAdd);
FixedNum ChangeNodeValue(Frame* frame, EntityHandle entity, std::string_view keyName, FixedNum val, bool isAdd);
FixedNum GetNodeValue(Frame& frame, EntityHandle entity, int32_t key);
FixedNum GetNodeValue(Frame* frame, EntityHandle entity, std::string_view keyName);

} // namespace sim::ParamUtils
