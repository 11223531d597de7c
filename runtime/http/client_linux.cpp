/*
 * Carries out one request with libcurl's easy interface and blocks until it is over. transfer
 * takes a new handle for each call; while curl_easy_perform runs, libcurl calls addToText and
 * addHeader, which fill the answer, and stopped, which can end the wait. A refusal by one of these
 * comes back as an error code, which troubleOf turns into a Trouble. What had arrived by then
 * stays in the answer, so trouble must be looked at before the body.
 */
#include <curl/curl.h>

#include <memory>

#include "runtime/http/transfer.h"

namespace http {
namespace {

// What takes less than it was given ends the transfer.

std::size_t addToText(const char* data, std::size_t, std::size_t size, std::string* text) {
    // Checked before appending, so the body cannot grow past longestAnswer. libcurl reports the 0
    // as a write error, which becomes broken.
    if (text->size() + size > longestAnswer) return 0;
    text->append(data, size);
    return size;
}

std::size_t addHeader(const char* data, std::size_t, std::size_t size, std::vector<std::string>* headers) {
    std::string line(data, size);
    // For the empty line that closes the headers nothing is found, and npos + 1 is 0, so the whole
    // line goes and is not kept below.
    line.erase(line.find_last_not_of("\r\n") + 1);
    if (line.starts_with("HTTP/")) headers->clear();  // what came before was only "continue"
    if (headers->size() == mostHeaders) return 0;
    if (!line.empty()) headers->push_back(std::move(line));
    return size;
}

// Installed only when there is a stop flag, so the pointer is not null here. Any result but 0
// makes libcurl abort.
int stopped(const std::atomic<bool>* stop, curl_off_t, curl_off_t, curl_off_t, curl_off_t) { return *stop; }

Trouble troubleOf(CURLcode code) {
    switch (code) {
        case CURLE_OK:
            return Trouble::none;
        case CURLE_URL_MALFORMAT:
        case CURLE_UNSUPPORTED_PROTOCOL:
            return Trouble::badRequest;
        case CURLE_COULDNT_RESOLVE_PROXY:
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_CONNECT:
            return Trouble::noConnection;
        case CURLE_PEER_FAILED_VERIFICATION:
        case CURLE_SSL_CACERT_BADFILE:
        case CURLE_SSL_CONNECT_ERROR:
            return Trouble::notTrusted;
        case CURLE_OPERATION_TIMEDOUT:
            return Trouble::tooLate;
        // An answer cut short, a refusal by the functions above and a stop all end here.
        default:
            return Trouble::broken;
    }
}

}  // namespace

Answer transfer(const Request& request) {
    // A static is set up once, even when several threads arrive together, and later calls see the
    // same result.
    static const CURLcode ready = curl_global_init(CURL_GLOBAL_DEFAULT);
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> handle(curl_easy_init(), curl_easy_cleanup);
    Answer answer;
    curl_slist* lines = nullptr;
    for (const std::string& header : request.headers) lines = curl_slist_append(lines, header.c_str());
    // libcurl keeps only the pointer to the list, so its owner must live until the transfer is
    // over.
    const std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> headers(lines, curl_slist_free_all);
    if (ready != CURLE_OK || !handle) return {Trouble::broken, 0, "", {}, "libcurl"};

    CURL* const curl = handle.get();
    char detail[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(curl, CURLOPT_URL, request.url.c_str());
    // Another scheme, such as file, fails as unsupported and becomes badRequest.
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, request.method.c_str());
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, lines);
    // The size is given because a body may contain zero bytes, and libcurl does not copy the body.
    // A POST without a body passes here too, so that it announces a length of 0.
    if (!request.body.empty() || (request.method != "GET" && request.method != "HEAD")) {
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body.size()));
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.body.c_str());
    }
    // The method's name alone would leave libcurl waiting for the body that Content-Length
    // announces.
    if (request.method == "HEAD") curl_easy_setopt(curl, CURLOPT_NOBODY, 1L);
    if (!request.user.empty()) {
        curl_easy_setopt(curl, CURLOPT_USERNAME, request.user.c_str());
        curl_easy_setopt(curl, CURLOPT_PASSWORD, request.password.c_str());
    }
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, long(request.connectSeconds));
    curl_easy_setopt(curl, CURLOPT_TIMEOUT, long(request.seconds));
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);  // threads
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, detail);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, addToText);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &answer.body);
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, addHeader);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, &answer.headers);

    if (request.stop) {
        // Progress calls are off by default, and stopped would not be asked.
        curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
        curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, stopped);
        curl_easy_setopt(curl, CURLOPT_XFERINFODATA, request.stop);
    }

    const CURLcode code = curl_easy_perform(curl);
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    answer.status = int(status);
    answer.trouble = troubleOf(code);
    // libcurl may leave the buffer empty; then its general text for the code has to do.
    if (code != CURLE_OK) answer.detail = *detail ? detail : curl_easy_strerror(code);
    return answer;
}

}  // namespace http
