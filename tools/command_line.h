#pragma once
#include <charconv>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "common/errors.h"
#include "common/format.h"

// Parses command lines. Each option names the variable for its value:
//     CommandLine line{Help};
//     line.Flag("--json", &json).Number("--players", &players, 2, 22).Text("--map", &map);
//     std::vector<std::string> rest = line.Read(count, texts);
// Throws ArgumentError for unknown options and invalid values. "--help" prints the help text and exits.
namespace tools {

class CommandLine {
  public:
    using Take = std::function<void(const std::string& value)>;

    explicit CommandLine(std::string_view help) : m_help(help) {}

    CommandLine& Flag(std::string name, bool* flag) {
        m_options.push_back({std::move(name), false, [flag](const std::string&) { *flag = true; }});
        return *this;
    }
    CommandLine& Value(std::string name, Take take) {
        m_options.push_back({std::move(name), true, std::move(take)});
        return *this;
    }
    CommandLine& Text(std::string name, std::string* text) {
        return Value(std::move(name), [text](const std::string& value) { *text = value; });
    }
    template <class T>
    CommandLine& Number(const std::string& name, T* number, int low, int high) {
        return Value(name, [=](const std::string& value) { *number = T(ToNumber(name, value, low, high)); });
    }

    std::vector<std::string> Read(int count, char** texts) const { // returns the positional arguments
        std::vector<std::string> words;
        for (int i = 1; i < count; ++i) {
            const std::string name = texts[i];
            if (name == "--help") {
                std::fputs(std::string(m_help).c_str(), stdout);
                std::exit(0);
            }
            const Option* option = nullptr;
            for (const Option& each : m_options)
                if (each.Name == name) option = &each;
            if (!option && name.starts_with("--")) FailUnknown(name);
            if (!option)
                words.push_back(name);
            else if (option->HasValue && ++i >= count)
                throw common::ArgumentError(name + " needs a value");
            else
                option->Set(texts[i]);
        }
        return words;
    }

    static int ToNumber(std::string_view name, std::string_view text, int low, int high) {
        int value = 0;
        auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
        if (error != std::errc() || end != text.data() + text.size() || value < low || value > high)
            throw common::ArgumentError(common::Format("{0} takes a number from {1} to {2}", name, low, high));
        return value;
    }
    [[noreturn]] static void FailUnknown(const std::string& word) {
        throw common::ArgumentError("unknown option " + word + "; see --help");
    }

  private:
    struct Option {
        std::string Name;
        bool HasValue;
        Take Set;
    };
    std::string_view m_help;
    std::vector<Option> m_options;
};

} // namespace tools
