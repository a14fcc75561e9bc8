/*
 * Draws blocks in a real page, because computed direction, the place of a character and the focus
 * order need a browser's layout. Each test has a container and root of its own and looks only
 * inside that container, since unmounting the root leaves the empty element in the body.
 */
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { TableBlockView } from "./data-blocks.tsx";
import {
  CitationBlockView,
  HeadingBlockView,
  ListBlockView,
  QuoteBlockView,
} from "./text-blocks.tsx";

test("Blocks in Hebrew are read from the right, and their neighbours from the left", async () => {
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  onTestFinished(() => root.unmount());
  root.render(
    <>
      <HeadingBlockView block={{ type: "heading", text: "שלום" }} />
      <ListBlockView block={{ type: "list", ordered: false, items: ["אחד", "two"] }} />
      <QuoteBlockView block={{ type: "quote", text: "כן" }} />
      <TableBlockView block={{ type: "table", headers: ["שם"], rows: [["-12%"]] }} />
      <HeadingBlockView block={{ type: "heading", text: "English", level: 3 }} />
    </>,
  );
  // React draws after render has returned. The h4 comes from the last block, so the ones before it
  // are there too.
  await vi.waitFor(() => expect(container.querySelector("h4")).not.toBeNull());
  const direction = (selector: string) =>
    getComputedStyle(container.querySelector(selector) as Element).direction;
  // "two" is English, yet it follows its list, whose first letters are Hebrew. The cell has no
  // letters at all to take a direction from.
  expect(["h3", "li:last-child", "blockquote", "td", "h4"].map(direction)).toEqual([
    "rtl",
    "rtl",
    "rtl",
    "rtl",
    "ltr",
  ]);
  const amount = container.querySelector("td bdi")?.firstChild as Text;
  // A range around one character gives its left edge. In text from the right, a minus could
  // otherwise land on the far side of its number.
  const leftOf = (index: number) => {
    const range = new Range();
    range.setStart(amount, index);
    range.setEnd(amount, index + 1);
    return range.getBoundingClientRect().left;
  };
  expect(leftOf(0), "the sign before its number").toBeLessThan(leftOf(1));
});

test("Links in items lead where they say, and those that nobody opens can be read", async () => {
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  onTestFinished(() => root.unmount());
  const items = [
    "[a](https://a.example/x)",
    "[b](http://b.example/)",
    "[https://c.example](https://evil.example)",
    "[d](ftp://d.example)",
  ];
  const sources = [{ title: "bank.example", url: "https://evil.example" }];
  root.render(
    <>
      <ListBlockView block={{ type: "list", ordered: false, items }} />
      <CitationBlockView block={{ type: "citation", sources }} />
    </>,
  );
  await vi.waitFor(() => expect(container.querySelectorAll("li")).toHaveLength(4));
  // Each pair holds the link's tabIndex and the address spelled out beside it, or undefined where
  // there is none.
  const shown = [...container.querySelectorAll("li")].map((item) => {
    const link = item.querySelector("a");
    return [link?.tabIndex, item.querySelector<HTMLElement>("[data-address]")?.dataset.address];
  });
  // The second link isn't opened, so it leaves the tab order and shows its address. The third has
  // a label that names another host than its target. The fourth is no web address, so just its
  // label is drawn.
  expect(shown).toEqual([
    [0, undefined],
    [-1, "http://b.example/"],
    [0, "evil.example"],
    [undefined, undefined],
  ]);
  // The sources come after the list, so the last link is the cited one, whose title names another
  // host.
  const source = [...container.querySelectorAll("a")].at(-1);
  expect(source?.querySelector("[data-address]")).not.toBeNull();
});
