/*
 * Checks that xml_escape writes markup as references, drops forbidden characters and replaces
 * broken bytes.
 */
#include "base/xml.hpp"

#include <gtest/gtest.h>

namespace folvane {

TEST(Xml, EscapesMarkupAndLeavesOutWhatXmlForbids)
{
    EXPECT_EQ(xml_escape("<a b=\"c\">R&D's</a>"), "&lt;a b=&quot;c&quot;&gt;R&amp;D&#x27;s&lt;/a&gt;");
    EXPECT_EQ(xml_escape("a\vb\tc\n\uFFFFé𝄞\xFF"), "ab\tc\né𝄞\uFFFD");
}

}
