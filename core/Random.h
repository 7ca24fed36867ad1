#pragma once

// Chance. The whole client draws from one sequence, which is never seeded: every run of the program draws the same
// numbers. For the main thread alone.

#include <cstdint>

// Two multiplicative generators, whose difference is the output; a table of earlier numbers of the first shuffles them.
class RandomSequence {
public:
    double Next();  // above 0, below 1

private:
    static constexpr int TableSize = 32;

    int64_t first = 1;
    int64_t second = 123456789;
    int64_t shuffled[TableSize] = {};
    int64_t last = 0;
};

double RandomUniform();                          // above 0, below 1
int32_t RandomInt(int32_t a, int32_t b);         // from the smaller to the larger, both included
float RandomFloat(float a, float b);             // between the two
int32_t RandomPercent();                         // 1 to 100
double RandomNormal(double mean, double sigma);  // normally distributed
