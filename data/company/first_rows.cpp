/*
 * Fills the tables of a new database with the rows the program starts from, and puts back single
 * rows that must be there. read parses the text below into Rows, using heading and take. firstRows
 * asks isComplete whether the shop's database lacks anything; if so, it takes a Turn and lets add
 * insert what is missing in one transaction. The station's own database is gone through at each
 * call that finds one open. The session's country and program folders must be set before, because
 * they decide which rows are added and with what values.
 */
#include "data/company/first_rows.h"

#include <algorithm>
#include <functional>
#include <map>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "data/company/countries.h"
#include "data/company/session.h"
#include "data/users/passwords.h"
#include "runtime/error.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"

namespace shop {

namespace {

/**
 * Rows for tables that are empty, other fields stay 0 or empty. One row as assignments, or a line for each below the
 * names of its fields. "+" adds a row whenever it is missing. Quotes keep blanks; {…} is worked out below.
 */
constexpr const char* text = R"(
ParameML
    CONTROL NROINIFAC NROINIPRE NROINIDEV NROINIREC NROININC NROININD NROINITRA NROINIDES NROINICAR NROINIAJU = 1
    NROINITRAS NROFACESP NROINIODC NROINISOL NROINIBANCHE NROINIBANDEP NROINIBANND NROINIBANNC NRORETIMP = 1
    CONTADORCAJA CONTCIERREDIA NROPEDCLI NRO_NC_DEV_VENTAS NROPAGOCXP NRO_ND_DEV_COMPRAS NRORETIMPISLR = 1
    NROFAC_CONFIN NRONC_CONFIN NROFAC_CONTRI NRONC_CONTRI CAT1 = 1
    NOMBRE = Empresa para Demostración
    NROINIATRIBUTOS RECONVERSION USACAMPOSADD VERCAMPTEXTADD02 VERCAMPTEXTADD03 VERCAMPTEXTADD04 VERCAMPTEXTADD05 = 0
    ACTIVIDADAUTOMOTRIZ USAOPERACIONES OPEROBLIGA = 0
    IDFISCAL IDFISCAL2 MONEDA NOMBREMONEDA IDIMPUESTO IMPPOR NOMDETDIR1 NOMDETDIR2 NOMDETDIR3 = {country}
    FECCIERRE = {closed month}
    TITPRECIO1 = Mayor
    TITPRECIO2 = Detal
    TITPRECIO3 = Empleado
    DIASVEN = 30
    NOMCAT1 = Departamento
    NOMCAT2 = Grupo
    NOMCAT3 = Linea
    MASKDECCANT = @n-12.2
    PVPMENOR PRECIOVENTAD = 3
    FACTORCONVERSION = 1000
    MULTIPLICA_DIVIDE = *
    NOMBRETABLAADIC = Vehiculos
    NOMCAMPTEX01 = Texto 1
    NOMCAMPTEX02 = Texto 2
    NOMCAMPTEX03 = Texto 3
    NOMCAMPTEX04 = Texto 4
    NOMCAMPTEX05 = Texto 5
    NOMCAMPTEX06 = Texto 6
    NOMCAMPFEC01 = Fecha 1
    NOMCAMPFEC02 = Fecha 2
    NOMCAMPNUM01 = Número 1
    NOMCAMPNUM02 = Número 2
    NOMOBSERV01 = Observación 01
    NOMOBSERV02 = Observación 02
    NOMOBSERV03 = Observación 03
    NOMOBSERV04 = Observación 04
    NOMOBSERV05 = Observación 05
    NOMOBSERV06 = Observación 06
    NOMOBSERV07 = Observación 07
    NOMOBSERV08 = Observación 08
    NOMOBSERV09 = Observación 09
    NOMOBSERV10 = Observación 10
    DESAMP01 DESAMP02 DESAMP03 DESAMP04 DESAMP05 DESAMP06 DESAMP07 DESAMP08 DESAMP09 DESAMP10 = 80
    LNGOBS01 LNGOBS02 LNGOBS03 LNGOBS04 LNGOBS05 LNGOBS06 LNGOBS07 LNGOBS08 LNGOBS09 LNGOBS10 = 60

SecUsuML
    CODUSER = {user}
    CLAVE = {password}
    CLAVEHASH = {never signed in}
    DESCRIP = Usuario Demostracion
    ACCEUSU ACCECON ACCEFOR ACCECIE ACCGAVETA ACCARC ACCFAC ACCCXC ACCCOM ACCCXP ACCBAN ACCAJU ACTCLIENTE = 1
    CREACLIENTE VERESTA VERPRODUCTO REIMPRIMEULT ACTVENDEDOR ACTDEPOSITO ACTPRECIO ACTDESCTOPAR ACTAMPLIAR = 1
    ACTEXISTENCIAS ACTDESCTOGLOBAL ACTCREDITO ACTDIASVENC ACTESPERA ACTPRECIOSER ACTFACEXI ACTFACCXC ACTNDCXC = 1
    ACTNCCXC ACTADECXC ACTPAGCXC ACTGIRCXC ACTIMPCXC ACTFACCXP ACTNDCXP ACTNCCXP ACTADECXP ACTPAGCXP = 1
    ACTGIRCXP ACTIMPCXP ACTNEWPROD ACTDEVVENTAS ACTDEVCOMPRAS ACCREPORTES ACTIMPFAC MODIFPRECIOS MODIFCOSTOS = 1
    MODIFEXIS GIRFAC ACCTWIND ACCCONSULTAS ACCCONSOLIDAR MUESTRARESUMEN VERPRECIOSCONIVA CAMBIARPRECIO = 1
    CAMBIARDEPOSITO ACTDEPOSITOCOM AGREGARBAN MODIFICARBAN ELIMINARBAN ANULARBAN ACCCAJA ELIMINACAJA = 1
    GENERADEP PRODEL HCMACCCONFIGURAR HCMACCCOMUNES HCMACCFACPLA HCMACCCONTRATOS HCMACCFACTURAR = 1
    HCMACCREPORTES HCMACCATENCIONES CARGACLIRAP ACTUALIZACAJA OBSERVACIONFAC MODIFICAVCTOCXC MODIFICAVCTOCXP = 1
    MODIFDESCXC MODIFDESCXP ACTMOVCAJA ACTMOVCAJAFAC VENTAMENOS TRANINVTRASLADOS TRANINVCAR TRANINVDES = 1
    TRANINVCAMBIOPVP TRANINVIMPCARDES FACPRESUPUESTO FACPEDIDOSCLIENTE FACNECLI FACFACTURACION FACREIMPFAC = 1
    FACREIMPNE ACTPVPIVA VENTAMENOSPVP MODIFFEC VERCOSTOINFOVENT VERCIERREDIARIO CAMBIAFECCIERRED = 1
    ACC_DEV_NE_VEN ACC_SOL_PRE_COM ACC_ODC_COM ACC_NE_COM ACC_COM ACC_DEV_NE_COM ACC_IMP_COM ACC_IMP_NE_COM = 1
    ACC_IMP_ETIQ_COM ACCVLMULK ACCNOMULK ACCCONTAB ACCBANCOS ACCPROVEEDORES ACCCLIENTES ACCPRODUCTOS = 1
    VALDIASVENC = 30
    CLIRAPCODZONA = 01
    CLIRAPTIPOCLIENT = Contribuyente
    ZOMMRPTDEFAULT = 130
    PUBLICOPRIV = Basico
    TIPODECITA = 1

VwNomSec (payroll)
    CODUSER = {user}
    CLAVE = {password}
    DESCRIP = USUARIO DE PRUEBA
    NIVEL ACCEUSU ACCEFOTO ACCEDISENIO ACCMANPRES = 1
    FECHA = {today}
    OPCIONMENU = 11111111111111111111111111111

VwNomCse (payroll): CODUSER | CODTIP
    {user} | 1
    {user} | 2
    {user} | 3

ZQCONUSU (accounting)
    CODUSU = {user}
    CLAVEUSU = {password}
    NOMUSU = Usuario Demostracion
    NIVELUSU = 9
    CREACTAS CONTABILIZA REPCTAS REPCOMP REPANALI REPBALCOM REPBALGEN REPGANPER REPOTROS PRESUPUESTO CONCILIACION = 1

TEMPULTDOCUMENTO: CODDOC | CONTROL
    1  | ""
    2  | ""
    3  | ""
    4  | ""
    5  | ""
    6  | ""
    7  | ""
    8  | ""
    9  | ""
    10 | ""

Zonas: CODZON | NOMBRE
    01 | UNICA

TiposTar: CODTAR | NOMBRE | FUNCION
    01 | Visa             | 0
    02 | Master Card      | 0
    03 | American Express | 0
    04 | Débito           | 3
    05 | Depósito         | 2
    06 | Transferencia    | 2
    07 | Cesta Ticket     | 4
    08 | Vales Despenza   | 4
    09 | Vales Restaurant | 4

Operaciones: OPERACIONES
    Directas
    Por Internet
    Por teléfono

Vendedores: CODVEN | NOMBRE
    01 | Ventas Directas

DepartML: CODIGO | NOMBRE | CONTADOR
    01   | Unico            | 0
  + 9999 | Insumos internos | 0

Grupos: GRUPOINV
    Unico

Lineas: LINEAINV
    Unico

Almacen: CODIGO | NOMBRE
    01 | Mostrador
    02 | Almacen 01
    03 | Almacen 02
    04 | Almacen 03
    05 | Almacen 04

EntidadGeo1: NOMBREEGEO1
  + " SELECCIONE"

EntidadGeo2: NOMBREEGEO1 | NOMBREEGEO2
  + " SELECCIONE" | " SELECCIONE"

EntidadGeo3: NOMBREEGEO2 | NOMBREEGEO3
  + " SELECCIONE" | " SELECCIONE"

InventML: CODPRO | CODIGO | DESCRIP1 | CANTEMPAQUE | GRUPOINV | UNIDAD
    01 | 01 | ?Modificable | 1 | Unico | UND

ProCliML: TIPREG | CODIGO | NOMBRE | PRECIO | CODVEN | TIPOCLI | CODZON
  + 1 | .......... | {company} | 0 | 01 | Contribuyente | 01
    1 | 01         | ?Eventual    | 0 | 01 | Contribuyente | 01

TiposDevolucion: CODDEV | NOMBRE
    SINFACTURA | Devolucion sin factura
    MD         | Mercancía dañada
    CI         | Cliente inconforme
    EV         | Error del Vendedor
    EI         | Error en la impresión

TiposMoneda: CODIGO | FACTORCAMBIO
    {currency} | 1

ConceptosRet: CODRET | NOMBRE
    1   | Unico
    1B  | Honorarios profesionales
    2A  | Comisiones mercantiles, venta inmuebles
    2B  | Otras distintas a remuneraciones acesorias
    3C  | Pagados por personas juridicas a otras
    91  | Juegos y apuestas
    92  | Premios de loterias hipodromos,otros
    10  | Premios pagados a propietarios de animales
    11  | Pagos a empresas contratistas
    12  | Alquiler de bienes inmuebles
    13  | Arrendamientos de bienes inmuebles
    14A | Tarjetas de crédito consumo
    14B | Consumo de gasolina en estaciones Serv.
    15  | Gastos de transporte por fletes
    16  | Pago corredores y agentes de seguro
    17  | Pago reparaciones,atencion hosp.
    18  | Adquisición de fondos de comercio
    19A | Serv. de publicidad y propagandas
    19B | Serv. pub. y propag. Emisoras radio
    20  | Enajenación de acciones bolsa
    21  | Enajenación de acciones comercio

ConfigFiscal: CODIGO
    1

TiposImpresora: MODELOIMPFISCAL | NOMBREIMPFISCAL | PAISIMPFISCAL | FABRICANTE
    40 | Carpeta de la que imprime otro programa | Cualquiera | Cualquiera

SecUsuBNotify: TIPOMODULO | NROSUSCRIPCION | EVENTOSUSCRIPCION
    TABLAS  | 1  | Ingreso de un cliente con crédito
    TABLAS  | 2  | Cambio del límite de crédito de un cliente
    TABLAS  | 3  | Cambio del descuento parcial de un cliente
    TABLAS  | 4  | Cambio del descuento global de un cliente
    TABLAS  | 5  | Cambio del tipo de precio de un cliente
    TABLAS  | 6  | Ingreso de un cliente con descuentos
    TABLAS  | 10 | Cambio de precios, utilidades o costos
    COMPRAS | 53 | Devolución de una compra
    COMPRAS | 54 | Devolución de una nota de entrega de proveedor
    VENTAS  | 60 | Venta por encima de un monto
    VENTAS  | 63 | Devolución de una factura
    VENTAS  | 64 | Devolución de una nota de entrega
    VENTAS  | 65 | Resumen diario
    VENTAS  | 66 | Resumen mensual
    CXC     | 71 | Cambio de la fecha de vencimiento de una factura
    BANCOS  | 90 | Cheque o nota de débito por encima de un monto
    BANCOS  | 91 | Cambio del beneficiario de un pago

TipTran: TIPTRAN | NOMBRE | TIPDOC
    CAR        | Cargos al Inventario                       | 1
    DES        | Descargos del Inventario                   | 1
    AJU        | Ajustes al Inventario                      | 1
    TRA        | Traslados del Inventario                   | 1
    PRE        | Cotización a Clientes                      | 1
    FAC        | Facturas Compra - Venta                    | 1
    N/E        | Notas de Entrega Compra - Venta            | 1
    DEVxFAC    | Devolución Facturas Compra - Venta         | 2
    DEVxN/E    | Devolución Notas de Entrega Compra - Venta | 2
    PEDxCLI    | Pedidos de Clientes                        | 1
    FACxESP    | Facturas en Espera sin reserva             | 1
    FACxRES    | Facturas en Espera con reserva             | 1
    N/CxP/A    | Nota de Crédito por Pago Anticipado        | 1
    P/AxFAC    | Pago Factura con Anticipo                  | 2
    PAGxFAC    | Pago o Abono Factura                       | 2
    N/CxGIRO   | Nota de Crédito a Giro (LC)                | 2
    PAGxGIRO   | Pago Giro (LC)                             | 2
    N/D        | Nota de Débito                             | 1
    GIRO       | Giro (LC)                                  | 1
    N/CxFAC    | Nota de Crédito a Factura                  | 2
    PAGxN/D    | Pago Nota de Débito                        | 2
    N/CxN/D    | Nota de Crédito a Nota de Débito           | 2
    P/AxN/D    | Pago Nota de Débito con Anticipo           | 2
    P/AxGIRO   | Pago Giro (LC)con Anticipo                 | 2
    N/DxP/A    | Nota de Débito por Pago Anticipado         | 1
    PED        | Pedidos(Ordene de Compra) a Proveedores    | 1
    N/C        | Notas de Crédito                           | 1
    N/DxFAC    | Nota de Débito a Factura                   | 2
    PAGxN/C    | Pago a Nota de Crédito                     | 2
    N/DxN/C    | Nota de Débito a Nota de Crédito           | 2
    N/DxGIRO   | Nota de Débito a Giro (LC)                 | 2
    N/CxIMP    | Nota de Crédito retención impuesto         | 2
    N/DxIMP    | Nota de Débito retención impuesto          | 2
    SOL        | Solicitud de precios a proveedor           | 1
    N/CxRETIMP | Nota de Crédito ret. sobre impuesto        | 2
    N/DxRETIMP | Nota de Débito ret. sobre impuesto         | 2
)";

// One row to add, as column numbers with the text told for each. Marks such as {user} stay
// unresolved here, so parsing needs neither database nor session.
struct Row {
    std::vector<std::pair<int, std::string>> fields;
    // Set by "+": the row is added even if the table already holds others.
    bool always = false;
};
// What one heading and the indented lines below it say about a table.
struct Rows {
    const qv::Table* table = nullptr;
    std::string program;  // only while the station names the folder of this outside program
    // Stays empty when the heading names no fields, which is how take knows that assignments
    // follow.
    std::vector<int> columns;
    std::vector<Row> rows;
};

// Strips the blanks around a part and then one pair of quotes. The quoted " SELECCIONE" thus keeps
// its leading blank, which puts it ahead of other names in a sorted list.
std::string trimmed(const std::string& part) {
    const std::size_t begin = part.find_first_not_of(' ');
    if (begin == part.npos) return "";
    std::string value = part.substr(begin, part.find_last_not_of(' ') + 1 - begin);
    // The last character is dropped together with the first, so a value that begins with a quote
    // must also end with one.
    if (value.size() > 1 && value.front() == '"') value = value.substr(1, value.size() - 2);
    return value;
}

std::vector<std::string> split(const std::string& line, char at) {
    std::vector<std::string> parts;
    std::istringstream in(line);
    // Between names several blanks count as one, so empty parts are dropped. Between bars an empty
    // part is kept, or the values after it would slip one column to the left.
    for (std::string part; std::getline(in, part, at);)
        if (at != ' ' || !part.empty()) parts.push_back(trimmed(part));
    return parts;
}

int columnOf(const qv::Table& table, const std::string& name) {
    const int column = table.column(name);
    // A misspelt name in the text above stops the parsing, before anything is written to a
    // database.
    if (column < 0) throw std::logic_error(std::string(table.name) + " has no field " + name);
    return column;
}

/** Parses a heading of the first rows, such as "VwNomCse (payroll): CODUSER | CODTIP". */
Rows heading(const std::string& line) {
    Rows rows;
    // Without a colon find returns npos, and min turns that into the length of the line. The whole
    // line then holds the table and perhaps its program, and no columns are read.
    const std::size_t end = std::min(line.find(':'), line.size());
    const std::vector<std::string> words = split(line.substr(0, end), ' ');
    rows.table = qv::findTable(words[0]);
    if (!rows.table) throw std::logic_error("no table " + words[0]);
    if (words.size() > 1) rows.program = words[1];
    if (end == line.size()) return rows;
    for (const std::string& name : split(line.substr(end + 1), '|'))
        rows.columns.push_back(columnOf(*rows.table, name));
    return rows;
}

// Adds one indented line to the heading it stands under, as assignments or as a row of values,
// depending on whether the heading named columns.
void take(Rows& rows, const std::string& line) {
    if (rows.columns.empty()) {
        // The first equals sign with a blank on each side divides the line, so each line of
        // assignments must have one.
        const std::size_t equals = line.find(" = ");
        // All assignments under a heading go into one and the same row, which the first of them
        // creates.
        if (rows.rows.empty()) rows.rows.emplace_back();
        // Each name on the left gets the value on the right: "PVPMENOR PRECIOVENTAD = 3" sets both
        // fields to 3.
        for (const std::string& name : split(line.substr(0, equals), ' '))
            rows.rows[0].fields.emplace_back(columnOf(*rows.table, name), trimmed(line.substr(equals + 3)));
        return;
    }
    Row row;
    row.always = line.starts_with("  +");
    // The first four characters are the indentation, with or without the mark. From "  + 9999 |
    // Insumos internos | 0" the values 9999, Insumos internos and 0 remain.
    const std::vector<std::string> values = split(line.substr(4), '|');
    // Values go to columns by position. A line may have fewer of them than the heading has names,
    // but not more, since each needs a column at its index.
    for (std::size_t i = 0; i < values.size(); ++i) row.fields.emplace_back(rows.columns[i], values[i]);
    rows.rows.push_back(std::move(row));
}

// Keeps the order of the text, which is also the order of insertion. ParameML has to precede
// ProCliML and TiposMoneda, whose {company} and {currency} may read the company back.
std::vector<Rows> read() {
    std::vector<Rows> all;
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        // The raw text begins with a line break, so its first line is empty, like those between
        // the tables.
        if (line.empty()) continue;
        // An indented line belongs to the latest heading, so the text has to start with a heading.
        if (line[0] == ' ')
            take(all.back(), line);
        else
            all.push_back(heading(line));
    }
    return all;
}

