#pragma once

/**
 * Fiscal printers and the electronic-invoice service. Each function takes one request and gives one answer, both
 * Windows-1252; `addons/request/` writes the requests. An answer stays valid until the same thread's next call.
 *
 * A printer's answer begins with 1 (done) or 0 (not done, with the reason in its last field); that of a receipt also with
 * 2, when nobody knows whether it was printed: then the next number that the printer tells decides. Its calls wait for each
 * other, and each ends within the time-outs of its steps. The service's answer begins with the service's code, or with
 * -1 when there was none: then nobody knows whether it took the document, and its status has to be asked.
 */
extern "C" {

const char* _IfStatusFiscal(const char* request);         // 1|last number of this till|printer's serial|text
const char* _IfImprimirFactura(const char* request);      // 1|number|text
const char* _IfImprimirDocNoFiscal(const char* request);  // 1|text
const char* _IfReportesFiscales(const char* request);     // 1|text

// 105: the service does not know the number. Identifier and date follow where it tells them.
const char* _feEstatusFactura(const char* request);      // code|text
const char* _feFacturaElectronica(const char* request);  // 200|identifier|date time|result|message|number

/**
 * Where KelbAdds.ini and what the printers remember lie, in UTF-8; the working folder until told. The file can hold
 *   Carpeta=            the folder of printer family 40
 *   SegundosConexion=10, SegundosRespuesta=30   how long the electronic-invoice service may take
 *   Falla=, Serie=, Demora=1000, Espera=5000    of the simulated printer, family 255: see addons/simulated.cpp
 */
void _IfCarpeta(const char* folder);
}
