#include "client/widgets/ra_tests.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/framework/logger_manager.h"
#include "client/widgets/ra_num.h"
#include "client/widgets/widget_tools.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object;

COMPONENT(RATests, engine::Component, testNode, testList, startNum, numVal, totalTime, numNode, startFillAmount,
          fillAmount, fillTime, fillNode, rapStartVal, rapAddVal, rapAddVal2, rapNode, RATest, NumTest, FillTest,
          RapInit, RapTest, RapTest2)

void RATests::OnAwake() { SetShown(testNode, false); }

void RATests::RATest() {
    m_tempTestList.clear();
    std::ranges::copy_if(testList, std::back_inserter(m_tempTestList), &RATestData::valid);
    if (m_tempTestList.empty()) common::SimLog::Error("测试数据为空");
    if (std::exchange(m_isTest, true)) return;
    PlayNext(0, [this] {
        common::SimLog::Info("测试完成");
        m_isTest = false;
    });
}
void RATests::PlayNext(int32_t index, std::function<void()> callback) {
    if (index >= int32_t(m_tempTestList.size())) return callback();
    const RATestData& data = m_tempTestList[size_t(index)];
    auto place = [this](const engine::Ref<Object>& object, glm::vec3 point) {
        const glm::vec2 at =
            object ? engine::CanvasPosition(*object) : engine::CanvasPosition(Owner()) + glm::vec2(point);
        return glm::vec3(at, 0);
    };
    RAController::Play(data.num, data.key, place(data.start, data.startPoint), place(data.target, data.targetPoint), {},
                       [this, index, callback](bool, bool) { PlayNext(index + 1, callback); });
}
void RATests::NumTest() {
    RANum::Play(*numNode, startNum, numVal, totalTime, [] { LoggerManager::UError("数字滚动完成"); });
}
void RATests::FillTest() {
    RAFill::Play(*fillNode, startFillAmount, fillAmount, fillTime, [] { LoggerManager::UError("图片进度条完成"); });
}
void RATests::RapInit() { RAProgress::Init(*rapNode, rapStartVal); }
void RATests::RapTest() { RAProgress::Play(*rapNode, rapAddVal); }
void RATests::RapTest2() { RAProgress::Play(*rapNode, rapAddVal2); }

} // namespace client