// Gives the value for one of the nine ParameML fields marked {country}. With the code 507, IMPPOR
// becomes 7.00 and NOMDETDIR1 becomes "Provincia:". A field that is newly given this mark needs an
// entry here, since at throws for an unknown one.
qv::Value ofCountry(const std::string& field) {
    const Country& country = countryOf(qv::clip(dct->paislicencia.str()));
    const std::map<std::string, const char*> values = {
        {"IDFISCAL", country.taxId},       {"IDFISCAL2", country.taxId2},     {"MONEDA", country.currency},
        {"IDIMPUESTO", country.tax},       {"IMPPOR", country.taxRate},       {"NOMBREMONEDA", country.currencyName},
        {"NOMDETDIR1", country.levels[0]}, {"NOMDETDIR2", country.levels[1]}, {"NOMDETDIR3", country.levels[2]}};
    return values.at(field);
}

// Reads the stored company instead of the session's copy, because at a first start the row was
// inserted moments ago in the same transaction.
ParameML companyNow() {
    ParameML par;
    par.control = 1;
    qv::get(par);
    return par;
}

// Works out a mark or passes plain text on as it is. The whole value must equal the mark: one that
// stands within a longer text is stored literally. The map is built once but holds functions, so
// dates and company fields are determined anew for each row.
qv::Value valueOf(const std::string& told, const std::string& field) {
    static const std::map<std::string, std::function<qv::Value(const std::string&)>> values = {
        {"{country}", ofCountry},
        {"{currency}",
         [](auto&) {
             const Country& country = countryOf(qv::clip(dct->paislicencia.str()));
             // A country without a code for the table of factors gets the currency that stands in
             // the company record.
             return *country.factorCode ? qv::Value(country.factorCode) : qv::Value(companyNow().moneda);
         }},
        {"{company}", [](auto&) { return qv::Value(companyNow().nombre); }},
        {"{today}", [](auto&) { return qv::Value(qv::Date::today()); }},
        {"{closed month}",
         [](auto&) {
             const qv::Date today = qv::Date::today();
             // The day before the first of this month is the last day of the previous one: any day
             // in March gives the end of February, and January leads back to 31 December. The
             // current month is thereby the first one still open.
             return qv::Value(qv::Date(today.year(), today.month(), 1) - 1);
         }},
        {"{user}", [](auto&) { return qv::Value(firstUser().code); }},
        {"{password}", [](auto&) { return qv::Value(firstUser().password); }},
        {"{never signed in}", [](auto&) { return qv::Value(neverSignedIn); }},
    };
    const auto found = values.find(told);
    return found == values.end() ? qv::Value(told) : found->second(field);
}

