#include "runtime/http/client.h"

#include <algorithm>

#include "runtime/http/transfer.h"

namespace http {
namespace {

/** Whether a header's text has no line end, which would begin another header or another request. */
bool oneLine(const std::string& text) { return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos; }

}  // namespace

Answer send(const Request& request) {
    if (!oneLine(request.url) || !oneLine(request.method) || !std::ranges::all_of(request.headers, oneLine))
        return {Trouble::badRequest, 0, "", {}, "a line end in the request"};
    return transfer(request);
}

}  // namespace http
