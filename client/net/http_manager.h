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

// Calls the game backend. Each call returns JSON text with Success, Status, Data and Message, even for network errors.
// The task fails only if the query isn't a JSON object of plain values.
//     std::string answer = co_await HttpManager::Instance().PostAsyncByTask("account/privacy", body, true);
class HttpManager : public Framework::Singleton<HttpManager> {
  public:
    using Callback = std::function<void(const std::string&)>;

    const std::string& BaseUrl() const { return m_baseUrl; } // "https://host/"; ends in "/"
    void SetBaseUrl(const std::string& url);                 // throws FormatError unless the URL is absolute
    const std::string& Token() const { return m_token; }     // the player's access token
    void SetToken(std::string token) { m_token = std::move(token); }
    std::string ApiVersion;
    int32_t Timeout = 20; // s

    // Pending calls that the player waits for; above 0 the message layer shows a loading indicator. Other long
    // operations count themselves with AddRequest. Never below 0.
    int32_t RequestCount() const { return m_requestCount; }
    void SetRequestCount(int32_t count);
    void AddRequest(int32_t change);

    // isSilence: the call isn't counted in RequestCount.
    common::Task<std::string> GetAsyncByTask(std::string url, std::string queryJson, bool isSilence);
    common::Task<std::string> PostAsyncByTask(std::string url, std::string bodyJson, bool isSilence);
    // Calls any URL; its JSON becomes the answer's Data. timeout in s; 0: Timeout.
    common::Task<std::string> OtherGetAsyncByTask(std::string url, std::string queryJson, bool isSilence,
                                                  int32_t timeout = 0);
    // With a callback these block until the answer has arrived.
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
