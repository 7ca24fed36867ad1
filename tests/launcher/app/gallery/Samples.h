#pragma once

// What the gallery shows: a licence, a photograph, and a server with a page of news.

#include <atomic>
#include <string>
#include <thread>

#include "standin/http/HttpServer.h"

std::string SampleLicence(int paragraphs = 8);        // rich text
std::string SamplePhotograph(int width, int height);  // JPEG

class NewsServer {
public:
    NewsServer();
    ~NewsServer();
    std::u16string Url(const std::string& path) const;

private:
    standin::HttpServer server;
    std::atomic<bool> isStopped = false;
    std::thread thread;
};
