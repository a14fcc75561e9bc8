import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { paginateDocument } from "../pagination/paginate-document.ts";
import { openDocument } from "./laid-out-pages.fixture.ts";
import { PageKeeper } from "./page-keeper.ts";
import { randomDocument } from "./random-document.fixture.ts";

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
  for (const page of stored) keeper.read(page);
  expect(keeper.open(stored.at(-1)!)).toBe(last);
});
