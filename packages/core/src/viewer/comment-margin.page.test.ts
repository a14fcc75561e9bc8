/*
 * Checks the margin for comments and the drawing around it against measured layout, so most tests
 * put elements into the document and read their rectangles back. Each test starts with a new
 * container and a scroll viewport of its own, both taken down afterwards. The first tests drive
 * the margin alone with a fixed zoom; later ones pass stubbed hooks to the classes that draw cards
 * and connectors, and compare what comes out of them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { heapOfMarks } from "../text/letter-runs.fixture.ts";
import { CommentMargin } from "./comment-margin.ts";
import { buildCommentCards, buildCommentMessage } from "./comments/comment-cards.ts";
import { ConnectorPainter } from "./connector-painter.ts";
import { ErrorRouter } from "./error-router.ts";
import { createCommentLayers, createPageSlot, type UnitSlot } from "./page-slot.ts";
import { ScrollViewport } from "./scroll-viewport.ts";
import { UnitComments } from "./unit-comments.ts";

let container: HTMLElement;
let frame: ScrollViewport;
const onOutsideComment = vi.fn();

// The container is attached and has a fixed size, since a detached element has neither computed
// styles nor a rectangle to measure.
beforeEach(() => {
  container = document.createElement("div");
  container.style.cssText = "width:500px;height:300px";
  document.body.append(container);
  frame = new ScrollViewport(container, { onScroll: () => {}, onOutsideComment });
});

afterEach(() => {
  frame.destroy();
  container.remove();
});

/**
 * With no side requested, the direction of the container decides where the margin is. `isShown` is
 * a function, so that a test can let comments appear after the margin was made.
 */
function createMargin(isShown: () => boolean, zoom = 1): CommentMargin {
  const { scrollHost } = frame;
  return new CommentMargin({
    container,
    scrollHost,
    isShown,
    requestedSide: undefined,
    zoom: () => zoom,
    gapPx: 12,
    widthPx: 280,
    fontSizePx: 13,
  });
}

// At zoom 2 the gap is 12 * 2 = 24 and the width 280 * 2 = 560, together 584. The font size stays
// at 13px because the cards are magnified on their own.
test("the margin grows with the zoom, its text does not", () => {
  const element = document.createElement("div");
  const margin = createMargin(() => true, 2);
  margin.syncMargin(element);
  expect(margin.extent()).toBe(584);
  expect(element.style).toMatchObject({
    width: "560px",
    fontSize: "13px",
    left: "calc(100% + 24px)",
  });
  createMargin(() => false).syncMargin(element);
  expect(element.hidden).toBe(true);
});

// At zoom 0.4 the width would be 280 * 0.4 = 112, so the least width of 200 takes over. The gap
// still shrinks to 4.8, which gives 204.8. The cards keep a zoom of 13 / 13 = 1.
test("comments beside a small unit can still be read", () => {
  const element = document.createElement("div");
  const margin = createMargin(() => true, 0.4);
  margin.syncMargin(element);
  // The margin has to be in the document before the cards are built, as their heights are measured
  // during that.
  container.append(element);
  const look = { activeId: undefined, cardSize: margin.cardSize(), onSetActive: () => {} };
  const root = { id: "1", text: "i".repeat(20) };
  const thread = { occurrenceKey: "1", root, replies: [], preferredTop: 0 };
  const card = buildCommentCards(element, [thread], look).get("1")!;
  expect(card.getBoundingClientRect().width).toBe(200);
  const letters = document.createRange();
  letters.selectNodeContents(card.querySelector(".ooxml-comment-text")!);
  expect(letters.getBoundingClientRect().height).toBeGreaterThan(12);
  expect(margin.extent()).toBeCloseTo(204.8);
});

test.each([
  ["a wide view shows both as large as they are", 1086, 1],
  ["cards are never narrower than they can be read", 600, 400 / 806],
])("units leave room for what is said about them: %s", (_name, width, zoom) => {
  expect(createMargin(() => true).fittingZoom(width, 794)).toBeCloseTo(zoom);
  expect(createMargin(() => false).fittingZoom(width, 794)).toBeUndefined();
});

test("a margin on the left leaves the units where they are on the screen", () => {
  container.dir = "rtl";
  // The scroll host stays left to right, so `scrollLeft` counts up from the left edge while the
  // container alone puts the margin on the left.
  frame.scrollHost.dir = "ltr";
  let hasComments = false;
  const margin = createMargin(() => hasComments);
  const unit = document.createElement("div");
  unit.style.cssText =
    "position:absolute;top:0;left:calc(16px + var(--ooxml-review-origin-x, 0px));width:800px;height:100px";
  frame.scrollHost.append(unit);
  // Without a wide spacer the browser would cut off the new scroll position of 392.
  frame.spacer.style.width = "1500px";
  // Nothing is shown yet, so the origin stays at 0 and the unit falls back to the 0px in its
  // style.
  margin.syncOrigin();
  frame.scrollHost.scrollLeft = 100;
  const { left } = unit.getBoundingClientRect();
  hasComments = true;
  // Now the origin is 12 + 280 = 292, and the scroll position goes from 100 to 392, which cancels
  // the push.
  margin.syncOrigin();
  expect(margin.originPx).toBe(292);
  expect(frame.scrollHost.scrollLeft).toBe(392);
  expect(unit.getBoundingClientRect().left).toBe(left);
});

