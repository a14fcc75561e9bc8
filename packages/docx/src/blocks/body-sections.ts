// The sections of a body, each with the page that it asks for. A section that begins on
// the page of the one before takes over what it does not set itself.

import type { DocModel } from "@orvane/core/models/word-document";
import type {
  FinalSection,
  PageGeometry,
  SectionBreak,
  SectionPlacement,
} from "@orvane/core/models/word-section";
import type { BodySectionOwner } from "./body-layout-input.ts";
import { buildSectionLayout } from "./build-section-layout.ts";
import { storySources } from "./document-stories.ts";

/**
 * Resolves each section's page, columns, numbering and header and footer sources into the owner
 * that pagination reads. Breaks and the document's final section are first brought into this
 * common form, then resolved from the last to the first, because a continuous section falls back
 * on the resolved page of the one after it. Values in the placement win over the plain properties.
 * The result is in text order again.
 */
interface SectionSource {
  readonly index: number;
  readonly properties: Partial<FinalSection>;
  readonly placement: SectionPlacement;
  readonly stories: Pick<DocModel, "headers" | "footers">;
  readonly isFinal: boolean;
}

/** In the order of the text; each break ends the section of its own index. */
export function buildBodySections(document: DocModel): readonly BodySectionOwner[] {
  // With two breaks in the body, they take the indexes 0 and 1, and the document's own section
  // closes the text as 2.
  const breaks = document.body.filter((block) => block.type === "sectionBreak");
  const sources: SectionSource[] = breaks.map((block, index) => ({
    index,
    properties: propertiesOf(block),
    placement: block.__sectionPlacement ?? {},
    stories: block,
    isFinal: false,
  }));
  const { section } = document;
  sources.push({
    index: breaks.length,
    properties: section,
    placement: section.__sectionPlacement ?? {},
    stories: document,
    isFinal: true,
  });
  const owners: BodySectionOwner[] = [];
  let following: BodySectionOwner | undefined;
  // The order matters: each owner must be finished before the section ahead of it is resolved. In
  // a row of continuous sections a page size can so be handed on from one to the next.
  for (const source of sources.toReversed()) {
    following = sectionOwner(source, document, following);
    owners.unshift(following);
  }
  return owners;
}

/**
 * A break that names no kind starts its section on a new page. Optional values are left out when
 * unset, so no undefined keys reach the spreads later on.
 */
function propertiesOf({ kind, geom, ...rest }: SectionBreak): Partial<FinalSection> {
  const { columns, textDirection, pageNumType, titlePage } = rest;
  return {
    ...geom,
    sectionStart: kind ?? "nextPage",
    ...(columns && { columns }),
    ...(textDirection && { textDirection }),
    ...(pageNumType && { pageNumType }),
    ...(titlePage && { titlePage }),
  };
}

function sectionOwner(
  { index, properties, placement, stories, isFinal }: SectionSource,
  { section, settings = {} }: DocModel,
  following: BodySectionOwner | undefined,
): BodySectionOwner {
  const startType = properties.sectionStart ?? "nextPage";
  const inherited = startType === "continuous" ? following : undefined;
  // Sections that aren't continuous, and the last one, fall back on the geometry of the document's
  // final section.
  const geometry = resolveGeometry(
    { ...properties, ...placement.pageGeometry },
    inherited?.pageLayout.physicalGeometry ?? section,
  );
  const gutterPt = placement.gutterPt ?? inherited?.pageLayout.gutterPt ?? 0;
  const rtlGutter = placement.rtlGutter === true;
  const { columns, titlePage = false, pageNumType } = properties;
  const { sectionBidi } = placement;
  // The grid comes whole from the placement or whole from the properties; the two are never mixed.
  const grid = placement.docGridType === undefined ? properties : placement;
  const textDirection = properties.textDirection ?? "lrTb";
  const side = rtlGutter ? "marginRight" : "marginLeft";
  // The gutter widens the margin for the layout alone: a left margin of 72 with a gutter of 18 is
  // laid out as 90, while physicalGeometry keeps 72. A section that inherits both therefore
  // doesn't count the gutter twice.
  const context = buildSectionLayout(
    { ...geometry, [side]: geometry[side] + (settings.gutterAtTop ? 0 : gutterPt) },
    {
      ...grid,
      textDirection,
      ...(columns && { columns }),
      vAlign: placement.vAlign ?? properties.vAlign ?? "top",
      ...(sectionBidi && { sectionBidi }),
    },
  );
  const { start, fmt: format } = pageNumType ?? {};
  const pageBorders = placement.pageBorders ?? properties.pageBorders;
  // The final section's stories belong to the document itself, so they are asked for without an
  // index.
  const storySection = isFinal ? undefined : index;
  return {
    sectionOccurrenceId: placement.sectionId ?? `section:${index}`,
    startType,
    context,
    pageNumbering: { ...(start !== undefined && { start }), ...(format && { format }) },
    titlePage,
    evenAndOddHeaders: section.evenAndOddHeaders === true,
    headers: storySources("header", stories.headers, storySection),
    footers: storySources("footer", stories.footers, storySection),
    ...(pageBorders && { pageBorders }),
    pageLayout: {
      physicalGeometry: geometry,
      ...(columns && { columns }),
      textDirection,
      gutterPt,
      rtlGutter,
      sheetOrientation:
        placement.pageOrient ?? inherited?.pageLayout.sheetOrientation ?? "portrait",
    },
  };
}

function resolveGeometry(authored: Partial<PageGeometry>, fallback: PageGeometry): PageGeometry {
  // Each measure falls back by itself, and a margin of 0 counts as set.
  const of = (side: keyof PageGeometry) => authored[side] ?? fallback[side];
  return {
    pageWidth: of("pageWidth"),
    pageHeight: of("pageHeight"),
    marginTop: of("marginTop"),
    marginRight: of("marginRight"),
    marginBottom: of("marginBottom"),
    marginLeft: of("marginLeft"),
    headerDistance: of("headerDistance"),
    footerDistance: of("footerDistance"),
  };
}
