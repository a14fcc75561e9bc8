/*
 * Tests the message timeline in a browser with real layout: rows are rendered into a section 600
 * pixels high, and rects, scroll offsets, focus and highlights are compared. Stage holds the rows
 * and props of one list. A test changes its rows or width, calls draw, which renders
 * synchronously, and then waits for frames or for the list to rest before it measures. The list in
 * the module variable stage is removed after each test; lists kept elsewhere have to be removed by
 * the test that makes them.
 */
import { createRef, type ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../design/styles.css";
import { MessageTimeline, type MessageTimelineProps } from "./message-timeline.tsx";
import { selectionQuoteTarget } from "./selection-target.ts";

/** The same numbers in every run. */
function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => {
    // The state stays a whole number below 2^31, so the result is at least 0 and below 1. Seed 1
    // leads to the state 1,103,527,590 and the result 0.514. Large products are rounded, but in
    // the same way in every run.
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return state / 2_147_483_648;
  };
}

interface Row {
  readonly id: string;
  readonly words: number;
  /** A picture that has loaded. */
  readonly picture: number;
  readonly isOwn?: boolean;
}

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));

class Stage {
  rows: readonly Row[];
  width = 700;
  readonly scroller = createRef<HTMLDivElement>();
  readonly #container = document.body.appendChild(document.createElement("section"));
  readonly #root = createRoot(this.#container);

  readonly #props: Partial<MessageTimelineProps>;
  readonly #cacheKey: string;

  constructor(
    count: number,
    props: Partial<MessageTimelineProps> = {},
    cacheKey = crypto.randomUUID(),
  ) {
    this.#props = props;
    this.#cacheKey = cacheKey;
    const random = randomNumbers(count);
    // Ids begin at m1000, which leaves numbers below for older pages: 60 rows are m1000 to m1059.
    // The count is also the seed, so lists of the same length start with the same rows.
    this.rows = Array.from({ length: count }, (_, index) => this.row(1000 + index, random()));
    this.draw();
  }

  row(number: number, size: number): Row {
    // Squaring the size makes short messages more frequent than long ones: 0.25 gives 3 + 18 = 21
    // words and 0.5 gives 3 + 75 = 78. A size below 1 gives 302 at most.
    return { id: `m${number}`, words: 3 + Math.floor(size * size * 300), picture: 0 };
  }

  draw(props: Partial<MessageTimelineProps> = {}): void {
    // Props add up: what one draw sets holds for the later ones until it is overridden, which is
    // why a test passes a tail of null to take the tail away. They also win over the defaults in
    // the element below, because they are spread last.
    Object.assign(this.#props, props);
    // Written again at each draw, so a height or display that a test sets on the section by hand
    // lasts only until the next draw.
    Object.assign(this.#container.style, {
      display: "flex",
      height: "600px",
      width: `${this.width}px`,
    });
    const renderItem = (index: number, keyBar: ReactNode) => {
      // The repeated text is two words long, hence the division by 2 below; repeat drops a
      // fraction. With 0 words the paragraph still has the id at its start and end.
      const { id, words, picture, isOwn } = this.rows[index] as Row;
      const sender = isOwn ? { "data-own": "" } : { "data-sender-name": "Fern" };
      return (
        <div data-message-id={id} {...sender} style={{ padding: "6px 0" }}>
          <p>{`${id} ${"apple tree ".repeat(words / 2)} end of ${id}`}</p>
          {picture > 0 && <figure style={{ height: picture }} />}
          {keyBar}
        </div>
      );
    };
    // Without flushSync React could render later, and a test that measures right after draw would
    // see the page as it was.
    flushSync(() =>
      this.#root.render(
        <MessageTimeline
          scrollerRef={this.scroller}
          cacheKey={this.#cacheKey}
          items={this.rows}
          renderItem={renderItem}
          estimateSize={() => 60}
          hasOlder={false}
          onLoadOlder={async () => true}
          loadLabel="Load earlier messages"
          actionsOf={(id) => ({ label: id, text: id, quote: () => undefined })}
          {...this.#props}
        />,
      ),
    );
  }

  get list(): HTMLDivElement {
    return this.scroller.current as HTMLDivElement;
  }

  drawnIds(): string[] {
    return [...this.list.querySelectorAll<HTMLElement>("[data-message-id]")].map(
      ({ dataset }) => dataset.messageId ?? "",
    );
  }

  /** The reader scrolls: a wheel event goes before each movement. */
  async scrollBy(distance: number): Promise<void> {
    // A dispatched wheel event scrolls nothing by itself, so the offset is set as well. The event
    // is what lets the list tell this from a movement of its own.
    this.list.dispatchEvent(new WheelEvent("wheel", { deltaY: distance, bubbles: true }));
    this.list.scrollTop += distance;
    await frame();
    await frame();
  }

  remove(): void {
    this.#root.unmount();
    this.#container.remove();
  }
}

let stage: Stage | undefined;
afterEach(() => {
  stage?.remove();
  stage = undefined;
});

/** The list hears of new heights in one frame and of its scrolling in the next, and rests after that. */
const settled = async () => {
  await frame();
  await frame();
  // This waits on setTimeout, so a test that fakes the timers has to call it before it does so.
  await new Promise((resolve) => setTimeout(resolve, 220));
};

/** The first text below the reading line, and where it stands. */
function readLine(list: HTMLElement): { readonly element: Element; readonly top: number } {
  // The reading line lies 12 pixels below the list's top edge. A paragraph that ends no more than
  // 1 pixel below the line is passed over, so a rounded edge isn't taken for text that still
  // shows.
  const line = list.getBoundingClientRect().top + 12;
  const element = [...list.querySelectorAll("p")].find(
    (one) => one.getBoundingClientRect().bottom > line + 1,
  ) as Element;
  return { element, top: element.getBoundingClientRect().top };
}

test("What is selected from a name on is copied with the marks of its lists", () => {
  const renderItem = () => (
    <div>
      <b>Fern</b>
      <i className="select-none">+</i>
      <ol>
        <li>oak</li>
      </ol>
    </div>
  );
  stage = new Stage(1, { renderItem });
  const name = stage.list.querySelector("b") as Element;
  // Offsets in elements count child nodes, so the range goes from the start of the name to just
  // behind the first item of the list.
  getSelection()?.setBaseAndExtent(name, 0, stage.list.querySelector("ol") as Element, 1);
  const clipboardData = new DataTransfer();
  // The browser copies nothing for a dispatched event. What the DataTransfer holds afterwards was
  // put there by a listener.
  name.dispatchEvent(
    new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true }),
  );
  // The plus sign can't be selected and must be missing, while the number of the item, which is no
  // text of the page, must be there. How many line breaks lie between the two is left open.
  expect(clipboardData.getData("text/plain").split(/\n+/)).toEqual(["Fern", "1. oak"]);
});

