import { expect, test } from "vitest";
import { withVerticalGlyphs } from "./vertical-glyphs.ts";

test.each(["in the page", "not in the page yet"])("a canvas %s is left as it was", (place) => {
  const canvas = document.createElement("canvas");
  if (place === "in the page") document.body.append(canvas);
  const parent = canvas.parentNode;
  const context = canvas.getContext("2d")!;
  context.font = "italic 12px serif";
  let seen: unknown[] = [];
  withVerticalGlyphs(context, () => {
    seen = [canvas.isConnected, getComputedStyle(canvas).fontFeatureSettings, context.font];
  });
  expect(seen).toEqual([true, '"vert"', "italic 12px serif"]);
  expect([canvas.parentNode, canvas.style.fontFeatureSettings]).toEqual([parent, ""]);
  expect(context.font).toBe("italic 12px serif");
  canvas.remove();
});
