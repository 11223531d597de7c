#pragma once
#include "data/tables/varagenda.h"
#include "data/tables/vardirectorio.h"
#include "runtime/windows/window.h"

namespace shop::portal {

/** Each user's own notes and contacts. */
bool Update_VarAgenda(ui::Request request, VarAgenda& varag);
bool Update_DirectorioTLF(ui::Request request, VarDirectorio& vardi);

/** Shows the user's reminders that are due. They come at each start until their mark is removed. */
void RecordatoriosAgenda();

/**
 * Another month or year for the selected day: it stays the same day of the month, the last one where the month is
 * shorter. Months go round within the year.
 */
qv::Date inMonth(qv::Date day, int month);
qv::Date inYear(qv::Date day, int year);

}  // namespace shop::portal