test("Only rows near the view are drawn, and the newest is in it", async () => {
  stage = new Stage(5000);
  await settled();
  const { list } = stage;
  expect(stage.drawnIds().at(-1)).toBe("m5999");
  expect(list.scrollHeight - list.scrollTop - list.clientHeight).toBeLessThan(2);
  const inView = [...list.querySelectorAll("[data-message-id]")].filter((row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom > 0 && top < 600;
  });
  // How many rows are in sight depends on their heights, so the limit is relative: with 6 in view,
  // no more than 23 may be drawn.
  expect(stage.drawnIds().length).toBeLessThanOrEqual(inView.length + 17);
});

test("What arrives whole is read from its start, if its end would hide that", async () => {
  stage = new Stage(50);
  await settled();
  const { list } = stage;
  const arrive = (number: number, words: number, isOwn = false) => {
    if (!stage) return;
    stage.rows = [...stage.rows, { id: `m${number}`, words, picture: 0, isOwn }];
    stage.draw();
  };
  const toEnd = () => list.scrollHeight - list.scrollTop - list.clientHeight;
  // Three arrivals in turn: a short message keeps the end in sight, a long one of the reader's own
  // is followed to its end, and a long one from somebody else is shown from its start, 12 pixels
  // below the top.
  arrive(1999, 30);
  await vi.waitFor(() => expect(toEnd()).toBeLessThan(2));
  // The answer to it will come below.
  arrive(2000, 2000, true);
  await vi.waitFor(() => expect(toEnd()).toBeLessThan(2));
  arrive(2001, 2000);
  await vi.waitFor(() => {
    const row = list.querySelector('[data-message-id="m2001"]') as Element;
    expect(row.getBoundingClientRect().top - list.getBoundingClientRect().top).toBeCloseTo(12, 0);
  });
  // Gives the check above its meaning: the message reaches far below the view, so its start and
  // the list's end can't both be shown.
  expect(toEnd()).toBeGreaterThan(100);
});

test("A conversation of one message opens at its start", async () => {
  // The tail alone is higher than the window of 600 pixels, so the start and the end of this list
  // are different places.
  stage = new Stage(1, { tail: <div style={{ height: 900 }} /> });
  await settled();
  expect(stage.list.scrollTop).toBeLessThan(2);
});

test("A list opens with the rows in sight, and draws those around them after that", () => {
  stage = new Stage(5000, { estimateSize: () => 200 });
  // Nothing is awaited before measuring, so these are the rows of the first synchronous render.
  const { list } = stage;
  const rows = [...list.querySelectorAll("[data-message-id]")];
  const bottoms = rows.map((row) => row.getBoundingClientRect().bottom);
  const { top } = list.getBoundingClientRect();
  // The first row has to begin at or above the top edge, or there would be a hole. At most one row
  // may lie wholly above that edge; the others come later, at least 7 of them.
  expect(rows[0]?.getBoundingClientRect().top).toBeLessThanOrEqual(top);
  expect(bottoms.filter((bottom) => bottom < top).length).toBeLessThanOrEqual(1);
  return vi.waitFor(() => expect(stage?.drawnIds().length).toBeGreaterThanOrEqual(rows.length + 7));
});

