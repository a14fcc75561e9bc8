// Titles, details and line breaks of what stands in place of a part that cannot be
// shown. Lines break between words, over-long words between characters, and what
// does not fit ends in an ellipsis.

import { forgetOldest } from "../forget-oldest.ts";
import { getOrMake } from "../get-or-make.ts";
import type { ErrorPlaceholderText } from "./placeholder-option.ts";

/** Handed in, so that the modules loaded for a failure bring no second copy. */
export interface ErrorTextTools {
  readonly clampPartFailureMessage: (text: string) => string;
  readonly graphemeClusterOffsets: (text: string) => readonly number[];
}

export type Measure = (text: string) => number;

const ellipsis = "…";
const CACHED_TEXTS = 8;

/**
 * The wrapped lines of each context, by font, width, line limit and text. The oldest come
 * first.
 */
const lineCaches = new WeakMap<object, Map<string, readonly string[]>>();

export function createErrorPlaceholderText(tools: ErrorTextTools) {
  const { clampPartFailureMessage, graphemeClusterOffsets } = tools;

  function errorPlaceholderTitle(text: ErrorPlaceholderText | undefined, builtin: string): string {
    return clampPartFailureMessage(text?.title ?? builtin);
  }

  /** Null when no detail is to be shown. */
  function errorPlaceholderDetail(
    text: ErrorPlaceholderText | undefined,
    builtin: string,
  ): string | null {
    const detail = text?.detail === undefined ? builtin : text.detail;
    return detail === null ? null : clampPartFailureMessage(detail);
  }

  function clusterEnds(text: string): number[] {
    return [...graphemeClusterOffsets(text), text.length];
  }

  /** The longest start of the text that fits with an ellipsis behind it. */
  function ellipsize(text: string, maxWidth: number, measure: Measure): string {
    const fitting = clusterEnds(text).findLast(
      (end) => measure(text.slice(0, end) + ellipsis) <= maxWidth,
    );
    return text.slice(0, fitting ?? 0) + ellipsis;
  }

  /** Each piece has as many characters as fit, and one at least. */
  function breakWord(word: string, maxWidth: number, measure: Measure): string[] {
    const pieces: string[] = [];
    let start = 0;
    let end = 0;
    for (const next of clusterEnds(word)) {
      if (end > start && measure(word.slice(start, next)) > maxWidth) {
        pieces.push(word.slice(start, end));
        start = end;
      }
      end = next;
    }
    pieces.push(word.slice(start));
    return pieces;
  }

  function wrapErrorPlaceholderText(
    text: string,
    maxWidth: number,
    maxLines: number,
    measure: Measure,
  ): string[] {
    const lines: string[] = [];
    let current = "";
    const full = () => lines.length >= maxLines;
    const truncated = () => [
      ...lines.slice(0, -1),
      ellipsize(lines.at(-1) ?? "", maxWidth, measure),
    ];

    for (const word of text.trim().split(/\s+/).filter(Boolean)) {
      const candidate = current ? `${current} ${word}` : word;
      if (measure(candidate) <= maxWidth) {
        if (full()) return truncated();
        current = candidate;
        continue;
      }
      if (current) lines.push(current);
      current = "";
      if (full()) return truncated();
      if (measure(word) <= maxWidth) {
        current = word;
        continue;
      }
      for (const piece of breakWord(word, maxWidth, measure)) {
        if (full()) return truncated();
        lines.push(piece);
      }
    }
    if (current) lines.push(current);
    return lines;
  }

  function errorPlaceholderCanvasLines(
    context: Pick<CanvasRenderingContext2D, "font" | "measureText">,
    text: string,
    maxWidth: number,
    maxLines: number,
  ): readonly string[] {
    const cache = getOrMake(lineCaches, context, () => new Map());
    const key = JSON.stringify([context.font, maxWidth, maxLines, text]);
    const lines =
      cache.get(key) ??
      Object.freeze(
        wrapErrorPlaceholderText(
          text,
          maxWidth,
          maxLines,
          (piece) => context.measureText(piece).width,
        ),
      );
    cache.delete(key);
    cache.set(key, lines);
    forgetOldest(cache, CACHED_TEXTS);
    return lines;
  }

  return {
    errorPlaceholderTitle,
    errorPlaceholderDetail,
    wrapErrorPlaceholderText,
    errorPlaceholderCanvasLines,
  };
}
