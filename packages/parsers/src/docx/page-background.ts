// The ground of all pages: a colour, and perhaps a gradient or picture over it. Files keep
// it even when it is switched off.

import type { PageBackground } from "@orvane/core/models/word-document";
import { readFill } from "../drawing/fills.ts";
import { readVmlFill } from "../vml/vml-look.ts";
import { child } from "../xml/xml-element.ts";
import type { DocumentFile } from "./document-file.ts";
import { plainColor, readWordColor, textColor } from "./styles/word-colours.ts";
import { switchOf } from "./word-values.ts";

const colorNames = { ...textColor, value: "w:color" };

export function readPageBackground({ main, settings }: DocumentFile): PageBackground | undefined {
  const element = child(main.root, "w:background");
  if (!element || !switchOf(settings, "w:displayBackgroundShape")) return undefined;
  const shape = child(element, "v:background");
  const fill = shape
    ? readVmlFill({ shape, type: undefined }, main.drawing.findPicture).fill
    : readFill(element, main.drawing);
  const color =
    plainColor(readWordColor(element, colorNames, main.drawing)) ??
    (fill?.fillType === "solid" ? fill.color : undefined);
  // Small pictures that repeat cannot be laid over a page.
  const isCovering = fill?.fillType === "gradient" || (fill?.fillType === "image" && !fill.tile);
  return { color, ...(isCovering && { fills: [fill] }) };
}
