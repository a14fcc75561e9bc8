/*
 * These tests run DocxViewer in a real browser on small documents written as WordprocessingML
 * strings. They put a canvas into the page, load a file, then read back what a reader would get:
 * pixels of the canvas, the text layer beside it, and the matches of a search. Sizes follow from
 * the units of the file: 20 twips or 12700 EMU make a point, and 3 points make 4 CSS pixels at
 * scale 1. A dpr of 1 keeps canvas pixels equal to CSS pixels, so the expected numbers hold on any
 * screen. The viewers are destroyed and their nodes removed at the end, as the tests share one
 * page.
 */
import { copyCanvas } from "@orvane/core/canvas/canvas-copy.fixture";
import { documentFile, paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test, vi } from "vitest";
import { onPage } from "../document/on-page.fixture.ts";
import { DocxViewer } from "./docx-viewer.ts";

test("one page is shown at a time, also one that is still to come", async () => {
  const container = document.createElement("div");
  const canvas = document.createElement("canvas");
  container.append(canvas);
  document.body.append(container);
  const onPageChange = vi.fn();
  const options = { width: 300, dpr: 1, enableTextSelection: true, progressiveLayout: true };
  const viewer = new DocxViewer(canvas, { ...onPage, ...options, onPageChange });
  const pages = Array.from({ length: 400 }, (_, page) => {
    // The break stands before the text of every paragraph but the first, so the text "Page n"
    // lands on the page with index n.
    const pageBreak = page > 0 ? `<w:r><w:br w:type="page"/></w:r>` : "";
    return `<w:p>${pageBreak}<w:r><w:t>Page ${page}</w:t></w:r></w:p>`;
  });
  // 9000 by 6000 twips are 450 by 300 points, or 600 by 400 pixels at scale 1. The width of 300
  // halves that to the 300 by 200 expected below.
  const size = `<w:sectPr><w:pgSz w:w="9000" w:h="6000"/></w:sectPr>`;
  // slice() copies the bytes into a buffer of their own, so that load gets just the file, even if
  // the array was a view into a larger buffer.
  await viewer.load(documentFile(`${pages.join("")}${size}`).slice().buffer);
  const shownText = () => container.querySelector("[data-overlay=text]")?.textContent;
  expect([shownText(), canvas.width, canvas.height]).toEqual(["Page 0", 300, 200]);

  const status = () => container.querySelector("[aria-live]")?.textContent;
  // This is not awaited yet, so that the message can be read while the last page is still being
  // laid out.
  const turning = viewer.goToPage(399);
  const said = new Set([status()]);
  // Other pages come in the meantime.
  onPageChange.mockImplementation((page) => page === 0 && said.add(status()));
  await turning;
  // The set holds one message if it stayed the same during the whole wait; the status after it is
  // empty again.
  expect([...said, status()]).toEqual(["Loading page", ""]);
  expect([viewer.currentPage, shownText()]).toEqual([399, "Page 399"]);
  // There is no page 400, so goToPage clamps to the last index and the viewer stays on 399.
  await viewer.nextPage();
  await viewer.setScale(1);
  expect([viewer.currentPage, canvas.width]).toEqual([399, 600]);
  expect(onPageChange.mock.lastCall).toEqual([399, 400, true]);
  // The search ignores case: the document has "Page 123" with a capital letter.
  expect(await viewer.findText("page 123")).toHaveLength(1);
  await viewer.findNext();
  // The text layer is polled, as it may not be filled yet when findNext has ended.
  await expect.poll(shownText).toBe("Page 123");
  viewer.destroy();
  // The canvas belongs to the caller and must outlive the viewer, while all that the viewer put
  // beside it has to go.
  expect([...container.children]).toEqual([canvas]);
  container.remove();
});

test("a page has its own size until another is asked for", async () => {
  const canvas = document.createElement("canvas");
  document.body.append(canvas);
  const viewer = new DocxViewer(canvas, { ...onPage, dpr: 1 });
  // 9005 twips are 450.25 points, or about 600.33 pixels. The canvas can only have whole pixels,
  // yet the scale must stay exactly 1 and not be worked out from the rounded 600.
  const size = `<w:sectPr><w:pgSz w:w="9005" w:h="6000"/></w:sectPr>`;
  await viewer.load(documentFile(paragraph(run("Page")) + size).slice().buffer);
  expect([canvas.width, canvas.height, viewer.getScale()]).toEqual([600, 400, 1]);
  await viewer.zoomOut();
  expect(canvas.width).toBeLessThan(600);
  viewer.destroy();
  canvas.remove();
});