test("What grows above the line in the same frame as a scroll doesn't move the text", async () => {
  stage = new Stage(200);
  await settled();
  const { list } = stage;
  await stage.scrollBy(-3000);
  for (const [height, isStill] of [
    [400, false],
    [30, false],
    [300, true],
  ] as const) {
    // The page hears of the growth before it hears of the scrolling.
    if (isStill) {
      // Long enough without any scrolling that the list no longer takes the reader to be on the
      // move, so the last growth meets it at rest.
      await new Promise((resolve) => setTimeout(resolve, 700));
      await frame();
    }
    await frame();
    // The rows around a new place are drawn a little later.
    const { element, top, above } = await vi.waitFor(() => {
      const line = readLine(list);
      // The line may stand in the gap below the row before.
      const before = line.element.closest("[data-index]")?.previousElementSibling;
      const above = before?.previousElementSibling as HTMLElement | null | undefined;
      // Throwing makes waitFor try again until two rows before the line are drawn.
      if (!above) throw new Error("Nothing is drawn above the line yet");
      return { ...line, above };
    });
    // Set on the element directly and without a draw, so the list can learn of it only by
    // measuring. A height of 30 may also be less than the row had before.
    above.style.height = `${height}px`;
    await stage.scrollBy(-20);
    // Going up by 20 must move the text down by 20, with nothing added for the growth. A precision
    // of 0 digits allows a difference of less than half a pixel.
    expect(element.getBoundingClientRect().top - top).toBeCloseTo(20, 0);
  }
});

test("A scroll past low rows that were drawn keeps the text that still shows", async () => {
  stage = new Stage(200, { estimateSize: () => 100 });
  // Each row is cut down to one short line while the estimate stays at 100, so rows above the text
  // change the list's height when they are measured.
  stage.rows = stage.rows.map((row) => ({ ...row, words: 0 }));
  stage.draw();
  await settled();
  const { list } = stage;
  for (let step = 0; step < 8; step += 1) {
    const { element, top } = readLine(list);
    await stage.scrollBy(-400);
    expect(element.getBoundingClientRect().top - top).toBeCloseTo(400, 0);
    // The first drawn row must begin no lower than the reading line, or the reader would look into
    // an empty stretch.
    const first = list.querySelector("[data-index]")?.getBoundingClientRect().top;
    expect(first).toBeLessThanOrEqual(list.getBoundingClientRect().top + 12);
  }
});

/** Scrolls somewhere, changes something there, and tells how far the text that was read has moved. */
async function moveOfReadLine(stage: Stage, run: number, random: () => number): Promise<number> {
  const { list } = stage;
  const isStill = random() < 0.5;
  // Leans upwards: the distance lies between -540 and 360 pixels.
  await stage.scrollBy((random() - 0.6) * 900);
  // Keeps clear of both ends. Near the top there might be too few rows above the line for the
  // picture, and at the very end the list would follow a new message instead of holding the text.
  if (list.scrollTop < 700) await stage.scrollBy(1500);
  if (list.scrollHeight - list.scrollTop - list.clientHeight < 300) await stage.scrollBy(-900);
  if (isStill) await settled();
  const { element, top } = readLine(list);
  // One number picks the change: below 0.3 a page of 20 older messages, below 0.7 a picture in a
  // row above, otherwise a new message at the end.
  const change = random();
  if (change < 0.3) {
    // Run 0 gives 980, so m980 to m999 go before m1000; run 1 gives 960. Runs that take another
    // branch leave their numbers unused, and the ids stay unique.
    const older = 1000 - 20 * (run + 1);
    const page = Array.from({ length: 20 }, (_, index) => stage.row(older + index, random()));
    stage.rows = [...page, ...stage.rows];
  } else if (change < 0.7) {
    // A picture above loads.
    const first = element.closest<HTMLElement>("[data-message-id]")?.dataset.messageId;
    // Between 2 and 5 rows above the one being read. For a row at index 50 and a draw of 0.6 this
    // is 50 - 2 - 2 = 46.
    const index = stage.rows.findIndex(({ id }) => id === first) - 2 - Math.floor(random() * 4);
    stage.rows = stage.rows.map((row, at) =>
      at === index ? { ...row, picture: 40 + random() * 300 } : row,
    );
  } else {
    stage.rows = [...stage.rows, stage.row(5000 + run, random())];
  }
  stage.draw();
  await frame();
  await settled();
  return element.getBoundingClientRect().top - top;
}

test("Whatever changes around it, the line that is read stays in its place", async () => {
  // Each run waits for the list to come to rest, so several lists run side by side.
  const stages = Array.from({ length: 10 }, () => new Stage(300));
  // These lists aren't in the shared variable, so afterEach would leave them in the page. This
  // also runs when the test fails.
  onTestFinished(() => {
    for (const one of stages) one.remove();
  });
  await settled();
  await Promise.all(
    stages.map(async (one, seed) => {
      // The seed follows from the list's place alone: 7, 1,000,010, 2,000,013 and so on. A failure
      // that names its list and run can thus be tried again with the same numbers.
      const random = randomNumbers(7 + seed * 1_000_003);
      for (let run = 0; run < 10; run += 1) {
        const move = await moveOfReadLine(one, run, random);
        expect(Math.abs(move), `list ${seed}, run ${run}`).toBeLessThanOrEqual(1);
      }
    }),
  );
}, 30_000);

test("A narrower window keeps the text that is read at the reading line", async () => {
  stage = new Stage(200);
  await settled();
  await stage.scrollBy(-3000);
  await settled();
  const { element } = readLine(stage.list);
  for (const width of [640, 560, 480, 700]) {
    stage.width = width;
    stage.draw();
    await settled();
    const { top, bottom } = element.getBoundingClientRect();
    const line = stage.list.getBoundingClientRect().top + 12;
    // Lines break anew at each width, so no exact place can be asked for. The paragraph has to
    // cross the reading line, or begin less than 40 pixels below it.
    expect(top).toBeLessThan(line + 40);
    expect(bottom).toBeGreaterThan(line - 1);
  }
});

