/*
 * Drives the scroll viewer in a real browser and checks what marked text yields on the clipboard,
 * in the browser's own selection and in search. Each test builds a small document as
 * WordprocessingML strings, loads it into the shared viewer, finds words by the rectangles of
 * their spans, and sends mouse events or key presses there. The result is read back through a copy
 * event made by script. The container and viewer are made anew for each test, and words can be
 * located only once a document has been loaded.
 */
import { mathRenderer } from "@orvane/core/equations/math-renderer";
import { heapOfMarks } from "@orvane/core/text/letter-runs.fixture";
import { documentFile } from "@orvane/parsers/docx/document.fixture";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { onPage } from "../document/on-page.fixture.ts";
import { anchoredBox } from "../document/pictures.fixture.ts";
import { DocxScrollViewer } from "./docx-scroll-viewer.ts";

let container: HTMLElement;
let viewer: DocxScrollViewer;
/**
 * Shared by all tests and reset before each, so that a count of calls covers one test only.
 */
const onLateCopy = vi.fn();

beforeEach(() => {
  container = document.createElement("div");
  // Fixed at the top left of the window, so that client coordinates inside the container are also
  // its own. The width leaves 32 pixels beside a page of 600, and the height of 500 is what the
  // check for visible words further down counts on.
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:632px;height:500px";
  document.body.append(container);
  onLateCopy.mockReset();
  const options = { ...onPage, enableTextSelection: true, dpr: 1, onLateCopy, math: mathRenderer };
  viewer = new DocxScrollViewer(container, options);
});

afterEach(() => {
  // Destroys whichever viewer is current, which in the test of tracked changes is the one made
  // there.
  viewer.destroy();
  container.remove();
});

/**
 * The content goes into the XML as it is, so callers must escape it themselves. Spaces at its ends
 * survive because of xml:space.
 */
const text = (content: string, look = "") =>
  `<w:p><w:pPr>${look}</w:pPr><w:r><w:t xml:space="preserve">${content}</w:t></w:r></w:p>`;
const pageBreak = `<w:p><w:r><w:br w:type="page"/></w:r></w:p>`;
/**
 * An empty cell still gets a paragraph, since the format demands one in every cell.
 */
const cell = (content: string) =>
  `<w:tc><w:tcPr><w:tcW w:w="2000" w:type="dxa"/></w:tcPr>${content ? text(content) : "<w:p/>"}</w:tc>`;
/**
 * The grid has three columns, so rows need three cells. Together they take 6000 twips of the 7800
 * between the margins.
 */
const table = (rows: readonly string[][]) =>
  `<w:tbl><w:tblGrid>${'<w:gridCol w:w="2000"/>'.repeat(3)}</w:tblGrid>${rows
    .map((cells) => `<w:tr>${cells.map(cell).join("")}</w:tr>`)
    .join("")}</w:tbl>`;
/** 600 CSS pixels wide at zoom 1. */
const page = (more = "") =>
  `<w:sectPr><w:pgSz w:w="9000" w:h="6000"/><w:pgMar w:top="600" w:right="600" w:bottom="600" w:left="600"/>${more}</w:sectPr>`;

/**
 * The section properties must come last in the body. The slice gives the bytes a buffer of exactly
 * their own length, where the buffer behind a view may be longer.
 */
function open(body: string, section = page()): Promise<void> {
  return viewer.load(documentFile(`${body}${section}`).slice().buffer);
}

function boxOf(words: string): DOMRect {
  const spans = [...container.querySelectorAll("[data-run-index]")];
  return spans.find(({ textContent }) => textContent.includes(words))!.getBoundingClientRect();
}

const host = () => container.querySelector<HTMLElement>("[tabindex]")!;

/**
 * Goes to whatever lies on top at that point, as a real press would, or to the body where the
 * point is outside the window. The defaults stand for a single click with the main button held.
 */
function mouse(type: string, clientX: number, clientY: number, more: MouseEventInit = {}): void {
  const target = document.elementFromPoint(clientX, clientY) ?? document.body;
  const event = { clientX, clientY, buttons: 1, detail: 1, bubbles: true, cancelable: true };
  target.dispatchEvent(new MouseEvent(type, { ...event, ...more }));
}

