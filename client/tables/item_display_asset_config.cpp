#include "client/tables/item_display_asset_config.h"

#include <charconv>

#include "client/tables/table_load.h"
#include "common/text.h"

namespace client {
CLIENT_TABLE(ItemDisplayAssetConfig)

namespace {

void CheckPairs(size_t count) {
    if (count % 2 != 0) throw common::ArgumentOutOfRangeError("index");
}

struct Displays {
    RowIndex<int32_t, ItemDisplayData> ById;
    void Build(ItemDisplayAssetConfig& table) {
        for (ItemDisplayData& each : table.itemDisplayList) {
            const std::vector<int32_t>& numbers = each.attachments;
            CheckPairs(numbers.size());
            each.attachmentList.clear();
            for (size_t i = 0; i < numbers.size(); i += 2) each.attachmentList.emplace_back(numbers[i], numbers[i + 1]);
            each.prizeList.clear();
            if (!each.prizes.empty()) FillPrizes(each);
            ById.Add(each.id, each, "ItemDisplayAssetConfig.itemDisplayList.id");
        }
    }
    static void FillPrizes(ItemDisplayData& display) {
        std::vector<std::string> pieces = common::Split(display.prizes, ',');
        CheckPairs(pieces.size());
        for (size_t i = 0; i < pieces.size(); i += 2) {
            int32_t id = 0;
            const char* end = pieces[i].data() + pieces[i].size();
            if (auto read = std::from_chars(pieces[i].data(), end, id); read.ptr != end || read.ec != std::errc())
                throw common::FormatError("\"" + pieces[i] + "\" is not an item id (ItemDisplayAssetConfig.prizes)");
            display.prizeList.emplace_back(id, pieces[i + 1]);
        }
    }
};

} // namespace

const ItemDisplayData& ItemDisplayAssetConfig::GetItemDisplay(int32_t id) {
    return IndexOf<Displays, ItemDisplayAssetConfig>().ById.GetOrEmpty(id);
}

} // namespace client
