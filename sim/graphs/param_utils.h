#pragma once
#include <string_view>

#include "sim/model/core.h"

// Parameters that an entity's state graphs set for combat, movement, perception and the client. Without the component,
// getters return the default and changes are ignored. isAdd adds to the current value instead of replacing it.
namespace sim::ParamUtils {

// A countdown. When it ends, it triggers SdOnParamTimeEnd.
bool SetTime(ThreadFrameView frame, EntityHandle entity, int32_t total, bool isTimeGrow);
int32_t AddTime(ThreadFrameView frame, EntityHandle entity, int32_t val); // returns the ticks added
// val: ticks left, or ticks passed if isTimeGrow was set. Returns false if the countdown isn't running.
bool GetTime(ThreadFrameView frame, EntityHandle entity, int32_t& total, int32_t& val);

// How many of the next bullets penetrate walls or players.
int32_t GetWallPenetrateBullet(ThreadFrameView frame, EntityHandle entity);
int32_t ChangeWallPenetrateBullet(ThreadFrameView frame, EntityHandle entity, int32_t val, bool isAdd);
int32_t GetPlayerPenetrateBullet(ThreadFrameView frame, EntityHandle entity);
int32_t ChangePlayerPenetrateBullet(ThreadFrameView frame, EntityHandle entity, int32_t val, bool isAdd);

int32_t GetAcState(ThreadFrameView frame, EntityHandle entity);
int32_t ChangeAcState(ThreadFrameView frame, EntityHandle entity, int32_t val);
int32_t GetShapeState(ThreadFrameView frame, EntityHandle entity);
int32_t ChangeShapeState(ThreadFrameView frame, EntityHandle entity, int32_t val, bool isAdd);
// As of the last update of ParamSystem, so that all readers in a tick get the same value.
bool GetPeculiarState(ThreadFrameView frame, EntityHandle entity);
bool ChangePeculiarState(Frame& frame, EntityHandle entity, bool isIn, std::string_view eventKey);
bool GetIsModelShow(ThreadFrameView frame, EntityHandle entity);
bool ChangeIsModelShow(ThreadFrameView frame, EntityHandle entity, bool isShow);
bool GetCanStillness(ThreadFrameView frame, EntityHandle entity);
bool ChangeCanStillness(ThreadFrameView frame, EntityHandle entity, bool isCan);

// Numeric values by graph variable.
FixedNum ChangeNodeValue(Frame& frame, EntityHandle entity, int32_t key, FixedNum val, bool isAdd);
FixedNum ChangeNodeValue(Frame* frame, EntityHandle entity, std::string_view keyName, FixedNum val, bool isAdd);
FixedNum GetNodeValue(Frame& frame, EntityHandle entity, int32_t key);
FixedNum GetNodeValue(Frame* frame, EntityHandle entity, std::string_view keyName);

} // namespace sim::ParamUtils
