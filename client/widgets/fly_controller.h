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
    std::string name; // only for editing
    int32_t type = 0;
    engine::Asset<engine::Object> assetRef; // template with a FlyItem
    RECORD(FlyData, 0, name, type, assetRef)
};

// Animates a reward flying from one point of the canvas to another.
//     FlyController::Play(1, from, to, [] { ... }, [](bool isNone) { ... });
class FlyController : public engine::Component {
  public:
    using Call = std::function<void()>;
    using EndCallback = std::function<void(bool isNone)>; // isNone: no other reward of this type is flying
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Common/Animation/FlyNode.prefab";

    static void Init();               // creates the controller, once
    static common::Task<> InitBase(); // also creates one node of each type in advance
    static common::Task<> Play(int32_t type, glm::vec3 start, glm::vec3 target, Call firstCallback,
                               EndCallback callback);
    static void Hide(); // hides all rewards and suppresses their callbacks until the next Play
    static common::Task<engine::Object*> GetNode(int32_t type, engine::Asset<engine::Object> assetRef,
                                                 engine::Object* parent);
    static void RecycleNode(int32_t type, engine::Object* node);

    engine::ComponentTask<> PlayAc(int32_t type, glm::vec3 point, glm::vec3 target, Call firstCallback,
                                   EndCallback callback);

    // Stored fields.
    std::vector<FlyData> flyList;
    engine::Ref<engine::Group> nodeCanvasGroup; // parent of the flying nodes

    void OnAwake() override;
    void OnDestroy() override;

  private:
    void FirstInvoke(const Call& callback) const;
    void EndInvoke(const EndCallback& callback, bool isNone) const;
    std::map<int32_t, int> m_typeDict; // number of running animations by type
};

} // namespace client
