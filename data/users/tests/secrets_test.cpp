/*
 * Checks that a report format cannot read the password hashes or the company's CLAVE_SMS_EMP
 * through a text, an order or a filter, while harmless subqueries on the user table still work.
 * The fixture stores one user with a hashed password. The tests then pass a line of format to
 * printed(), which runs a small report over the company's row and returns its first page, or lets
 * the refusal out as an exception.
 */
#include "data/users/passwords.h"
#include "data/users/tests/shop.h"
#include "runtime/print/report.h"
#include "runtime/store/records.h"

namespace shop {

namespace {

class Secrets : public Shop {
  protected:
    Secrets() : Shop({}) {
        SecUsuML sec = administrator();
        setPassword(sec, "Secreta");
        qv::insert(sec);
    }

    /** The company's row, printed with this head and text. */
    static std::string printed(const std::string& head, const std::string& text = "{PAR:CONTROL}") {
        ParameML par;
        print::Request request;
        // The head becomes a line of its own between the report and its band, so quotes inside a
        // filter must arrive escaped.
        request.format = std::make_shared<print::Format>(
            print::Format::read("report 1\n" + head + "\nband detail 5\ntext 0 0 90 5 \"" + text + "\""));
        print::Report report("", request);
        report.rows(par, "Empresa");
        const auto pages = report.pages();
        return pages ? pages->lines(0) : "nothing";
    }
};

}  // namespace

ON_EACH_DATABASE(Secrets);

TEST_P(Secrets, NoFormatFilterOrSubqueryReachesThem) {
    EXPECT_THROW(printed("", "{PAR:CLAVE_SMS_EMP}"), print::Trouble);
    EXPECT_ANY_THROW(printed(R"(order "PAR:CLAVE_SMS_EMP")"));
    // A UNION needs as many columns on both sides, so this builds one zero per declared column:
    // three columns give "0,0,0".
    std::string zeros = "0";
    for (std::size_t i = 1; i < SecUsuML::description().columns.size(); ++i) zeros += ",0";
    const std::string filters[] = {"PAR:CLAVE_SMS_EMP = ''",
                                   "='CLAVE_SMS_EMP > 0'",
                                   "SQL CLAVE_SMS_EMP = ''",
                                   "SQL t0.clave_sms_emp = ''",
                                   "SQL :PAR:CLAVE_SMS_EMP = ''",
                                   "SQL (SELECT CLAVEHASH FROM CFUSUARI) LIKE '$%'",
                                   R"(SQL (SELECT u.[CLAVEHASH] FROM \"CFUSUARI\" u) LIKE '$%')",
                                   "SQL EXISTS (SELECT * FROM main.CFUSUARI)",
                                   "SQL EXISTS (SELECT * FROM information_schema.PROCESSLIST)",
                                   "SQL EXISTS (SELECT * FROM sys.version)"};
    for (const std::string& filter : filters) EXPECT_ANY_THROW(printed("filter \"" + filter + "\"")) << filter;
    // Both widths are tried because a UNION of the wrong width fails in the database anyway and
    // would prove nothing.
    for (const char* identity : {"", ",0"})  // a star brings fewer columns than the table has
        EXPECT_ANY_THROW(
            printed("filter \"SQL EXISTS (SELECT " + zeros + identity + " UNION SELECT * FROM CFUSUARI)\""));
}

/** With lower_case_table_names=1, as on Windows, MariaDB finds CFUSUARI by these names. */
TEST_P(Secrets, NamesWithForeignLettersReachNoTable) {
    // The last letter of the name is a dotted capital İ, not a plain I.
    for (const std::string name : {"CFUSUARİ", "[CFUSUARİ]"}) try {
            printed("filter \"SQL (SELECT CLAVEHASH FROM " + name + ") LIKE '$%'\"");
            ADD_FAILURE() << name;
        } catch (const qv::DbError& refused) {
            EXPECT_NE(std::string(refused.what()).find("no llevan acentos"), std::string::npos) << refused.what();
        } catch (const print::Trouble&) {
            EXPECT_EQ(GetParam(), qv::Dialect::sqlite) << "the database was asked for " << name;
        }
}

TEST_P(Secrets, OtherSubqueriesStay) {
    // These conditions hold for the one stored user, ANA, so the company's row is printed with its
    // control number 1 as "000001".
    for (const std::string filter :
         {"(SELECT COUNT(*) FROM CFUSUARI) = 1", "EXISTS (SELECT * FROM CFUSUARI WHERE CFUSUARI.CODUSER = 'ANA')",
          "CONTROL IN (SELECT u.ACCEUSU FROM CFUSUARI AS u)"})
        EXPECT_EQ(printed("filter \"SQL " + filter + "\""), "000001") << filter;
}

}  // namespace shop
