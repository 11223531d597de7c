#pragma once

/** Prices and stock of one product after the other, while a customer asks. */
void ConsultaPRECIOS_Frm();
