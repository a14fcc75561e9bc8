// The sections of a body, each with the page that it asks for. A section that begins on
// the page of the one before takes over what it does not set itself.

import type { DocModel } from "@orvane/core/models/word-document";
import type {
  FinalSection,
  PageGeometry,
  SectionBreak,
  SectionPlacement,
} from "@orvane/core/models/word-section";
import type { BodySectionOwner, StorySources } from "./body-layout-input.ts";
import { buildSectionLayout } from "./build-section-layout.ts";
import { storySources } from "./document-stories.ts";
import { type PaperSheet, withPageSides } from "./page-sides.ts";

/**
 * One shape for both kinds of section, those that a break ends and the last one, which stands on
 * the document, so that the steps below need not tell them apart.
 */
interface SectionSource {
  readonly id: string;
  readonly index: number;
  readonly properties: Partial<FinalSection>;
  readonly placement: SectionPlacement;
  readonly headers: StorySources;
  readonly footers: StorySources;
}

/** The sections stand in the order of the text. Each break ends the section of its own index. */
export function buildBodySections(document: DocModel): readonly BodySectionOwner[] {
  // The last section has no break in the body: its properties are in `section`. A body with two
  // breaks therefore gives three owners, with the indexes 0, 1 and 2.
  const { section, body } = document;
  const breaks = body.filter((block) => block.type === "sectionBreak");
  // The index counts breaks, not blocks. `collectStories` counts the same way, so the addresses of
  // headers and footers agree in both places.
  const sources = breaks.map((block, index): SectionSource => {
    const { __sectionPlacement: placement = {}, headers, footers } = block;
    return {
      id: `section:${index}`,
      index,
      properties: propertiesOf(block),
      placement,
      headers: storySources("header", headers, index),
      footers: storySources("footer", footers, index),
    };
  });
  const { __sectionPlacement: placement = {} } = section;
  sources.push({
    id: `section:${breaks.length}`,
    index: breaks.length,
    properties: section,
    placement,
    headers: storySources("header", document.headers),
    footers: storySources("footer", document.footers),
  });
  const owners: BodySectionOwner[] = [];
  let following: PaperSheet | undefined;
  // This runs from the end because a continuous section falls back to the sheet of the section
  // after it, which must be complete by then. `unshift` brings the owners back into the order of
  // the text.
  for (const source of sources.toReversed()) {
    following = sheetOf(source, section, following);
    owners.unshift(sectionOwner(source, following, document));
  }
  return owners;
}

/**
 * No page geometry or page borders are taken from a break here. What it sets of them comes through
 * its placement.
 */
function propertiesOf(ending: SectionBreak): Partial<FinalSection> {
  const { kind: sectionStart, columns, textDirection, pageNumType, titlePage } = ending;
  return { sectionStart, columns, textDirection, pageNumType, titlePage };
}

function sheetOf(
  { properties, placement }: SectionSource,
  last: PageGeometry,
  following: PaperSheet | undefined,
): PaperSheet {
  // Only a continuous section looks at its neighbour. Another one falls back to the geometry of
  // the document's last section, with no gutter and in portrait.
  const inherited = properties.sectionStart === "continuous" ? following : undefined;
  // Later spreads win: first the fallback, then the section's own properties, then the geometry of
  // its placement. `geometryOf` afterwards drops the keys that are no geometry, such as `columns`.
  // The side of the gutter is not inherited, unlike its width.
  return {
    geometry: geometryOf({
      ...(inherited?.geometry ?? last),
      ...properties,
      ...placement.pageGeometry,
    }),
    gutterPt: placement.gutterPt ?? inherited?.gutterPt ?? 0,
    rtlGutter: placement.rtlGutter === true,
    orientation: placement.pageOrient ?? inherited?.orientation ?? "portrait",
  };
}

function sectionOwner(
  { id, index, properties, placement, headers, footers }: SectionSource,
  sheet: PaperSheet,
  { section, settings = {} }: DocModel,
): BodySectionOwner {
  // A section without a start type begins on a new page, and one without `titlePage` has no first
  // page of its own.
  const { titlePage = false, pageNumType, sectionStart } = properties;
  const { start, fmt: format, chapter } = pageNumType ?? {};
  const pageBorders = placement.pageBorders ?? properties.pageBorders;
  // The layout is built from the geometry that `withPageSides` hands over, not from
  // `sheet.geometry`. Even and odd headers are a matter of the whole document, so they are read
  // from its last section for each owner.
  return withPageSides(sheet, settings, (geometry) => ({
    sectionOccurrenceId: id,
    index,
    startType: sectionStart ?? "nextPage",
    context: buildSectionLayout(geometry, { ...properties, ...placement }),
    pageNumbering: { start, ...(format && { format }), chapter },
    titlePage,
    evenAndOddHeaders: section.evenAndOddHeaders === true,
    headers,
    footers,
    pageBorders,
  }));
}

/**
 * Picks the eight measures by name, since the argument may carry other section properties with it.
 */
function geometryOf(section: PageGeometry): PageGeometry {
  const { pageWidth, pageHeight, marginTop, marginRight, marginBottom, marginLeft } = section;
  const { headerDistance, footerDistance } = section;
  const margins = { marginTop, marginRight, marginBottom, marginLeft };
  return { pageWidth, pageHeight, ...margins, headerDistance, footerDistance };
}
