// What a slide builds on: its layout and master, one theme, and one meaning of the
// colour roles. The same roles hold for master and layout drawings on the slide, so a
// dark slide turns them dark as well.

import type { ChartModel } from "@orvane/core/chart/chart-model";
import { definedOnly } from "@orvane/core/defined-only";
import type { Fill } from "@orvane/core/drawingml/drawing-records";
import { asError } from "@orvane/core/errors/coded-errors";
import { readChart } from "../chart/late-charts.ts";
import { type DrawingContext, drawingContext, type Sourced } from "../drawing/drawing-context.ts";
import { readFill, readThemeFill } from "../drawing/fills.ts";
import { firstStated } from "../drawing/first-stated.ts";
import type { GroupFill } from "../drawing/group-fill.ts";
import { readColorMap, readTheme } from "../drawing/theme.ts";
import type { Relationships } from "../package/office-package.ts";
import { ParserLimitError } from "../package/parser-limits.ts";
import { child, descendant, type XmlElement } from "../xml/xml-element.ts";
import { readSlideSize } from "./deck-bootstrap.ts";
import type { DeckFile, SlidePart } from "./deck-file.ts";
import { readHyperlink } from "./text/hyperlinks.ts";
import { type ListLevels, listLevels } from "./text/list-levels.ts";

export interface SheetView extends SlidePart {
  readonly context: DrawingContext;
}

/** Which of the master's text styles a shape starts from; "free" ones start from the deck's. */
export type TextKind = "title" | "body" | "other" | "free";

interface PartFailure {
  readonly partPath?: string;
  readonly message: string;
}

/** What drawings need of the slide, or of the sheet of a workbook, that they lie on. */
export interface DrawingScope {
  readonly deck: Pick<DeckFile, "file" | "tableStyles">;
  /** The slide, its layout and its master, as far as they exist. */
  readonly views: readonly [SheetView, ...SheetView[]];
  /** Reads the part that a chart's frame leads to. */
  readonly readChart: (part: string | undefined, context: DrawingContext) => ChartModel | undefined;
  /** Reads an `a:hlinkClick`. One that must not be followed is no link. */
  readonly readLink: (
    link: XmlElement,
    relationships: Relationships,
  ) => ReturnType<typeof readHyperlink>;
  /** Sheets cut texts off that ask for it; on slides, all texts run on. */
  readonly cutsTexts?: boolean;
  readonly levels: Readonly<Record<TextKind, ListLevels>>;
  /** The levels of placeholders that have some. The map is filled while the slide is read. */
  readonly placeholderLevels: Map<XmlElement, ListLevels>;
  /** It runs over the whole slide, as the fill of a group does over the group. */
  readonly background?: GroupFill;
  /** Grows while the slide is read. */
  readonly failures: PartFailure[];
}

export interface SlideScope extends DrawingScope {
  readonly deck: DeckFile;
}

/** A slide does without what cannot be read, and says so. */
export function readOrNote<Content>(
  failures: PartFailure[],
  partPath: string,
  read: () => Content,
): Content | undefined {
  try {
    return read();
  } catch (error) {
    if (error instanceof ParserLimitError) throw error;
    failures.push({ partPath, message: asError(error).message });
    return undefined;
  }
}

export function openSlide(deck: DeckFile, part: string): SlideScope {
  const failures: PartFailure[] = [];
  /** Without the looks that it builds on, a slide still has its own words. */
  const sheetBelow = (sheet: SlidePart) =>
    readOrNote(failures, sheet.part, () => deck.sheetBelow(sheet));
  const slide = deck.readSlide(part);
  const layout = sheetBelow(slide);
  const master = layout && sheetBelow(layout);
  const stored = deck.themeOf(master ?? deck);
  const theme = [layout, slide].reduce((base, sheet) => {
    const override = sheet?.relationships.firstPart("themeOverride");
    return override === undefined ? base : readTheme(deck.file.readXml(override), base);
  }, stored.theme);
  const colorMap =
    colorMapOverride(slide) ??
    colorMapOverride(layout) ??
    readColorMap(child(master?.root, "p:clrMap"));
  const view = (sheet: SlidePart): SheetView => ({
    ...sheet,
    context: drawingContext(theme, colorMap, sheet.findPicture, stored.findPicture),
  });
  const views: SlideScope["views"] = [
    view(slide),
    ...[layout, master].flatMap((sheet) => (sheet ? [view(sheet)] : [])),
  ];
  const background = readBackground(views);
  const frame = { x: 0, y: 0, ...readSlideSize(deck), rotation: 0, flipH: false, flipV: false };
  return {
    deck,
    views,
    readChart: (part, context) => readChart(deck.file, part, context),
    readLink: readHyperlink,
    levels: readLevels(deck, views),
    placeholderLevels: new Map(),
    ...(background && { background: { fill: background, frame } }),
    failures,
  };
}

function colorMapOverride(sheet: SlidePart | undefined): ReadonlyMap<string, string> | undefined {
  return descendant(sheet?.root, "p:clrMapOvr", "a:overrideClrMapping")?.attributes;
}

function readLevels(deck: DeckFile, views: SlideScope["views"]): SlideScope["levels"] {
  const [{ context }] = views;
  const master = views.find(({ origin }) => origin === "master");
  const styles = child(master?.root, "p:txStyles");
  const lists = (element: XmlElement | undefined): Sourced[] =>
    element ? [{ element, context: master?.context ?? context }] : [];
  const defaults = lists(child(deck.presentation, "p:defaultTextStyle"));
  const other = lists(child(styles, "p:otherStyle"));
  const base = withoutEmphasis(listLevels(defaults));
  return {
    title: listLevels(lists(child(styles, "p:titleStyle")), withoutBullets(base)),
    body: listLevels(lists(child(styles, "p:bodyStyle")), base),
    other: listLevels(other, base),
    free: listLevels([...other, ...defaults]),
  };
}

/** Placeholders don't follow a deck whose text boxes are bold or italic by default. */
function withoutEmphasis(levels: ListLevels): ListLevels {
  return (level) => {
    const { paragraph, text } = levels(level);
    const { lang, fill, fontSize, fontFamily, fontFamilyEa, fontFamilyCs, fontFamilySym } = text;
    const fonts = { fontFamily, fontFamilyEa, fontFamilyCs, fontFamilySym };
    return { paragraph, text: definedOnly({ lang, fill, fontSize, ...fonts }) };
  };
}

/** Nor do titles follow one whose text boxes are lists, with the indents that belong to that. */
function withoutBullets(levels: ListLevels): ListLevels {
  return (level) => {
    const { paragraph, text } = levels(level);
    const { bullet, marL: _, indent: __, ...others } = paragraph;
    return bullet && bullet.type !== "none" ? { paragraph: others, text } : { paragraph, text };
  };
}

function readBackground(views: readonly SheetView[]): Fill | undefined {
  return firstStated(views, ({ root, context }) => {
    const background = descendant(root, "p:cSld", "p:bg");
    return (
      readFill(child(background, "p:bgPr"), context) ??
      readThemeFill(child(background, "p:bgRef"), context)
    );
  });
}
