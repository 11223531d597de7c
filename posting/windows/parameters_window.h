#pragma once

namespace shop::posting {

/** Edits the accounting folders and the company's default accounts. True: they were stored. */
bool PARAMETROSCONSOLIDAR();

}  // namespace shop::posting
