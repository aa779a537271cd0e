#include "engine/render/formula.h"

#include <cctype>

#include "common/errors.h"
#include "common/text.h"

namespace engine {
namespace {

struct FormulaReader {
    std::string_view Text;
    const std::map<std::string, float, std::less<>>& Variables;
    size_t At = 0;

    [[noreturn]] void Fail() const { throw common::FormatError("not a formula: " + std::string(Text)); }
    char Next() {
        while (At < Text.size() && Text[At] == ' ') ++At;
        return At < Text.size() ? Text[At] : 0;
    }
    float Sum() {
        float value = Product();
        while (Next() == '+' || Next() == '-') value += Text[At++] == '+' ? Product() : -Product();
        return value;
    }
    float Product() {
        float value = Atom();
        while (Next() == '*' || Next() == '/') {
            if (Text[At++] == '*')
                value *= Atom();
            else
                value /= Atom();
        }
        return value;
    }
    float Atom() {
        char next = Next();
        if (next == '-') {
            ++At;
            return -Atom();
        }
        if (next == '(') {
            ++At;
            float value = Sum();
            if (Next() != ')') Fail();
            ++At;
            return value;
        }
        return std::isalpha(static_cast<unsigned char>(next)) ? Variable() : Number();
    }
    float Variable() {
        size_t start = At;
        while (At < Text.size() && std::isalpha(static_cast<unsigned char>(Text[At]))) ++At;
        auto found = Variables.find(Text.substr(start, At - start));
        return found == Variables.end() ? 0 : found->second;
    }
    float Number() {
        float value = 0;
        size_t length = common::ReadReal(Text.substr(At), &value);
        if (length == 0) Fail();
        At += length;
        return value;
    }
};

} // namespace

float Calculate(std::string_view formula, const std::map<std::string, float, std::less<>>& variables) {
    FormulaReader reader{formula, variables};
    float value = reader.Sum();
    if (reader.Next()) reader.Fail();
    return value;
}

} // namespace engine
