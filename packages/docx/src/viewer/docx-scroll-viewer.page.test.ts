import { documentFile } from "@orvane/parsers/docx/document.fixture";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DocxScrollViewer } from "./docx-scroll-viewer.ts";

let container: HTMLElement;
let viewer: DocxScrollViewer;
const onError = vi.fn();
const onVisiblePageChange = vi.fn();

beforeEach(() => {
  onError.mockReset();
  onVisiblePageChange.mockReset();
  container = document.createElement("div");
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:655px;height:300px";
  document.body.append(container);
  const common = { enableTextSelection: true, dpr: 1, paddingLeft: 20, paddingRight: 20 };
  viewer = new DocxScrollViewer(container, { ...common, onError, onVisiblePageChange });
});

afterEach(() => {
  viewer.destroy();
  container.remove();
  expect(onError).not.toHaveBeenCalled();
});

const text = (content: string) => `<w:p><w:r><w:t>${content}</w:t></w:r></w:p>`;
const pageBreak = `<w:p><w:r><w:br w:type="page"/></w:r></w:p>`;
/** 600 CSS pixels wide at zoom 1. */
const size = `<w:sectPr><w:pgSz w:w="9000" w:h="6000"/><w:pgMar w:top="600" w:right="600" w:bottom="600" w:left="600"/></w:sectPr>`;

function open(body: string): Promise<void> {
  return viewer.load(documentFile(`${body}${size}`).slice().buffer);
}

function shownTexts(): string[] {
  const layers = [...container.querySelectorAll<HTMLElement>("[data-overlay=text]")];
  return layers.map(({ textContent }) => textContent.trim()).filter(Boolean);
}

test("a document is painted, with its text over it", async () => {
  await open(`${text("First page")}${pageBreak}${text("Second page")}`);
  expect(viewer.pageCount).toBe(2);
  expect(viewer.getScale()).toBeCloseTo(1);
  expect(shownTexts()).toEqual(["First page", "Second page"]);
  expect(onVisiblePageChange).toHaveBeenLastCalledWith(0, 2, true);

  const [canvas] = container.querySelectorAll("canvas");
  const span = container.querySelector("[data-overlay=text] span")!;
  const place = span.getBoundingClientRect();
  const page = canvas!.getBoundingClientRect();
  expect(place.left - page.left).toBeCloseTo(40, 0);
  const { data } = canvas!
    .getContext("2d")!
    .getImageData(place.left - page.left, place.top - page.top, place.width, place.height);
  const ink = data.filter((value, index) => index % 4 === 0 && value < 128).length;
  expect(ink).toBeGreaterThan(50);
});

test("found text is marked where it stands, and the reader is taken to it", async () => {
  const link = `<w:p><w:hyperlink w:anchor="end"><w:r><w:t>Go on</w:t></w:r></w:hyperlink></w:p>`;
  const target = `<w:p><w:bookmarkStart w:id="1" w:name="end"/><w:r><w:t>The end</w:t></w:r></w:p>`;
  await open(`${link}${pageBreak}${text("filler")}${pageBreak}${target}`);
  expect(await viewer.findText("end")).toEqual([
    { matchIndex: 0, text: "end", location: { page: 2 } },
  ]);
  viewer.findNext();
  await vi.waitFor(() => {
    expect(viewer.topVisiblePage).toBe(2);
    expect(container.querySelectorAll("[data-overlay=highlight] div")).toHaveLength(1);
  });
  viewer.scrollToPage(0);
  await vi.waitFor(() => expect(shownTexts()).toContain("Go on"));
  const spans = [...container.querySelectorAll<HTMLElement>("[data-overlay=text] span")];
  spans.find(({ textContent }) => textContent.startsWith("Go"))?.click();
  expect(viewer.topVisiblePage).toBe(2);
});

test("copied text reads as it was written", async () => {
  const arabic = `<w:p><w:pPr><w:bidi/></w:pPr><w:r><w:rPr><w:rtl/></w:rPr><w:t>هذا نص عربي 123</w:t></w:r></w:p>`;
  const long = "several words that need two lines ".repeat(4).trim();
  await open(`${text("One")}${arabic}${pageBreak}${text(long)}`);
  getSelection()?.selectAllChildren(container);
  const copied = getSelection()?.toString().trim().split(/\n+/);
  expect(copied).toEqual(["One", "هذا نص عربي 123", long]);
});

test("a load that is no longer wanted ends at once, with its worker", async () => {
  const asked = vi.spyOn(Worker.prototype, "postMessage");
  const terminated = vi.spyOn(Worker.prototype, "terminate");
  const overtaken = open(text("first"));
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  const wanted = open(text("second"));
  expect(terminated).toHaveBeenCalledTimes(1);
  await Promise.all([overtaken, wanted]);
  expect(shownTexts()).toEqual(["second"]);
  viewer.destroy();
  expect(terminated).toHaveBeenCalledTimes(2);
  vi.restoreAllMocks();
});
