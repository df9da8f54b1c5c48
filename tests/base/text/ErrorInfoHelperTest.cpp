/*
 * Checks the text that belongs to an error code. A sample from different ranges of numbers is
 * compared with its exact text, and codes without one must give a common fallback.
 */
#include "base/text/ErrorInfoHelper.h"

#include <gtest/gtest.h>

#include <type_traits>

using namespace quenor;

// Checked by the compiler: a helper that could be copied would stop the build.
static_assert(!std::is_copy_constructible_v<ErrorInfoHelper> && !std::is_copy_assignable_v<ErrorInfoHelper>);

TEST(ErrorInfoHelper, TellsEveryGroupOfCodes) {
    // Texts are compared byte for byte, with their double and trailing blanks. The escaped pair in
    // one of them is not UTF-8, so it must not be converted.
    const struct {
        int code;
        const char* text;
    } cases[] = {{-2, "There is no enough memory available for allocating."},
                 {-652, "General SOAP invoking error."},
                 {-406, "Command version is incorrect."},
                 {-234, "Failed to create data packet "},
                 {-235, "Error occurred while analyzing RTP extend field\xA3\xBBRTP extend header error."},
                 {-238, "Socket send again  without clog"},
                 {-155, "Error occurred when writing data to USB."},
                 {-311, "Recordset is empty"},
                 {-501, "It's an unexpected response."},
                 {-725, "File seek failed."},
                 {-753, "It is record invalid date."},
                 {-768, "No record directory is usable."}};
    for (const auto& c : cases) EXPECT_EQ(ErrorInfoHelper().formatErrorInfo(c.code), c.text);
    // The sign counts: -2 has a text, 2 has none. -754 lies right behind a known code.
    for (int code : {0, -1, -21, -111, -219, -554, -608, -754, 2}) {
        EXPECT_EQ(ErrorInfoHelper().formatErrorInfo(code), "Unknown Error.") << code;
    }
}
