/*
 * Writes sample texts through the reader and compares a compact notation of the resulting tree
 * with what the writer meant. A text goes through readProse, each passage it yields through
 * treeOf, and read turns each tree into one line of letters. The tables differ in the state they
 * give the text: finished, typed by a person, still arriving, or cut off. The same letters may
 * therefore have different right answers in different tables. The last test leaves this path and
 * calls parseProse directly, to bound its processor time.
 */
import type { Nodes } from "mdast";
import { describe, expect, test } from "vitest";
import { watchProcessor } from "../../../../scripts/processor-time.ts";
import { parseProse } from "./parse.ts";
import { readProse, treeOf } from "./prose-text.ts";

/**
 * Types without an entry show under their own name, so "list", "table" and "break" appear
 * unshortened in the expected strings.
 */
const names: Readonly<Record<string, string>> = {
  strong: "b",
  emphasis: "i",
  delete: "s",
  inlineCode: "code",
  link: "a",
  heading: "h",
  blockquote: "quote",
  listItem: "item",
  code: "pre",
  tableRow: "row",
  tableCell: "cell",
  thematicBreak: "line",
};

/** "*so*" as "{i so}" */
function read(node: Nodes): string {
  // Only blocks right below the root are parted by "¶". Paragraphs within an item run together, so
  // "- a\n\n    b" reads "{list {item ab}}". A node with neither children nor a value gives "".
  const inner =
    "children" in node
      ? node.children.map(read).join(node.type === "root" ? "¶" : "")
      : "value" in node
        ? node.value
        : "";
  // These types leave no braces. A tag kept as html therefore reads the same as one kept as text.
  if (/^(?:root|paragraph|text|html)$/.test(node.type)) return inner;
  // A "part" is named by its kind, which is how "formula" and "display" come into the results.
  const name = node.type === "part" ? node.kind : (names[node.type] ?? node.type);
  // The blank is added only before content, so a line break is "{break}". Neither a heading's
  // level, nor whether a list is numbered, nor a link's address is written.
  return `{${name}${inner && ` ${inner}`}}`;
}

/**
 * The defaults stand for a finished text that no person typed. The flags go by position, so a
 * later one needs those before it spelled out.
 */
function shown(text: string, isOpen = false, isCutOff = false, isByPerson = false): string {
  // isOpen and isCutOff matter where passages are made; isByPerson is given only to treeOf.
  const { passages } = readProse(text, isOpen, isCutOff);
  // Passages are joined by the same "¶" as blocks, so a result doesn't tell whether two blocks
  // shared a passage. No passages at all give "".
  return passages.map((passage) => read(treeOf(passage, { isByPerson }))).join("¶");
}

