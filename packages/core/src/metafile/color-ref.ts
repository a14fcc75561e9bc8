// Colours in metafiles: red in the lowest byte, then green, then blue. The fourth
// byte may point to a palette; the other three hold the colour all the same.

export function cssColorRef(colorRef: number): string {
  const red = colorRef & 0xff;
  const green = (colorRef >>> 8) & 0xff;
  const blue = (colorRef >>> 16) & 0xff;
  return `#${((red << 16) | (green << 8) | blue).toString(16).padStart(6, "0")}`;
}
