// Files may name a table style without holding it, because every editor knows these 74.
// They are a few families, each in the text colour and in the six accents. The look of a
// family is written as the markup that a file would hold.

import { parseXml, type XmlElement, xmlLimits } from "../xml/xml-element.ts";

/** The markup of a family in one colour; `second` is that of the header where it differs. */
type Family = (color: string, second: string) => string;

/**
 * Stands at index 0 of the colours in writeStyle, and dark1 compares its colour with it to choose
 * another look.
 */
const textColor = "dk1";
/**
 * The order is that of the identifiers in each family: accent1 belongs to the second identifier,
 * since the text colour comes first.
 */
const accents = ["accent1", "accent2", "accent3", "accent4", "accent5", "accent6"] as const;

/**
 * The transform goes inside the colour element, so it changes this one use of the theme's colour;
 * an empty one leaves the colour as the theme has it.
 */
function solid(color: string, transform = ""): string {
  return `<a:solidFill><a:schemeClr val="${color}">${transform}</a:schemeClr></a:solidFill>`;
}

/**
 * Written with a percent sign, such as 20%, and not in thousandths of a percent, which would be
 * 20000.
 */
const tint = (percent: number) => `<a:tint val="${percent}%"/>`;
const shade = (percent: number) => `<a:shade val="${percent}%"/>`;
const alpha = (percent: number) => `<a:alpha val="${percent}%"/>`;

/**
 * Each word of `sides` becomes the name of an element. The words must be parted by exactly one
 * space, because an empty word would give an element without a name and markup that can't be
 * parsed.
 */
function edges(sides: string, points: number, color: string, compound = "sng"): string {
  return sides
    .split(" ")
    .map((side) => {
      // Widths are stored in EMU, 12,700 to a point: 0.5 points give 6350 and 3 points give 38100.
      const line = `<a:ln w="${points * 12_700}" cmpd="${compound}">${solid(color)}</a:ln>`;
      return `<a:${side}>${line}</a:${side}>`;
    })
    .join("");
}

/**
 * What is left out is not written: no colour, no mark for bold, no fill. `text` is the bare name
 * of a scheme colour, while `borders` and `fill` are finished markup from `edges` and `solid`.
 */
interface PartLook {
  readonly text?: string;
  readonly bold?: boolean;
  readonly borders?: string;
  readonly fill?: string;
}

/**
 * The order of the elements is fixed by the schema: text style before cell style, and borders
 * before fill. The borders element is written even when it is empty.
 */
function part(name: string, { text, bold, borders = "", fill }: PartLook): string {
  const color = text ? `<a:schemeClr val="${text}"/>` : "";
  return `<a:${name}><a:tcTxStyle${bold ? ' b="on"' : ""}>${color}</a:tcTxStyle>
    <a:tcStyle><a:tcBdr>${borders}</a:tcBdr>${fill ? `<a:fill>${fill}</a:fill>` : ""}</a:tcStyle></a:${name}>`;
}

/**
 * Only the first band of each direction gets the fill. The second has no part of its own, so the
 * fill of the whole table, if there is one, shows there.
 */
const bands = (fill: string) => part("band1H", { fill }) + part("band1V", { fill });
/**
 * Bold alone, with neither colour nor fill, for the families whose outer columns differ from the
 * rest in nothing else.
 */
const boldColumns = part("firstCol", { bold: true }) + part("lastCol", { bold: true });
const around = "left right top bottom";
/**
 * The outer sides and the lines between cells. A family that wants no upright lines inside has to
 * name its sides itself, as medium1 does.
 */
const everywhere = `${around} insideH insideV`;

/**
 * Takes no notice of the colour, which is why the table of families gives it a single identifier.
 * The same holds for `grid`.
 */
const noGrid: Family = () => part("wholeTbl", { text: "tx1" });

const grid: Family = () => part("wholeTbl", { text: "tx1", borders: edges(everywhere, 1, "tx1") });

/**
 * The bands are the family's colour at 40% opacity, so what lies behind the table shows through
 * them. Only the header is filled with the full colour, and its text turns to lt1 to stand out.
 */
