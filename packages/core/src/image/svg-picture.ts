// SVG pictures. They are drawn through an image element, where they can neither run
// scripts nor load anything, and never become part of the page; always at the size
// at which they are shown, never at the one that they claim.

import { createSurface } from "../canvas/surfaces.ts";
import { cssString } from "../fonts/css-family.ts";
import { genericFamilyKeywords } from "../fonts/family-list.ts";
import { latinFamiliesFor } from "../fonts/family-stack.ts";
import { standInWeight } from "../fonts/family-weight.ts";
import { isFamilyInstalled } from "../fonts/stand-in-fonts.ts";
import { type DecodeTarget, fitWithinLimits } from "./image-targets.ts";

export type SvgDecoder = (
  part: Blob,
  target: Partial<DecodeTarget> & { readonly maxRetainedPixels?: number },
) => Promise<ImageBitmap>;

export const svgMimeType = "image/svg+xml";

export function isSvgType(mimeType: string): boolean {
  return mimeType.toLowerCase() === svgMimeType;
}

/** The decoder needs a page: there are no image elements in workers. */
export const defaultSvgDecoder: SvgDecoder = async (
  part,
  { targetWidthPx = 0, targetHeightPx = 0, maxRetainedPixels },
) => {
  const markup = withStandInFonts(await readMarkup(part));
  const address = URL.createObjectURL(new Blob([markup], { type: svgMimeType }));
  try {
    const image = new Image();
    image.src = address;
    await image.decode();
    const { naturalWidth, naturalHeight } = image;
    if (!naturalWidth || !naturalHeight) throw new Error("The SVG picture has no size");
    // Large enough both ways, in the picture's own proportions.
    const scale = Math.max(targetWidthPx / naturalWidth, targetHeightPx / naturalHeight) || 1;
    const { width, height } = fitWithinLimits(
      { width: naturalWidth * scale, height: naturalHeight * scale },
      maxRetainedPixels,
    );
    const surface = createSurface(width, height);
    if (!surface) throw new Error("There is no surface to draw an SVG picture on");
    surface.context.drawImage(image, 0, 0, width, height);
    return surface.canvas.transferToImageBitmap();
  } finally {
    URL.revokeObjectURL(address);
  }
};

/** Image elements take all markup for UTF-8, whatever its first line says. */
async function readMarkup(part: Blob): Promise<string> {
  const text = await part.text();
  if (!text.includes("\ufffd")) return text;
  const start = text.slice(0, 200).replaceAll("\0", "");
  const [, encoding] = /<\?xml[^>]*\bencoding=["']([\w-]+)/.exec(start) ?? [];
  try {
    return new TextDecoder(encoding).decode(await part.arrayBuffer());
  } catch {
    // Nobody knows an encoding of that name.
    return text;
  }
}

const MOST_FAMILIES = 100;
/** Of each list, in an attribute or among styles. */
const firstFamilies = /\bfont-family\s*[:=](?:\s|["']|&quot;|&apos;)*([^"',;&<>{}]{1,100})/g;

/** Looked for in one place: damaged markup may begin it again and again. */
const root = /<svg(?:"[^"]*"|'[^']*'|[^"'>/])*>/y;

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
    const face = (weight: string, ending: string) => {
      const sources = latinFamiliesFor(family).map(
        (other) => `local(${cssString(other + ending)})`,
      );
      return `@font-face{font-family:${cssString(family)};font-weight:${weight};src:${sources.join()}}`;
    };
    return [face("400", standInWeight(family) ? " Bold" : ""), face("700", " Bold")];
  });
  const style = `<style>${faces.join("").replace(/[&<]/g, "")}</style>`;
  root.lastIndex = Math.max(0, markup.indexOf("<svg"));
  return root.test(markup)
    ? markup.slice(0, root.lastIndex) + style + markup.slice(root.lastIndex)
    : markup;
}
