#pragma once
#include <string_view>

#include "client/framework/object_tools.h"
#include "client/framework/res_manager.h"
#include "engine/scene/scene.h"
#include "engine/ui/canvas.h"

namespace client {

// A new panel in one of the battle display's layers; on a canvas without layers, above all that is there. Null: there
// is no such panel.
inline engine::Object* AddToBattleLayer(const engine::Object* panel, std::string_view layer) {
    engine::Object* node = engine::Scene::Find("MainUINode");
    engine::Object* parent = node ? ObjectTools::FindTransform(node, layer) : nullptr;
    if (!parent && engine::Canvas::Main) parent = &engine::Canvas::Main->Owner();
    return ObjectTools::AddGameObject(panel, parent);
}

} // namespace client
