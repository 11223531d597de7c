/*
 * Carries out one request with WinHTTP's asynchronous mode, while the calling thread waits in
 * short steps and can give up in between. transfer runs open, ask and read of one Exchange, in
 * this order. A step that was begun ends in told, which notes the result in Progress and wakes
 * finish. Failures are thrown as the system's error number and become the answer's trouble in
 * transfer. Both sides hold a share of Progress, because WinHTTP may still use it when the
 * Exchange is gone.
 */
#include <windows.h>

#include <wincrypt.h>
#include <winhttp.h>

#include <chrono>
#include <condition_variable>
#include <filesystem>
#include <memory>
#include <mutex>
#include <sstream>

#include "runtime/http/transfer.h"

namespace http {
namespace {

using Clock = std::chrono::steady_clock;
using Handle = std::unique_ptr<void, decltype(&WinHttpCloseHandle)>;

// A path made from char8_t text turns UTF-8 into UTF-16 on Windows; no file is meant.
std::wstring wide(const std::string& utf8) { return std::filesystem::path(std::u8string(utf8.begin(), utf8.end())); }

std::string base64(const std::string& bytes) {
    // Base64 makes four signs of three bytes, so this leaves room for the closing zero too: 12
    // bytes need 16 signs and get 32.
    std::string text(bytes.size() * 2 + 8, '\0');
    DWORD length = DWORD(text.size());
    CryptBinaryToStringA(reinterpret_cast<const BYTE*>(bytes.data()), DWORD(bytes.size()),
                         CRYPT_STRING_BASE64 | CRYPT_STRING_NOCRLF, text.data(), &length);
    // After the call, length counts the signs without the closing zero.
    return text.substr(0, length);
}

Trouble troubleOf(DWORD error) {
    switch (error) {
        case ERROR_WINHTTP_INVALID_URL:
        case ERROR_WINHTTP_UNRECOGNIZED_SCHEME:
            return Trouble::badRequest;
        case ERROR_WINHTTP_NAME_NOT_RESOLVED:
        case ERROR_WINHTTP_CANNOT_CONNECT:
            return Trouble::noConnection;
        case ERROR_WINHTTP_SECURE_FAILURE:
        case ERROR_WINHTTP_SECURE_CHANNEL_ERROR:
        case ERROR_WINHTTP_SECURE_INVALID_CA:
        case ERROR_WINHTTP_SECURE_INVALID_CERT:
        case ERROR_WINHTTP_SECURE_CERT_CN_INVALID:
        case ERROR_WINHTTP_SECURE_CERT_DATE_INVALID:
        case ERROR_WINHTTP_SECURE_CERT_REVOKED:
        case ERROR_WINHTTP_SECURE_CERT_WRONG_USAGE:
            return Trouble::notTrusted;
        case ERROR_WINHTTP_TIMEOUT:
            return Trouble::tooLate;
        // A stop, an answer that is too long and a connection that breaks off come here too.
        default:
            return Trouble::broken;
    }
}

struct Failure {
    DWORD error;
};

template <class Result>
Result sure(Result result) {
    // The error has to be fetched at once, before another system call replaces it.
    if (!result) throw Failure{GetLastError()};
    return result;
}

/** The state that Windows uses until it reports the request closed, which can be after we have gone on. */
struct Progress {
    std::mutex lock;
    std::condition_variable changed;
    // Set by told and cleared by finish; only one step may be under way at a time.
    bool done = false;
    DWORD error = 0, size = 0;
    // What is being sent. WinHTTP reads it after the call has returned, so it is a copy that lives
    // as long as the handle and not the caller's text.
    std::string body;
    // Filled by WinHTTP after WinHttpReadData has returned; on the stack of read it could be gone
    // by then.
    char buffer[16384];
};

void CALLBACK told(HINTERNET, DWORD_PTR context, DWORD what, void* about, DWORD size) {
    auto* const kept = reinterpret_cast<std::shared_ptr<Progress>*>(context);
    // The last call for a handle, so the share that open made is freed here. Closing is no
    // completion, so the next line returns before kept is used again. A handle closed before it
    // had a context brings null, which delete ignores.
    if (what == WINHTTP_CALLBACK_STATUS_HANDLE_CLOSING) delete kept;
    if (!(what & WINHTTP_CALLBACK_FLAG_ALL_COMPLETIONS)) return;
    // A share of its own, declared before guard: Progress outlives the unlocking.
    const std::shared_ptr<Progress> progress = *kept;
    const std::lock_guard guard(progress->lock);
    if (what == WINHTTP_CALLBACK_STATUS_REQUEST_ERROR)
        progress->error = static_cast<WINHTTP_ASYNC_RESULT*>(about)->dwError;
    // After a read, size is the number of bytes that came; 0 is the end of the answer.
    progress->done = true, progress->size = size;
    progress->changed.notify_all();
}

/** Windows works on a request by itself and tells each step's end; so the wait for it can be given up at any time. */
class Exchange {
  public:
    // The time runs from here, so it covers everything from connecting to the last byte.
    explicit Exchange(const Request& request)
        : request_(request), until_(Clock::now() + std::chrono::seconds(request.seconds)) {}

