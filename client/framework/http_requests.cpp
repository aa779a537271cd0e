#include "client/framework/http_requests.h"

#include <algorithm>
#include <map>
#include <random>

#include "client/framework/aes.h"
#include "client/framework/file_utility.h"
#include "client/framework/lua_manager.h"
#include "common/file.h"
#include "common/json.h"
#include "common/log.h"
#include "engine/app/device.h"
#include "engine/assets/catalogs.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/script/bind.h"

namespace client {

using common::Routine, common::SimLog::Error, common::SimLog::Info;
using engine::WebCall, engine::WebReply, engine::WebRequest;

COMPONENT(CoroutineController, engine::Component)

// --- Shared functions

std::string HTTPManager::FormText(const Form& form) {
    std::string text;
    for (auto [key, value] : form) text += key + "=" + value + "&";
    return text;
}

// For the log: without the values, which may be secrets.
static std::string NamesOf(const HTTPManager::Form& form) {
    std::string text;
    for (auto [key, value] : form) text += key + "=...&";
    return text;
}

std::string HTTPManager::ErrorOf(const WebReply& reply) {
    if (reply.Error != engine::WebError::None) return reply.ErrorText;
    return reply.IsSuccess() ? "" : common::Format("HTTP {0} {1}", reply.Status, reply.Reason);
}

static engine::WebHeaders ListOf(const HTTPManager::Headers& headers) {
    engine::WebHeaders list;
    for (auto [name, value] : headers) list.emplace_back(name, value);
    return list;
}

static void Start(Routine routine) { engine::StartRoutine(CoroutineController::Instance(), std::move(routine)); }

static Routine Send(WebRequest request, HTTPManager::HTTPResult done) {
    WebCall call = engine::SendWeb(std::move(request));
    co_await engine::Done(call.GetTask());
    if (done) done(call.Reply());
}

// Sends the request in the next frame and reports its progress in every frame.
static Routine SendWatched(WebRequest request, bool isUpload, uint64_t size, HTTPManager::HTTPResult done,
                           HTTPManager::HTTPProgress progress) {
    co_await common::Frames();
    if (!request.File.empty()) Info("Start download file _url-->{0} to file-->{1}", request.Url, request.File);
    std::string file = request.File;
    WebCall call = engine::SendWeb(std::move(request));
    float percent = 0;
    uint64_t moved = 0;
    for (bool isDone = false;; co_await common::Frames()) {
        isDone = call.IsDone();
        engine::WebProgress now = call.Progress();
        moved = uint64_t(isUpload ? now.Sent : now.Received);
        if (!isUpload) size = uint64_t(now.ToReceive);
        const int64_t all = isUpload ? now.ToSend : now.ToReceive;
        percent = isDone && call.Reply().IsSuccess() ? 1 : all > 0 ? float(double(moved) / double(all)) : 0;
        if (progress) progress(percent, moved, size);
        if (isDone) break;
    }
    if (!file.empty()) Info("Download progress->{0} downloadedBytes->{1} length->{2}", percent, moved, size);
    if (done) done(call.Reply());
}

// --- Requests

void HTTPManager::SendHttpRequest(const std::string& url, const std::string& method, const Form& form, HTTPResult cb) {
    WebRequest request = method == "GET" ? SendGet(url, HEADERS, form) : SendPost(url, HEADERS, form);
    Start(Send(std::move(request), [cb = std::move(cb)](const WebReply& reply) {
        if (std::string error = ErrorOf(reply); !error.empty()) Error("{0}", error);
        if (cb) cb(reply);
    }));
}

WebRequest HTTPManager::SendGet(const std::string& url, const Headers& headers, const Form& form) {
    Info("Send Http Request Get url->{0}, params->{1}", url, NamesOf(form));
    WebRequest request;
    request.Url = url + FormText(form);
    request.Headers = ListOf(headers);
    return request;
}

WebRequest HTTPManager::SendPost(const std::string& url, const Headers& headers, const Form& form) {
    Info("Send Http Request Post url->{0}, params->{1}", url, NamesOf(form));
    WebRequest request;
    request.Url = url;
    request.Method = "POST";
    request.Headers = ListOf(headers);
    request.Body = FormText(form);
    return request;
}

void HTTPManager::Get(const std::string& url, const Headers& headers, HTTPResult cb) {
    WebRequest request;
    request.Url = url;
    request.Headers = ListOf(headers);
    Start(Send(std::move(request), std::move(cb)));
}

// Quotes a form field's name, and escapes the characters that would end it.
static std::string Quoted(const std::string& text) {
    std::string out;
    for (char c : text) out += c == '"' ? "%22" : c == '\r' ? "%0D" : c == '\n' ? "%0A" : std::string(1, c);
    return '"' + out + '"';
}

static WebRequest PostSections(const std::string& url, const std::vector<HTTPManager::FormSection>& form) {
    std::string border = "----";
    std::random_device random;
    for (int i = 0; i < 32; ++i) border += "0123456789abcdef"[random() % 16];
    WebRequest request;
    request.Url = url;
    request.Method = "POST";
    request.Headers = {{"Content-Type", "multipart/form-data; boundary=" + border}};
    for (const auto& section : form) {
        request.Body += "--" + border + "\r\nContent-Disposition: form-data; name=" + Quoted(section.Name);
        if (!section.FileName.empty()) request.Body += "; filename=" + Quoted(section.FileName);
        if (!section.ContentType.empty()) request.Body += "\r\nContent-Type: " + section.ContentType;
        request.Body += "\r\n\r\n" + section.Data + "\r\n";
    }
    request.Body += "--" + border + "--\r\n";
    return request;
}

void HTTPManager::Post(const std::string& url, const Headers& headers, const std::vector<FormSection>& form,
                       HTTPResult cb) {
    WebRequest request = PostSections(url, form);
    for (auto [name, value] : headers) request.Headers.emplace_back(name, value);
    Start(Send(std::move(request), std::move(cb)));
}

void HTTPManager::TouchFile(const std::string& url, HTTPResult cb) {
    WebRequest request;
    request.Url = url;
    request.Method = "HEAD";
    Start(Send(std::move(request), [cb = std::move(cb)](const WebReply& reply) {
        if (std::string error = ErrorOf(reply); !error.empty()) Info("{0}", error);
        if (cb) cb(reply);
    }));
}

void HTTPManager::DownloadFile(const std::string& url, const std::string& fullName, HTTPResult cb,
                               HTTPProgress progress, int32_t timeout) {
    WebRequest request;
    request.Url = url;
    request.File = fullName;
    request.Timeout = std::clamp(timeout, 0, INT32_MAX / 1000) * 1000;
    Start(SendWatched(std::move(request), false, 0, std::move(cb), std::move(progress)));
}

void HTTPManager::UploadFile(const std::string& url, const std::string& strBuffer, const std::string& /*name*/,
                             const std::string& userID, const std::string& server, HTTPResult cb,
                             HTTPProgress progress) {
    std::vector<FormSection> form{{"picture", Base64::Decode(strBuffer), "avatar.png", "image/png"}};
    if (!userID.empty()) form.push_back({"user_id", userID});
    if (!server.empty()) form.push_back({"server", server});
    WebRequest request = PostSections(url, form);
    for (auto [name, value] : {std::pair("User-Agent", "Tolvane client"), std::pair("Accept-Encoding", "gzip"),
                               std::pair("Charset", "utf-8"), std::pair("connection", "keep-alive")})
        request.Headers.emplace_back(name, value);
    auto done = [cb = std::move(cb)](const WebReply& reply) {
        if (std::string error = ErrorOf(reply); !error.empty()) Info("{0}", error);
        if (!cb) return;
        if (reply.Header("Content-Encoding") != "gzip") return cb(reply);
        WebReply plain = reply;
        try {
            plain.Body = GZipUtil::DecompressString(reply.Body);
        } catch (const common::DataError& error) {
            plain.Error = engine::WebError::Failed;
            plain.ErrorText = error.what();
        }
        cb(plain);
    };
    Start(SendWatched(std::move(request), true, strBuffer.size(), std::move(done), std::move(progress)));
}

// --- Bundles

static std::string FileNameOf(const std::string& url) {
    std::string name = url.substr(0, url.find_first_of("?#"));
    return name.substr(name.find_last_of('/') + 1);
}

HTTPManager::BundleRequest HTTPManager::CreateAssetBundleCache(const std::string& url, uint32_t crc,
                                                               const std::string& hash) {
    Info("Create asset bundle cache->{0}", url);
    BundleRequest request;
    request.Url = url;
    request.Bundle.Name = FileNameOf(url);
    request.Bundle.Hash = hash;
    request.Bundle.Crc = crc;
    return request;
}

static Routine FetchBundle(HTTPManager::BundleRequest request, HTTPManager::HTTPSucceed<engine::AssetBundle> succeed,
                           HTTPManager::HTTPFailed failed) {
    const engine::BundleOptions& options = request.Bundle;
    const std::string place = options.Name + "/" + options.Hash + "/__data";
    const std::string kept = options.Hash.empty() ? "" : engine::Catalogs::CacheFolder() + "/" + place;
    int64_t status = 200;
    std::string error;
    std::shared_ptr<engine::AssetBundle> bundle;
    if (!kept.empty() && !FileUtility::StaysInside(place))
        error = "The bundle's path would leave the cache: " + place;
    else if (!kept.empty() && FileUtility::FileExists(kept))
        bundle = engine::AssetBundle::Open(kept, options.Crc);
    if (!bundle && error.empty()) { // not cached, or the cached one is damaged
        static int number = 0;
        const std::string file = engine::Catalogs::CacheFolder() + "/Requested" + std::to_string(++number);
        request.File = file;
        WebCall call = engine::SendWeb(request);
        co_await engine::Done(call.GetTask());
        status = call.Reply().Status;
        error = HTTPManager::ErrorOf(call.Reply());
        if (error.empty() && !kept.empty()) try {
                engine::Catalogs::CacheBundle(file, options);
            } catch (const std::exception& problem) {
                error = problem.what();
            }
        if (error.empty()) bundle = engine::AssetBundle::Open(file, options.Crc);
        if (error.empty() && !bundle) error = "The bundle is damaged.";
        FileUtility::SafeDeleteFile(file);
    }
    if (bundle && succeed) succeed(bundle);
    if (!bundle && failed) failed(status, error);
}

void HTTPManager::GetAssetBundle(const std::string& url, HTTPSucceed<engine::AssetBundle> succeed, HTTPFailed failed) {
    BundleRequest request;
    request.Url = url;
    GetAssetBundle(std::move(request), std::move(succeed), std::move(failed));
}
void HTTPManager::GetAssetBundle(BundleRequest request, HTTPSucceed<engine::AssetBundle> succeed, HTTPFailed failed) {
    Start(FetchBundle(std::move(request), std::move(succeed), std::move(failed)));
}

// --- Texts

std::string HTTPManager::LoadStreamingTextAsset(const std::string& filePath) {
    if (filePath.find("://") == std::string::npos) return common::ReadFile(filePath);
    WebRequest request;
    request.Url = filePath;
    WebCall call = engine::SendWeb(std::move(request));
    const WebReply& reply = call.Wait();
    if (std::string error = ErrorOf(reply); !error.empty()) Info("{0}", error);
    return reply.Body;
}

std::string HTTPManager::EncodeParams(const Form& _params) {
    std::string text;
    for (char c : AES::Encrypt(FormText(_params))) text += c == '+' ? "%2B" : std::string(1, c);
    return text;
}

bool HTTPManager::HasFailed(const WebReply& reply) {
    std::string error = ErrorOf(reply);
    if (!error.empty()) Error("{0}", error);
    return !error.empty();
}

std::string HTTPManager::DecodeText(const WebReply& reply) {
    if (reply.Body.size() < 2) throw common::FormatError("The response contains no encrypted text.");
    std::string text = AES::Decrypt(std::string_view(reply.Body).substr(1, reply.Body.size() - 2));
    Info("result->{0} characters", text.size()); // not the text itself: it may be confidential
    return text;
}

// --- For scripts. HTTPManager.Instance:Get(url, { Accept = "text/plain" }, function(reply) print(reply.Body) end)

using engine::ScriptValue;

static HTTPManager::Form FormOf(const ScriptValue& table) {
    if (table.IsNil()) return {};
    const ScriptValue toText = LuaManager::Instance().LuaEnv()->Run("return JSONNode.ToText").at(0);
    const auto json = common::JsonDocument::Parse(toText(table).at(0).As<std::string>(), "form");
    std::map<std::string, std::string> sorted; // Lua tables have no order
    for (const common::JsonValue& each : json.Root()) sorted.emplace(each.Name(), each.Text());
    HTTPManager::Form form;
    for (const auto& [name, value] : sorted) form.Add(name, value);
    return form;
}
static ScriptValue DecodeResult(const WebReply& reply) { // nil after a transfer error
    const ScriptValue parse = LuaManager::Instance().LuaEnv()->Run("return JSONNode.Parse").at(0);
    return parse(HTTPManager::DecodeResult<common::JsonText>(reply).Text).at(0);
}
// Scripts may only access files in the data folder.
static std::string FileOf(const std::string& name) {
    if (!FileUtility::StaysInside(name)) throw common::ArgumentError("name");
    return engine::Device::DataFolder() + "/" + name;
}
static void SendHttpRequest(HTTPManager& manager, const std::string& url, const std::string& method,
                            const ScriptValue& form, HTTPManager::HTTPResult cb) {
    manager.SendHttpRequest(url, method, FormOf(form), std::move(cb));
}
static void Get(HTTPManager& manager, const std::string& url, const ScriptValue& headers, HTTPManager::HTTPResult cb) {
    manager.Get(url, FormOf(headers), std::move(cb));
}
static void Post(HTTPManager& manager, const std::string& url, const ScriptValue& headers,
                 const std::vector<HTTPManager::FormSection>& form, HTTPManager::HTTPResult cb) {
    manager.Post(url, FormOf(headers), form, std::move(cb));
}
static void DownloadFile(HTTPManager& manager, const std::string& url, const std::string& name,
                         HTTPManager::HTTPResult cb, HTTPManager::HTTPProgress progress, int32_t timeout) {
    manager.DownloadFile(url, FileOf(name), std::move(cb), std::move(progress), timeout);
}
static std::string LoadStreamingTextAsset(const std::string& path) {
    return HTTPManager::LoadStreamingTextAsset(path.find("://") == path.npos ? FileOf(path) : path);
}

static WebRequest SendGet(const std::string& url, const ScriptValue& headers, const ScriptValue& form) {
    return HTTPManager::SendGet(url, FormOf(headers), FormOf(form));
}
static WebRequest SendPost(const std::string& url, const ScriptValue& headers, const ScriptValue& form) {
    return HTTPManager::SendPost(url, FormOf(headers), FormOf(form));
}
static void SendFor(WebRequest& request, HTTPManager::HTTPResult cb) { Start(Send(request, std::move(cb))); }

using BundleRequest = HTTPManager::BundleRequest;
using engine::AssetBundle;
static void GetAssetBundle(HTTPManager& manager, const std::string& url,
                           HTTPManager::HTTPSucceed<engine::AssetBundle> succeed, HTTPManager::HTTPFailed failed) {
    manager.GetAssetBundle(url, std::move(succeed), std::move(failed));
}
static void FetchFor(BundleRequest& request, HTTPManager::HTTPSucceed<engine::AssetBundle> succeed,
                     HTTPManager::HTTPFailed failed) {
    HTTPManager::Instance().GetAssetBundle(request, std::move(succeed), std::move(failed));
}
static engine::Object* Make(engine::AssetBundle& bundle, const std::string& name, engine::Object* parent) {
    const auto* original = bundle.Find<engine::Object>(name);
    return original ? &engine::Instantiate(*original, parent) : nullptr;
}

SCRIPT_TYPE(WebRequest)
    // Without File: scripts use DownloadFile, which restricts the path.
    .Properties(SCRIPT_MEMBERS(WebRequest, Url, Method, Body, Timeout))
    .Function("Send", &SendFor);
SCRIPT_TYPE(BundleRequest).Properties(SCRIPT_MEMBERS(WebRequest, Url, Timeout)).Function("Send", &FetchFor);
SCRIPT_TYPE(AssetBundle).Functions(SCRIPT_MEMBERS(engine::AssetBundle, Names)).Function("Make", &Make);
SCRIPT_TYPE(WebReply)
    .Properties(SCRIPT_MEMBERS(WebReply, Status, Body, ErrorText, IsSuccess))
    .Function("Header", +[](WebReply& reply, const std::string& name) { return std::string(reply.Header(name)); });
SCRIPT_TYPE(HTTPManager)
    .Property("Instance", &HTTPManager::Instance)
    .Property(
        "HEADERS", +[] { return HTTPManager::HEADERS; },
        +[](const ScriptValue& headers) { HTTPManager::HEADERS = FormOf(headers); })
    .Functions(SCRIPT_MEMBERS(HTTPManager, TouchFile, UploadFile, ErrorOf, CreateAssetBundleCache))
    .Function("SendGet", &SendGet)
    .Function("SendPost", &SendPost)
    .Function("GetAssetBundle", &GetAssetBundle)
    .Function("SendHttpRequest", &SendHttpRequest)
    .Function("Get", &Get)
    .Function("Post", &Post)
    .Function("DownloadFile", &DownloadFile)
    .Function("LoadStreamingTextAsset", &LoadStreamingTextAsset)
    .Function("DecodeResult", &DecodeResult)
    .Function("EncodeParams", +[](const ScriptValue& form) { return HTTPManager::EncodeParams(FormOf(form)); });

} // namespace client
