/*
 * Drives a scroll viewer in a browser, from documents built as markup to what a reader sees:
 * pixels, text layers, marks, cards and scroll positions. The container and the viewer are shared
 * variables, made afresh before each test. A test that needs other options destroys the viewer and
 * assigns its own, so that the clean-up reaches that one. Some effects come only after a load or a
 * scroll has returned, and the checks for them poll. Errors go to one shared mock that has to be
 * unused when a test ends, so a test that expects a call resets it.
 */
import { copyCanvas } from "@orvane/core/canvas/canvas-copy.fixture";
import { documentFile, paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { DocxDocument } from "../document/docx-document.ts";
import { onPage } from "../document/on-page.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import { DocxScrollViewer } from "./docx-scroll-viewer.ts";

let container: HTMLElement;
let viewer: DocxScrollViewer;
const onError = vi.fn();
const onVisiblePageChange = vi.fn();

beforeEach(() => {
  onError.mockReset();
  onVisiblePageChange.mockReset();
  container = document.createElement("div");
  // 655 pixels less the two paddings of 20 leave 615: the 600 of a page at zoom 1, and 15 more
  // that a scroll bar can take up.
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:655px;height:300px";
  document.body.append(container);
  const common = {
    ...onPage,
    enableTextSelection: true,
    dpr: 1,
    paddingLeft: 20,
    paddingRight: 20,
  };
  viewer = new DocxScrollViewer(container, { ...common, onError, onVisiblePageChange });
});

afterEach(() => {
  viewer.destroy();
  container.remove();
  // Stands last, so that an error reported while the viewer is destroyed counts too, and a failure
  // here leaves no container behind.
  expect(onError).not.toHaveBeenCalled();
});

/**
 * The content goes into the markup as it is, so it must not hold characters that XML reserves.
 */
const text = (content: string) => `<w:p><w:r><w:t>${content}</w:t></w:r></w:p>`;
const pageBreak = `<w:p><w:r><w:br w:type="page"/></w:r></w:p>`;
/** 600 CSS pixels wide at zoom 1. */
const size = `<w:sectPr><w:pgSz w:w="9000" w:h="6000"/><w:pgMar w:top="600" w:right="600" w:bottom="600" w:left="600"/></w:sectPr>`;

/**
 * The section's properties have to be the last thing in the body, so they are added here. The
 * slice copies the bytes, which gives a buffer that holds this file and nothing else.
 */
function open(body: string): Promise<void> {
  return viewer.load(documentFile(`${body}${size}`).slice().buffer);
}

/**
 * Empty layers drop out, so a position in the result is not a page index.
 */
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
  // The left margin of 600 twentieths of a point is 30 pt, or 40 CSS pixels.
  expect(place.left - page.left).toBeCloseTo(40, 0);
  const { data } = copyCanvas(canvas!).getImageData(
    place.left - page.left,
    place.top - page.top,
    place.width,
    place.height,
  );
  // Each pixel has four values, and the first is its red. A low red means a dark pixel here, so
  // this counts the ink of black letters on a white page.
  const ink = data.filter((value, index) => index % 4 === 0 && value < 128).length;
  expect(ink).toBeGreaterThan(50);
});

test("a page whose painting fails says so", async () => {
  const failure = new Error("out of order");
  // The spy sits on the prototype because the viewer makes the document itself during the load. It
  // comes off right afterwards, so that later tests paint as usual.
  const showPage = vi.spyOn(DocxDocument.prototype, "showPage").mockRejectedValue(failure);
  await open(text("First page"));
  showPage.mockRestore();
  const canvas = container.querySelector("canvas")!;
  const { data } = copyCanvas(canvas).getImageData(0, 0, canvas.width, canvas.height);
  // Dark pixels show that something was drawn in place of the page that failed.
  expect(data.some((value, index) => index % 4 === 0 && value < 128)).toBe(true);
  expect(onError).toHaveBeenCalledWith(failure);
  // This error was wanted, and the check after each test would fail on it.
  onError.mockReset();
});