type Point = readonly [x: number, y: number];

/**
 * The extra settings go with the press alone, so a click count or a held Shift must take effect
 * there.
 */
function drag(from: Point, to: Point, more?: MouseEventInit): void {
  mouse("mousedown", ...from, more);
  mouse("mousemove", ...to);
  mouse("mouseup", ...to);
}

const copied = () => copiedAs("text/plain");

/**
 * The transfer object is new each time and read as soon as the event has been handled. Text that
 * the viewer supplies any later is missed, and the result is then empty.
 */
function copiedAs(type: string): string {
  const clipboardData = new DataTransfer();
  const event = { clipboardData, bubbles: true, cancelable: true };
  host().dispatchEvent(new ClipboardEvent("copy", event));
  return clipboardData.getData(type);
}

test("white space counts as the nearest place in the nearest line", async () => {
  await open(`${text("First")}${text("Second line")}${text("Third")}`);
  const [first, second] = [boxOf("First"), boxOf("Second")];
  const [inFirst, inSecond] = [first.y + first.height / 2, second.y + second.height / 2];
  // Both points lie left of their lines. The end thus falls before "Second", and not even the line
  // break is copied.
  drag([first.x - 20, inFirst], [first.x - 20, inSecond]);
  expect(copied()).toBe("First");
  drag([second.x + 1, inSecond], [second.right + 200, inSecond]);
  expect(copied()).toBe("Second line");
  expect(getSelection()?.toString().trim()).toBe("Second line");
  // Ends near the bottom of the container, under all lines, where the last line is the nearest.
  drag([second.x - 20, inSecond], [second.right + 200, container.clientHeight - 5]);
  expect(copied()).toBe("Second line\nThird");
});

test("cells are copied with tabs, also around empty ones, and columns one by one", async () => {
  const rows = [
    ["Bread", "", "3.20"],
    ["", "milk", "1.10"],
  ];
  await open(`${text("Before")}${table(rows)}${text("After")}`);
  const [start, end] = [boxOf("Before"), boxOf("After")];
  drag([start.x, start.y + 5], [end.right + 5, end.y + 5]);
  // An empty cell leaves its tabs standing: two in a row after "Bread", and one at the start of
  // the next row.
  expect(copied()).toBe("Before\nBread\t\t3.20\n\tmilk\t1.10\nAfter");

  const lines = Array.from({ length: 30 }, (_, line) => text(`Line ${line}.`)).join("");
  await open(lines, page('<w:cols w:num="2" w:space="400"/>'));
  const [one, three] = [boxOf("Line 1."), boxOf("Line 3.")];
  // Each column is (7800 - 400) / 2 = 3700 twips wide, about 247 pixels. Lines taken across the
  // whole page would bring in words of the second column.
  drag([one.x - 10, one.y + 5], [three.right + 100, three.y + 5]);
  expect(copied()).toBe("Line 1.\nLine 2.\nLine 3.");
});

test("the heading of a table is copied once, however many pages repeat it", async () => {
  const rows = Array.from({ length: 30 }, (_, row) => [`Row ${row}`, "", "x"]);
  // A string pattern replaces its first match only, so just the first row becomes a heading.
  const headed = table([["Name", "", "Sign"], ...rows]).replace(
    "<w:tr>",
    "<w:tr><w:trPr><w:tblHeader/></w:trPr>",
  );
  await open(headed);
  // Without a second page the heading would not be repeated, and the test would prove nothing.
  expect(viewer.pageCount).toBeGreaterThan(1);
  host().focus();
  await userEvent.keyboard("{Control>}a{/Control}");
  const all = [["Name", "", "Sign"], ...rows].map((cells) => cells.join("\t")).join("\n");
  // The text of the whole document may not be ready right after the keys, so the copy is repeated
  // until it is complete.
  await vi.waitFor(() => expect(copied()).toBe(all));
});

