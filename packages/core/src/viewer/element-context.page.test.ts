/*
 * Mounts a viewer with element selection on and checks what a click selects, how often the
 * listener hears of it and which unit carries the outline. Setup gives a test a new container
 * pinned to the window's corner and a document of two units; teardown destroys the viewer before
 * its container goes. Clicks are dispatched by hand and must bubble, since the listener sits on an
 * ancestor of the canvas.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PaintedDocument, PaintedUnitsViewer } from "./painted-units.fixture.ts";

let container: HTMLElement;
let viewer: PaintedUnitsViewer;
const onSelectionContextChange = vi.fn();

beforeEach(async () => {
  onSelectionContextChange.mockReset();
  container = document.createElement("div");
  container.style.cssText = "position:fixed;inset:0 auto auto 0;width:300px;height:400px";
  document.body.append(container);
  const options = { enableElementSelection: true, onSelectionContextChange };
  viewer = new PaintedUnitsViewer(container, options);
  await viewer.show(new PaintedDocument(2));
});

afterEach(() => {
  viewer.destroy();
  container.remove();
});

function click(unit: number): void {
  const { canvas } = viewer.list.slots.get(unit)!;
  const { left, top } = canvas.getBoundingClientRect();
  const place = { clientX: left + 20, clientY: top + 20, bubbles: true, cancelable: true };
  canvas.dispatchEvent(new MouseEvent("click", place));
}

const outlines = () =>
  [0, 1].map((unit) => viewer.list.slots.get(unit)!.elementLayer.childElementCount);

test("a clicked element is outlined on its unit and told once", () => {
  click(1);
  // The same element gives the same context key, so the second click isn't told.
  click(1);
  expect(onSelectionContextChange.mock.calls).toEqual([[{ kind: "element", unit: 1 }]]);
  expect(outlines()).toEqual([0, 1]);
  viewer.zoomIn();
  expect(outlines()).toEqual([0, 1]);

  // Hitting no element clears the choice, which is told as undefined and empties both layers.
  const outside = { clientX: 1, clientY: 1, bubbles: true, cancelable: true };
  viewer.list.viewport.spacer.dispatchEvent(new MouseEvent("click", outside));
  expect(onSelectionContextChange.mock.calls.slice(1)).toEqual([[undefined]]);
  expect(outlines()).toEqual([0, 0]);
});
