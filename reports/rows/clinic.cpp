/*
 * Prepares what three clinic reports read. For a prescription and a questionnaire, the function
 * handed to `run.fill` reads the stored records and writes rows to a temporary table; the medical
 * report gets only a condition on its query. The keys come from variables of the run, read inside
 * those functions.
 */
#include <set>

#include "data/tables/serbanamnesis.h"
#include "data/tables/serbclinico.h"
#include "data/tables/serhrecipesd.h"
#include "data/tables/tempcuestionario.h"
#include "data/tables/temprecipes.h"
#include "reports/rows/families.h"
#include "reports/rows/filling.h"
#include "runtime/values/sortkey.h"

namespace shop::reports {

namespace {

/** Takes the next piece of a prescription's row off the text. */
std::string cutPiece(std::string_view& text) {
    constexpr std::size_t width = 61;
    const std::string piece(qv::first(text, width));
    // Advances by what was really taken, so a short last piece leaves the text empty: 130
    // single-byte characters give 61, 61 and 8.
    text.remove_prefix(piece.size());
    return piece;
}

/** Drug and indications are cut at the same places; a row where both pieces are blank is left out. */
void fillPrescription(const qv::Value& control) {
    SERHRecipesD line;
    qv::View lines(line, SERHRecipesD::keyserhrd01);
    lines.only(line.controlchis, qv::Value(control));
    RowWriter<TEMPRECIPES> rows;
    // Counts through all lines of the prescription, and only rows that are written, so a blank
    // pair leaves no gap in the numbers.
    int count = 0;
    while (lines.next()) {
        for (std::string_view drug = line.medicamento.str(), use = line.indicaciones.str();
             !drug.empty() || !use.empty();) {
            const std::string drugPiece = cutPiece(drug), usePiece = cutPiece(use);
            if (qv::clip(drugPiece).empty() && qv::clip(usePiece).empty()) continue;
            TEMPRECIPES& row = rows.add();
            row.control_rec = ++count;
            row.medicamento_rec = drugPiece;
            row.dosificacion_rec = usePiece;
        }
    }
    rows.flush();
}

/** TMPC:TIPOPREGUNTA */
enum QuestionKind : std::uint8_t { anamnesis = 1, clinicalCourse = 2 };

/** A question that occurs twice is listed once. */
void addQuestionsOf(qv::Record&& question, QuestionKind kind, const qv::Value& speciality) {
    qv::View questions(question);
    questions.only(question.field("ESPECIALIDAD_ME"), qv::Value(speciality));
    // Lives for one call, so a question found in both tables is still listed under each kind.
    std::set<std::string> seen;
    RowWriter<TEMPCUESTIONARIO> rows;
    while (questions.next()) {
        if (!seen.insert(qv::sortKey(question.field("DESCRIP1").read().text)).second) continue;
        TEMPCUESTIONARIO& row = rows.add();
        row.tiposistema = "NA";  // the anamnesis has none of its own
        qv::copyFields(question, row);
        // Set after the copy, so that no copied field can replace it.
        row.tipopregunta = kind;
    }
    rows.flush();
}

/** For the designer's paper, where no list is opened. */
qv::Value anySpecialityWithQuestions() {
    SERBAnamnesis first;
    // The second table is asked only when the first has no question; with none in either, the
    // speciality stays empty.
    if (qv::View(first).next()) return first.especialidad_me;
    SERBClinico second;
    return qv::View(second).next() ? qv::Value(second.especialidad_me) : qv::Value("");
}

}  // namespace

void addMedicalReportHooks(ReportRun& run) {
    const qv::Value number = run.value("Nrohistoria").read();
    // Without a number no condition is added.
    if (!number.empty()) run.report.where("SHIS:NROHISTORIA = " + number.asText());
}

void addPrescriptionHooks(ReportRun& run) {
    run.fill([&run] { fillPrescription(run.value("CONTROLRECIPE").read()); });
}

void addQuestionnaireHooks(ReportRun& run) {
    run.fill([&run] {
        const qv::Variable speciality = run.value("Especialidad");
        // Written back to the variable, so both calls below read the same speciality. One that is
        // already chosen is kept.
        if (run.designs() && speciality.empty()) speciality.write(anySpecialityWithQuestions());
        addQuestionsOf(SERBAnamnesis(), anamnesis, speciality.read());
        addQuestionsOf(SERBClinico(), clinicalCourse, speciality.read());
    });
}

}  // namespace shop::reports
