// Drawing markup for tests, read with a small theme and two stored pictures.

import { parseXml, type XmlElement, xmlLimits } from "../xml/xml-element.ts";
import { type DrawingContext, drawingContext } from "./drawing-context.ts";
import { readTheme, standardColorMap } from "./theme.ts";

/**
 * Goes into the root tag of both the wrapper and the theme, so that fragments in tests can use
 * these prefixes without declaring them.
 */
export const namespaces = `xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"
  xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"
  xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"
  xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"
  xmlns:asvg="http://schemas.microsoft.com/office/drawing/2016/SVG/main"`;

/** The element that holds the markup. */
export function markup(text: string): XmlElement {
  // XML allows a single root, so the wrapper lets a test pass several elements side by side. The
  // caller gets the wrapper and finds its own markup among the children.
  const bytes = new TextEncoder().encode(`<a:spPr ${namespaces}>${text}</a:spPr>`);
  return parseXml(bytes, xmlLimits(), "part.xml");
}

/**
 * The two fills differ only by the tint, so a test can tell which one a style took: with accent1
 * as placeholder the first gives 4F81BD and the second D0D8E8.
 */
export const themeMarkup = `<a:theme ${namespaces}><a:themeElements>
  <a:clrScheme name="x"><a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1>
    <a:lt1><a:srgbClr val="FFFFFF"/></a:lt1><a:dk2><a:srgbClr val="222222"/></a:dk2>
    <a:accent1><a:srgbClr val="4F81BD"/></a:accent1><a:hlink><a:srgbClr val="0000EE"/></a:hlink></a:clrScheme>
  <a:fontScheme name="x"><a:majorFont><a:latin typeface="Heading"/><a:ea typeface=""/><a:cs typeface=""/>
      <a:font script="Jpan" typeface="Kanji"/></a:majorFont>
    <a:minorFont><a:latin typeface="Body"/><a:ea typeface=""/><a:cs typeface=""/></a:minorFont></a:fontScheme>
  <a:fmtScheme name="x">
    <a:fillStyleLst><a:solidFill><a:schemeClr val="phClr"/></a:solidFill>
      <a:solidFill><a:schemeClr val="phClr"><a:tint val="40000"/></a:schemeClr></a:solidFill></a:fillStyleLst>
    <a:lnStyleLst><a:ln w="6350" cap="flat"><a:solidFill><a:schemeClr val="phClr"/></a:solidFill>
      <a:prstDash val="solid"/><a:miter lim="800000"/></a:ln></a:lnStyleLst>
    <a:effectStyleLst><a:effectStyle><a:effectLst><a:outerShdw blurRad="12700" dist="25400" dir="5400000">
      <a:srgbClr val="000000"><a:alpha val="40000"/></a:srgbClr></a:outerShdw></a:effectLst></a:effectStyle></a:effectStyleLst>
    <a:bgFillStyleLst><a:solidFill><a:schemeClr val="phClr"/></a:solidFill></a:bgFillStyleLst>
  </a:fmtScheme></a:themeElements></a:theme>`;

/**
 * Holds no placeholder, so phClr gives no colour until styleContext sets one from a reference. The
 * finder for theme pictures is left to its default, which finds nothing: inside a style of the
 * theme even the id "png" leads to no picture.
 */
export const testContext: DrawingContext = drawingContext(
  readTheme(parseXml(new TextEncoder().encode(themeMarkup), xmlLimits(), "theme.xml")),
  standardColorMap,
  (id) =>
    id === "png"
      ? { imagePath: "media/image1.png", mimeType: "image/png" }
      : id === "svg"
        ? { imagePath: "media/image2.svg", mimeType: "image/svg+xml" }
        : undefined,
);