test("The newest message is followed until the reader goes up, and counted after that", async () => {
  stage = new Stage(100);
  await settled();
  const add = (number: number) => {
    if (!stage) return;
    stage.rows = [...stage.rows, stage.row(number, 0.3)];
    stage.draw();
  };
  const distance = () =>
    stage ? stage.list.scrollHeight - stage.list.scrollTop - stage.list.clientHeight : -1;
  const isAtEnd = () => vi.waitFor(() => expect(distance()).toBeLessThan(2), 4000);
  add(7000);
  await isAtEnd();
  // The composer below grows with what is written.
  Object.assign((stage.list.closest("section") as HTMLElement).style, { height: "560px" });
  await isAtEnd();
  await stage.scrollBy(-1500);
  await settled();
  // Both messages come while the reader is 1500 pixels above the end, so they are counted and not
  // followed.
  add(7001);
  add(7002);
  await expect.element(page.getByText("2 new messages")).toBeVisible();
  await page.getByRole("button", { name: "Jump to latest" }).click();
  await isAtEnd();
  await vi.waitFor(() => expect(stage?.drawnIds()).toContain("m7002"));
  await stage.scrollBy(-1500);
  // A message on its way leads to the end even from far above, unlike the two that came from
  // others.
  stage.draw({ outboxCount: 1 });
  await isAtEnd();
});

const distanceToEnd = ({ list }: Stage) => list.scrollHeight - list.scrollTop - list.clientHeight;
const jumpTo = (messageId: string) => ({ convStreamId: "session:s1", messageId });
/** How far a message stands from the middle of the window. */
function fromMiddle({ list }: Stage, messageId: string): number {
  const middle = ({ top, bottom }: DOMRect) => (top + bottom) / 2;
  const row = list.querySelector(`[data-message-id="${messageId}"]`);
  // Positive below the middle, negative above it. A row that isn't drawn counts as 1e9 pixels
  // away, which fails a check for nearness but passes one for distance.
  return row ? middle(row.getBoundingClientRect()) - middle(list.getBoundingClientRect()) : 1e9;
}

test.each([
  ["is no more", "gone", false],
  ["still has to be fetched", "m1", true],
])("A list shows its end when the message that is asked for %s", async (_case, id, hasOlder) => {
  // This promise never settles, so the second case stays in the middle of its fetching.
  const onLoadOlder = () => new Promise<boolean>(() => undefined);
  stage = new Stage(60, { target: jumpTo(id), hasOlder, onLoadOlder });
  await settled();
  expect(distanceToEnd(stage)).toBeLessThan(2);
  expect(stage.drawnIds()).toContain("m1059");
  expect(page.getByText("Going to the message…").query() !== null).toBe(hasOlder);
  // The end is still followed in both cases, though the target wasn't found.
  stage.rows = [...stage.rows, stage.row(2000, 0.5)];
  stage.draw();
  await settled();
  expect(distanceToEnd(stage)).toBeLessThan(2);
});

/**
 * The events bubble, so listeners on the list hear them although they are dispatched on a
 * paragraph.
 */
const clickOf = (button: number) =>
  ["pointerdown", "pointerup"].map((type) => new PointerEvent(type, { bubbles: true, button }));
/**
 * Several cases share these event objects. An event may be dispatched again once its earlier
 * dispatch has ended.
 */
const click = clickOf(0);
const middleClick = clickOf(1);
const keyDown = (key: string) => new KeyboardEvent("keydown", { key, bubbles: true });

test.each([
  ["a click", 700, click],
  ["a click", 50, click],
  ["a middle click", 700, middleClick],
  ["Enter", 700, [keyDown("Enter")]],
])(
  "Whoever sends a message sees it, though %s was for something in the list %i ms ago",
  async (_press, ms, events) => {
    stage = new Stage(60);
    await settled();
    const { list } = stage;
    for (const event of events) list.querySelector("p")?.dispatchEvent(event);
    stage.draw({ tail: <div style={{ height: 120 }} /> });
    // Makes the press as old as the case says by the time the sent message is drawn.
    await new Promise((resolve) => setTimeout(resolve, ms));
    expect(distanceToEnd(stage)).toBeLessThan(2);
    // On its way the message stood below the list, which is short until its row is measured.
    stage.rows = [...stage.rows, { ...stage.row(2000, 0.6), isOwn: true }];
    stage.draw({ tail: null });
    await settled();
    expect(distanceToEnd(stage)).toBeLessThan(2);
  },
);

test("Whoever answers a card by keys alone sees what comes of it", async () => {
  stage = new Stage(60);
  await settled();
  const { list } = stage;
  // No pointer event is sent here, so the keys are all that the list hears from the reader.
  for (const key of ["Tab", "Enter"]) list.querySelector("p")?.dispatchEvent(keyDown(key));
  stage.draw({ tail: <div style={{ height: 120 }} /> });
  await settled();
  // The sign of work goes before the row of the answer is measured.
  stage.rows = [...stage.rows, stage.row(2000, 0.6)];
  stage.draw({ tail: null });
  await settled();
  expect(distanceToEnd(stage)).toBeLessThan(2);
});

