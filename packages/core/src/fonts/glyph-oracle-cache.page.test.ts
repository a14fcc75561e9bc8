/*
 * Checks, with real canvases and the page's own font set, when the shared oracle is reused and
 * when it is rebuilt. Counting the calls of `createCanvas` shows this, since a new shared oracle
 * needs a new surface.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createGlyphOracleCache } from "./glyph-oracle-cache.ts";

function createContext(): CanvasRenderingContext2D {
  return document.createElement("canvas").getContext("2d")!;
}

const letter = ["M", "20px sans-serif"] as const;

afterEach(() => vi.restoreAllMocks());

test("canvases share one oracle until the font set changes", async () => {
  const createCanvas = vi.fn((width: number, height: number) => new OffscreenCanvas(width, height));
  const cache = createGlyphOracleCache(createCanvas);
  const [first, second] = [createContext(), createContext()].map(cache.oracleFor);
  expect(first!.monochrome(...letter)).toBe(true);
  expect(second!.monochrome(...letter)).toBe(true);
  expect(createCanvas).toHaveBeenCalledOnce();
  // One microtask is enough to end the turn, after which the font set is compared again;
  // unchanged, it costs no new canvas.
  await Promise.resolve();
  first!.monochrome(...letter);
  expect(createCanvas).toHaveBeenCalledOnce();

  // The face is never loaded. Its mere presence in the set must already make the shared oracle
  // stale.
  const face = new FontFace("Late face", "local(none)");
  document.fonts.add(face);
  try {
    // The turn that has begun keeps its oracle.
    first!.monochrome(...letter);
    expect(createCanvas).toHaveBeenCalledOnce();
    await Promise.resolve();
    first!.monochrome(...letter);
    expect(createCanvas).toHaveBeenCalledTimes(2);
  } finally {
    document.fonts.delete(face);
  }
});

// Both cases leave nothing to share, so the answer must come from the canvas's own context.
test.each([
  ["without a surface to share", () => createGlyphOracleCache(() => null)],
  [
    "after the cache was disposed",
    () => {
      const cache = createGlyphOracleCache();
      cache.dispose();
      return cache;
    },
  ],
])("%s each canvas answers by itself", (_name, createCache) => {
  expect(
    createCache()
      .oracleFor(createContext())
      .monochrome(...letter),
  ).toBe(true);
});
