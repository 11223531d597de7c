#pragma once
#include "data/tables/cpdocuml.h"

namespace shop::sales {

/** Copies what a clinic adds to a header: patient, policy holder, specialist, approval number and intermediary. */
inline void copyPatient(const CpdocuML& from, CpdocuML& to) {
    for (const char* name :
         {"CEDPACIENTE", "NOMPACIENTE", "DIRPACIENTE", "CEDTIT", "NOMTIT", "NOMMED", "NROCLAVE", "CODCLI"})
        to.field(name).write(from.field(name).read());
}

}  // namespace shop::sales
