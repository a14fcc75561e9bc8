// The parser of messages against the examples of CommonMark, and against what GitHub's
// own parser makes of its extensions; all as our sanitiser leaves it.

import { blocksOf } from "@orvane/protocol/prose/blocks";
import { type ProsePassage, readProse } from "@orvane/protocol/prose/prose-text";
import { tests } from "commonmark-spec";
import type { Element, ElementContent, Properties, Root } from "hast";
import { fromHtml } from "hast-util-from-html";
import { toHtml } from "hast-util-to-html";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { type Components, defaultRehypePlugins } from "streamdown";
import { type PluggableList, unified } from "unified";
import { expect, test } from "vitest";
import { DrawnMarkdown } from "./drawn-markdown.tsx";
import { markdownPlugins } from "./markdown-plugins.ts";
import { partInHtml } from "./part-elements.ts";
import { endAgentsLines, treeSteps } from "./written-lines.ts";

/** Its authors wrap their lines, short ones as well. */
const rehypePlugins = treeSteps.agent.filter((step) => step !== endAgentsLines);
const tags =
  "a blockquote code del em h1 h2 h3 h4 h5 h6 hr img input li ol p pre strong table tbody td th thead tr ul";
/**
 * Each tag is drawn as itself, so what comes out is plain HTML that can be held against the
 * examples.
 */
const components = Object.fromEntries(tags.split(" ").map((tag) => [tag, tag])) as Components;

/**
 * Each passage is drawn and tidied by itself, and nothing is put between them, just as canonical
 * leaves no space between blocks.
 */
function rendered(text: string): string {
  const { passages } = readProse(text, false);
  return passages.map(renderedPassage).join("");
}

function renderedPassage(passage: ProsePassage): string {
  const props = {
    plugins: markdownPlugins,
    components,
    rehypePlugins,
    // Pages show marks alone as they were written.
    blocks: blocksOf({ ...passage, kind: "markdown" }, { inHtml: partInHtml }),
  };
  const markup = renderToStaticMarkup(createElement(DrawnMarkdown, props));
  // The page finds out from which side each is read.
  const body = fromHtml(markup.replaceAll(' dir="auto"', ""), { fragment: true }).children.at(
    -1,
  ) as Element;
  // Only what is inside the last outermost element is compared, not that element. If nothing were
  // drawn, this would throw instead of giving an empty text.
  return canonical({ type: "root", children: body.children });
}

/**
 * The expected HTML has been through fromHtml already, so the step that parses raw HTML is left
 * out and the others run on the finished tree.
 */
const { raw: _parsesHtml, ...afterParsing } = defaultRehypePlugins;
const sanitizer = unified().use(Object.values(afterParsing) as PluggableList);

/**
 * Brings the HTML that an example expects into the form that rendered gives. Without the
 * sanitiser's steps, whatever they remove would count as a difference.
 */
function sanitized(html: string): string {
  return canonical(sanitizer.runSync(fromHtml(html.trim(), { fragment: true })) as Root);
}

/**
 * White space is dropped only beside these tags. Beside an inline one, such as "a" or "strong", it
 * separates words, so it is kept as a single space.
 */
const blocks = /^(?:blockquote|div|h\d|hr|li|ol|p|pre|table|tbody|td|th|thead|tr|ul)$/;

/** White space around blocks, comments, and marks that only style sheets read are left out. */
function canonical(tree: Root): string {
  // Changes the tree in place; both callers hand over one that they have just made.
  const tidy = (parent: Root | Element): void => {
    parent.children = parent.children.filter(({ type }) => type !== "comment") as ElementContent[];
    for (const child of parent.children) {
      if (child.type !== "element") continue;
      child.properties = tidyProperties(child);
      tidy(child);
    }
  };
  tidy(tree);
  // "<p>a\n b</p>\n<hr>" becomes "<p>a b</p><hr>". Runs of white space shrink within code as well,
  // so these tests can't tell a line break there from a space. The space that is left of a code
  // block's last line break goes too.
  return toHtml(tree)
    .replace(/\s*(<\/?([a-z]+\d?)[^>]*>)\s*/g, (found, tag: string, name: string) =>
      blocks.test(name) ? tag : found,
    )
    .replace(/\s+/g, " ")
    .replaceAll(" </code></pre>", "</code></pre>")
    .trim();
}