test.each([
  ["a lot of the last message reads on there", 400, 400],
  ["a little of the last message sees what comes next", 30, 0],
])("Who unfolds %s", async (_case, growth, left) => {
  const renderItem = (index: number) => (
    <div data-message-id={`m${1000 + index}`}>
      <p>Oak</p>
      <details>
        <summary>More of {index}</summary>
        <figure style={{ height: growth }} />
      </details>
    </div>
  );
  stage = new Stage(60, { renderItem });
  await settled();
  const button = page.getByText("More of 59");
  const { top } = button.element().getBoundingClientRect();
  await button.click();
  await settled();
  // The summary that was pressed stays where it was, however much unfolds beneath it.
  expect(button.element().getBoundingClientRect().top).toBeCloseTo(top, 0);
  stage.draw({ tail: <div style={{ height: 20 }} /> });
  await settled();
  // For the small growth left is 0, and so is the expected distance. For the large one it is 420:
  // the 400 unfolded pixels below the view and the 20 of the tail. A precision of -1 allows a
  // difference of less than 5.
  expect(distanceToEnd(stage)).toBeCloseTo(left && left + 20, -1);
});

test("Text that arrives leaves alone who scrolls up by the middle button", async () => {
  stage = new Stage(60);
  await settled();
  const { list } = stage;
  for (const event of middleClick) list.querySelector("p")?.dispatchEvent(event);
  await new Promise((resolve) => setTimeout(resolve, 700));
  for (let step = 1; step <= 12; step += 1) {
    const { element, top } = readLine(list);
    // No wheel event goes before this movement, unlike in scrollBy; the middle press before the
    // loop is the only sign that the reader scrolls.
    list.scrollTop -= 15;
    // Text also arrives before the page has heard of the scroll.
    if (step % 2 === 0) await frame();
    // The tail grows by 30 pixels a step, up to 360, while the reader goes up by only 15.
    // Following the end would therefore show at once.
    stage.draw({ tail: <div style={{ height: 30 * step }} /> });
    await frame();
    await frame();
    expect(element.getBoundingClientRect().top - top).toBeCloseTo(15, 0);
  }
});

test("A list that is made anew after a jump opens at its end", async () => {
  const target = jumpTo("m1010");
  stage = new Stage(60, { target });
  await vi.waitFor(() => expect(Math.abs(fromMiddle(stage as Stage, "m1010"))).toBeLessThan(3));
  stage.remove();
  // The target is the same object that the first list has already gone to. Handing it to a new
  // list must not repeat the jump.
  stage = new Stage(60, { target });
  await settled();
  expect(distanceToEnd(stage)).toBeLessThan(2);
  expect(stage.drawnIds()).toContain("m1059");
});

test("What was jumped to stays in the middle while panels and windows change", async () => {
  stage = new Stage(200);
  await settled();
  // A press in the list led there.
  await userEvent.click(stage.list);
  stage.draw({ target: jumpTo("m1080") });
  await settled();
  for (const width of [420, 640]) {
    stage.width = width;
    // Rows whose index divides by 7 get a picture, 105 pixels high at a width of 420 and 160 at
    // 640. The target has index 80 and isn't among them, so what changes its place is mostly
    // around it.
    stage.rows = stage.rows.map((row, at) => (at % 7 ? row : { ...row, picture: width / 4 }));
    stage.draw();
    await settled();
    expect(Math.abs(fromMiddle(stage, "m1080")), `${width}`).toBeLessThan(3);
  }
  await stage.scrollBy(-200);
  stage.rows = [...stage.rows, stage.row(2000, 0.5)];
  stage.draw();
  await settled();
  // The reader went up by 200, which moved the row about as far below the middle. A new message
  // must not bring it back there.
  expect(fromMiddle(stage, "m1080")).toBeGreaterThan(150);
});

test("A long message shows the words that were looked for, or else its start", async () => {
  stage = new Stage(60);
  stage.rows = stage.rows.map((row) => (row.id === "m1030" ? { ...row, words: 4000 } : row));
  stage.draw();
  await settled();
  const view = stage.list.getBoundingClientRect();
  // The case differs from that of the page's text on purpose of the check below: the range found
  // must read in lower case.
  stage.draw({ target: { ...jumpTo("m1030"), words: "End of M1030" } });
  await vi.waitFor(() => {
    // A highlight is a set of ranges, and this takes its first. The range itself has to be
    // centred, since the row of 4000 words is higher than the window.
    const [range] = CSS.highlights.get("found-words") ?? [];
    expect(String(range)).toBe("end of m1030");
    const { top, height } = (range as Range).getBoundingClientRect();
    expect(Math.abs(top + height / 2 - (view.top + view.height / 2))).toBeLessThan(3);
  });
  // The same message without words is shown from its start, 40 pixels below the top, and the old
  // highlight has to go.
  stage.draw({ target: jumpTo("m1030") });
  const start = () => document.querySelector('[data-message-id="m1030"]')?.getBoundingClientRect();
  await vi.waitFor(() => expect((start()?.top ?? 0) - view.top).toBeCloseTo(40, 0));
  await vi.waitFor(() => expect(CSS.highlights.has("found-words")).toBe(false));
});

