#pragma once

/**
 * Fiscal printers. Each function takes one request and gives one answer, both Windows-1252; `addons/request/request.h`
 * writes the requests. An answer begins with 1 (done) or 0 (not done, with the reason in its last field) and stays valid
 * until the same thread's next call. Calls wait for each other, and each ends within the time-outs of its steps.
 */
extern "C" {

const char* _IfStatusFiscal(const char* request);         // 1|last number|printer's serial|text
const char* _IfImprimirFactura(const char* request);      // 1|number|text
const char* _IfImprimirDocNoFiscal(const char* request);  // 1|text
const char* _IfReportesFiscales(const char* request);     // 1|text

/** Where KelbAdds.ini and what the printers remember lie, in UTF-8; the working folder until told. */
void _IfCarpeta(const char* folder);
}
