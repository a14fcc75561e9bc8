/*
 * Holds readMarks to tables of short texts, each row a text and what should become of it. The
 * helper turns the answer back into a string with a sign before every kept letter, so that a row
 * shows text and kept places at once. All cases start from one finished text and lay a few fields
 * over it: a person's writing, a text that still arrives, or one that was cut off. Formulas are
 * compared as slices instead, and the last test looks at time alone.
 */
import { describe, expect, test } from "vitest";
import { readMarks, type Writing } from "./marks.ts";

/**
 * Without "links", names as in "[a][b]" stay as they are written. What a case gives is spread over
 * this and wins.
 */
const writing: Writing = {
  isByPerson: false,
  hasNoTags: false,
  isOpen: false,
  notes: new Set(["1"]),
};
/** With "¦" before each letter that means itself. */
function marked(written: string, given: Partial<Writing> = {}): string {
  // Places count in the text that comes back, which may be shorter or longer than what was
  // written. They count 16-bit units, while the spread below goes by whole characters, so a row
  // with an emoji would shift each sign behind it. Ends are exclusive: "price<limit" keeps 5 to 6,
  // the "<" alone.
  const { text, kept } = readMarks(written, { ...writing, ...given });
  const isKept = (at: number) => kept.some(({ start, end }) => start <= at && at < end);
  return [...text].map((letter, at) => (isKept(at) ? `¦${letter}` : letter)).join("");
}