test("Keys enter the list at the message that was jumped to, until another one is chosen", async () => {
  const actionsOf = (id: string) => ({ label: `Fern: ${id}`, text: id, when: () => "Monday" });
  stage = new Stage(60, { actionsOf });
  stage.draw({ target: jumpTo("m1010") });
  const told = page.getByText("Fern: m1010");
  await expect.element(told).toBeInTheDocument();
  // Stands before the list in the page, so Tab from it leads into the list, and each call of enter
  // comes from outside.
  const field = document.createElement("input");
  stage.list.closest("section")?.prepend(field);
  const chosen = () => document.querySelector<HTMLElement>("[data-key-chosen]")?.dataset.key;
  const enter = async () => {
    field.focus();
    await userEvent.tab();
  };
  await enter();
  await expect.poll(chosen).toBe("m1010");
  const row = page.getByRole("row", { selected: true });
  // The chosen row's label joins name and time with a line break, which counts as a space in the
  // accessible name.
  await expect.element(row).toHaveAccessibleName("Fern: m1010 Monday");
  await enter();
  await expect.poll(chosen).toBe("m1010");
  await userEvent.keyboard("{ArrowDown}");
  await expect.poll(chosen).toBe("m1011");
  await enter();
  // Choosing m1011 has ended the hold of the jump, so the next entry begins at the newest message
  // again.
  await expect.poll(chosen).toBe("m1059");
});

test("Words that were looked for are seen where they had been folded away", async () => {
  const renderItem = () => (
    <details data-message-id="m1000">
      <summary>More</summary>
      <details>
        <p>A wren</p>
      </details>
    </details>
  );
  // The words lie in the inner of two closed details, so both have to be opened before they can be
  // seen.
  stage = new Stage(1, { renderItem, target: { ...jumpTo("m1000"), words: "wren" } });
  await expect.element(page.getByText("A wren")).toBeVisible();
});

test("The second of two quick jumps keeps its marks for its whole time", async () => {
  stage = new Stage(60);
  await settled();
  // Animation frames aren't faked, so frame still works while the timeouts move only with the
  // test's clock.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const marked = () => {
    const rows = document.querySelectorAll<HTMLElement>("[data-jumped]");
    return [...rows].map(({ dataset }) => dataset.messageId);
  };
  // The third target names the same message as the second but is a new object, and has to count as
  // a jump of its own.
  for (const id of ["m1030", "m1010", "m1010"]) {
    stage.draw({ target: { ...jumpTo(id), words: id } });
    await frame();
    await frame();
    await vi.waitFor(() => expect(marked()).toEqual([id]));
    vi.advanceTimersByTime(1500);
  }
  // About 1500 ms have passed since the third jump and 3000 since the second. A timer left over
  // from the second would have taken the marks away by now.
  expect(marked()).toEqual(["m1010"]);
  expect(CSS.highlights.has("found-words")).toBe(true);
  vi.advanceTimersByTime(1500);
  expect(CSS.highlights.has("found-words")).toBe(false);
  stage.draw({ target: { ...jumpTo("m1010"), words: "m1010" } });
  // Checked right after the draw, with no frame between: the highlight is set anew in the render's
  // own effects.
  expect(CSS.highlights.has("found-words")).toBe(true);
});

test("A list that was hidden shows what came meanwhile", async () => {
  stage = new Stage(60);
  await settled();
  const section = stage.list.closest("section") as HTMLElement;
  section.hidden = true;
  // The inline display of flex that draw has set would win over the hidden attribute, so it has to
  // be changed as well.
  section.style.display = "none";
  stage.rows = [...stage.rows, stage.row(2000, 0.9), stage.row(2001, 0.9)];
  await settled();
  // Brings the new rows and shows the list again in one go, as draw sets display back to flex.
  stage.draw();
  await settled();
  expect(distanceToEnd(stage)).toBeLessThan(2);
  expect(stage.drawnIds()).toContain("m2001");
});

test("More is offered by hand only when a page brought nothing", async () => {
  let bringsMore = true;
  const onLoadOlder = async () => {
    // The messages come a little after the answer.
    setTimeout(() => {
      if (!stage || !bringsMore) return;
      const first = Number(stage.rows[0]?.id.slice(1));
      stage.rows = [
        ...Array.from({ length: 3 }, (_, at) => stage?.row(first - 3 + at, 0.4) as Row),
        ...stage.rows,
      ];
      // The first page puts m997 to m999 before m1000 and leaves this true. The second starts from
      // 997, adds m994 to m996 and makes it false, so a third brings nothing. That makes 4 + 3 + 3
      // = 10 rows.
      bringsMore = first > 997;
      stage.draw();
    }, 30);
    // Also the answer when nothing will come, so it can't tell the list that a page was empty.
    return true;
  };
  let flashes = 0;
  const button = page.getByRole("button", { name: "Load earlier messages" });
  const observer = new MutationObserver(() => {
    // Counts the moments in which the button is in the page though more messages are still to
    // come. The observer starts before the stage is made, so the first render is watched too.
    if (bringsMore && button.query()) flashes += 1;
  });
  observer.observe(document.body, { subtree: true, childList: true });
  stage = new Stage(4, { hasOlder: true, onLoadOlder });
  await expect.element(button).toBeVisible();
  observer.disconnect();
  expect(flashes).toBe(0);
  expect(stage.rows).toHaveLength(10);
});