    void open() {
        const std::wstring url =
            wide(request_.url.find("://") == std::string::npos ? "http://" + request_.url : request_.url);
        URL_COMPONENTS parts{};
        parts.dwStructSize = sizeof parts;
        // A length of -1 asks for pointers into url instead of copies. They have no closing zero,
        // so host and path are cut out by length, while url still lives.
        parts.dwHostNameLength = parts.dwUrlPathLength = DWORD(-1);  // the path with what follows it
        sure(WinHttpCrackUrl(url.c_str(), 0, 0, &parts));
        session_.reset(
            sure(WinHttpOpen(L"Quorvis", WINHTTP_ACCESS_TYPE_AUTOMATIC_PROXY, nullptr, nullptr, WINHTTP_FLAG_ASYNC)));
        const int connecting = request_.connectSeconds * 1000, waiting = 0;  // without end: the watch is ours
        sure(WinHttpSetTimeouts(session_.get(), connecting, connecting, waiting, waiting));
        const std::wstring host(parts.lpszHostName, parts.dwHostNameLength),
            path(parts.lpszUrlPath, parts.dwUrlPathLength);
        connection_.reset(sure(WinHttpConnect(session_.get(), host.c_str(), parts.nPort, 0)));
        const DWORD secure = parts.nScheme == INTERNET_SCHEME_HTTPS ? WINHTTP_FLAG_SECURE : 0;
        handle_.reset(sure(WinHttpOpenRequest(connection_.get(), wide(request_.method).c_str(), path.c_str(), nullptr,
                                              nullptr, nullptr, secure)));
        // A 302 has to come back as it is, and ask writes the user's header itself, so WinHTTP
        // must do neither.
        DWORD without = WINHTTP_DISABLE_REDIRECTS | WINHTTP_DISABLE_COOKIES | WINHTTP_DISABLE_AUTHENTICATION;
        sure(WinHttpSetOption(handle_.get(), WINHTTP_OPTION_DISABLE_FEATURE, &without, sizeof without));
        // The handle events are needed for the closing, on which told frees its share.
        constexpr DWORD events = WINHTTP_CALLBACK_FLAG_ALL_COMPLETIONS | WINHTTP_CALLBACK_FLAG_HANDLES;
        sure(WinHttpSetStatusCallback(handle_.get(), told, events, 0) != WINHTTP_INVALID_STATUS_CALLBACK);
        // Made only once the callback stands, since nothing else would delete it. From the next
        // call on it belongs to the handle.
        context_ = reinterpret_cast<DWORD_PTR>(new std::shared_ptr(progress_));
        sure(WinHttpSetOption(handle_.get(), WINHTTP_OPTION_CONTEXT_VALUE, &context_, sizeof context_));
    }

    void ask() {
        std::string lines;
        for (const std::string& header : request_.headers) lines += header + "\r\n";
        if (!request_.user.empty())
            lines += "Authorization: Basic " + base64(request_.user + ":" + request_.password) + "\r\n";
        if (!lines.empty())
            sure(WinHttpAddRequestHeaders(handle_.get(), wide(lines).c_str(), DWORD(-1), WINHTTP_ADDREQ_FLAG_ADD));
        std::string& body = progress_->body = request_.body;
        const DWORD size = DWORD(body.size());
        // Each step must have ended before the next is begun, as both report through the same
        // Progress.
        finish(WinHttpSendRequest(handle_.get(), nullptr, 0, size ? body.data() : nullptr, size, size, context_));
        finish(WinHttpReceiveResponse(handle_.get(), nullptr));
    }

