#include <windows.h>

#include <cstdlib>

#include "runtime/host/desktop.h"
#include "runtime/host/files.h"
#include "runtime/host/system.h"

namespace host {

void prepareDesktop() {
    // Qt's usual engine there does not find our letters, and takes others with serifs
    if (!std::getenv("QT_QPA_PLATFORM")) _putenv("QT_QPA_PLATFORM=windows:fontengine=directwrite");
    DisableProcessWindowsGhosting();  // the pale copy of a window at work would take the keys that are typed ahead
}

bool onlyCopy() {
    static const bool first =
        !CreateMutexW(nullptr, FALSE, toPath(copyName()).c_str()) || GetLastError() != ERROR_ALREADY_EXISTS;
    return first;
}

void letComeForward(int process) { AllowSetForegroundWindow(DWORD(process)); }

StayAwake::StayAwake() {
    wchar_t why[] = L"Quorvis está trabajando";
    REASON_CONTEXT reason{};
    reason.Flags = POWER_REQUEST_CONTEXT_SIMPLE_STRING;
    reason.Reason.SimpleReasonString = why;
    const HANDLE request = PowerCreateRequest(&reason);
    if (request == INVALID_HANDLE_VALUE) return;
    request_ = request;
    PowerSetRequest(request, PowerRequestDisplayRequired);
    PowerSetRequest(request, PowerRequestSystemRequired);
}

StayAwake::~StayAwake() {
    if (request_) CloseHandle(request_);
}

}  // namespace host