test("formulas are copied and found with the words around them", async () => {
  const letter = (name: string) => `<m:r><m:t>${name}</m:t></m:r>`;
  const fraction = `<m:f><m:num>${letter("a")}</m:num><m:den>${letter("b+1")}</m:den></m:f>`;
  const run = (words: string) => `<w:r><w:t xml:space="preserve">${words}</w:t></w:r>`;
  await open(`<w:p>${run("Let ")}<m:oMath>${fraction}</m:oMath>${run(" be small")}</w:p>`);
  const { x, y } = boxOf("Let");
  drag([x + 1, y + 5], [x + 1, y + 5], { detail: 3 });
  // The fraction becomes one line of text, with brackets that keep b+1 together as the
  // denominator.
  expect(copied()).toBe("Let a/(b+1) be small");
  // The search ignores case and may end in the middle of a formula. Its one match is marked in two
  // elements.
  expect(await viewer.findText("let a/(b")).toHaveLength(1);
  expect(container.querySelectorAll("[data-active]")).toHaveLength(2);
});

test("changes are marked as what they are, and copied as the text that they leave", async () => {
  // The viewer from the setup does not show tracked changes, so another takes its place in the
  // same container.
  viewer.destroy();
  const options = { ...onPage, enableTextSelection: true, showTrackedChanges: true, dpr: 1 };
  viewer = new DocxScrollViewer(container, options);
  const changed = (name: string, inner: string) =>
    `<w:${name} w:id="1" w:author="Ann"><w:r>${inner}</w:r></w:${name}>`;
  const changes = [
    changed("del", "<w:delText>thirty</w:delText>"),
    changed("ins", "<w:t>sixty</w:t>"),
    changed("moveFrom", "<w:t>whole</w:t>"),
    '<w:r><w:rPr><w:b/><w:rPrChange w:author="Ann"><w:rPr/></w:rPrChange></w:rPr><w:t xml:space="preserve"> days</w:t></w:r>',
  ];
  const start = '<w:r><w:t xml:space="preserve">In </w:t></w:r>';
  await open(`<w:p>${start}${changes.join("")}</w:p>`);
  expect(viewer.hasTrackedChanges).toBe(true);
  const spans = [...container.querySelectorAll<HTMLElement>("[data-run-index]")];
  // Text that was moved away has the role of a deletion, and a mere change of formatting that of a
  // mark.
  expect(spans.map(({ role, textContent }) => [role, textContent])).toEqual([
    [null, "In "],
    ["deletion", "thirty"],
    ["insertion", "sixty"],
    ["deletion", "whole"],
    ["mark", " days"],
  ]);
  host().focus();
  await userEvent.keyboard("{Control>}a{/Control}");
  // Neither "thirty" nor "whole" is copied, which leaves "In " + "sixty" + " days".
  await vi.waitFor(() => expect(copied()).toBe("In sixty days"));
  // Search finds the old wording as well as the new, each across the pieces that do not belong to
  // it.
  for (const words of ["In thirty", "In sixty days"]) {
    expect(await viewer.findText(words)).toHaveLength(1);
  }
  // Whoever marks nothing else wants it.
  const { x, right, y } = boxOf("thirty");
  drag([x, y + 5], [right, y + 5]);
  expect(copied()).toBe("thirty");
  // The answer depends on the document that is loaded, not on the option, which is still on.
  await open(text("as it was"));
  expect(viewer.hasTrackedChanges).toBe(false);
});

test("text from right to left is marked as it is read", async () => {
  await open(text("שלום לכולם וברוכים", "<w:bidi/>"));
  const { right, y } = boxOf("שלום");
  // The line begins at its right edge, so a double press just beyond it takes the first word.
  drag([right + 20, y + 5], [right - 3, y + 5], { detail: 2 });
  expect(copied()).toBe("שלום");
  // To the left is forward here: the selection grows by the second word.
  await userEvent.keyboard("{Control>}{Shift>}{ArrowLeft}{/Shift}{/Control}");
  expect(copied()).toBe("שלום לכולם");
});

