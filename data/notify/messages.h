#pragma once
#include <string>
#include <string_view>

#include "runtime/verdict.h"

namespace ui {
class Wait;
}

namespace shop {

/** Whether this station can send text messages, which needs ServidorSMS in its settings file. */
bool canSendMessages();

struct SmsAccount {
    std::string_view user, password;
};
/** Builds the request for one text message. */
std::string smsPayload(const SmsAccount& account, std::string_view text, std::string_view prefix,
                       std::string_view number);
/** Sends a text message and waits for the answer. The wait window shows `detail` meanwhile. */
qv::Verdict sendSMSTxt(const std::string& payload, std::string_view detail = "");

struct [[nodiscard]] SmsAnswer {
    qv::Verdict verdict;
    bool serviceReached = true;  // otherwise further messages would fail in the same way
};
/** The same for message number `done` + 1 of `all`, under the caller's own notice, which stays alive meanwhile. */
SmsAnswer sendSMSTxt(const std::string& payload, ui::Wait& wait, int done, int all);

}  // namespace shop