const themed1: Family = (color) =>
  part("wholeTbl", { text: "dk1", borders: edges(everywhere, 0.5, color) }) +
  bands(solid(color, alpha(40))) +
  boldColumns +
  part("lastRow", { bold: true, borders: edges("top", 1, color) }) +
  part("firstRow", { bold: true, text: "lt1", fill: solid(color) });

/**
 * The colour lies behind the whole table, as the third fill of the theme, and so the cells have no
 * fill of their own. The bands lay lt1 over it at 20% opacity. The background has to come before
 * the parts.
 */
const themed2: Family = (color) =>
  `<a:tblBg><a:fillRef idx="3"><a:schemeClr val="${color}"/></a:fillRef></a:tblBg>` +
  part("wholeTbl", { text: "lt1" }) +
  bands(solid("lt1", alpha(20))) +
  part("firstCol", { bold: true, borders: edges("right", 1, "lt1") }) +
  part("lastCol", { bold: true, borders: edges("left", 1, "lt1") }) +
  part("lastRow", { bold: true, borders: edges("top", 1, "lt1") }) +
  part("firstRow", { bold: true, borders: edges("bottom", 3, "lt1") });

/**
 * Has horizontal lines only: above and below the table, under the header and over the last row.
 */
const light1: Family = (color) =>
  part("wholeTbl", { text: "tx1", borders: edges("top bottom", 1, color) }) +
  bands(solid(color, alpha(20))) +
  boldColumns +
  part("lastRow", { bold: true, borders: edges("top", 1, color) }) +
  part("firstRow", { bold: true, borders: edges("bottom", 1, color) });

/**
 * Bands are told apart by lines instead of fills. Rows need them on the first band only, as its
 * top and bottom lines also bound the rows between; for columns both bands name their sides.
 */
const light2: Family = (color) =>
  part("wholeTbl", { text: "tx1", borders: edges(around, 1, color) }) +
  part("band1H", { borders: edges("top bottom", 1, color) }) +
  part("band1V", { borders: edges("left right", 1, color) }) +
  part("band2V", { borders: edges("left right", 1, color) }) +
  boldColumns +
  part("lastRow", { bold: true, borders: edges("top", 4, color, "dbl") }) +
  part("firstRow", { bold: true, text: "bg1", fill: solid(color) });

/**
 * The full grid is drawn, but the header stays without a fill: its text takes the colour, over a
 * line of 2 points.
 */
const light3: Family = (color) =>
  part("wholeTbl", { text: "tx1", borders: edges(everywhere, 1, color) }) +
  bands(solid(color, alpha(20))) +
  boldColumns +
  part("lastRow", { bold: true, borders: edges("top", 4, color, "dbl") }) +
  part("firstRow", { bold: true, text: color, borders: edges("bottom", 2, color) });

/**
 * Upright lines inside are left out on purpose of the look: rows are parted, columns are not. The
 * last row names the lt1 fill again, so that it has a fill of its own where a band would reach it.
 */
const medium1: Family = (color) =>
  part("wholeTbl", {
    text: "dk1",
    borders: edges(`${around} insideH`, 1, color),
    fill: solid("lt1"),
  }) +
  bands(solid(color, tint(20))) +
  boldColumns +
  part("lastRow", { bold: true, borders: edges("top", 4, color, "dbl"), fill: solid("lt1") }) +
  part("firstRow", { bold: true, text: "lt1", fill: solid(color) });

/**
 * The lines are lt1, the colour of the text on the strong parts, and so look like gaps between
 * tinted cells. Those next to the header and the last row are 3 points wide instead of 1.
 */
const medium2: Family = (color) => {
  // Shared by the outer columns, the header and the last row; the rows spread it and add the line
  // on their inner side.
  const strong = { bold: true, text: "lt1", fill: solid(color) };
  return (
    part("wholeTbl", {
      text: "dk1",
      borders: edges(everywhere, 1, "lt1"),
      fill: solid(color, tint(20)),
    }) +
    bands(solid(color, tint(40))) +
    part("firstCol", strong) +
    part("lastCol", strong) +
    part("lastRow", { ...strong, borders: edges("top", 3, "lt1") }) +
    part("firstRow", { ...strong, borders: edges("bottom", 3, "lt1") })
  );
};

