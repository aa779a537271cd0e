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

// Downloads a batch of files and keeps up to three versions of each on the device. What is here already isn't loaded
// again; what was cut short or damaged is.
//     auto item = std::make_shared<DownloadItem>(url, "", hash, crc, size);
//     DownloadResult result = Downloader::CreateDownload({item});       // then look at it once a frame
namespace client {

struct CachedVersions { // what the cache list tells of one file
    std::string m_Key, m_Path;
    std::vector<std::string> m_CachedHash; // of the versions held, the oldest first
    std::string m_Hash;                    // of the wanted one
    std::vector<uint32_t> m_CachedCrc;
    uint32_t m_Crc = 0;
    bool m_IsDone = false;
    RECORD(CachedVersions, 0, m_Key, m_Path, m_CachedHash, m_Hash, m_CachedCrc, m_Crc, m_IsDone)
};

class DownloadItem : private CachedVersions, public std::enable_shared_from_this<DownloadItem> {
  public:
    static constexpr int CacheCount = 3, MaxRetryCount = 2;
    static constexpr uint64_t ExpectedSpeed = 102400; // bytes a second, for the timeout
    using Callback = std::function<void(const std::shared_ptr<DownloadItem>&)>;

    // With a hash, `path` is the folder (below the program's own) that holds its versions; without, the file itself.
    DownloadItem(const std::string& url, std::string path, std::string hash, uint32_t crc, uint64_t size);
    explicit DownloadItem(CachedVersions stored) : CachedVersions(std::move(stored)) {}
    void UpdateItem(std::string path, std::string hash, uint32_t crc, uint64_t size);

    static std::string GetUrlCachedKey(std::string_view url);
    static std::string GetDownloadUrl(std::string_view key);
    std::string GetCachedFolderName() const;
    std::string GetCachePath(std::string_view hash) const; // DataError: it would lead out of the folder

    bool IsVersionCached(std::string_view hash, uint32_t crc) const; // by the list
    bool CheckVersion(std::string_view hash, uint32_t crc);          // the file is here and whole, too; else forgets it
    void UpdateCacedVersion(const std::string& hash, uint32_t crc);
    void StartDownload(Callback cb); // unless it is here; calls back once
    void ClearUnpacked() const;      // when the program starts

    int RetryCount() const { return m_RetryCount; }
    const std::string& Key() const { return m_Key; }
    const std::string& Path() const { return m_Path; }
    void SetPath(std::string path) { m_Path = std::move(path); }
    const std::vector<std::string>& CachedHash() const { return m_CachedHash; }
    const std::string& Hash() const { return m_Hash; }
    const std::vector<uint32_t>& CachedCrc() const { return m_CachedCrc; }
    uint32_t Crc() const { return m_Crc; }
    bool IsDone() const { return m_IsDone; }
    uint64_t TotalSize() const { return m_TotalSize; } // bytes; the server's figure once it is known
    uint64_t CurrentSize() const { return m_CurrentSize; }
    float Percent() const { return m_Percent; } // 0 to 1
    const CachedVersions& Stored() const { return *this; }
    int32_t Timeout() const; // seconds; 0: none

  private:
    void Begin();
    void OnDownLooadProgress(float percent, uint64_t compBytes, uint64_t totalBytes);
    void OnDownloaded(bool hasCome, const std::string& target);
    void Forget(size_t version); // and its file
    void Finish();

    int m_RetryCount = MaxRetryCount;
    uint64_t m_TotalSize = 0, m_CurrentSize = 0;
    float m_Percent = 0;
    std::vector<Callback> m_Waiting;    // while it is being loaded
    std::vector<std::string> m_Checked; // versions whose files were looked at
};
using DownloadItems = std::vector<std::shared_ptr<DownloadItem>>;

class Downloader;
// What became of a batch so far. A default one has none: neither done nor a success.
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
    static constexpr int DownloadCount = 5; // at once
    static constexpr std::string_view CachedDir = engine::Catalogs::CacheFolderName;
    static std::string CachedFile(); // the cache list

    static DownloadResult CreateDownload(const DownloadItems& downloadItems);
    static bool IsUrlCached(std::string_view url, std::string_view hash, uint32_t crc);
    static std::string GetUrlCachedPath(const std::string& url, std::string_view hash);
    static void SerializationCachedFile();
    static void ForgetCachedList(); // it is read anew: for tests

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
