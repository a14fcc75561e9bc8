// The built-in faces: eight blocky figures in eight colours, plain or smiling,
// drawn from a few rounded blocks so that they read well at 16 pixels.

import { avatarColors, avatarShapes, roleColors } from "../../data/avatar-image.ts";

/**
 * In units of the 128 by 128 canvas; x and y are the upper left corner, not the middle.
 */
type Block = readonly [x: number, y: number, width: number, height: number];

/**
 * Blocks of one figure overlap and share one fill, so they read as one body: in corner, an upright
 * from 14 to 66 across meets a foot from 62 to 114 down. A new key here needs its place in faces
 * too, or its eyes fall back to 64, 60.
 */
const figures: Readonly<Record<string, readonly Block[]>> = {
  corner: [
    [14, 14, 52, 100],
    [14, 62, 100, 52],
  ],
  "corner-mirror": [
    [62, 14, 52, 100],
    [14, 62, 100, 52],
  ],
  tee: [
    [14, 20, 100, 52],
    [38, 20, 52, 92],
  ],
  fold: [
    [14, 16, 70, 54],
    [44, 58, 70, 54],
  ],
  "fold-mirror": [
    [44, 16, 70, 54],
    [14, 58, 70, 54],
  ],
  arch: [
    [14, 18, 100, 58],
    [14, 18, 40, 94],
    [74, 18, 40, 94],
  ],
  bar: [[10, 34, 108, 60]],
  square: [[16, 16, 96, 96]],
};

/** The middle between the eyes. */
const faces: Readonly<Record<string, readonly [x: number, y: number]>> = {
  corner: [52, 86],
  "corner-mirror": [76, 86],
  tee: [64, 46],
  fold: [50, 42],
  "fold-mirror": [78, 42],
  arch: [64, 46],
  bar: [64, 62],
  square: [64, 58],
};

/**
 * Shared by eyes, mouths and some emblems, so a change here reaches them all.
 */
const INK = "#2b2440";

/**
 * A shape that figures doesn't know yields no blocks and no error: only a face around 64, 60 is
 * drawn.
 */
function avatarPicture(shape: string, color: string, smiling: boolean): string {
  return drawn(figures[shape] ?? [], faces[shape] ?? [64, 60], color, smiling);
}

/** What tells a trade: worn on, over or under the same friendly block. */
const emblems: Readonly<Record<string, string>> = {
  orvane: `<path d="M64 36V22" stroke="${INK}" stroke-width="5" stroke-linecap="round"/><circle cx="64" cy="16" r="8" fill="#FDD03C"/>`,
  designer: `<path d="M30 44c-10-16 6-30 36-30 26 0 38 10 34 22-2 7-10 8-20 8Z" fill="#7F5AE0"/><path d="m66 14 5-8" stroke="#7F5AE0" stroke-width="5" stroke-linecap="round"/>`,
  secretary: `<path d="M64 103 46 93v20ZM64 103l18-10v20Z" fill="${INK}" stroke="${INK}" stroke-width="4" stroke-linejoin="round"/>`,
  engineer: `<path d="M34 42a30 28 0 0 1 60 0Z" fill="#FDD03C"/><rect x="24" y="38" width="80" height="9" rx="4.5" fill="#E9B514"/>`,
  growth: `<path d="M64 38V24" stroke="#2F8F5B" stroke-width="5" stroke-linecap="round"/><path d="M64 26C62 12 50 8 40 9c1 11 10 18 24 17ZM64 24c1-10 9-16 20-17 0 11-7 18-20 17Z" fill="#3FB174"/>`,
  analyst: `<g fill="none" stroke="${INK}" stroke-width="4.5"><circle cx="48" cy="72" r="14"/><circle cx="80" cy="72" r="14"/><path d="M62 70h4"/></g>`,
  health: `<circle cx="98" cy="38" r="17" fill="#fff"/><path d="M98 29v18M89 38h18" stroke="#E5484D" stroke-width="7" stroke-linecap="round"/>`,
  kuakua: `<path d="m64 4 5 11 12 1-9 8 3 12-11-6-11 6 3-12-9-8 12-1Z" fill="#FD9140"/>`,
};

/**
 * The block starts at 34, which leaves the top of the canvas to hats and leaves. The emblem goes
 * in before the closing tag, since SVG paints in order and it must lie over the block. As the
 * replacement is a plain string, a "$" in an emblem could be read as a pattern.
 */
function rolePicture(role: string, color: string): string {
  const smiling = role === "kuakua" || role === "secretary";
  const picture = drawn([[18, 34, 92, 82]], [64, 72], color, smiling);
  return picture.replace("</svg>", `${emblems[role] ?? ""}</svg>`);
}

function drawn(
  figure: readonly Block[],
  [x, y]: readonly [number, number],
  color: string,
  smiling: boolean,
): string {
  const blocks = figure
    .map(
      ([left, top, width, height]) =>
        `<rect x="${left}" y="${top}" width="${width}" height="${height}" rx="20"/>`,
    )
    .join("");
  // With x at 64, smiling eyes are arcs from 42 to 56 and from 72 to 86, and open ones are bars 8
  // wide around 50 and 78.
  const eyes = smiling
    ? [x - 15, x + 15].map(
        (eye) =>
          `<path d="M${eye - 7} ${y + 3}q7-11 14 0" fill="none" stroke="${INK}" stroke-width="5.5" stroke-linecap="round"/>`,
      )
    : [x - 14, x + 14].map(
        (eye) => `<rect x="${eye - 4}" y="${y - 9}" width="8" height="18" rx="4" fill="${INK}"/>`,
      );
  const mouth = smiling
    ? `<path d="M${x - 7} ${y + 13}q7 8 14 0" fill="none" stroke="${INK}" stroke-width="4.5" stroke-linecap="round"/>`
    : "";
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 128 128"><g fill="${color}">${blocks}</g>${eyes.join("")}${mouth}</svg>`;
}

/** Every built-in picture, by the address that names it. */
export function* avatarFiles(): Generator<readonly [path: string, picture: string]> {
  // Pictures are drawn one at a time, as the caller asks for the next.
  for (const shape of avatarShapes) {
    for (const { id, hex } of avatarColors) {
      yield [`avatars/orvane/${shape}-${id}.svg`, avatarPicture(shape, hex, false)];
      yield [`avatars/orvane/${shape}-smile-${id}.svg`, avatarPicture(shape, hex, true)];
    }
  }
  for (const [role, color] of Object.entries(roleColors)) {
    // roleColors holds the id of a colour, and the picture needs its hex.
    const hex = avatarColors.find(({ id }) => id === color)?.hex ?? "";
    yield [`avatars/roles/${role}.svg`, rolePicture(role, hex)];
  }
}
