#include "client/hud/ui_versus_info.h"

#include <algorithm>
#include <cmath>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/view_tools.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/particle_controller.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/framework/res_manager.h"
#include "client/tables/fruit_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "client/widgets/ra_controller.h"
#include "client/widgets/slots.h"
#include "client/widgets/widget_tools.h"
#include "engine/animation/animation.h"
#include "engine/reflect/register.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/match/squad_utils.h"
#include "sim/match/versus_system.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/versus_game_config.h"

namespace client {

using namespace engine;
using glm::vec2, glm::vec3;

COMPONENT(UIVersusInfo, Component, priceboard, pricePrefab, targetScore, timeLeft, BlueScore, RedScore, BlueProgress,
          RedProgress, blueProgressHead, redProgressHead, blueFx, redFx, fxBaseScale, blueBlast, blueFull, redBlast,
          redFull, progressHeadEffectBlue, progressHeadEffectRed, blueOwn, redOwn, slotsAnimation, countDown, raNum,
          raName, yOffset)

constexpr engine::Color BestPrice{255, 243, 54, 255};

void UIVersusInfo::OnEnable() {
    using lockstep::SimEventDispatcher::Subscribe;
    for (Object* slot : std::vector<Object*>(priceboard->Children().begin(), priceboard->Children().end())) {
        slot->SetParent(nullptr); // Destroy takes effect at the frame's end, but UpdatePrice counts the slots before
        slot->SetActive(false);
        slot->Destroy();
    }
    m_updatePrice = true;
    Subscribe<sim::EventChallengeCountDown>(this, [this](sim::EventChallengeCountDown& event) {
        m_countDown.Start(*countDown, event.Time, event.Animation);
    });
    Subscribe<sim::EventFruitBanChange>(this, [this](sim::EventFruitBanChange& event) {
        if (event.isBan) RollPrices(VorlanTools::FrameOf(event.Game()));
    });
    Subscribe<sim::EventSettleFruits>(
        this, [this](sim::EventSettleFruits& event) { OnSettle(VorlanTools::FrameOf(event.Game()), event.Entity); });
    GameEvent::RegEvent("FruitSettleFxReach", this, [this](const GameEvent::Args&) { OnFruitReach(); });
}
void UIVersusInfo::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    GameEvent::UnRegAllEvent(this);
    m_countDown.Stop();
}

void UIVersusInfo::OnUpdate(sim::Frame& frame) {
    const bool isVersus = sim::BirthConfig::GameModel1 == sim::GameModel::Versus;
    SetShown(&Owner(), isVersus);
    if (!isVersus) return;
    if (frame.GameStatus() == sim::GameStatus::End) m_countDown.Stop(); // the result is shown in its place
    m_countDown.Update();
    if (m_updatePrice) UpdatePrice(frame);
    const auto [blue, red] = sim::VersusSystem::CalcScore(frame);
    const int32_t target = sim::VersusGameConfig::TargetScore;
    SetShown(progressHeadEffectBlue, blue != 0);
    SetShown(progressHeadEffectRed, red != 0);
    const bool isRed = sim::VersusSystem::IsRed(sim::SquadUtils::Flag(frame, CameraFollow::Followed()));
    SetShown(blueOwn, !isRed);
    SetShown(redOwn, isRed);
    if (target != m_target) targetScore->text = std::to_string(m_target = target);
    if (blue != m_blue) BlueScore->text = std::to_string(m_blue = blue);
    if (red != m_red) RedScore->text = std::to_string(m_red = red);
    const int32_t start = frame.Global()->GameStartTick; // 0: not started yet, the clock shows the full time
    const int32_t end = (start == 0 ? frame.Number() : start) + sim::VersusGameConfig::GameDuration;
    const int32_t left = std::max(0, (end - frame.Number()) / sim::PrototypeConfig::UpdateFPS());
    if (left != m_second) timeLeft->text = ClockText(m_second = left);
    auto share = [&](int32_t score) { return target > 0 ? float(score) / float(target) : 0; };
    if (blueFx) blueFx->Scale.x = share(blue) * fxBaseScale;
    if (redFx) redFx->Scale.x = share(red) * fxBaseScale;
    BlueProgress->fillAmount = share(blue);
    RedProgress->fillAmount = share(red);
}

// --- Prices

