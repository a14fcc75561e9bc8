/*
 * Runs a `PptxScrollViewer` in a browser page and checks where comments are drawn, how they are
 * picked and when there is no way to them. Before each test a deck of ten slides is loaded, whose
 * last slide has a text box and six comments. The tests jump with `goToComment`, then poll the
 * page, because cards and marks may appear later than the promise ends.
 */
import type { SlideComment } from "@orvane/core/models/slide";
import { afterEach, beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { PptxScrollViewer } from "./scroll-viewer.ts";
import { deckOf, slideRecords, textBox } from "./slide-records.fixture.ts";

/**
 * EMU in an inch, the unit of a comment's `x` and `y`.
 */
const inch = 914_400;

/**
 * The text is the id, so that a card can be told by its text content.
 */
const comment = (id: string, more: Partial<SlideComment> = {}): SlideComment => ({
  id,
  text: id,
  x: 5 * inch,
  y: 2 * inch,
  ...more,
});

/**
 * The tests pick these by index, so their order matters: 0 is "below", 1 is "beside" and 5 is
 * "lost".
 */
const comments = [
  comment("below"),
  comment("beside", { anchors: [{ type: "drawingElement", elementId: "7" }] }),
  comment("answer", { parentId: "below" }),
  comment("lost answer", { parentId: "gone" }),
  comment("settled", { status: "resolved" }),
  comment("lost", { anchors: [{ type: "drawingElement", elementId: "8" }] }),
];

let container: HTMLElement;
let viewer: PptxScrollViewer;

beforeEach(async () => {
  container = document.createElement("div");
  // The width leaves room for cards beside slides of 480 px.
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:1300px;height:700px";
  document.body.append(container);
  // Slides are 480 px wide, and half as large as they are at zoom 1.
  const common = { width: 480, dpr: 1, legacyPpt: slideRecords, mode: "main" } as const;
  viewer = new PptxScrollViewer(container, { ...common, comments: { connectors: {} } });
  const slides = Array.from({ length: 9 }, () => ({}));
  await viewer.load(deckOf([...slides, { elements: [textBox("Here")], comments }]));
});

afterEach(() => {
  viewer.destroy();
  container.remove();
});

test("comments stand beside what they are about, with their answers", async () => {
  expect(await viewer.goToComment(9, 1)).toBe(true);
  const cards = () => [...container.querySelectorAll<HTMLElement>(".ooxml-comment-card")];
  // The answer shares the card of its parent. The answer without a parent and the resolved comment
  // have no card.
  await expect
    .poll(() => cards().map(({ textContent }) => textContent))
    .toEqual(["belowanswer", "beside", "lost"]);
  const [below, beside] = cards().map((card) => card.getBoundingClientRect());
  const slide = container.querySelector("canvas:has(~ div .ooxml-comment-card)")!;
  const { top, right } = slide.getBoundingClientRect();
  // The text box begins an inch below the slide's top: 48 px at this zoom.
  expect(beside!.top - top).toBeCloseTo(48, 0);
  // Cards come in the order of the comments, not from top to bottom: "below" is first, but its
  // place is 2 inches down, or 96 px, and it must not overlap the card that starts at 48 px.
  expect(below!.top).toBeGreaterThanOrEqual(beside!.bottom);
  expect(beside!.left - right).toBeCloseTo(6, 0);
  // One connector for each of the three cards.
  expect(container.querySelectorAll("path")).toHaveLength(3);
  // The last comment has lost its place, and is shown in the corner.
  const corner = container.querySelector("[data-ooxml-comment-marker]:last-child")!;
  expect(corner.getBoundingClientRect().top).toBeCloseTo(top, 0);
});

// The last value is the direction in which the marks line up: -1 for leftwards, 1 for rightwards.
test.each<[string, Partial<SlideComment>, -1 | 1]>([
  ["one shape", { anchors: [{ type: "drawingElement", elementId: "7" }] }, -1],
  ["a whole slide", { x: 0, y: 0 }, 1],
  ["its far edge", { x: 10 * inch }, -1],
])("the marks of comments on %s stand side by side", async (_name, place, side) => {
  const three = ["a", "b", "c"].map((id) => comment(id, place));
  // This load replaces the deck of `beforeEach`.
  await viewer.load(deckOf([{ elements: [textBox("Here")], comments: three }]));
  const marks = () => [...container.querySelectorAll("[data-ooxml-comment-marker]")];
  await expect.poll(() => marks().map(({ textContent }) => textContent)).toEqual(["1", "2", "3"]);
  const [first, second, third] = marks().map((mark) => mark.getBoundingClientRect());
  // Each mark must clear the one before it, give or take a pixel. With side -1 and marks 20 px
  // wide, the next one has to start at least 19 px further left.
  for (const [one, next] of [
    [first!, second!],
    [second!, third!],
  ] as const)
    expect(side * (next.left - one.left)).toBeGreaterThanOrEqual(one.width - 1);
});

test("a comment is picked until the reader turns to something else", async () => {
  expect(await viewer.goToComment(9, 0)).toBe(true);
  expect(viewer.getSelectionContext()).toMatchObject({ kind: "comment", text: "below" });
  const marker = () => container.querySelector("[data-ooxml-comment-marker]:last-child");
  await expect.poll(marker).not.toBeNull();
  // The last mark belongs to "lost", so the pick moves from index 0 to 5.
  await userEvent.click(marker()!);
  const picked = () => viewer.getSelectionContext();
  await expect.poll(picked).toMatchObject({ commentIndex: 5 });
  // A click near the container's corner meets no comment and drops the pick.
  await userEvent.click(container, { position: { x: 5, y: 5 } });
  await expect.poll(picked).toBeUndefined();
});

// Index 6 is one past the last comment, and slide 10 one past the last slide. Each case must give
// up before the list scrolls, so slide 0 stays on top.
test.each([
  ["that a slide does not have", 9, 6],
  ["of a slide that there is not", 10, 0],
  ["whose element is gone", 9, 5],
])("there is no way to a comment %s", async (_name, slide, index) => {
  expect(await viewer.goToComment(slide, index)).toBe(false);
  expect(viewer.topVisibleSlide).toBe(0);
});