test("found text is marked where it stands, and the reader is taken to it", async () => {
  const link = `<w:p><w:hyperlink w:anchor="end"><w:r><w:t>Go on</w:t></w:r></w:hyperlink></w:p>`;
  const target = `<w:p><w:bookmarkStart w:id="1" w:name="end"/><w:r><w:t>The end</w:t></w:r></w:p>`;
  // The filler puts a page between the link and its target, which stands on page 2, counted from
  // 0.
  await open(`${link}${pageBreak}${text("filler")}${pageBreak}${target}`);
  // One mark for both words.
  expect(await viewer.findText("the end")).toEqual([
    { matchIndex: 0, text: "The end", location: { page: 2 } },
  ]);
  await viewer.findNext();
  await vi.waitFor(() => {
    expect(viewer.topVisiblePage).toBe(2);
    expect(container.querySelectorAll("[data-overlay=highlight] div")).toHaveLength(1);
  });
  viewer.scrollToPage(0);
  // The search has moved the view away, so the first page's text has to be there again before its
  // link can be clicked.
  await vi.waitFor(() => expect(shownTexts()).toContain("Go on"));
  const spans = [...container.querySelectorAll<HTMLElement>("[data-overlay=text] span")];
  spans.find(({ textContent }) => textContent.startsWith("Go"))?.click();
  // Nothing is awaited after the click, so the view has to move at once.
  expect(viewer.topVisiblePage).toBe(2);
});

test("a link to a place that the document lacks does not look like one", async () => {
  const link = (name: string) =>
    `<w:p><w:hyperlink w:anchor="${name}"><w:r><w:t>${name}</w:t></w:r></w:hyperlink></w:p>`;
  // Only "kept" gets a bookmark. "_top" has none either, and yet it has to work as a link, unlike
  // "lost".
  const links = ["lost", "kept", "_top"].map(link).join("");
  await open(`${links}<w:p><w:bookmarkStart w:id="1" w:name="kept"/></w:p>`);
  await vi.waitFor(() => expect(shownTexts()).toContain("lostkept_top"));
  const offers = () =>
    Array.from(container.querySelectorAll<HTMLElement>("[data-overlay=text] span"), (span) => {
      // Lets the span answer a pointer above it before its cursor, role and place in the tab order
      // are read.
      span.dispatchEvent(new PointerEvent("pointermove"));
      return [span.textContent.trim(), span.style.cursor, span.role, span.tabIndex];
    });
  await vi.waitFor(() =>
    expect(offers()).toEqual([
      ["lost", "inherit", null, -1],
      ["kept", "pointer", "link", 0],
      ["_top", "pointer", "link", 0],
    ]),
  );
});

test("copied text reads as it was written", async () => {
  const arabic = `<w:p><w:pPr><w:bidi/></w:pPr><w:r><w:rPr><w:rtl/></w:rPr><w:t>هذا نص عربي 123</w:t></w:r></w:p>`;
  const long = "several words that need two lines ".repeat(4).trim();
  const address = `<w:p><w:r><w:t>12 High Street</w:t><w:br/><w:t>Oxford</w:t></w:r></w:p>`;
  await open(`${text("One")}${arabic}${address}${pageBreak}${text(long)}`);
  getSelection()?.selectAllChildren(container);
  // A run of newlines counts as one separator. The long text wraps on the page and must still come
  // back as one entry, while the break within the address must split it in two.
  const copied = getSelection()?.toString().trim().split(/\n+/);
  expect(copied).toEqual(["One", "هذا نص عربي 123", "12 High Street", "Oxford", long]);
});

test("a load that is no longer wanted ends at once, with its worker", async () => {
  const asked = vi.spyOn(Worker.prototype, "postMessage");
  const terminated = vi.spyOn(Worker.prototype, "terminate");
  const overtaken = open(text("first"));
  // The first load needs a worker that has been given something to do, or there would be nothing
  // to end.
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  const wanted = open(text("second"));
  // Nothing is awaited since the second load began, so that call itself must have ended the first
  // worker.
  expect(terminated).toHaveBeenCalledTimes(1);
  // The overtaken load has to resolve as well: the test would hang if it stayed pending, and fail
  // if it were rejected.
  await Promise.all([overtaken, wanted]);
  expect(shownTexts()).toEqual(["second"]);
  viewer.destroy();
  expect(terminated).toHaveBeenCalledTimes(2);
  vi.restoreAllMocks();
});

