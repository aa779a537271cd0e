#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "client/framework/singleton.h"
#include "common/json_record.h"
#include "common/lasting.h"
#include "common/ordered_map.h"
#include "engine/assets/bundle.h"
#include "engine/net/web.h"

// Web requests that report through callbacks: files, forms and bundles. The backend's own calls are made by HttpManager
// (client/net).
//     HTTPManager::Instance().DownloadFile(url, file, [](const WebReply& reply) { ... }, {}, 30);
namespace client {

// Where routines run that outlive every scene: StartRoutine(CoroutineController::Instance(), Check());
class CoroutineController : public UGlobalSingleton<CoroutineController> {};

class HTTPManager : public Singleton<HTTPManager> {
  public:
    using Form = common::OrderedMap<std::string, std::string>;
    using Headers = Form;
    using HTTPResult = std::function<void(const engine::WebReply&)>; // whatever came of it
    using HTTPProgress = std::function<void(float progress, uint64_t compBytes, uint64_t totalBytes)>;
    template <class T>
    using HTTPSucceed = std::function<void(const std::shared_ptr<T>&)>;
    using HTTPFailed = std::function<void(int64_t errCode, const std::string& errMsg)>;

    struct FormSection { // with a file name it is a file
        std::string Name, Data, FileName = {}, ContentType = {};
        RECORD(FormSection, 0, Name, Data, FileName, ContentType)
    };
    struct BundleRequest : engine::WebRequest { // its body is opened as a bundle, and kept if it has a hash
        engine::BundleOptions Bundle;
    };

    static inline auto& HEADERS = common::PerGame<Headers>(); // of every SendHttpRequest

    // They return at once; the callback comes in a later frame. A callback may be none.
    void SendHttpRequest(const std::string& url, const std::string& method, const Form& form, HTTPResult cb);
    void Get(const std::string& url, const Headers& headers, HTTPResult cb);
    void Post(const std::string& url, const Headers& headers, const std::vector<FormSection>& form, HTTPResult cb);
    void TouchFile(const std::string& url, HTTPResult cb); // asks for the headers alone
    // The file stands there only once it is complete. Timeout in seconds, 0: none.
    void DownloadFile(const std::string& url, const std::string& fullName, HTTPResult cb, HTTPProgress progress = {},
                      int32_t timeout = 0);
    // A player's picture, as Base64. FormatError: it isn't.
    void UploadFile(const std::string& url, const std::string& strBuffer, const std::string& name,
                    const std::string& userID, const std::string& server, HTTPResult cb, HTTPProgress progress = {});
    void GetAssetBundle(const std::string& url, HTTPSucceed<engine::AssetBundle> succeed, HTTPFailed failed);
    void GetAssetBundle(BundleRequest request, HTTPSucceed<engine::AssetBundle> succeed, HTTPFailed failed);

    // Requests for SendWeb.
    static engine::WebRequest SendGet(const std::string& url, const Headers& headers, const Form& form);
    static engine::WebRequest SendPost(const std::string& url, const Headers& headers, const Form& form);
    static BundleRequest CreateAssetBundleCache(const std::string& url, uint32_t crc, const std::string& hash);

    static std::string LoadStreamingTextAsset(const std::string& filePath); // a file or an address; holds up the frame

    // Parameters and results that travel encrypted (aes.h).
    static std::string EncodeParams(const Form& _params);
    template <class T> // T() after a transfer error; else the cipher's or the reader's error
    static T DecodeResult(const engine::WebReply& request) {
        return HasFailed(request) ? T() : common::FromJson<T>(DecodeText(request));
    }

    static std::string FormText(const Form& form); // "a=1&b=2&"
    // Why it failed, an answer like 404 included; empty: it hasn't.
    static std::string ErrorOf(const engine::WebReply& reply);

  private:
    static bool HasFailed(const engine::WebReply& reply); // logged
    static std::string DecodeText(const engine::WebReply& reply);
};

} // namespace client
