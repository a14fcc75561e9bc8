// Makes ready what stands in place of a page or slide that cannot be shown. The painter is
// fetched when the first one is met.

import { createLazyLoader } from "../lazy-module.ts";
import { graphemeClusterOffsets } from "../text/grapheme-clusters.ts";
import { clampPartFailureMessage } from "../text/text-measures.ts";
import {
  type ErrorPlaceholderContext,
  type ErrorPlaceholderOption,
  type ErrorPlaceholderWire,
  errorPlaceholderToWire,
  normalizeErrorPlaceholder,
  resolveErrorPlaceholderText,
} from "./placeholder-option.ts";
import type { Context2d } from "./placeholder-painter.ts";

const errorPainter = createLazyLoader(async () => {
  const { parseErrorPlaceholder } = await import("./unit-error-painter.ts");
  return parseErrorPlaceholder({ clampPartFailureMessage, graphemeClusterOffsets });
});

/** `title` is the built-in one; texts that were resolved already need no option. */
export async function prepareUnitError(
  failure: ErrorPlaceholderContext,
  title: string,
  option: ErrorPlaceholderOption | undefined,
  resolved?: ErrorPlaceholderWire,
): Promise<(context: Context2d, width: number, height: number) => void> {
  const message = clampPartFailureMessage(failure.message);
  const context = Object.freeze({ ...failure, message });
  const wire =
    resolved ??
    errorPlaceholderToWire(resolveErrorPlaceholderText(normalizeErrorPlaceholder(option), context));
  const paint = await errorPainter.load();
  return (target, width, height) => paint(target, width, height, title, message, wire);
}
