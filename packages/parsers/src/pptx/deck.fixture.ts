// Small decks for tests: a theme, a master with one layout, and slides given as markup.

import type { Slide, SlideElement } from "@orvane/core/models/slide";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { prepareCharts } from "../chart/late-charts.ts";
import { namespaces, themeMarkup } from "../drawing/drawing-markup.fixture.ts";
import { OfficePackage } from "../package/office-package.ts";
import { relationships, zipParts } from "../package/zip-parts.fixture.ts";
import { asSent } from "../source/as-sent.fixture.ts";
import { PptxSource } from "./pptx-source.ts";

// Files are read at once here.
await prepareCharts({});

/**
 * Keys are paths inside the package, such as `ppt/theme/theme1.xml`. The presentation made by
 * `deck` links to `ppt/tableStyles.xml` and `ppt/commentAuthors.xml` without writing either, so a
 * test of those hands the part in.
 */
export type Parts = Readonly<Record<string, string | Uint8Array>>;

/**
 * Put on each root that `element` builds, so that the markup of a test can use these prefixes
 * undeclared. A prefix that `namespaces` holds must not be repeated here, as XML forbids the same
 * attribute twice in one tag.
 */
const more = `xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"
  xmlns:a14="http://schemas.microsoft.com/office/drawing/2010/main"
  xmlns:p14="http://schemas.microsoft.com/office/powerpoint/2010/main"
  xmlns:dgm="http://schemas.openxmlformats.org/drawingml/2006/diagram"
  xmlns:dsp="http://schemas.microsoft.com/office/drawing/2008/diagram"
  xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart"`;

/**
 * Everything goes in as it stands, so `content` and `attributes` must already be well-formed and
 * escaped.
 */
export function element(name: string, content: string, attributes = ""): string {
  return `<${name} ${namespaces} ${more} ${attributes}>${content}</${name}>`;
}

/**
 * The order is that of the schema: `background` comes before the shape tree, and `rest` after
 * `p:cSld`, where a master keeps its colour map and text styles.
 */
export function sheet(name: string, drawings: string, rest = "", background = ""): string {
  return element(name, `<p:cSld>${background}<p:spTree>${drawings}</p:spTree></p:cSld>${rest}`);
}

/**
 * Lengths are in EMU. `attributes` land on `a:xfrm` itself, where DrawingML keeps turns and flips
 * such as `rot` and `flipH`.
 */
export function frame(
  x: number,
  y: number,
  width: number,
  height: number,
  attributes = "",
): string {
  return `<a:xfrm ${attributes}><a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/></a:xfrm>`;
}

/** A shape; `placeholder` holds the attributes of its `p:ph`. */
export function shape(
  id: number,
  properties: string,
  { placeholder, text, style = "" }: { placeholder?: string; text?: string; style?: string } = {},
): string {
  // Missing and empty differ here: no `text` leaves out `p:txBody`, while an empty one writes a
  // body without paragraphs. An empty `placeholder` still writes a `p:ph`, which `placeholderOf`
  // reads as type `obj` with index 0.
  return `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name=""/><p:cNvSpPr/>
    <p:nvPr>${placeholder === undefined ? "" : `<p:ph ${placeholder}/>`}</p:nvPr></p:nvSpPr>
    <p:spPr>${properties}</p:spPr>${style}${text === undefined ? "" : `<p:txBody>${text}</p:txBody>`}</p:sp>`;
}

/**
 * The content of a `p:txBody`, ready for the `text` of `shape`. Signs such as `&` must come
 * escaped.
 */
export const paragraph = (text: string) => `<a:bodyPr/><a:p><a:r><a:t>${text}</a:t></a:r></a:p>`;

/**
 * Margins grow by 100 a level, so level 1 has 0 and level 2 has 100. `size` is in hundredths of a
 * point: 3200 is 32 pt.
 */
const level = (number: number, size: number, rest = "") =>
  `<a:lvl${number}pPr marL="${(number - 1) * 100}"><a:buChar char="•"/><a:defRPr sz="${size}">${rest}</a:defRPr></a:lvl${number}pPr>`;
/**
 * Names a slot, not a colour: the `p:clrMap` of the master leads `tx1` to `dk1` of the theme.
 */
const textColor = '<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>';

/**
 * Shape 4 has no `p:ph`, so the placeholder index passes over it and it stands for plain
 * decoration. Only the first body level states a colour, which leaves level 2 without one in this
 * style.
 */
