/*
 * Drives the spreadsheet viewer in a real browser page with workbooks put together from scraps of
 * sheet XML, and judges it by what a reader gets: pixels of the canvas, scroll positions, copied
 * text, tips and ARIA attributes. One container and one viewer are made before each test and torn
 * down after it; a test that needs other options destroys that viewer and puts its own into the
 * same variable, so that the teardown still reaches it. Painting and reading may go on after a
 * load has resolved, which is why many outcomes are polled for with vi.waitFor. Positions are CSS
 * pixels from the container's corner: at the usual zoom the row headings take 44, the column
 * headings 22, a plain column 64 and a plain row 20.
 */
import { workbookFile } from "@orvane/parsers/xlsx/workbook.fixture";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { workbookWorker } from "../workbook/worker-ahead.ts";
import { XlsxViewer } from "./xlsx-viewer.ts";

let container: HTMLElement;
let viewer: XlsxViewer;
/**
 * One mock serves all viewers here. It has to stay uncalled, so a test that brings about an error
 * on purpose must reset it before it ends.
 */
const onError = vi.fn();

beforeEach(() => {
  onError.mockReset();
  container = document.createElement("div");
  // With the container in the corner of the window, its coordinates are also those of
  // getBoundingClientRect, which the test of a remark's place counts on. The size decides how many
  // rows and columns are in sight.
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:600px;height:400px";
  document.body.append(container);
  viewer = new XlsxViewer(container, { showZoomSlider: true, onError });
});

afterEach(() => {
  // This has to come before the count of children, which checks that the viewer takes out
  // everything it has put into the container.
  viewer.destroy();
  expect(container.childElementCount).toBe(0);
  container.remove();
  expect(onError).not.toHaveBeenCalled();
});

/**
 * Cells choose a look by its position in cellXfs: 0 is plain, s="1" shows one decimal and a unit,
 * so that 2.25 reads "2.3 kg", and s="2" is filled with red, which is what the pixel checks look
 * for.
 */
const styles = `<numFmts><numFmt numFmtId="170" formatCode="0.0&quot; kg&quot;"/></numFmts>
  <fills><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFF0000"/></patternFill></fill></fills>
  <cellXfs><xf/><xf numFmtId="170"/><xf fillId="1"/></cellXfs>`;
/**
 * A1 to B2 hold a text, a formatted number, a boolean and a text with quotes and a real tab. The
 * red A40 is a mark far below the first view: it is seen only after scrolling.
 */
const first = `<sheetData>
  <row r="1"><c t="str"><v>Weight</v></c><c s="1"><v>2.25</v></c></row>
  <row r="2"><c t="b"><v>1</v></c><c t="str"><v>a "b"\tc</v></c></row>
  <row r="40"><c s="2"/></row></sheetData>`;
/**
 * Its A1 is red where that of the first sheet is not, so one pixel tells which of the two is
 * painted.
 */
const second = `<sheetData><row r="1"><c s="2"/></row></sheetData>`;

/**
 * Gives red, green and blue without alpha, as a plain array that toEqual can compare. It reads
 * what is on the canvas at that moment, so a check after a change has to wait for the next
 * painting.
 */
function colourAt(x: number, y: number): readonly number[] {
  const context = container.querySelector("canvas")!.getContext("2d")!;
  // getImageData counts the canvas's own pixels and not CSS ones. On a screen with a ratio of 2,
  // the point 80, 34 is read at 160, 68.
  const { data } = context.getImageData(x * devicePixelRatio, y * devicePixelRatio, 1, 1);
  return [...data.slice(0, 3)];
}
const red = [255, 0, 0];
const blue = [0, 0, 255];
const white = [255, 255, 255];