test("only a press outside of comments is told", () => {
  const card = document.createElement("div");
  card.dataset.ooxmlCommentId = "1";
  card.innerHTML = "<span></span>";
  frame.scrollHost.append(card);
  const press = (target: Element) =>
    target.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  // The press starts on a child of the card, so the card has to be found from the target upwards.
  press(card.firstElementChild!);
  expect(onOutsideComment).not.toHaveBeenCalled();
  press(frame.spacer);
  // The body lies around the scroll host, so presses beyond the host count too.
  press(document.body);
  expect(onOutsideComment).toHaveBeenCalledTimes(2);
});

// Card 20 wants to stand at 20 * 5 = 100, but the cards before it push it below the unit's 290
// pixels until it is picked.
test("the card of a picked comment comes to its place, however many stand above", async () => {
  const threads = Array.from({ length: 40 }, (_, index) => {
    const root = { id: String(index), text: "A remark" };
    return { occurrenceKey: root.id, root, replies: [], preferredTop: index * 5 };
  });
  // Filled only further down: the slot needs the layers of `comments`, and `comments` reads the
  // slots through a function.
  const slots = new Map<number, UnitSlot>();
  const comments = new UnitComments(
    {},
    {
      container,
      scrollHost: frame.scrollHost,
      spacer: frame.spacer,
      errors: new ErrorRouter("", undefined),
      slots: () => slots,
      zoom: () => 1,
      width: () => 200,
      height: () => 290,
      onMarginChange: () => {},
      onActiveChange: () => {},
      format: {
        cardWidth: 200,
        fontSizePx: 13,
        hasComments: () => true,
        loadRuntime: async () => ({
          buildReadOnlyCommentDecoration: () => {},
          projectReadOnlyCommentMarginScroll: () => [],
          previewReadOnlyCommentMargin: () => {},
          drawComments: ({ comments: { margin } }, look) => {
            buildCommentCards(margin!, threads, look);
            const places = threads.map(({ occurrenceKey, preferredTop: y }) => ({
              occurrenceKey,
              active: false,
              anchorRects: [{ x: 0, y, width: 9, height: 9 }],
            }));
            return { threads: places, scrollTop: 0 };
          },
        }),
      },
    },
  );
  const slot = createPageSlot(document, false, {
    createComments: (wrapper) => comments.createLayers(wrapper),
  });
  Object.assign(slot.wrapper.style, { top: "0", width: "200px", height: "290px" });
  frame.scrollHost.append(slot.wrapper);
  slots.set(0, Object.assign(slot, { unit: 0, shown: {} }));
  comments.refresh();
  const topOf = (id: string) => {
    const card = slot.wrapper.querySelector(`[data-ooxml-comment-id="${id}"]`);
    return card && card.getBoundingClientRect().top - slot.wrapper.getBoundingClientRect().top;
  };
  // The runtime loads asynchronously, so the card is missing at first and `topOf` gives null until
  // it is drawn.
  await expect.poll(() => topOf("20")).toBeGreaterThan(290);
  comments.setActive({ unit: 0, id: "20" });
  // Read without waiting, so the card has to be in place when `setActive` returns.
  expect(topOf("20")).toBeCloseTo(100, 0);
  comments.destroy();
});

test("redraws of a unit are joined in one frame, and dropped with it", async () => {
  const createComments = (wrapper: HTMLElement) =>
    createCommentLayers(wrapper, { cards: true, connectors: true });
  const slots = [0, 1, 2].map((unit) => {
    const slot = createPageSlot(document, false, { createComments });
    return Object.assign(slot, {
      unit,
      renderedScale: 1,
      commentGeometry: { threads: [], scrollTop: 0 },
    });
  });
  const redrawn: string[] = [];
  const buildReadOnlyCommentDecoration = vi.fn(() => redrawn.push("connectors"));
  const painter = new ConnectorPainter({
    zoom: () => 1,
    width: () => 800,
    height: () => 600,
    margin: { side: () => "left", extent: () => 292 },
    options: { stroke: "dotted" },
    runtime: () => ({
      buildReadOnlyCommentDecoration,
      projectReadOnlyCommentMarginScroll: ({ threads }) => threads,
    }),
    redrawComments: ({ unit }) => redrawn.push(`comments of ${unit}`),
  });
  // Unit 0 is asked for both with and without `true`. The request without it wins whatever the
  // order, and the comments are redrawn once; unit 1 has only `true` and gets connectors alone.
  painter.schedule(slots[0]!, true);
  painter.schedule(slots[0]!);
  painter.schedule(slots[0]!, true);
  painter.schedule(slots[1]!, true);
  painter.schedule(slots[2]!);
  // The slot gives up its unit before the frame comes, so its redraw must not happen.
  slots[2]!.unit = -1;
  await new Promise(requestAnimationFrame);
  expect(redrawn).toEqual(["comments of 0", "connectors"]);
  // The surface takes in the left margin: it starts at -292 and is 800 + 292 = 1092 wide.
  expect(buildReadOnlyCommentDecoration).toHaveBeenCalledWith(
    slots[1]!.comments.decorationLayer,
    expect.objectContaining({ surfaceBounds: { x: -292, y: 0, width: 1092, height: 600 } }),
    { route: "bezier", stroke: "dotted" },
  );
});

test("a comment isn't held up by a letter with thousands of accents", () => {
  // Without author and date the byline is empty, so `textContent` is the text alone. Some accents
  // must remain, but at most 200.
  const message = buildCommentMessage(document, { text: heapOfMarks });
  expect(message.textContent).toMatch(/^e\u0301{9,200}$/);
});
