import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { paginateDocument } from "../pagination/paginate-document.ts";
import { openDocument } from "./laid-out-pages.fixture.ts";
import { PageKeeper } from "./page-keeper.ts";
import { readSentPage } from "./page-record.ts";
import { randomDocument } from "./random-document.fixture.ts";
import { sendText } from "./send-page.ts";

test.each([1, 6, 13])("a page that was let go comes back as it was (document %i)", (seed) => {
  const { body, parts } = randomDocument(seed);
  const { openPass, pageFields } = openDocument(readDocument(body, parts));
  const keeper = new PageKeeper(() => new Map(), 2);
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
  const last = keeper.open(stored.at(-1)!);
  for (const page of stored) keeper.readText(page);
  expect(keeper.open(stored.at(-1)!)).toBe(last);
});

test("searches read all pages as they were laid out, as often as they like", () => {
  const { body, parts } = randomDocument(1);
  const { openPass, pageFields } = openDocument(readDocument(body, parts));
  const keeper = new PageKeeper(() => new Map(), 0);
  const stored = [...paginateDocument(openPass, pageFields)].flatMap((fresh) => {
    if (!fresh || !("page" in fresh)) return [];
    const layOutAgain = () => expect.unreachable("no page is laid out for its text");
    return { page: fresh.page, stored: keeper.store({ page: fresh.page, layOutAgain }) };
  });
  for (const { page, stored: one } of [...stored, ...stored]) {
    const sent = keeper.readText(one);
    expect(readSentPage(sent)).toEqual(readSentPage(sendText(page)));
    structuredClone(sent, { transfer: [sent.letters] });
  }
});