/**
 * The colour shows only in the header and the outer columns; lines and bands are dk1 in each
 * variant. The last row is lt1, and the outer columns write in lt1, so the two bottom corners set
 * their text back to dk1. Without them it would be lt1 on lt1.
 */
const medium3: Family = (color) => {
  const strong = { bold: true, text: "lt1", fill: solid(color) };
  return (
    part("wholeTbl", {
      text: "dk1",
      borders: edges("top bottom", 2, "dk1"),
      fill: solid("lt1"),
    }) +
    bands(solid("dk1", tint(20))) +
    part("firstCol", strong) +
    part("lastCol", strong) +
    part("lastRow", { bold: true, borders: edges("top", 4, "dk1", "dbl"), fill: solid("lt1") }) +
    part("firstRow", { ...strong, borders: edges("bottom", 2, "dk1") }) +
    part("swCell", { bold: true, text: "dk1" }) +
    part("seCell", { bold: true, text: "dk1" })
  );
};

/**
 * Header and last row have the same 20% tint as the table, so that the bands' 40% does not mark
 * them. The header stands out by its text colour, the last row by a line of 2 points.
 */
const medium4: Family = (color) =>
  part("wholeTbl", {
    text: "dk1",
    borders: edges(everywhere, 1, color),
    fill: solid(color, tint(20)),
  }) +
  bands(solid(color, tint(40))) +
  boldColumns +
  part("lastRow", { bold: true, borders: edges("top", 2, color), fill: solid(color, tint(20)) }) +
  part("firstRow", { bold: true, text: color, fill: solid(color, tint(20)) });

/**
 * One family with two recipes: the text colour is lightened by tints where the accents are
 * darkened by shades.
 */
const dark1: Family = (color) => {
  const isPlain = color === textColor;
  // The fill of the outer columns: dk1 at a 60% tint, or an accent at a 60% shade. For accents the
  // bands use it too.
  const strong = solid(color, isPlain ? tint(60) : shade(60));
  // The last row is one step darker than the columns for accents, with a 40% shade, but equal to
  // them for the text colour. The header is dk1 in both cases.
  return (
    part("wholeTbl", {
      text: isPlain ? "dk1" : "lt1",
      fill: solid(color, isPlain ? tint(20) : ""),
    }) +
    bands(isPlain ? solid(color, tint(40)) : strong) +
    part("firstCol", { bold: true, text: "lt1", borders: edges("right", 2, "lt1"), fill: strong }) +
    part("lastCol", { bold: true, text: "lt1", borders: edges("left", 2, "lt1"), fill: strong }) +
    part("lastRow", {
      bold: true,
      text: "lt1",
      borders: edges("top", 2, "lt1"),
      fill: isPlain ? strong : solid(color, shade(40)),
    }) +
    part("firstRow", {
      bold: true,
      text: "lt1",
      borders: edges("bottom", 2, "lt1"),
      fill: solid("dk1"),
    })
  );
};

/**
 * The one family that uses `second`: body and bands are tints of the first colour, the header is
 * filled with the second. It therefore has identifiers only for accents 1, 3 and 5, paired with 2,
 * 4 and 6, and for the text colour, which is paired with itself.
 */
const dark2: Family = (color, second) =>
  part("wholeTbl", { text: "dk1", fill: solid(color, tint(20)) }) +
  bands(solid(color, tint(40))) +
  boldColumns +
  part("lastRow", {
    bold: true,
    borders: edges("top", 4, "dk1", "dbl"),
    fill: solid(color, tint(20)),
  }) +
  part("firstRow", { text: "lt1", fill: solid(second) });

