// What all slides of a deck share: a theme, a master, a layout for the cover and one for
// titles with points. Outlines and screen readers find the titles by them.

import { EMU_PER_INCH } from "@orvane/core/drawingml/emu";
import { escapeXml, type Part, relationNames, schemas } from "../package.ts";
import type { TextLanguage } from "../text-language.ts";

export const slideNames = `xmlns:a="${schemas}/drawingml/2006/main" xmlns:r="${relationNames}" xmlns:p="${schemas}/presentationml/2006/main"`;
const typePrefix = "application/vnd.openxmlformats-officedocument";
export const slidePrefix = `${typePrefix}.presentationml`;

/**
 * Offsets and sizes have to be whole numbers, hence the rounding.
 */
export const emu = (inches: number): number => Math.round(inches * EMU_PER_INCH);

/** Lengths are inches. */
export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/**
 * Inches, like the boxes. Mirroring reckons from this width, so it has to agree with the slide
 * size that the deck declares.
 */
export const page = { width: 13.333, height: 7.5 };
/**
 * Title, body and number all end at 12.5 inches: 0.8 + 11.7 and 11.4 + 1.1. These are the places
 * for languages that run to the right, and the others are derived from them.
 */
export const boxes = {
  coverTitle: { x: 0.9, y: 1.4, width: 9, height: 2.8 },
  coverSubtitle: { x: 0.9, y: 4.3, width: 8, height: 1.4 },
  title: { x: 0.8, y: 1.05, width: 11.7, height: 1.1 },
  body: { x: 0.8, y: 2.3, width: 11.7, height: 4.4 },
  number: { x: 11.4, y: 6.85, width: 1.1, height: 0.4 },
} as const satisfies Readonly<Record<string, Box>>;

/** Languages that run to the left have everything on the other side. */
const mirrored = (box: Box): Box => ({ ...box, x: page.width - box.x - box.width });

/**
 * The element order, offset before extent, is fixed by the format.
 */
const place = ({ x, y, width, height }: Box) =>
  `<a:xfrm><a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(width)}" cy="${emu(height)}"/></a:xfrm>`;

/**
 * Each shape tree has to start with this group, which takes id 1. Shapes therefore count from 2.
 */
export const treeRoot =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>';

/** A place for text. Slides name the same one, and take its place and look from here. */
export function placeholder(
  id: number,
  name: string,
  kind: string,
  content: {
    readonly box?: Box;
    readonly body?: string;
    readonly look?: string;
    readonly paragraphs: string;
  },
): string {
  // Without a box the shape properties stay empty, and the place is inherited: a slide takes it
  // from its layout, a layout from the master. The kind is written as raw attributes, and its type
  // and idx are what the inheritance is matched by, so they have to agree on both sides.
  const { box, body = "<a:bodyPr/>", look = "", paragraphs } = content;
  return `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr><p:ph ${kind}/></p:nvPr></p:nvSpPr><p:spPr>${box ? place(box) : ""}</p:spPr><p:txBody>${body}<a:lstStyle>${look}</a:lstStyle>${paragraphs}</p:txBody></p:sp>`;
}

/**
 * Colors are names from the theme here, not hex values, so a new theme recolors the shapes as
 * well.
 */
function shape(id: number, kind: string, color: string, box: Box): string {
  return `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}"/><p:cNvSpPr/><p:nvPr userDrawn="1"/></p:nvSpPr><p:spPr>${place(box)}<a:prstGeom prst="${kind}"><a:avLst/></a:prstGeom><a:solidFill><a:schemeClr val="${color}"/></a:solidFill><a:ln><a:noFill/></a:ln></p:spPr></p:sp>`;
}

/**
 * Programs replace the sign inside with the number of the slide, because the type of the field is
 * slidenum.
 */
export const numberField =
  '<a:p><a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:rPr/><a:t>‹#›</a:t></a:fld></a:p>';

const sample = "<a:p><a:r><a:rPr/><a:t>…</a:t></a:r></a:p>";
const background = (color: string) =>
  `<p:bg><p:bgPr><a:solidFill><a:schemeClr val="${color}"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>`;
/**
 * The +mn names point to the minor fonts of the theme, so the fonts for each script are chosen in
 * theme alone. Titles use +mj, the major ones.
 */
