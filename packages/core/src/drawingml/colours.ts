// Document colours: RRGGBB or RRGGBBAA, sometimes with a leading "#".

export interface Rgba {
  readonly r: number;
  readonly g: number;
  readonly b: number;
  /** 0 is transparent, 1 covers what is behind. */
  readonly alpha: number;
}

export function parseColor(color: string): Rgba {
  const hex = color.startsWith("#") ? color.slice(1) : color;
  const channel = (at: number) => Number.parseInt(hex.slice(at, at + 2), 16);
  return {
    r: channel(0),
    g: channel(2),
    b: channel(4),
    alpha: hex.length >= 8 ? channel(6) / 255 : 1,
  };
}

/** How bright the eye sees the colour, from 0 to 255. */
export function brightnessOf(color: string): number {
  const { r, g, b } = parseColor(color);
  return 0.299 * r + 0.587 * g + 0.114 * b;
}

export function rgbaText({ r, g, b, alpha }: Rgba): string {
  return `rgba(${r}, ${g}, ${b}, ${alpha})`;
}

/** The colour may be transparent already; `alpha` comes on top of that. */
export function colorToCss(color: string, alpha = 1): string {
  if (alpha === 1) return color.startsWith("#") ? color : `#${color}`;
  const parsed = parseColor(color);
  return rgbaText({ ...parsed, alpha: parsed.alpha * alpha });
}
