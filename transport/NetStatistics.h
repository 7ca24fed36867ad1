#pragma once

// How the connection to the main server fares: a sample every two seconds, and averages over the last of them.

#include <array>
#include <cstddef>
#include <cstdint>

namespace transport {

struct NetStatSample {
    float roundTrip = 0;  // seconds
    uint16_t packetsSent = 0;
    uint16_t packetsResent = 0;
    uint16_t packetsReceived = 0;
    uint16_t spare = 0;
    uint32_t bytesSent = 0;
    uint32_t bytesReceived = 0;
    float sinceReceived = 0;  // seconds since the server's last packet
    float interval = 0;       // and since the sample before
};
static_assert(sizeof(NetStatSample) == 28);

// The sum of the last `Size` values.
template <size_t Size>
class RunningSum {
public:
    void Add(double value) {
        sum += value - values[next];
        values[next] = value;
        next = (next + 1) % Size;
        if (count < Size) count++;
    }
    double Sum() const { return sum; }
    size_t Count() const { return count; }

private:
    std::array<double, Size> values{};
    size_t next = 0;
    size_t count = 0;
    double sum = 0;
};

class NetStatistics {
public:
    void Add(const NetStatSample& sample, double now);
    void AddRoundTrip(float seconds) { roundTrips.Add(seconds); }

    const NetStatSample& Last() const { return last; }
    double Latency() const {
        return roundTrips.Count() ? roundTrips.Sum() / static_cast<double>(roundTrips.Count()) : 0;
    }
    double ResendRatio() const;
    double ReceiveRate() const;  // bytes a second

private:
    NetStatSample last;
    double lastTime = 0;  // 0 before the first sample
    RunningSum<4> roundTrips;
    RunningSum<40> sent, resent, received, spare;
    RunningSum<2> bytesSent, bytesReceived, intervals;
};

}  // namespace transport
