#include "engine/render/patterns.h"

#include <cmath>
#include <glm/gtc/matrix_transform.hpp>

namespace engine {
using glm::mat4, glm::vec2, glm::vec3;

mat4 MakeTransform(vec3 at, float yaw, float scale) {
    return glm::scale(glm::rotate(glm::translate(mat4(1), at), yaw, vec3(0, 1, 0)), vec3(scale));
}
float Noise(int x, int y, int seed) {
    uint32_t h = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(seed) * 2246822519u;
    h = (h ^ (h >> 13)) * 1274126177u;
    return float((h ^ (h >> 16)) & 0xffff) / 65535.f;
}

std::vector<uint8_t> DetailTexture(int n) {
    std::vector<uint8_t> out(size_t(n * n) * 4);
    auto smooth = [](float x, float y, int period, int seed) {
        int ix = int(std::floor(x)), iy = int(std::floor(y));
        float fx = x - float(ix), fy = y - float(iy);
        fx = fx * fx * (3 - 2 * fx);
        fy = fy * fy * (3 - 2 * fy);
        auto at = [&](int a, int b) {
            return Noise((a % period + period) % period, (b % period + period) % period, seed);
        };
        return glm::mix(glm::mix(at(ix, iy), at(ix + 1, iy), fx), glm::mix(at(ix, iy + 1), at(ix + 1, iy + 1), fx), fy);
    };
    const int cells = 14;
    for (int y = 0; y < n; ++y)
        for (int x = 0; x < n; ++x) {
            float u = float(x) / float(n), v = float(y) / float(n);
            // Noise: four octaves of value noise.
            float soft = 0, k = .5f;
            for (int o = 0; o < 4; ++o, k *= .5f) soft += k * smooth(u * float(4 << o), v * float(4 << o), 4 << o, o);
            // Cobbles: Worley noise. Gaps are where the two nearest cell centres are equally far away.
            float d1 = 9, d2 = 9, tone = 0;
            float cu = u * cells, cv = v * cells;
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) {
                    int gx = int(cu) + dx, gy = int(cv) + dy, wx = (gx + cells) % cells, wy = (gy + cells) % cells;
                    vec2 p(float(gx) + .5f + (Noise(wx, wy, 7) - .5f) * .6f,
                           float(gy) + .5f + (Noise(wx, wy, 8) - .5f) * .6f);
                    float d = glm::distance(p, vec2(cu, cv));
                    if (d < d1) {
                        d2 = d1;
                        d1 = d;
                        tone = Noise(wx, wy, 9);
                    } else {
                        d2 = std::min(d2, d);
                    }
                }
            // Grass: tufts of three blades at random positions.
            float blade = 0;
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) {
                    int g = 20, gx = int(u * float(g)) + dx, gy = int(v * float(g)) + dy, wx = (gx + g) % g,
                        wy = (gy + g) % g;
                    if (Noise(wx, wy, 3) < .62f) continue;
                    float px = (u * float(g) - float(gx) - .5f),
                          py = (v * float(g) - float(gy) - Noise(wx, wy, 4) * .6f);
                    for (int b = -1; b <= 1; ++b)
                        if (py > 0 && py < .5f && std::abs(px - float(b) * py * .55f) < .06f * (1 - py * 1.6f))
                            blade = 1;
                }
            // Planks: rows with gaps between them, and seams at an offset in each row.
            float plank = v * 16, within = plank - std::floor(plank),
                  seam = std::fmod(u * 2 + .37f * std::floor(plank), 1.f);
            float wood = within < .07f || seam < .008f
                             ? 0
                             : .3f + .7f * Noise(int(plank), int(u * 2 + .37f * std::floor(plank)) % 2, 5);
            uint8_t* o = &out[size_t(y * n + x) * 4];
            o[0] = uint8_t(blade * 255);
            o[1] = uint8_t(d2 - d1 < .09f ? 0 : 40 + 200 * tone);
            o[2] = uint8_t(wood * 255);
            o[3] = uint8_t(glm::clamp((soft - .47f) * 1.7f + .5f, 0.f, 1.f) * 255);
        }
    return out;
}

} // namespace engine
