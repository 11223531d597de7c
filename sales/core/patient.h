#pragma once
#include "data/tables/cpdocuml.h"

namespace shop::sales {

/** Copies what a clinic adds to a header: patient, policy holder, specialist, approval number and intermediary. */
inline void copyPatient(const CpdocuML& from, CpdocuML& to) {
    for (const char* name :
         {"CEDPACIENTE", "NOMPACIENTE", "DIRPACIENTE", "CEDTIT", "NOMTIT", "NOMMED", "NROCLAVE", "CODCLI"})
        to.field(name).write(from.field(name).read());
}

inline bool namesPatient(const CpdocuML& cpd) {
    return !cpd.cedpaciente.empty() || !cpd.nompaciente.empty() || !cpd.cedtit.empty() || !cpd.nomtit.empty() ||
           !cpd.nommed.empty() || !cpd.nroclave.empty();
}

}  // namespace shop::sales
