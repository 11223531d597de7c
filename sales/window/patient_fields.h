#pragma once
#include <string>
#include <vector>

#include "data/tables/servidores.h"
#include "runtime/windows/window.h"
#include "sales/core/draft.h"

namespace shop::sales::window {

/**
 * What a clinic adds to the header of a sale: the payer's tariff scale, patient, policy holder, specialist, approval and
 * intermediary. They lie beside the window's road by keyboard and never touch the lines.
 */
class PatientFields {
  public:
    /**
     * Adds them to the window. Enter in the last field calls `toLines`, and Esc in any of them `back`. While `folded`
     * holds they shrink to the patient's name, which leaves room for the lines above the line form.
     */
    PatientFields(ui::Window& w, Draft& draft, ui::Hook<void()> toLines, ui::Hook<void()> back,
                  ui::Hook<bool()> folded);
    PatientFields(const PatientFields&) = delete;

  private:
    void addPatient();
    void addHolder();
    void addSpecialist();
    void beginGroup(const char* title, int share);
    ui::Control& addEntry(const char* caption, qv::Variable variable, const char* picture = "");
    /** A button that fills a group. In the group's fields `key` does the same. */
    ui::Control& addCopyButton(const char* caption, const char* tip, int key, void (PatientFields::*copy)());

    void leave(std::size_t place);
    bool ensurePatient();
    bool pickPatient();
    void take(const ProCliML& patient);
    void payerIsPatient();
    void payerIsHolder();
    void patientIsHolder();
    void sellerIsSpecialist();

    ui::Window& w_;
    Draft& draft_;
    CpdocuML& cpd_ = draft_.cpd;
    const ui::Hook<void()> toLines_, back_;
    const ui::Hook<bool()> folded_;
    Servidores specialist_;
    std::string history_;  // the number that name and address belong to
    std::vector<ui::Control*> entries_;
    std::size_t groupStart_ = 0;  // the first entry of the group that is being added
    ui::Control *historyField_ = nullptr, *specialistField_ = nullptr;
};

}  // namespace shop::sales::window
