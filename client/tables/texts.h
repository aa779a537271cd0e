#pragma once
#include <unordered_map>

#include "client/tables/base_config.h"
#include "common/errors.h"

namespace client {

// The text in that language, or in "DEFAULT"; null: neither.
const std::string* ContentIn(const AssetMultilingualData& text, std::string_view language);

// An index of a table's texts in the current language. Players with keyboard and mouse get "Chest_Tap_Keys" instead of
// "Chest_Tap", if it exists. Rebuilt when the table, the language or the kind of input changes.
class TextIndex {
  public:
    std::string Content(const std::vector<AssetMultilingualData>& texts, int version, std::string_view key,
                        const char* field);

  private:
    std::unordered_map<std::string_view, const std::string*> m_byKey;
    std::string m_language;
    int m_version = 0;
    bool m_usesTouch = false;
};

} // namespace client