const faces = '<a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/><a:cs typeface="+mn-cs"/>';
const fill = (color: string) => `<a:solidFill><a:schemeClr val="${color}"/></a:solidFill>`;

/** Hundredths of a point. */
export const sizes = { coverTitle: 4800, coverSubtitle: 2200, title: 3400, body: 2200 } as const;
/** Inches. */
export const LEVEL_INDENT = 0.35;

/**
 * Builds the nine list levels of the master. Level 2, for example, has its text 1.05 inches in and
 * its bullet 0.3 before that, at 0.75, with 18 points and "•". Odd levels have "–". Text shrinks
 * from 22 to 20 to 18 points and stays there.
 */
const levels = Array.from({ length: 9 }, (_, level) => {
  const size = level === 0 ? sizes.body : level === 1 ? 2000 : 1800;
  const left = emu(LEVEL_INDENT * (level + 1));
  return `<a:lvl${level + 1}pPr marL="${left}" indent="-${emu(0.3)}"><a:spcBef><a:spcPts val="0"/></a:spcBef><a:spcAft><a:spcPts val="${level === 0 ? 1000 : 600}"/></a:spcAft><a:buFont typeface="Arial"/><a:buChar char="${level % 2 === 0 ? "•" : "–"}"/><a:defRPr sz="${size}">${fill("tx2")}${faces}</a:defRPr></a:lvl${level + 1}pPr>`;
}).join("");

/**
 * Ties the names used in shapes to the theme: bg1 is lt1, tx1 is dk1, tx2 is dk2. The slide master
 * and the notes master share it.
 */
const colorMap =
  '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>';
const asMaster = "<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>";

/**
 * Moves a box to the side where the language wants it. Each box with a place of its own has to go
 * through it, or it stays behind when the rest is mirrored.
 */
type Side = (box: Box) => Box;

/**
 * The master and the layout for points both have this number. The cover layout leaves it out, so
 * covers show none.
 */
const numberPlace = (id: number, side: Side) =>
  placeholder(id, "Slide Number", 'type="sldNum" sz="quarter" idx="12"', {
    box: side(boxes.number),
    body: '<a:bodyPr anchor="ctr"/>',
    look: `<a:lvl1pPr algn="r"><a:defRPr sz="1200">${fill("tx2")}${faces}</a:defRPr></a:lvl1pPr>`,
    paragraphs: numberField,
  });

const titleLook = `<a:lvl1pPr algn="l"><a:lnSpc><a:spcPct val="95000"/></a:lnSpc><a:buNone/><a:defRPr sz="${sizes.title}" b="1">${fill("tx1")}<a:latin typeface="+mj-lt"/><a:ea typeface="+mj-ea"/><a:cs typeface="+mj-cs"/></a:defRPr></a:lvl1pPr>`;

/**
 * Gives places and text styles to whatever the layouts leave open. The two layout ids at the end
 * refer to rId1 and rId2 of the relations in slideFrame, and have to differ from each other and
 * from the id of the master.
 */
function master(side: Side): string {
  const shapes = [
    placeholder(2, "Title", 'type="title"', {
      box: side(boxes.title),
      body: '<a:bodyPr anchor="t"><a:normAutofit/></a:bodyPr>',
      paragraphs: sample,
    }),
    placeholder(3, "Text", 'type="body" idx="1"', {
      box: side(boxes.body),
      body: "<a:bodyPr><a:normAutofit/></a:bodyPr>",
      paragraphs: sample,
    }),
    numberPlace(4, side),
  ];
  return `<p:sldMaster ${slideNames}><p:cSld>${background("bg1")}<p:spTree>${treeRoot}${shapes.join("")}</p:spTree></p:cSld>${colorMap}<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/><p:sldLayoutId id="2147483650" r:id="rId2"/></p:sldLayoutIdLst><p:txStyles><p:titleStyle>${titleLook}</p:titleStyle><p:bodyStyle>${levels}</p:bodyStyle><p:otherStyle/></p:txStyles></p:sldMaster>`;
}

/**
 * Margin and indent are set to 0 and the bullet is turned off, because a subtitle would otherwise
 * take the hanging bullet of the first level.
 */
