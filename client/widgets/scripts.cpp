// Script functions of the widgets, in addition to the members in their COMPONENT lines.
#include "client/widgets/drag_model_control.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/fly_controller.h"
#include "client/widgets/ra_controller.h"
#include "client/widgets/ra_num.h"
#include "client/widgets/scroll_rect_ex.h"
#include "client/widgets/ui_cost_item.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_net_work_loading.h"
#include "client/widgets/ui_tab_control.h"
#include "client/widgets/ui_tip.h"
#include "client/widgets/ui_video_player_item.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"
#include "engine/ui/sprite.h"

namespace client {

using Call = std::function<void()>;
using engine::Object;

SCRIPT_TYPE(DuvText).Functions(SCRIPT_MEMBERS(DuvText, SetTextKey, SetArgs));

SCRIPT_TYPE(UIMessageController)
    .Properties(SCRIPT_MEMBERS(UIMessageController, Instance))
    .Functions(SCRIPT_MEMBERS(UIMessageController, LuaShowQuestionBox2, LuaShowToastBox2));
SCRIPT_TYPE(UILoading).Properties(SCRIPT_MEMBERS(UILoading, Instance)).Functions(SCRIPT_MEMBERS(UILoading, Show, Hide));
SCRIPT_TYPE(UINetWorkLoading)
    .Properties(SCRIPT_MEMBERS(UINetWorkLoading, Instance))
    .Functions(SCRIPT_MEMBERS(UINetWorkLoading, Open, Close));
static void ShowDialog(UIDialogController& dialogs, const std::string& content, Call confirmCb) {
    dialogs.ShowDialog(content, std::move(confirmCb));
}
SCRIPT_TYPE(UIDialogController)
    .Properties(SCRIPT_MEMBERS(UIDialogController, Instance))
    .Function("ShowDialog", &ShowDialog);
SCRIPT_TYPE(UITip).Functions(SCRIPT_MEMBERS(UITip, Instance));

static void InitCost(UICostItem& item, const std::string& costId) { item.Init(costId); } // accepts numbers, too
SCRIPT_TYPE(UICostItem).Function("Init", &InitCost);
SCRIPT_TYPE(UITabControl).Functions(SCRIPT_MEMBERS(UITabControl, SetAc));

// --- Animations

static void PlayNumber(Object& target, int32_t from, int32_t num, float time, Call done) {
    RANum::Play(target, from, num, time, std::move(done));
}
SCRIPT_TYPE(RANum).Function("Play", &PlayNumber);
static void PlayFill(Object& target, float from, float num, float time, Call done) {
    RAFill::Play(target, from, num, time, std::move(done));
}
SCRIPT_TYPE(RAFill).Function("Play", &PlayFill);

static void InitProgress(Object& target, float value) { RAProgress::Init(target, value); }
static void PlayProgress(Object& target, float value, RAProgress::Callback onUpdate, RAProgress::Callback onEnd) {
    RAProgress::PlayWithAc(target, value, std::move(onUpdate), std::move(onEnd));
}
SCRIPT_TYPE(RAProgress).Function("Init", &InitProgress).Function("Play", &PlayProgress);

static void PlayRewards(int32_t num, const std::string& key, glm::vec3 start, glm::vec3 target,
                        RAController::ItemCallback each, RAController::EndCallback done) {
    RAController::Play(num, key, start, target, std::move(each), std::move(done));
}
SCRIPT_TYPE(RAController).Function("Play", &PlayRewards);
SCRIPT_TYPE(FlyController).Functions(SCRIPT_MEMBERS(FlyController, Play, Hide));

static common::Task<int32_t> UpdateModel(DragModelControl& control, int32_t hero, int32_t skin, bool isShow,
                                         bool useDelay) {
    return control.UpdateModel(hero, skin, isShow, useDelay);
}
static common::Task<int32_t> UpdateSpecialModel(DragModelControl& control, const std::string& key, bool isShow,
                                                bool setDamageCircle, bool useDelay) {
    return control.UpdateSpecialModel({key}, isShow, setDamageCircle, useDelay);
}
SCRIPT_TYPE(DragModelControl).Function("UpdateModel", &UpdateModel).Function("UpdateSpecialModel", &UpdateSpecialModel);

static void ScrollTo(ScrollRectEx& list, int32_t index) { list.ScrollTo(index); }
SCRIPT_TYPE(ScrollRectEx).Function("ScrollTo", &ScrollTo);
static void SetPreview(UIVideoPlayerItem& item, const std::string& sprite) {
    item.SetPreview(&engine::Sprites::Get(sprite));
}
SCRIPT_TYPE(UIVideoPlayerItem).Function("SetPreview", &SetPreview);

} // namespace client
