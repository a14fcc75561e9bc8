// A short presentation: a cover, and slides of one thought with its points.

import { escapeXml, officePackage, type Part, relationNames, schemas } from "./package.ts";

export const SLIDES_TYPE =
  "application/vnd.openxmlformats-officedocument.presentationml.presentation";

/**
 * A slide as the caller gives it, in plain text. Each point becomes one bulleted paragraph, and
 * the text is escaped only when textBox writes it.
 */
export interface Slide {
  readonly title: string;
  readonly points: readonly string[];
}

const names = `xmlns:a="${schemas}/drawingml/2006/main" xmlns:r="${relationNames}" xmlns:p="${schemas}/presentationml/2006/main"`;
const typePrefix = "application/vnd.openxmlformats-officedocument";
const slidePrefix = `${typePrefix}.presentationml`;
const EMU_PER_INCH = 914_400;
/**
 * Offsets and sizes in DrawingML are whole numbers, so the product is rounded: 13.333 inches give
 * 12,191,695, and 7.5 give 6,858,000.
 */
const emu = (inches: number) => Math.round(inches * EMU_PER_INCH);

/**
 * The cover is put before the slides and from then on treated like them, so it is slide1.xml and
 * the first given slide is slide2.xml. The list of ids, the relations and the parts are all
 * counted from the same pages, and have to stay in step.
 */
export function presentation(
  cover: { readonly title: string; readonly subtitle: string },
  slides: readonly Slide[],
): Uint8Array {
  const pages = [coverXml(cover.title, cover.subtitle), ...slides.map(slideXml)];
  // The format allows slide ids from 256 upwards. Relation ids start at 2 because rId1 is the
  // master: page 0 has id 256, rId2 and slide1.xml.
  const ids = pages
    .map((_, index) => `<p:sldId id="${256 + index}" r:id="rId${index + 2}"/>`)
    .join("");
  return officePackage([
    {
      path: "ppt/presentation.xml",
      contentType: `${slidePrefix}.presentation.main+xml`,
      xml: `<p:presentation ${names}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst><p:sldIdLst>${ids}</p:sldIdLst><p:sldSz cx="${emu(13.333)}" cy="${emu(7.5)}"/><p:notesSz cx="${emu(7.5)}" cy="${emu(10)}"/></p:presentation>`,
      relations: [
        { id: "rId1", type: "slideMaster", target: "slideMasters/slideMaster1.xml" },
        ...pages.map((_, index) => ({
          id: `rId${index + 2}`,
          type: "slide",
          target: `slides/slide${index + 1}.xml`,
        })),
      ],
    },
    ...pages.map(
      (xml, index): Part => ({
        path: `ppt/slides/slide${index + 1}.xml`,
        contentType: `${slidePrefix}.slide+xml`,
        xml,
        relations: [
          { id: "rId1", type: "slideLayout", target: "../slideLayouts/slideLayout1.xml" },
        ],
      }),
    ),
    ...frame,
  ]);
}

/**
 * Place and extent are inches, the size of the text is points, and the color is six hex digits
 * without a sign before them. An id has to be unique on its page, and 1 is already taken by the
 * root of the tree.
 */
interface Box {
  readonly id: number;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly size: number;
  readonly color: string;
  readonly bold?: boolean;
  readonly bullets?: boolean;
}

function textBox(box: Box, lines: readonly string[]): string {
  // The negative indent equals the margin, so the bullet stands at the edge of the box and wrapped
  // lines start 0.3125 inches in, below the first word. The space after a point is 1200
  // hundredths, or 12 points.
  const list = box.bullets
    ? '<a:pPr marL="285750" indent="-285750"><a:spcAft><a:spcPts val="1200"/></a:spcAft><a:buFont typeface="Arial"/><a:buChar char="•"/></a:pPr>'
    : "";
  const fill = `<a:solidFill><a:srgbClr val="${box.color}"/></a:solidFill><a:latin typeface="Calibri"/>`;
  // One paragraph for each line. The sz attribute counts hundredths of a point, so a size of 48 is
  // written as 4800.
  const paragraphs = lines
    .map(
      (line) =>
        `<a:p>${list}<a:r><a:rPr lang="en-US" sz="${box.size * 100}"${box.bold ? ' b="1"' : ""}>${fill}</a:rPr><a:t>${escapeXml(line)}</a:t></a:r></a:p>`,
    )
    .join("");
  // The text wraps at the width of the box, and normAutofit lets a program shrink it when there is
  // too much for the height.
  return `<p:sp><p:nvSpPr><p:cNvPr id="${box.id}" name="Text ${box.id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr><p:spPr>${place(box)}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/></p:spPr><p:txBody><a:bodyPr wrap="square"><a:normAutofit/></a:bodyPr>${paragraphs}</p:txBody></p:sp>`;
}

/**
 * Used for text and for plain shapes, which is why the type leaves out the id, size and color.
 * Negative offsets are fine and put a shape partly off the slide.
 */
function place({ x, y, width, height }: Omit<Box, "id" | "size" | "color">): string {
  return `<a:xfrm><a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(width)}" cy="${emu(height)}"/></a:xfrm>`;
}

/**
 * A filled shape without text. The empty line fill turns off its outline.
 */
function shape(id: number, kind: string, color: string, box: Omit<Box, "id" | "size" | "color">) {
  return `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr>${place(box)}<a:prstGeom prst="${kind}"><a:avLst/></a:prstGeom><a:solidFill><a:srgbClr val="${color}"/></a:solidFill><a:ln><a:noFill/></a:ln></p:spPr></p:sp>`;
}

