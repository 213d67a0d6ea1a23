#pragma once

#include <map>
#include <memory>
#include <string>

namespace Platform::Testing {

// A web server on this computer, for tests of what the programs fetch. It answers while the main loop runs.
//
//     WebServer server;
//     server.answers["/wood.png"] = {.body = contents};
//     fetch(server.address("/wood.png"));
class WebServer {
public:
    struct Answer {
        std::string status = "200 OK";
        std::string headers = {};  // each line with its "\r\n"
        std::string body = {};
        bool tellsLength = true;
        std::size_t breaksOffAfter = std::string::npos;  // bytes of the body
        double pause = 0;                                // seconds, in the middle of the body
        bool isSilent = false;                           // takes the request and never answers
    };

    WebServer();
    ~WebServer();
    WebServer(const WebServer&) = delete;
    WebServer& operator=(const WebServer&) = delete;

    std::wstring address(const std::string& path) const;

    std::map<std::string, Answer> answers;  // by path; others are not found
    int requests = 0;

private:
    struct Body;
    std::unique_ptr<Body> body;
};

}  // namespace Platform::Testing
