// The words of the Rich Text Format, and what they mean here.

import type {
  LetterLook,
  ParagraphShape,
  WrittenCell,
  WrittenLine,
  WrittenSides,
} from "./text-writer.ts";

/** Groups whose content is no text of the page. */
export const silent: ReadonlySet<string> = new Set(
  (
    "fonttbl colortbl stylesheet info header headerl headerr headerf footer footerl footerr " +
    "footerf xe tc objdata listtable listoverridetable themedata filetbl revtbl nonshppict shprslt " +
    "nonesttables sn"
  ).split(" "),
);
/** Groups whose paragraphs leave the one around them as it is. */
export const asides: ReadonlySet<string> = new Set(["listtext", "pntext", "shptxt"]);
/** Groups that are marked as unknown to many readers, but not to this one. */
export const knownGroups: ReadonlySet<string> = new Set(["shppict", "shpinst", "nesttableprops"]);
export const letters: ReadonlyMap<string, string> = new Map([
  ["tab", "\t"],
  ["line", "\n"],
  ["emdash", "\u2014"],
  ["endash", "\u2013"],
  ["lquote", "\u2018"],
  ["rquote", "\u2019"],
  ["ldblquote", "\u201c"],
  ["rdblquote", "\u201d"],
  ["bullet", "\u2022"],
  ["emspace", "\u2003"],
  ["enspace", "\u2002"],
  ["~", "\u00a0"],
  ["-", "\u00ad"],
  ["_", "\u2011"],
  ["\\", "\\"],
  ["{", "{"],
  ["}", "}"],
]);

/** Signs of symbol fonts that some programs write without naming the font. */
export const strayBullets: ReadonlyMap<string, string> = new Map([
  ["\uf0b7", "\u2022"],
  ["\uf0a7", "\u25aa"],
]);

export const switches: ReadonlyMap<string, keyof LetterLook> = new Map([
  ["b", "isBold"],
  ["i", "isItalic"],
  ["strike", "isStruck"],
  ["striked", "isStruck"],
  ["v", "isHidden"],
  ["deleted", "isHidden"],
]);
export const lengths: ReadonlyMap<string, keyof ParagraphShape> = new Map([
  ["li", "left"],
  ["ri", "right"],
  ["fi", "firstLine"],
  ["sb", "before"],
  ["sa", "after"],
]);
export const alignments: ReadonlyMap<string, string> = new Map([
  ["ql", "left"],
  ["qc", "center"],
  ["qr", "right"],
  ["qj", "both"],
]);
export const tabAlignments: ReadonlyMap<string, string> = new Map([
  ["tqr", "right"],
  ["tqc", "center"],
  ["tqdec", "decimal"],
]);
/** What fills the way to a tab stop. */
export const leaders: ReadonlyMap<string, string> = new Map([
  ["tldot", "dot"],
  ["tlmdot", "middleDot"],
  ["tlhyph", "hyphen"],
  ["tlul", "underscore"],
  ["tlth", "heavy"],
]);
export const verticals: ReadonlyMap<string, WrittenCell["vertical"]> = new Map([
  ["clvertalt", "top"],
  ["clvertalc", "center"],
  ["clvertalb", "bottom"],
]);

/** Of lines. Those that aren't here are single ones. */
export const lineKinds: ReadonlyMap<string, string> = new Map([
  ["brdrdb", "double"],
  ["brdrdot", "dotted"],
  ["brdrdash", "dashed"],
  ["brdrdashsm", "dashed"],
  ["brdrnone", "nil"],
  ["brdrnil", "nil"],
  ["brdrtbl", "nil"],
]);
export const sides: ReadonlyMap<string, keyof WrittenSides<WrittenLine>> = new Map([
  ["t", "top"],
  ["l", "left"],
  ["b", "bottom"],
  ["r", "right"],
]);

export const pictureTypes: ReadonlyMap<string, string> = new Map([
  ["pngblip", "png"],
  ["jpegblip", "jpg"],
  ["emfblip", "emf"],
  ["wmetafile", "wmf"],
]);
