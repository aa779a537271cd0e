#include "client/widgets/ui_reporter_control.h"

#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(UIReporterControl, engine::Component, showNode, reporterNode, btnText, ShowLogBtn, HideLogBtn, OnClick)

void UIReporterControl::OnAwake() {
    GameEvent::RegEvent("Reporter_Test", this, [this](const GameEvent::Args&) { OnReporterTestEvent(); });
}
void UIReporterControl::OnDestroy() { GameEvent::UnRegAllEvent(this); }

void UIReporterControl::OnReporterTestEvent() {
    ShowLogBtn();
    client::SetShown(showNode, IsTest && IsTest());
}
void UIReporterControl::ShowLogBtn() { SetShown(false); }
void UIReporterControl::HideLogBtn() { SetShown(true); }
void UIReporterControl::OnClick() { SetShown(reporterNode && !reporterNode->IsActive()); }

void UIReporterControl::SetShown(bool isShown) {
    client::SetShown(reporterNode, isShown);
    if (btnText) btnText->text = isShown ? "Hide Log" : "Show Log";
}

} // namespace client
