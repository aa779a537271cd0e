#include "client/framework/downloader.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "client/framework/file_utility.h"
#include "client/framework/game_setting.h"
#include "client/framework/hash_util.h"
#include "client/framework/http_requests.h"
#include "client/framework/serialization.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "common/log.h"

namespace client {
using common::SimLog::Error, common::SimLog::Info;

// --- DownloadItem: names

DownloadItem::DownloadItem(const std::string& url, std::string path, std::string hash, uint32_t crc, uint64_t size) {
    m_Key = GetUrlCachedKey(url);
    UpdateItem(std::move(path), std::move(hash), crc, size);
}

void DownloadItem::UpdateItem(std::string path, std::string hash, uint32_t crc, uint64_t size) {
    m_Path = std::move(path);
    m_Hash = std::move(hash);
    m_Crc = crc;
    m_TotalSize = size;
    m_CurrentSize = 0;
    m_RetryCount = MaxRetryCount;
}

std::string DownloadItem::GetUrlCachedKey(std::string_view url) {
    const std::string base = GameSetting::ASSETS_CDN_URL + "/";
    std::string key(url);
    for (size_t at = 0; (at = key.find(base, at)) != key.npos;) key.erase(at, base.size());
    return key;
}
std::string DownloadItem::GetDownloadUrl(std::string_view key) {
    return GameSetting::ASSETS_CDN_URL + "/" + std::string(key);
}
std::string DownloadItem::GetCachedFolderName() const {
    size_t point = m_Key.rfind('.');
    return point == m_Key.npos ? "" : m_Key.substr(0, point);
}

// Key and hash come from a downloaded catalog, so they are checked for paths that leave the folder.
std::string DownloadItem::GetCachePath(std::string_view hash) const {
    const std::string name = std::string(hash) + ".bundle", place = m_Path + "/" + GetCachedFolderName() + "/" + name;
    if (!FileUtility::StaysInside(place) || hash.find('/') != hash.npos)
        throw common::DataError("A download would leave its folder: " + place);
    return engine::Catalogs::Resolve("{DataFolder}") + "/" + place;
}

// --- DownloadItem: versions

bool DownloadItem::IsVersionCached(std::string_view hash, uint32_t crc) const {
    auto held = std::ranges::find(m_CachedHash, hash);
    if (!m_IsDone || held == m_CachedHash.end()) return false;
    return crc == 0 || m_CachedCrc[size_t(held - m_CachedHash.begin())] == crc;
}

void DownloadItem::UpdateCacedVersion(const std::string& hash, uint32_t crc) {
    auto held = std::ranges::find(m_CachedHash, hash);
    if (held != m_CachedHash.end()) {
        m_CachedCrc[size_t(held - m_CachedHash.begin())] = crc;
        return;
    }
    m_CachedHash.push_back(hash);
    m_CachedCrc.push_back(crc);
}

static bool IsIntact(const std::string& file, uint32_t crc) {
    if (!FileUtility::FileExists(file)) return false;
    return crc == 0 || std::stoul(HashUtil::GetCRC32(file), nullptr, 16) == crc;
}

void DownloadItem::DeleteCached(size_t version) {
    FileUtility::SafeDeleteFile(GetCachePath(m_CachedHash[version]));
    std::erase(m_Checked, m_CachedHash[version]);
    m_CachedHash.erase(m_CachedHash.begin() + ptrdiff_t(version));
    m_CachedCrc.erase(m_CachedCrc.begin() + ptrdiff_t(version));
}

bool DownloadItem::CheckVersion(std::string_view hash, uint32_t crc) {
    if (!IsVersionCached(hash, crc)) return false;
    size_t version = size_t(std::ranges::find(m_CachedHash, hash) - m_CachedHash.begin());
    const std::string file = GetCachePath(hash);
    const bool isChecked = std::ranges::find(m_Checked, hash) != m_Checked.end();
    if (IsIntact(file, isChecked ? 0 : m_CachedCrc[version])) {
        if (!isChecked) m_Checked.emplace_back(hash);
        return true;
    }
    Error("{0} is missing or damaged and will be loaded again", file);
    DeleteCached(version);
    return false;
}

// Bundles in use are unpacked next to their cached versions. Deletes unpacked folders whose version is no longer
// cached.
void DownloadItem::ClearUnpacked() const {
    std::error_code ignored;
    const std::string folder = engine::Catalogs::Resolve("{DataFolder}") + "/" + m_Path + "/" + GetCachedFolderName();
    std::vector<std::string> old;
    for (const auto& entry : std::filesystem::directory_iterator(folder, ignored)) {
        const bool isHeld = std::ranges::find(m_CachedHash, entry.path().filename().string()) != m_CachedHash.end();
        const std::string unpacked = entry.path().string();
        if (!isHeld && FileUtility::DirExists(unpacked + "/files") && !FileUtility::FileExists(unpacked + "/__data"))
            old.push_back(unpacked);
    }
    for (const std::string& unpacked : old) FileUtility::SafeDeleteDir(unpacked);
}

// --- DownloadItem: the download

void DownloadItem::StartDownload(Callback cb) {
    m_Waiting.push_back(std::move(cb));
    if (m_Waiting.size() == 1) Begin(); // else another batch is downloading it already
}

int32_t DownloadItem::Timeout() const {
    return m_TotalSize == 0 ? 0 : int32_t(std::clamp<uint64_t>(m_TotalSize / ExpectedSpeed, 20, 120));
}

void DownloadItem::Begin() {
    std::string target = m_Path;
    try {
        if (!m_Hash.empty()) {
            target = GetCachePath(m_Hash);
            if (CheckVersion(m_Hash, m_Crc)) return Finish();
            while (m_CachedHash.size() >= CacheCount) DeleteCached(0);
        }
    } catch (const common::DataError& error) {
        Error("{0}", error.what());
        m_IsDone = false;
        return Finish();
    }
    Info("DownloadFile Hash->{0} Path->{1}!", m_Hash, m_Path);
    m_IsDone = false;
    Info("DownloadFile {0} -> {1}", GetDownloadUrl(m_Key), target);
    auto self = shared_from_this();
    HTTPManager::Instance().DownloadFile(
        GetDownloadUrl(m_Key), target,
        [self, target](const engine::WebReply& reply) { self->OnDownloaded(reply.IsSuccess(), target); },
        [self](float percent, uint64_t compBytes, uint64_t totalBytes) {
            self->OnDownLooadProgress(percent, compBytes, totalBytes);
        },
        Timeout());
}

void DownloadItem::OnDownLooadProgress(float percent, uint64_t compBytes, uint64_t totalBytes) {
    if (totalBytes != 0 && totalBytes != m_TotalSize)
        Info("Url->{0} init size->{1} real size->{2}", GetDownloadUrl(m_Key), m_TotalSize, totalBytes);
    m_Percent = percent;
    m_CurrentSize = std::max(m_CurrentSize, compBytes);
    if (totalBytes != 0) m_TotalSize = totalBytes;
}

void DownloadItem::OnDownloaded(bool hasCome, const std::string& target) {
    m_IsDone = hasCome && IsIntact(target, m_Crc);
    if (hasCome && !m_IsDone) {
        Error("{0} failed its checksum", GetDownloadUrl(m_Key));
        FileUtility::SafeDeleteFile(target);
    }
    if (!m_IsDone && m_RetryCount > 0) {
        --m_RetryCount;
        return Begin();
    }
    if (m_IsDone && !m_Hash.empty()) {
        UpdateCacedVersion(m_Hash, m_Crc);
        m_Checked.push_back(m_Hash);
    }
    Finish();
}

void DownloadItem::Finish() {
    auto self = shared_from_this();
    for (const Callback& call : std::exchange(m_Waiting, {}))
        if (call) call(self);
}

// --- The cache list

std::string Downloader::CachedFile() { return engine::Catalogs::CacheFolder() + "/CachedFiles.txt"; }

static auto& s_cachedList =
    common::PerGame<std::optional<common::OrderedMap<std::string, std::shared_ptr<DownloadItem>>>>();

common::OrderedMap<std::string, std::shared_ptr<DownloadItem>>& Downloader::CachedList() {
    if (s_cachedList) return *s_cachedList;
    s_cachedList.emplace();
    // Incomplete downloads of an earlier run.
    FileUtility::SafeDeleteFiles(engine::Catalogs::CacheFolder(), "*.bundle.part*");
    std::optional<std::string> text = FileUtility::SafeReadAllText(CachedFile());
    if (!text) return *s_cachedList;
    try {
        auto stored = common::FromJson<Serialization<std::string, CachedVersions>>(std::move(*text));
        for (size_t i = 0; i < std::min(stored.keys.size(), stored.values.size()); ++i) {
            CachedVersions& versions = stored.values[i];
            versions.m_CachedCrc.resize(versions.m_CachedHash.size());
            versions.m_IsDone = true; // false if the program ended during an update, but the cached versions are valid
            auto item = std::make_shared<DownloadItem>(std::move(versions));
            // Throws if a path leaves its folder.
            for (const std::string& hash : item->CachedHash()) item->GetCachePath(hash);
            if (!item->CachedHash().empty()) item->ClearUnpacked(); // no bundle is in use yet
            s_cachedList->Set(stored.keys[i], std::move(item));
        }
    } catch (const common::DataError& error) {
        Error("The list of downloads is damaged; all are loaded again: {0}", error.what());
        s_cachedList->Clear();
    }
    return *s_cachedList;
}

void Downloader::ClearCachedList() { s_cachedList.reset(); }

void Downloader::SerializationCachedFile() {
    Serialization<std::string, CachedVersions> stored;
    for (auto [key, item] : CachedList()) {
        stored.keys.push_back(key);
        stored.values.push_back(item->Stored());
    }
    common::JsonWriter out;
    common::WriteJson(out, stored);
    FileUtility::SafeWriteAllText(CachedFile(), out.Text());
}

bool Downloader::IsUrlCached(std::string_view url, std::string_view hash, uint32_t crc) {
    auto* item = CachedList().TryGet(DownloadItem::GetUrlCachedKey(url));
    return item && (*item)->CheckVersion(hash, crc);
}
std::string Downloader::GetUrlCachedPath(const std::string& url, std::string_view hash) {
    auto* item = CachedList().TryGet(DownloadItem::GetUrlCachedKey(url));
    return item ? (*item)->GetCachePath(hash) : url;
}

// --- Batches

DownloadResult Downloader::CreateDownload(const DownloadItems& downloadItems) {
    auto batch = std::make_shared<Downloader>();
    std::set<std::string> keys;
    for (const auto& item : downloadItems) {
        if (!keys.insert(item->Key()).second) continue; // several assets share a bundle
        if (item->Path().empty()) item->SetPath(std::string(CachedDir));
        batch->m_TotalSize += item->TotalSize();
        std::shared_ptr<DownloadItem>* known = CachedList().TryGet(item->Key());
        if (!known) {
            batch->Waiting.push_back(CachedList().Add(item->Key(), item));
        } else if (!(*known)->CheckVersion(item->Hash(), item->Crc())) {
            (*known)->UpdateItem(item->Path(), item->Hash(), item->Crc(), item->TotalSize());
            batch->Waiting.push_back(*known);
        }
    }
    batch->TotalCount = int(batch->Waiting.size());
    batch->StartItems();
    return DownloadResult(batch);
}

void Downloader::StartItems() {
    if (m_isStarting) return; // called by an item that finished immediately
    m_isStarting = true;
    while (!IsAbort && !Waiting.empty() && Downloading.size() < DownloadCount) {
        std::shared_ptr<DownloadItem> item = Waiting.front();
        Waiting.pop_front();
        Downloading.push_back(item);
        item->StartDownload([self = shared_from_this()](const auto& done) { self->OnItemDone(done); });
    }
    m_isStarting = false;
    if (!IsDone()) return;
    Info("Download Completed!!");
    Info("Download Succees Count->{0}!!", SucceesCount);
    Info("Download Failed Count->{0}!!", FailedCount);
}

void Downloader::OnItemDone(const std::shared_ptr<DownloadItem>& item) {
    std::erase(Downloading, item);
    if (item->IsDone()) {
        ++SucceesCount;
        SerializationCachedFile();
        Info("Download Item Success!!");
    } else {
        IsAbort = true;
        ++FailedCount;
        Info("Download Item Failed!!");
    }
    DoneList.push_back(item);
    if (IsAbort) { // running downloads may finish, no new ones start
        if (!Downloading.empty()) return;
        FailedCount += int(Waiting.size());
        DoneList.insert(DoneList.end(), Waiting.begin(), Waiting.end());
        Waiting.clear();
    }
    StartItems();
}

uint64_t Downloader::CurrentSize() const {
    uint64_t size = 0;
    for (const auto& item : Waiting) size += item->CurrentSize();
    for (const auto& item : Downloading) size += item->CurrentSize();
    for (const auto& item : DoneList) size += item->CurrentSize();
    return size;
}

bool DownloadResult::IsDone() const { return m_Downloader && m_Downloader->IsDone(); }
bool DownloadResult::IsSuccess() const { return IsDone() && m_Downloader->FailedCount < 1; }
uint64_t DownloadResult::TotalSize() const { return m_Downloader ? m_Downloader->TotalSize() : 0; }
uint64_t DownloadResult::CurrentSize() const { return m_Downloader ? m_Downloader->CurrentSize() : 0; }

} // namespace client