void UIVersusInfo::UpdatePrice(sim::Frame& frame) {
    const auto* info = frame.TryGet<sim::VersusInfo>(frame.Global()->PoisonCircleEntity);
    if (!info) return;
    const auto prices = frame.Resolve(info->FruitsPrice);
    const std::vector<int32_t>& fruits = sim::VersusGameConfig::FruitIDList;
    bool isNew = false;
    while (priceboard->Children().size() < fruits.size()) {
        Instantiate(*pricePrefab, priceboard.Get());
        isNew = true;
    }
    int32_t best = 0;
    size_t bestSlot = 0;
    for (size_t i = 0; i < fruits.size(); ++i) {
        Object& slot = *priceboard->Children()[i];
        const int32_t* known = prices.TryGet(fruits[i]);
        const int32_t price = known ? *known : 0;
        if (price > best) {
            best = price;
            bestSlot = i;
        }
        if (isNew)
            if (auto* icon = slot.GetBelow<Image>(Which::All))
                SetSprite(*icon, ResManager::Instance().LoadAssetSync(FruitAssetConfig::GetAssetByID(fruits[i])));
        auto& item = *slot.GetBelow<UiFruitPriceItem>(Which::All);
        if (isNew || item.TargetPrice != price) item.price->text = std::to_string(price);
        item.TargetPrice = price;
        SetShown(&slot, true);
    }
    for (size_t i = 0; i < fruits.size(); ++i) {
        Text& text = *priceboard->Children()[i]->GetBelow<UiFruitPriceItem>(Which::All)->price;
        text.color = i == bestSlot ? BestPrice : engine::Color();
        text.size = i == bestSlot ? 30 : 20;
    }
}

// Rolls the prices like a slot machine. The slots stop one after the other.
void UIVersusInfo::RollPrices(sim::Frame& frame) {
    if (slotsAnimation) slotsAnimation->Play();
    UpdatePrice(frame);
    constexpr float LastDuration = 5.5f, Interval = 0.5f; // seconds
    const auto slots = priceboard->Children();
    for (size_t i = 0; i < slots.size(); ++i) {
        auto& item = *slots[i]->GetBelow<UiFruitPriceItem>(Which::All);
        SetShown(item.container, true);
        item.price->SetEnabled(false);
        const float duration = LastDuration - Interval * float(slots.size() - 1 - i);
        item.PlaySlots(duration, [it = Ref<UiFruitPriceItem>(&item)] {
            if (!it) return;
            it->price->SetEnabled(true);
            SetShown(it->container, false);
        });
    }
}

// --- Delivered fruit

UIVersusInfo::Side UIVersusInfo::SideOf(sim::Frame& frame, lockstep::EntityHandle entity) {
    const auto [blue, red] = sim::VersusSystem::CalcScore(frame);
    const bool isRed = sim::VersusSystem::IsRed(sim::SquadUtils::Flag(frame, entity));
    return isRed ? Side{red, blue, true} : Side{blue, red, false};
}

void UIVersusInfo::OnSettle(sim::Frame& frame, lockstep::EntityHandle entity) {
    const Side side = SideOf(frame, entity);
    if (!CameraFollow::IsFollow(entity)) {
        if (side.Score > side.Other && side.Score > sim::VersusGameConfig::TargetScore) Celebrate(side.IsRed, true);
        return;
    }
    // The icons fly from above the player's head to the score bar of their team.
    const RoomData* data = RoomData::GetData(entity);
    const auto head = data ? UIViewTools::WordToViewPoint(ToScene(data->Point) + vec3(0, 2.6f, 0)) : std::nullopt;
    const vec2 start = head.value_or(vec2(0)) - vec2(0, yOffset);
    const vec2 target = CanvasPosition(*(side.IsRed ? redProgressHead : blueProgressHead));
    RAController::Play(raNum, raName, vec3(start, 0), vec3(target, 0), {}, [](bool isEnd, bool) {
        if (isEnd) GameEvent::DispatchEvent("FruitSettleFxReach");
    });
}

void UIVersusInfo::OnFruitReach() {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame) return;
    const Side side = SideOf(*frame, CameraFollow::Followed());
    Celebrate(side.IsRed, side.Score != side.Other && side.Score >= sim::VersusGameConfig::TargetScore);
}

void UIVersusInfo::Celebrate(bool isRed, bool isFull) {
    const Ref<ParticleController>& effect = isRed ? (isFull ? redFull : redBlast) : (isFull ? blueFull : blueBlast);
    if (effect) effect->PlayOnce();
    Object& head = *(isRed ? redProgressHead : blueProgressHead);
    KillTweens(head);
    head.Scale = vec3(1);
    TweenScale(head, vec3(isFull ? 2.2f : 1.6f), 0.5f).From().Ease(Ease::OutCubic);
}

} // namespace client