test("a wide page that comes later makes no other smaller, and can be fitted in", async () => {
  // 18000 twentieths of a point are 1200 CSS pixels, twice the width of the other page.
  const wide = size.replace("9000", "18000");
  // Section properties inside a paragraph end a section there, so the narrow text has a page size
  // of its own.
  const end = `<w:p><w:pPr>${size}</w:pPr></w:p>`;
  await viewer.load(documentFile(`${text("narrow")}${end}${text("wide")}${wide}`).slice().buffer);
  expect(viewer.getScale()).toBeCloseTo(1);
  const host = container.querySelector("[tabindex='0']")!;
  // The position stays at 100 only if there is something to scroll to sideways, which the wide
  // page provides although the view shows the narrow one.
  host.scrollLeft = 100;
  expect(host.scrollLeft).toBe(100);
  viewer.fitWidth();
  expect(host.scrollLeft).toBe(0);
  viewer.scrollToPage(1);
  viewer.fitWidth();
  // With the wide page in view the fit goes by its width: 600 pixels of room for 1200 give 0.5.
  expect(viewer.getScale()).toBeCloseTo(0.5);
  await open(text("another"));
  // It was half as wide as the viewer, and is so again.
  expect(viewer.getScale()).toBeCloseTo(0.5);
});

test("text that is cut off is neither found nor selected", async () => {
  const row = (height: number, lines: string) =>
    `<w:tr><w:trPr><w:trHeight w:val="${height}" w:hRule="exact"/></w:trPr><w:tc><w:tcPr><w:tcW w:w="3000" w:type="dxa"/></w:tcPr>${lines}</w:tc></w:tr>`;
  // The row is exactly 230 twentieths of a point high, which is 11.5 pt and leaves room for the
  // first of its three lines.
  const table = `<w:tbl><w:tblPr><w:tblW w:w="3000" w:type="dxa"/></w:tblPr><w:tblGrid><w:gridCol w:w="3000"/></w:tblGrid>${row(230, text("seen line") + text("hidden line") + text("hidden line"))}</w:tbl>`;
  await open(`${table}${text("a line below")}`);
  // One match is in the visible line of the cell and the other below the table. The two hidden
  // lines would make it four.
  expect(await viewer.findText("line")).toHaveLength(2);
  expect(shownTexts().join()).not.toContain("hidden");
});