// Fetches one row at most instead of counting, so the answer costs little on a large table too.
bool isEmpty(const qv::Table& table) {
    qv::Statement& any = qv::connectionOf(table).prepared("SELECT 1 FROM " + qv::sql::name(table) + " LIMIT 1");
    any.run();
    std::int32_t one = 0;
    const bool some = any.next({one});
    any.close();
    return !some;
}

// Tables without a program in their heading are always wanted. Those of payroll and accounting
// count only while the session has a path to that program's data; otherwise they are neither asked
// about nor filled.
bool installed(const std::string& program) {
    if (program == "(payroll)") return !glo->rutadatosnomina.empty();
    if (program == "(accounting)") return !dct->rutadatoscontab.empty();
    return true;
}

bool exists(const qv::Record& row) {
    const std::unique_ptr<qv::Record> stored = row.table().make();
    // Looks with a copy, because get fills the record it is given from the stored row and would
    // overwrite the values that are about to be inserted.
    qv::copyFields(row, *stored);
    return qv::get(*stored);
}

// Adds what one table lacks: all its rows if it is empty, otherwise just the "+" rows that are
// missing. A DepartML with nothing but department 01 gets 9999; one that holds other departments
// but not 01 does not get 01 back.
void add(const Rows& rows) {
    if (!installed(rows.program)) return;
    // Determined once before the loop. Asked again after the first insert, the table would no
    // longer be empty and its remaining rows would be left out.
    const bool empty = isEmpty(*rows.table);
    for (const Row& row : rows.rows) {
        if (!empty && !row.always) continue;
        const std::unique_ptr<qv::Record> record = rows.table->make();
        for (const auto& [column, value] : row.fields)
            record->field(column).write(valueOf(value, rows.table->columns[static_cast<std::size_t>(column)].name));
        // In an empty table the search for the row is spared.
        if (empty || !exists(*record)) qv::insert(*record);
    }
}

