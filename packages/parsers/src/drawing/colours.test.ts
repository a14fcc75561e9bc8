/*
 * Each row wraps one colour element in a fill, parses it and compares the string that readHex
 * makes of it. A row thus checks the whole path at once: naming the colour, applying its child
 * transforms in order, and rounding at the end. All rows share one context, which none of them
 * changes.
 */
import { expect, test } from "vitest";
import { parseXml, xmlLimits } from "../xml/xml-element.ts";
import { type ColorContext, colorOfHex, readHex } from "./colours.ts";
import { standardColorMap } from "./theme.ts";

/**
 * Serves both as accent1 and as the placeholder, so the rows for accent1 and phClr expect the same
 * hex.
 */
const accent = colorOfHex("4F81BD")!;
const context: ColorContext = {
  scheme: new Map([
    ["accent1", accent],
    ["dk1", colorOfHex("1F1F1F")!],
  ]),
  colorMap: standardColorMap,
  placeholder: accent,
};

// Shade works in linear light: half of white is 0.5, which comes back as about 187.5 and rounds to
// BC, not 80. Alpha is scaled directly: 0.5 gives 127.5, rounded to 80.
test.each([
  ["a theme colour", '<a:schemeClr val="accent1"/>', "4F81BD"],
  ["a role on the slide", '<a:schemeClr val="tx1"/>', "1F1F1F"],
  ["a style's own colour", '<a:schemeClr val="phClr"/>', "4F81BD"],
  ["a colour of the system", '<a:sysClr val="windowText" lastClr="112233"/>', "112233"],
  ["a short name", '<a:prstClr val="dkSlateGray"/>', "2F4F4F"],
  ["linear light", '<a:scrgbClr r="50000" g="0" b="100%"/>', "BC00FF"],
  ["hue, saturation and luminance", '<a:hslClr hue="7200000" sat="100000" lum="50000"/>', "00FF00"],
  // The light bands of a table with this accent.
  ["a tint", '<a:schemeClr val="accent1"><a:tint val="20000"/></a:schemeClr>', "E9EDF4"],
  ["a stronger tint", '<a:schemeClr val="accent1"><a:tint val="40000"/></a:schemeClr>', "D0D8E8"],
  // "Darker 25 %" and "Lighter 60 %" of the palette.
  ["less luminance", '<a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr>', "376092"],
  [
    "more luminance",
    '<a:schemeClr val="accent1"><a:lumMod val="40000"/><a:lumOff val="60000"/></a:schemeClr>',
    "B9CDE5",
  ],
  ["a shade", '<a:srgbClr val="FFFFFF"><a:shade val="50000"/></a:srgbClr>', "BCBCBC"],
  ["opacity", '<a:srgbClr val="FF0000"><a:alpha val="50000"/></a:srgbClr>', "FF000080"],
  ["the complement", '<a:srgbClr val="FF0000"><a:comp/></a:srgbClr>', "00FFFF"],
  ["a gray with a hue", '<a:srgbClr val="808080"><a:hueOff val="600000"/></a:srgbClr>', "808080"],
  ["no colour", '<a:srgbClr val="red"/>', undefined],
])("reads %s", (_name, markup, hex) => {
  // readHex searches the children of what it gets, so the colour needs a parent.
  const text = `<a:solidFill xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main">${markup}</a:solidFill>`;
  const fill = parseXml(new TextEncoder().encode(text), xmlLimits(), "part.xml");
  expect(readHex(fill, context)).toBe(hex);
});
