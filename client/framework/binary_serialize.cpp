#include "client/framework/binary_serialize.h"

#include <algorithm>
#include <iostream>

#include "client/framework/file_utility.h"
#include "client/framework/lua_manager.h"
#include "common/log.h"
#include "engine/app/device.h"
#include "engine/script/bind.h"

namespace client::BinarySerialize {

void FormatPath(std::string& path, std::string& name) {
    for (size_t at; (at = path.find("\\\\")) != path.npos;) path.replace(at, 2, "/");
    std::replace(path.begin(), path.end(), '\\', '/');
    size_t slash = path.rfind('/');
    name = slash == path.npos ? path : path.substr(slash);
    path.erase(slash == path.npos ? 0 : slash);
}

static std::string FileOf(std::string path) {
    std::string name;
    FormatPath(path, name);
    if (!FileUtility::StaysInside(path + name)) throw common::ArgumentError("path");
    return engine::Device::DataFolder() + "/" + path + name;
}

// A file begins with its record's name and a newline.
void detail::WriteFile(std::string path, std::string_view typeName, std::string_view bytes) {
    std::string file = FileOf(std::move(path));
    common::SimLog::Info("Binary Serialize file {0}", file);
    if (!FileUtility::SafeWriteAllBytes(file, std::string(typeName) + "\n" + std::string(bytes)))
        throw common::Error(file + " can't be written");
}

std::string detail::ReadFile(std::string path, std::string_view typeName) {
    std::string file = FileOf(std::move(path));
    common::SimLog::Info("Binary Deserialize file {0}", file);
    std::optional<std::string> bytes = FileUtility::SafeReadAllBytes(file);
    if (!bytes) throw common::KeyNotFoundError(file + " doesn't exist");
    std::string start = std::string(typeName) + "\n";
    if (!bytes->starts_with(start)) Fail(common::DataError("the file contains no " + std::string(typeName)));
    return bytes->substr(start.size());
}

void detail::Fail(const std::exception& error) {
    std::cout << "反序列化失败原因是: " << error.what() << std::endl;
    throw common::DataError(error.what());
}

} // namespace client::BinarySerialize
namespace client {

// Script tables are stored as JSON.
struct ScriptTable {
    std::string Json;
    RECORD(ScriptTable, 0, Json)
};
template <class T>
static engine::ScriptValue Json(const char* function, const T& value) {
    return LuaManager::Instance().LuaEnv()->Run(std::string("return JSONNode.") + function).at(0)(value).at(0);
}
static void Serialize(const std::string& path, const engine::ScriptValue& data) {
    BinarySerialize::Serialize(path, ScriptTable{Json("ToText", data).As<std::string>()});
}
static engine::ScriptValue Deserialize(const std::string& path) {
    return Json("Parse", BinarySerialize::Deserialize<ScriptTable>(path).Json);
}
SCRIPT_NAMESPACE(BinarySerialize).Function("Serialize", &Serialize).Function("Deserialize", &Deserialize);

} // namespace client