test("sheets are painted where the reader scrolls and by their tabs", async () => {
  // The slice copies the bytes into a buffer that is exactly as long as they are, since the buffer
  // behind a view may be larger than the view.
  await viewer.load(workbookFile({ sheets: [first, second], styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  expect(colourAt(80, 34)).not.toEqual(red);
  // 39 rows of 20 pixels lie above row 40, so it comes to stand right beneath the column headings,
  // where row 1 was, and the same pixel turns red.
  host.scrollTop = 39 * 20;
  await vi.waitFor(() => expect(colourAt(80, 34)).toEqual(red));
  host.scrollTop = 0;
  await vi.waitFor(() => expect(colourAt(80, 34)).not.toEqual(red));
  const tabs = [...container.querySelectorAll<HTMLElement>("[role=tab]")];
  expect(tabs.map(({ textContent }) => textContent)).toEqual(["Sheet 1", "Sheet 2"]);
  tabs[1]!.click();
  await vi.waitFor(() => expect(colourAt(80, 34)).toEqual(red));
  tabs[1]!.focus();
  // The arrow on a focused tab both shows the sheet beside it and moves the focus there, hence the
  // two checks that follow.
  tabs[1]!.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowLeft", bubbles: true }));
  await vi.waitFor(() => expect(colourAt(80, 34)).not.toEqual(red));
  expect(document.activeElement).toBe(tabs[0]);
});

test("names of narrow columns and low rows don't run into each other", async () => {
  // A height of 4 points is little more than 5 pixels, too low for a row's number. The nine low
  // rows are followed by a tenth of the usual height.
  const low = Array.from({ length: 9 }, () => '<row ht="4"/>').join("");
  // BH is the 60th column, so the value there makes the sheet reach over all the narrow columns.
  const narrow = `<cols><col min="1" max="60" width="1.5"/></cols><sheetData>${low}<row><c r="BH10"><v>1</v></c></row></sheetData>`;
  await viewer.load(workbookFile({ sheets: [narrow] }).slice().buffer);
  // The spy is set after the load, so it records only the texts that are written from here on, and
  // setting the zoom gives it a painting to record.
  const write = vi.spyOn(CanvasRenderingContext2D.prototype, "fillText");
  viewer.setZoom(1);
  await vi.waitFor(() => expect(write.mock.calls.length).toBeGreaterThan(20));
  const names = new Set(write.mock.calls.map(([text]) => text));
  write.mockRestore();
  // AA to AR are 18 columns, each narrower than a name of two letters. Between six and nine of
  // them must be named: all of them would overlap, and too few would leave the reader lost.
  const wide = [...names].filter((name) => /^A[A-R]$/.test(name));
  expect(wide.length).toBeGreaterThan(5);
  expect(wide.length).toBeLessThan(10);
  // Row 1 is named, 2 and 3 are left out because they would touch it, and 10 has room again.
  expect(["1", "2", "3", "10"].map((name) => names.has(name))).toEqual([true, false, false, true]);
});

test.each([
  ["a hidden one", { hidesFirstSheet: true }, "Sheet 2"],
  ["one that is missing", { activeTab: 7 }, "Sheet 1"],
])("a workbook left on %s opens on its first tab", async (_name, left, tab) => {
  // The state in which the workbook was left is spread over the same two sheets. In the second
  // case it points at tab 7, though there are only two.
  await viewer.load(workbookFile({ sheets: [first, second], styles, ...left }).slice().buffer);
  expect(container.querySelector("[role=tab][aria-selected=true]")?.textContent).toBe(tab);
  // Red has no green in it and white is full of it, so the green channel tells the sheets apart.
  // Comparing the two booleans lets one line serve both cases.
  await vi.waitFor(() => expect(colourAt(80, 34)[1] === 0).toBe(tab === "Sheet 2"));
});

test("what is frozen keeps its place, without what was scrolled away before", async () => {
  // One row is frozen while the view begins at A40, so the frozen row is row 40 and not row 1. The
  // part below it begins at A42.
  const pane = '<pane ySplit="1" topLeftCell="A42" state="frozen"/>';
  const views = `<sheetViews><sheetView topLeftCell="A40">${pane}</sheetView></sheetViews>`;
  await viewer.load(workbookFile({ sheets: [views + first], styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  expect(colourAt(80, 34)).toEqual(red);
  const picture = () => container.querySelector("canvas")!.toDataURL();
  // Painting follows the scrolling later. Without waiting for a picture that differs from this
  // one, the checks below could pass on the old one.
  const before = picture();
  host.scrollTop = 60;
  await vi.waitFor(() => expect(picture()).not.toBe(before));
  expect(colourAt(80, 34)).toEqual(red);
  // The row beneath is not red, so it is one row that is frozen and the red is not just smeared
  // over the view.
  expect(colourAt(80, 54)).not.toEqual(red);
});

test("frozen columns that would fill the window scroll along", async () => {
  const pane = '<pane xSplit="2" state="frozen"/>';
  const views = `<sheetViews><sheetView>${pane}</sheetView></sheetViews>`;
  // Two columns of 45 characters at 7 pixels make 630, more than the 600 of the container. If they
  // stayed frozen, C1 could never be scrolled into sight.
  const sheet = `${views}<cols><col min="1" max="2" width="45"/></cols>
    <sheetData><row r="1"><c r="C1" s="2"/></row></sheetData>`;
  await viewer.load(workbookFile({ sheets: [sheet], styles }).slice().buffer);
  viewer.setZoom(1);
  // Scrolling by just the width of both columns puts C next to the row headings, where the pixel
  // at 50 finds its red.
  container.querySelector<HTMLElement>("[tabindex]")!.scrollLeft = 2 * 45 * 7;
  await vi.waitFor(() => expect(colourAt(50, 34)).toEqual(red));
});

test("picked cells are copied as they are shown", async () => {
  await viewer.load(workbookFile({ sheets: [first], styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  host.focus();
  // A1 is picked from the start, so Shift with the two arrows stretches the selection to A1:B2.
  await userEvent.keyboard("{Shift>}{ArrowRight}{ArrowDown}{/Shift}");
  const clipboardData = new DataTransfer();
  host.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
  // Cells are parted by tabs and rows by line breaks. Numbers and booleans come as shown, and a
  // text that has a tab or quotes of its own is put in quotes, with those inside doubled, so that
  // it stays one cell when it is pasted.
  expect(clipboardData.getData("text/plain")).toBe('Weight\t2.3 kg\nTRUE\t"a ""b""\tc"');
});

test("headings, the corner and Ctrl+A pick all that they stand for", async () => {
  const rows = `<row><c t="str"><v>title</v></c></row>
    <row><c><v>1</v></c><c><v>2</v></c></row><row><c><v>3</v></c><c><v>4</v></c></row>`;
  const merged = '<mergeCells><mergeCell ref="A1:B1"/></mergeCells>';
  const sheet = `<sheetData>${rows}</sheetData>${merged}`;
  await viewer.load(workbookFile({ sheets: [sheet] }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  // The handler for copying fills the clipboard data while the event is dispatched, so the text
  // can be read right afterwards without any real clipboard.
  const copied = () => {
    const clipboardData = new DataTransfer();
    host.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
    return clipboardData.getData("text/plain");
  };
  // B1 is covered by the merged title and still gets its empty field, which keeps the columns of
  // all rows in line.
  const whole = "title\t\n1\t2\n3\t4";
  // A point above 22 and right of 44 is in the heading of column A, and Shift with an arrow then
  // adds whole columns. Further down, 10, 50 is the heading of row 2 and 10, 10 is the corner.
  await userEvent.click(host, { position: { x: 60, y: 10 } });
  expect(copied()).toBe("title\n1\n3");
  await userEvent.keyboard("{Shift>}{ArrowRight}{/Shift}");
  expect(copied()).toBe(whole);
  await userEvent.click(host, { position: { x: 10, y: 50 } });
  expect(copied()).toBe("1\t2");
  await userEvent.click(host, { position: { x: 10, y: 10 } });
  expect(copied()).toBe(whole);
  // An ordinary cell is picked in between, so that what Ctrl+A gives can't be left over from the
  // click on the corner.
  await userEvent.click(host, { position: { x: 60, y: 70 } });
  expect(copied()).toBe("3");
  await userEvent.keyboard("{Control>}a{/Control}");
  expect(copied()).toBe(whole);
  // The browser's own Ctrl+A would mark the text of the page. Nothing may be marked, as the
  // selection belongs to the viewer alone.
  expect(getSelection()?.toString()).toBe("");
});

test("texts run on over the grid, and wrapped ones make their row higher", async () => {
  const text = "a text that is wider than its cell";
  const rows = `<row r="2"><c t="str"><v>${text}</v></c></row><row r="4"><c s="1" t="str"><v>${text}</v></c></row><row r="5"><c s="2"/></row>`;
  const wrapping = `<fills><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFF0000"/></patternFill></fill></fills>
    <cellXfs><xf/><xf><alignment wrapText="1"/></xf><xf fillId="1"/></cellXfs>`;
  const file = workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`], styles: wrapping });
  await viewer.load(file.slice().buffer);
  // The last pixel of column A, where the line of the grid runs between it and B.
  const lineX = 44 + 64 - 1;
  // Row 2 begins at 42, and one pixel below that is still above the letters. White means that the
  // line is left out where the text runs into B; in the empty row 3, the next check finds it.
  expect(colourAt(lineX, 22 + 20 + 1)).toEqual([255, 255, 255]);
  expect(colourAt(lineX, 22 + 40 + 5)).not.toEqual([255, 255, 255]);
  // With rows of the usual height, row 5 would begin at 102 and this pixel at 107 would be red. It
  // isn't, because the wrapped text has pushed the row down.
  expect(colourAt(80, 22 + 80 + 5)).not.toEqual(red);
});

test("a text is centred across the empty cells that share its alignment", async () => {
  const centring = `<fonts><font><color rgb="FFFF0000"/></font></fonts>
    <cellXfs><xf/><xf><alignment horizontal="centerContinuous"/></xf></cellXfs>`;
  // The text and four empty cells with the same alignment make a run of five, A to E.
  const row = `<row r="1"><c s="1" t="str"><v>██</v></c>${'<c s="1"/>'.repeat(4)}</row>`;
  const file = workbookFile({ sheets: [`<sheetData>${row}</sheetData>`], styles: centring });
  await viewer.load(file.slice().buffer);
  // The run is 5 times 64 pixels wide, so its middle is 160 behind the row headings, at 204, in
  // the middle of C.
  const middle = 44 + 2.5 * 64;
  expect(colourAt(middle, 34)).toEqual(red);
  expect(colourAt(44 + 32, 34)).toEqual([255, 255, 255]);
  // The point is on the line between B and C, which is left out within the run although the text
  // does not reach it.
  expect(colourAt(44 + 2 * 64 - 1, 34)).toEqual([255, 255, 255]);
});

test("raised letters stand above lowered ones", async () => {
  const run = (place: string) =>
    `<r><rPr><vertAlign val="${place}"/><color rgb="FFFF0000"/><sz val="30"/></rPr><t>█</t></r>`;
  const cells = ["superscript", "subscript"].map(
    (place) => `<c t="inlineStr"><is>${run(place)}</is></c>`,
  );
  const sheet = `<sheetData><row ht="60" customHeight="1">${cells.join("")}</row></sheetData>`;
  await viewer.load(workbookFile({ sheets: [sheet], styles }).slice().buffer);
  // Goes down the 80 pixels of the row, which is 60 points high, and gives the first y without
  // green, that is the upper edge of the red block. If there is none, the difference below is not
  // a number and the check fails.
  const topOf = (x: number) =>
    Array.from({ length: 80 }, (_, at) => 22 + at).find((y) => colourAt(x, y)[1] === 0)!;
  expect(topOf(44 + 64 + 8) - topOf(44 + 8)).toBeGreaterThan(10);
});

test("a sheet is found again as it was left, and arrows move through its cells", async () => {
  await viewer.load(workbookFile({ sheets: [first, second], styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  const [tab, other] = container.querySelectorAll<HTMLElement>("[role=tab]");
  // The height that is to be found again later. The other sheet must begin at its own top and not
  // take this one over.
  host.scrollTop = 39 * 20;
  await userEvent.click(other!);
  await vi.waitFor(() => expect(host.scrollTop).toBe(0));
  await userEvent.click(tab!);
  await vi.waitFor(() => expect(host.scrollTop).toBe(39 * 20));
  await userEvent.keyboard("{ArrowDown}");
  // The picked cell moves from A1 to A2, which lies above the view. The sheet scrolls back only
  // until row 2 is the topmost one, at 20, and not to its beginning.
  await vi.waitFor(() => expect(host.scrollTop).toBe(20));
  // The first page that follows is another one, though the cell would be in sight without it.
  await userEvent.keyboard("{PageDown}");
  await vi.waitFor(() => expect(host.scrollTop).toBeGreaterThan(200));
  // Returns a function, as waitFor has to call the check again until it passes.
  const isShown = (one: Element | undefined) => () => expect(one?.ariaSelected).toBe("true");
  await userEvent.keyboard("{Control>}{PageDown}{/Control}");
  await vi.waitFor(isShown(other));
  await userEvent.keyboard("{Control>}{PageUp}{/Control}");
  await vi.waitFor(isShown(tab));
});

test("a later viewer goes on at the sheet, the cell and the height of the one before", async () => {
  const long = `<sheetData>${'<row><c t="str"><v>a</v></c></row>'.repeat(200)}</sheetData>`;
  const book = workbookFile({ sheets: [first, long], styles });
  await viewer.load(book.slice().buffer);
  await viewer.showSheet(1);
  const host = () => container.querySelector<HTMLElement>("[tabindex]")!;
  host().scrollTop = 900;
  // The place has to be read before the viewer is destroyed. It covers the sheet, the cell and the
  // height.
  const place = viewer.readingPlace!;
  viewer.destroy();
  viewer = new XlsxViewer(container, { onError });
  await viewer.load(book.slice().buffer);
  // The new viewer does not start at the old place by itself. Without this, the comparison after
  // goToPlace would prove nothing.
  expect(viewer.readingPlace).not.toEqual(place);
  // Going through JSON shows that a place can be kept as text, and needs no object of the old
  // viewer.
  await viewer.goToPlace(JSON.parse(JSON.stringify(place)));
  expect(viewer.readingPlace).toEqual(place);
  expect(host().scrollTop).toBe(900);
});

test("the sheet asked for last comes first, and nothing of the one before is copied as its", async () => {
  // So many rows are still being read when the load resolves, which leaves time to ask for the
  // other sheet in between.
  const rows = "<row><c><v>1</v></c></row>".repeat(20_000);
  const file = workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`, second], styles });
  await viewer.load(file.slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  const [tab, other] = container.querySelectorAll<HTMLElement>("[role=tab]");
  // The copy follows at once, while the second sheet is not there yet. It must give nothing rather
  // than cells of the first one under the second one's tab.
  other!.click();
  const clipboardData = new DataTransfer();
  host.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
  expect(clipboardData.getData("text/plain")).toBe("");
  await vi.waitFor(() => expect(colourAt(80, 34)).toEqual(red));
  tab!.click();
  // What had been read of it is there at once.
  expect(host.scrollHeight).toBeGreaterThan(500 * 20);
  // More than 500 rows are kept from the first visit, but not all 20,000: reading was put off for
  // the other sheet. The next line waits for it to go on to the end.
  expect(host.scrollHeight).toBeLessThan(20_000 * 20);
  await vi.waitFor(() => expect(host.scrollHeight).toBeGreaterThan(20_000 * 20));
});

test("a sheet that is read from right to left begins at the right", async () => {
  const views = '<sheetViews><sheetView rightToLeft="1"/></sheetViews>';
  const row = `<row r="1"><c s="2"/><c t="str"><v>next</v></c></row>`;
  const file = workbookFile({ sheets: [`${views}<sheetData>${row}</sheetData>`], styles });
  await viewer.load(file.slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  // The row headings take the rightmost 44 pixels here, so column A ends at this x and its middle
  // is 32 to the left of it.
  const right = host.clientWidth - 44;
  expect(colourAt(right - 32, 34)).toEqual(red);
  // A click counts from the outer edge of the host, while the canvas begins within it. clientLeft
  // makes up for what lies between, which includes a scrollbar on the left.
  await userEvent.click(host, { position: { x: host.clientLeft + right - 32, y: 34 } });
  await userEvent.keyboard("{ArrowLeft}");
  const clipboardData = new DataTransfer();
  host.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
  expect(clipboardData.getData("text/plain")).toBe("next");
  // In a box that runs from right to left, scrollLeft starts at 0 and falls below it. Half a
  // column further, A covers only the last 32 pixels before the headings, and 40 before them is
  // already B.
  host.scrollLeft = -32;
  await vi.waitFor(() => expect(colourAt(right - 40, 34)).not.toEqual(red));
});

test("remarks are shown for the cell that is pointed at, or picked, and links are followed", async () => {
  const comments = `<authors><author>Ann</author></authors><commentList>
    <comment ref="A1" authorId="0"><text><t>Read this</t></text></comment>
    <comment ref="B1" authorId="0"><text><t>Why so much?</t></text></comment></commentList>`;
  // The link leads from A2 to a cell on the other sheet. The quotes are needed because that
  // sheet's name has a space.
  const linked = `${first}<hyperlinks><hyperlink ref="A2" location="'Sheet 2'!C55"/></hyperlinks>`;
  const file = workbookFile({ sheets: [linked, second], styles, comments });
  await viewer.load(file.slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  const note = () => container.querySelector<HTMLElement>("[role=note]");
  // A1 has a remark and is the picked cell from the start, yet nothing is shown before the reader
  // points or presses a key.
  expect(note()).toBeNull();
  // 130, 34 is in B1, which has a remark. The next point, 80, 54, is in A2, which has only a link:
  // the remark goes and the cursor becomes a hand.
  await userEvent.hover(host, { position: { x: 130, y: 34 } });
  expect(note()?.checkVisibility()).toBe(true);
  expect(note()?.textContent).toContain("Why so much?");
  await userEvent.hover(host, { position: { x: 80, y: 54 } });
  expect(note()?.checkVisibility()).toBeFalsy();
  expect(host.style.cursor).toBe("pointer");
  host.focus();
  await userEvent.keyboard("{ArrowRight}");
  await vi.waitFor(() => expect(note()?.checkVisibility()).toBe(true));
  await userEvent.click(host, { position: { x: 80, y: 54 } });
  // Row 55 begins 1,080 pixels down, so the sheet must scroll to bring it into sight. The remark
  // must not be left standing over the new sheet.
  await vi.waitFor(() => expect(host.scrollTop).toBeGreaterThan(30 * 20));
  expect(container.querySelector("[role=tab][aria-selected=true]")?.textContent).toBe("Sheet 2");
  expect(note()).toBeNull();
});

test.each([
  ["beside its cell", 600, { left: 172, top: 22 }],
  ["below it in a narrow view", 360, { left: 80, top: 42 }],
])("a remark stands %s, and covers nothing of it", async (_name, width, expected) => {
  container.style.width = `${width}px`;
  const comments = `<authors><author>Ann</author></authors><commentList>
    <comment ref="B1" authorId="0"><text><t>Why so much?</t></text></comment></commentList>`;
  await viewer.load(workbookFile({ sheets: [first], comments }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  await userEvent.hover(host, { position: { x: 130, y: 34 } });
  const note = container.querySelector("[role=note]")!;
  const { left, top } = note.getBoundingClientRect();
  // B1 spans 108 to 172 and 22 to 42. In the wide view the remark starts at its right edge, level
  // with its top. In the narrow one it starts at its lower edge and is moved left of 108 to find
  // room.
  expect({ left: Math.round(left), top: Math.round(top) }).toEqual(expected);
  // It stays for whoever scrolls it, and goes with them.
  await userEvent.hover(note);
  expect(note.checkVisibility()).toBe(true);
  // Leaving for something that is neither the cell nor the remark takes the remark away.
  await userEvent.hover(container.querySelector("[role=tab]")!);
  expect(note.checkVisibility()).toBe(false);
});

test("a cell without room for its text tells all of it to those who point at it", async () => {
  // The first text may run on into the empty B1, so it needs no tip. The next three are stopped by
  // a value beside them. The last has an empty B5 but is cut off at C5.
  const texts = [
    "<c t='str'><v>Wider than one</v></c><c r='C1'><v>1</v></c>",
    "<c t='str'><v>Wider than one</v></c><c><v>1</v></c>",
    "<c><v>4006381333931</v></c><c><v>12</v></c>",
    "<c s='1'><v>123456789012.3</v></c><c><v>12</v></c>",
    "<c t='str'><v>Too wide for both of these</v></c><c r='C5'><v>1</v></c>",
  ];
  const rows = texts.map((cells) => `<row>${cells}</row>`).join("");
  // Others would grow with their texts.
  const sheet = `<cols><col min="1" max="9" width="9.142857"/></cols><sheetData>${rows}</sheetData>`;
  const sheets = [sheet, "<sheetData/>"];
  await viewer.load(workbookFile({ sheets, styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  const tips: string[] = [];
  // Points at columns A and B in the middle of each row: x of 60 and 130, and y of 32, 52 and so
  // on to 112.
  for (const row of texts.keys()) {
    for (const x of [60, 130]) {
      await userEvent.hover(host, { position: { x, y: 32 + row * 20 } });
      tips.push(host.title);
    }
  }
  const whole = ["Wider than one", "4006381333931", "123456789012.3 kg"];
  const running = "Too wide for both of these";
  // Two empty tips for the first row, then for three rows the whole text at A and none at B. The
  // last text also runs over B5, so both of its cells tell it.
  expect(tips).toEqual(["", "", ...whole.flatMap((text) => [text, ""]), running, running]);
  // Keys tell as much, and a click leaves what lies beside the cell in sight.
  const tip = () => container.querySelector("[role=tooltip]")?.textContent;
  await userEvent.click(host, { position: { x: 60, y: 32 } });
  await userEvent.keyboard("{ArrowDown}");
  await vi.waitFor(() => expect(tip()).toBe("Wider than one"));
  await userEvent.click(host, { position: { x: 60, y: 52 } });
  await vi.waitFor(() => expect(tip()).toBeUndefined());
  await viewer.showSheet(1);
  // One pixel beside the last point, so that the pointer really moves. The cell is empty on this
  // sheet, and no tip may be left over from the one before.
  await userEvent.hover(host, { position: { x: 61, y: 52 } });
  expect(host.title).toBe("");
});

test("the words of a cell are known before its link leads out", async () => {
  viewer.destroy();
  // Refusing keeps the test page from opening anything. What counts is what the callback gets
  // before that decision.
  const mayOpenLink = vi.fn(() => false);
  viewer = new XlsxViewer(container, { onError, mayOpenLink });
  const formula = "HYPERLINK(&quot;https://evil.example&quot;,&quot;bank.example&quot;)";
  const cell = `<c t="str"><f>${formula}</f><v>bank.example</v></c>`;
  const sheet = `<sheetData><row>${cell}</row></sheetData>`;
  await viewer.load(workbookFile({ sheets: [sheet] }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  await userEvent.click(host, { position: { x: 60, y: 34 } });
  // The address comes first and the shown words second. The two differ here, so an application
  // that asks the reader can show where the link really leads.
  expect(mayOpenLink).toHaveBeenCalledWith("https://evil.example", "bank.example");
});

test("a link leads to a cell far behind all content, and back", async () => {
  // The content ends at row 40, so the sheet must be made longer before it can scroll to row 999,
  // which begins at 998 times 20 pixels.
  const sheet = `${first}<hyperlinks><hyperlink ref="A1" location="C999"/></hyperlinks>`;
  await viewer.load(workbookFile({ sheets: [sheet], styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  await userEvent.click(host, { position: { x: 60, y: 34 } });
  await vi.waitFor(() => expect(host.scrollTop).toBeGreaterThan(970 * 20));
  expect(viewer.goBack()).toBe(true);
  await vi.waitFor(() => expect(host.scrollTop).toBe(0));
  // The one jump has been taken back. With no place left to return to, goBack changes nothing and
  // says so.
  expect(viewer.goBack()).toBe(false);
});

test("a selection that is dragged past the edge goes on while it scrolls", async () => {
  await viewer.load(workbookFile({ sheets: [first], styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  const { left, top, height } = host.getBoundingClientRect();
  const pointer = (type: string, y: number) =>
    host.dispatchEvent(
      new PointerEvent(type, { clientX: left + 60, clientY: top + y, pointerType: "mouse" }),
    );
  // The browser throws if a pointer is captured that it doesn't know as active, and those of
  // made-up events are not. So capturing is made to do nothing.
  host.setPointerCapture = () => {};
  pointer("pointerdown", 30);
  // The pointer is moved just once, 20 pixels below the lower edge. All further scrolling has to
  // come from the viewer itself while the button is held.
  pointer("pointermove", height + 20);
  await vi.waitFor(() => expect(host.scrollTop).toBeGreaterThan(500));
  pointer("pointerup", height + 20);
  const clipboardData = new DataTransfer();
  host.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
  expect(clipboardData.getData("text/plain").split("\n").length).toBeGreaterThan(30);
});

test("a sheet that is too large ends with what is shown, and says so again when it is copied", async () => {
  viewer.destroy();
  const onCutCopy = vi.fn();
  const xlsxWorksheetLimits = { maxRows: 1200 };
  viewer = new XlsxViewer(container, { onError, onCutCopy, xlsxWorksheetLimits });
  const rows = "<row><c><v>1</v></c></row>".repeat(3000);
  // The dimension names 3,000 rows, and the message below has the same total, although only 1,200
  // may be shown.
  const long = `<dimension ref="A1:A3000"/><sheetData>${rows}</sheetData>`;
  await viewer.load(workbookFile({ sheets: [long, second], styles }).slice().buffer);
  const note = container.querySelector<HTMLElement>("[role=status]")!;
  await vi.waitFor(() => expect(note.textContent).toBe("Only rows 1 to 1,200 of 3,000 are shown."));
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  // The headings and the rows up to the limit, 24,022 pixels, and no empty space for the rest.
  expect(host.scrollHeight).toBe(22 + 1200 * 20);
  const copy = () =>
    host.dispatchEvent(
      new ClipboardEvent("copy", { clipboardData: new DataTransfer(), bubbles: true }),
    );
  copy();
  // With only the first cell picked, the copy lacks nothing. The message comes after Ctrl+A, when
  // the selection would go on past the limit.
  expect(onCutCopy).not.toHaveBeenCalled();
  host.dispatchEvent(new KeyboardEvent("keydown", { key: "a", ctrlKey: true, bubbles: true }));
  copy();
  expect(onCutCopy.mock.calls).toEqual([["The rows after 1,200 are missing in what you copied."]]);
  container.querySelector<HTMLElement>("[role=tab]:last-child")!.click();
  await vi.waitFor(() => expect(colourAt(80, 34)).toEqual(red));
  expect(note.textContent).toBe("");
});

test("columns are as wide as their cells' own font asks", async () => {
  const large =
    '<fonts><font><sz val="22"/><name val="Arial"/></font></fonts><cellXfs><xf/></cellXfs>';
  const sheet = `<cols><col min="1" max="1" width="10"/></cols>${first}`;
  await viewer.load(workbookFile({ sheets: [sheet], styles: large }).slice().buffer);
  // A width of 10 counts digits of the workbook's first font. At 22 points a digit takes 16 pixels
  // instead of 7, so column A ends at 44 + 160, and its line differs from the ground 5 pixels
  // before it.
  const end = 44 + 10 * 16 - 1;
  expect(colourAt(end, 100)).not.toEqual(colourAt(end - 5, 100));
});

const ground = '<a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>';
const chart = `<c:chart><c:plotArea><c:barChart/></c:plotArea></c:chart><c:spPr>${ground}</c:spPr>`;

test("a chart stays over its cells at every zoom", async () => {
  await viewer.load(workbookFile({ sheets: [first], charts: [chart] }).slice().buffer);
  await vi.waitFor(() => expect(colourAt(44 + 5, 22 + 5)).toEqual(red));
  viewer.setZoom(4);
  // Headings grow with the zoom, hence 4 times 44 and 22. The point 300, 200 behind them is the
  // one at 75, 50 of the chart at its usual size.
  await vi.waitFor(() => expect(colourAt(4 * 44 + 300, 4 * 22 + 200)).toEqual(red));
});

test("shapes lie over their cells in the file's order, and go with hidden rows", async () => {
  // Covers columns B and C for the given number of rows, counted from 0. The shape's own size of
  // 900 units is less than a pixel, so what is seen of it must come from the anchor's cells.
  const shape = (color: string, row: number, rows: number) => `<xdr:twoCellAnchor>
    <xdr:from><xdr:col>1</xdr:col><xdr:row>${row}</xdr:row></xdr:from>
    <xdr:to><xdr:col>3</xdr:col><xdr:row>${row + rows}</xdr:row></xdr:to>
    <xdr:sp><xdr:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="900" cy="900"/></a:xfrm>
    <a:prstGeom prst="${rows === 1 ? "ellipse" : "rect"}"/>
    <a:solidFill><a:srgbClr val="${color}"/></a:solidFill></xdr:spPr></xdr:sp></xdr:twoCellAnchor>`;
  const sheet = '<sheetData><row r="5" hidden="1"/></sheetData>';
  // The blue one covers rows 2 to 4, and the red ellipse lies over its middle row because it comes
  // later. The last one stands on row 5 alone, which is hidden.
  const drawings = shape("0000FF", 1, 3) + shape("FF0000", 2, 1) + shape("FF0000", 4, 1);
  await viewer.load(workbookFile({ sheets: [sheet], drawings }).slice().buffer);
  const [x, top] = [44 + 64 + 20, 22 + 10];
  await vi.waitFor(() => expect(colourAt(x, top + 40)).toEqual(red));
  expect([1, 3].map((row) => colourAt(x, top + row * 20))).toEqual([blue, blue]);
  // A corner of the ellipse's box, which the ellipse leaves free: the blue behind it must show
  // through.
  expect(colourAt(44 + 64 + 3, 22 + 40 + 3)).toEqual(blue);
  // Nothing is painted over row 1, nor where row 5 would be, as the last shape has no height left.
  expect([0, 4].map((row) => colourAt(x, top + row * 20))).toEqual([white, white]);
});

test("a click on a shape follows its link, or nothing of the cells behind it", async () => {
  const shape = (row: number, link: string, text = "") => `<xdr:twoCellAnchor>
    <xdr:from><xdr:col>0</xdr:col><xdr:row>${row}</xdr:row></xdr:from>
    <xdr:to><xdr:col>1</xdr:col><xdr:row>${row + 1}</xdr:row></xdr:to>
    <xdr:sp><xdr:nvSpPr><xdr:cNvPr id="2">${link}</xdr:cNvPr></xdr:nvSpPr>
    <xdr:spPr>${ground}</xdr:spPr>${text}</xdr:sp></xdr:twoCellAnchor>`;
  const link = '<a:hlinkClick r:id="l"/>';
  const run = (text: string, linked = "") =>
    `<a:r><a:rPr>${linked}</a:rPr><a:t>${text}</a:t></a:r>`;
  // Only "MM" is linked, not the words after it. Without insets the text begins at the very edge
  // of the shape, so x of 50 is on the link and x of 100 behind it.
  const text = `<xdr:txBody><a:bodyPr lIns="0" tIns="0"/><a:p>${run("MM", link)}${run(" no")}</a:p></xdr:txBody>`;
  const frame = (name: string) => `<${name}><a:off x="0" y="0"/><a:ext cx="90" cy="9"/>`;
  const member = (body: string) => `<xdr:sp><xdr:spPr>${frame("a:xfrm")}</a:xfrm>
    ${ground}</xdr:spPr>${body}</xdr:sp>`;
  // Both members have the same frame. The second one has no text and lies over the first, so it
  // covers the link in it.
  const group = `<xdr:grpSp><xdr:grpSpPr>${frame("a:xfrm")}<a:chOff x="0" y="0"/>
    <a:chExt cx="90" cy="9"/></a:xfrm></xdr:grpSpPr>${member(text)}${member("")}</xdr:grpSp>`;
  // The flag s lets the dot match line breaks too, since the shape goes over several lines.
  const covered = shape(3, "").replace(/<xdr:sp>.*<\/xdr:sp>/s, group);
  const drawings = shape(0, "") + shape(1, link) + shape(2, "", text) + covered;
  // All four cells behind the shapes have a link of their own, so a click that fell through a
  // shape would be noticed.
  const sheet = `${first}<hyperlinks><hyperlink ref="A1:A4" location="C99"/></hyperlinks>`;
  await viewer.load(workbookFile({ sheets: [sheet], drawings }).slice().buffer);
  await vi.waitFor(() =>
    expect([34, 54, 74].map((y) => colourAt(100, y))).toEqual([red, red, red]),
  );
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  const cursorAt = async (y: number, x = 60) => {
    await userEvent.hover(host, { position: { x, y } });
    return host.style.cursor;
  };
  expect([await cursorAt(34), await cursorAt(54)]).toEqual(["", "pointer"]);
  expect([await cursorAt(70, 50), await cursorAt(70, 100)]).toEqual(["pointer", ""]);
  expect(await cursorAt(90, 50)).toBe("");
  await userEvent.click(host, { position: { x: 60, y: 34 } });
  expect(host.scrollTop).toBe(0);
  await userEvent.click(host, { position: { x: 60, y: 54 } });
  await vi.waitFor(() => expect(host.scrollTop).toBeGreaterThan(30 * 20));
  // Row 99 begins at 1,960. Staying below 1,200 shows that the shape's link was followed and not
  // the one of the cell behind it.
  expect(host.scrollTop).toBeLessThan(60 * 20);
});

test("what the file lacks leaves a sign over its cells, and is told once", async () => {
  // The picture refers to a part that the workbook doesn't have. Its size of 952,500 units is 100
  // pixels, at 9,525 to a pixel.
  const drawings = `<xdr:oneCellAnchor><xdr:ext cx="952500" cy="952500"/><xdr:pic><xdr:blipFill>
    <a:blip r:embed="gone"/></xdr:blipFill><xdr:spPr/></xdr:pic></xdr:oneCellAnchor>`;
  await viewer.load(workbookFile({ sheets: [first], drawings }).slice().buffer);
  await vi.waitFor(() => expect(colourAt(44 + 10, 22 + 10)).toEqual([243, 244, 246]));
  viewer.setZoom(2);
  // At double zoom the sign is 200 pixels wide and high, so 150 is inside only if it has grown
  // with the sheet.
  await vi.waitFor(() => expect(colourAt(88 + 150, 44 + 150)).toEqual([243, 244, 246]));
  const messages = onError.mock.calls.map(([error]) => error.message);
  // The messages are taken out first, as the teardown allows no errors. The list has one entry
  // although the sheet has been painted again for the zoom.
  onError.mockReset();
  expect(messages).toEqual([expect.stringContaining("picture")]);
});

test("a chart with a sheet of its own fills the window", async () => {
  const file = workbookFile({ sheets: ["", first], charts: [chart], isChartSheet: true });
  await viewer.load(file.slice().buffer);
  // This pixel would be in the corner of the headings on an ordinary sheet. A sheet that is a
  // chart has none, and nothing to scroll.
  await vi.waitFor(() => expect(colourAt(20, 20)).toEqual(red));
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  expect(colourAt(host.clientWidth - 20, host.clientHeight - 20)).toEqual(red);
  expect(host.scrollHeight).toBe(host.clientHeight);
});

test("a long sheet is shown before all of it is read, and its reader stays in place", async () => {
  const rows = "<row><c><v>1</v></c></row>".repeat(3000);
  await viewer.load(workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`] }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  // The load resolves with only some of the 3,000 rows. The height grows later, and the position
  // set in between must not be moved by that.
  expect(host.scrollHeight).toBeLessThan(2500 * 20);
  host.scrollTop = 4000;
  await vi.waitFor(() => expect(host.scrollHeight).toBeGreaterThan(3000 * 20));
  expect(host.scrollTop).toBe(4000);
});

test("whoever goes to the end of a long sheet gets there when all of it is read", async () => {
  const rows = "<row><c><v>1</v></c></row>".repeat(3000);
  await viewer.load(workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`] }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  host.dispatchEvent(new KeyboardEvent("keydown", { key: "End", ctrlKey: true, bubbles: true }));
  // A made-up key event does not scroll by itself, so this goes to the end that is known so far.
  // The viewer has to remember the wish and follow when the real end is there.
  host.scrollTop = host.scrollHeight;
  await vi.waitFor(() => expect(host.scrollTop).toBeGreaterThan(2900 * 20));
});

test("a long sheet whose worker fails says that only its first rows are there", async () => {
  // The spy still calls the real method and only records what it returns, which is how the test
  // gets hold of the worker.
  const workers = vi.spyOn(workbookWorker, "take");
  const rows = "<row><c><v>1</v></c></row>".repeat(60_000);
  await viewer.load(workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`] }).slice().buffer);
  const [worker] = workers.mock.results;
  // The failure is made up while most rows are still to come. Those that were read stay, and a
  // note has to say that they are not all.
  worker?.value.dispatchEvent(new ErrorEvent("error", { message: "out of memory" }));
  await vi.waitFor(() =>
    expect(container.textContent).toMatch(/Only the rows up to [\d,]+ are shown/),
  );
  workers.mockRestore();
  // The failure may be reported as an error, which the teardown would count against the test.
  onError.mockReset();
});

test.each([
  ["all of a sheet", { key: "a" }],
  ["a sheet up to its end", { key: "End", shiftKey: true }],
  ["a column up to its end", { key: "ArrowDown", shiftKey: true }],
])("%s that is still read is copied when everything is there", async (_name, press) => {
  // More than can be copied at once.
  viewer.destroy();
  // 9,000 rows of 40 cells are 360,000, so this limit lets the sheet be read in full.
  viewer = new XlsxViewer(container, { onError, xlsxWorksheetLimits: { maxCells: 400_000 } });
  const rows = `<row>${"<c><v>1</v></c>".repeat(40)}</row>`.repeat(9000);
  await viewer.load(workbookFile({ sheets: [`<sheetData>${rows}</sheetData>`] }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[tabindex]")!;
  const copiedLines = () => {
    const clipboardData = new DataTransfer();
    host.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
    return clipboardData.getData("text/plain").split("\n").length;
  };
  // The browser asks whoever holds the marked text, which is nobody.
  const late = new DataTransfer();
  const asking = vi.spyOn(document, "execCommand").mockImplementation(() => {
    // Stands in for the browser's copy command: it sends the event to the body and, like the
    // command, gives true if a handler took it. dispatchEvent gives false when the default was
    // prevented, hence the negation.
    const event = { clipboardData: late, bubbles: true, cancelable: true };
    return !document.body.dispatchEvent(new ClipboardEvent("copy", event));
  });
  const focus = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  // This runs even if an expectation fails, so the replaced methods of the document can't leak
  // into later tests.
  onTestFinished(() => {
    asking.mockRestore();
    focus.mockRestore();
  });
  host.focus();
  // A press by the browser takes so long that all may be read by then.
  host.dispatchEvent(new KeyboardEvent("keydown", { ...press, ctrlKey: true, bubbles: true }));
  // An empty text also splits into one line. So nothing of the unfinished sheet may be passed off
  // as all of it.
  expect(copiedLines()).toBe(1);
  // Each of the selections goes over all rows, whether it takes one column or 40, so 9,000 lines
  // are right for all three.
  await vi.waitFor(() => expect(late.getData("text/plain").split("\n")).toHaveLength(9000));
});

test("a picture is cropped and turned over its cells", async () => {
  const half = (x: number, fill: string) =>
    `<rect x="${x}" width="50" height="100" fill="${fill}"/>`;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100">
    ${half(0, "lime")}${half(50, "lime")}${half(100, "red")}${half(150, "blue")}</svg>`;
  // The crop takes 50 percent off the left, which leaves red and blue. The rotation is in
  // 60,000ths of a degree, so this is half a turn: blue comes to the left and red to the right.
  const picture = { svg, crop: 'l="50000"', transform: 'rot="10800000"' };
  await viewer.load(workbookFile({ sheets: [first], picture }).slice().buffer);
  await vi.waitFor(() => expect(colourAt(44 + 150, 22 + 50)).toEqual(red));
  expect(colourAt(44 + 50, 22 + 50)).toEqual(blue);
});

test("an icon stands before the value that it goes with", async () => {
  // 95 is above the last threshold of 90, so it gets the third icon of the set, the green light.
  const points = `<cfvo type="num" val="0"/><cfvo type="num" val="50"/><cfvo type="num" val="90"/>`;
  const sheet = `<sheetData><row r="1"><c><v>95</v></c></row></sheetData>
    <conditionalFormatting sqref="A1"><cfRule type="iconSet" priority="1">
    <iconSet iconSet="3TrafficLights1">${points}</iconSet></cfRule></conditionalFormatting>`;
  await viewer.load(workbookFile({ sheets: [sheet] }).slice().buffer);
  // Green must lead red by more than 40, which no grey of lines or letters does.
  const isGreen = ([red = 0, green = 0]: readonly number[]) => green > red + 40;
  // Scans x from 30 to 59, across the left edge of A1 at 44. The number itself stands at the right
  // of its cell.
  const start = Array.from({ length: 30 }, (_, at) => 30 + at);
  await vi.waitFor(() => expect(start.some((x) => isGreen(colourAt(x, 34)))).toBe(true));
});

test("lines from corner to corner, patterns and gradients show as such", async () => {
  const paint = (rgb: string) => `<color rgb="${rgb}"/>`;
  const looks = `<fills><fill/><fill><patternFill patternType="darkHorizontal"><fgColor rgb="FFFF0000"/></patternFill></fill>
    <fill><gradientFill degree="90"><stop position="0">${paint("FFFF0000")}</stop><stop position="1">${paint("FF0000FF")}</stop></gradientFill></fill></fills>
    <borders><border/><border diagonalDown="1"><left style="thick">${paint("FFFF0000")}</left><diagonal style="thick">${paint("FFFF0000")}</diagonal></border></borders>
    <cellXfs><xf/><xf borderId="1"/><xf fillId="1"/><xf fillId="2"/></cellXfs>`;
  const row = '<row ht="30"><c s="1"/><c s="2"/><c s="3"/></row>';
  await viewer.load(
    workbookFile({ sheets: [`<sheetData>${row}</sheetData>`], styles: looks }).slice().buffer,
  );
  // The row is 30 points high, which makes 40 pixels.
  const [left, top, width, height] = [44, 22, 64, 40];
  // Reads a line of pixels down the middle of a column and leaves out two at either end, where
  // borders and the grid would get in the way.
  const down = (column: number) =>
    Array.from({ length: height - 4 }, (_, y) => colourAt(left + column * width + 32, top + 2 + y));
  await vi.waitFor(() => expect(down(0)).toContainEqual(red));
  expect(colourAt(left + 1, top + 30)).toEqual(red);
  // Both red and white along the same line: a diagonal crosses it and the cell is not filled.
  expect(down(0)).toContainEqual([255, 255, 255]);
  // A set compares arrays by identity, so the colours are made into strings first.
  const stripes = down(1).map((color) => color.join());
  expect(new Set(stripes)).toContain("255,255,255");
  expect(new Set(stripes)).toContain("255,0,0");
  // At 90 degrees the gradient runs downwards, so the top is nearly all red and the bottom nearly
  // all blue.
  const [first, last] = [down(2).at(0)!, down(2).at(-1)!];
  expect(first[0]).toBeGreaterThan(200);
  expect(last[2]).toBeGreaterThan(200);
});

test("who can't see the sheet hears the cell that keys have picked, and no other rows", async () => {
  const merged = `${first}<mergeCells><mergeCell ref="A2:A3"/></mergeCells>`;
  await viewer.load(workbookFile({ sheets: [merged, second], styles }).slice().buffer);
  const host = container.querySelector<HTMLElement>("[role=grid], [tabindex]")!;
  const active = () => host.ariaActiveDescendantElement?.textContent;
  await vi.waitFor(() => expect(active()).toBe("A1, Weight"));
  expect(host).toMatchObject({ role: "grid", ariaLabel: "Sheet 1" });
  expect(host.closest("[role=application]")).not.toBeNull();
  host.focus();
  // A screen reader whose cell is gone would read out all of them.
  const elements = [...host.querySelectorAll("[role]")];
  await userEvent.keyboard("{ArrowRight}");
  await vi.waitFor(() => expect(active()).toBe("B1, 2.3 kg"));
  expect(elements.every((element) => element.isConnected)).toBe(true);
  await userEvent.keyboard("{ArrowLeft}{ArrowDown}{ArrowDown}");
  // The merged A2:A3 is told by the name and the value of its first cell.
  await vi.waitFor(() => expect(active()).toBe("A2, TRUE"));
  // The row that was left is still there for a screen reader to come from.
  const rows = [...host.querySelectorAll("[role=row]")];
  // Only the row that was left and the one reached are there, not row 40 or others that have
  // content.
  expect(rows.map(({ ariaRowIndex }) => ariaRowIndex)).toEqual(["1", "2"]);
  expect(rows[1]!.children[1]).toMatchObject({ ariaColIndex: "2" });
  container.querySelectorAll<HTMLElement>("[role=tab]")[1]!.click();
  await vi.waitFor(() => expect(host.ariaLabel).toBe("Sheet 2"));
});

test("a search goes through what all sheets show, and tells of what is hidden", async () => {
  const text = (place: string, words: string) => `<c r="${place}" t="str"><v>${words}</v></c>`;
  // A3 is in a hidden row. C300 differs from the words sought in case, in a doubled space and in a
  // full stop at its end, and must still be found.
  const list = `<sheetData><row r="1">${text("A1", "Customer")}</row>
    <row r="2">${text("A2", "Other")}<c r="B2" s="1"><v>1529.57</v></c></row>
    <row r="3" hidden="1">${text("A3", "Partners Ltd")}</row>
    <row r="300">${text("C300", "PARTNERS  ltd.")}</row></sheetData>`;
  // B1 is covered by the merged cell, so its text is never shown and must not count as a match.
  const merged = `<sheetData><row r="1">${text("A1", "Total")}${text("B1", "Partners Ltd")}</row></sheetData>
    <mergeCells><mergeCell ref="A1:B1"/></mergeCells>`;
  const last = `<sheetData><row r="4">${text("B4", "Pártners Ltd")}</row></sheetData>`;
  const file = workbookFile({
    sheets: [list, merged, last],
    styles: '<cellXfs><xf/><xf numFmtId="4"/></cellXfs>',
  });
  await viewer.load(file.slice().buffer);
  const picked = () => {
    const focused = container.querySelector("[role=grid]")?.ariaActiveDescendantElement;
    const tab = container.querySelector("[role=tab][aria-selected=true]");
    return `${tab?.textContent}, ${focused?.textContent}`;
  };
  const note = () => container.querySelector("[role=status]")!.textContent;
  // The three are A3 and C300 on the first sheet and B4 on the last, where an accent makes no
  // difference.
  expect(await viewer.findText("partners ltd")).toHaveLength(3);
  expect(await viewer.findNext()).toEqual({ matchIndex: 0 });
  await vi.waitFor(() => expect(note()).toContain("A3 is in a hidden row or column."));
  expect(await viewer.findNext()).toEqual({ matchIndex: 1 });
  await vi.waitFor(() => expect(picked()).toBe("Sheet 1, C300, PARTNERS  ltd."));
  expect(note()).toBe("Hidden rows: 1.");
  await viewer.findNext();
  await vi.waitFor(() => expect(picked()).toBe("Sheet 3, B4, Pártners Ltd"));
  // After the last match the search begins again at the first one, and going back from there leads
  // to the last.
  expect(await viewer.findNext()).toEqual({ matchIndex: 0 });
  expect(await viewer.findPrev()).toEqual({ matchIndex: 2 });
  await vi.waitFor(() => expect(picked()).toBe("Sheet 3, B4, Pártners Ltd"));
  // However its thousands are parted.
  expect(await viewer.findText("1529.5")).toEqual([{ sheet: 0, row: 2, col: 2 }]);
  expect(await viewer.findText("1,529")).toHaveLength(1);
  expect(await viewer.findText("nobody")).toHaveLength(0);
  expect(await viewer.findNext()).toBeUndefined();
});

test.each([
  ["is told of if it has no values", "<c/>", "<rowFields/>", true],
  ["says nothing if it has some", "<c><v>1</v></c>", "<rowFields/>", false],
  ["says nothing if nothing is chosen for it", "<c/>", "", false],
])("a pivot table %s", async (_name, cell, fields, isTold) => {
  const sheets = [`<sheetData><row r="2">${cell}</row></sheetData>`];
  const pivot = `<location ref="A2:C4" firstDataRow="1"/>${fields}`;
  await viewer.load(workbookFile({ sheets, pivot }).slice().buffer);
  const note = container.querySelector("[role=status]")?.textContent;
  // An absent note would give undefined here and not false, so the cases that say nothing still
  // require the element to be there.
  expect(note?.includes("pivot table in A2")).toBe(isTold);
});