/**
 * A shape tree has to begin with these properties of its own group, before any shape. They use up
 * id 1, so shapes are counted from 2.
 */
const root =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>';

/**
 * Background and shapes are written into the slide itself, as the layout is blank and has nothing
 * to show.
 */
function page(background: string, shapes: string): string {
  return `<p:sld ${names}><p:cSld><p:bg><p:bgPr><a:solidFill><a:srgbClr val="${background}"/></a:solidFill><a:effectLst/></p:bgPr></p:bg><p:spTree>${root}${shapes}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>`;
}

/**
 * Later shapes are painted over earlier ones, so both circles come before the texts. They run off
 * the slide on purpose of their numbers: the first reaches 10.4 + 4.2 = 14.6 inches across a slide
 * of 13.333, the second 4.6 + 5.6 = 10.2 down one of 7.5.
 */
function coverXml(title: string, subtitle: string): string {
  return page(
    "3C50E0",
    [
      shape(2, "ellipse", "FDD03C", { x: 10.4, y: -1.2, width: 4.2, height: 4.2 }),
      shape(3, "ellipse", "5566EA", { x: 8.7, y: 4.6, width: 5.6, height: 5.6 }),
      textBox(
        { id: 4, x: 0.9, y: 2.3, width: 9, height: 1.9, size: 48, color: "FFFFFF", bold: true },
        [title],
      ),
      textBox({ id: 5, x: 0.9, y: 4.25, width: 8, height: 1, size: 22, color: "DDE1FF" }, [
        subtitle,
      ]),
    ].join(""),
  );
}

/**
 * The bar ends at 0.93 inches, just above the title at 1.05. All points share one box from 2.4 to
 * 6.4, however many there are.
 */
function slideXml({ title, points }: Slide): string {
  return page(
    "FFFFFF",
    [
      shape(2, "rect", "3C50E0", { x: 0.9, y: 0.85, width: 0.7, height: 0.08 }),
      textBox(
        { id: 3, x: 0.8, y: 1.05, width: 11.5, height: 1, size: 34, color: "1D2433", bold: true },
        [title],
      ),
      textBox(
        { id: 4, x: 0.8, y: 2.4, width: 11, height: 4, size: 22, color: "5A6478", bullets: true },
        points,
      ),
    ].join(""),
  );
}

/**
 * Master and layout both use this tree without shapes, so nothing of theirs shows through on a
 * slide.
 */
const emptyTree = `<p:cSld><p:spTree>${root}</p:spTree></p:cSld>`;
const color = (name: string, value: string) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`;
/**
 * The color scheme has to list its colors in just this order, so they are kept as pairs in an
 * array. The pages write their own hex values, so a change here doesn't recolor them.
 */
const colors = [
  ["dk1", "1D2433"],
  ["lt1", "FFFFFF"],
  ["dk2", "3C50E0"],
  ["lt2", "EEF0FD"],
  ["accent1", "3C50E0"],
  ["accent2", "FDD03C"],
  ["accent3", "F2748B"],
  ["accent4", "29B6A8"],
  ["accent5", "F59E42"],
  ["accent6", "8B5CF6"],
  ["hlink", "3C50E0"],
  ["folHlink", "8B5CF6"],
] as const;
const fontFace = '<a:latin typeface="Calibri"/><a:ea typeface=""/><a:cs typeface=""/>';
/**
 * phClr stands for the color of whatever uses the style. The theme repeats this fill because each
 * of its style lists needs at least three entries.
 */
const plainFill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';

/** What every presentation has to have: a master, a layout and a theme. */
const frame: readonly Part[] = [
  {
    path: "ppt/slideMasters/slideMaster1.xml",
    contentType: `${slidePrefix}.slideMaster+xml`,
    xml: `<p:sldMaster ${names}>${emptyTree}<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/><p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`,
    relations: [
      { id: "rId1", type: "slideLayout", target: "../slideLayouts/slideLayout1.xml" },
      { id: "rId2", type: "theme", target: "../theme/theme1.xml" },
    ],
  },
  {
    path: "ppt/slideLayouts/slideLayout1.xml",
    contentType: `${slidePrefix}.slideLayout+xml`,
    xml: `<p:sldLayout ${names} type="blank">${emptyTree}<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sldLayout>`,
    relations: [{ id: "rId1", type: "slideMaster", target: "../slideMasters/slideMaster1.xml" }],
  },
  {
    path: "ppt/theme/theme1.xml",
    contentType: `${typePrefix}.theme+xml`,
    xml: `<a:theme xmlns:a="${schemas}/drawingml/2006/main" name="Orvane"><a:themeElements><a:clrScheme name="Orvane">${colors.map(([name, value]) => color(name, value)).join("")}</a:clrScheme><a:fontScheme name="Orvane"><a:majorFont>${fontFace}</a:majorFont><a:minorFont>${fontFace}</a:minorFont></a:fontScheme><a:fmtScheme name="Orvane"><a:fillStyleLst>${plainFill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${`<a:ln w="9525">${plainFill}</a:ln>`.repeat(3)}</a:lnStyleLst><a:effectStyleLst>${"<a:effectStyle><a:effectLst/></a:effectStyle>".repeat(3)}</a:effectStyleLst><a:bgFillStyleLst>${plainFill.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`,
  },
];