// Many rows set a mark beside its lookalike. In "**Total:**5" the colon is kept and not the stars:
// once it no longer counts as a sign, they can close before a digit. Of the table rows, "|`x |
// y`|2|" would part into three cells where there are two columns, so its inner "|" is kept;
// "|`x|`|" has just two.
describe("What its writer meant as it stands is no mark", () => {
  test.each([
    ["price<limit means buy", "price¦<limit means buy"],
    ["Dear <first name>, <b>hello</b>", "Dear ¦<first name>, <b>hello</b>"],
    ["a List<B> of <https://a.example>", "a List¦<B> of <https://a.example>"],
    ["2*3*4, **but** not **Bold**ly", "2¦*3¦*4, **but** not **Bold**ly"],
    ["**2*3*4 = 24** and *one*s", "**2¦*3¦*4 = 24** and *one*s"],
    ["**Total:**5, **a,**b", "**Total¦:**5, **a,**b"],
    ["**[a](b.html)**c, **5\\%**d", "**[a](b.html)**c, **5\\%**d"],
    ["count(*) and sum(*), [*]", "count(¦*) and sum(¦*), [¦*]"],
    ["*.* or *so*, a/**/*.b **c/**", "¦*¦.¦* or *so*, a/¦*¦*¦/¦*¦.¦b **c/**"],
    ['find "*.ts" "*/b/*" (*^_^*) *so*.', 'find "¦*.ts" "¦*/b/¦*" (¦*¦^¦_¦^¦*) *so*.'],
    ["*...so* and *.ts", "*...so* and ¦*.ts"],
    ["* 5 * * 1-5 run\n* 5 times", "¦* 5 * * 1-5 run\n* 5 times"],
    ["20~25 and 30~35, ~~gone~~", "20¦~25 and 30¦~35, ~~gone~~"],
    ["steps[0](event) and [a](b.html)", "steps[0¦](event) and [a](b.html)"],
    ["- >5 people\n- > 6", "- ¦>5 people\n- ¦> 6"],
    ["C:\\.git and \\*so\\*", "C:¦\\¦.git and \\*so\\*"],
    ["[TODO]: call", "¦[TODO]: call"],
    ["So\\\n[TODO]: call", "So\\\n¦[TODO]: call"],
    ["[To do\n[Ann]: call", "¦[To do\n¦[Ann]: call"],
    ["[To do\n[Ann\n[Ben]: call", "¦[To do\n¦[Ann\n¦[Ben]: call"],
    ["[Report\n[draft]](https://a.example)", "[Report\n[draft]](https://a.example)"],
    ["[a](b<c>d) or x](</b><script>)", "[a](b¦<c>d) or x](¦</b>¦<script>)"],
    ["a[0][1](event)", "a[0][1¦](event)"],
    [">50% do\n\n>1 a\n>2 b", "¦>50% do\n\n>1 a\n>2 b"],
    [
      "  4 | a\n> 5 | b\n    | ^\n\n> 1 | 2\n> 3 | 4",
      "  4 | a\n¦> 5 | b\n    | ^\n\n> 1 | 2\n> 3 | 4",
    ],
    [">.<\n\n>:( no\n\n>.5 or", "¦>.¦<\n\n¦>:( no\n\n¦>.5 or"],
    ["^_^ ¯\\_(ツ)_/¯ ^_^", "^¦_^ ¯¦\\¦_(ツ)¦_/¯ ^¦_^"],
    ["in __new__, **not** __so__", "in ¦_¦_¦n¦e¦w¦_¦_, **not** __so__"],
    ["__tests__/a, b/__mocks__", "¦_¦_¦t¦e¦s¦t¦s¦_¦_/a, b/¦_¦_¦m¦o¦c¦k¦s¦_¦_"],
    ["x = *p; /* so */ a/*_b.c *c*", "x = *p; /¦* so */ a/¦*_b.c *c*"],
    ["a.*b.*c but *so.* On", "a.¦*b.¦*c but *so.* On"],
    ["s/[ab]*\\n(\\s*)x/, *so*", "s/[ab]¦*\\n(\\s*)x/, *so*"],
    ["@_ or $_; a-*-b-*-c '_' _so_", "@¦_ or $¦_; a-¦*-b-¦*-c '¦_' _so_"],
    ["*5$*; $a =~ /b/ or $c =~ /d/", "*5$*; $a =¦~ /b/ or $c =¦~ /d/"],
    ["|   `-- b\n`-- c", "|   ¦`-- b\n¦`-- c"],
    ["```md\n```py\na\n```\n```\n2*3*4", "```md\n```py\na\n¦`¦`¦`\n```\n2¦*3¦*4"],
    ["```md\n```py\na\n```\n2*3*4", "```md\n```py\na\n```\n2¦*3¦*4"],
    ["|a|b|\n|-|-|\n|`x | y`|2|\n|`x|`|\n\n`x|y`", "|a|b|\n|-|-|\n|`x ¦| y`|2|\n|`x|`|\n\n`x|y`"],
    ["```npm *i*\n", "¦`¦`¦`npm *i*\n"],
    ["`a<b` a<b\n```\na<b\n```", "`a<b` a¦<b\n```\na<b\n```"],
  ])("%s", (written, read) => {
    // Neither open nor cut off, a text loses and gains no letters, so the columns differ in "¦"
    // alone. Where they are equal, nothing may be kept.
    expect(marked(written)).toBe(read);
  });

  // Indents count here once a plain paragraph has begun: below "web:" two blanks are kept, and
  // before "# so" the "#" as well, three letters in all. Below "- a" the blanks belong to the list
  // and stay free.
  test.each([
    ["Dear __NAME__", "Dear ¦_¦_¦N¦A¦M¦E¦_¦_"],
    ["<b>AT&amp;T</b>", "¦<b>AT¦&amp;T¦</b>"],
    ["\\\\server\\new", "¦\\¦\\server¦\\¦new"],
    ["1986. A year", "¦1¦9¦8¦6¦. A year"],
    [" 5\n+ 6\n---\n11", "¦ 5\n¦+ 6\n¦-¦-¦-\n11"],
    ["单价*数量*折扣", "单价¦*数量*折扣"],
    ["```a\n\n*b```\n2*3\n```\nc``` *d*", "```a¦\n¦\n*b```\n2¦*3\n```¦\nc``` *d*"],
    ["```a\nb\n``` \n*c*", "```a\nb\n``` \n*c*"],
    ["*one*-*two*", "*one*-*two*"],
    ["web:\n  ports:\n      - 80\n  # so", "web:\n¦ ¦ ports:\n¦ ¦ ¦ ¦ ¦ ¦ - 80\n¦ ¦ ¦# so"],
    ["a\n\n  if b:\n    c\n\n    - d", "a\n\n¦ ¦ if b:\n¦ ¦ ¦ ¦ c\n\n¦ ¦ ¦ ¦ - d"],
    ["- a\n\n    b", "- a\n\n    b"],
    ["/**\n * a\n */\n* b", "/**\n¦ ¦* a\n¦ ¦*/\n* b"],
    ["  # a\n\n  # b\n  c", "  # a\n\n¦ ¦ # b\n¦ ¦ c"],
    ["> if a:\n>   b\n> - c\n>   d", "> if a:\n> ¦ ¦ b\n> - c\n>   d"],
    ["To do:\n- \n- tea\n  or\n\n  so", "To do:\n¦- \n- tea\n  or\n\n  so"],
  ])("of a person: %s", (written, read) => {
    // Two separate switches: in "<b>AT&amp;T</b>" the first keeps the "&", the second both "<".
    expect(marked(written, { isByPerson: true, hasNoTags: true })).toBe(read);
  });
});

// The second column holds the formulas with their marks around them, and an empty list means that
// none is found.
test.each([
  ["costs $5 and $6, or US$7 and A$8", []],
  ["$HOME/$USER, $name$ and 5$ or 6$", []],
  ["$$ or $$$", []],
  ["so $E = mc^2$, $x$ and \\(a_1\\)", ["$E = mc^2$", "$x$", "\\(a_1\\)"]],
  ["\\[\na\n\nb = c\n\\]", ["\\[\na\n\nb = c\n\\]"]],
  [
    "\\begin{align}\na &= b\n\\end{align} \\begin \\begin{x}",
    ["\\begin{align}\na &= b\n\\end{align}"],
  ],
  ["`$x$` and a\\[0\\] \\(see there\\)", []],
  ["$$x", []],
])("Formulas are told from prices: %s", (text, formulas) => {
  // Any kind but "text" passes this filter, so a row must hold no address, note or mention.
  const found = readMarks(text, writing).kept.filter(({ kind }) => kind !== "text");
  expect(found.map(({ start, end }) => text.slice(start, end))).toEqual(formulas);
});

