// The parser of messages against the examples of CommonMark, and against what GitHub's
// own parser makes of its extensions; all as our sanitiser leaves it.

import { tests } from "commonmark-spec";
import type { Element, ElementContent, Properties, Root } from "hast";
import { fromHtml } from "hast-util-from-html";
import { toHtml } from "hast-util-to-html";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { type Components, defaultRehypePlugins, Streamdown } from "streamdown";
import { type PluggableList, unified } from "unified";
import { expect, test } from "vitest";
import { markdownPlugins } from "./math.ts";

const tags =
  "a blockquote code del em h1 h2 h3 h4 h5 h6 hr img input li ol p pre strong table tbody td th thead tr ul";
const components = Object.fromEntries(tags.split(" ").map((tag) => [tag, tag])) as Components;

function rendered(markdown: string, parseIncompleteMarkdown = false): string {
  const props = { plugins: markdownPlugins, components, parseIncompleteMarkdown };
  const markup = renderToStaticMarkup(createElement(Streamdown, props, markdown));
  const body = fromHtml(markup, { fragment: true }).children.at(-1) as Element;
  return canonical({ type: "root", children: body.children });
}

const { raw: _parsesHtml, ...afterParsing } = defaultRehypePlugins;
const sanitizer = unified().use(Object.values(afterParsing) as PluggableList);

function sanitized(html: string): string {
  return canonical(sanitizer.runSync(fromHtml(html.trim(), { fragment: true })) as Root);
}

const blocks = /^(?:blockquote|div|h\d|hr|li|ol|p|pre|table|tbody|td|th|thead|tr|ul)$/;

/** Without white space around blocks, comments, and marks that only style sheets read. */
function canonical(tree: Root): string {
  const tidy = (parent: Root | Element): void => {
    parent.children = parent.children.filter(({ type }) => type !== "comment") as ElementContent[];
    for (const child of parent.children) {
      if (child.type !== "element") continue;
      child.properties = tidyProperties(child);
      tidy(child);
    }
  };
  tidy(tree);
  return toHtml(tree)
    .replace(/\s*(<\/?([a-z]+\d?)[^>]*>)\s*/g, (found, tag: string, name: string) =>
      blocks.test(name) ? tag : found,
    )
    .replace(/\s+/g, " ")
    .trim();
}

function tidyProperties({ tagName, properties }: Element): Properties {
  const { metastring: _meta, class: _look, className, align, ...rest } = properties;
  const all = {
    ...rest,
    ...(className && tagName === "code" && { className }),
    ...(align && { style: `text-align:${align}` }),
  };
  return Object.fromEntries(Object.entries(all).sort(([a], [b]) => a.localeCompare(b)));
}

const examples = tests.map(({ markdown, html, number }) => {
  const [source, page] = [markdown, html].map((text) => text.replaceAll("→", "\t"));
  return { number, source: source ?? "", page: page ?? "" };
});
/** Each example is drawn whole, which adds up on a busy machine. */
const patience = 60_000;

test(
  "Every example of CommonMark reads as it should, but for those that are known",
  () => {
    const others = examples.filter(({ source, page }) => rendered(source) !== sanitized(page));
    expect(others.map(({ number }) => number)).toEqual([
      127, // An empty first line of a code block is lost.
      602, // Bare addresses are links, as on GitHub.
      606,
      608,
      611,
      612,
    ]);
  },
  patience,
);

test(
  "Closing what a half-written text leaves open changes no example that is complete",
  () => {
    const changed = examples.filter(({ source }) => rendered(source, true) !== rendered(source));
    // All of them hold a mark that never closes.
    expect(changed.map(({ number }) => number)).toEqual([
      14, 341, 342, 347, 348, 363, 365, 374, 375, 400, 401, 412, 417, 442, 444, 445, 454, 456, 473,
      474, 475, 476, 477, 480, 481, 497, 521, 525, 546, 549, 603, 616, 618,
    ]);
  },
  patience,
);

test.each([
  [
    "| Fruit | Count |\n| :---- | ----: |\n| `a\\|b` | **2** |\n| pear |\n| fig | 3 | 4 |",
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
