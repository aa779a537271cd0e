#include "engine/ui/shape.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <string>

#include "common/errors.h"
#include "common/text.h"

namespace engine {

void Outline::Begin(vec2 at) {
    Lines.push_back({at});
    Closed.push_back(false);
}
void Outline::Curve(vec2 b, vec2 c, int steps) {
    vec2 a = Lines.back().back();
    for (int i = 1; i <= steps; ++i) {
        float t = float(i) / float(steps), s = 1 - t;
        LineTo(a * s * s + b * (2 * s * t) + c * t * t);
    }
}
void Outline::Curve(vec2 b, vec2 c, vec2 d, int steps) {
    vec2 a = Lines.back().back();
    for (int i = 1; i <= steps; ++i) {
        float t = float(i) / float(steps), s = 1 - t;
        LineTo(a * s * s * s + b * (3 * s * s * t) + c * (3 * s * t * t) + d * t * t * t);
    }
}

namespace {

constexpr float Turn = 6.2831853f;

struct PathReader {
    explicit PathReader(std::string_view text) : Text(text) {}
    std::string_view Text;
    size_t At = 0;
    Outline Out;
    vec2 Pen{0}, Start{0};
    char Letter = 0;

    bool More() {
        while (At < Text.size() && (Text[At] == ' ' || Text[At] == ',')) ++At;
        return At < Text.size();
    }
    float Number() {
        if (!More()) Fail("a number is missing");
        float value = 0;
        size_t length = common::ReadReal(Text.substr(At), &value);
        if (length == 0) Fail("a number is missing");
        At += length;
        return value;
    }
    vec2 Point() { // lowercase commands are relative to the pen
        float x = Number(), y = Number();
        return vec2(x, y) + (std::islower(Letter) ? Pen : vec2(0));
    }
    [[noreturn]] void Fail(const char* what) const {
        throw common::DataError("path: " + std::string(what) + " in \"" + std::string(Text) + '"');
    }

