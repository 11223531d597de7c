#pragma once

struct ProCliML;

/** What a customer owes, by age, with the documents of each age. */
void Saldos(const ProCliML& pro);
