/*
 * Prepares, checks and tidies the company record around its editing in the window. Defaults are
 * filled in before the user sees the record; once he accepts it, the checks run first and the
 * tidying follows, on values that have passed. The functions change the record they are handed and
 * leave storing it to the caller.
 */
#include "mainprog/configuration/company_rules.h"

#include <algorithm>

#include "data/company/company_editing.h"
#include "data/company/period.h"
#include "data/company/service_formula.h"
#include "runtime/store/records.h"

namespace shop::mainprog {

namespace {

/** An impossible first length is taken as a sign that none of the ten was ever set. */
void fillLengths(ParameML& par, const std::string& fields, int longest) {
    // The first length decides for the whole set. With a longest of 60, a 0 in LNGOBS01 sets all
    // ten to 60, while a 45 there leaves the others as they are, even one that is 0.
    const auto first = par.field(fields + "01").read().asNumber().whole();
    if (first >= 1 && first <= longest) return;
    for (int line = 1; line <= observationLines; ++line) par.field(fields + twoDigits(line)).write(longest);
}

void fillIfEmpty(const qv::Variable& field, const std::string& value) {
    if (field.empty()) field.write(value);
}

}  // namespace

std::string twoDigits(int number) { return (number < 10 ? "0" : "") + std::to_string(number); }

void fillCompanyDefaults(ParameML& par) {
    proposeLogo(par);
    // Starts at 2, so an empty caption of the first line stays empty here.
    for (int line = 2; line <= observationLines; ++line)
        fillIfEmpty(par.field("NOMOBSERV" + twoDigits(line)), "Observacion " + twoDigits(line));
    fillLengths(par, "LNGOBS", 60);
    fillLengths(par, "DESAMP", 80);
    fillIfEmpty(par.prefijo_movil1, "414");
    fillIfEmpty(par.prefijo_movil2, "414");
    fillIfEmpty(par.nomdetdir1, "País:");
    fillIfEmpty(par.nomdetdir2, "Estado:");
    fillIfEmpty(par.nomdetdir3, "Ciudad:");
    fillIfEmpty(par.leer_can_pre_en, "Codigo");
    if (!par.facxregimen) par.nomregimen1 = par.nomregimen2 = "";
    if (!par.conespecial) par.porretimp = 0;
}

qv::Verdict checkClosingDate(qv::Date closing) {
    // The empty date is tested first, before its year is asked for. The limit is the year, not the
    // day: a date later in the current year passes, one in the next January does not.
    if (!closing || closing.year() < 2000 || closing.year() > qv::Date::today().year())
        return "El año indicado no es válido.";
    return {};
}

qv::Complaint checkCompany(ParameML& par) {
    if (par.aplicaestadprod && (!par.fec_per_ini || !par.fec_per_fin))
        return {"No indicó las fechas del periodo actual", par.fec_per_ini};
    // Level 1 needs a name when cat1 is set; levels 2 and 3 need one in either case.
    for (int level = par.cat1 ? 1 : 2; level <= 3; ++level)
        if (const qv::Variable name = par.field("NOMCAT" + std::to_string(level)); name.empty())
            return {"Debe indicar el nombre de la categoría " + std::to_string(level), name};
    if (qv::Verdict closing = checkClosingDate(par.feccierre); closing.refused()) return {closing, par.feccierre};
    // An untouched formula is not checked again, so one stored earlier cannot block a change
    // elsewhere in the record.
    if (isEdited(par, par.codprofor))
        if (qv::Verdict formula = checkServiceFormula(par.codprofor.str()); formula.refused())
            return {formula, par.codprofor};
    return qv::checkRecord(par);
}

bool mainCountersEdited(ParameML& par) {
    // A counter that is to need confirmation must be in this list.
    const qv::Variable counters[] = {par.nroinifac, par.nroinipre, par.nroinidev, par.nroinirec,
                                     par.nroininc,  par.nroinind,  par.nroinitra, par.nroinides,
                                     par.nroinicar, par.nroiniaju, par.nroinitras};
    return std::ranges::any_of(counters, [&](const qv::Variable& counter) { return isEdited(par, counter); });
}

void normaliseCompany(ParameML& par) {
    if (!par.aplicaestadprod) par.fec_per_ini = par.fec_per_fin = {};
    // The first tax has no switch here and keeps its values.
    for (const std::string tax : {"2", "3"}) {
        if (!par.field("ACTIMP" + tax).empty()) continue;
        par.field("IDIMPUESTO" + tax).write("");
        par.field("IMPPOR" + tax).write(0);
    }
    if (!par.activarivareducido) par.montomaxdctoiva = par.montomaxdctoiva2 = 0;
    // 10 February 2024 becomes 29 February 2024. The year stays the same, so a date that passed
    // checkClosingDate still satisfies it.
    par.feccierre = endOfMonth(par.feccierre);
}

}  // namespace shop::mainprog
