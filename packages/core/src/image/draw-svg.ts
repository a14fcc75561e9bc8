// Draws SVG pictures through an image element, where they can neither run scripts nor load
// anything, and never become part of the page; always at the size at which they are shown,
// never at the one that they claim.

import { createSurface, releaseSurface, type Surface } from "../canvas/surfaces.ts";
import type { Rect } from "../drawingml/drawing-records.ts";
import { cssString } from "../fonts/css-family.ts";
import { genericFamilyKeywords } from "../fonts/family-list.ts";
import { genericFamilyOf, latinFamiliesFor } from "../fonts/family-stack.ts";
import { standInWeight } from "../fonts/family-weight.ts";
import { isFamilyInstalled } from "../fonts/installed-family.ts";
import type { Size } from "./image-limits.ts";
import { fitWithinLimits } from "./image-targets.ts";
import { decodeDrawing } from "./read-drawing.ts";
import { type SvgDecoder, svgMimeType } from "./svg-picture.ts";

export interface DrawnSvg extends Surface {
  /** The size that the drawing itself asks for. */
  readonly natural: Size;
  /** It has a shape and no size: where it stands, it is as large as the room there. */
  readonly fillsRoom: boolean;
}

export async function drawSvg(
  part: Blob,
  { targetWidthPx = 0, targetHeightPx = 0, maxRetainedPixels }: Parameters<SvgDecoder>[1],
): Promise<DrawnSvg> {
  const written = withStyledSize(decodeDrawing(new Uint8Array(await part.arrayBuffer())));
  const markup = await withOwnSpace(withStandInFonts(written));
  const drawn = await drawMarkup(markup, ({ width, height }) => {
    // Large enough both ways, in the picture's own proportions.
    const scale = Math.max(targetWidthPx / width, targetHeightPx / height) || 1;
    return fitWithinLimits({ width: width * scale, height: height * scale }, maxRetainedPixels);
  });
  const { text } = rootTagOf(written);
  return { ...drawn, fillsRoom: hasShape.test(text) && !statedSize.test(text) };
}

async function drawMarkup(
  markup: string,
  sizeOf: (natural: Size) => Size,
): Promise<Omit<DrawnSvg, "fillsRoom">> {
  const address = URL.createObjectURL(new Blob([markup], { type: svgMimeType }));
  try {
    const image = new Image();
    image.src = address;
    await image.decode();
    const natural = { width: image.naturalWidth, height: image.naturalHeight };
    if (!natural.width || !natural.height) throw new Error("The SVG picture has no size");
    const { width, height } = sizeOf(natural);
    // The graphics card belongs to all windows: one that draws for ever would hold them all up.
    const surface = createSurface(width, height, { willReadFrequently: true });
    if (!surface) throw new Error("There is no surface to draw an SVG picture on");
    surface.context.drawImage(image, 0, 0, width, height);
    return { ...surface, natural };
  } finally {
    URL.revokeObjectURL(address);
  }
}

