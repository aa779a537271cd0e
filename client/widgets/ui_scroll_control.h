#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <vector>

#include "engine/scene/object.h"

namespace engine {
struct Button;
}
namespace client {

class ScrollRectEx;

// A list of equal items for scripts:
//     list.OnUpdateItem = function(item, index) ... end    list:SetCount(200, true)
class UIScrollControl : public engine::Component {
  public:
    engine::Ref<ScrollRectEx> scrollRectEx;
    engine::Ref<engine::Object> lockRayCastNode; // stops clicks while the list moves fast
    bool endsWithNewest = false;                 // its end is what is read first
    float tweenTime = 1;                         // seconds to another index
    float minVelocity = 200;                     // from which it is fast
    std::function<void(engine::Object*, int32_t)> OnUpdateItem;
    std::function<void()> OnUpdateMinAndMaxItem; // other items show
    int32_t MinIndex = 0, MaxIndex = 0;          // that show
    bool isScrollToIndex = false;

    void SetCount(int32_t count, bool toTop);
    int32_t GetCount() const { return m_totalCount; }
    void ToIndex(int32_t index, float correct); // into the middle, and so much further
    bool IsInScrolling(bool toIndex) const;     // toIndex: a way to an index doesn't count
    void InitScrollRectEx();

    void OnAwake() override;
    void OnEnable() override;
    void OnFrame() override;

  private:
    void UpdateMinAndMax();
    void UpdateLockRayCastNode();
    void Go(int32_t index, float correct);
    void Arrive();
    int32_t m_totalCount = 0;
    float m_itemWidth = 0, m_totalWidth = 0;
    bool m_showLockRayCastNode = false;
};

// A dot for each page of a list that comes to rest on its items; a press on one goes there.
class ScrollRectDotsEx : public engine::Component {
  public:
    engine::Ref<ScrollRectEx> m_Scroll;
    engine::Ref<engine::Object> m_SnapDots, m_SnapDotTemplate;
    int32_t m_SnapDotMax = 10;

    void UpdateDots();
    void SetDotClickFunc(std::function<void(int32_t)> callback) { m_dotClickFunc = std::move(callback); }
    void RefreshButtonsStates();
    void OnSnapIndexChanged(int32_t curr, int32_t prev);

    void OnStart() override;

  private:
    void MakeDots();
    std::vector<engine::Ref<engine::Button>> m_listSnapDots;
    std::function<void(int32_t)> m_dotClickFunc;
};

} // namespace client
