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

class RAItem;

// A kind of reward animation.
struct RAData {
    std::string name; // only for editing
    std::string key;
    int32_t type = 0;                       // alternative to the key
    engine::Asset<engine::Object> assetRef; // template with a RAItem
    RECORD(RAData, 0, name, key, type, assetRef)
};

// Reward animations: icons burst out of one point and fly to a counter at another. Positions are canvas coordinates.
//     RAController::Play(12, "Star", from, to, [](int index, int total) { ... },
//                        [](bool isEnd, bool isAllEnd) { ... });
class RAController : public engine::Component {
  public:
    using ItemCallback = std::function<void(int32_t index, int32_t total)>; // called for each icon that arrives
    // isEnd: last animation of this key; isAllEnd: of all keys
    using EndCallback = std::function<void(bool isEnd, bool isAllEnd)>;
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Common/Animation/RANode.prefab";

    static void Init(); // creates the controller, once
    static void Play(int32_t num, const std::string& key, glm::vec3 start, glm::vec3 target, ItemCallback itemCallback,
                     EndCallback callback);
    static void Play(int32_t num, int32_t type, glm::vec3 start, glm::vec3 target, ItemCallback itemCallback,
                     EndCallback callback);
    static void Hide(); // hides all icons and suppresses their callbacks until the next Play
    static common::Task<engine::Object*> GetNode(std::string key, engine::Asset<engine::Object> assetRef,
                                                 engine::Object* parent);
    static void RecycleNode(const std::string& key, engine::Object* node);

    engine::ComponentTask<> PlayAc(int32_t num, std::string key, glm::vec3 point, glm::vec3 target,
                                   ItemCallback itemCallback, EndCallback callback);
    void HideNode();

    // Stored fields.
    engine::Ref<engine::Group> nodeCanvasGroup; // parent of the flying icons
    std::vector<RAData> rAList;

    void OnAwake() override;

  private:
    engine::ComponentTask<> Preload();
    void EndPlay(const std::string& key, engine::Ref<engine::Object> node, const EndCallback& callback);
    void ItemInvoke(const ItemCallback& callback, int32_t index, int32_t total) const;
    void EndInvoke(const EndCallback& callback, bool isEnd, bool isAllEnd) const;
    bool m_isHide = false;
    std::map<std::string, int> m_nodeDict; // number of running animations by key
    std::map<int32_t, std::string> m_typeToKeyDict;
};

} // namespace client
