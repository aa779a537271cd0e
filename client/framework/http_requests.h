#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "client/framework/singleton.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "common/ordered_map.h"
#include "engine/assets/bundle.h"
#include "engine/net/web.h"

// HTTP requests with callbacks: forms, downloads, uploads and asset bundles. Calls to the game's own servers are made
// by HttpManager (client/net).
//     HTTPManager::Instance().DownloadFile(url, file, [](const WebReply& reply) { ... }, {}, 30);
namespace client {

// Runs coroutines that must survive scene changes: StartRoutine(CoroutineController::Instance(), Check());
class CoroutineController : public UGlobalSingleton<CoroutineController> {};

class HTTPManager : public Singleton<HTTPManager> {
  public:
    using Form = common::OrderedMap<std::string, std::string>;
    using Headers = Form;
    using HTTPResult = std::function<void(const engine::WebReply&)>; // called after failures, too
    using HTTPProgress = std::function<void(float progress, uint64_t compBytes, uint64_t totalBytes)>;
    template <class T>
    using HTTPSucceed = std::function<void(const std::shared_ptr<T>&)>;
    using HTTPFailed = std::function<void(int64_t errCode, const std::string& errMsg)>;

    struct FormSection { // a part of a multipart form; with a FileName, a file
        std::string Name, Data, FileName = {}, ContentType = {};
        RECORD(FormSection, 0, Name, Data, FileName, ContentType)
    };
    // A request whose response is opened as an asset bundle, and cached if the bundle has a hash.
    struct BundleRequest : engine::WebRequest {
        engine::BundleOptions Bundle;
    };

    static inline auto& HEADERS = common::PerGame<Headers>(); // sent with every SendHttpRequest

    // These return immediately; the callback runs in a later frame and may be null.
    void SendHttpRequest(const std::string& url, const std::string& method, const Form& form, HTTPResult cb);
    void Get(const std::string& url, const Headers& headers, HTTPResult cb);
    void Post(const std::string& url, const Headers& headers, const std::vector<FormSection>& form, HTTPResult cb);
    void TouchFile(const std::string& url, HTTPResult cb); // sends a HEAD request
    // The file appears under its name only when it is complete. Timeout in seconds, 0: none.
    void DownloadFile(const std::string& url, const std::string& fullName, HTTPResult cb, HTTPProgress progress = {},
                      int32_t timeout = 0);
    // Uploads a player's picture, given as Base64. FormatError: it isn't Base64.
    void UploadFile(const std::string& url, const std::string& strBuffer, const std::string& name,
                    const std::string& userID, const std::string& server, HTTPResult cb, HTTPProgress progress = {});
    void GetAssetBundle(const std::string& url, HTTPSucceed<engine::AssetBundle> succeed, HTTPFailed failed);
    void GetAssetBundle(BundleRequest request, HTTPSucceed<engine::AssetBundle> succeed, HTTPFailed failed);

    // Create requests for engine::SendWeb.
    static engine::WebRequest SendGet(const std::string& url, const Headers& headers, const Form& form);
    static engine::WebRequest SendPost(const std::string& url, const Headers& headers, const Form& form);
    static BundleRequest CreateAssetBundleCache(const std::string& url, uint32_t crc, const std::string& hash);

    static std::string LoadStreamingTextAsset(const std::string& filePath); // from a file or a URL; blocks the frame

    // Encrypted parameters and results (aes.h).
    static std::string EncodeParams(const Form& _params);
    template <class T> // T() after a transfer error; throws if decryption or parsing fails
    static T DecodeResult(const engine::WebReply& request) {
        return HasFailed(request) ? T() : common::FromJson<T>(DecodeText(request));
    }

    static std::string FormText(const Form& form); // "a=1&b=2&"
    // The reason of a failure, HTTP errors such as 404 included; empty: success.
    static std::string ErrorOf(const engine::WebReply& reply);

  private:
    static bool HasFailed(const engine::WebReply& reply); // logs the error
    static std::string DecodeText(const engine::WebReply& reply);
};

} // namespace client
