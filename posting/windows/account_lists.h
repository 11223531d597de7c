#pragma once

/** The lists in which the rows of six masters get their accounts. They add no row and delete none. */
namespace shop::posting {

void Clientes_Consolida();
void Proveedores_Consolida();
void Vendedores_Consolida();
void Servidores_Consolida();
void Servicios_Consolida();
void Categoria1consolidar_Brw();

}  // namespace shop::posting
