// The one page that stands in for a word-processing document that cannot be read,
// laid out like any other page, so that the viewer paints and scrolls it as usual.
// Loaded when it is needed. Lengths are points.

import type { ErrorPlaceholderText } from "./placeholder-option.ts";
import { createErrorPlaceholderText, type ErrorTextTools } from "./placeholder-text.ts";

interface Rect {
  readonly xPt: number;
  readonly yPt: number;
  readonly widthPt: number;
  readonly heightPt: number;
}

/**
 * The empty font table admits no named face, so all text on the page falls to the generic family.
 */
interface GenericFont {
  readonly fonts: Readonly<Record<string, never>>;
  readonly genericFamily: "sans-serif";
}

/** What the page needs of the service that shapes a document's text. */
export interface ErrorPageTextService {
  /**
   * The advance is the width by which lines are broken.
   */
  shape(
    request: GenericFont & {
      readonly text: string;
      readonly fontSizePt: number;
      readonly weight?: number;
    },
  ): { readonly advancePt: number };
  /**
   * The route is never looked into here, only handed on to the text commands.
   */
  resolve(request: GenericFont & { readonly slot: "ascii" }): { readonly route: unknown };
}

/**
 * The page passes its layers on unseen, so their type is left to the caller.
 */
export interface ErrorPageTools<Layers> extends ErrorTextTools {
  readonly createPageLayers: (
    roots: readonly { readonly layer: "body"; readonly node: ErrorPageNode }[],
  ) => Layers;
}

/**
 * Derived from the function below, so a change to the node reaches the tools' signature by itself.
 */
export type ErrorPageNode = ReturnType<typeof drawingNode>;

type PaintCommand =
  | { readonly kind: "fill-rect"; readonly rect: Rect; readonly fill: string }
  | {
      readonly kind: "stroke-rect";
      readonly rect: Rect;
      readonly stroke: string;
      readonly lineWidthPt: number;
      readonly dashPt: readonly number[];
    }
  | {
      readonly kind: "text";
      readonly rect: Rect;
      readonly text: string;
      readonly fill: string;
      readonly fontRoute: unknown;
      readonly fontSizePt: number;
      readonly fontWeight: number;
      readonly fontStyle: "normal";
      readonly align: "center";
      readonly baseline: "middle";
    };

const genericFont: GenericFont = { fonts: {}, genericFamily: "sans-serif" };
/**
 * The node, the page's flow domain and its section region all refer to this one id, so they must
 * keep agreeing on it.
 */
const flowDomainId = "parse-error";
const sectionOccurrenceId = "parse-error-section";
const source = { story: "body", storyInstance: "parse-error", path: [] } as const;
/**
 * Text runs horizontally from the top, so logical and physical coordinates are the same and one
 * matrix serves both directions.
 */
const identity = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 } as const;

/**
 * The tools are bound once, and the function that comes back can lay out any number of messages
 * and page sizes.
 */