// Closings come innermost first: "**a *b `c" gets "`", then "*", then "**". A last row may still
// grow, so "|`x|y`" has its "|" kept though it fills only two cells so far.
test.each([
  ["a **bold", "a **bold**"],
  ["a **bold*", "a **bold**"],
  ["**a *b `c", "**a *b `c`***"],
  ["next **", "next "],
  ["next\n-", "next"],
  ["see [the guide](https://a.exa", "see the guide"],
  ["so [1](https://a.example) [2](https://a.exa", "so [1](https://a.example) 2"],
  ["so [[1]](https://a.exa", "so [1]"],
  ["see [the guide][g] there", "see the guide there"],
  ["so [1][2] there", "so [1][2] there"],
  ["x = [1, 2", "x = [1, 2"],
  ["x = [[1, 2]", "x = [[1, 2]"],
  ["![a pict", ""],
  ["![a](b.png ", ""],
  ["a <stro", "a "],
  ["a < b and price<lim", "a ¦< b and price¦<lim"],
  ["if a<b and c>d", "if a¦<b and c>d"],
  ["$PATH | grep '^a", "$PATH | grep '^a"],
  ["so \\(a^", "so …"],
  ["so \\begin{al", "so …"],
  ["so \\begin{align}\nx", "so …"],
  ["let $f(x) = ", "let …"],
  ["| a | b", "| a | b\n|-|-|"],
  ["|a|b", "|a|b\n|-|-|"],
  ["|a|b|\n|-|-|\n|`x|y`", "|a|b|\n|-|-|\n|`x¦|y`"],
  ["|a|b|\n|-|-|\n|`x|y", "|a|b|\n|-|-|\n|`x¦|y`"],
  ["- so:\n  | a | b", "- so:\n  | a | b\n  |-|-|"],
  ["> | a | b |\n> |:-", "> | a | b |\n> |-|-|"],
  ["so:\n|Nam", "so:"],
  ["so:\n1. **", "so:"],
  ["so:\n- **", "so:"],
  ["so:\n- <b", "so:"],
  ["**so:**\n1.", "**so:**"],
  ["```\na\n```\n2.", "```\na\n```"],
  ["see <htt", "see htt"],
  ["see **[", "see"],
  ["*so **`", "*so*"],
  ["**so *it*", "**so *it***"],
  ["so:\n- [x] **", "so:"],
  ["| a | b |\n|:-:|--", "| a | b |\n|:-:|--|"],
  ["```js\nlet a;\n``", "```js\nlet a;"],
  ["```mermaid\ngraph", "```mermaid unfinished\ngraph"],
  ["```ts\ntype A =\n  | 'a", "```ts\ntype A =\n  | 'a"],
])("While %j arrives nothing shows that the next letters would take away", (text, read) => {
  // An empty set says that no link's name is known yet, so "[the guide][g]" shrinks to its words.
  // Left out, it would stay whole.
  expect(marked(text, { isOpen: true, links: new Set() })).toBe(read);
});

// Open marks are closed as above, but what waits only for more letters stays: "42" below a line, a
// begun formula, a diagram without the added word.
test.each([
  ["a **bold", "a **bold**"],
  ["see `the co", "see `the co`"],
  ["**a *b `c", "**a *b `c`***"],
  ["next **", "next "],
  ["see [the guide](https://a.exa", "see the guide"],
  ["```js\nlet a;\n``", "```js\nlet a;"],
  ["<b>so", "<b>so"],
  ["The sum:\n42", "The sum:\n42"],
  ["let $f(x) = ", "let $f(x) = "],
  ["```mermaid\ngraph", "```mermaid\ngraph"],
])("What was cut off keeps its words, and no mark without a partner: %j", (text, read) => {
  // isOpen stays false here; set as well, it would bring the waiting back.
  expect(marked(text, { isCutOff: true })).toBe(read);
});

// Each part begins something and repeats it to some 24,000 letters. "$a " alone gives 8000 starts,
// and a search from each to the text's end would pass about 96 million letters. repeat cuts a
// fraction off its count, so the lengths needn't divide evenly.
test("A long text of marks without an end is read in moments", () => {
  const started = performance.now();
  for (const part of [
    "\\(a ",
    "$a ",
    "`a ``b ",
    "*a_ ",
    "<a b='",
    "[a](",
    `[a](${"(ab".repeat(14)} c `,
    "[a][",
    "<b>",
    "<!--",
    "__a ",
    "```md\n```a\n```\n",
  ])
    for (const isOpen of [true, false])
      readMarks(part.repeat(24_000 / part.length), { ...writing, isOpen });
  // The limit is for all 24 readings together, twelve parts both open and finished.
  expect(performance.now() - started).toBeLessThan(5000);
});