describe("What its writer meant as it stands is no mark", () => {
  // In "steps[0](event)", "event" has none of the signs of an address and a letter stands before
  // the bracket, so it stays text; "b.html" has a dot and links. "* 5 * * 1-5 run" has the four
  // fields of a timetable and further words, so it is no item, while "* 5 times" is one.
  test.each([
    ["price<limit means buy", "price<limit means buy"],
    ["Dear <first name>, <b>hello</b>", "Dear <first name>, <b>hello</b>"],
    ["a List<B> of <https://a.example>", "a List<B> of {a https://a.example}"],
    ["2*3*4, **but** not **Bold**ly", "2*3*4, {b but} not {b Bold}ly"],
    ["**2*3*4 = 24** and *one*s", "{b 2*3*4 = 24} and {i one}s"],
    ["**Total:**5, **a,**b, **😀**a", "{b Total:}5, **a,**b, {b 😀}a"],
    ["**[a](b.html)**c, **5\\%**d", "{b {a a}}c, {b 5%}d"],
    ["count(*) and sum(*), [*]", "count(*) and sum(*), [*]"],
    ["*.* or *so*, a/**/*.b **c/**", "*.* or {i so}, a/**/*.b {b c/}"],
    ['find "*.ts" "*/b/*" (*^_^*) *so*.', 'find "*.ts" "*/b/*" (*^_^*) {i so}.'],
    ["*...so* and *.ts", "{i ...so} and *.ts"],
    ["* 5 * * 1-5 run\n* 5 times", "* 5 * * 1-5 run¶{list {item 5 times}}"],
    ["2026. 1. 5. 회의\n\n12. 5. 2026", "2026. 1. 5. 회의¶12. 5. 2026"],
    [
      "- 2026. 1. 회의\n- 1. 2. a",
      "{list {item 2026. 1. 회의}{item {list {item {list {item a}}}}}}",
    ],
    ["20~25 and 30~35, ~~gone~~", "20~25 and 30~35, {s gone}"],
    ["steps[0](event) and [a](b.html)", "steps[0](event) and {a a}"],
    ["so [ ](https://a.example) or [\u200b](b.html)", "so {a https://a.example} or {a b.html}"],
    ["- >5 people\n- > 6", "{list {item >5 people}{item > 6}}"],
    ["C:\\.git and \\*so\\*", "C:\\.git and *so*"],
    ["C:\\My Files\\*.dll", "C:\\My Files\\*.dll"],
    ["__/__/____, **.**.1986 **so**", "__/__/____, **.**.1986 {b so}"],
    ["***-***-1234, ***-***-5678", "***-***-1234, ***-***-5678"],
    ['"____" or "____", **Yes!**/**No!**', '"____" or "____", {b Yes!}/{b No!}'],
    ["Name:____, age:____. ___so___", "Name:____, age:____. {i {b so}}"],
    ["a ***...***b, ***@c, ****, *so **so***.", "a ***...***b, ***@c, ****, {i so {b so}}."],
    ["[TODO]: call", "[TODO]: call"],
    ["So\\\n[TODO]: call", "So{break}[TODO]: call"],
    ["[To do\n[Ann]: call", "[To do\n[Ann]: call"],
    ["[To do\n[Ann\n[Ben]: call", "[To do\n[Ann\n[Ben]: call"],
    ["[Report\n[draft]](https://a.example)", "{a Report\n[draft]}"],
    ["[a](b<c>d) or x](</b><script>)", "{a a} or x](</b><script>)"],
    ["a[0][1](event)", "a[0][1](event)"],
    [">50% do\n\n>1 a\n>2 b", ">50% do¶{quote 1 a\n2 b}"],
    ["  4 | a\n> 5 | b\n    | ^\n\n> 1 | 2\n> 3 | 4", "4 | a\n> 5 | b\n| ^¶{quote 1 | 2\n3 | 4}"],
    [">.<\n\n>:( no\n\n>.5 or", ">.<¶>:( no¶>.5 or"],
    ["^_^ ¯\\_(ツ)_/¯ ^_^", "^_^ ¯\\_(ツ)_/¯ ^_^"],
    ["in __new__, **not** __so__", "in __new__, {b not} {b so}"],
    ["__tests__/a, b/__mocks__", "__tests__/a, b/__mocks__"],
    ["x = *p; /* so */ a/*_b.c *c*", "x = *p; /* so */ a/*_b.c {i c}"],
    ["a.*b.*c but *so.* On", "a.*b.*c but {i so.} On"],
    ["s/[ab]*\\n(\\s*)x/, *so*", "s/[ab]*\\n(\\s*)x/, {i so}"],
    ["@_ or $_; a-*-b-*-c '_' _so_", "@_ or $_; a-*-b-*-c '_' {i so}"],
    ["*5$*; $a =~ /b/ or $c =~ /d/", "{i 5$}; $a =~ /b/ or $c =~ /d/"],
    ["|   `-- b\n`-- c", "|   `-- b\n`-- c"],
    ["```md\n```py\na\n```\n```\n2*3*4", "{pre ```py\na\n```}¶2*3*4"],
    ["```md\n```py\na\n```\n2*3*4", "{pre ```py\na}¶2*3*4"],
    [
      "|a|b|\n|-|-|\n|`x | y`|2|\n|`x|`|\n\n`x|y`",
      "{table {row {cell a}{cell b}}{row {cell {code x | y}}{cell 2}}{row {cell `x}{cell `}}}¶{code x|y}",
    ],
    ["```npm *i*\n", "```npm {i i}"],
    ["a@b:~$ *so*\na@b:~$ ls", "a@b:~$ {i so}\na@b:~$ ls"],
    ["*2*3 = 6*, а*б*в, ٥*٦*٧", "{i 2*3 = 6}, а*б*в, ٥*٦*٧"],
    ["%TEMP%\\*.txt and ~\\_a", "%TEMP%\\*.txt and ~\\_a"],
    ["见(https://a.example/b)谢谢", "见({a https://a.example/b})谢谢"],
    ["`So`: ```\n*a*\n\n  b\n```\n*c*", "{code So}: {code \n*a*\n\n  b}\n{i c}"],
    ["- c: ```sh\n- a\n```\n- b", "{list {item c: {code sh\n- a}}{item b}}"],
    ["- a\n|b|\n|-|\nc\n---", "{list {item a}}¶{table {row {cell b}}}¶{h c}"],
    ["|a|\n|-|\nb | c\n-|-", "{table {row {cell a}}}¶{table {row {cell b}{cell c}}}"],
    ["End it by ```\n\n```js\na\n```\nb", "End it by ```¶{pre a}¶b"],
    ["  1. a\n\n  b\n\n10. a\n\n  b", "{list {item a}}¶b¶{list {item ab}}"],
    ["`a<b` a<b\n```\na<b\n```", "{code a<b} a<b¶{pre a<b}"],
  ])("%j", (written, meant) => {
    // Nothing is open here, so a mark without a partner stays as letters, like the one in "End it
    // by ```".
    expect(shown(written)).toBe(meant);
  });

  // Numbers of three or more digits begin an item only if the one before has been seen: 99 is an
  // item and is remembered, so 100 goes on from it, but 1986 finds no 1985 and joins the words of
  // "b". "---" below words is a sum's line here, though it makes a heading in the table above.
  test.each([
    ["Dear __NAME__", "Dear __NAME__"],
    ["<b>AT&amp;T</b>", "<b>AT&amp;T</b>"],
    ["\\\\server\\new", "\\\\server\\new"],
    ["1986. A year", "1986. A year"],
    ["99. a\n100. b\n1986. c", "{list {item a}{item b\n1986. c}}"],
    [" 5\n+ 6\n---\n11", " 5\n+ 6\n---\n11"],
    ["单价*数量*折扣", "单价*数量*折扣"],
    ["```a\n\n*b```\n2*3\n```\nc``` *d*", "{code a\n\n*b}\n2*3\n{code \nc} {i d}"],
    ["```a\nb\n``` \n*c*", "{pre b}¶{i c}"],
    ["*one*-*two*", "{i one}-{i two}"],
    ["web:\n  ports:\n      - 80\n  # so", "web:\n  ports:\n      - 80\n  # so"],
    ["a\n\n  if b:\n    c\n\n    - d", "a¶  if b:\n    c¶    - d"],
    ["- a\n\n    b", "{list {item ab}}"],
    ["/**\n * a\n */\n* b", "/**\n * a\n */\n* b"],
    ["  # a\n\n  # b\n  c", "{h a}¶  # b\n  c"],
    ["> if a:\n>   b\n> - c\n>   d", "{quote if a:\n  b{list {item c\nd}}}"],
    ["To do:\n- \n- tea\n  or\n\n  so", "To do:\n-¶{list {item tea\norso}}"],
  ])("of a person: %j", (written, meant) => {
    expect(shown(written, false, false, true)).toBe(meant);
  });
});