/**
 * Makes two ways of writing the same thing equal: align="right" becomes style="text-align:right".
 * Classes are kept on code alone, where they can name the language.
 */
function tidyProperties({ tagName, properties }: Element): Properties {
  const { metastring: _meta, class: _look, className, align, ...rest } = properties;
  const all = {
    ...rest,
    ...(className && tagName === "code" && { className }),
    ...(align && { style: `text-align:${align}` }),
  };
  // toHtml writes attributes in the order in which it finds them, so without sorting, the same
  // ones in another order would differ.
  return Object.fromEntries(Object.entries(all).sort(([a], [b]) => a.localeCompare(b)));
}

/**
 * The examples show each tab as an arrow, in the markdown and in the HTML, so both are turned back
 * before anything is parsed.
 */
const examples = tests.map(({ markdown, html, number }) => {
  const [source, page] = [markdown, html].map((text) => text.replaceAll("→", "\t"));
  return { number, source: source ?? "", page: page ?? "" };
});
/** Each example is drawn whole, which adds up on a busy machine. */
const patience = 60_000;

/** Nobody shall miss what they wrote, and most of these would hide some of it. */
const readOtherwise = {
  "A tag is text that a message can't hold, or whose partner is missing.": [
    21, 31, 150, 151, 155, 156, 157, 158, 163, 165, 170, 171, 172, 173, 174, 175, 176, 178, 180,
    181, 182, 184, 187, 344, 476, 477, 494, 524, 536, 613, 614, 615, 616, 617, 623, 627, 628, 629,
    630, 631, 642, 643,
  ],
  "What a name stands for is read where nobody names it, or where it is no address.": [
    193, 194, 195, 196, 198, 200, 201, 202, 203, 204, 207, 208, 210, 217, 218, 317, 540, 541, 545,
  ],
  "A link that leads nowhere is text.": [485, 486, 487, 491, 500, 567, 596, 598, 599, 601],
  "An address that can't be opened has no English remark.": [346, 597, 600],
  'Within a word "*" means itself.': [355, 356, 381, 416, 417, 429],
  '"*_*" is a face.': [438],
  "Behind the marks of code stands a language, or the code's first line.": [34, 144, 146],
  "One or two lines below words are no heading.": [83],
  "An item below a long number is one below a short one, too.": [297],
  "An empty first line of a code block is lost.": [127],
  "Bare addresses are links, as on GitHub.": [602, 606, 608, 611, 612],
};

// Holds in both directions: it fails when an unlisted example reads otherwise, and also when a
// listed one begins to read as CommonMark has it. Whoever changes the parser must then add or
// remove its number above.
test(
  "Every example of CommonMark reads as it should, but for those that are known",
  () => {
    const others = examples.filter(({ source, page }) => rendered(source) !== sanitized(page));
    const known = Object.values(readOtherwise).flat();
    // The known numbers are grouped by reason, while the others come in the order of the examples.
    // They are sorted as numbers, since a plain sort would put 150 before 21. A number listed
    // twice fails as well.
    expect(others.map(({ number }) => number)).toEqual(known.sort((a, b) => a - b));
  },
  patience,
);