test("A message three pages back is fetched, centred and marked, also while a page loads", async () => {
  let pages = 3;
  const onLoadOlder = async () => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    if (!stage || pages === 0) return false;
    pages -= 1;
    // The three pages begin at 100, 50 and 0, so m7 comes only with the last of them.
    const first = pages * 50;
    stage.rows = [
      ...Array.from({ length: 50 }, (_, index) => stage?.row(first + index, 0.4) as Row),
      ...stage.rows,
    ];
    // Queued before the function returns, so the rows are drawn before the code that awaits the
    // answer goes on.
    queueMicrotask(() => stage?.draw({ hasOlder: pages > 0 }));
    return true;
  };
  stage = new Stage(10, { hasOlder: true, onLoadOlder });
  await frame();
  // A page takes 50 ms and only one frame has passed, so the jump can fall into the loading of the
  // first page.
  stage.draw({ target: { convStreamId: "session:s1", messageId: "m7" } });
  await vi.waitFor(
    () =>
      expect(document.querySelector("[data-jumped]")?.getAttribute("data-message-id")).toBe("m7"),
    4000,
  );
  await settled();
  await settled();
  // Its mark may be gone by now.
  const message = document.querySelector('[data-message-id="m7"]') as Element;
  const { top, bottom } = message.getBoundingClientRect();
  const view = stage.list.getBoundingClientRect();
  expect(Math.abs((top + bottom) / 2 - (view.top + view.bottom) / 2)).toBeLessThan(4);
});

test("Among older messages the reader stays, hears of what comes, and goes on to the latest", async () => {
  const all = Array.from({ length: 400 }, (_, index) => `m${index}`);
  const asked: (string | null | undefined)[] = [];
  let shown = [350, 400] as readonly [number, number];
  const show = (from: number, to: number) => {
    // The end is exclusive: 350 and 400 mean m350 to m399. Both bounds are kept within the
    // messages that exist.
    shown = [Math.max(0, from), Math.min(to, all.length)];
    if (!stage) return;
    stage.rows = all.slice(...shown).map((id) => ({ id, words: 30, picture: 0 }));
    const count = all.length - shown[1];
    stage.draw({
      hasOlder: shown[0] > 0,
      newer: count > 0 ? { count, last: all.at(-1) ?? "" } : undefined,
    });
  };
  const onLoadOlder = async (around?: string | null) => {
    asked.push(around);
    const [from, to] = shown;
    const at = all.indexOf(around ?? "");
    // Null asks for the latest 50, the first id shown for 50 more before it, the last one for 50
    // more after it. Another id gets a window of its own: m100 gives m75 to m124.
    setTimeout(() => {
      if (around === null) show(all.length - 50, all.length);
      else if (at === from) show(from - 50, to);
      else if (at === to - 1) show(from, to + 50);
      else show(at - 25, at + 25);
    });
    return true;
  };
  stage = new Stage(1, { onLoadOlder });
  show(350, 400);
  await settled();
  stage.draw({ target: jumpTo("m100") });
  await vi.waitFor(() => expect(document.querySelector("[data-jumped]")).not.toBeNull(), 4000);
  await settled();
  expect(asked).toContain("m100");
  expect(Math.abs(fromMiddle(stage, "m100"))).toBeLessThan(4);
  const button = page.getByRole("button", { name: "Jump to latest" });
  await expect.element(button).toHaveTextContent("Jump to latest");
  all.push("new");
  show(...shown);
  // Only what has come since is counted, not the hundreds of messages between the shown window and
  // the end.
  await expect.element(button).toHaveTextContent("1 new message");
  expect(stage.drawnIds()).not.toContain("new");
  // Whoever reads on gets there without a gap.
  for (let turns = 0; turns < 200 && !stage.drawnIds().includes("new"); turns += 1) {
    const before = new Set(stage.drawnIds());
    await stage.scrollBy(400);
    // At least one row from before the scroll must still be drawn after it, or a stretch was
    // skipped.
    expect(stage.drawnIds().some((id) => before.has(id))).toBe(true);
  }
  expect(stage.drawnIds()).toContain("new");
  // And so does whoever writes, in one step.
  stage.draw({ target: jumpTo("m20") });
  await vi.waitFor(() => expect(stage?.drawnIds()).toContain("m20"), 4000);
  await settled();
  stage.draw({ outboxCount: 1 });
  const isAtLatest = async () => {
    await vi.waitFor(() => expect(stage?.drawnIds()).toContain("new"), 4000);
    await vi.waitFor(() => expect(stage && distanceToEnd(stage)).toBeLessThan(2), 4000);
    // Looks once more after the list has come to rest, in case a late change of rows leads it away
    // again.
    await settled();
    expect(stage?.drawnIds()).toContain("new");
  };
  await isAtLatest();
  // Or opens the conversation again, from the list or a notice.
  stage.draw({ target: jumpTo("m20") });
  await vi.waitFor(() => expect(stage?.drawnIds()).toContain("m20"), 4000);
  await settled();
  stage.draw({ target: null });
  await isAtLatest();
});

