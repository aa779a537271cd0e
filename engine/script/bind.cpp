#include "engine/script/bind.h"

#include <memory>
#include <unordered_map>

#include "common/format.h"

namespace engine {

static std::vector<std::unique_ptr<BoundType>>& Types() {
    static auto& types = *new std::vector<std::unique_ptr<BoundType>>;
    return types;
}

BoundType& AddBoundType(std::string name, const char* tag, const ClassInfo* classInfo) {
    BoundType* type = tag ? &BoundTypeOf(tag) : Types().emplace_back(std::make_unique<BoundType>()).get();
    type->Name = std::move(name);
    type->Class = classInfo;
    return *type;
}

BoundType& BoundTypeOf(const char* tag) {
    static auto& byTag = *new std::unordered_map<const char*, BoundType*>;
    BoundType*& type = byTag[tag];
    if (!type) {
        type = Types().emplace_back(std::make_unique<BoundType>()).get();
        type->Tag = tag;
    }
    return *type;
}

const BoundType* FindBoundType(std::string_view name) {
    for (auto& type : Types())
        if (type->Name == name) return type.get();
    return nullptr;
}

const BoundType* FindBoundType(const ClassInfo& classInfo) {
    for (auto& type : Types())
        if (type->Class == &classInfo) return type.get();
    return nullptr;
}

void BindEnum(std::string name, const common::EnumNameList& names) {
    BoundType& type = AddBoundType(std::move(name), nullptr, nullptr);
    std::string_view left = names.Names;
    for (int64_t value : names.Values) {
        size_t end = left.find(',');
        type.Members[std::string(left.substr(0, end))].Get = [value](lua_State* lua) {
            lua_pushinteger(lua, value);
            return 1;
        };
        left = end == left.npos ? "" : left.substr(left.find_first_not_of(", ", end));
    }
}

} // namespace engine