test("bent text is painted once, and found where it was written", async () => {
  // The box of 3810000 by 1905000 EMU is 300 by 150 points, just as large as the page of 6000 by
  // 3000 twips without margins. At a width of 300, one pixel is one point.
  const box = `<w:r><w:drawing><wp:inline><wp:extent cx="3810000" cy="1905000"/><a:graphic><a:graphicData><wps:wsp>
    <wps:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="3810000" cy="1905000"/></a:xfrm></wps:spPr>
    <wps:txbx><w:txbxContent>${paragraph(run("████", '<w:color w:val="FF0000"/>'))}</w:txbxContent></wps:txbx>
    <wps:bodyPr lIns="0" tIns="0" rIns="0" bIns="0"><a:prstTxWarp prst="textTriangle"/></wps:bodyPr></wps:wsp></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`;
  const container = document.createElement("div");
  const canvas = document.createElement("canvas");
  container.append(canvas);
  document.body.append(container);
  const size = `<w:sectPr><w:pgSz w:w="6000" w:h="3000"/><w:pgMar w:top="0" w:right="0" w:bottom="0" w:left="0"/></w:sectPr>`;
  const viewer = new DocxViewer(canvas, { ...onPage, width: 300, dpr: 1 });
  await viewer.load(documentFile(paragraph(box) + size).slice().buffer);
  // White paper has as much green as red, which gives 0; pure red gives 255. The threshold of 200
  // leaves out the pale pixels at the edges of letters.
  const isRed = (x: number, y: number) => {
    const [red = 0, green = 0] = copyCanvas(canvas).getImageData(x, y, 1, 1).data;
    return red - green > 200;
  };
  // The letters fill a triangle that is as large as the box, and nothing beside it.
  expect([isRed(150, 30), isRed(20, 140), isRed(280, 140), isRed(10, 10)]).toEqual([
    true,
    true,
    true,
    false,
  ]);
  // A second match would mean that the bent letters had been added to the text beside the ones
  // that were written.
  expect(await viewer.findText("████")).toHaveLength(1);
  viewer.destroy();
  container.remove();
});

test.each(["a shape", "a group"])("the text of %s is reflected with it", async (name) => {
  const frame = `<a:xfrm><a:off x="0" y="0"/><a:ext cx="1270000" cy="317500"/></a:xfrm>`;
  // The reflection is fully opaque and flipped about the lower edge, so its red is as strong as
  // that of the letters.
  const mirror = `<a:effectLst><a:reflection stA="100000" endA="100000" sy="-100000" algn="bl"/></a:effectLst>`;
  // The effect sits either on the shape or on the group around it, never on both, so each case
  // tests one way by which it can reach the text.
  const isGroup = name === "a group";
  const shape = `<wps:wsp><wps:spPr>${frame}${isGroup ? "" : mirror}</wps:spPr>
    <wps:txbx><w:txbxContent>${paragraph(run("████", '<w:color w:val="FF0000"/><w:sz w:val="40"/>'))}</w:txbxContent></wps:txbx>
    <wps:bodyPr lIns="0" tIns="0" rIns="0" bIns="0"/></wps:wsp>`;
  const group = `<wpg:wgp><wpg:grpSpPr>${frame}${mirror}</wpg:grpSpPr>${shape}</wpg:wgp>`;
  const drawing = `<w:r><w:drawing><wp:inline><wp:extent cx="1270000" cy="317500"/><a:graphic><a:graphicData>${isGroup ? group : shape}</a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`;
  const size = `<w:sectPr><w:pgSz w:w="6000" w:h="3000"/><w:pgMar w:top="0" w:right="0" w:bottom="0" w:left="0"/></w:sectPr>`;
  const canvas = document.createElement("canvas");
  document.body.append(canvas);
  const viewer = new DocxViewer(canvas, { ...onPage, width: 300, dpr: 1 });
  await viewer.load(documentFile(paragraph(drawing) + size).slice().buffer);
  const isRed = (y: number) => {
    const [red = 0, green = 0] = copyCanvas(canvas).getImageData(15, y, 1, 1).data;
    return red - green > 200;
  };
  // The shape is 25 points high, which is 25 pixels here. Row 12 lies in the letters, row 38 is
  // its mirror image (2 × 25 - 12), and row 60 lies below the reflection, which ends at 50.
  expect([12, 38, 60].map(isRed)).toEqual([true, true, false]);
  expect(await viewer.findText("████")).toHaveLength(1);
  viewer.destroy();
  canvas.remove();
});

test("letters that are squeezed are selected where they are painted", async () => {
  const container = document.createElement("div");
  const canvas = document.createElement("canvas");
  container.append(canvas);
  document.body.append(container);
  const viewer = new DocxViewer(canvas, {
    ...onPage,
    width: 800,
    dpr: 1,
    enableTextSelection: true,
  });
  // An odd number of equal letters puts the middle of the span inside the 21st, so the caret falls
  // just before or after it, at 20 or 21.
  const squeezed = run("i".repeat(41), '<w:w w:val="50"/>');
  await viewer.load(documentFile(paragraph(squeezed + run("iiiii"))).slice().buffer);
  const spans = [...container.querySelectorAll("[data-overlay=text] span")];
  const middles = spans.map((span) => {
    const { left, top, width, height } = span.getBoundingClientRect();
    const caret = document.caretRangeFromPoint(left + width / 2, top + height / 2);
    // A caret in another node counts as undefined and fails the checks below. That happens when a
    // span is wider than its painted letters and covers its neighbour.
    return caret?.startContainer === span.firstChild ? caret?.startOffset : undefined;
  });
  expect(middles[0]).toBeGreaterThanOrEqual(20);
  expect(middles[0]).toBeLessThanOrEqual(21);
  expect(middles[1]).toBeGreaterThanOrEqual(2);
  viewer.destroy();
  container.remove();
});
