/*
 * Carries datagrams between ports that share one SimulatedNet. Send files a datagram under the
 * receiver's address with the time of its arrival, and Receive hands out the earliest one that is
 * due. Time stands still until Pass moves it, and the same seed with the same calls gives the same
 * fates. Ports refer to the network, so it must outlive them.
 */
#pragma once

// A network in memory, in a time that the test turns: it loses, doubles and delays datagrams as a seed decides.

#include <functional>
#include <map>
#include <memory>
#include <random>
#include <vector>

#include "platform/UdpSocket.h"

class SimulatedNet {
public:
    // Shares of a thousand datagrams.
    struct Weather {
        uint32_t lost = 0, doubled = 0, late = 0;
    };

    explicit SimulatedNet(uint32_t seed = 1) : chance(seed) {}

    // The mail belongs to the address and not to the port: what was sent before a port is attached
    // waits for it, and what a port has sent still arrives after it is gone.
    std::unique_ptr<platform::DatagramPort> Attach(const platform::SocketAddress& address) {
        return std::make_unique<Port>(*this, address);
    }
    // Datagrams take 20 milliseconds, and 50 more when they are late.
    void Pass(double seconds) { now += seconds; }

    Weather weather;
    bool isUnreachable = false;  // nothing can be sent at all
    double now = 0;
    // Hears every datagram that is sent.
    std::function<void(const platform::SocketAddress& to, std::span<const uint8_t> bytes)> overhear;

private:
    struct Datagram {
        platform::SocketAddress from;
        std::vector<uint8_t> bytes;
    };
    using Mail = std::multimap<double, Datagram>;

    class Port final : public platform::DatagramPort {
    public:
        Port(SimulatedNet& network, const platform::SocketAddress& where) : net(network), address(where) {}

        bool Send(const platform::SocketAddress& to, std::span<const uint8_t> bytes) override {
            if (net.isUnreachable) return false;
            if (net.overhear) net.overhear(to, bytes);
            // Lost datagrams have been overheard by now and count as sent.
            if (net.Happens(net.weather.lost)) return true;
            // Each copy draws its own delay, so one may arrive after 0.02 and its double after
            // 0.07. Equal arrivals keep the order of sending, as a multimap puts equal keys behind
            // one another.
            for (int copies = 1 + net.Happens(net.weather.doubled); copies > 0; copies--) {
                const double arrival = net.now + 0.02 + (net.Happens(net.weather.late) ? 0.05 : 0);
                net.mail[to].emplace(arrival, Datagram{address, {bytes.begin(), bytes.end()}});
            }
            return true;
        }
        platform::Arrival Receive(std::span<uint8_t> room, size_t& size, platform::SocketAddress& from) override {
            Mail& mail = net.mail[address];
            if (mail.empty() || mail.begin()->first > net.now) return platform::Arrival::Nothing;
            const Datagram& first = mail.begin()->second;
            // What does not fit into the room is cut off and gone with the datagram.
            size = std::min(room.size(), first.bytes.size());
            std::copy_n(first.bytes.begin(), size, room.begin());
            from = first.from;
            mail.erase(mail.begin());
            return platform::Arrival::Datagram;
        }

    private:
        SimulatedNet& net;
        const platform::SocketAddress address;
    };

    // A share of 0 draws no number, and a share of 1000 holds for all.
    bool Happens(uint32_t share) { return share > 0 && chance() % 1000 < share; }

    std::mt19937 chance;
    std::map<platform::SocketAddress, Mail> mail;
};
