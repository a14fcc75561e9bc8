/*
 * Turns markdown into a single line and compares it with the text expected. The calls leave out
 * the other arguments, so each text is read as an agent's, with item marks, and none reaches the
 * 299 characters from which it would count as cut off.
 */
import { expect, test } from "vitest";
import { stripPreviewMarkup } from "./preview-text.ts";

// Marks go only where they work as such: a "---" apart from other lines vanishes, but right under
// "5" it stays. A picture without words gives its file name, "b.png" without the query.
test.each([
  ["[ui-submit card=1] Book it\nDate: Monday", "Book it Date: Monday"],
  ["## **Deploy** done [the log](https://a.b/c)", "Deploy done the log"],
  ["- ![a picture](x.png) `code`", "a picture code"],
  ["<b>5 > 3</b> & more", "<b>5 > 3</b> & more"],
  ["_Read_ `notes_of_today.md`, **`*.ts`**", "Read notes_of_today.md, *.ts"],
  ["2*3*4 = 24, 20~25 °C", "2*3*4 = 24, 20~25 °C"],
  ["24. Dezember", "24. Dezember"],
  ["The plan:\n| Day | **What** |\n|:--|---:|\n| Mon | Go |", "The plan: Day · What Mon · Go"],
  ["| Run | Why |\n|--|--|\n| `a \\| b` | c |", "Run · Why a | b · c"],
  ["See [it](https://a.b/x_(y)), ``x ` y`` ![](a/b.png?w=1) [](c.d)", "See it, x ` y b.png c.d"],
  ["1\\. So \\- <https://a.b> or <B>", "1. So - https://a.b or <B>"],
  ["---\n\nSo\n\n***\n\nit is", "So it is"],
  ["5\n---\n11", "5 --- 11"],
  ["Run \u202egnp.sh `a\u202db`", "Run gnp.sh ab"],
  ["a | b || c", "a | b || c"],
  ["这是**重要**的", "这是重要的"],
  ["```js\nf(*a, **b)\n```", "f(*a, **b)"],
  ["in __init__ ¯\\_(ツ)_/¯ ***", "in __init__ ¯\\_(ツ)_/¯ ***"],
  ["\\*so\\* `a\\*b` C:\\new \\`x\\`", "*so* a\\*b C:\\new `x`"],
  ["*Keep* *.*, src/**/*.ts and **/*.js", "Keep *.*, src/**/*.ts and **/*.js"],
  ["SELECT a.*, count(*); x**2+y**2, **so**", "SELECT a.*, count(*); x**2+y**2, so"],
  ["***Both*** __of them__, __FILE__", "Both of them, __FILE__"],
])("%j in one line", (markdown, text) => expect(stripPreviewMarkup(markdown)).toBe(text));