// A formula keeps its signs in the result, whereas an escaped bracket loses its backslash:
// "a\\[0\\]" becomes "a[0]". Three dollar signs or more are text without being tried as a formula.
test.each([
  ["costs $5 and $6, or US$7 and A$8", "costs $5 and $6, or US$7 and A$8"],
  ["$HOME/$USER, $name$ and 5$ or 6$", "$HOME/$USER, $name$ and 5$ or 6$"],
  ["5$/h or 6$/h at 9$^\\circ$C", "5$/h or 6$/h at 9{formula $^\\circ$}C"],
  ["$$ or $$$", "$$ or $$$"],
  ["the $n$th, $x^2$s, $a$b$c", "the {formula $n$}th, {formula $x^2$}s, $a$b$c"],
  [
    "so $E = mc^2$, $x$ and \\(a_1\\)",
    "so {formula $E = mc^2$}, {formula $x$} and {formula \\(a_1\\)}",
  ],
  ["\\[\na\n\nb = c\n\\]", "{display \\[\na\n\nb = c\n\\]}"],
  [
    "\\begin{align}\na &= b\n\\end{align} \\begin \\begin{x}",
    "{display \\begin{align}\na &= b\n\\end{align}} \\begin \\begin{x}",
  ],
  ["`$x$` and a\\[0\\] \\(see there\\)", "{code $x$} and a[0] (see there)"],
  ["$$x", "$$x"],
])("Formulas are told from prices: %j", (written, meant) => {
  expect(shown(written)).toBe(meant);
});