test("a comment stands beside what it is about, with its answers, and can be gone to", async () => {
  const mark = (kind: string, id: number) => `<w:${kind} w:id="${id}"/>`;
  const about = (id: number, what: string) =>
    `<w:p>${mark("commentRangeStart", id)}<w:r><w:t>${what}</w:t></w:r>${mark("commentRangeEnd", id)}<w:r>${mark("commentReference", id)}</w:r></w:p>`;
  const comments = [0, 1].map(
    (id) =>
      `<w:comment w:id="${id}" w:author="Ann"><w:p><w:r><w:t>Comment ${id}</w:t></w:r></w:p></w:comment>`,
  );
  viewer.destroy();
  viewer = new DocxScrollViewer(container, {
    ...onPage,
    dpr: 1,
    comments: { connectors: {} },
    onError,
  });
  const body = `${about(0, "first")}${pageBreak}${text("filler")}${pageBreak}${about(1, "third")}${size}`;
  await viewer.load(documentFile(body, { comments: comments.join("") }).slice().buffer);
  // No comment has this id, and the answer is false rather than an error.
  expect(await viewer.goToComment("7")).toBe(false);
  expect(await viewer.goToComment("1")).toBe(true);
  expect(viewer.getSelectionContext()).toMatchObject({ kind: "comment", pageIndex: 2 });
  const card = () => container.querySelector(".ooxml-comment-card[aria-pressed=true]");
  await expect.poll(() => card()?.textContent).toContain("Comment 1");
  const tint = container.querySelector("[data-ooxml-comment-highlight][data-active=true]")!;
  const marker = container.querySelector("[data-ooxml-comment-marker][aria-pressed=true]")!;
  expect(marker.getAttribute("aria-controls")).toBe(card()!.id);
  const { top, bottom, right } = tint.getBoundingClientRect();
  // The view is 300 pixels high and begins at the top of the window, so its middle is at 150. The
  // precision of -1 allows a difference of less than 5 pixels.
  expect((top + bottom) / 2).toBeCloseTo(150, -1);
  expect(marker.getBoundingClientRect().left).toBeGreaterThan(right);

  // Keeps the element itself, because card() finds nothing once the card is no longer pressed. The
  // click on the active card lets go of its comment.
  const pressed = card() as HTMLElement;
  pressed.focus();
  pressed.click();
  expect(card()).toBeNull();

  // The view is as wide as the page, and its cards stand behind it.
  const seenEnd = () => container.getBoundingClientRect().right;
  container.querySelector<HTMLElement>("[data-ooxml-comment-marker]")!.click();
  expect(card()!.getBoundingClientRect().right).toBeLessThanOrEqual(seenEnd());
  // The focus is compared by its text and not by its element, so a card that was built anew passes
  // as well.
  expect(document.activeElement?.textContent).toBe(pressed.textContent);

  // Where there is room for both, nobody has to move it.
  container.style.width = `${container.clientWidth * 2}px`;
  const isInSight = () => {
    // Cards and pages are tested together: each has to lie between the left and the right edge of
    // the container.
    const all = [...container.querySelectorAll(".ooxml-comment-card, canvas")];
    const [start, end] = [container.getBoundingClientRect().left, seenEnd()];
    const boxes = all.map((one) => one.getBoundingClientRect());
    return boxes.every(({ left, right }) => left >= start && right <= end);
  };
  await expect.poll(isInSight).toBe(true);
  // The page may shrink a little to make room for the cards, but not below this.
  expect(viewer.getScale()).toBeGreaterThan(0.8);
});

test("a comment on many pages can be gone to on one that is still to come", async () => {
  viewer.destroy();
  const options = { ...onPage, dpr: 1, comments: {}, progressiveLayout: true, onError };
  viewer = new DocxScrollViewer(container, options);
  const comments = `<w:comment w:id="0" w:author="Ann">${text("All of it")}</w:comment>`;
  // These 40 pages and the one before them make 41, with indices from 0 to 40, and the comment
  // covers 1 to 40.
  const pages = Array.from({ length: 40 }, (_, page) => text(`Page ${page}`)).join(pageBreak);
  const body = `${text("Before")}${pageBreak}<w:commentRangeStart w:id="0"/>${pages}<w:commentRangeEnd w:id="0"/><w:p><w:r><w:commentReference w:id="0"/></w:r></w:p>${size}`;
  await viewer.load(documentFile(body, { comments }).slice().buffer);
  // Proves that the layout is still going on when the load returns. Otherwise going to page 40
  // would not show that the viewer waits for a page.
  expect(viewer.pageCount).toBeLessThan(41);
  expect(await viewer.goToComment("0", { pageIndex: 40 })).toBe(true);
  expect(viewer.getSelectionContext()).toMatchObject({ kind: "comment", pageIndex: 40 });
  // Page 0 lies before the comment, 2.5 is no index, and -1 and 41 are outside the document. The
  // second argument of expect names the index that failed.
  for (const pageIndex of [0, 2.5, -1, 41]) {
    expect(await viewer.goToComment("0", { pageIndex }), `${pageIndex}`).toBe(false);
  }
  // Without a page index the viewer goes to the first page that the comment covers, which is 1.
  expect(await viewer.goToComment("0")).toBe(true);
  expect(viewer.getSelectionContext()).toMatchObject({ pageIndex: 1 });
});