const MOST_FAMILIES = 100;
/** Of each list, in an attribute or among styles. */
const firstFamilies = /\bfont-family\s*[:=](?:\s|["']|&quot;|&apos;)*([^"',;&<>{}]{1,100})/g;

/** Looked for in one place: damaged markup may begin it again and again. */
const root = /<svg(?:"[^"]*"|'[^']*'|[^"'>/])*>/y;
/** What may stand before a picture, and speak of others. */
const beforeRoot = [
  ["<!--", "-->"],
  ["<?", "?>"],
  ["<!", ">"],
] as const;

interface RootTag {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/** The tag that begins the picture; it is empty where there is none. */
function rootTagOf(markup: string): RootTag {
  let start = markup.indexOf("<");
  for (;;) {
    const passed = beforeRoot.find(([opening]) => start >= 0 && markup.startsWith(opening, start));
    if (!passed) break;
    const end = markup.indexOf(passed[1], start + passed[0].length);
    start = end < 0 ? end : markup.indexOf("<", end);
  }
  root.lastIndex = Math.max(0, start);
  const text = root.exec(markup)?.[0] ?? "";
  return { start, end: start + text.length, text };
}

const hasShape = /\sviewBox\s*=/;
/** A share of the room, as charts ask for, is no size. */
const statedSize = /\s(?:width|height)\s*=\s*["']\s*[\d.][\w.]*\s*["']/;
const styleAttribute = /\sstyle\s*=\s*(?:"([^"]*)"|'([^']*)')/;

/** Browsers look for the size of a picture in its attributes alone, and some tools write a style. */
function withStyledSize(markup: string): string {
  const { start, text } = rootTagOf(markup);
  const [, double, single = ""] = styleAttribute.exec(text) ?? [];
  const style = `;${double ?? single};`;
  const lengths = ["width", "height"].flatMap((side) => {
    const [, length] =
      new RegExp(`[;\\s]${side}\\s*:\\s*([\\d.][\\w.]*)\\s*[;!]`).exec(style) ?? [];
    return length && !new RegExp(`\\s${side}\\s*=`).test(text) ? [` ${side}="${length}"`] : [];
  });
  const behindName = start + "<svg".length;
  return lengths.length > 0
    ? markup.slice(0, behindName) + lengths.join("") + markup.slice(behindName)
    : markup;
}

const PROBE_SIDE = 512;
/** Further out, a picture that states no size is cut off. */
const MOST_SPACE = 8192;

/**
 * Browsers show a picture that says nothing of its size through a window of 300 by 150. Its
 * frame shows all that is drawn: looked for roughly at first, and then more closely.
 */
async function withOwnSpace(markup: string): Promise<string> {
  const { start, text } = rootTagOf(markup);
  if (!text || hasShape.test(text) || /\s(width|height)\s*=/.test(text)) return markup;
  const through = ({ x, y, w, h }: Rect, width = w, height = h) =>
    `${markup.slice(0, start)}<svg width="${width}" height="${height}" viewBox="${x} ${y} ${w} ${h}" preserveAspectRatio="none"${markup.slice(start + 4)}`;
  let space: Rect = { x: 0, y: 0, w: MOST_SPACE, h: MOST_SPACE };
  for (let look = 0; look < 2; look++) {
    const probe = await drawMarkup(through(space, PROBE_SIDE, PROBE_SIDE), () => ({
      width: PROBE_SIDE,
      height: PROBE_SIDE,
    }));
    const ink = inkOf(probe);
    if (!ink) return markup;
    const [across, down] = [space.w / PROBE_SIDE, space.h / PROBE_SIDE];
    space = {
      x: space.x + ink.x * across,
      y: space.y + ink.y * down,
      w: ink.w * across,
      h: ink.h * down,
    };
  }
  return through(space);
}

/** The box around all that is drawn, in pixels. */
function inkOf(surface: Surface): Rect | undefined {
  const { data } = surface.context.getImageData(0, 0, PROBE_SIDE, PROBE_SIDE);
  releaseSurface(surface);
  let [left, top, right, bottom] = [PROBE_SIDE, PROBE_SIDE, 0, 0];
  for (let pixel = 0; pixel < PROBE_SIDE * PROBE_SIDE; pixel++) {
    if (data[pixel * 4 + 3] === 0) continue;
    const [x, y] = [pixel % PROBE_SIDE, Math.floor(pixel / PROBE_SIDE)];
    [left, top] = [Math.min(left, x), Math.min(top, y)];
    [right, bottom] = [Math.max(right, x + 1), Math.max(bottom, y + 1)];
  }
  return right > left ? { x: left, y: top, w: right - left, h: bottom - top } : undefined;
}

/**
 * A picture's fonts can't stand in by their kind, only by name: these are what machines have
 * that lack all others.
 */
const lastFamilies = {
  "sans-serif": ["Nimbus Sans", "DejaVu Sans"],
  serif: ["Nimbus Roman", "DejaVu Serif"],
  monospace: ["Nimbus Mono PS", "DejaVu Sans Mono"],
} as const;

/** Text in a missing font would have serifs, whatever the font's own letters are like. */
function withStandInFonts(markup: string): string {
  const families = new Set<string>();
  for (const [, name = ""] of markup.matchAll(firstFamilies)) {
    const family = name.trim();
    if (family && !genericFamilyKeywords.has(family.toLowerCase())) families.add(family);
    if (families.size === MOST_FAMILIES) break;
  }
  const missing = [...families].filter((family) => !isFamilyInstalled(family));
  if (missing.length === 0) return markup;
  const faces = missing.flatMap((family) => {
    const standIns = [...latinFamiliesFor(family), ...lastFamilies[genericFamilyOf(family)]];
    const face = (weight: string, ending: string) => {
      const sources = standIns.map((other) => `local(${cssString(other + ending)})`);
      return `@font-face{font-family:${cssString(family)};font-weight:${weight};src:${sources.join()}}`;
    };
    return [face("400", standInWeight(family) ? " Bold" : ""), face("700", " Bold")];
  });
  const style = `<style>${faces.join("").replace(/[&<]/g, "")}</style>`;
  const { end, text } = rootTagOf(markup);
  return text ? markup.slice(0, end) + style + markup.slice(end) : markup;
}
