// All of the font's faces at once: each request takes longer than what it brings.

import regular from "@fontsource/caladea/400.css?inline";
import italic from "@fontsource/caladea/400-italic.css?inline";
import bold from "@fontsource/caladea/700.css?inline";
import boldItalic from "@fontsource/caladea/700-italic.css?inline";

export default regular + italic + bold + boldItalic;