test("a comment on lines that run around a picture tints the words alone", async () => {
  viewer.destroy();
  viewer = new DocxScrollViewer(container, { ...onPage, dpr: 1, comments: {} });
  const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>');
  const [start, end] = ["Start", "End"].map((edge) => `<w:commentRange${edge} w:id="0"/>`);
  // Two inches from the left.
  const inside = picture.replace("<wp:posOffset>0<", "<wp:posOffset>1828800<");
  const body = `<w:p>${inside}${start}${run("many words ".repeat(9))}${end}<w:r><w:commentReference w:id="0"/></w:r></w:p>${size}`;
  const comments = `<w:comment w:id="0" w:author="Ann">${text("Why?")}</w:comment>`;
  await viewer.load(documentFile(body, { comments, ...pictureFiles }).slice().buffer);
  const tints = () => [...container.querySelectorAll("[data-ooxml-comment-highlight]")];
  await expect.poll(() => tints().length).toBeGreaterThan(1);
  // The first two tints belong to the same line, one on each side of the picture, as their equal
  // tops confirm.
  const [left, right] = tints().map((tint) => tint.getBoundingClientRect());
  expect(left!.top).toBe(right!.top);
  // A tint over the whole line would leave no gap where the picture stands.
  expect(right!.left - left!.right).toBeGreaterThan(90);
});

test("a link leads to where its target stands, also within a long paragraph", async () => {
  const link = `<w:p><w:hyperlink w:anchor="late"><w:r><w:t>Go on</w:t></w:r></w:hyperlink></w:p>`;
  // Without xml:space the last space would be lost, and the words on both sides of the bookmark
  // would run together.
  const words = `<w:r><w:t xml:space="preserve">${"several words ".repeat(300)}</w:t></w:r>`;
  const target = `<w:bookmarkStart w:id="1" w:name="late"/>${words}`;
  await open(`${link}<w:p>${words}${target}</w:p>`);
  const spans = [...container.querySelectorAll<HTMLElement>("[data-overlay=text] span")];
  spans.find(({ textContent }) => textContent.startsWith("Go"))?.click();
  // The bookmark stands halfway through the paragraph. A link that led to the paragraph's start
  // would stay on page 0, and one that led to its end would reach the last page.
  expect(viewer.topVisiblePage).toBeGreaterThan(0);
  expect(viewer.topVisiblePage).toBeLessThan(viewer.pageCount - 1);
});

test("a link is reached only where nothing lies over it", async () => {
  // The shape is a filled square of 914400 units, which is one inch or 96 CSS pixels, at the start
  // of the paragraph and so in the same place as the link.
  const shape = (isBehind: number) => `<w:r><w:drawing><wp:anchor behindDoc="${isBehind}">
    <wp:positionH relativeFrom="column"><wp:posOffset>0</wp:posOffset></wp:positionH>
    <wp:positionV relativeFrom="paragraph"><wp:posOffset>0</wp:posOffset></wp:positionV>
    <wp:extent cx="914400" cy="914400"/><wp:wrapNone/><a:graphic><a:graphicData><wps:wsp><wps:spPr>
    <a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill></wps:spPr>
    <wps:bodyPr/></wps:wsp></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>`;
  const link = `<w:hyperlink w:anchor="end"><w:r><w:t>Go on</w:t></w:r></w:hyperlink>`;
  const end = `<w:p><w:bookmarkStart w:id="1" w:name="end"/><w:r><w:t>end</w:t></w:r></w:p>`;
  for (const isBehind of [0, 1]) {
    await open(`<w:p>${shape(isBehind)}${link}</w:p>${pageBreak}${end}`);
    // A click made by the pointer has a position on the page, from which the viewer can tell what
    // lies there. The element's own click() has none.
    await userEvent.click(container.querySelector<HTMLElement>("[data-overlay=text] span")!);
    // The flag is also the page expected: with 0 the shape covers the link and the view stays on
    // page 0, with 1 it lies behind and the link leads to page 1.
    expect(viewer.topVisiblePage).toBe(isBehind);
  }
});

