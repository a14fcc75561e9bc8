// Colours in metafiles: red in the lowest byte, then green, then blue. The fourth
// byte may point to a palette; the other three hold the colour all the same.

export function cssColorRef(colorRef: number): string {
  return cssColor(colorRef & 0xff, (colorRef >>> 8) & 0xff, (colorRef >>> 16) & 0xff);
}

export function cssColor(red: number, green: number, blue: number): string {
  const number = (Math.round(red) << 16) | (Math.round(green) << 8) | Math.round(blue);
  return `#${number.toString(16).padStart(6, "0")}`;
}

/** `share` of the first colour, and of the second what is left. */
export function blendColors(first: string, second: string, share: number): string {
  const [one, other] = [channels(first), channels(second)];
  const at = (index: 0 | 1 | 2) => one[index] * share + other[index] * (1 - share);
  return cssColor(at(0), at(1), at(2));
}

export function invertColor(color: string): string {
  const [red, green, blue] = channels(color);
  return cssColor(255 - red, 255 - green, 255 - blue);
}

function channels(color: string): [number, number, number] {
  const number = Number.parseInt(color.slice(1), 16);
  return [number >>> 16, (number >>> 8) & 0xff, number & 0xff];
}