/** " WHERE …" for the primary key of a row, whose values are all written out above. */
std::string byKey(const qv::Table& table, const Row& row, qv::Dialect dialect, qv::sql::Values& values) {
    std::string condition;
    for (const auto& [column, value] : row.fields) {
        // Fields outside the primary key are passed over, so a "+" row that the owner has since
        // edited still counts as present.
        if (!std::ranges::count(table.primary()->parts, column, &qv::KeyPart::column)) continue;
        condition += (condition.empty() ? " WHERE " : " AND ") + qv::sql::ordered(table, column, dialect) + "=" +
                     qv::sql::place(table, column, dialect);
        // The values are bound in the order in which their places were appended to the condition.
        // The told text is used without valueOf, so the key of a "+" row may not contain a mark
        // such as {user}.
        values.add(table.columns[static_cast<std::size_t>(column)], qv::Value(value));
    }
    // This part starts with AND, so the row must give at least one key field to open the WHERE.
    if (const std::string present = qv::sql::present(table, *table.primary(), dialect); !present.empty())
        condition += " AND " + present;
    return condition;
}

/** Whether the shop's database has all its first rows, as at every start but the first. This is one round trip. */
bool isComplete(const std::vector<Rows>& all, qv::Connection& business) {
    // A condition that is true from the start lets each one after it begin with AND.
    std::string conditions = "1=1";
    qv::sql::Values values;
    for (const Rows& rows : all) {
        // The station's tables are in another database, which this connection cannot ask;
        // firstRows handles them separately.
        if (rows.table->place == qv::Place::station || !installed(rows.program)) continue;
        const std::string any = " AND EXISTS(SELECT 1 FROM " + qv::sql::name(*rows.table);
        // For a table without "+" rows it is enough that any row exists, so first rows that the
        // owner deleted or replaced do not make the database incomplete.
        conditions += any + ")";
        for (const Row& row : rows.rows)
            if (row.always) conditions += any + byKey(*rows.table, row, business.dialect(), values) + ")";
    }
    // CASE makes the answer exactly one row with 1 or 0, whatever the tables hold.
    qv::Statement& question = business.prepared("SELECT CASE WHEN " + conditions + " THEN 1 ELSE 0 END");
    question.run(values);
    std::int32_t complete = 0;
    question.next({complete});
    question.close();
    return complete;
}