const coverLook = (size: number, rest: string, color: string) =>
  `<a:lvl1pPr marL="0" indent="0"><a:buNone/><a:defRPr sz="${size}"${rest}>${fill(color)}</a:defRPr></a:lvl1pPr>`;

/**
 * The cover overrides the master in background, places and looks. Its circles come first so that
 * the texts are painted over them. The second one borrows the color of followed links, so changing
 * folHlink changes the cover too.
 */
function coverLayout(side: Side): string {
  const shapes = [
    shape(2, "ellipse", "accent2", side({ x: 10.4, y: -1.2, width: 4.2, height: 4.2 })),
    shape(3, "ellipse", "folHlink", side({ x: 8.7, y: 4.6, width: 5.6, height: 5.6 })),
    placeholder(4, "Title", 'type="ctrTitle"', {
      box: side(boxes.coverTitle),
      body: '<a:bodyPr anchor="b"><a:normAutofit/></a:bodyPr>',
      look: coverLook(sizes.coverTitle, ' b="1"', "bg1"),
      paragraphs: sample,
    }),
    placeholder(5, "Subtitle", 'type="subTitle" idx="1"', {
      box: side(boxes.coverSubtitle),
      body: '<a:bodyPr anchor="t"><a:normAutofit/></a:bodyPr>',
      look: coverLook(sizes.coverSubtitle, "", "bg2"),
      paragraphs: sample,
    }),
  ];
  return `<p:sldLayout ${slideNames} type="title" preserve="1"><p:cSld name="Cover">${background("accent1")}<p:spTree>${treeRoot}${shapes.join("")}</p:spTree></p:cSld>${asMaster}</p:sldLayout>`;
}

/**
 * Title and text have no box here and take theirs from the master, as does the background. Only
 * the bar above the title and the number are placed.
 */
function pointsLayout(side: Side): string {
  const shapes = [
    shape(2, "rect", "accent1", side({ x: 0.9, y: 0.85, width: 0.7, height: 0.08 })),
    placeholder(3, "Title", 'type="title"', { paragraphs: sample }),
    placeholder(4, "Text", 'idx="1"', { paragraphs: sample }),
    numberPlace(5, side),
  ];
  return `<p:sldLayout ${slideNames} type="obj" preserve="1"><p:cSld name="Title and points"><p:spTree>${treeRoot}${shapes.join("")}</p:spTree></p:cSld>${asMaster}</p:sldLayout>`;
}

/**
 * The format wants the colors of a scheme in this order, and Object.entries keeps the order in
 * which they are written here.
 */
const colors = {
  dk1: "1D2433",
  lt1: "FFFFFF",
  dk2: "4A5468",
  lt2: "EEF0FD",
  accent1: "3C50E0",
  accent2: "FDD03C",
  accent3: "F2748B",
  accent4: "29B6A8",
  accent5: "F59E42",
  accent6: "8B5CF6",
  hlink: "3C50E0",
  folHlink: "5566EA",
};

/**
 * Headings and body get the same fonts. The East Asian one comes from the language, and Arial is
 * named for complex scripts only if the language runs to the left.
 */
