/*
 * Checks the string class against UTF-8 bytes: the way in and back, the filling of buffers that
 * are too small, and comparison. Lengths are counted in characters, buffer sizes in bytes.
 */
#include <gtest/gtest.h>

#include "platform/framework/base/text.h"

TEST(Texts, SurviveTheWayThroughBytes) {
    struct Row {
        char const* bytes;
        int characters;
    };
    // Bytes that form no valid character count one by one and still come back unchanged: "cut
    // \xE9\x9D" has four good characters and two stray bytes, which makes 6.
    for (Row const& row : {Row{"plain", 5}, Row{"Größe", 5}, Row{"面と辺", 3}, Row{"\xF0\x9F\x94\xA7", 1}, // four bytes
                           Row{"a\xFFz", 3}, Row{"cut \xC3", 5}, Row{"cut \xE9\x9D", 6}, // broken ones
                           Row{"\xC0\xAF", 2}, Row{"\xED\xA0\x80", 3}, Row{"\xF4\x90\x80\x80", 4}, Row{"", 0}}) {
        VORNString const text(row.bytes);
        EXPECT_EQ(text.length(), row.characters) << row.bytes;
        EXPECT_STREQ(VORNStringAsciiCharUtil(text), row.bytes);
        // The size has room for the closing zero: "Größe" takes 7 bytes, so 8.
        EXPECT_EQ(text.getConvertToMBCSSize(), static_cast<int>(std::string(row.bytes).size()) + 1);
    }
    EXPECT_TRUE(VORNString(static_cast<char const*>(nullptr)).isEmpty());
}

TEST(Texts, FillASmallBufferWithWholeCharacters) {
    VORNString const text("aößb");
    char buffer[7] = "xxxxxx";
    EXPECT_EQ(text.convertToMBCS(buffer, 5), VORN_E_INVALID_ARGUMENT);
    EXPECT_STREQ(buffer, "aö"); // two more bytes would leave no room for the end
    EXPECT_EQ(text.convertToMBCS(buffer, 7), VORN_S_OK);
    EXPECT_STREQ(buffer, "aößb");
    EXPECT_EQ(text.convertToMBCS(buffer, 0), VORN_E_INVALID_ARGUMENT);
}

TEST(Texts, CompareByCharacter) {
    EXPECT_LT(VORNString("a").compareTo("ab"), 0);
    // Order goes by character code, where ä lies behind z, and not by any language's alphabet.
    EXPECT_GT(VORNString("ä").compareTo("z"), 0);
    EXPECT_EQ(VORNString("a").append(L'b').compareTo(L"ab"), 0);
    EXPECT_FALSE(VORNString("Ab").equals("ab"));
    EXPECT_TRUE(VORNCompareUtil::isEqual(nullptr, nullptr));
    EXPECT_FALSE(VORNCompareUtil::isEqual("XTolm", nullptr));
}
