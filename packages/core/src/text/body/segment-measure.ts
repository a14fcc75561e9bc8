// Builds lines from pieces and measures them. Measuring text is what costs, so text of
// one style is measured in one go.

import { shownTexts } from "../shown-texts.ts";
import type { Piece } from "./pieces.ts";
import { resolveTabAdvances, type TabStop } from "./tab-stops.ts";

export type LineSegment<Style, Payload> =
  | {
      readonly type: "text";
      readonly text: string;
      readonly style: Style;
      readonly width: number;
    }
  | { readonly type: "tab"; readonly style: Style; readonly width: number }
  | {
      readonly type: "object";
      readonly style: Style;
      readonly width: number;
      readonly payload: Payload;
    };

/** What the measuring of lines depends on. */
export interface MeasureOptions<Style> {
  readonly measureText: (text: string, style: Style) => number;
  /** Whether two styles may share a segment. */
  readonly sameStyle: (left: Style, right: Style) => boolean;
  /** Extra advance between neighbouring texts of different styles. */
  readonly boundaryAdvance?: ((before: Style, after: Style) => number) | undefined;
  readonly tabStops?: readonly TabStop[] | undefined;
  /** Interval of the default stops; 0 for none. */
  readonly defaultTabSize: number;
  /** A tab that reaches no stop advances 0 instead of a space. */
  readonly zeroAdvanceForUnstoppedTab: boolean;
  /** Where a line's pen starts, for its tab stops. */
  readonly startPen: (lineIndex: number) => number;
}

export interface BuiltLine<Style, Payload> {
  readonly segments: LineSegment<Style, Payload>[];
  readonly width: number;
}

export class PieceMeasure<Style, Payload> {
  /** The joined text of a group in one style, and where its pieces start in it. */
  readonly #uniform: { text: string; offsets: number[] } | undefined;

  readonly #pieces: readonly Piece<Style, Payload>[];
  readonly #options: MeasureOptions<Style>;

  constructor(pieces: readonly Piece<Style, Payload>[], options: MeasureOptions<Style>) {
    this.#pieces = pieces;
    this.#options = options;
    this.#uniform = this.#joinUniform();
  }

  /** The line of the pieces from `start` up to `end`. */
  build(start: number, end: number, lineIndex: number): BuiltLine<Style, Payload> {
    const { measureText } = this.#options;
    if (this.#uniform) {
      const { text, offsets } = this.#uniform;
      const { style } = this.#pieces[0]!;
      const own = text.slice(offsets[start], offsets[end]);
      const width = measureText(own, style);
      return { segments: [{ type: "text", text: own, style, width }], width };
    }
    const segments = this.#measure(this.#merge(start, end), lineIndex);
    return { segments, width: segments.reduce((sum, segment) => sum + segment.width, 0) };
  }

  #joinUniform(): { text: string; offsets: number[] } | undefined {
    const pieces = this.#pieces;
    const offsets = [0];
    let text = "";
    for (const piece of pieces) {
      if (piece.kind !== "text") return undefined;
      if (!this.#options.sameStyle(pieces[0]!.style, piece.style)) return undefined;
      text += piece.text;
      offsets.push(text.length);
    }
    return { text, offsets };
  }

  #merge(start: number, end: number): LineSegment<Style, Payload>[] {
    const segments: LineSegment<Style, Payload>[] = [];
    for (let at = start; at < end; at++) {
      const piece = this.#pieces[at]!;
      const { style } = piece;
      const last = segments.at(-1);
      if (piece.kind === "tab") {
        segments.push({ type: "tab", style, width: 0 });
      } else if (piece.kind === "object") {
        segments.push({ type: "object", style, width: piece.width, payload: piece.payload });
      } else if (last?.type === "text" && this.#options.sameStyle(last.style, style)) {
        segments[segments.length - 1] = { ...last, text: last.text + piece.text };
      } else {
        segments.push({ type: "text", text: piece.text, style, width: 0 });
      }
    }
    return segments;
  }

  #measure(
    segments: readonly LineSegment<Style, Payload>[],
    lineIndex: number,
  ): LineSegment<Style, Payload>[] {
    const { measureText, boundaryAdvance, tabStops, defaultTabSize } = this.#options;
    const texts = shownTexts(segments.map((own) => (own.type === "text" ? own.text : "")));
    const measured = segments.map((segment, index) => {
      if (segment.type !== "text") return segment;
      const before = segments[index - 1];
      const boundary =
        before?.type === "text" ? (boundaryAdvance?.(before.style, segment.style) ?? 0) : 0;
      return { ...segment, width: measureText(texts[index]!, segment.style) + boundary };
    });
    const lastTab = measured.findLast((segment) => segment.type === "tab");
    if (!lastTab) return measured;
    const widths = resolveTabAdvances(
      measured.map(({ type, width }) => ({ isTab: type === "tab", width })),
      tabStops ?? [],
      this.#options.startPen(lineIndex),
      Number.POSITIVE_INFINITY,
      unstoppedTabAdvance(lastTab.style, this.#options),
      defaultTabSize,
    );
    return measured.map((segment, index) => ({ ...segment, width: widths[index]! }));
  }
}

export function unstoppedTabAdvance<Style>(
  style: Style,
  { zeroAdvanceForUnstoppedTab, measureText }: MeasureOptions<Style>,
): number {
  return zeroAdvanceForUnstoppedTab ? 0 : measureText(" ", style);
}
