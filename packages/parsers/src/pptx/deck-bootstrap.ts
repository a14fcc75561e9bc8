// What a viewer must know of a deck before it reads any slide. It is found without
// opening one, so that the first slide of a long deck can be shown at once.

import { regionOfLanguage } from "@orvane/core/fonts/cjk-language";
import type { Size } from "@orvane/core/image/image-limits";
import type { DeckBootstrap } from "@orvane/core/models/slide";
import { emuAttribute } from "../drawing/measures.ts";
import { attribute, child, descendant } from "../xml/xml-element.ts";
import type { DeckFile } from "./deck-file.ts";
import { listEmbeddedFonts } from "./embedded-fonts.ts";

/** On-screen show, 4:3. */
const defaultSize = { width: 9_144_000, height: 6_858_000 };

/** Nothing could be shown on a slide without a surface. */
export function readSlideSize({ presentation }: DeckFile): Size {
  const size = child(presentation, "p:sldSz");
  const lengthOf = (name: string, usual: number) => {
    const length = emuAttribute(size, name) ?? 0;
    return length > 0 ? length : usual;
  };
  return {
    width: lengthOf("cx", defaultSize.width),
    height: lengthOf("cy", defaultSize.height),
  };
}

export function readBootstrap(deck: DeckFile): DeckBootstrap {
  const { width: slideWidth, height: slideHeight } = readSlideSize(deck);
  const { majorFont, minorFont } = deck.firstTheme.theme;
  return {
    slideCount: deck.slides.length,
    slideWidth,
    slideHeight,
    slides: deck.slides.map(({ id, part: partPath }) => ({ id, partPath })),
    majorFont: majorFont.latin,
    minorFont: minorFont.latin,
    cjkLanguage: readCjkLanguage(deck),
    embeddedFonts: listEmbeddedFonts(deck),
  };
}

/** The language that the deck was written in, when it is an East Asian one. */
function readCjkLanguage({ presentation }: DeckFile): DeckBootstrap["cjkLanguage"] {
  const style = child(presentation, "p:defaultTextStyle");
  const language = ["a:defPPr", "a:lvl1pPr"]
    .map((level) => attribute(descendant(style, level, "a:defRPr"), "lang"))
    .find((lang) => lang !== undefined);
  return regionOfLanguage(language);
}
