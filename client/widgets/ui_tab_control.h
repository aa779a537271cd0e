#pragma once
#include <array>
#include <functional>

#include "engine/animation/curve.h"
#include "engine/scene/object.h"

namespace client {

class DuvText;

class UITabItem : public engine::Component { // one page
  public:
    engine::Ref<engine::Object> scaleRect;
    float scaleA = 0.75f, scaleB = 1; // beside the middle, in the middle
    engine::Ref<DuvText> testText;    // shows the index

    int32_t Index() const { return m_index; }
    void SetIndex(int32_t index);
    void SetX(float x, int32_t scaleType); // 0: keeps its scale, 1: as in the middle, else as beside it
    float X() const;
    void Fade(float spacing); // with a group: beyond the neighbours of the middle nothing shows
    void Scale(float duration, const engine::Curve& curve, int32_t scaleType);
    void Move(float dis, float duration, const engine::Curve& curve, std::function<void()> callback);

  private:
    int32_t m_index = 0;
};

// Pages side by side, the current one in the middle. Four items serve any number of them: the caller fills one whenever
// it stands for another page. Where the row doesn't go round, that may be a page that isn't there (-1 or beyond).
//     tabs.SetAc([](int page, Object* item) { ... }, [](int page) { ... });   tabs.SetCount(5, 0);
class UITabControl : public engine::Component {
  public:
    using UpdateItem = std::function<void(int32_t index, engine::Object* item)>;
    using MoveEnded = std::function<void(int32_t index)>;

    // Stored.
    engine::Ref<engine::Object> bg; // shows while the pages move
    engine::Ref<engine::Object> leftArrowNode, rightArrowNode;
    int32_t totalCount = 0;
    float spacing = 128;
    float duration = 1; // seconds
    engine::Curve curve = engine::Curve::EaseInOut(0, 0, 1, 1);
    bool isAllLoop = false;
    float autoMoveToNextTime = 0; // seconds between pages; 0: only by hand

    int32_t Index() const { return m_index; }
    void SetAc(UpdateItem updateAc, MoveEnded endAc);
    void SetCount(int32_t count, int32_t currIndex);
    void MoveToLeft(); // to the page before
    void MoveToRight();
    void Move(bool isRight); // the items to the right: to the page before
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
    std::array<int, ItemCount> m_tempIndexList{0, 1, 2, 3}; // from left to right
    int m_xzIndex = -1;                                     // the spare one
    int32_t m_index = 0;
    int64_t m_nextMoveTime = 0; // as PassedTime
    int m_moving = 0;           // items that still move
    bool m_inMoving = false;
    UpdateItem m_updateAc;
    MoveEnded m_moveEndAc;
};

} // namespace client