test.each([
  ["a **bold", "a {b bold}"],
  ["a **bold*", "a {b bold}"],
  ["**a *b `c", "{b a {i b {code c}}}"],
  ["next **", "next "],
  ["next\n-", "next"],
  ["see [the guide](https://a.exa", "see the guide"],
  ["so [1](https://a.example) [2](https://a.exa", "so {a 1} 2"],
  ["so [[1]](https://a.exa", "so [1]"],
  ["see [the guide][g] there", "see the guide there"],
  ["so [1][2] there", "so [1][2] there"],
  ["x = [1, 2", "x = [1, 2"],
  ["x = [[1, 2]", "x = [[1, 2]"],
  ["![a pict", ""],
  ["![a](b.png ", ""],
  ["a <stro", "a "],
  ["a < b and price<lim", "a < b and price<lim"],
  ["if a<b and c>d", "if a<b and c>d"],
  ["$PATH | grep '^a", "$PATH | grep '^a"],
  ["so \\(a^", "so …"],
  ["so \\begin{al", "so …"],
  ["so \\begin{align}\nx", "so …"],
  ["let $f(x) = ", "let …"],
  ["| a | b", "{table {row {cell a}{cell b}}}"],
  ["|a|b", "{table {row {cell a}{cell b}}}"],
  ["|a|b|\n|-|-|\n|`x|y`", "{table {row {cell a}{cell b}}{row {cell {code x|y}}}}"],
  ["|a|b|\n|-|-|\n|`x|y", "{table {row {cell a}{cell b}}{row {cell {code x|y}}}}"],
  ["- so:\n  | a | b", "{list {item so:{table {row {cell a}{cell b}}}}}"],
  ["> | a | b |\n> |:-", "{quote {table {row {cell a}{cell b}}}}"],
  ["so:\n|Nam", "so:"],
  ["- so\n| a | b", "{list {item so}}¶{table {row {cell a}{cell b}}}"],
  ["C:\\a\\b", "C:\\a\\b"],
  ["so:\n1. **", "so:"],
  ["so\n1. ", "so"],
  ["> 1. a\n> 2.", "{quote {list {item a}}}"],
  ["so:\n- **", "so:"],
  ["so:\n- <b", "so:"],
  ["**so:**\n1.", "{b so:}"],
  ["```\na\n```\n2.", "{pre a}"],
  ["see <htt", "see htt"],
  ["see **[", "see "],
  ["*so **`", "{i so }"],
  ["**so *it*", "{b so {i it}}"],
  ["so:\n- [x] **", "so:"],
  ["| a | b |\n|:-:|--", "{table {row {cell a}{cell b}}}"],
  ["```js\nlet a;\n``", "{pre let a;}"],
  ["```mermaid\ngraph", "{pre graph}"],
  ["```ts\ntype A =\n  | 'a", "{pre type A =\n  | 'a}"],
])("While %j arrives nothing shows that the next letters would take away", (written, meant) => {
  expect(shown(written, true)).toBe(meant);
});

// Marks are closed as in an arriving text, but nothing waits for more. "42" below "The sum:" would
// be hidden there as a possible item's number; here it stays. A fence with nothing below is
// dropped if it names a language, as "js" does, while "let a = 1" is kept as code.
test.each([
  ["a **bold", "a {b bold}"],
  ["see `the co", "see {code the co}"],
  ["**a *b `c", "{b a {i b {code c}}}"],
  ["next **", "next "],
  ["see [the guide](https://a.exa", "see the guide"],
  ["```js\nlet a;\n``", "{pre let a;}"],
  ["<b>so", "<b>so"],
  ["The sum:\n42", "The sum:\n42"],
  ["let $f(x) = ", "let $f(x) ="],
  ["```mermaid\ngraph", "{pre graph}"],
  ["a\n```js", "a"],
  ["```let a = 1", "{pre let a = 1}"],
])("What was cut off keeps its words, and no mark without a partner: %j", (written, meant) => {
  // isOpen has to stay false, or the unfinished formula would become "…" instead of keeping its
  // letters.
  expect(shown(written, false, true)).toBe(meant);
});

// Each part begins marks that are never properly ended, so a rule that searches to the text's end
// from every one of them would take time that grows with the square of the length.
test("A long text of marks without an end is read in moments", () => {
  // Must start before the loop, as the limit is for all the readings together.
  const workedMs = watchProcessor();
  // repeat drops the fraction, so each text has at most 6000 letters: 1500 times "[a](", but 120
  // times the part of 50 letters with 14 unclosed brackets, which tries patterns that repeat
  // within repeats. Both states are read because an open text runs further rules.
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
    for (const isOpen of [true, false]) parseProse(part.repeat(6000 / part.length), { isOpen });
  // 12 parts in two states make 24 readings under this one limit.
  expect(workedMs()).toBeLessThan(30_000);
});