export const master = sheet(
  "p:sldMaster",
  shape(2, frame(10, 20, 300, 40), {
    placeholder: 'type="title"',
    text: '<a:bodyPr anchor="ctr" lIns="0"/><a:p/>',
  }) +
    shape(3, frame(10, 80, 300, 200), {
      placeholder: 'type="body" idx="1"',
      text: "<a:bodyPr/><a:p/>",
    }) +
    shape(4, `${frame(0, 0, 5, 5)}<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>`),
  `<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" hlink="hlink"/>
   <p:txStyles><p:titleStyle><a:lvl1pPr algn="ctr"><a:buNone/><a:defRPr sz="4400" b="1">${textColor}<a:latin typeface="+mj-lt"/></a:defRPr></a:lvl1pPr></p:titleStyle>
     <p:bodyStyle>${level(1, 3200, textColor)}${level(2, 2800)}</p:bodyStyle>
     <p:otherStyle/></p:txStyles>`,
  '<p:bg><p:bgRef idx="1001"><a:schemeClr val="bg1"/></p:bgRef></p:bg>',
);

/**
 * Both boxes lean on the master by kind. `ctrTitle` counts as a title there, and the second box,
 * which states no type, counts as body. Having no frame of its own, that one can take only the
 * master's, at 10, 80.
 */
export const layout = sheet(
  "p:sldLayout",
  shape(2, frame(50, 60, 200, 30), { placeholder: 'type="ctrTitle"' }) +
    shape(3, "", {
      placeholder: 'idx="1"',
      text: '<a:bodyPr><a:normAutofit fontScale="90000"/></a:bodyPr><a:lstStyle><a:lvl2pPr><a:defRPr i="1"/></a:lvl2pPr></a:lstStyle><a:p/>',
    }),
);

/** `bullet` stands before the texts of all boxes that say nothing else. */
export const presentation = (slideCount: number, bullet = "") =>
  element(
    "p:presentation",
    `<p:sldIdLst>${Array.from({ length: slideCount }, (_, index) => `<p:sldId id="${256 + index}" r:id="s${index + 1}"/>`).join("")}</p:sldIdLst>
     <p:sldSz cx="1000" cy="500"/>
     <p:defaultTextStyle><a:lvl1pPr>${bullet}<a:defRPr lang="ja-JP" sz="1800" i="1">${textColor}<a:latin typeface="+mn-lt"/></a:defRPr></a:lvl1pPr></p:defaultTextStyle>`,
    'firstSlideNum="5"',
  );

/** Relationships go by slide number, the other parts by their names. */
export function deck(
  slides: readonly string[],
  links: Readonly<Record<number, readonly string[]>> = {},
  parts: Parts = {},
): Uint8Array {
  // `links` counts slides from 1 while the array counts from 0, so `links[1]` belongs to
  // `slides[0]`. Each slide gets the one layout first, and its own links follow.
  const slideParts = slides.flatMap((content, index) => [
    [`ppt/slides/slide${index + 1}.xml`, content],
    [
      `ppt/slides/_rels/slide${index + 1}.xml.rels`,
      relationships("layout slideLayout ../slideLayouts/layout1.xml", ...(links[index + 1] ?? [])),
    ],
  ]);
  // `parts` is spread last, so an entry with a path used above replaces that part, and any other
  // path adds one. The identifiers `s1`, `s2` and so on must match those that `presentation`
  // writes into its slide list.
  return zipParts({
    "_rels/.rels": relationships("r1 officeDocument ppt/presentation.xml"),
    "ppt/presentation.xml": presentation(slides.length),
    "ppt/_rels/presentation.xml.rels": relationships(
      "m slideMaster slideMasters/master1.xml",
      "styles tableStyles tableStyles.xml",
      "authors commentAuthors commentAuthors.xml",
      ...slides.map((_slide, index) => `s${index + 1} slide slides/slide${index + 1}.xml`),
    ),
    "ppt/slideMasters/master1.xml": master,
    "ppt/slideMasters/_rels/master1.xml.rels": relationships("t theme ../theme/theme1.xml"),
    "ppt/theme/theme1.xml": themeMarkup,
    "ppt/slideLayouts/layout1.xml": layout,
    "ppt/slideLayouts/_rels/layout1.xml.rels": relationships(
      "m slideMaster ../slideMasters/master1.xml",
    ),
    ...Object.fromEntries(slideParts),
    ...parts,
  });
}

/**
 * The usual limits apply, so a test of other limits has to build its own `OfficePackage`.
 */
export function open(bytes: Uint8Array): PptxSource {
  return new PptxSource(new OfficePackage(bytes, defaultResourcePolicy));
}

/**
 * `index` counts from 0, unlike the numbers in `links`. Only the first piece is taken, so the
 * slides after it are not asked for.
 */
export function readOnly(bytes: Uint8Array, index = 0): Slide {
  const [slide] = open(bytes).readPieces(index);
  return asSent(slide!);
}

/** The elements that the slide itself draws. */
export function ownElements({ elements, elementSources }: Slide): SlideElement[] {
  // The two lists run side by side, so the index must be that of the unfiltered list. An element
  // without a source is left out.
  return elements.filter((_element, index) => elementSources[index]?.origin === "slide");
}
