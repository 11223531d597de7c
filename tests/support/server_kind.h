#pragma once

namespace tests {

/** Whether the shared server is a MySQL, as in "./test mysql". */
bool onMysql();

}  // namespace tests
