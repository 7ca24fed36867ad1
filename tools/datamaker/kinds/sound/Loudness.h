#pragma once

// How loud something is to people, in LUFS: the measure of broadcasts (ITU-R BS.1770). Ears hear little of low tones
// and more of high ones, and add up what comes within 0.4 seconds.

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>
#include <vector>

class Loudness {
public:
    // `samples` go from -1 to 1, those of all channels side by side. Behind the end it is silent.
    Loudness(std::span<const float> samples, uint32_t channels, uint32_t rate) {
        const size_t step = rate / 10, frames = samples.size() / channels;
        std::vector<double> steps((frames + step - 1) / step + Window - 1);
        for (uint32_t channel = 0; channel < channels; channel++) {
            Filter head = Head(rate), bass = Bass(rate);
            for (size_t i = 0; i < frames; i++) {
                const double heard = bass.Pass(head.Pass(samples[i * channels + channel]));
                steps[i / step] += heard * heard / static_cast<double>(step * Window);
            }
        }
        for (size_t i = 0; i + Window <= steps.size(); i++)
            powers.push_back(steps[i] + steps[i + 1] + steps[i + 2] + steps[i + 3]);
        whole = std::min(powers.size(), std::max<size_t>(frames / step, Window) - Window + 1);
    }

    // Of the loudest moment.
    float Highest() const { return powers.empty() ? Silence : InUnits(*std::ranges::max_element(powers)); }
    // On the whole. What is far softer than the rest does not count.
    float Whole() const { return InUnits(MeanAbove(MeanAbove(FromUnits(Silence)) / 10)); }

    static constexpr float Silence = -70;

private:
    static constexpr size_t Window = 4;  // steps of a tenth of a second

    struct Filter {
        std::array<double, 3> in;
        std::array<double, 2> out;
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;

        double Pass(double x) {
            const double y = in[0] * x + in[1] * x1 + in[2] * x2 - out[0] * y1 - out[1] * y2;
            x2 = x1;
            x1 = x;
            y2 = y1;
            y1 = y;
            return y;
        }
    };
    // The head lifts what is above some 1500 Hz.
    static Filter Head(uint32_t rate) {
        constexpr double Sharpness = 0.7071752369554196, High = 1.584864701130855, Middle = 1.258720930232562;
        const double k = std::tan(std::numbers::pi * 1681.974450955533 / rate), a = 1 + k / Sharpness + k * k;
        return {{(High + Middle * k / Sharpness + k * k) / a, 2 * (k * k - High) / a,
                 (High - Middle * k / Sharpness + k * k) / a},
                {2 * (k * k - 1) / a, (1 - k / Sharpness + k * k) / a}};
    }
    static Filter Bass(uint32_t rate) {
        constexpr double Sharpness = 0.5003270373238773;
        const double k = std::tan(std::numbers::pi * 38.13547087602444 / rate), a = 1 + k / Sharpness + k * k;
        return {{1, -2, 1}, {2 * (k * k - 1) / a, (1 - k / Sharpness + k * k) / a}};
    }

    static float InUnits(double power) {
        return std::max(static_cast<float>(-0.691 + 10 * std::log10(std::max(power, 1e-12))), Silence);
    }
    static double FromUnits(float units) { return std::pow(10, (units + 0.691) / 10); }
    double MeanAbove(double least) const {
        double sum = 0;
        size_t count = 0;
        for (const double power : std::span(powers).first(whole)) {
            if (power < least) continue;
            sum += power;
            count++;
        }
        return count ? sum / static_cast<double>(count) : 0;
    }

    std::vector<double> powers;  // of each 0.4 seconds
    size_t whole;                // so many of them end before the sound does
};
