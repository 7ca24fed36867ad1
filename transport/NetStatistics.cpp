/*
 * Feeds each sample into sums over a fixed number of recent samples, from which the ratio and the
 * rate are worked out when asked for.
 */
#include "transport/NetStatistics.h"

namespace transport {

void NetStatistics::Add(const NetStatSample& sample, double now) {
    const bool hasInterval = lastTime != 0 && sample.interval > 0;
    // The first sample has none before it, so it counts as one second.
    intervals.Add(hasInterval ? sample.interval : 1);
    last = sample;
    lastTime = now;
    sent.Add(sample.packetsSent);
    resent.Add(sample.packetsResent);
    received.Add(sample.packetsReceived);
    spare.Add(sample.spare);
    bytesSent.Add(sample.bytesSent);
    bytesReceived.Add(sample.bytesReceived);
}

double NetStatistics::ResendRatio() const {
    const double packets = sent.Sum() + received.Sum();
    // With 60 sent, 40 received, 3 resent and 2 spare: 2 * 5 / 100 = 0.1.
    return packets > 0 ? 2 * (resent.Sum() + spare.Sum()) / packets : 0;
}

double NetStatistics::ReceiveRate() const {
    return intervals.Sum() > 0 ? bytesReceived.Sum() / intervals.Sum() : 0;
}

}  // namespace transport
