#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "client/framework/singleton.h"
#include "common/task.h"
#include "engine/net/web.h"

namespace client {

// Calls of the game backend. Each ends in JSON text with Success, Status, Data and Message, whatever went wrong on the
// way; only a query that is no JSON object of plain values makes the task fail.
//     std::string answer = co_await HttpManager::Instance().PostAsyncByTask("account/privacy", body, true);
class HttpManager : public Framework::Singleton<HttpManager> {
  public:
    using Callback = std::function<void(const std::string&)>;

    const std::string& BaseUrl() const { return m_baseUrl; } // "https://host/"; ends in "/"
    void SetBaseUrl(const std::string& url);                 // FormatError: no absolute address
    const std::string& Token() const { return m_token; }     // the player's, for access
    void SetToken(std::string token) { m_token = std::move(token); }
    std::string ApiVersion;
    int32_t Timeout = 20; // s

    // Calls that the player waits for; while there are any, the message layer shows it. Whoever does something else
    // that takes long raises and lowers it, too: never below 0.
    int32_t RequestCount() const { return m_requestCount; }
    void SetRequestCount(int32_t count);
    void AddRequest(int32_t change);

    // A silent one isn't counted.
    common::Task<std::string> GetAsyncByTask(std::string url, std::string queryJson, bool isSilence);
    common::Task<std::string> PostAsyncByTask(std::string url, std::string bodyJson, bool isSilence);
    // Any address; its JSON becomes the Data of the answer. Timeout in s, 0: as usual.
    common::Task<std::string> OtherGetAsyncByTask(std::string url, std::string queryJson, bool isSilence,
                                                  int32_t timeout = 0);
    // With a callback they hold up the caller until the answer is there.
    common::Task<std::string> GetRequest(std::string url, std::string queryJson, bool isSilence, Callback cb = {});
    common::Task<std::string> PostRequest(std::string url, std::string bodyJson, bool isSilence, Callback cb = {});

    static std::string ParseUrlParams(std::string url, std::string_view queryJson);
    static std::string GetTimeoutMessage(std::string_view url, std::string_view error);

  private:
    engine::WebRequest Prepare(const char* method, const std::string& path) const;
    template <class Send>
    common::Task<std::string> Now(bool isSilence, const Callback& cb, Send send);
    engine::WebCall SendGet(const std::string& path, const std::string& queryJson, std::string& url) const;
    engine::WebCall SendPost(const std::string& path, const std::string& bodyJson, std::string& url) const;

    std::string m_baseUrl, m_token;
    std::atomic<int32_t> m_requestCount{0};
};

} // namespace client
