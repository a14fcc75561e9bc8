/*
 * Drives the application in a browser to see how files of text are shown, searched, scrolled,
 * selected and copied. openFile puts the text into a blob, hands it to the application as the
 * attachment of one message and clicks it; area then waits until rows are drawn. From there the
 * cases act through keys, scrolling and selections, and judge by what a user would get: boxes on
 * the screen, the selection, the copied text. Where an answer may come late, the check is retried
 * with vi.waitFor.
 */
import { expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { message, workspaceAnswers } from "../../dev/workspace-answers.ts";

/** For how many seconds the page has worked so far, however long it had to wait for its turn. */
async function workOfPage(): Promise<number> {
  const { metrics } = await cdp().send("Performance.getMetrics");
  // Without the metric this is NaN, which is below no limit, so the time check fails instead of
  // passing unnoticed.
  return metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN;
}

async function openFile(name: string, text: string): Promise<void> {
  // What follows the mark stays out of the address, as the way to ask for text does.
  const url = `${URL.createObjectURL(new Blob([text]))}#?`;
  const block = { type: "attachment", name, url, size: "" } as const;
  const core = new CoreDouble(
    workspaceAnswers([{ ...message("m1", "agent", ""), blocks: [block] }]),
  );
  core.answers["analytics.record"] = null;
  showApplication(core);
  const file = page.getByTitle(name);
  await expect.element(file).toBeVisible();
  await new Promise((resolve) => setTimeout(resolve, 300));
  (file.element() as HTMLElement).click();
}

/**
 * Waits for an element with data-row, not just for the section. The cases that open a .md file
 * look the section up themselves.
 */
const area = (name: string) =>
  vi.waitFor(() => {
    const found = document.querySelector<HTMLElement>(`section[aria-label="${name}"]`);
    if (!found?.querySelector("[data-row]")) throw new Error(`${name} isn't shown yet`);
    return found;
  });

/** What a copy takes along. */
function copied(from: Element): string {
  // An event sent by script makes the browser copy nothing itself, so the data holds just what a
  // handler of the page put in, and is empty if none did.
  const clipboardData = new DataTransfer();
  const options = { clipboardData, bubbles: true, cancelable: true };
  from.dispatchEvent(new ClipboardEvent("copy", options));
  return clipboardData.getData("text/plain");
}

test.each([
  ["200,000 rows", "a.csv", `tree,count\n${"Oak,3\n".repeat(200_000)}`],
  ["100,000 columns", "b.csv", `${"tree,".repeat(99_999)}tree`],
  ["a wide row above short ones", "c.csv", `${",".repeat(2000)}\n${"a\n".repeat(2000)}`],
  ["one line of 20 MB", "d.json", `[${'{"tree":"Oak"},'.repeat(1_300_000)}1]`],
  ["a million empty lines", "e.txt", "\n".repeat(1_000_000)],
])("A file with %s opens at once, and never holds the window", async (_name, name, text) => {
  // Has to be sent before the metrics are read; threadTicks makes them count the time the thread
  // ran instead of the time on the clock.
  await cdp().send("Performance.enable", { timeDomain: "threadTicks" });
  await openFile(name, text);
  const before = await workOfPage();
  const rows = await area(name);
  rows.scrollTo(rows.scrollWidth, rows.scrollHeight);
  await new Promise((resolve) => setTimeout(resolve, 300));
  // What went wrong here before took many seconds.
  expect((await workOfPage()) - before).toBeLessThan(3);
  // Counts cells and rows in the document: 200,000 rows of two cells drawn in full would make over
  // 400,000 elements, so no more than a part of them may be there.
  expect(rows.querySelectorAll("[data-row] > *, div[data-row]").length).toBeLessThan(3000);
});

test("All of a table is selected and copied, also what isn't drawn", async () => {
  const rows = Array.from({ length: 3000 }, (_, row) => `tree ${row},"${row},5"`);
  await openFile("trees.csv", `name,size\n${rows.join("\n")}`);
  const table = await area("trees.csv");
  table.focus();
  await userEvent.keyboard("{Control>}a{/Control}");
  const all = copied(table).split("\n");
  expect([all.length, all[0], all.at(-1)]).toEqual([3001, "name\tsize", "tree 2999\t2999,5"]);
});

test("A long cell shows up to three lines, and no row lies over the next", async () => {
  const long = "An old oak beside the road. ".repeat(20);
  await openFile("trees.csv", `tree,notes\nOak,${long}\nElm,young\nYew,${long}`);
  const table = await area("trees.csv");
  const boxOf = (row: number) =>
    table.querySelector(`[data-row="${row}"] [data-column="1"] span`)!.getBoundingClientRect();
  // Row 0 is the header, so 1 and 3 hold the long text and 2 gives the height of a single line.
  // Precision 0 allows a difference of less than half a pixel.
  expect(boxOf(1).height).toBeCloseTo(3 * boxOf(2).height, 0);
  expect(boxOf(2).top).toBeGreaterThan(boxOf(1).bottom);
  expect(boxOf(3).top).toBeGreaterThan(boxOf(2).bottom);
});

test("What is copied of a table from the middle of a row on keeps its columns", async () => {
  await openFile("trees.csv", "tree,size,count\nOak,3,1\nElm,4,2\nYew,5,3");
  const table = await area("trees.csv");
  const textOf = (row: number, column: number) =>
    table.querySelector(`[data-row="${row}"] [data-column="${column}"] span`)!.firstChild!;
  // From the 3 of Oak's row to the end of Yew. The copy starts with a tab, an empty cell in Oak's
  // place, so that 3 still lands in the second column.
  getSelection()?.setBaseAndExtent(textOf(1, 1), 0, textOf(3, 0), 3);
  await vi.waitFor(() => expect(copied(table)).toBe("\t3\t1\nElm\t4\t2\nYew"));
});

test("A cell of several lines is copied as one", async () => {
  await openFile("trees.csv", 'name,"size\nin m"\n"the ""oak""",5');
  const table = await area("trees.csv");
  table.focus();
  await userEvent.keyboard("{Control>}a{/Control}");
  // The cell with a line break is wrapped in quotes, or it would read as two rows. The other one
  // has neither break nor tab, so its quotes stand as they are, no longer doubled.
  expect(copied(table)).toBe('name\t"size\nin m"\nthe "oak"\t5');
});

test.each([
  ["a line", "a.txt", "שלום!", true],
  ["a cell", "a.csv", "שם,עץ\nשלום!,5", true],
  ["code", "a.js", "// שלום!", false],
])("Hebrew in %s ends on its side", async (_place, name, text, isFromRight) => {
  await openFile(name, text);
  const rows = await area(name);
  const walker = document.createTreeWalker(rows, NodeFilter.SHOW_TEXT);
  let node = walker.nextNode() as Text;
  while (!node.data.includes("!")) node = walker.nextNode() as Text;
  const leftOf = (letter: string) => {
    const range = new Range();
    range.setStart(node, node.data.indexOf(letter));
    range.setEnd(node, node.data.indexOf(letter) + 1);
    return range.getBoundingClientRect().left;
  };
  // The mark closes the word. In a line that runs from the right it stands left of the last
  // letter, while in code, which runs from the left, it stays right of the whole word.
  expect(leftOf("!") < leftOf("ם")).toBe(isFromRight);
});

test("A selection outlives scrolling, and is copied as it stands in the file", async () => {
  const text = Array.from({ length: 3000 }, (_, line) => `line ${line}`).join("\r\n");
  await openFile("log.txt", text);
  const lines = await area("log.txt");
  const textOf = (row: number) => lines.querySelector(`[data-row="${row}"]`)?.firstChild as Node;
  // Three clicks select a line up to the next one's start.
  await userEvent.tripleClick(textOf(1).parentElement as Element);
  expect(copied(lines)).toBe("line 1");
  getSelection()?.setBaseAndExtent(textOf(1), 5, textOf(1), 6);
  lines.scrollTo(0, 2000 * 20);
  await vi.waitFor(() => expect(textOf(2000)).toBeTruthy());
  getSelection()?.extend(textOf(2000), 4);
  await vi.waitFor(() =>
    expect(copied(lines)).toBe(text.slice(text.indexOf("1\r"), text.indexOf(" 2000"))),
  );
});

test("Keys scroll a file, whose end follows its start", async () => {
  await openFile("log.txt", "line\n".repeat(200_000));
  const lines = await area("log.txt");
  lines.focus();
  await vi.waitFor(async () => {
    // Pressed anew on each try: the first 262,144 bytes hold some 52,400 such lines, so End may at
    // first reach just the end of that start. data-number counts from 1.
    await userEvent.keyboard("{End}");
    expect(lines.querySelector('[data-number="200000"]')?.textContent).toBe("line");
  });
});

test.each([
  ["f.md", "# Trees\n\nOak"],
  ["f.txt", "\u001b[1;32mTrees\u001b[0m\nOak"],
])("Keys are for %s as soon as its panel has the focus", async (name, text) => {
  await openFile(name, `${text}\n${"\n\nBirch".repeat(200)}`);
  const section = () => document.querySelector<HTMLElement>(`section[aria-label="${name}"]`)!;
  await vi.waitFor(() => expect(section().textContent).toContain("Oak"));
  document.querySelector<HTMLElement>("[data-artifact-panel]")?.focus();
  await userEvent.keyboard("{Control>}a{/Control}");
  // Not the conversation beside it.
  expect(String(getSelection())).toMatch(/^\s*Trees\s*Oak/);
  await userEvent.keyboard("{PageDown}");
  await vi.waitFor(() => expect(section().scrollTop).toBeGreaterThan(100));
  document.querySelector<HTMLElement>("[data-artifact-panel]")?.focus();
  // Whoever skims a file is quick.
  await userEvent.keyboard("  ");
  await vi.waitFor(() => expect(section().scrollTop).toBeGreaterThan(2 * section().clientHeight));
  await userEvent.keyboard("{Shift}");
  document.querySelector<HTMLElement>("[data-artifact-panel]")?.focus();
  const blank = { key: " ", code: "Space", windowsVirtualKeyCode: 32, text: " " };
  // A held key: one press and three repeats, with no keyUp between. These four steps and the three
  // before them must pass five heights, which leaves room for steps shorter than the view.
  for (const autoRepeat of [false, true, true, true])
    await cdp().send("Input.dispatchKeyEvent", { type: "keyDown", ...blank, autoRepeat });
  await vi.waitFor(() => expect(section().scrollTop).toBeGreaterThan(5 * section().clientHeight));
});

const words = () => page.getByRole("textbox", { name: "Find" });
/**
 * A highlight leaves no element in the document, so the marked words are read from the browser's
 * registry of highlights; without an entry the list is empty.
 */
const marked = () =>
  [...(CSS.highlights.get("found-current") ?? [])].map((range) => (range as Range).toString());

// The 60,000 lines of code are 900,000 bytes, so the word lies far beyond the 262,144 read first.
// Typing "elm" must find "Élm" in spite of its capital and accent.
test.each([
  ["prose", "a.md", `${"An oak.\n\n".repeat(400)}The **last** one is an Élm tree.`],
  ["code", "a.ts", `${"const oak = 1;\n".repeat(60_000)}const last = "Élm";`],
])(
  "Ctrl+F finds words in %s, however far away they are, and a look elsewhere keeps the place",
  async (_kind, name, text) => {
    await openFile(name, text);
    const drawn = await vi.waitFor(() => {
      const found = document.querySelector<HTMLElement>(`section[aria-label="${name}"]`);
      if (!found?.textContent?.includes("oak")) throw new Error("It isn't shown yet");
      return found;
    });
    drawn.focus();
    await userEvent.keyboard("{Control>}f{/Control}");
    await userEvent.type(words(), "elm");
    await vi.waitFor(() => expect(marked()).toEqual(["Élm"]));
    const [mark] = CSS.highlights.get("found-current") as unknown as Range[];
    const { top, bottom } = mark!.getBoundingClientRect();
    const view = drawn.getBoundingClientRect();
    expect(top > view.top && bottom < view.bottom).toBe(true);
    // The first Escape closes the search and gives the focus back to the file; the next one,
    // below, closes the panel.
    await userEvent.keyboard("{Escape}");
    await vi.waitFor(() => expect(marked()).toEqual([]));
    expect(document.activeElement).toBe(drawn);

    const place = drawn.scrollTop;
    expect(place).toBeGreaterThan(1000);
    await userEvent.keyboard("{Escape}");
    await expect.element(page.getByRole("complementary", { name })).not.toBeInTheDocument();
    (page.getByTitle(name).element() as HTMLElement).click();
    await vi.waitFor(() =>
      expect(document.querySelector(`section[aria-label="${name}"]`)?.scrollTop).toBe(place),
    );
  },
);

test("Ctrl+F finds a cell of a table, however far away it is", async () => {
  const columns = Array.from({ length: 40 }, (_, at) => `column ${at}`).join();
  await openFile("a.csv", `${columns}\n${"oak,1\n".repeat(60_000)}${",".repeat(30)}"An Élm, old"`);
  const table = await area("a.csv");
  table.focus();
  await userEvent.keyboard("{Control>}f{/Control}");
  await userEvent.type(words(), "elm");
  await vi.waitFor(() => {
    const cell = table.querySelector("[aria-current]")!;
    expect(cell.textContent).toBe("An Élm, old");
    const [found, view] = [cell.getBoundingClientRect(), table.getBoundingClientRect()];
    expect(found.top > view.top && found.bottom < view.bottom).toBe(true);
    // Thirty commas put the cell into column 30, far to the right. Just its left edge has to be in
    // view, since a cell may reach beyond the right one.
    expect(found.left >= view.left && found.left < view.right).toBe(true);
  });
});