/** Identifiers in the order text colour, accent 1 to 6. A family without one of them has "". */
const families: readonly (readonly [family: Family, ...ids: string[]])[] = [
  [noGrid, "2D5ABB26-0587-4C30-8999-92F81FD0307C"],
  [grid, "5940675A-B579-460E-94D1-54222C63F5DA"],
  [
    themed1,
    "",
    "3C2FFA5D-87B4-456A-9821-1D502468CF0F",
    "284E427A-3D55-4303-BF80-6455036E1DE7",
    "69C7853C-536D-4A76-A0AE-DD22124D55A5",
    "775DCB02-9BB8-47FD-8907-85C794F793BA",
    "35758FB7-9AC5-4552-8A53-C91805E547FA",
    "08FB837D-C827-4EFA-A057-4D05807E0F7C",
  ],
  [
    themed2,
    "",
    "D113A9D2-9D6B-4929-AA2D-F23B5EE8CBE7",
    "18603FDC-E32A-4AB5-989C-0864C3EAD2B8",
    "306799F8-075E-4A3A-A7F6-7FBC6576F1A4",
    "E269D01E-BC32-4049-B463-5C60D7B0CCD2",
    "327F97BB-C833-4FB7-BDE5-3F7075034690",
    "638B1855-1B75-4FBE-930C-398BA8C253C6",
  ],
  [
    light1,
    "9D7B26C5-4107-4FEC-AEDC-1716B250A1EF",
    "3B4B98B0-60AC-42C2-AFA5-B58CD77FA1E5",
    "0E3FDE45-AF77-4B5C-9715-49D594BDF05E",
    "C083E6E3-FA7D-4D7B-A595-EF9225AFEA82",
    "D27102A9-8310-4765-A935-A1911B00CA55",
    "5FD0F851-EC5A-4D38-B0AD-8093EC10F338",
    "68D230F3-CF80-4859-8CE7-A43EE81993B5",
  ],
  [
    light2,
    "7E9639D4-E3E2-4D34-9284-5A2195B3D0D7",
    "69012ECD-51FC-41F1-AA8D-1B2483CD663E",
    "72833802-FEF1-4C79-8D5D-14CF1EAF98D9",
    "F2DE63D5-997A-4646-A377-4702673A728D",
    "17292A2E-F333-43FB-9621-5CBBE7FDCDCB",
    "5A111915-BE36-4E01-A7E5-04B1672EAD32",
    "912C8C85-51F0-491E-9774-3900AFEF0FD7",
  ],
  [
    light3,
    "616DA210-FB5B-4158-B5E0-FEB733F419BA",
    "BC89EF96-8CEA-46FF-86C4-4CE0E7609802",
    "5DA37D80-6434-44D0-A028-1B22A696006F",
    "8799B23B-EC83-4686-B30A-512413B5E67A",
    "ED083AE6-46FA-4A59-8FB0-9F97EB10719F",
    "BDBED569-4797-4DF1-A0F4-6AAB3CD982D8",
    "E8B1032C-EA38-4F05-BA0D-38AFFFC7BED3",
  ],
  [
    medium1,
    "793D81CF-94F2-401A-BA57-92F5A7B2D0C5",
    "B301B821-A1FF-4177-AEE7-76D212191A09",
    "9DCAF9ED-07DC-4A11-8D7F-57B35C25682E",
    "1FECB4D8-DB02-4DC6-A0A2-4F2EBAE1DC90",
    "1E171933-4619-4E11-9A3F-F7608DF75F80",
    "FABFCF23-3B69-468F-B69F-88F6DE6A72F2",
    "10A1B5D5-9B99-4C35-A422-299274C87663",
  ],
  [
    medium2,
    "073A0DAA-6AF3-43AB-8588-CEC1D06C72B9",
    "5C22544A-7EE6-4342-B048-85BDC9FD1C3A",
    "21E4AEA4-8DFA-4A89-87EB-49C32662AFE0",
    "F5AB1C69-6EDB-4FF4-983F-18BD219EF322",
    "00A15C55-8517-42AA-B614-E9B94910E393",
    "7DF18680-E054-41AD-8BC1-D1AEF772440D",
    "93296810-A885-4BE3-A3E7-6D5BEEA58F35",
  ],
  [
    medium3,
    "8EC20E35-A176-4012-BC5E-935CFFF8708E",
    "6E25E649-3F16-4E02-A733-19D2CDBF48F0",
    "85BE263C-DBD7-4A20-BB59-AAB30ACAA65A",
    "EB344D84-9AFB-497E-A393-DC336BA19D2E",
    "EB9631B5-78F2-41C9-869B-9F39066F8104",
    "74C1A8A3-306A-4EB7-A6B1-4F7E0EB9C5D6",
    "2A488322-F2BA-4B5B-9748-0D474271808F",
  ],
  [
    medium4,
    "D7AC3CCA-C797-4891-BE02-D94E43425B78",
    "69CF1AB2-1976-4502-BF36-3FF5EA218861",
    "8A107856-5554-42FB-B03E-39F5DBC370BA",
    "0505E3EF-67EA-436B-97B2-0124C06EBD24",
    "C4B1156A-380E-4F78-BDF5-A606A8083BF9",
    "22838BEF-8BB2-4498-84A7-C5851F593DF1",
    "16D9F66E-5EB9-4882-86FB-DCBF35E3C3E4",
  ],
  [
    dark1,
    "E8034E78-7F5D-4C2E-B375-FC64B27BC917",
    "125E5076-3810-47DD-B79F-674D7AD40C01",
    "37CE84F3-28C3-443E-9E96-99CF82512B78",
    "D03447BB-5D67-496B-8E87-E561075AD55C",
    "E929F9F4-4A8F-4326-A1B4-22849713DDAB",
    "8FD4443E-F989-4FC4-A0C8-D5A2AF1F390B",
    "AF606853-7671-496A-8E4F-DF71F8EC918B",
  ],
  [
    dark2,
    "5202B0CA-FC54-4496-8BCA-5EF66A818D29",
    "0660B408-B3CF-4A94-85FC-2B1E0A45F4A2",
    "",
    "91EBBBCC-DAD2-459C-BE2E-F6DE35CF9A28",
    "",
    "46F890A9-2807-4EBB-B81D-B2AA78EC7F39",
  ],
];

