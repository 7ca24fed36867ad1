/*
 * Runs a standin::HttpServer in a loop of Wait and Turn on one thread until Stop sets isStopped.
 * Handlers are called on that thread, so what they share with the test needs a lock or atomics.
 */
#pragma once

// An HTTP server of the test's own, on a thread that ends with it.

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

#include "platform/Format.h"
#include "standin/http/HttpServer.h"

class HttpThread {
public:
    ~HttpThread() { Stop(); }

    // Before Start.
    void Serve(const std::string& path, standin::HttpServer::Handler handler) {
        server.Serve(path, std::move(handler));
    }
    void Start() {
        // On failure this returns from Start, and no thread is made.
        ASSERT_TRUE(server.Open(0, true));
        port = server.Port();
        thread = std::thread([this] {
            while (!isStopped) {
                server.Wait(5);
                server.Turn();
            }
        });
    }
    void Stop() {
        isStopped = true;
        // A second Stop, such as the destructor's, finds nothing to join.
        if (thread.joinable()) thread.join();
        server.Close();
    }
    uint16_t Port() const { return port; }
    std::string Url(const std::string& path) const { return platform::Format("http://127.0.0.1:%d%s", port, path); }
    uint32_t Connections() { return server.connections; }  // after Stop

private:
    standin::HttpServer server;
    uint16_t port = 0;
    std::thread thread;
    std::atomic<bool> isStopped = false;
};