/**
 * A lock that keeps other stations from adding first rows. SQLite needs none, since one transaction writes at a time.
 */
class Turn {
  public:
    explicit Turn(qv::Connection& connection) : connection_(connection) {
        // GET_LOCK waits up to 60 seconds and gives 1 once the lock is held. Its names apply to
        // the whole server, so the database's name is made part of it; otherwise shops on one
        // server would wait for each other.
        if (connection.dialect() == qv::Dialect::mariadb && !ask("GET_LOCK(CONCAT(DATABASE(),'.inicio'),60)"))
            throw qv::Error("Otra estación está preparando la base de datos. Intente de nuevo en un momento.");
    }
    // The lock belongs to the connection and not to a transaction, so a commit does not free it
    // and it must be released here. An exception that left a destructor would end the program,
    // hence the catch.
    ~Turn() {
        try {
            if (connection_.dialect() == qv::Dialect::mariadb) ask("RELEASE_LOCK(CONCAT(DATABASE(),'.inicio'))");
        } catch (const qv::DbError&) {
            return;  // a lost connection has released it
        }
    }
    // A copy would release the same lock a second time.
    Turn(const Turn&) = delete;

  private:
    bool ask(const std::string& question) {
        qv::Statement& statement = connection_.prepared("SELECT " + question);
        statement.run();
        std::int32_t answer = 0;
        statement.next({answer});
        statement.close();
        // GET_LOCK gives 0 when the time runs out and NULL on an error; answer then is not 1, and
        // the constructor throws.
        return answer == 1;
    }
    qv::Connection& connection_;
};

}  // namespace

void firstRows() {
    // The text is parsed at the first call and kept, since it is constant.
    static const std::vector<Rows> all = read();
    const auto addAll = [](bool station) {
        for (const Rows& rows : all)
            if ((rows.table->place == qv::Place::station) == station) add(rows);
    };
    qv::Connection& business = qv::connectionOf(ParameML::description());
    if (!isComplete(all, business)) {
        // Taken before the transaction begins and released after it has ended, so the next station
        // sees the committed rows. A station that had to wait here needs no second isComplete: add
        // tests each table again and inserts nothing that has arrived meanwhile.
        const Turn turn(business);
        qv::inTransaction(business, [&] { addAll(false); });
    }
    // Without a station database its rows are skipped. No Turn is taken here, and add itself finds
    // out what is missing.
    if (qv::Connection* station = qv::stores().station) qv::inTransaction(*station, [&] { addAll(true); });
}

}  // namespace shop
