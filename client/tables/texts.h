#pragma once
#include <unordered_map>

#include "client/tables/base_config.h"
#include "common/errors.h"

namespace client {

// A text in that language, else its "DEFAULT" one; null: neither.
const std::string* ContentIn(const AssetMultilingualData& text, std::string_view language);

// The texts of a table in the chosen language, so that a look-up is one search. Who plays by keys and mouse reads
// "Chest_Tap_Keys" in place of "Chest_Tap", where there is one. Made anew when any of that changes.
class TextIndex {
  public:
    std::string Content(const std::vector<AssetMultilingualData>& texts, int version, std::string_view key,
                        const char* field);

  private:
    std::unordered_map<std::string_view, const std::string*> m_byKey;
    std::string m_language;
    int m_version = 0;
    bool m_isByTouch = false;
};

} // namespace client
