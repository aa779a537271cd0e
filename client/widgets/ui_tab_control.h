#pragma once
#include <array>
#include <functional>

#include "engine/animation/curve.h"
#include "engine/scene/object.h"

namespace client {

class DuvText;

class UITabItem : public engine::Component { // a single page
  public:
    engine::Ref<engine::Object> scaleRect;
    float scaleA = 0.75f, scaleB = 1; // scale beside the centre, and in the centre
    engine::Ref<DuvText> testText;    // displays the index, for testing

    int32_t Index() const { return m_index; }
    void SetIndex(int32_t index);
    void SetX(float x, int32_t scaleType); // scaleType 0: unchanged, 1: as in the centre, otherwise as beside it
    float X() const;
    void Fade(float spacing); // needs a Group: hides pages beyond the direct neighbours of the centre
    void Scale(float duration, const engine::Curve& curve, int32_t scaleType);
    void Move(float dis, float duration, const engine::Curve& curve, std::function<void()> callback);

  private:
    int32_t m_index = 0;
};

// A carousel with the current page in the centre. Four items are reused for any number of pages: the callback fills an
// item when it gets another page. Without wrap-around, the index can be out of range (-1 or the page count).
//     tabs.SetAc([](int page, Object* item) { ... }, [](int page) { ... });   tabs.SetCount(5, 0);
class UITabControl : public engine::Component {
  public:
    using UpdateItem = std::function<void(int32_t index, engine::Object* item)>;
    using MoveEnded = std::function<void(int32_t index)>;

    // Stored fields.
    engine::Ref<engine::Object> bg; // visible during the animation
    engine::Ref<engine::Object> leftArrowNode, rightArrowNode;
    int32_t totalCount = 0;
    float spacing = 128;
    float duration = 1; // in seconds
    engine::Curve curve = engine::Curve::EaseInOut(0, 0, 1, 1);
    bool isAllLoop = false;
    float autoMoveToNextTime = 0; // interval in seconds; 0: no automatic change

    int32_t Index() const { return m_index; }
    void SetAc(UpdateItem updateAc, MoveEnded endAc);
    void SetCount(int32_t count, int32_t currIndex);
    void MoveToLeft(); // to the previous page
    void MoveToRight();
    void Move(bool isRight); // isRight: the items move right, to the previous page
    float GetItemX(int32_t i) const;

    void OnLateFrame() override;

  private:
    static constexpr int ItemCount = 4;
    void Init();
    void UpdateArrow();
    void MoveEnd();
    void SortIndex(bool isRight);
    void MoveItems(float dis);
    void CheckAutoToNext();

    std::array<engine::Ref<UITabItem>, ItemCount> m_tempItems;
    std::array<int, ItemCount> m_tempIndexList{0, 1, 2, 3}; // items from left to right
    int m_xzIndex = -1;                                     // index of the spare item
    int32_t m_index = 0;
    int64_t m_nextMoveTime = 0; // as TimeUtils::PassedTime()
    int m_moving = 0;           // number of items still being animated
    bool m_inMoving = false;
    UpdateItem m_updateAc;
    MoveEnded m_moveEndAc;
};

} // namespace client
