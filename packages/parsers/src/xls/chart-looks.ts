// Lines, grounds and fonts of charts, in the markup of newer charts.

import { TWIPS_PER_POINT } from "@orvane/core/drawingml/emu";
import { joinBytes } from "@orvane/core/join-bytes";
import type { CellFont } from "@orvane/core/models/workbook";
import { hexColor, rgbMarkup } from "../office-art/art-colors.ts";
import { type ArtSurroundings, fillMarkup } from "../office-art/art-markup.ts";
import { type ArtPicture, type LinkedPicture, readPicture } from "../office-art/art-pictures.ts";
import { ArtProperties, artProperty } from "../office-art/art-properties.ts";
import { artRecords } from "../office-art/art-records.ts";
import { element, solidFill, valueElement } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ChartNode, chartType, nodeOf, nodesOf, numberAt, valuesOf } from "./chart-records.ts";
import { letterMarkup, paragraphsOf } from "./drawn-text.ts";
import { wholeData } from "./xls-records.ts";
import { readFontChanges, readText, richText, type TextEdition } from "./xls-text.ts";

export interface ChartSurroundings extends ArtSurroundings {
  readonly edition: TextEdition;
  readonly date1904: boolean;
  readonly fontOf: (index: number) => CellFont | undefined;
  readonly formatOf: (id: number) => string;
  /** A name under which the cells of a formula can be asked for; nothing where it has none. */
  readonly nameCells: (formula: Uint8Array) => string | undefined;
  /** Makes a picture known that the chart itself holds, by its place in the stream. */
  readonly keepPicture: (place: number, picture: ArtPicture) => LinkedPicture;
}

const noFill = element("a:noFill");

const IS_AUTOMATIC = 0x1;
const dashes = ["solid", "dash", "dot", "dashDot", "lgDashDotDot"];
export const NO_LINE = 5;
/** The list begins with a hair, which counts as -1, and is as wide as a pixel. */
const widths = [9525, 9525, 19_050, 28_575];

function lineMarkup(line: ChartNode | undefined, isOpen: boolean): XmlElement | undefined {
  const values = valuesOf(line);
  if (!values) return undefined;
  const color = hexColor(values.u32());
  const pattern = values.u16();
  const width = (values.u16() << 16) >> 16;
  if (isOpen && values.u16() & IS_AUTOMATIC) return undefined;
  if (pattern === NO_LINE) return element("a:ln", {}, [noFill]);
  return element("a:ln", { w: widths[width + 1] ?? 9525 }, [
    solidFill(color),
    valueElement("a:prstDash", dashes[pattern] ?? "solid"),
  ]);
}

/** The patterns of areas, from the third kind on. The first two are none and a plain colour. */
const patterns = `pct50 pct75 pct25 dkHorz dkVert dkDnDiag dkUpDiag smCheck trellis ltHorz ltVert
ltDnDiag ltUpDiag smGrid pct30 pct10 pct5`.split(/\s+/);

/** One that is too long for its record goes on in a second one of its kind. */
function artFillMarkup(owner: ChartNode, colors: ChartSurroundings): XmlElement | undefined {
  const records = nodesOf(owner, chartType.artFill).map(({ record }) => record);
  const [first] = records;
  if (!first) return undefined;
  const properties = new ArtProperties([...artRecords(joinBytes(records.map(wholeData)))]);
  const [stored] = artRecords(properties.content(artProperty.fillPicture) ?? new Uint8Array());
  const picture = stored && readPicture(stored);
  const own = picture && colors.keepPicture(first.end, picture);
  const surroundings = own ? { ...colors, pictureAt: () => own } : colors;
  return fillMarkup({ kind: 1, isConnector: false, properties }, surroundings)[0];
}

function groundMarkup(
  owner: ChartNode,
  isOpen: boolean,
  colors: ChartSurroundings,
): XmlElement | undefined {
  const fill = artFillMarkup(owner, colors);
  if (fill) return fill;
  const values = valuesOf(nodeOf(owner, chartType.area));
  if (!values) return undefined;
  const [front, back] = [hexColor(values.u32()), hexColor(values.u32())];
  const pattern = values.u16();
  if (isOpen && values.u16() & IS_AUTOMATIC) return undefined;
  return patternMarkup(pattern, front, back);
}

function patternMarkup(pattern: number, front: string, back: string): XmlElement {
  if (pattern === 0) return noFill;
  return pattern === 1
    ? solidFill(front)
    : element("a:pattFill", { prst: patterns[pattern - 2] ?? "pct50" }, [
        element("a:fgClr", {}, [rgbMarkup(front)]),
        element("a:bgClr", {}, [rgbMarkup(back)]),
      ]);
}

const IS_INVERTED = 0x2;

