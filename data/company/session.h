#pragma once
#include <string_view>

#include "data/tables/configfiscal.h"
#include "data/tables/dct.h"
#include "data/tables/glo.h"
#include "data/tables/parameml.h"
#include "data/tables/secusuml.h"

namespace shop {

/**
 * What the whole program shares: station settings, the company's copy, the signed-in user and what he may do, dates, and
 * the names that print formats read. glo.txt and dct.txt in this folder list it.
 *
 *     if (dct->veresta) …                              // a right of the user
 *     panel.field(dct->fechaproceso);                  // bound like a field of a record
 *     const Dct& dct = *shop::dct;                         // once, where a function reads a lot
 *
 * Both belong to the present session: the windows of the program share one, a report has the copy it started with, also
 * in the handlers of its windows. They are records, so `glo->field("CODUSER")` and `Glo::description()` work too.
 * A value for the next function is an argument, not one of these.
 */
template <class T>
struct Shared {
    T& operator*() const;
    T* operator->() const { return &**this; }
};
template <>
Glo& Shared<Glo>::operator*() const;
template <>
Dct& Shared<Dct>::operator*() const;
inline constexpr Shared<Glo> glo;
inline constexpr Shared<Dct> dct;

/** Finds a shared variable by a name such as "GLO:CODUSER", for formulas and print formats. Secrets are not found. */
qv::Variable sharedVariable(std::string_view name);

/**
 * These copy a record's fields into the shared variables: at the start, after each save, and for the user at sign-in.
 */
void useCompany(const ParameML& par);
void useFiscalPrinter(const ConfigFiscal& cfi);
void useUser(const SecUsuML& sec);
/** Clears the signed-in user and all rights from the session. */
void forgetUser();

}  // namespace shop
