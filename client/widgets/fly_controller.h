#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <map>
#include <string>
#include <vector>

#include "common/record.h"
#include "common/task.h"
#include "engine/reflect/kind.h"
#include "engine/scene/component_task.h"
#include "engine/scene/object.h"

namespace engine {
struct Group;
}
namespace client {

struct FlyData {
    std::string name; // for people
    int32_t type = 0;
    engine::Asset<engine::Object> assetRef; // with a FlyItem
    RECORD(FlyData, 0, name, type, assetRef)
};

// Lets a prize of some type fly from one point of the canvas to another.
//     FlyController::Play(1, from, to, [] { ... }, [](bool isNone) { ... });
class FlyController : public engine::Component {
  public:
    using Call = std::function<void()>;
    using EndCallback = std::function<void(bool isNone)>; // none of its type flies any more
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Common/Animation/FlyNode.prefab";

    static void Init();               // makes it, once
    static common::Task<> InitBase(); // and a node of each type ahead of use
    static common::Task<> Play(int32_t type, glm::vec3 start, glm::vec3 target, Call firstCallback,
                               EndCallback callback);
    static void Hide(); // shows and tells nothing until the next play
    static common::Task<engine::Object*> GetNode(int32_t type, engine::Asset<engine::Object> assetRef,
                                                 engine::Object* parent);
    static void RecycleNode(int32_t type, engine::Object* node);

    engine::ComponentTask<> PlayAc(int32_t type, glm::vec3 point, glm::vec3 target, Call firstCallback,
                                   EndCallback callback);

    // Stored.
    std::vector<FlyData> flyList;
    engine::Ref<engine::Group> nodeCanvasGroup; // in which they fly

    void OnAwake() override;
    void OnDestroy() override;

  private:
    void FirstInvoke(const Call& callback) const;
    void EndInvoke(const EndCallback& callback, bool isNone) const;
    std::map<int32_t, int> m_typeDict; // plays that run, by type
};

} // namespace client
