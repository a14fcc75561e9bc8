// By hand: DOCUMENTS=10000 npx vitest run --project node random-documents

import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { faultsOf } from "./check-pages.fixture.ts";
import { layoutPages, openDocument } from "./laid-out-pages.fixture.ts";
import { randomDocument } from "./random-document.fixture.ts";

const count = Number(process.env.DOCUMENTS ?? 6);

// Takes the seeds from 0 up, six unless `DOCUMENTS` says otherwise, with five seconds for each.
test("every word of a document is shown once, and nothing covers it", {
  timeout: 5000 * count,
}, () => {
  const faults: string[] = [];
  for (let seed = 0; seed < count; seed += 1) {
    const { body, parts, words } = randomDocument(seed);
    const pages = layoutPages(openDocument(readDocument(body, parts)));
    // Faults are gathered under their seeds, so one run names every document that fails, and the
    // seed alone makes it again.
    faults.push(...faultsOf(pages, words).map((fault) => `document ${seed}: ${fault}`));
  }
  expect(faults).toEqual([]);
});
