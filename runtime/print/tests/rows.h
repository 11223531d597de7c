/*
 * Runs a format over rows held in memory, without a database. pages() declares four variables to
 * the report and a reader that puts the next row of the vector into them at each call; printed()
 * turns the pages into one line that a test can compare.
 */
#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "runtime/print/report.h"

/** Rows from a vector, and pages read back as one line: "[A]|1|2/[A+]|3" has two pages. */
struct Lines {
    struct Row {
        std::string zona;
        int numero;
        qv::Number importe;
        std::string nota = {};
    };
    std::vector<Row> rows;

    /* Puts "report 1" in front, so the tests write only what follows it. */
    static print::Request requestOf(std::string_view format) {
        print::Request request;
        request.format = std::make_shared<print::Format>(print::Format::read("report 1\n" + std::string(format)));
        return request;
    }

    std::shared_ptr<const print::Pages> pages(std::string_view format, int columns = 0) {
        print::Request request = requestOf(format);
        request.columns = columns;
        /* The report reads through these variables, so they have to live until its pages are made. */
        qv::Text<60> zona;
        std::int32_t numero = 0;
        qv::Decimal<2> importe;
        qv::Text<2000> nota;
        print::Report r("", request);
        r.variable("ZONA", zona, "Zona").variable("NUMERO", numero, "Número").variable("IMPORTE", importe, "Importe");
        r.variable("NOTA", nota, "Nota");
        std::size_t at = 0;
        r.rows([&] {
            /* False ends the rows; with an empty vector that is the first call. */
            if (at == rows.size()) return false;
            zona = rows[at].zona, numero = rows[at].numero, importe = rows[at].importe, nota = rows[at].nota;
            ++at;
            return true;
        });
        return r.pages();
    }

    std::string printed(std::string_view format) {
        const auto made = pages(format);
        if (!made) return "nothing";
        std::string all;
        for (std::size_t page = 0; page < made->size(); ++page) {
            std::string lines = made->lines(page);
            for (char& c : lines)
                if (c == '\n') c = '|';
            all += (page ? "/" : "") + lines;
        }
        return all;
    }
};