test("in upright lines the arrows lead down the line, and to the next one on the left", async () => {
  // Without a font for them, letters are narrow: these fill several lines all the same.
  const lines = "一二三四五六七八九十".repeat(20);
  await open(text(lines), page('<w:textDirection w:val="tbRl"/>'));
  const { x, y, width } = boxOf("一");
  // A press without movement at the top of the first line puts the caret before its first
  // character.
  drag([x + width / 2, y], [x + width / 2, y]);
  await userEvent.keyboard("{Shift>}{ArrowDown}{ArrowDown}{/Shift}");
  expect(copied()).toBe("一二");
  await userEvent.keyboard("{Shift>}{ArrowLeft}{/Shift}");
  // One step to the left adds about a line. How many characters that is depends on the font, so
  // only a lower bound and the start are checked.
  expect(copied().length).toBeGreaterThan(10);
  expect(lines.startsWith(copied())).toBe(true);
});

test("what has left the page is copied as well, and what was never on it", async () => {
  const pages = Array.from({ length: 12 }, (_, index) => text(`Page ${index} says this`));
  await open(pages.join(pageBreak));
  const { x, y } = boxOf("Page 0");
  // The button stays down while the pages scroll by, so the selection has to outlast the page it
  // began on.
  mouse("mousedown", x, y + 5);
  for (let index = 1; index < 9; index++) {
    viewer.scrollToPage(index);
    await vi.waitFor(() => expect(boxOf(`Page ${index}`)).toBeDefined());
  }
  const { right, y: line } = boxOf("Page 8");
  mouse("mousemove", right + 5, line + 5);
  mouse("mouseup", right + 5, line + 5);
  const all = pages.map((_, index) => `Page ${index} says this`);
  // Pages 0 to 8 are joined by single line breaks: the paragraphs that hold only a page break add
  // no lines.
  await vi.waitFor(() => expect(copied()).toBe(all.slice(0, 9).join("\n")));
  // Later pages stand behind earlier ones, whichever came first.
  viewer.scrollToPage(5);
  await vi.waitFor(() => {
    const shown = [...container.querySelectorAll("[data-overlay=text]")];
    const texts = shown.map(({ textContent }) => textContent.trim()).filter(Boolean);
    expect(texts.length).toBeGreaterThan(2);
    // Sorting as strings matches the order of pages while their numbers have one digit; "Page 10"
    // would come before "Page 2".
    expect(texts).toEqual(texts.toSorted());
  });
  host().focus();
  await userEvent.keyboard("{Control>}a{/Control}");
  // Now pages 9 to 11 are included, which lie past the last one scrolled to.
  await vi.waitFor(() => expect(copied()).toBe(all.join("\n")));
});

test("the keys go on from the ends of the document, and show them", async () => {
  const lines = Array.from({ length: 80 }, (_, line) => text(`Line ${line}.`));
  // 15000 twips are 1000 pixels, twice the height of the container. Showing the right page is not
  // enough, then; it must be scrolled to the right place.
  const tall = '<w:sectPr><w:pgSz w:w="9000" w:h="15000"/></w:sectPr>';
  await open(`${text("Start")}${pageBreak.repeat(9)}${lines.join("")}${text("The end")}`, tall);
  host().focus();
  const seen = (words: string) =>
    vi.waitFor(() => {
      const { top, bottom } = boxOf(words);
      expect([top >= 0, bottom <= 500]).toEqual([true, true]);
    });
  await userEvent.keyboard(
    "{Control>}a{/Control}{Shift>}{ArrowLeft}{ArrowLeft}{ArrowLeft}{/Shift}",
  );
  await seen("The end");
  await userEvent.keyboard("{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}");
  // Five steps back from the end of "The end" leave "Th", and the pattern also accepts "The" with
  // or without its space. The s flag lets the dot run over line breaks.
  await vi.waitFor(() => expect(copied()).toMatch(/^Start\n.*\nTh[e ]*$/s));
  await userEvent.keyboard("{Control>}{Shift>}{Home}{/Shift}{/Control}");
  await seen("Start");
  await userEvent.keyboard("{Control>}{Shift>}{End}{/Shift}{/Control}");
  await seen("The end");
});

