#include "engine/render/property.h"

#include <deque>
#include <map>

#include "common/errors.h"

namespace engine {
namespace {

struct NameList {
    NameList(std::initializer_list<const char*> known) {
        for (const char* name : known) Find(name);
    }
    int Find(std::string_view name) {
        if (auto it = Ids.find(name); it != Ids.end()) return it->second;
        Names.emplace_back(name);
        return Ids.emplace(Names.back(), int(Names.size()) - 1).first->second;
    }
    int Bit(std::string_view name, int limit) {
        int id = Find(name);
        if (id >= limit) throw common::InvalidOperationError("too many names, limit reached at " + std::string(name));
        return id;
    }
    std::deque<std::string> Names; // a deque, since Ids refers to the strings
    std::map<std::string_view, int> Ids;
};

NameList& Properties() {
    static NameList list{"_BaseColor",    "_BlinkColor",   "_BlinkIntensity", "_GlowColor",
                         "_OutlineColor", "_DissolveClip", "_Paint",          "_Sway"};
    return list;
}

} // namespace

PropertyId Property(std::string_view name) { return Properties().Find(name); }
const std::string& PropertyName(PropertyId id) { return Properties().Names.at(size_t(id)); }

KeywordBits Keyword(std::string_view name) {
    static NameList list{"ENABLE_OUTLINE", "ENABLE_OCCLUSION_RIM", "ENABLE_BLINK",
                         "ENABLE_DISLOVE", "ENABLE_GLOW",          "CUT_OPEN"};
    return KeywordBits(1) << list.Bit(name, 64);
}
PassTags PassTag(std::string_view name) {
    static NameList list{"ToonRender", "ToonShadow", "ToonOutline", "ToonOcclusion", "ToonDepth", "ToonMirror"};
    return PassTags(1) << list.Bit(name, 32);
}

} // namespace engine
