#pragma once
#include <functional>
#include <vector>

#include "engine/scene/object.h"

namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

class DuvText;
class MoneyText;

// Animates the number in an object's text from one value to another.
//     RANum::Play(*score, 100, 50, 0, [] { ... });
class RANum : public engine::Component {
  public:
    using Call = std::function<void()>;
    float m_Time = 2;                                      // default duration in seconds
    static inline std::vector<engine::Ref<RANum>> NumList; // all instances that have played

    static void Play(engine::Object& target, int32_t startNum, int32_t num, float time, Call callback);
    void Play(int32_t startNum, int32_t num, float time, Call callback);
    void CallBack(bool isDestroy); // jumps to the end
    void UpdateValue(int32_t val);

    void OnDisable() override { CallBack(false); }
    void OnDestroy() override { CallBack(true); }

  private:
    engine::Ref<engine::Text> m_text;
    engine::Ref<DuvText> m_duvText;
    engine::Ref<MoneyText> m_moneyText;
    int32_t m_totalNum = 0, m_startNum = 0;
    bool m_isRolling = false;
    Call m_callback;
};

// Animates the fill amount of an object's image by a given value.
class RAFill : public engine::Component {
  public:
    using Call = std::function<void()>;
    static inline std::vector<engine::Ref<RAFill>> FillList;

    static void Play(engine::Object& target, float start, float num, float time, Call callback);
    void PlayAc(float start, float val, float time, Call callback);
    void CallBack(bool isDestroy);

    void OnDestroy() override { CallBack(true); }

  private:
    engine::Ref<engine::Image> m_image;
    float m_totalVal = 0, m_startVal = 0;
    int m_callCount = 0; // 1 until m_callback has been called; 0: nothing to call
    Call m_callback;
};

// An animated value that follows a target, which can increase in the meantime.
class RAProgress : public engine::Component {
  public:
    using Callback = std::function<void(float)>;
    float singleTime = 1; // seconds per unit

    static RAProgress& Init(engine::Object& target, float value);
    static RAProgress& Play(engine::Object& target, float value); // increases the target
    static RAProgress& SetAc(engine::Object& target, Callback onUpdate, Callback onEnd);
    static RAProgress& PlayWithAc(engine::Object& target, float value, Callback onUpdate, Callback onEnd);
    void Init(float currVal);
    void SetAc(Callback onUpdateAc, Callback onCompleteAc);
    void Play(float val);

  private:
    void ToValue();
    float m_currVal = 0, m_targetVal = 0;
    bool m_isPlaying = false;
    Callback m_onUpdateAc, m_onCompleteAc;
};

} // namespace client