test("a click beside the document marks nothing in it, while the browser's command marks all", async () => {
  await open(`${text("First")}${text("Second")}`);
  const below = { x: 20, y: container.clientHeight + 20 };
  await userEvent.click(document.documentElement, { position: below });
  expect(getSelection()?.toString()).toBe("");
  document.execCommand("selectAll");
  await vi.waitFor(() => expect(copied()).toBe("First\nSecond"));
});

test("text that is read too late to be copied says so, and is copied the next time", async () => {
  await open(Array.from({ length: 12 }, () => text("Page")).join(pageBreak));
  // From here on the browser's own commands do nothing and report failure.
  const tooLate = vi.spyOn(document, "execCommand").mockReturnValue(false);
  host().focus();
  // A press by the browser takes so long that the text may be read by then.
  host().dispatchEvent(new KeyboardEvent("keydown", { key: "a", ctrlKey: true, bubbles: true }));
  expect(copied()).toBe("");
  await vi.waitFor(() => expect(onLateCopy).toHaveBeenCalledOnce());
  // The copy that came too late was empty, but by now the text of all 12 pages has been read.
  expect(copied().split("\n")).toHaveLength(12);
  tooLate.mockRestore();
});

test("the second and third click take the word and the paragraph, and Shift goes on", async () => {
  await open(`${text("Some words here.")}${text("And more")}`);
  const { x, y, width } = boxOf("Some");
  // The box is that of the whole run of 16 characters, so its middle falls in "words" and not in
  // "Some".
  const at: Point = [x + width / 2, y + 5];
  drag(at, at, { detail: 2 });
  expect(copied()).toBe("words");
  drag(at, at, { detail: 3 });
  expect(copied()).toBe("Some words here.");
  drag([x, y + 5], [x, y + 5]);
  expect(copied()).toBe("");
  await userEvent.keyboard("{Shift>}{ArrowRight}{ArrowRight}{/Shift}");
  expect(copied()).toBe("So");
  await userEvent.keyboard("{Shift>}{End}{/Shift}");
  expect(copied()).toBe("Some words here.");
  await userEvent.keyboard("{Shift>}{ArrowDown}{/Shift}");
  expect(copied()).toBe("Some words here.\nAnd more");
  const more = boxOf("And more");
  // Shift moves only the end of the selection. It goes back to just before "And", which drops the
  // line break too.
  drag([more.x, more.y + 5], [more.x, more.y + 5], { shiftKey: true });
  expect(copied()).toBe("Some words here.");
});

test("a paragraph is taken whole where it goes on on the next page", async () => {
  const long = Array.from({ length: 500 }, (_, word) => `word${word}`).join(" ");
  await open(`${text("Before")}${text(long)}${text("After")}`);
  // Waits for the last word to be drawn, so that the paragraph is laid out to its end on a later
  // page.
  await vi.waitFor(() => expect(boxOf("word499")).toBeDefined());
  const { x, y } = boxOf("word0");
  drag([x + 5, y + 5], [x + 5, y + 5], { detail: 3 });
  expect(copied()).toBe(long);
});

test("a box over later text is marked where it is seen, and copied after what it hangs on", async () => {
  await open(
    `<w:p><w:r><w:t>Form</w:t></w:r>${anchoredBox("Ada", 42)}</w:p>${text("_".repeat(50))}`,
  );
  const [box, line] = [boxOf("Ada"), boxOf("___")];
  // The next checks make sure that the box really overlaps the line and lies on top of it;
  // otherwise the drag would not show which of the two is marked.
  const inBox = (box.top + box.bottom) / 2;
  expect(inBox).toBeLessThan(line.bottom);
  expect(inBox).toBeGreaterThan(line.top);
  expect(document.elementFromPoint(box.x + 5, inBox)?.textContent).toBe("Ada");
  drag([box.x + 1, inBox], [box.right - 1, inBox]);
  expect(copied()).toBe("Ada");
  const form = boxOf("Form");
  drag([form.x + 1, form.y + 3], [line.right + 5, line.bottom - 2]);
  // The box is copied after the paragraph it is anchored in, although it is seen over the later
  // line.
  expect(copied()).toBe(`Form\nAda\n${"_".repeat(50)}`);
});