/**
 * Styles are parsed when first asked for and then kept as long as the module lives. Callers get
 * the same tree each time, so a change to it would show up in later tables.
 */
const known = new Map<string, XmlElement>();

/** The `a:tblStyle` that an identifier in braces stands for. */
export function builtInTableStyle(identifier: string): XmlElement | undefined {
  // The table of families holds upper case without braces and is searched by exact match, so
  // {5c22544a-…} has to become 5C22544A-… first.
  const id = identifier.replace(/[{}]/g, "").toUpperCase();
  const style = known.get(id) ?? writeStyle(id);
  // An unknown identifier is not remembered, so it is searched for again at the next call.
  if (style) known.set(id, style);
  return style;
}

function writeStyle(id: string): XmlElement | undefined {
  // An empty identifier would match the "" that marks a missing variant, and the first such place
  // would make it themed1 in the text colour.
  if (id === "") return undefined;
  const colors = [textColor, ...accents];
  for (const [family, ...ids] of families) {
    // Counts from the identifiers alone, as the family has been taken off the front. A family
    // without this identifier gives -1, for which there is no colour, and the search goes on.
    const index = ids.indexOf(id);
    const color = colors[index];
    if (color === undefined) continue;
    // The next colour in the row: accent1, at index 1, gets accent2. The text colour is its own
    // second, and accent6 falls back to itself because nothing follows it.
    const second = index === 0 ? color : (colors[index + 1] ?? color);
    const namespace = "http://schemas.openxmlformats.org/drawingml/2006/main";
    const markup = `<a:tblStyle xmlns:a="${namespace}">${family(color, second)}</a:tblStyle>`;
    // The prefix has to be declared in the markup itself, since it is parsed as a document of its
    // own.
    return parseXml(new TextEncoder().encode(markup), xmlLimits(), "table style");
  }
  return undefined;
}