/** What bars below zero are filled with, if their two colours change places there. */
export function invertedFill(owner: ChartNode | undefined): XmlElement | undefined {
  const area = nodeOf(owner, chartType.area);
  const values = valuesOf(area);
  if (!values || (numberAt(area, 10) & IS_INVERTED) === 0) return undefined;
  const [front, back] = [hexColor(values.u32()), hexColor(values.u32())];
  return patternMarkup(values.u16(), back, front);
}

/**
 * Reads the look of a node that holds formats. Automatic looks are stored as they were
 * last; what belongs to a series takes the colours of its place from `automatic` instead.
 */
export function chartLookMarkup(
  owner: ChartNode | undefined,
  colors: ChartSurroundings,
  automatic?: { readonly fill?: string; readonly line?: string },
): XmlElement | undefined {
  const isOpen = automatic !== undefined;
  const fill = owner && groundMarkup(owner, isOpen, colors);
  const line = lineMarkup(nodeOf(owner, chartType.line), isOpen);
  const parts = [
    fill ?? (automatic?.fill === undefined ? undefined : solidFill(automatic.fill)),
    line ??
      (automatic?.line === undefined
        ? undefined
        : element("a:ln", { w: 9525 }, [solidFill(automatic.line)])),
  ];
  return parts.some(Boolean) ? element("c:spPr", {}, parts) : undefined;
}

const symbols = `none square diamond triangle x star dot dash circle plus`.split(" ");

/** Automatic markers look like the line that joins them, or have its colour where none does. */
export function markerMarkup(
  marker: ChartNode | undefined,
  lineColor: string | undefined,
): XmlElement | undefined {
  const values = valuesOf(marker);
  if (!values) return undefined;
  const [line, ground] = [hexColor(values.u32()), hexColor(values.u32())];
  const symbol = symbols[values.u16()] ?? "none";
  const flags = values.u16();
  values.skip(4);
  const size = Math.round(values.u32() / TWIPS_PER_POINT);
  // An automatic one is that of the series' place, which newer charts choose alike.
  if (flags & 0x1 && symbol !== "none") {
    if (lineColor === undefined) return undefined;
    const look = [solidFill(lineColor), element("a:ln", { w: 9525 }, [solidFill(lineColor)])];
    return element("c:marker", {}, [element("c:spPr", {}, look)]);
  }
  return element("c:marker", {}, [
    valueElement("c:symbol", symbol),
    size > 0 ? valueElement("c:size", size) : undefined,
    element("c:spPr", {}, [
      flags & 0x10 ? noFill : solidFill(ground),
      element("a:ln", { w: 9525 }, [flags & 0x20 ? noFill : solidFill(line)]),
    ]),
  ]);
}

function fontMarkup(
  name: "a:defRPr" | "a:rPr",
  owner: ChartNode | undefined,
  { fontOf }: ChartSurroundings,
): XmlElement | undefined {
  const node = nodeOf(owner, chartType.font);
  const font = node && fontOf(numberAt(node, 0));
  return font && letterMarkup(name, font);
}

/** How the texts of a part of the chart look, and how they are turned if they say so. */
export function textLookMarkup(
  owner: ChartNode | undefined,
  colors: ChartSurroundings,
  turn?: number,
): XmlElement | undefined {
  const look = fontMarkup("a:defRPr", owner, colors);
  const body = turn === undefined ? undefined : turnedBody(turn);
  if (!look && !body) return undefined;
  return element("c:txPr", {}, [body, look && element("a:p", {}, [element("a:pPr", {}, [look])])]);
}

const STACKED = 255;

/** Up to 90, these are degrees upwards; 91 to 180 are 1 to 90 degrees downwards. */
export function turnedBody(turn: number): XmlElement {
  if (turn === STACKED) return element("a:bodyPr", { vert: "wordArtVert" });
  const degrees = turn <= 90 ? -turn : turn <= 180 ? turn - 90 : 0;
  return element("a:bodyPr", { rot: degrees * 60_000 });
}

/** The paragraphs of a text whose letters may change their font on the way. */
export function paragraphsMarkup(
  text: string,
  box: ChartNode,
  surroundings: ChartSurroundings,
): XmlElement[] {
  const look = fontMarkup("a:rPr", box, surroundings);
  const reader = valuesOf(nodeOf(box, chartType.fontChanges));
  const changes = reader ? readFontChanges(reader, reader.u16(), 2) : [];
  return paragraphsOf(richText({ text, changes }, surroundings.fontOf), look);
}

export function storedText(owner: ChartNode, { edition }: ChartSurroundings): string | undefined {
  const reader = valuesOf(nodeOf(owner, chartType.text));
  reader?.skip(2);
  return reader && readText(reader, edition, 1).text;
}
