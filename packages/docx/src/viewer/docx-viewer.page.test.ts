import { documentFile } from "@orvane/parsers/docx/document.fixture";
import { expect, test, vi } from "vitest";
import { DocxViewer } from "./docx-viewer.ts";

test("one page is shown at a time, also one that is still to come", async () => {
  const container = document.createElement("div");
  const canvas = document.createElement("canvas");
  container.append(canvas);
  document.body.append(container);
  const onPageChange = vi.fn();
  const options = { width: 300, dpr: 1, enableTextSelection: true, progressiveLayout: true };
  const viewer = new DocxViewer(canvas, { ...options, onPageChange });
  const pages = Array.from({ length: 40 }, (_, page) => {
    const pageBreak = page > 0 ? `<w:r><w:br w:type="page"/></w:r>` : "";
    return `<w:p>${pageBreak}<w:r><w:t>Page ${page}</w:t></w:r></w:p>`;
  });
  const size = `<w:sectPr><w:pgSz w:w="9000" w:h="6000"/></w:sectPr>`;
  await viewer.load(documentFile(`${pages.join("")}${size}`).slice().buffer);
  const shownText = () => container.querySelector("[data-overlay=text]")?.textContent;
  expect([shownText(), canvas.width, canvas.height]).toEqual(["Page 0", 300, 200]);

  await viewer.goToPage(39);
  expect([viewer.currentPage, shownText()]).toEqual([39, "Page 39"]);
  await viewer.nextPage();
  await viewer.setScale(1);
  expect([viewer.currentPage, canvas.width]).toEqual([39, 600]);
  expect(onPageChange.mock.lastCall).toEqual([39, 40, true]);
  expect(await viewer.findText("page 12")).toHaveLength(1);
  viewer.findNext();
  await expect.poll(shownText).toBe("Page 12");
  viewer.destroy();
  expect([...container.children]).toEqual([canvas]);
  container.remove();
});
