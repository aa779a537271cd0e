#include "client/hud/ui_mini_map.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/map_picture.h"
#include "client/hud/ui_map.h"
#include "client/net/battle_match_data.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/map_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "engine/reflect/register.h"
#include "engine/render/material.h"
#include "engine/scene/time.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/sim_game.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using glm::vec2, glm::vec3;

COMPONENT(UIMiniMap, SimViewCallbacks, mapScale, mapImage, mapTrans, safeLine, canvasGroups, canvasAlpha, mapTipNode,
          mapTipShowTime, OnClickOpenBigMap)

vec2 UIMiniMap::GetPos(vec2 point, float inset) {
    const float radius = LimitLength / 2 - inset;
    const vec2 middle = CenterPoint, offset = point - middle;
    if (offset.x == 0) return middle + vec2(0, std::clamp(offset.y, -radius, radius));
    const float distance = glm::length(offset);
    return distance >= radius ? middle + offset * (radius / distance) : point;
}
vec2 UIMiniMap::UpdateViewLocalPosition(vec2 sizeDelta, vec2 localPos, float w) {
    return GetPos(localPos, w >= 0 ? w : std::max(sizeDelta.x, sizeDelta.y) / 2);
}
vec2 UIMiniMap::UpdateViewLocalPosition(Object& view, float w) {
    return view.Rect->Position = UpdateViewLocalPosition(view.Rect->SizeDelta, view.Rect->Position, w);
}

void UIMiniMap::OnAwake() {
    Instance = this;
    LimitLength = engine::SizeOf(Owner()).x;
    mapImage->Material = MapPicture::NewMaterial("Prefabs/Battle/MiniMap");
}
void UIMiniMap::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_needChangeMapImage = true;
}

void UIMiniMap::OnUpdateView(sim::Frame& frame) {
    const MapAssetData& map = BattleMatchData::MapData();
    if (const float length = ToFloat(sim::BirthConfig::Length1); map.HasMin() && length > 0) {
        if (mapScale == 0) mapScale = 1;
        s_nowScale = mapScale;
        s_nowLength = length;
        MapLength = LimitLength * s_nowScale;
        MapScale = MapLength / s_nowLength;
        if (std::exchange(m_needChangeMapImage, false)) {
            SetSprite(*mapImage, LobbyAssetConfig::GetSprite(map.sprite));
            m_mapMaterial = mapImage->Material;
        }
        // Set in each update, as the map's picture may be drawn after this panel has opened.
        if (m_mapMaterial) MapPicture::SetSprite(*m_mapMaterial, *mapImage);
        Follow();
        static const engine::PropertyId scaleOffset = engine::Property("_ScaleOffset");
        const vec2 part(1 / s_nowScale), shift = -vec2(MapPosition) / MapLength;
        if (m_mapMaterial) m_mapMaterial->Values.Set(scaleOffset, glm::vec4(part, shift));
    }
    if (m_mapMaterial) MapPicture::SetCircles(*m_mapMaterial, frame, s_nowLength);
    UpdateSafeLine(frame);
    UpdateFading();
    UpdateTip(frame);
}

void UIMiniMap::Follow() {
    const RoomData* data = RoomData::GetData(CameraFollow::Followed());
    const vec3 at = data ? ToScene(data->Point) : vec3(0);
    const vec2 self = GetLocalPosition(at.x, at.z);
    const float limit = (MapLength - LimitLength) / 2;
    for (int axis = 0; axis < 2; ++axis) {
        const float wished = -self[axis], left = std::max(wished, -limit);
        MapPosition[axis] = std::min(limit, left);
        CenterPoint[axis] = self[axis] + (left > limit ? left - limit : wished < -limit ? wished + limit : 0);
    }
    mapTrans->Rect->Position = MapPosition;
}

void UIMiniMap::UpdateSafeLine(sim::Frame& frame) {
    MapPicture::PathToSafety path;
    if (MapPicture::FindPathToSafety(frame, path))
        MapPicture::ShowSafeLine(*safeLine, GetPos(path.From * MapScale, 0), GetPos(path.Middle * MapScale, 0),
                                 GetLocalDistance(path.ToEdge));
    else
        SetShown(safeLine, false);
}

void UIMiniMap::UpdateFading() {
    const RoomData* data = RoomData::GetData(CameraFollow::Followed());
    const bool isFighting = data && IsFighting(data->State);
    if (isFighting == m_isTm) return;
    m_isTm = isFighting;
    for (const Ref<engine::Group>& group : canvasGroups) Marks::FadeTo(group, m_isTm ? canvasAlpha : 1);
}

void UIMiniMap::UpdateTip(sim::Frame& frame) {
    const sim::PoisonCircle* circle = MapPicture::CircleOf(frame);
    if (circle && circle->CreateTime != 0 && circle->CurrIndex == 0 && CameraFollow::OpenNewbieTip())
        if (const int since = frame.Number() - circle->CreateTime; since == 1 || since == 2)
            m_mapTipShowTime = mapTipShowTime;
    if (m_mapTipShowTime > 0) m_mapTipShowTime = std::max(0.f, m_mapTipShowTime - engine::Time::Delta());
    SetShown(mapTipNode, m_mapTipShowTime > 0 && !RoomData::IsSelfDead());
}

void UIMiniMap::OnClickOpenBigMap() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->GameStatus() == sim::GameStatus::End) return; // it would cover the result
    m_mapTipShowTime = 0;
    if (MapAssetConfig::CurrData().HasBig()) UIMap::Show();
}

} // namespace client
