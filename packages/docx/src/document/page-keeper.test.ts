/*
 * Runs small documents through pagination and hands what comes out to a `PageKeeper`: fresh pages
 * go to `store`, pages that a later pass retains go to `keep`. Line budgets are set small, zero or
 * default so that a page has to come back from a kept record, from kept text or from a new layout.
 * Several tests swap `layOutAgain` for a function that throws, which proves that the answer came
 * from what was kept.
 */
import { paragraph, part, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { paginateDocument } from "../pagination/paginate-document.ts";
import { collectPageRuns } from "../paint/page-runs.ts";
import { TextLine } from "../text/placement/text-line.ts";
import { openDocument } from "./laid-out-pages.fixture.ts";
import { PageKeeper, type StoredPage } from "./page-keeper.ts";
import { readSentPage } from "./page-record.ts";
import { randomDocument } from "./random-document.fixture.ts";

test.each([1, 6, 13])("a page that was let go comes back as it was (document %i)", (seed) => {
  const { body, parts } = randomDocument(seed);
  const { openPass, pageFields } = openDocument(readDocument(body, parts));
  // A page counts as one plus its lines, and room is checked before adding, so the page that
  // crosses 20 still gets in. Later ones keep no record and have to be laid out again on `open`.
  const keeper = new PageKeeper(() => new Map(), { unopened: 20, opened: 20 });
  const first: LaidOutPage[] = [];
  const stored = [...paginateDocument(openPass, pageFields)].flatMap((fresh) => {
    if (!fresh || !("page" in fresh)) return [];
    first.push(fresh.page);
    return keeper.store(fresh);
  });
  expect(stored.length).toBeGreaterThan(1);
  const textOf = ({ roots }: LaidOutPage) =>
    roots.map(({ node, pointToPage }) => [node.source, node.flowBounds, pointToPage.f]);
  expect(stored.map((page) => textOf(keeper.open(page)))).toEqual(first.map(textOf));
  // Reading text must neither evict an opened page nor replace its record, hence the check by
  // identity with `toBe` at the end.
  const last = keeper.open(stored.at(-1)!);
  for (const page of stored) keeper.readText(page);
  expect(keeper.open(stored.at(-1)!)).toBe(last);
});

/**
 * The stored result 9 is wrong on purpose: the footers have to show 3, the count that is certain
 * only once the last page is laid out.
 */
const countInFooter = {
  links: ["foot footer foot.xml"],
  files: {
    "word/foot.xml": part(
      "w:ftr",
      '<w:p><w:fldSimple w:instr="NUMPAGES"><w:r><w:t>9</w:t></w:r></w:fldSimple></w:p>',
    ),
  },
};
const footed = '<w:sectPr><w:footerReference w:type="default" r:id="foot"/></w:sectPr>';
const onNewPage = (text: string) =>
  paragraph(run(text)).replace("<w:p>", "<w:p><w:pPr><w:pageBreakBefore/></w:pPr>");

// With budgets of zero no page record is ever kept, so reading depends on the kept text alone.
// `undefined` lets the constructor's default budgets apply, so opening finds the records.
test.each([
  [
    "searches read",
    { unopened: 0, opened: 0 },
    (keeper: PageKeeper, page: StoredPage) =>
      keeper.readText(page).flatMap((sent) => readSentPage(sent).runs),
  ],
  [
    "readers open",
    undefined,
    (keeper: PageKeeper, page: StoredPage) => collectPageRuns(keeper.open(page)),
  ],
])(
  "%s pages as a later pass has changed them, without laying them out again",
  (...[, most, read]) => {
    const body = ["one", "two", "three"].map(onNewPage).join("") + footed;
    const { openPass, pageFields } = openDocument(readDocument(body, countInFooter));
    const keeper = new PageKeeper(() => new Map(), most);
    const layOutAgain = () => expect.unreachable("no page is laid out twice");
    const pages: StoredPage[] = [];
    const textsOf = () => pages.map((page) => read(keeper, page).map(({ text }) => text));
    const seen = new Set<string>();
    for (const found of paginateDocument(openPass, pageFields)) {
      if (!found) continue;
      const index = "page" in found ? found.page.pageIndex : found.pageIndex;
      // `keep` returns the same stored page when `layOutAgain` is missing. Passing one makes it
      // create a new entry, which has to carry over the record or text of the old one.
      pages[index] =
        "page" in found
          ? keeper.store({ ...found, layOutAgain })
          : keeper.keep(pages[index]!, { ...found, layOutAgain });
      // Index 2 is the last page, so this takes the texts once per pass that reaches it. They are
      // stored as JSON because a set compares arrays by identity; equal passes then count once.
      if (index === 2) seen.add(JSON.stringify(textsOf()));
    }
    // Entries that `keep` has replaced are dropped here, and the texts must still be readable from
    // their successors.
    keeper.keepOnly(pages);
    expect([...seen]).toHaveLength(2);
    expect(textsOf()).toEqual([
      ["one", "3"],
      ["two", "3"],
      ["three", "3"],
    ]);
  },
);

test("pages of one layout make room for those of the next", () => {
  // Each page counts 2, one plus its single line, so three fill the budget of 6. In the second
  // layout every `store` finds no room, takes out one former page (6 to 4) and adds its own (back
  // to 6). Without `beginLayout` there would be no former pages to take, and opening the new ones
  // would call `layOutAgain`.
  const { openPass, pageFields } = openDocument(
    readDocument(["one", "two", "three"].map(onNewPage).join("")),
  );
  // There is room for three pages of a line each.
  const keeper = new PageKeeper(() => new Map(), { unopened: 6, opened: 6 });
  const layOutAgain = () => expect.unreachable("no page is laid out twice");
  const layOut = () => {
    keeper.beginLayout();
    return [...paginateDocument(openPass, pageFields)].flatMap((found) =>
      found && "page" in found ? keeper.store({ ...found, layOutAgain }) : [],
    );
  };
  layOut();
  const pages = layOut();
  keeper.keepOnly(pages);
  expect(pages.map((page) => keeper.open(page).pageIndex)).toEqual([0, 1, 2]);
});

test.each([
  [
    "read from the right",
    "<w:p><w:pPr><w:bidi/></w:pPr><w:r><w:rPr><w:rtl/></w:rPr><w:t>אב גד</w:t></w:r></w:p>",
  ],
  [
    "in cells",
    `<w:tbl><w:tblGrid><w:gridCol w:w="2000"/></w:tblGrid><w:tr><w:tc>${paragraph(run("one two"))}</w:tc></w:tr></w:tbl>`,
  ],
])("letters %s get no places for a search that may never come", (_name, body) => {
  const { openPass, pageFields } = openDocument(readDocument(body));
  const lines: unknown[] = [];
  // Stops at each `TextLine` and notes its state without entering it.
  const gather = (value: unknown): void => {
    if (value instanceof TextLine) lines.push(value.isPlaced);
    else if (value && typeof value === "object") Object.values(value).forEach(gather);
  };
  for (const found of paginateDocument(openPass, pageFields)) {
    if (!found || !("page" in found)) continue;
    // Storing comes before gathering, since what counts is whether `store` itself has placed the
    // line.
    new PageKeeper(() => new Map()).store(found);
    gather(found.page.roots);
  }
  expect(lines).toEqual([false]);
});
