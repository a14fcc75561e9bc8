/*
 * Wraps real DOM canvases and restores them, comparing the parent's children and the canvas's own
 * state before and after. Each test builds a detached tree, so none depends on another.
 */
import { expect, test } from "vitest";
import { CanvasHostWrapper } from "./canvas-host.ts";

const wrapperCssText = "position: relative; display: inline-block;";

test("a canvas goes back to its place with the size its viewer gave it", () => {
  const parent = document.createElement("div");
  parent.innerHTML = "<i></i><canvas width='30'></canvas><b></b>";
  const canvas = parent.querySelector("canvas")!;
  const host = new CanvasHostWrapper(canvas, { wrapperCssText, forceDisplayBlock: true });
  expect(canvas.style.display).toBe("block");
  expect(childNames(parent)).toBe("i div b");
  // The default mode puts back only the inline display, so this width has to survive the restore.
  canvas.width = 70;
  host.restore();
  expect(childNames(parent)).toBe("i canvas b");
  expect([canvas.style.display, canvas.width]).toEqual(["", 70]);
});

test("or as it was before, at the end when its neighbour has gone", () => {
  const parent = document.createElement("div");
  parent.innerHTML = "<canvas width='30'></canvas><b></b><u></u>";
  const canvas = parent.querySelector("canvas")!;
  const host = new CanvasHostWrapper(canvas, {
    wrapperCssText,
    forceDisplayBlock: true,
    restoreMode: "style-and-bitmap",
  });
  canvas.style.width = "10px";
  canvas.width = 90;
  // The wrapper remembered this element as the canvas's next sibling; with it gone, the canvas is
  // appended after the remaining one.
  parent.querySelector("b")!.remove();
  host.restore();
  // A second call returns at once, so it neither moves the canvas nor resets it again.
  host.restore();
  expect(childNames(parent)).toBe("u canvas");
  // There was no style attribute at first, so null is expected rather than an empty string.
  expect([canvas.getAttribute("style"), canvas.width]).toEqual([null, 30]);
});

test("a canvas without a place has none afterwards", () => {
  const canvas = document.createElement("canvas");
  const host = new CanvasHostWrapper(canvas, { wrapperCssText });
  expect(canvas.parentNode).toBe(host.wrapper);
  // With no parent recorded, restoring takes the canvas out of the wrapper and inserts it nowhere.
  host.restore();
  expect(canvas.parentNode).toBeNull();
});

function childNames(parent: Element): string {
  return Array.from(parent.children, ({ localName }) => localName).join(" ");
}
