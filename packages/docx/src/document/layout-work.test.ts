// Anybody may send a document. Laying it out must cost as much as it holds, whatever that is.

import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { countSteps } from "../../../../scripts/count-steps.ts";
import { layoutPages, openDocument } from "./laid-out-pages.fixture.ts";

/**
 * The larger run lays out four times this many, 1600.
 */
const COUNT = 400;

const tab = "<w:r><w:tab/></w:r>";
const framed = (text: string) =>
  paragraph(run(text), '<w:framePr w:w="2000" w:wrap="around" w:vAnchor="text" w:y="1"/>');
const tabbed = (count: number) => {
  // The positions run from 1 to count, all different and rising, so no stop repeats another and
  // the paragraph has one stop for each tab.
  const stops = Array.from({ length: count }, (_, at) => `<w:tab w:val="left" w:pos="${at + 1}"/>`);
  return paragraph(tab.repeat(count), `<w:tabs>${stops.join("")}</w:tabs>`);
};

test.each<[string, (count: number) => string]>([
  ["paragraphs in a frame that no page can hold", (count) => framed("a").repeat(count)],
  ["tabs that have as many stops", tabbed],
  ["tabs and stops beside a frame", (count) => framed("a") + tabbed(count)],
])("%s cost as much as there are of them", async (_name, bodyOf) => {
  const stepsFor = (count: number) => {
    // Reading and opening stay outside the counted call, so the ratio tells of layout alone.
    const document = openDocument(readDocument(bodyOf(count)));
    return countSteps(() => void layoutPages(document));
  };
  const once = await stepsFor(COUNT);
  const more = await stepsFor(4 * COUNT);
  // Work in step with the count gives about 4, and work that grows with its square about 16. Fixed
  // costs only pull the ratio down.
  expect(more / once).toBeLessThan(5);
});
