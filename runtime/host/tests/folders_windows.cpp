/*
 * Checks that find joins a relative path to its base, takes only the drive for a leading
 * backslash, leaves full and network paths alone, and resolves ".." within a shared folder.
 */
#include <gtest/gtest.h>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"

TEST(Folders, KeepTheirDriveOrComputer) {
    const struct {
        const char *stored, *base, *full;
    } cases[] = {{"Fotos\\", "C:\\Tienda", "C:\\Tienda\\Fotos"},
                 {"\\Fotos", "D:\\Tienda", "D:\\Fotos"},
                 {"E:/Año/x.jpg", "C:\\Tienda", "E:\\Año\\x.jpg"},
                 {"\\\\caja1\\Fotos\\x.jpg", "C:\\Tienda", "\\\\caja1\\Fotos\\x.jpg"},
                 {"..\\Imagenes", "\\\\caja1\\Tienda\\Quorvis", "\\\\caja1\\Tienda\\Imagenes"}};
    for (const auto& one : cases) EXPECT_EQ(host::fromPath(host::find(one.stored, host::toPath(one.base))), one.full);
}
