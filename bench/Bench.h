#pragma once

// Measures two pieces of code that do the same job, ours and a peer's, turn about in one run, so that whatever else the
// machine does meets both. A case prints one line: name, ours, peer, ratio of ours to the peer's (below 1 is better).

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

namespace bench {

// Keeps the compiler from dropping a result that nobody reads.
template <class T>
inline void Keep(const T& value) {
    asm volatile("" : : "r,m"(value) : "memory");
}

template <class Work>
double Seconds(Work&& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

inline double Median(std::vector<double> values) {
    std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
    return values[values.size() / 2];
}

inline void Print(const char* name, double ours, double peer) {
    std::printf("%-44s %12.2f ms %12.2f ms %8.2f\n", name, ours * 1e3, peer * 1e3, ours / peer);
    std::fflush(stdout);
}

// Runs both `rounds` times after a first, unmeasured time, and compares the medians.
template <class Ours, class Peer>
void Compare(const char* name, Ours&& ours, Peer&& peer, int rounds = 7) {
    ours();
    peer();
    std::vector<double> ourTimes, peerTimes;
    for (int round = 0; round < rounds; round++) {
        ourTimes.push_back(Seconds(ours));
        peerTimes.push_back(Seconds(peer));
    }
    Print(name, Median(ourTimes), Median(peerTimes));
}

}  // namespace bench
