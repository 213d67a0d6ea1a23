#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace Platform {

// Whom a download from there would ask, "example.org" or "example.org:8080". Empty when that is no address on
// the web.
std::wstring webHost(std::wstring_view address);

// Fetches a file from the web while the main loop runs: by http and https alone, also where a server sends it
// on to another address. Main thread only.
//
//     Download download({.response = …, .data = …, .end = …});
//     if (!download.start(address, {})) …
//
// It calls response once, data as often as bytes come, and then end, exactly once. Without a whole file it
// calls only end. After the object has gone it calls nothing.
class Download {
public:
    struct Response {
        std::int64_t length = -1;  // in bytes; -1: the server doesn't say
        std::wstring fileName;     // as the server proposes it, a plain name without folders; it may be empty
    };
    enum class End {
        Finished,
        Cancelled,
        TimedOut,  // the server sent nothing any more
        Failed,
    };
    struct Events {
        std::function<void(const Response&)> response;
        std::function<void(std::string_view bytes)> data;
        std::function<void(End, const std::wstring& reason)> end;  // the reason of a failure, to be read
    };
    struct Options {
        bool reload = false;   // past all that servers on the way may have kept
        double patience = 60;  // seconds without a byte
    };

    explicit Download(Events events);
    ~Download();
    Download(const Download&) = delete;
    Download& operator=(const Download&) = delete;

    // Once. False when that is no address on the web: nothing is called then.
    bool start(std::wstring_view address, const Options& options);
    void cancel();  // calls end at once, if it hasn't been called

private:
    struct Body;
    std::shared_ptr<Body> body;
};

}  // namespace Platform
