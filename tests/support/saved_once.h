#pragma once
#include "runtime/testing/scripted_user.h"
#include "tests/support/interrupted.h"

namespace tests {

/**
 * The database fails at each statement between the last button of a document and the next one. Whoever repeats what does
 * not sound stored has every document once. `write` enters a document up to that button.
 */
inline void expectSavedOnce(ui::User& u, const std::function<void()>& write, const std::function<void()>& save,
                            const std::function<std::size_t()>& count) {
    for (int statement = 1, failed = true; failed; ++statement) {
        SCOPED_TRACE(statement);
        write();
        const std::size_t before = count();
        failed = failsAt(statement, save);
        const std::string told = u.message();
        if (!told.empty()) u.answer("Aceptar");
        if (!told.empty() && !told.starts_with("El documento ")) save();
        ASSERT_EQ(count(), before + 1) << told;
    }
}

}  // namespace tests