test("a page that is zoomed far costs little more than what is seen of it, which is sharp", async () => {
  viewer.destroy();
  // Together these ask for 16 canvas pixels per CSS pixel in each direction. A page of 600 by 400
  // would then need 9600 by 6400, about 61 million pixels, where the test allows 4.1 million for
  // the whole page.
  const [dpr, zoom] = [4, 4];
  viewer = new DocxScrollViewer(container, { ...onPage, dpr, onError });
  await open(paragraph(run("mm ".repeat(200)), '<w:shd w:val="clear" w:fill="FFFF00"/>'));
  viewer.setScale(zoom);
  const canvases = () => [...container.querySelectorAll("canvas")];
  // The second canvas is the close-up of the part in view, lying over the coarser one of the whole
  // page.
  await vi.waitFor(() => expect(canvases()).toHaveLength(2));
  canvases()[0]!.parentElement!.parentElement!.scrollTo(500, 300);
  // The close-up has to follow the scrolling before it is measured, and its left edge tells when
  // it has.
  await vi.waitFor(() => expect(Number.parseFloat(canvases()[1]!.style.left)).toBeGreaterThan(400));

  const [whole, closeUp] = canvases();
  const windowPixels = container.clientWidth * container.clientHeight * dpr ** 2;
  expect(whole!.width * whole!.height).toBeLessThan(4.1e6);
  // A window of 655 by 300 at 4 pixels each way has about 3.1 million, so the limit is about 5
  // million.
  expect(closeUp!.width * closeUp!.height).toBeLessThan(1.6 * windowPixels);
  const [wholeBox, box] = [whole!, closeUp!].map((canvas) => canvas.getBoundingClientRect());
  expect(closeUp!.width).toBe(Math.round(box!.width * dpr));
  // Both show the same letters in the same place.
  const seen = (canvas: HTMLCanvasElement, { left, top, width, height }: DOMRect) => {
    // Draws a canvas at the place and size that it has on screen, so that canvases of different
    // resolution can be compared pixel by pixel.
    const context = new OffscreenCanvas(600, 280).getContext("2d")!;
    context.drawImage(canvas, left, top, width, height);
    return context.getImageData(0, 0, 600, 280).data;
  };
  const coarse = seen(whole!, wholeBox!);
  const difference = (place: DOMRect) =>
    seen(closeUp!, place).reduce((sum, value, at) => sum + Math.abs(value - coarse[at]!), 0);
  const { x, y, width, height } = box!;
  // The two differ in sharpness even where they agree, so no fixed limit would do. The measure is
  // the same picture moved by 2 pixels each way, which must differ more than twice as much.
  const shifted = new DOMRect(x + 2, y + 2, width, height);
  expect(difference(box!)).toBeLessThan(difference(shifted) / 2);
});

test("a document that is damaged as a whole has a page that says so", async () => {
  const errorPlaceholder = vi.fn(() => ({ title: "Damaged" }));
  viewer.destroy();
  // The error mock serves here to count the end of the layout, which has to be reported for a
  // damaged document too.
  viewer = new DocxScrollViewer(container, {
    ...onPage,
    dpr: 1,
    onLayoutComplete: onError,
    errorPlaceholder,
  });
  // The paragraph is never closed, so the XML of the whole document part cannot be read.
  await open("<w:p>");
  expect([viewer.pageCount, container.querySelectorAll("canvas").length]).toEqual([1, 1]);
  const message = expect.stringContaining("word/document.xml");
  expect(errorPlaceholder).toHaveBeenCalledExactlyOnceWith({ kind: "document", message });
  expect(onError).toHaveBeenCalledOnce();
  // The call counted above was no error, but the check after the test would take it for one.
  onError.mockReset();
});

test("tracked changes are shown as they were asked for, whenever that was", async () => {
  const deleted = '<w:del w:id="1" w:author="Ann"><w:r><w:delText>gone</w:delText></w:r></w:del>';
  const body = `<w:p>${deleted}<w:r><w:t>here</w:t></w:r></w:p>`;
  // Asked for before there is a document, so the viewer has to remember it until one is loaded.
  await viewer.setShowTrackedChanges(true);
  await open(body);
  expect(await viewer.findText("gone")).toHaveLength(1);
  expect(container.querySelectorAll("[data-active]")).toHaveLength(1);
  await viewer.setShowTrackedChanges(false);
  expect(container.querySelectorAll("[data-active]")).toHaveLength(0);
  const loading = open(body);
  // Called while the load is under way and not awaited, so that the two overlap.
  void viewer.setShowTrackedChanges(false);
  await loading;
  expect(await viewer.findText("gone")).toHaveLength(0);
});
