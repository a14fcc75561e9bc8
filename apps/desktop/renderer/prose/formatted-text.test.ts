/*
 * Checks what copying a message yields: its text unchanged, and HTML with plain tags beside it.
 * Each row gives a text, whether an agent wrote it, and the HTML expected. The same marks can end
 * differently for the two kinds of writer, as the rows with <b> show.
 */
import { expect, test } from "vitest";
import { formattedText } from "./formatted-text.ts";

test.each([
  [
    "**So** it *is*[^1]:\n\n1. a\n   - `b`\n\n| x |\n|-|\n| $y^2$ |\n\n[^1]: Or [not](https://a.example)",
    true,
    "<p><strong>So</strong> it <em>is</em><sup>[^1]</sup>:</p><ol><li>a<ul><li><code>b</code></li></ul></li></ol>" +
      "<table><thead><tr><th>x</th></tr></thead><tbody><tr><td><span>$y^2$</span></td></tr></tbody></table>" +
      '<p>Or <a href="https://a.example/">not</a></p>',
  ],
  ["![A tree](https://a.example/b.png)", true, "<p><span>A tree</span></p>"],
  ["***", false, "<p>***</p>"],
  ["2*3*4 <b>x</b>\n*one*", false, "<p>2*3*4 &#x3C;b>x&#x3C;/b><br><em>one</em></p>"],
  [
    '<b onclick="a()">x</b><script>a()</script>',
    true,
    "<p><b>x</b>&#x3C;script>a()&#x3C;/script></p>",
  ],
])("%j is copied as it was written, and with its looks", (text, isByAgent, html) => {
  const copied = formattedText(text, isByAgent);
  expect(copied.text).toBe(text);
  // Line ends between passages and elements are taken out, so the rows can leave them away.
  expect(copied.html?.replaceAll("\n", "")).toBe(html);
});