export function parseErrorPageLayout<Layers>(tools: ErrorPageTools<Layers>) {
  const writer = createErrorPlaceholderText(tools);

  return function layoutErrorPage(
    message: string,
    { widthPt, heightPt }: { readonly widthPt: number; readonly heightPt: number },
    textService: ErrorPageTextService,
    text?: ErrorPlaceholderText,
  ) {
    // Written as a negated test so that NaN is refused along with zero and negative sizes.
    if (!(widthPt > 0 && heightPt > 0)) throw new RangeError("Error page size must be positive");
    const side = Math.min(widthPt, heightPt);
    // Sizes follow the shorter side, with floors for small pages. On a page of 612 by 792 the
    // margin is 36.72, the detail text 12.24 and its line height about 17.14.
    const margin = Math.max(18, 0.06 * side);
    // One margin lies outside the frame and one inside it, on both the left and the right: 612
    // leaves 465.12 for text.
    const textWidth = widthPt - 4 * margin;
    const detailSize = Math.max(8, 0.02 * side);
    const lineHeight = 1.4 * detailSize;
    const page: Rect = { xPt: 0, yPt: 0, widthPt, heightPt };
    const frame: Rect = {
      xPt: margin,
      yPt: margin,
      widthPt: widthPt - 2 * margin,
      heightPt: heightPt - 2 * margin,
    };
    // Resolved once and shared by the sign, the title and the detail lines; the weight travels
    // beside it in each command.
    const { route } = textService.resolve({ ...genericFont, slot: "ascii" });

    // Lines must be measured with the size and weight they are drawn in, or they would break in
    // the wrong places. Without a weight the request has no such key, which goes with the 400 that
    // text commands default to.
    const wrap = (line: string, maxLines: number, fontSizePt: number, weight?: number) =>
      writer.wrapErrorPlaceholderText(line, textWidth, maxLines, (piece) => {
        const font = weight === undefined ? genericFont : { ...genericFont, weight };
        return textService.shape({ ...font, text: piece, fontSizePt }).advancePt;
      });
    const title = writer.errorPlaceholderTitle(text, "This document could not be displayed");
    // This may be null, and then the page shows its title alone.
    const detail = writer.errorPlaceholderDetail(text, message);
    const column = (yPt: number, height: number): Rect => ({
      xPt: 2 * margin,
      yPt,
      widthPt: textWidth,
      heightPt: height,
    });
    const textCommand = (
      rect: Rect,
      line: string,
      fill: string,
      fontSizePt: number,
      fontWeight = 400,
    ): PaintCommand => ({
      kind: "text",
      rect,
      text: line,
      fill,
      fontRoute: route,
      fontSizePt,
      fontWeight,
      fontStyle: "normal",
      align: "center",
      baseline: "middle",
    });

    // The white page comes first because the frame and the text have to lie over it. The title
    // keeps only its first line, or an empty text if wrapping yields none. Up to four detail lines
    // start at half the height, each one line height below the last: 396, then about 413.1 on a
    // page 792 high.
    const node = drawingNode(frame, [
      { kind: "fill-rect", rect: page, fill: "#ffffff" },
      { kind: "stroke-rect", rect: frame, stroke: "#c8ccd2", lineWidthPt: 1, dashPt: [6, 5] },
      textCommand({ ...page, yPt: 0.27 * heightPt, heightPt: 36 }, "⚠", "#b23b3b", 28),
      textCommand(column(0.4 * heightPt, 24), wrap(title, 1, 13, 600)[0] ?? "", "#333333", 13, 600),
      ...(detail === null ? [] : wrap(detail, 4, detailSize)).map((line, index) =>
        textCommand(
          column(0.5 * heightPt + index * lineHeight, lineHeight),
          line,
          "#666666",
          detailSize,
        ),
      ),
    ]);
    const section = errorPageSection(page, frame);
    // The page and its region share one section object, and the reading order names the node that
    // the layers hold. The diagnostic carries the message as it came in, not the wrapped detail.
    return {
      pages: [
        {
          pageIndex: 0,
          sectionOccurrenceId,
          section,
          parityBlank: false,
          pageNumber: { displayNumber: 1, format: "decimal", sectionOccurrenceId },
          geometry: { ...page, contentTopPt: margin, contentBottomPt: heightPt - margin },
          flowDomains: [
            { id: flowDomainId, kind: "body", logicalBounds: frame, physicalBounds: frame },
          ],
          sectionRegions: [
            {
              id: "parse-error-region",
              sectionOccurrenceId,
              section,
              coordinateSpace: {
                writingMode: "horizontal-tb",
                logicalToPhysical: identity,
                physicalToLogical: identity,
              },
              blockStartPt: margin,
              blockEndPt: heightPt - margin,
              columnFlowDirection: "ltr",
              columnIndexes: [0],
              flowDomainIds: [flowDomainId],
            },
          ],
          pageBorder: null,
          bookmarkStarts: [],
          columnSeparators: [],
          layers: tools.createPageLayers([{ layer: "body", node }]),
          readingOrder: [node.id],
        },
      ],
      diagnostics: [{ code: "UNSUPPORTED_FEATURE", severity: "error", source, message }],
    };
  };
}

/**
 * The literal types come from the constant assertion, which the node's exported type relies on.
 */
function drawingNode(frame: Rect, commands: readonly PaintCommand[]) {
  return {
    kind: "drawing",
    id: "parse-error-page",
    source,
    flowDomainId,
    flowBounds: frame,
    inkBounds: frame,
    advancePt: frame.heightPt,
    ordinaryFlow: false,
    commands,
  } as const;
}

/**
 * The frame's left edge serves as the margin on all four sides, which holds only while the frame
 * is inset equally all round.
 */
function errorPageSection(page: Rect, frame: Rect) {
  const margin = frame.xPt;
  return {
    geometry: {
      pageWidth: page.widthPt,
      pageHeight: page.heightPt,
      marginTop: margin,
      marginRight: margin,
      marginBottom: margin,
      marginLeft: margin,
      headerDistance: 0,
      footerDistance: 0,
    },
    columns: [{ xPt: margin, wPt: frame.widthPt }],
    columnSeparator: false,
    grid: { kind: "none", linePitchPt: null, charSpacePt: null },
    textDirection: "lrTb",
    verticalAlignment: "top",
  } as const;
}