test("the browser lays out few of the accents that are heaped on one letter", async () => {
  await open(text(heapOfMarks));
  const letters = () => container.querySelector("[data-run-index]")?.textContent;
  await expect.poll(letters).toMatch(/^e\u0301{9,200}$/);
});

test("what follows a heap of accents is marked as it is copied", async () => {
  // 300 accents are more than the 200 that the test before allows on the page, so the text shown
  // is shorter than the text copied.
  const heap = `e${"\u0301".repeat(300)}`;
  await open(text(`${heap} and then more`));
  const { x, y } = boxOf("and then");
  drag([x, y + 5], [x, y + 5]);
  // Extends to the end of the line, then back by two words, over "more" and "then".
  await userEvent.keyboard(
    "{Shift>}{End}{/Shift}{Control>}{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}{/Control}",
  );
  expect(copied()).toBe(`${heap} and `);
  // The browser's selection holds the shortened heap, so the number of accents is left open.
  expect(getSelection()?.toString()).toMatch(/^e\u0301+ and $/);
});

test("a sentence is found past the number of its note, and over the end of its page", async () => {
  const words = Array.from({ length: 500 }, (_, word) => `word${word}`);
  const run = (content: string) => `<w:r><w:t xml:space="preserve">${content}</w:t></w:r>`;
  const mention = `<w:r><w:footnoteReference w:id="1"/></w:r>`;
  const long = `<w:p>${run("word0 word1")}${mention}${run(` ${words.slice(2).join(" ")}`)}</w:p>`;
  const footnotes = `<w:footnote w:id="1">${text("What a note says")}</w:footnote>`;
  // Loads directly, because the helper has no way to pass footnotes.
  await viewer.load(documentFile(`${long}${page()}`, { footnotes }).slice().buffer);
  expect(await viewer.findText("word1 word2")).toHaveLength(1);
  // Each word contains "word" once, so the matches on the first page count the words that fit
  // there.
  const onFirst = (await viewer.findText("word")).filter(({ location }) => location.page === 0);
  const end = onFirst.length;
  expect(end).toBeLessThan(words.length);
  // Two words from either side of the page's end: if 300 fit, these are word298 to word301.
  const across = await viewer.findText(words.slice(end - 2, end + 2).join(" "));
  // A match over two pages counts once, at the page where it starts.
  expect(across.map(({ location }) => location)).toEqual([{ page: 0 }]);
  await viewer.findNext();
  const marked = () => container.querySelectorAll("[data-active=true]").length;
  await vi.waitFor(() => expect(marked()).toBeGreaterThan(1));
});

test("copies have their headings, lists, tables, links and bold words, and leave out what is hidden", async () => {
  const run = (content: string, look = "") =>
    `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${content}</w:t></w:r>`;
  const deleted = `<w:del w:id="1" w:author="Ann"><w:r><w:delText>gone </w:delText></w:r></w:del>`;
  await open(
    [
      text("Trees", '<w:outlineLvl w:val="1"/>'),
      `<w:p>${run("We plant ")}${run("oaks", "<w:b/>")}${run(" and ", "<w:i/>")}${run("secret ", "<w:vanish/>")}${deleted}${run("elms &amp; more")}</w:p>`,
      table([
        ["Tree", "", "Price"],
        ["Oak", "big", "150"],
      ]),
      pageBreak,
      text("The end"),
    ].join(""),
  );
  await userEvent.click(host());
  await userEvent.keyboard("{Control>}a{/Control}");
  // Outline levels count from 0, so level 1 becomes h2. The hidden and the deleted words are
  // missing, the ampersand is escaped again, and the page break leaves no paragraph behind.
  await vi.waitFor(() =>
    expect(copiedAs("text/html")).toBe(
      "<h2>Trees</h2><p>We plant <b>oaks</b><i> and </i>elms &amp; more</p>" +
        '<table border="1" cellspacing="0"><tr><td>Tree</td><td></td><td>Price</td></tr>' +
        "<tr><td>Oak</td><td>big</td><td>150</td></tr></table><p>The end</p>",
    ),
  );
});
