/*
 * Turns numbers and exceptions into the Spanish sentences that users read. An exception goes
 * through reason, where numberOf maps the kind of a database failure to a number and error looks
 * up its text; failure puts the operation in front and logs the original. Months, weekdays and
 * buttons are plain lists read by position through at.
 */
#include "data/company/texts.h"

#include <algorithm>
#include <iterator>

#include "runtime/store/connection.h"

namespace shop {

namespace texts {
namespace {

// Searched by number from start to end, so gaps and order don't matter. Entry 90 has to stay:
// error falls back to it and would otherwise call itself without end.
constexpr struct {
    int number;
    const char* text;
} errors[] = {
    {2, "El archivo no existe"},
    {3, "El path no existe"},
    {4, "Demasiados archivos abiertos"},
    {5, "Acceso denegado"},
    {7, "Corrupcion de la memoria"},
    {8, "Memoria insuficiente"},
    {30, "La clave no se encuentra"},
    {32, "El archivo aun esta LOCKeado"},
    {33, "El registro no esta disponible"},
    {35, "El registro no se encuentra"},
    {36, "Archivo con datos invalidos"},
    {37, "El archivo no esta abierto"},
    {38, "Archivo con claves invalidas"},
    {40, "Creación de claves duplicadas"},
    {43, "El registro aun esta HOLDeado"},
    {45, "Nombre de archivo invalido"},
    {46, "Se debe reconstruir el archivo de claves"},
    {47, "El registro no coincide con su definicion"},
    {48, "Imposible registrar la transaccion"},
    {52, "El archivo ya esta abierto"},
    {53, "Archivo DBase con header corrupto"},
    {54, "El archivo no tiene el atributo CREATE"},
    {56, "Ya hay una transaccion en progreso"},
    {57, "Archivo MEMO invalido"},
    {63, "Se necesita acceso exclusivo"},
    {64, "Violacion de acceso compartido"},
    {65, "Imposible hacer un ROLLBACK"},
    {73, "El archivo MEMO no existe"},
    {75, "Descriptor de tipo de campo invalido"},
    {76, "Argumento del BUILD invalido"},
    {77, "Imposible acceder al indice"},
    {78, "Cantidad de argumento invalida en EVALUATE"},
    {79, "Tipo de dato no soportado para este archivo"},
    {80, "Funcion no soportada para este archivo"},
    {81, "FileDriver: Error desconocido"},
    {88, "Longitud invalida de la clave"},
    {89, "El registro fue modificado desde otra terminal"},
    {90, "FileDriver: Error"},
    {800, "Expresion ilegal en el EVALUATE"},
    {801, "No existe una variable en el EVALUATE"},
};

/** The number of the shared error text for a database failure, or 0 when the failure's own sentence says more. */
int numberOf(qv::Fail fail) {
    // Each number returned here must be in errors, or the user gets the text of 90. Kinds that
    // aren't named, such as lost and refused, give 0 and keep their own sentence.
    switch (fail) {
        case qv::Fail::gone:
            return 35;
        case qv::Fail::duplicate:
            return 40;
        case qv::Fail::deadlock:
        case qv::Fail::lockWait:
            return 43;
        case qv::Fail::changed:
            return 89;
        case qv::Fail::denied:
            return 5;
        case qv::Fail::missing:
            return 47;
        case qv::Fail::cancelled:
        case qv::Fail::other:
            return 90;
        default:
            return 0;
    }
}

constexpr const char* months[] = {"Enero", "Febrero", "Marzo",      "Abril",   "Mayo",      "Junio",
                                  "Julio", "Agosto",  "Septiembre", "Octubre", "Noviembre", "Diciembre"};
constexpr const char* shortMonths[] = {"Ene", "Feb", "Mar", "Abr", "May", "Jun",
                                       "Jul", "Ago", "Sep", "Oct", "Nov", "Dic"};
constexpr const char* upperMonths[] = {"ENERO", "FEBRERO", "MARZO",      "ABRIL",   "MAYO",      "JUNIO",
                                       "JULIO", "AGOSTO",  "SEPTIEMBRE", "OCTUBRE", "NOVIEMBRE", "DICIEMBRE"};
constexpr const char* weekdays[] = {"Domingo", "Lunes", "Martes", "Miércoles", "Jueves", "Viernes", "Sábado"};
// In the order of the enum Button, whose value is the index: cancel is 6 and gives "Cancelar".
constexpr const char* buttons[] = {"Aceptar", "&Si", "&No", "&Abortar", "&Reintentar", "&Ignorar", "Cancelar", "&Help"};

template <std::size_t N>
const char* at(const char* const (&list)[N], int place) {
    // Month 0 arrives as place -1 and month 13 as place 12; both give an empty string instead of a
    // read outside the list.
    return place >= 0 && place < static_cast<int>(N) ? list[place] : "";
}

}  // namespace

const char* error(int number) {
    const auto found = std::find_if(std::begin(errors), std::end(errors), [&](auto& e) { return e.number == number; });
    return found == std::end(errors) ? error(90) : found->text;
}

std::string reason(const std::exception& why) {
    // The cast gives null for an exception that isn't a database failure; number is then 0 and its
    // own what() is shown.
    const auto* failed = dynamic_cast<const qv::DbError*>(&why);
    const int number = failed ? numberOf(failed->kind) : 0;
    return number ? error(number) : why.what();
}

std::string failure(const std::string& operation, const std::exception& why) {
    // Logged apart from the answer, since the sentence for users drops details such as the column
    // of a duplicate key.
    qv::logError(operation, why);
    return operation + ". Error: " + reason(why);
}

const char* month(int month) { return at(months, month - 1); }
const char* shortMonth(int month) { return at(shortMonths, month - 1); }
const char* upperMonth(int month) { return at(upperMonths, month - 1); }
std::string day(qv::Date date) {
    const std::string number = std::to_string(date.dayOfMonth());
    // A one-digit day gets a zero in front: 9 becomes "09", 28 stays as it is.
    return (number.size() < 2 ? "0" : "") + number + " " + shortMonth(date.month()) + " " + std::to_string(date.year());
}

// Counts from 0, unlike the months, so nothing is subtracted: 1 is "Lunes".
const char* weekday(int day) { return at(weekdays, day); }
const char* button(Button button) { return at(buttons, static_cast<int>(button)); }

}  // namespace texts

}  // namespace shop