    void read(Answer& answer) {
        answer.status = std::atoi(header(WINHTTP_QUERY_STATUS_CODE).c_str());
        std::istringstream lines(header(WINHTTP_QUERY_RAW_HEADERS_CRLF));
        // getline stops at \r and ignore swallows the \n; the empty line after the headers ends
        // the loop. The status line comes first and is kept, so it counts toward mostHeaders.
        for (std::string line; std::getline(lines, line, '\r') && lines.ignore() && !line.empty();)
            answer.headers.push_back(line);
        if (answer.headers.size() > mostHeaders) throw Failure{ERROR_WINHTTP_RESPONSE_DRAIN_OVERFLOW};
        auto& buffer = progress_->buffer;
        // The limit is checked before appending, so the body stays within longestAnswer.
        while (const DWORD got = finish(WinHttpReadData(handle_.get(), buffer, sizeof buffer, nullptr))) {
            if (answer.body.size() + got > longestAnswer) throw Failure{ERROR_WINHTTP_RESPONSE_DRAIN_OVERFLOW};
            answer.body.append(buffer, got);
        }
        // Windows takes a connection that breaks for the end of the answer
        const bool bodiless = request_.method == "HEAD" || answer.status == 204 || answer.status == 304;
        // With 50 bytes announced and 4 received the answer is broken. Without a Content-Length
        // the header is empty and counts as 0, so any length passes. A HEAD, 204 or 304 may
        // announce a length and send no body.
        if (!bodiless && answer.body.size() < std::strtoull(header(WINHTTP_QUERY_CONTENT_LENGTH).c_str(), nullptr, 10))
            throw Failure{ERROR_WINHTTP_CONNECTION_ERROR};
    }

  private:
    /** Waits for the step that was begun; answers how many bytes it read. */
    DWORD finish(BOOL begun) {
        // When a step could not even begin, no completion is to be waited for.
        sure(begun);
        Progress& step = *progress_;
        std::unique_lock guard(step.lock);
        do {
            // Looked at before the first wait and then about every 50 milliseconds. The wait gives
            // the lock free, so told can get in. With 0 seconds there is no limit.
            if (request_.stop && *request_.stop) throw Failure{ERROR_WINHTTP_OPERATION_CANCELLED};
            if (request_.seconds && Clock::now() > until_) throw Failure{ERROR_WINHTTP_TIMEOUT};
        } while (!step.changed.wait_for(guard, std::chrono::milliseconds(50), [&] { return step.done; }));
        // Must be cleared before the next step begins, or this end would be taken for that one's.
        step.done = false;
        if (step.error) throw Failure{step.error};
        return step.size;
    }

    /** Reads a header of the answer. Each of its wide characters is one byte. */
    std::string header(DWORD which) const {
        DWORD bytes = 0;
        // Without a buffer the call fails but tells the bytes needed; they stay 0 when there is no
        // such header. The second call sets them to the length without the closing zero.
        WinHttpQueryHeaders(handle_.get(), which, nullptr, nullptr, &bytes, nullptr);
        std::wstring text(bytes / sizeof(wchar_t), L'\0');
        if (!bytes || !WinHttpQueryHeaders(handle_.get(), which, nullptr, text.data(), &bytes, nullptr)) return {};
        return {text.begin(), text.begin() + bytes / sizeof(wchar_t)};
    }

    // Only a reference: the request must outlive the Exchange, as it does in transfer.
    const Request& request_;
    const Clock::time_point until_;
    // Members go in reverse order, so the request is closed before its connection and that before
    // the session. progress_ is let go even earlier, which is why told needs a share of its own.
    Handle session_{nullptr, WinHttpCloseHandle}, connection_{nullptr, WinHttpCloseHandle};
    Handle handle_{nullptr, WinHttpCloseHandle};
    const std::shared_ptr<Progress> progress_ = std::make_shared<Progress>();
    DWORD_PTR context_ = 0;
};

}  // namespace

Answer transfer(const Request& request) {
    Answer answer;
    try {
        Exchange exchange(request);
        exchange.open();
        exchange.ask();
        exchange.read(answer);
    } catch (const Failure& failure) {
        // Status, headers and the part of the body read before the failure stay in the answer.
        answer.trouble = troubleOf(failure.error);
        answer.detail = "WinHTTP error " + std::to_string(failure.error);
    }
    return answer;
}

}  // namespace http
