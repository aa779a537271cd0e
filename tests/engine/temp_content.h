#pragma once
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "common/content.h"
#include "common/content_overrides.h"
#include "common/errors.h"
#include "engine/scene/layers.h"
#include "engine/scene/template.h"

// A temporary content folder for a test; the previous one is restored afterwards.
class TempContent {
  public:
    TempContent() : m_before(common::ContentFolder()) {
        engine::Layers::Number(""); // data cached for the whole process must come from the previous folder
        try {
            engine::Color::Parse("none");
        } catch (const common::DataError&) {
        }
        static int number = 0;
        m_folder = std::filesystem::temp_directory_path() /
                   ("content-" + std::to_string(getpid()) + "-" + std::to_string(++number));
        Use(Path("content"));
    }
    ~TempContent() {
        common::SetContentOverrides(nullptr);
        Use(m_before);
        std::filesystem::remove_all(m_folder);
    }
    std::string Path(const std::string& name) const { return (m_folder / name).string(); }
    void Write(const std::string& name, const std::string& text) const { // path relative to the content folder
        std::filesystem::path file = Path("content/" + name);
        std::filesystem::create_directories(file.parent_path());
        std::ofstream(file, std::ios::binary) << text;
    }

  private:
    static void Use(const std::string& folder) {
        common::SetContentFolder(folder);
        engine::ClearTemplates();
    }
    std::string m_before;
    std::filesystem::path m_folder;
};
