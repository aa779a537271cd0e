#include "sim/match/versus_util.h"

#include "sim/match/versus_system.h"
#include "sim/model/log_utils.h"
#include "sim/model/random_weight_util.h"
#include "sim/model/versus.h"

namespace sim::VersusUtil {

VersusSettleData GetVersusSettleData(ThreadFrameView frame, int32_t areaId) {
    VersusSettleData data;
    for (auto [entity, settle] : frame->All<VersusSettle>()) {
        if (settle->AreaId != areaId) continue;
        const Pose3D* pose = frame->TryGet<Pose3D>(entity);
        data = {areaId, settle->Radius, pose ? pose->Position : FixedVector3::Zero()};
    }
    return data;
}

std::span<const FruitGeneratorWeight> FruitGenerators(ThreadFrameView frame) {
    const FruitRanking& ranking = frame->Global()->FruitRanking;
    return std::span(ranking.Generators).first(size_t(ranking.Count));
}

FruitRanking RankFruitGenerators(ThreadFrameView frame) {
    const VersusInfo* info = frame->TryGet<VersusInfo>(frame->Global()->PoisonCircleEntity);
    FruitRanking ranking;
    for (auto [entity, generator] : frame->All<FruitGenerator>()) {
        if (size_t(ranking.Count) == ranking.Generators.size()) break;
        const int32_t* price = info ? frame->Resolve(info->FruitsPrice).TryGet(generator->FruitID) : nullptr;
        FruitGeneratorWeight added{price ? *price : 0, entity};
        int32_t i = ranking.Count++;
        for (; i > 0 && ranking.Generators[size_t(i - 1)].Price < added.Price; --i)
            ranking.Generators[size_t(i)] = ranking.Generators[size_t(i - 1)];
        ranking.Generators[size_t(i)] = added;
    }
    return ranking;
}

void UpdateFruitGenerators(Frame& frame) {
    FruitRanking& ranking = frame.Global()->FruitRanking;
    ranking = RankFruitGenerators(frame);
    if (ranking.Count > 0 && LogUtils::EnableInfo)
        LogUtils::Info(common::Format("[{0}]UpdateFruitGenerators : [0]{1}, [1]{2}, [2]{3}", frame.Number(),
                                      ranking.Generators[0].Price, ranking.Generators[1].Price,
                                      ranking.Generators[2].Price));
}

EntityHandle GetFruitGenerator(ThreadFrameView frame, EntityHandle entity, FruitPriceType priceType) {
    auto generators = FruitGenerators(frame);
    if (priceType != FruitPriceType::Random)
        return size_t(priceType) < generators.size() ? generators[size_t(priceType)].Generator : EntityHandle::None();
    std::array<RandomWeightOf<EntityHandle>, 3> weights;
    for (size_t i = 0; i < generators.size(); ++i) weights[i] = {generators[i].Generator, generators[i].Price};
    return RandomWeightUtil::GetRandomWeightValue<EntityHandle>(frame, entity,
                                                                std::span(weights).first(generators.size()), true);
}

} // namespace sim::VersusUtil