    void Begin(vec2 at) {
        Out.Begin(at);
        Pen = Start = at;
    }
    void Continue() { // after a closed line, the next one starts at its first point
        if (Out.Lines.empty() || Out.Closed.back()) Begin(Pen);
    }
    void LineTo(vec2 to) {
        Continue();
        Out.LineTo(to);
        Pen = to;
    }
    void Ring(vec2 middle, float radius) {
        Begin(middle + vec2(radius, 0));
        for (int i = 1; i < 40; ++i) {
            float angle = float(i) / 40 * Turn;
            Out.LineTo(middle + radius * vec2(std::cos(angle), std::sin(angle)));
        }
        Out.Closed.back() = true;
    }
    void RoundBox(vec2 corner, vec2 size, float radius) {
        const vec2 middles[] = {
            {size.x - radius, size.y - radius}, {radius, size.y - radius}, {radius, radius}, {size.x - radius, radius}};
        for (int k = 0; k < 4; ++k)
            for (int i = 0; i <= 6; ++i) {
                float angle = (float(k) + float(i) / 6) / 4 * Turn;
                vec2 to = corner + middles[k] + radius * vec2(std::cos(angle), std::sin(angle));
                if (k + i == 0)
                    Begin(to);
                else
                    Out.LineTo(to);
            }
        Out.Closed.back() = true;
    }
    void Step() {
        switch (std::toupper(Letter)) {
        case 'M':
            Begin(Point());
            Letter = std::islower(Letter) ? 'l' : 'L';
            return;
        case 'L':
            return LineTo(Point());
        case 'H':
            return LineTo({Number() + (Letter == 'h' ? Pen.x : 0), Pen.y});
        case 'V':
            return LineTo({Pen.x, Number() + (Letter == 'v' ? Pen.y : 0)});
        case 'Q': {
            vec2 b = Point(), c = Point();
            Continue();
            Out.Curve(b, c, 8);
            Pen = c;
            return;
        }
        case 'C': {
            vec2 b = Point(), c = Point(), d = Point();
            Continue();
            Out.Curve(b, c, d, 10);
            Pen = d;
            return;
        }
        case 'Z':
            if (Out.Closed.empty()) Fail("nothing to close");
            Out.Closed.back() = true;
            Pen = Start;
            Letter = 0;
            return;
        case 'O': {
            vec2 middle = Point();
            return Ring(middle, Number());
        }
        case 'R': {
            vec2 corner = Point();
            float width = Number(), height = Number();
            return RoundBox(corner, {width, height}, Number());
        }
        default:
            Fail("unknown letter");
        }
    }
};

// All line segments as a structure of arrays, so that the compiler can vectorize the distance computation.
struct Pieces {
    std::vector<float> X, Y, DeltaX, DeltaY, OverSquare;
    void Add(vec2 from, vec2 delta) {
        if (delta.x == 0 && delta.y == 0) return;
        X.push_back(from.x);
        Y.push_back(from.y);
        DeltaX.push_back(delta.x);
        DeltaY.push_back(delta.y);
        OverSquare.push_back(1 / glm::dot(delta, delta));
    }
    // Selects the segments near this height: only these matter for a row of texels.
    void Take(const Pieces& all, float y, float reach) {
        for (auto* each : {&X, &Y, &DeltaX, &DeltaY, &OverSquare}) each->clear();
        for (size_t i = 0; i < all.X.size(); ++i) {
            const float end = all.Y[i] + all.DeltaY[i];
            if (std::min(all.Y[i], end) <= y + reach && std::max(all.Y[i], end) >= y - reach)
                Add({all.X[i], all.Y[i]}, {all.DeltaX[i], all.DeltaY[i]});
        }
    }
    // Distance to the nearest segment, and the winding number of the point.
    float Distance(float x, float y, int* winding) const {
        float best = 1e9f;
        int turns = 0;
        for (size_t i = 0; i < X.size(); ++i) {
            float toX = x - X[i], toY = y - Y[i];
            float share = (toX * DeltaX[i] + toY * DeltaY[i]) * OverSquare[i];
            share = share < 0 ? 0 : share > 1 ? 1 : share;
            float offX = toX - DeltaX[i] * share, offY = toY - DeltaY[i] * share;
            float square = offX * offX + offY * offY;
            best = square < best ? square : best;
            float side = DeltaX[i] * toY - DeltaY[i] * toX, end = toY - DeltaY[i];
            turns += int(toY >= 0) & int(end < 0) & int(side > 0);
            turns -= int(toY < 0) & int(end >= 0) & int(side < 0);
        }
        *winding = turns;
        return std::sqrt(best);
    }
};

} // namespace

Outline Outline::FromPath(std::string_view text) {
    PathReader reader(text);
    while (reader.More()) {
        if (std::isalpha(uint8_t(text[reader.At]))) reader.Letter = text[reader.At++];
        reader.Step();
    }
    return std::move(reader.Out);
}

DistanceField DistancesTo(const Outline& outline, float range, float stroke, Inside inside) {
    DistanceField picture;
    Pieces pieces;
    vec2 low{1e9f}, high{-1e9f};
    for (size_t k = 0; k < outline.Lines.size(); ++k) {
        auto& line = outline.Lines[k];
        for (vec2 point : line) {
            low = glm::min(low, point);
            high = glm::max(high, point);
        }
        bool isOpen = stroke > 0 && !outline.Closed[k];
        for (size_t i = 0; i + isOpen < line.size(); ++i) pieces.Add(line[i], line[(i + 1) % line.size()] - line[i]);
    }
    if (pieces.X.empty()) return picture;
    picture.Low = low = glm::floor(low - stroke / 2 - range);
    high = glm::ceil(high + stroke / 2 + range);
    picture.Width = int(high.x - low.x);
    picture.Height = int(high.y - low.y);
    picture.Texels.resize(size_t(picture.Width) * size_t(picture.Height));
    uint8_t* texel = picture.Texels.data();
    Pieces near;
    for (int y = 0; y < picture.Height; ++y) {
        const float height = low.y + float(y) + 0.5f;
        near.Take(pieces, height, stroke / 2 + range);
        for (int x = 0; x < picture.Width; ++x) {
            int winding;
            float distance = near.Distance(low.x + float(x) + 0.5f, height, &winding);
            if (stroke > 0)
                distance -= stroke / 2;
            else if (inside == Inside::Winding ? winding != 0 : winding & 1)
                distance = -distance;
            *texel++ = uint8_t(std::clamp(0.5f - distance / (2 * range), 0.f, 1.f) * 255 + 0.5f);
        }
    }
    return picture;
}

} // namespace engine
