#pragma once
#include "client/widgets/ra_controller.h"

namespace client {

struct RATestData {
    bool valid = false;
    engine::Ref<engine::Object> start, target; // unset: startPoint and targetPoint
    glm::vec3 startPoint{0}, targetPoint{0};
    std::string key;
    int32_t num = 0;
    RECORD(RATestData, 0, valid, start, startPoint, target, targetPoint, key, num)
};

// For designers of reward animations: plays the configured test cases. Put it beside a RAController in a test template.
class RATests : public engine::Component {
  public:
    engine::Ref<engine::Object> testNode;
    std::vector<RATestData> testList;
    int32_t startNum = 100, numVal = 150;
    float totalTime = 3;
    engine::Ref<engine::Object> numNode, fillNode, rapNode;
    float startFillAmount = 0.1f, fillAmount = 0.5f, fillTime = 3;
    float rapStartVal = 0.1f, rapAddVal = 0.1f, rapAddVal2 = 0.1f;

    void RATest();
    void PlayNext(int32_t index, std::function<void()> callback);
    void NumTest();
    void FillTest();
    void RapInit();
    void RapTest();
    void RapTest2();

    void OnAwake() override;

  private:
    bool m_isTest = false;
    std::vector<RATestData> m_tempTestList;
};

} // namespace client
