// The built-in faces: eight blocky figures in eight colours, plain or smiling,
// drawn from a few rounded blocks so that they read well at 16 pixels.

type Block = readonly [x: number, y: number, width: number, height: number];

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

const INK = "#2b2440";

export function avatarPicture(shape: string, color: string, smiling: boolean): string {
  const [x, y] = faces[shape] ?? [64, 60];
  const blocks = (figures[shape] ?? [])
    .map(
      ([left, top, width, height]) =>
        `<rect x="${left}" y="${top}" width="${width}" height="${height}" rx="20"/>`,
    )
    .join("");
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