function theme({ eastAsianFont = "", isRightToLeft }: TextLanguage): string {
  const colorXml = Object.entries(colors).map(
    ([name, value]) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`,
  );
  const face = `<a:latin typeface="Calibri"/><a:ea typeface="${eastAsianFont}"/><a:cs typeface="${isRightToLeft ? "Arial" : ""}"/>`;
  // phClr is filled in with the color of the shape that uses the style. Each style list below
  // needs at least three entries, so the same one is repeated.
  const plainFill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
  const line = `<a:ln w="9525">${plainFill}</a:ln>`;
  const effect = "<a:effectStyle><a:effectLst/></a:effectStyle>";
  return `<a:theme xmlns:a="${schemas}/drawingml/2006/main" name="Orvane"><a:themeElements><a:clrScheme name="Orvane">${colorXml.join("")}</a:clrScheme><a:fontScheme name="Orvane"><a:majorFont>${face}</a:majorFont><a:minorFont>${face}</a:minorFont></a:fontScheme><a:fmtScheme name="Orvane"><a:fillStyleLst>${plainFill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${line.repeat(3)}</a:lnStyleLst><a:effectStyleLst>${effect.repeat(3)}</a:effectStyleLst><a:bgFillStyleLst>${plainFill.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`;
}

/**
 * The number goes into the path only. Slides use theme 1 and notes theme 2, with equal content, as
 * each master has a theme part of its own.
 */
const themePart = (number: number, language: TextLanguage): Part => ({
  path: `ppt/theme/theme${number}.xml`,
  contentType: `${typePrefix}.theme+xml`,
  xml: theme(language),
});

/**
 * Layout 1 is the cover and layout 2 the one for points. Their numbers recur in the relations of
 * the master, and slides have to choose by them.
 */
export function slideFrame(language: TextLanguage): readonly Part[] {
  // Mirroring keeps the width and swaps the margins: the slide number at 11.4 moves to 13.333 -
  // 11.4 - 1.1 = 0.833 inches.
  const side: Side = language.isRightToLeft ? mirrored : (box) => box;
  const layout = (number: number, xml: string): Part => ({
    path: `ppt/slideLayouts/slideLayout${number}.xml`,
    contentType: `${slidePrefix}.slideLayout+xml`,
    xml,
    relations: [{ id: "rId1", type: "slideMaster", target: "../slideMasters/slideMaster1.xml" }],
  });
  return [
    {
      path: "ppt/slideMasters/slideMaster1.xml",
      contentType: `${slidePrefix}.slideMaster+xml`,
      xml: master(side),
      relations: [
        { id: "rId1", type: "slideLayout", target: "../slideLayouts/slideLayout1.xml" },
        { id: "rId2", type: "slideLayout", target: "../slideLayouts/slideLayout2.xml" },
        { id: "rId3", type: "theme", target: "../theme/theme1.xml" },
      ],
    },
    layout(1, coverLayout(side)),
    layout(2, pointsLayout(side)),
    themePart(1, language),
  ];
}

const notesBox = { x: 0.75, y: 4.8, width: 6, height: 4.4 };
/**
 * Ends at 4.2 inches, above the notes at 4.8. With 6 by 3.4 it has nearly the proportions of a
 * slide.
 */
const pictureBox = { x: 0.75, y: 0.8, width: 6, height: 3.4 };

/**
 * The notes master passes a box. The notes of a slide pass none and inherit it, so the picture is
 * placed once for all.
 */
const pictureOfSlide = (box?: Box) =>
  `<p:sp><p:nvSpPr><p:cNvPr id="2" name="Slide"/><p:cNvSpPr><a:spLocks noGrp="1" noRot="1" noChangeAspect="1"/></p:cNvSpPr><p:nvPr><p:ph type="sldImg"/></p:nvPr></p:nvSpPr><p:spPr>${box ? `${place(box)}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>` : ""}</p:spPr></p:sp>`;

/** Only decks with notes have it. */
export function notesFrame(language: TextLanguage): readonly Part[] {
  return [
    {
      path: "ppt/notesMasters/notesMaster1.xml",
      contentType: `${slidePrefix}.notesMaster+xml`,
      xml: `<p:notesMaster ${slideNames}><p:cSld>${background("bg1")}<p:spTree>${treeRoot}${pictureOfSlide(pictureBox)}${placeholder(3, "Notes", 'type="body" sz="quarter" idx="1"', { box: notesBox, paragraphs: sample })}</p:spTree></p:cSld>${colorMap}</p:notesMaster>`,
      relations: [{ id: "rId1", type: "theme", target: "../theme/theme2.xml" }],
    },
    themePart(2, language),
  ];
}

/**
 * Each line of the notes becomes a paragraph, and an empty line an empty one, so gaps are kept.
 * The body has the same type and idx as in the notes master, which gives it its place.
 */
export function notesXml(notes: string, tag: string): string {
  const paragraphs = notes
    .split("\n")
    .map((line) => `<a:p><a:r><a:rPr lang="${tag}"/><a:t>${escapeXml(line)}</a:t></a:r></a:p>`);
  return `<p:notes ${slideNames}><p:cSld><p:spTree>${treeRoot}${pictureOfSlide()}${placeholder(3, "Notes", 'type="body" idx="1"', { paragraphs: paragraphs.join("") })}</p:spTree></p:cSld>${asMaster}</p:notes>`;
}
