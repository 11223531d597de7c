/*
 * Sends text messages through the HTTP service whose address is in the station's settings. A
 * caller builds the payload with smsPayload and hands it to one of the two sendSMSTxt, which post
 * it under a wait notice; problem turns the outcome into words for the user, empty for success.
 * After a timeout the message may have gone out, so sending it again can deliver it twice.
 */
#include "data/notify/messages.h"

#include <algorithm>

#include "data/company/station_file.h"
#include "data/notify/service.h"
#include "data/notify/waiting.h"
#include "runtime/host/encoding.h"
#include "runtime/http/client.h"
#include "runtime/values/text.h"

namespace shop {

namespace {

std::string service() { return stationSetting("ServidorSMS"); }

/** Blanks "|" in a text, because it separates the fields of a message. */
std::string field(std::string_view text) {
    std::string field(qv::clip(text));
    std::replace(field.begin(), field.end(), '|', ' ');
    return field;
}

std::string problem(const http::Answer& answer) {
    switch (answer.trouble) {
        case http::Trouble::none:
            // The exchange itself worked, but the service may still have refused the message, so
            // the status decides.
            return answer.good() ? "" : "el servicio de mensajes lo rechazó (" + std::to_string(answer.status) + ")";
        case http::Trouble::tooLate:
            return "el servicio de mensajes no contesta; puede que el mensaje haya salido";
        case http::Trouble::badRequest:
            return "la dirección del servicio de mensajes no es válida";
        case http::Trouble::notTrusted:
            return "el servicio de mensajes no muestra un certificado válido";
        default:
            return "no hay conexión con el servicio de mensajes";
    }
}

http::Request requestOf(const std::string& payload) {
    http::Request request;
    request.url = secureUnlessTold(service());
    request.method = "POST";
    request.headers = {"Content-Type: text/plain; charset=windows-1252"};
    request.body = host::toWindows1252(payload).value_or(payload);
    request.connectSeconds = 8;
    request.seconds = 20;
    return request;
}

}  // namespace

bool canSendMessages() { return !service().empty(); }

std::string smsPayload(const SmsAccount& account, std::string_view text, std::string_view prefix,
                       std::string_view number) {
    // Prefix and number share one field: "58" and "123" become "58123". Each value is cleaned
    // before the joining, so a "|" inside it cannot shift the fields.
    return " | | |" + field(account.user) + "|" + field(account.password) + "|" + field(text) + "|" + field(prefix) +
           field(number) + "|";
}

qv::Verdict sendSMSTxt(const std::string& payload, std::string_view detail) {
    const http::Request request = requestOf(payload);
    return problem(whileWaiting(detail, [&] { return http::send(request); }));
}

SmsAnswer sendSMSTxt(const std::string& payload, ui::Wait& wait, int done, int all) {
    const http::Request request = requestOf(payload);
    const http::Answer answer = whileWaiting(wait, done, all, [&] { return http::send(request); });
    // A refused or unanswered message need not stop a series, as the next one may succeed; the
    // other troubles would repeat.
    return {problem(answer), answer.trouble == http::Trouble::none || answer.trouble == http::Trouble::tooLate};
}

}  // namespace shop
