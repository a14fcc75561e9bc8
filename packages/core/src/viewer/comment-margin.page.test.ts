import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CommentMargin } from "./comment-margin.ts";
import { ConnectorPainter } from "./connector-painter.ts";
import { createCommentLayers, createPageSlot, type UnitSlot } from "./page-slot.ts";
import { RenderDispatcher } from "./render-dispatcher.ts";
import { ScrollViewport } from "./scroll-viewport.ts";

let container: HTMLElement;
let frame: ScrollViewport;
const onOutsideComment = vi.fn();

beforeEach(() => {
  container = document.createElement("div");
  container.style.cssText = "width:500px;height:300px";
  document.body.append(container);
  frame = new ScrollViewport(container, { comments: true, onScroll: () => {}, onOutsideComment });
});

afterEach(() => {
  frame.destroy();
  container.remove();
});

function createMargin(hasDisplayableComments: () => boolean, zoom = 1): CommentMargin {
  const { scrollHost, spacer } = frame;
  return new CommentMargin({
    container,
    scrollHost,
    spacer,
    enabled: () => true,
    cards: () => true,
    hasDisplayableComments,
    requestedSide: () => undefined,
    zoom: () => zoom,
    gapPx: 12,
    widthPx: 280,
    fontSizePx: 13,
  });
}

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

test("a margin on the left leaves the units where they are on the screen", () => {
  container.dir = "rtl";
  frame.scrollHost.dir = "ltr";
  let hasComments = false;
  const margin = createMargin(() => hasComments);
  const unit = document.createElement("div");
  unit.style.cssText =
    "position:absolute;top:0;left:calc(16px + var(--ooxml-review-origin-x, 0px));width:800px;height:100px";
  frame.scrollHost.append(unit);
  margin.syncSpacerWidth(800, 16, 16);
  frame.scrollHost.scrollLeft = 100;
  const { left } = unit.getBoundingClientRect();
  hasComments = true;
  margin.syncSpacerWidth(800, 16, 16);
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
  press(card.firstElementChild!);
  expect(onOutsideComment).not.toHaveBeenCalled();
  press(frame.spacer);
  press(document.body);
  expect(onOutsideComment).toHaveBeenCalledTimes(2);
});

test("redraws of a unit are joined in one frame, and dropped with its slot", async () => {
  const parts = createPageSlot(frame.scrollHost, false, false);
  const { margin, decorationLayer } = createCommentLayers(
    parts.wrapper,
    true,
    true,
    true,
    () => {},
  );
  const slot: UnitSlot = {
    ...parts,
    elementLayer: parts.highlightLayer,
    commentMargin: margin,
    commentDecorationLayer: decorationLayer,
    commentGeometry: { threads: [], scrollTop: 0 },
    dispatcher: new RenderDispatcher(parts.canvas, false),
    renderedScale: 1,
  };
  const other = { ...slot };
  const slots = new Map([0, 1, 2].map((unit) => [unit, slot]));
  const redrawn: string[] = [];
  const buildReadOnlyCommentDecoration = vi.fn(() => redrawn.push("connectors"));
  const painter = new ConnectorPainter({
    slots: () => slots,
    scale: () => 1,
    ownerWindow: () => window,
    width: () => 800,
    height: () => 600,
    side: () => "left",
    marginExtent: () => 292,
    connectorOptions: () => ({ stroke: "dotted" }),
    runtime: () => ({
      buildReadOnlyCommentDecoration,
      projectReadOnlyCommentMarginScroll: ({ threads }) => threads,
    }),
    redrawComments: (unit) => redrawn.push(`comments of ${unit}`),
  });
  painter.schedule(0, slot, true);
  painter.schedule(0, slot);
  painter.schedule(0, slot, true);
  painter.schedule(1, slot, true);
  painter.schedule(2, other);
  await new Promise(requestAnimationFrame);
  expect(redrawn).toEqual(["comments of 0", "connectors"]);
  expect(buildReadOnlyCommentDecoration).toHaveBeenCalledWith(
    decorationLayer,
    expect.objectContaining({ surfaceBounds: { x: -292, y: 0, width: 1092, height: 600 } }),
    { route: "bezier", stroke: "dotted" },
  );
});
