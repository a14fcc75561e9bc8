// What a viewer must know of a deck before it reads any slide: how many there are and
// how large, which are hidden, and their notes and comments.

import type { DeckBootstrap } from "@orvane/core/models/slide";
import { emuAttribute } from "../drawing/measures.ts";
import { attribute, booleanAttribute, child, descendant } from "../xml/xml-element.ts";
import { readSlideComments } from "./comments.ts";
import type { DeckFile, ListedSlide } from "./deck-file.ts";
import { listEmbeddedFonts } from "./embedded-fonts.ts";
import { readNotes } from "./notes.ts";

/** On-screen show, 4:3. */
const defaultSize = { width: 9_144_000, height: 6_858_000 };

type BootstrapSlide = DeckBootstrap["slides"][number];
type PartFailure = NonNullable<DeckBootstrap["partFailures"]>[number];

export function readBootstrap(deck: DeckFile): DeckBootstrap {
  const size = child(deck.presentation, "p:sldSz");
  const partFailures: PartFailure[] = [];
  const slides = deck.slides.map((listed, slideIndex): BootstrapSlide => {
    const { id, part: partPath } = listed;
    try {
      return { id, partPath, ...readSlideFacts(deck, listed) };
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      partFailures.push({ slideIndex, partPath, message });
      return { id, partPath };
    }
  });
  const { majorFont, minorFont } = deck.firstTheme.theme;
  return {
    slideCount: slides.length,
    slideWidth: emuAttribute(size, "cx") || defaultSize.width,
    slideHeight: emuAttribute(size, "cy") || defaultSize.height,
    slides,
    majorFont: majorFont.latin,
    minorFont: minorFont.latin,
    cjkLanguage: readCjkLanguage(deck),
    embeddedFonts: listEmbeddedFonts(deck),
    ...(partFailures.length > 0 && { partFailures }),
  };
}

function readSlideFacts(deck: DeckFile, { part }: ListedSlide): Partial<BootstrapSlide> {
  if (part === undefined) return {};
  return {
    ...(booleanAttribute(deck.file.readXmlRoot(part), "show") === false && { hidden: true }),
    notes: readNotes(deck, part),
    comments: readSlideComments(deck, part),
  };
}

/** The language that the deck was written in, when it is an East Asian one. */
function readCjkLanguage({ presentation }: DeckFile): DeckBootstrap["cjkLanguage"] {
  const style = child(presentation, "p:defaultTextStyle");
  const language = ["a:defPPr", "a:lvl1pPr"]
    .map((level) => attribute(descendant(style, level, "a:defRPr"), "lang"))
    .find((lang) => lang !== undefined);
  const [primary, region] = (language ?? "").toLowerCase().split("-");
  switch (primary) {
    case "ja":
      return "jp";
    case "ko":
      return "kr";
    case "zh":
      if (region === "hk" || region === "mo") return "hk";
      return region === "tw" || region === "hant" ? "tc" : "sc";
    default:
      return undefined;
  }
}
