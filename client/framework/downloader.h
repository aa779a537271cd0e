#pragma once
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/ordered_map.h"
#include "common/record.h"
#include "engine/assets/catalogs.h"

// Downloads a batch of files and caches up to three versions of each on the device. Complete files aren't downloaded
// again; truncated or damaged ones are.
//     auto item = std::make_shared<DownloadItem>(url, "", hash, crc, size);
//     DownloadResult result = Downloader::CreateDownload({item});       // then poll it each frame
namespace client {

struct CachedVersions { // an entry of the cache list, one per file
    std::string m_Key, m_Path;
    std::vector<std::string> m_CachedHash; // of the cached versions, oldest first
    std::string m_Hash;                    // of the requested version
    std::vector<uint32_t> m_CachedCrc;
    uint32_t m_Crc = 0;
    bool m_IsDone = false;
    RECORD(CachedVersions, 0, m_Key, m_Path, m_CachedHash, m_Hash, m_CachedCrc, m_Crc, m_IsDone)
};

class DownloadItem : private CachedVersions, public std::enable_shared_from_this<DownloadItem> {
  public:
    static constexpr int CacheCount = 3, MaxRetryCount = 2;
    static constexpr uint64_t ExpectedSpeed = 102400; // bytes per second, sets the timeout
    using Callback = std::function<void(const std::shared_ptr<DownloadItem>&)>;

    // With a hash, `path` is the folder of the file's cached versions, relative to the data folder; without one, the
    // file itself.
    DownloadItem(const std::string& url, std::string path, std::string hash, uint32_t crc, uint64_t size);
    explicit DownloadItem(CachedVersions stored) : CachedVersions(std::move(stored)) {}
    void UpdateItem(std::string path, std::string hash, uint32_t crc, uint64_t size);

    static std::string GetUrlCachedKey(std::string_view url);
    static std::string GetDownloadUrl(std::string_view key);
    std::string GetCachedFolderName() const;
    std::string GetCachePath(std::string_view hash) const; // DataError: the path would leave the data folder

    bool IsVersionCached(std::string_view hash, uint32_t crc) const; // only looks at the cache list
    // Whether the version is cached and its file complete. Removes a missing or damaged one from the cache list.
    bool CheckVersion(std::string_view hash, uint32_t crc);
    void UpdateCacedVersion(const std::string& hash, uint32_t crc);
    void StartDownload(Callback cb); // unless it is cached; calls back once, on failure too
    void ClearUnpacked() const;      // only at start-up, before any bundle is in use

    int RetryCount() const { return m_RetryCount; }
    const std::string& Key() const { return m_Key; }
    const std::string& Path() const { return m_Path; }
    void SetPath(std::string path) { m_Path = std::move(path); }
    const std::vector<std::string>& CachedHash() const { return m_CachedHash; }
    const std::string& Hash() const { return m_Hash; }
    const std::vector<uint32_t>& CachedCrc() const { return m_CachedCrc; }
    uint32_t Crc() const { return m_Crc; }
    bool IsDone() const { return m_IsDone; }
    uint64_t TotalSize() const { return m_TotalSize; } // bytes; from the server's response once known
    uint64_t CurrentSize() const { return m_CurrentSize; }
    float Percent() const { return m_Percent; } // 0 to 1
    const CachedVersions& Stored() const { return *this; }
    int32_t Timeout() const; // seconds; 0: none

  private:
    void Begin();
    void OnDownLooadProgress(float percent, uint64_t compBytes, uint64_t totalBytes);
    void OnDownloaded(bool hasCome, const std::string& target);
    void DeleteCached(size_t version); // removes the version and its file
    void Finish();

    int m_RetryCount = MaxRetryCount;
    uint64_t m_TotalSize = 0, m_CurrentSize = 0;
    float m_Percent = 0;
    std::vector<Callback> m_Waiting;    // one for each batch that waits for this download
    std::vector<std::string> m_Checked; // hashes of versions whose file was verified
};
using DownloadItems = std::vector<std::shared_ptr<DownloadItem>>;

class Downloader;
// Progress and result of a batch. Default-constructed: no batch, neither done nor successful.
class DownloadResult {
  public:
    DownloadResult() = default;
    explicit DownloadResult(std::shared_ptr<Downloader> downloader) : m_Downloader(std::move(downloader)) {}
    bool IsDone() const;
    bool IsSuccess() const;
    uint64_t TotalSize() const;
    uint64_t CurrentSize() const;
    float Percent() const { return float(double(CurrentSize()) / double(TotalSize())); }

  private:
    std::shared_ptr<Downloader> m_Downloader;
};

class Downloader : public std::enable_shared_from_this<Downloader> {
  public:
    static constexpr int DownloadCount = 5; // parallel downloads
    static constexpr std::string_view CachedDir = engine::Catalogs::CacheFolderName;
    static std::string CachedFile(); // the cache list

    static DownloadResult CreateDownload(const DownloadItems& downloadItems);
    static bool IsUrlCached(std::string_view url, std::string_view hash, uint32_t crc);
    static std::string GetUrlCachedPath(const std::string& url, std::string_view hash);
    static void SerializationCachedFile();
    static void ClearCachedList(); // it is read again on the next use: for tests

    bool IsDone() const { return int(DoneList.size()) >= TotalCount; }
    uint64_t TotalSize() const { return m_TotalSize; }
    uint64_t CurrentSize() const;
    int TotalCount = 0, SucceesCount = 0, FailedCount = 0;

  private:
    static common::OrderedMap<std::string, std::shared_ptr<DownloadItem>>& CachedList();
    void StartItems();
    void OnItemDone(const std::shared_ptr<DownloadItem>& item);

    bool IsAbort = false, m_isStarting = false;
    std::deque<std::shared_ptr<DownloadItem>> Waiting;
    DownloadItems Downloading, DoneList;
    uint64_t m_TotalSize = 0;
};

} // namespace client
