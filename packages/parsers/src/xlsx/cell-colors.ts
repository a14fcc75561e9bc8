// Colours of cells: written out, from the theme, or by their number in a palette, and
// then made lighter or darker.

import { sectionColor } from "@orvane/core/excel-number-format/format-colors";
import { hsl, rgb } from "d3-color";
import { colorHex } from "../drawing/colours.ts";
import type { Theme } from "../drawing/theme.ts";
import {
  attribute,
  child,
  childrenOf,
  numberAttribute,
  type XmlElement,
} from "../xml/xml-element.ts";

const themeOrder = ["lt1", "dk1", "lt2", "dk2"];

export class CellColors {
  /** A palette of the workbook's own. */
  readonly #indexed: readonly string[];

  readonly #theme: Theme;

  constructor(theme: Theme, styles: XmlElement | undefined) {
    this.#theme = theme;
    const own = child(child(styles, "x:colors"), "x:indexedColors");
    this.#indexed = childrenOf(own, "x:rgbColor").map((color) =>
      (attribute(color, "rgb") ?? "").slice(-6),
    );
  }

  /** Null for a colour that the file leaves to the viewer. */
  read(element: XmlElement | undefined): string | null {
    const color = this.#named(element);
    const tint = numberAttribute(element, "tint");
    return color && tint ? tinted(color, tint) : color;
  }

  #named(element: XmlElement | undefined): string | null {
    const written = attribute(element, "rgb");
    if (written) return /^[0-9a-f]{6,8}$/i.test(written) ? written.slice(-6).toUpperCase() : null;
    const index = numberAttribute(element, "indexed");
    if (index !== undefined) return this.#indexed[index] ?? standardColor(index);
    const theme = numberAttribute(element, "theme");
    if (theme === undefined) return null;
    const links = ["hlink", "folHlink"];
    const name = themeOrder[theme] ?? links[theme - 10] ?? `accent${theme - 3}`;
    const color = this.#theme.colors.get(name);
    return color ? colorHex(color) : null;
  }
}

/** The first eight numbers mean the same as the next eight. */
export function standardColor(index: number): string | null {
  const place = index < 8 ? index + 1 : index - 7;
  const color = sectionColor(`color${place}`);
  return color?.startsWith("#") ? color.slice(1) : null;
}

function tinted(color: string, tint: number): string {
  const shade = hsl(`#${color}`);
  const lightness = tint < 0 ? shade.l * (1 + tint) : shade.l * (1 - tint) + tint;
  return rgb(hsl(shade.h, shade.s, lightness))
    .formatHex()
    .slice(1)
    .toUpperCase();
}
