/*
 * Builds the clinic's header fields and leads the keyboard through them, writing straight into the
 * document header of the draft. Each entry is put into entries_ in the order it is added, and
 * leave() uses that place to find the neighbour, the way back or the way on to the lines. The
 * patient's number has a rule of its own: history_ holds the last accepted one, and
 * ensurePatient() compares with it to see whether a lookup is due. Copy buttons and their keys
 * bypass leave(), so they note the header themselves.
 */
#include "sales/window/patient_fields.h"

#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/lookups/clinic_pickers.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"

using namespace ui;

namespace shop::sales::window {

namespace {

constexpr int codeWidth = 96, nameWidth = 80;  // in pixels, for the smallest screen; names also take what is left

}  // namespace

// The order of the three add calls is the road of Enter and the arrows, because each call appends
// to entries_. A group added after the specialist would become the one that leads to the lines.
PatientFields::PatientFields(Window& w, Draft& draft, Hook<void()> toLines, Hook<void()> back, Hook<bool()> folded)
    : w_(w), draft_(draft), toLines_(std::move(toLines)), back_(std::move(back)), folded_(std::move(folded)) {
    w_.text("Aplica baremo:", draft_.pro.nombrebaremo).size(nameWidth, 32).wide();
    w_.band();
    addPatient();
    addHolder();
    addSpecialist();
    w_.band();
    // Takes the place of the entries: it shows exactly while folded_() holds, when they are
    // hidden.
    w_.text("").tone(Tone::muted).size(300).wide().showIf([this] { return folded_(); }).captionFrom([this] {
        return withoutMnemonic(cpd_.nompaciente.empty() ? "Sin paciente. Para indicarlo: [Flecha arriba], [Alt+H]"
                                                        : "Paciente: " + cpd_.nompaciente);
    });
}

void PatientFields::addPatient() {
    beginGroup("Datos Paciente", 7);
    historyField_ =
        &addEntry("&Historia:", cpd_.cedpaciente).size(codeWidth).wide().pick([this] { return pickPatient(); });
    // Remembers the number on entering the field, so that leave() can tell whether it was changed
    // and has something to go back to.
    historyField_->selected([this] { history_ = cpd_.cedpaciente; });
    addEntry("Nombre:", cpd_.nompaciente).size(nameWidth).wide();
    addEntry("Dirección:", cpd_.dirpaciente).size(nameWidth).wide().tip("Dirección paciente");
    addCopyButton("", "Copiar datos del cliente a datos del paciente", key::F4, &PatientFields::payerIsPatient)
        .beside();
}

void PatientFields::addHolder() {
    beginGroup("Datos Titular", 5);
    addEntry("&Cédula:", cpd_.cedtit).size(nameWidth).wide();
    addEntry("Nombre:", cpd_.nomtit).size(nameWidth).wide();
    addCopyButton("Pagador", "Copiar datos del cliente a datos del titular", key::F4, &PatientFields::payerIsHolder);
    addCopyButton("Paciente", "Copiar datos del paciente a datos del titular", key::F6, &PatientFields::patientIsHolder)
        .beside();
}

void PatientFields::addSpecialist() {
    beginGroup("Atención", 6);
    specialistField_ = &addEntry("&Especialista:", cpd_.nommed).size(codeWidth).tip("Nombre del médico tratante");
    specialistField_->lookup(specialist_, Selecct_Especialista_SER);
    addEntry("Aprobación:", cpd_.nroclave).size(codeWidth);
    addEntry("Intermediario:", cpd_.codcli, "n03b").size(48);
    addCopyButton("", "El facturador es el especialista", key::F4, &PatientFields::sellerIsSpecialist).beside();
}

Control& PatientFields::addEntry(const char* caption, qv::Variable variable, const char* picture) {
    // The place is taken before the entry is appended and captured by value, so it is that entry's
    // own index.
    const std::size_t place = entries_.size();
    entries_.push_back(&w_.entry(caption, variable, picture).touched().accepted([this, place] { leave(place); }));
    return entries_.back()->showIf([this] { return !folded_(); });
}

Control& PatientFields::addCopyButton(const char* caption, const char* tip, int key, void (PatientFields::*copy)()) {
    const auto work = [this, copy] {
        (this->*copy)();
        draft_.noteHeader();
    };
    // The key is given to the entries added since beginGroup(), so a copy button has to come after
    // the last entry of its group. That is how F4 can copy the payer to the patient in one group
    // and to the holder in the next.
    for (std::size_t i = groupStart_; i < entries_.size(); ++i) entries_[i]->on(key, work);
    Control& button = w_.button(caption, work).showIf([this] { return !folded_(); });
    // A button without caption is narrow and shows an icon. The tip knows two keys: F4, and F6 for
    // whatever else is passed.
    button.size(*caption ? 76 : 40);
    if (!*caption) button.icon("copy");
    return button.tip(std::string(tip) + (key == key::F4 ? " [F4]" : " [F6]"));
}

void PatientFields::beginGroup(const char* title, int share) {
    w_.column(share);
    w_.group(title);
    groupStart_ = entries_.size();
}

/**
 * What was typed reaches the station's note at once, so that a program that dies does not lose it. Enter and the arrows
 * pass by the buttons, which Tab reaches. Going back leads to where the user was in the sale before.
 */
void PatientFields::leave(std::size_t place) {
    if (entries_[place] == historyField_ && !ensurePatient()) return w_.focus(*historyField_);
    draft_.noteHeader();
    // Stands before the case of Up, which counts on the first field having been dealt with: place
    // - 1 would wrap round at place 0.
    if (w_.key() == key::Esc || (w_.back() && place == 0)) return back_();
    if (w_.key() == key::Up) return w_.focus(*entries_[place - 1]);
    // After other keys, or a click elsewhere, the focus is left to go where the user sent it.
    if (w_.key() != key::Enter && w_.key() != key::Down) return;
    if (place + 1 == entries_.size()) return toLines_();
    w_.focus(*entries_[place + 1]);
}

/** An unknown number opens the list. When none is chosen there, the patient stays who he was. */
bool PatientFields::ensurePatient() {
    // An unchanged number is not looked up again, so a name or address corrected by hand is not
    // overwritten.
    if (cpd_.cedpaciente == history_) return true;
    ProCliML patient;
    patient.tipreg = docSide::customer;
    patient.codigo = cpd_.cedpaciente;
    // An empty number takes the blank record, which clears name and address as well. The reserved
    // customer is not accepted as a patient and goes on to the list, like an unknown number.
    if (cpd_.cedpaciente.empty() || (patient.codigo != reservedCustomer && qv::get(patient))) {
        take(patient);
        return true;
    }
    const UnknownCode refusal(cpd_.cedpaciente.str());
    if (pickPatient()) return true;
    // Only the number has to be put back, since name and address change in take(), which did not
    // run.
    cpd_.cedpaciente = history_;
    return false;
}

bool PatientFields::pickPatient() {
    ProCliML patient;
    if (!Selecct_Paciente_Alias_SER(Request::Select, patient)) return false;
    take(patient);
    return true;
}

void PatientFields::take(const ProCliML& patient) {
    // history_ moves along with the number; otherwise the next leave() would look up the same
    // patient again.
    cpd_.cedpaciente = history_ = patient.codigo;
    cpd_.nompaciente = patient.nombre;
    cpd_.dirpaciente = patient.direcc1;
    draft_.noteHeader();
}

/** The payer's tax id need not be the code of any customer. */
void PatientFields::payerIsPatient() {
    // Setting history_ too makes ensurePatient() accept this number as it stands.
    cpd_.cedpaciente = history_ = cpd_.rif;
    cpd_.nompaciente = cpd_.nombre;
    cpd_.dirpaciente = cpd_.direccion;
}

void PatientFields::payerIsHolder() {
    cpd_.cedtit = cpd_.rif;
    cpd_.nomtit = cpd_.nombre;
}

void PatientFields::patientIsHolder() {
    cpd_.cedtit = cpd_.cedpaciente;
    cpd_.nomtit = cpd_.nompaciente;
}

void PatientFields::sellerIsSpecialist() {
    // The code is written before the lookup, so it stays in the field when no specialist has it,
    // and the focus goes there after the message.
    cpd_.nommed = cpd_.codven;
    Servidores seller;
    seller.codser = cpd_.codven;
    if (qv::get(seller)) return;
    message("El facturador no se encuentra en el archivo de especialistas.", Icon::error);
    w_.focus(*specialistField_);
}

}  // namespace shop::sales::window
