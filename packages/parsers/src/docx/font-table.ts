// The font table: what a document knows about its fonts, for machines without them, and
// the fonts that it brings along.

import type { DocModel, EmbeddedFont } from "@orvane/core/models/word-document";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import type { DocumentFile } from "./document-file.ts";
import { propertyValue } from "./word-values.ts";

type FontFields = Pick<
  DocModel,
  | "fontFamilyClasses"
  | "fontFamilyPitches"
  | "fontFamilyCharsets"
  | "fontFamilyAlternates"
  | "embeddedFonts"
>;

/**
 * Each element that can embed a face, with the weight and style that the face is listed under.
 */
const faces = [
  ["w:embedRegular", 400, "normal"],
  ["w:embedBold", 700, "normal"],
  ["w:embedItalic", 400, "italic"],
  ["w:embedBoldItalic", 700, "italic"],
] as const;

export function readFontTable(document: DocumentFile): FontFields {
  const part = document.partOf("fontTable");
  if (part === undefined) return {};
  const { root, relationships } = document.readStory(part);
  // A font without a name, or with an empty one, is dropped here, since everything below is keyed
  // by family.
  const fonts = childrenOf(root, "w:font").flatMap((font) => {
    const family = attribute(font, "w:name");
    return family ? [{ family, font }] : [];
  });
  // Makes a record from family to value for one property. Fonts that lack it get no key. If a
  // family is listed twice, the later value wins, but a later entry without a value leaves the
  // earlier one standing.
  const facts = (name: string, read = propertyValue) =>
    Object.fromEntries(
      fonts.flatMap(({ family, font }) => {
        const value = read(font, name);
        return value === undefined ? [] : [[family, value]];
      }),
    );
  // A font gives up to four entries, one for each face whose `r:id` leads to a part. A face that
  // is missing or has a broken link is left out, and the others stay.
  const embeddedFonts = fonts.flatMap(({ family, font }) =>
    faces.flatMap(([name, weight, style]): EmbeddedFont[] => {
      const embedded = child(font, name);
      const partPath = relationships.partOf(attribute(embedded, "r:id"));
      const fontKey = attribute(embedded, "w:fontKey");
      return partPath === undefined ? [] : [{ family, weight, style, partPath, fontKey }];
    }),
  );
  // The four records are there even when empty, while `embeddedFonts` is left out when there are
  // none.
  return {
    fontFamilyClasses: facts("w:family", readClass),
    fontFamilyPitches: facts("w:pitch"),
    fontFamilyCharsets: facts("w:charset"),
    fontFamilyAlternates: facts("w:altName"),
    ...(embeddedFonts.length > 0 && { embeddedFonts }),
  };
}

/** LibreOffice says "roman" of each font that it doesn't have, with a character set of its own. */
function readClass(font: XmlElement | undefined, name: string): string | undefined {
  // Both signs are needed: "roman" with charset "01" is dropped, while "roman" with "00" is kept,
  // and so is "swiss" with "01".
  const familyClass = propertyValue(font, name);
  const isGuess = familyClass === "roman" && propertyValue(font, "w:charset") === "01";
  return isGuess ? undefined : familyClass;
}
