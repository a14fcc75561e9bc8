// Drawings that stand in a run: in the line like a large letter, or anchored to it. A
// group becomes one run for each of its members. What cannot be read keeps its place,
// unless the file stores an older form of the same drawing beside it.

import type { AnchorAcquisition, DrawingBase, ShapeRun } from "@orvane/core/models/word-drawings";
import type { AnchorHostRun, Revision, Run } from "@orvane/core/models/word-text";
import { attribute, booleanAttribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { fontFacts } from "../styles/font-facts.ts";
import type { RunLook } from "../styles/run-look.ts";
// biome-ignore lint/suspicious/noImportCycles: a drawing's text has runs, which hold drawings
import { readOlderDrawing } from "../vml/older-drawing.ts";
import { emuPoints, readAnchor } from "./anchor.ts";
import { type DrawingPlace, type Member, readGraphic } from "./graphic.ts";
import type { DrawingSize } from "./shape.ts";

/** Reads a `w:drawing`, or the older `w:pict` and `w:object`. */
export function readDrawingRuns(
  element: XmlElement,
  story: Story,
  look: RunLook,
  revision: Revision | undefined,
): Run[] {
  const place: DrawingPlace = { story, look, revision };
  if (element.name !== "w:drawing") return readOlderDrawing(element, place);
  const frame = child(element, "wp:inline") ?? child(element, "wp:anchor");
  const properties = child(frame, "wp:docPr");
  if (!frame || booleanAttribute(properties, "hidden")) return [];
  const description = attribute(properties, "descr") || attribute(properties, "title") || undefined;
  const link = drawingLink(properties, story);
  const members = readGraphic(frame, place).map((member) =>
    link && member.run.type === "image" ? { ...member, run: { ...member.run, ...link } } : member,
  );
  const isUnavailable = members.every(({ run }) => run.type === "unavailableDrawing");
  const older = isUnavailable
    ? element.fallback?.flatMap((other) => readDrawingRuns(other, story, look, revision))
    : undefined;
  if (older && older.length > 0) return older;
  if (frame.name === "wp:anchor") {
    return anchoredRuns(members, readAnchor(frame, nextOccurrence(story)), place, description);
  }
  const effect = child(frame, "wp:effectExtent");
  const sides = ["l", "t", "r", "b"].map((name) => emuPoints(effect, name) ?? 0);
  const [left = 0, top = 0, right = 0, bottom = 0] = sides;
  const size = sizeOf(child(frame, "wp:extent"));
  return inlineRuns(
    members,
    size,
    {
      ...(sides.some((side) => side !== 0) && {
        inlineEffectExtent: [left, top, right, bottom],
      }),
      ...(description && { description }),
      __inlineObjectOrigin: "drawingml",
    },
    place,
  );
}

function drawingLink(properties: XmlElement | undefined, { document, part }: Story) {
  const link = attribute(child(properties, "a:hlinkClick"), "r:id");
  const { external, place } = part.relationships.get(link) ?? {};
  if (place) return { hyperlinkAnchor: document.placeOf(place.slice(1)) };
  return external === undefined ? undefined : { hyperlink: external };
}

function sizeOf(extent: XmlElement | undefined): DrawingSize {
  const length = (name: string) => Math.max(0, emuPoints(extent, name) ?? 0);
  return { widthPt: length("cx"), heightPt: length("cy") };
}

export function nextOccurrence(story: Story): string {
  return `drawing:${story.nextNumber("anchor")}`;
}

/** The place in the text where a drawing is attached comes right before the drawing. */
export function anchoredRuns(
  members: readonly Member[],
  anchor: AnchorAcquisition,
  { story, look, revision }: DrawingPlace,
  description?: string,
): Run[] {
  const { fontFamily, fontFamilyEastAsia, bold, italic, fontSize } =
    story.document.formats.of(look);
  const host: AnchorHostRun = {
    type: "anchorHost",
    fontFamily,
    fontFamilyEastAsia,
    bold,
    italic,
    fontSize,
    ...(description && { description }),
    __anchorOccurrenceId: anchor.occurrenceId,
  };
  const { behavior } = anchor;
  const layoutInCell = behavior.layoutInCell || story.document.keepsObjectsInCells;
  const runs = members.map(({ run, frame, groupEffects: effects }, sourceIndex): Run => {
    const group = frame
      ? { sourceIndex, resolvedChildFrame: frame, ...(effects && { effects }) }
      : null;
    return {
      ...run,
      ...(run.type !== "shape" && run.type !== "unavailableDrawing" && { anchor: true }),
      revision,
      __anchorAcquisition: { ...anchor, behavior: { ...behavior, layoutInCell }, group },
    };
  });
  return [host, ...runs];
}

/** `stated`: what the drawing itself says about its place in the line. */
export function inlineRuns(
  members: readonly Member[],
  size: DrawingSize,
  stated: Partial<DrawingBase>,
  place: DrawingPlace,
): Run[] {
  const { story, look, revision } = place;
  const base: Partial<DrawingBase> = {
    ...stated,
    revision,
    __inlinePosition: look.position || undefined,
    __inlineObjectFontFacts: fontFacts(look, story.document.fonts),
  };
  const [first] = members;
  if (first && !first.frame) {
    const run = { ...first.run, ...base };
    return [run.type === "shape" ? { ...run, inline: true } : run];
  }
  const room: ShapeRun = {
    type: "shape",
    ...size,
    ...base,
    inline: true,
    holdsRoom: true,
    subpaths: [],
  };
  return [...anchoredRuns(members, groupAnchor(size, nextOccurrence(story)), place), room];
}

/**
 * The members of a group share one place in the line: an empty shape takes the room, and
 * they are anchored to where it begins.
 */
function groupAnchor(size: DrawingSize, occurrenceId: string): AnchorAcquisition {
  const start = { relativeFromStatus: "valid", choice: { kind: "offset", valuePt: 0 } } as const;
  return {
    ...readAnchor(undefined, occurrenceId),
    horizontal: { relativeFrom: "character", ...start },
    vertical: { relativeFrom: "line", ...start },
    extent: size,
  };
}
