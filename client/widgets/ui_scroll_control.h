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

// A list of equally sized items, for scripts:
//     list.OnUpdateItem = function(item, index) ... end    list:SetCount(200, true)
class UIScrollControl : public engine::Component {
  public:
    engine::Ref<ScrollRectEx> scrollRectEx;
    engine::Ref<engine::Object> lockRayCastNode; // blocks clicks while the list moves fast
    bool endsWithNewest = false;                 // for chats and logs: keeps the end of the list visible
    float tweenTime = 1;                         // seconds to scroll to an index
    float minVelocity = 200;                     // speed from which lockRayCastNode is active, in units per second
    std::function<void(engine::Object*, int32_t)> OnUpdateItem;
    std::function<void()> OnUpdateMinAndMaxItem; // called when the range of visible items changes
    int32_t MinIndex = 0, MaxIndex = 0;          // range of visible items
    bool isScrollToIndex = false;

    void SetCount(int32_t count, bool toTop);
    int32_t GetCount() const { return m_totalCount; }
    void ToIndex(int32_t index, float correct); // centres the item, shifted by `correct`
    bool IsInScrolling(bool toIndex) const;     // toIndex: ignores scrolling caused by ToIndex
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

// Page indicators for a list with snapping; a click on a dot scrolls to its page.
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