test("Messages are chosen, quoted and left by keys alone", async () => {
  const quoted: string[] = [];
  const composer = document.createElement("textarea");
  composer.dataset.composer = "";
  stage = new Stage(30, {
    actionsOf: (id) =>
      id === "m1029" ? null : { label: `Fern: ${id}`, text: id, quote: () => quoted.push(id) },
  });
  stage.list.closest("section")?.append(composer);
  await settled();
  // A thread beside the list was open for a while.
  new Stage(3).remove();
  composer.focus();
  await userEvent.tab({ shift: true });
  const chosen = () => document.querySelector<HTMLElement>("[data-key-chosen]")?.dataset.key;
  // The last message, m1029, has no actions and is passed over.
  expect(chosen()).toBe("m1028");
  // Two steps up lead from m1028 to m1026. The q quotes it and takes the focus to the composer, so
  // only the s and the o are typed there.
  await userEvent.keyboard("{ArrowUp}{ArrowUp}qso");
  expect(quoted).toEqual(["m1026"]);
  expect(composer.value).toBe("so");
  await userEvent.tab({ shift: true });
  await userEvent.keyboard("{ArrowUp}{ArrowUp}");
  expect(chosen()).toBe("m1026");
  await expect.element(page.getByRole("toolbar", { name: "Message actions" })).toBeVisible();
  const link = document.createElement("button");
  const card = document.createElement("article");
  card.append(link);
  // Files and cards come behind the name of who sent them.
  const [sender, file] = [document.createElement("button"), document.createElement("button")];
  sender.dataset.selectionIgnore = "";
  document.querySelector("[data-key-chosen]")?.append(sender, file, card);
  await userEvent.keyboard("{Enter}");
  // The control inside the article is taken first, though it is the last of the three in the page.
  // Once the card is gone, the file goes before the sender, whose button is marked with
  // data-selection-ignore.
  expect(document.activeElement).toBe(link);
  // From inside a message Escape goes back to the list and keeps the choice. Pressed on the list
  // itself, as further down, it goes to the composer and drops the choice.
  await userEvent.keyboard("{Escape}");
  card.remove();
  await userEvent.keyboard("{Enter}");
  expect(document.activeElement).toBe(file);
  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(stage.list);
  expect(chosen()).toBe("m1026");
  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(composer);
  expect(chosen()).toBeUndefined();
});

test("The menu of a message leads to a reaction by the mouse alone", async () => {
  const react = vi.fn();
  stage = new Stage(3, { actionsOf: (id) => ({ label: id, text: id, react }) });
  await settled();
  await page.getByText(/end of m1001/).click({ button: "right" });
  // The entry only notes the message. Once the menu has closed, the list takes the focus, chooses
  // that message and opens the picker in its key bar.
  await page.getByRole("menuitem", { name: "Add reaction" }).click();
  await page.getByRole("button", { name: "🎉" }).click();
  expect(react).toHaveBeenCalledWith("🎉", "bar");
});

test("Without a composer Tab leaves the list for what follows it", async () => {
  stage = new Stage(5);
  const button = document.createElement("button");
  stage.list.closest("section")?.append(button);
  await settled();
  stage.list.focus();
  // The list handles Tab by itself: as there is no composer, it looks for the first visible
  // control that follows it in the page.
  await userEvent.tab();
  expect(document.activeElement).toBe(button);
});

test("The message that keys have chosen comes into view, however far away it is", async () => {
  stage = new Stage(400);
  const { list } = stage;
  const isInView = () => {
    const view = list.getBoundingClientRect();
    const row = document.querySelector("[data-key-chosen]")?.getBoundingClientRect();
    return row !== undefined && row.top < view.bottom && row.bottom > view.top;
  };
  await settled();
  await stage.scrollBy(-9000);
  await settled();
  await userEvent.tab();
  await settled();
  await settled();
  // Choosing begins at the newest message, which lies thousands of pixels below the place the
  // reader had scrolled to.
  expect(document.querySelector<HTMLElement>("[data-key-chosen]")?.dataset.key).toBe("m1399");
  expect(isInView()).toBe(true);
  for (let step = 0; step < 12; step += 1) {
    await userEvent.keyboard("{ArrowUp}");
    await frame();
    await frame();
    expect(isInView()).toBe(true);
  }
});

test("Text of one message can be quoted, text across two can't", async () => {
  stage = new Stage(6);
  await settled();
  const [first, second] = [...stage.list.querySelectorAll("p")].map(
    ({ firstChild }) => firstChild as Text,
  );
  const select = (end: Text) => {
    // The range begins in the first message in each case, so its end alone decides whether one
    // message is touched or two. Offset 5 lies just behind the id.
    const range = document.createRange();
    range.setStart(first as Text, 0);
    range.setEnd(end, 5);
    getSelection()?.removeAllRanges();
    getSelection()?.addRange(range);
    return selectionQuoteTarget(stage?.list ?? null);
  };
  expect(select(first as Text)).toMatchObject({
    text: "m1000",
    messageId: "m1000",
    senderName: "Fern",
  });
  const mention = document.createElement("a");
  mention.dataset.mention = "user";
  mention.textContent = "@*Zed*";
  first?.before(mention);
  const range = document.createRange();
  range.selectNodeContents(mention.parentElement as Element);
  getSelection()?.removeAllRanges();
  getSelection()?.addRange(range);
  // One is the text as selected, the other is escaped, so that asterisks in a name don't turn into
  // emphasis when it is quoted.
  const { text, quotable } = selectionQuoteTarget(stage.list) ?? {};
  expect(text).toMatch(/^@\*Zed\*m1000/);
  expect(quotable).toMatch(/^@\\\*Zed\\\*m1000/);
  // The same element now passes for inline code. Its words are put between backticks and not
  // escaped.
  mention.dataset.streamdown = "inline-code";
  delete mention.dataset.mention;
  mention.textContent = "# so";
  range.selectNodeContents(mention);
  expect(selectionQuoteTarget(stage.list)).toMatchObject({ text: "# so", quotable: "`# so`" });
  expect(select(second as Text)).toBeUndefined();
});
