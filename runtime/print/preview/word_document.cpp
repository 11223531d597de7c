/*
 * Builds an ODT file in memory, with one full-page picture for each chosen page. Each pass of the
 * loop in document stores a PNG in the Zip and adds a piece to five strings of XML, which are
 * written once all pages are done. The position in the output ties the pieces together: paragraph
 * style P1 names master page M1, which names layout L1. Zip keeps the archive and its index apart
 * until end joins them.
 */
#include <zlib.h>

#include "runtime/print/preview/paint.h"

namespace print {
namespace {

constexpr double dotsPerInch = 200;

/** An uncompressed zip file. Its pictures are compressed already. */
class Zip {
  public:
    // Sizes and offsets are kept in 32 bits and the count is written in 16, so the archive must
    // stay below 4 GB and 65536 entries.
    void add(const std::string& name, std::string_view data) {
        const auto sum = static_cast<std::uint32_t>(
            crc32(0, reinterpret_cast<const Bytef*>(data.data()), static_cast<uInt>(data.size())));
        const auto size = static_cast<std::uint32_t>(data.size());
        // These fields are the same in the file's own header and in the index, so they are built
        // once for both.
        std::string entry;
        put(entry, 2, {20, 0, 0, 0, 0x21});  // version, flags, stored, no time, the first day there is
        put(entry, 4, {sum, size, size});
        put(entry, 2, {static_cast<std::uint32_t>(name.size()), 0});
        put(index_, 4, {0x02014b50});
        put(index_, 2, {20});
        index_ += entry;
        put(index_, 2, {0, 0, 0});
        // The entry's offset, which must be taken before its header is appended to out_.
        put(index_, 4, {0, static_cast<std::uint32_t>(out_.size())});
        index_ += name;
        put(out_, 4, {0x04034b50});
        out_.append(entry).append(name).append(data);
        ++count_;
    }
    // Call this once, after the last add: it moves the archive out.
    std::string end() {
        const auto start = static_cast<std::uint32_t>(out_.size());
        out_ += index_;
        put(out_, 4, {0x06054b50, 0});
        put(out_, 2, {count_, count_});
        put(out_, 4, {static_cast<std::uint32_t>(index_.size()), start});
        put(out_, 2, {0});
        return std::move(out_);
    }

  private:
    static void put(std::string& out, int bytes, std::initializer_list<std::uint32_t> values) {
        // Lowest byte first, as zip requires: 0x04034b50 becomes 50 4b 03 04, which starts with
        // the letters PK.
        for (const std::uint32_t value : values)
            for (int i = 0; i < bytes; ++i) out += static_cast<char>(value >> 8 * i);
    }
    std::string out_, index_;
    std::uint32_t count_ = 0;
};

// Cuts to tenths: 21590 becomes 215.9mm and 27945 becomes 279.4mm. The value must not be negative.
std::string mm(int hundredths) {
    return std::to_string(hundredths / 100) + "." + std::to_string(hundredths / 10 % 10) + "mm";
}

constexpr const char* heading = R"(<?xml version="1.0" encoding="UTF-8"?>)";
constexpr const char* spaces =
    R"( xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0" xmlns:style="urn:oasis:names:tc:opendocument:xmlns:style:1.0" xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0" xmlns:draw="urn:oasis:names:tc:opendocument:xmlns:drawing:1.0" xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0" xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0" xmlns:xlink="http://www.w3.org/1999/xlink" office:version="1.2">)";

}  // namespace

std::string document(const Pages& pages, const std::vector<std::size_t>& only,
                     const std::function<bool(std::size_t done, std::size_t all)>& goOn) {
    // The page count is taken once, so pages added later are not included. Numbers in only keep
    // their order, and a repeated one gives another page.
    const std::vector<std::size_t> numbers = only.empty() ? pageRange({}, pages.size()) : only;
    Zip zip;
    // Must be the first entry and uncompressed, so that programs can tell the type from the file's
    // first bytes.
    zip.add("mimetype", "application/vnd.oasis.opendocument.text");
    std::string files, layouts, masters, styles, body;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        // Asked before each page, so it first hears 0 done, and the end of the last page is not
        // reported.
        if (goOn && !goOn(i, numbers.size())) return {};
        const Page& page = pages[numbers[i]];
        const std::string n = std::to_string(i + 1), picture = "Pictures/" + n + ".png";
        // The X holds the place of a prefix that sized puts in: "svg" gives svg:width="210.0mm"
        // svg:height="297.0mm".
        const std::string size = mm(page.width) + "\" X:height=\"" + mm(page.height) + "\"";
        const auto sized = [&](const char* space) {
            std::string text = std::string(space) + ":width=\"" + size;
            return text.replace(text.find("X:"), 1, space);
        };
        zip.add(picture, smallPng(pages, numbers[i], dotsPerInch));
        files += "<manifest:file-entry manifest:full-path=\"" + picture + "\" manifest:media-type=\"image/png\"/>";
        std::string paper = sized("fo");
        // The second find sees the text as the first replacement left it, an order that C++
        // guarantees since C++17.
        paper.replace(paper.find("fo:width"), 8, "fo:page-width").replace(paper.find("fo:height"), 9, "fo:page-height");
        layouts += "<style:page-layout style:name=\"L" + n + "\"><style:page-layout-properties " + paper +
                   " fo:margin=\"0mm\"/></style:page-layout>";
        masters += "<style:master-page style:name=\"M" + n + "\" style:page-layout-name=\"L" + n + "\"/>";
        // A paragraph whose style names a master page starts a new page, so no page breaks are
        // written.
        styles +=
            "<style:style style:name=\"P" + n + "\" style:family=\"paragraph\" style:master-page-name=\"M" + n + "\"/>";
        body += "<text:p text:style-name=\"P" + n +
                "\"><draw:frame draw:style-name=\"F\" text:anchor-type=\"paragraph\" " + sized("svg") +
                " svg:x=\"0mm\" svg:y=\"0mm\"><draw:image xlink:href=\"" + picture +
                "\" xlink:type=\"simple\"/></draw:frame></text:p>";
    }
    // Shared by all pictures: it measures their position from the page's edges, not from the
    // paragraph they are anchored to.
    const std::string frame =
        R"(<style:style style:name="F" style:family="graphic"><style:graphic-properties style:wrap="run-through" style:run-through="background" style:vertical-pos="from-top" style:vertical-rel="page" style:horizontal-pos="from-left" style:horizontal-rel="page"/></style:style>)";
    zip.add("content.xml", std::string(heading) + "<office:document-content" + spaces + "<office:automatic-styles>" +
                               frame + styles + "</office:automatic-styles><office:body><office:text>" + body +
                               "</office:text></office:body></office:document-content>");
    zip.add("styles.xml", std::string(heading) + "<office:document-styles" + spaces + "<office:automatic-styles>" +
                              layouts + "</office:automatic-styles><office:master-styles>" + masters +
                              "</office:master-styles></office:document-styles>");
    zip.add(
        "META-INF/manifest.xml",
        std::string(heading) +
            R"(<manifest:manifest xmlns:manifest="urn:oasis:names:tc:opendocument:xmlns:manifest:1.0" manifest:version="1.2"><manifest:file-entry manifest:full-path="/" manifest:media-type="application/vnd.oasis.opendocument.text"/><manifest:file-entry manifest:full-path="content.xml" manifest:media-type="text/xml"/><manifest:file-entry manifest:full-path="styles.xml" manifest:media-type="text/xml"/>)" +
            files + "</manifest:manifest>");
    return zip.end();
}

}  // namespace print