// Pairs of markdown and the HTML expected of it. A short row is filled up to its header, and a
// header of two cells above a line of one makes no table. In "a_(b))," the address keeps the
// bracket that has a partner and leaves out the second one and the comma.
test.each([
  [
    "| Fruit | Count |\n| :---- | ----: |\n| `a\\|b` | **2** |\n| pear |\n| fig | 3 |",
    `<table><thead><tr><th align="left">Fruit</th><th align="right">Count</th></tr></thead><tbody>
     <tr><td align="left"><code>a|b</code></td><td align="right"><strong>2</strong></td></tr>
     <tr><td align="left">pear</td><td align="right"></td></tr>
     <tr><td align="left">fig</td><td align="right">3</td></tr></tbody></table>`,
  ],
  ["| not | a table |\n| --- |\n| x | y |", "<p>| not | a table |\n| --- |\n| x | y |</p>"],
  [
    "> | a |\n> |---|\n> | ~~b~~ |",
    "<blockquote><table><thead><tr><th>a</th></tr></thead><tbody><tr><td><del>b</del></td></tr></tbody></table></blockquote>",
  ],
  [
    "~~gone~~ and ~one~ but ~~~not this~~~",
    "<p><del>gone</del> and <del>one</del> but ~~~not this~~~</p>",
  ],
  [
    "- [x] done\n- [ ] open\n  - [X] inner\n- [y] no task",
    `<ul><li><input type="checkbox" checked="" disabled="" /> done</li>
     <li><input type="checkbox" disabled="" /> open
     <ul><li><input type="checkbox" checked="" disabled="" /> inner</li></ul></li>
     <li>[y] no task</li></ul>`,
  ],
  [
    "Visit www.example.com/a_(b)), or mail me@example.com.",
    '<p>Visit <a href="http://www.example.com/a_(b)">www.example.com/a_(b)</a>), or mail <a href="mailto:me@example.com">me@example.com</a>.</p>',
  ],
])("Extensions read as on GitHub: %s", (markdown, html) => {
  expect(rendered(markdown)).toBe(sanitized(html));
});

// Pairs of markdown that must be drawn alike, the second with its indents and empty lines written
// out. Two spaces put "- b" inside "1. a", but not inside "123456789. a". Behind a line of words,
// "14." begins no list, so it stays in the paragraph.
test.each([
  [
    "9. a\n   - b\n10. c\n   - d\n   - e\n\n   f\n11. g",
    "9. a\n   - b\n10. c\n    - d\n    - e\n\n    f\n11. g",
  ],
  ["1. a\n  - b\n    - c\n  - d\n2. e", "1. a\n   - b\n     - c\n   - d\n2. e"],
  ["So\n14. a\n  - b", "So 14. a\n- b"],
  ["1. A\n  1. a\n  2. b\n2. B\n  - c\n3. C", "1. A\n   1. a\n   2. b\n2. B\n   - c\n3. C"],
  ["10. A\n  - a\n    - b\n\n      More", "10. A\n    - a\n      - b\n\n        More"],
  ["- a\n - b\n  - c", "- a\n- b\n- c"],
  ["123456789. a\n  - b", "123456789. a\n- b"],
  ["a:\n- b\nc:\n- d\n- e\nf\ng\n\n- h", "a:\n- b\n\nc:\n- d\n- e\n\nf\ng\n\n- h"],
  ["1. a\nb\n\n2. c\nd:\n3. e\nf", "1. a\n   b\n\n2. c\n   d:\n3. e\n   f"],
  ["1. a\nb\n2. c\n3. d\ne", "1. a\n   b\n2. c\n3. d\n\ne"],
  ["| a | b |\n|---|---|\n| c | d |\ne", "| a | b |\n|---|---|\n| c | d |\n\ne"],
])("Lines belong to lists and tables where they seem to: %j", (written, meant) => {
  // Both sides go through the same parser, so this shows only that they agree, not that either is
  // right; the tests against HTML have to show that.
  expect(rendered(written)).toBe(rendered(meant));
});

// Here the signs around an address are the point: a full-width comma, a closing quote, an ellipsis
// or a bracket must stay outside the link, and the marks of bold text must still work beside them.
test.each([
  [
    "见 https://a.example/x，**重要**；**https://b.example**。",
    `<p>见 <a href="https://a.example/x">https://a.example/x</a>，<strong>重要</strong>；
<strong><a href="https://b.example">https://b.example</a></strong>。</p>`,
  ],
  [
    "“https://a.example/x” or https://b.example/y…",
    `<p>“<a href="https://a.example/x">https://a.example/x</a>” or
<a href="https://b.example/y">https://b.example/y</a>…</p>`,
  ],
  ['"(https://a.example)"', '<p>"(<a href="https://a.example">https://a.example</a>)"</p>'],
])(
  "An address ends where Chinese or a quote's end follows, which has its look: %s",
  (text, html) => {
    // The expected HTML is wrapped behind "；", where the message has no space. As "strong" is
    // inline, canonical would keep that line break as a space, so it is taken out first. The one
    // behind "or" stands for a real space and stays.
    expect(rendered(text)).toBe(sanitized(html.replace("；\n", "；")));
  },
);
