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

std::wstring wide(const std::string& utf8) { return std::filesystem::path(std::u8string(utf8.begin(), utf8.end())); }

std::string base64(const std::string& bytes) {
    std::string text(bytes.size() * 2 + 8, '\0');
    DWORD length = DWORD(text.size());
    CryptBinaryToStringA(reinterpret_cast<const BYTE*>(bytes.data()), DWORD(bytes.size()),
                         CRYPT_STRING_BASE64 | CRYPT_STRING_NOCRLF, text.data(), &length);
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
        default:
            return Trouble::broken;
    }
}

struct Failure {
    DWORD error;
};

template <class Result>
Result sure(Result result) {
    if (!result) throw Failure{GetLastError()};
    return result;
}

/** Windows works on a request by itself and tells each step's end; so the wait for it can be given up at any time. */
class Exchange {
  public:
    explicit Exchange(const Request& request)
        : request_(request), until_(Clock::now() + std::chrono::seconds(request.seconds)) {}

    /** Windows uses this object and its buffer until it says that the request is closed. */
    ~Exchange() {
        if (!handle_) return;
        handle_.reset();
        std::unique_lock guard(lock_);
        changed_.wait(guard, [this] { return closed_; });
    }

    void open() {
        const std::wstring url =
            wide(request_.url.find("://") == std::string::npos ? "http://" + request_.url : request_.url);
        URL_COMPONENTS parts{};
        parts.dwStructSize = sizeof parts;
        parts.dwHostNameLength = parts.dwUrlPathLength = DWORD(-1);  // the path with what follows it
        sure(WinHttpCrackUrl(url.c_str(), 0, 0, &parts));
        session_.reset(
            sure(WinHttpOpen(L"Quorvis", WINHTTP_ACCESS_TYPE_AUTOMATIC_PROXY, nullptr, nullptr, WINHTTP_FLAG_ASYNC)));
        const int connecting = request_.connectSeconds * 1000, waiting = 0;  // without end: the watch is ours
        sure(WinHttpSetTimeouts(session_.get(), connecting, connecting, waiting, waiting));
        const std::wstring host(parts.lpszHostName, parts.dwHostNameLength),
            path(parts.lpszUrlPath, parts.dwUrlPathLength);
        connection_.reset(sure(WinHttpConnect(session_.get(), host.c_str(), parts.nPort, 0)));
        Handle handle(
            sure(WinHttpOpenRequest(connection_.get(), wide(request_.method).c_str(), path.c_str(), nullptr, nullptr,
                                    nullptr, parts.nScheme == INTERNET_SCHEME_HTTPS ? WINHTTP_FLAG_SECURE : 0)),
            WinHttpCloseHandle);
        DWORD without = WINHTTP_DISABLE_REDIRECTS | WINHTTP_DISABLE_COOKIES | WINHTTP_DISABLE_AUTHENTICATION;
        Exchange* self = this;
        sure(WinHttpSetOption(handle.get(), WINHTTP_OPTION_DISABLE_FEATURE, &without, sizeof without));
        sure(WinHttpSetOption(handle.get(), WINHTTP_OPTION_CONTEXT_VALUE, &self, sizeof self));
        sure(WinHttpSetStatusCallback(handle.get(), told,
                                      WINHTTP_CALLBACK_FLAG_ALL_COMPLETIONS | WINHTTP_CALLBACK_FLAG_HANDLES,
                                      0) != WINHTTP_INVALID_STATUS_CALLBACK);
        handle_ = std::move(handle);
    }

    void ask() {
        std::string lines;
        for (const std::string& header : request_.headers) lines += header + "\r\n";
        if (!request_.user.empty())
            lines += "Authorization: Basic " + base64(request_.user + ":" + request_.password) + "\r\n";
        if (!lines.empty())
            sure(WinHttpAddRequestHeaders(handle_.get(), wide(lines).c_str(), DWORD(-1), WINHTTP_ADDREQ_FLAG_ADD));
        const DWORD size = DWORD(request_.body.size());
        finish(WinHttpSendRequest(handle_.get(), nullptr, 0, size ? const_cast<char*>(request_.body.data()) : nullptr,
                                  size, size, reinterpret_cast<DWORD_PTR>(this)));
        finish(WinHttpReceiveResponse(handle_.get(), nullptr));
    }

    void read(Answer& answer) {
        answer.status = std::atoi(header(WINHTTP_QUERY_STATUS_CODE).c_str());
        std::istringstream lines(header(WINHTTP_QUERY_RAW_HEADERS_CRLF));
        for (std::string line; std::getline(lines, line, '\r') && lines.ignore() && !line.empty();)
            answer.headers.push_back(line);
        while (const DWORD got = finish(WinHttpReadData(handle_.get(), buffer_, sizeof buffer_, nullptr)))
            answer.body.append(buffer_, got);
        // Windows takes a connection that breaks for the end of the answer
        const bool bodiless = request_.method == "HEAD" || answer.status == 204 || answer.status == 304;
        if (!bodiless && answer.body.size() < std::strtoull(header(WINHTTP_QUERY_CONTENT_LENGTH).c_str(), nullptr, 10))
            throw Failure{ERROR_WINHTTP_CONNECTION_ERROR};
    }

  private:
    static void CALLBACK told(HINTERNET, DWORD_PTR context, DWORD what, void* about, DWORD size) {
        Exchange& self = *reinterpret_cast<Exchange*>(context);
        const std::lock_guard guard(self.lock_);
        if (what == WINHTTP_CALLBACK_STATUS_REQUEST_ERROR)
            self.error_ = static_cast<WINHTTP_ASYNC_RESULT*>(about)->dwError;
        if (what == WINHTTP_CALLBACK_STATUS_HANDLE_CLOSING) self.closed_ = true;
        if (what & WINHTTP_CALLBACK_FLAG_ALL_COMPLETIONS) self.done_ = true, self.size_ = size;
        self.changed_.notify_all();
    }

    /** Waits for the step that was begun; answers how many bytes it read. */
    DWORD finish(BOOL begun) {
        sure(begun);
        std::unique_lock guard(lock_);
        do {
            if (request_.stop && *request_.stop) throw Failure{ERROR_WINHTTP_OPERATION_CANCELLED};
            if (request_.seconds && Clock::now() > until_) throw Failure{ERROR_WINHTTP_TIMEOUT};
        } while (!changed_.wait_for(guard, std::chrono::milliseconds(50), [this] { return done_; }));
        done_ = false;
        if (error_) throw Failure{error_};
        return size_;
    }

    /** Each letter is one byte of the answer. */
    std::string header(DWORD which) const {
        DWORD bytes = 0;
        WinHttpQueryHeaders(handle_.get(), which, nullptr, nullptr, &bytes, nullptr);
        std::wstring text(bytes / sizeof(wchar_t), L'\0');
        if (!bytes || !WinHttpQueryHeaders(handle_.get(), which, nullptr, text.data(), &bytes, nullptr)) return {};
        return {text.begin(), text.begin() + bytes / sizeof(wchar_t)};
    }

    const Request& request_;
    const Clock::time_point until_;
    Handle session_{nullptr, WinHttpCloseHandle}, connection_{nullptr, WinHttpCloseHandle};
    Handle handle_{nullptr, WinHttpCloseHandle};
    std::mutex lock_;
    std::condition_variable changed_;
    bool done_ = false, closed_ = false;
    DWORD error_ = 0, size_ = 0;
    char buffer_[16384];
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
        answer.trouble = troubleOf(failure.error);
        answer.detail = "WinHTTP error " + std::to_string(failure.error);
    }
    return answer;
}

}  // namespace http
