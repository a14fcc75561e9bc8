// What the viewers of all formats are asked for, with the texts of this page.

import { mathRenderer } from "@orvane/core/equations/math-renderer";
import type { PartFailure } from "@orvane/core/errors/part-failure-log";
import { tiffCodec } from "@orvane/core/image/tiff-codec";
import { englishWords, type PaintedWords } from "@orvane/core/painted-words";
import { drawElsewhere } from "./draw-elsewhere.ts";
import type { ViewerRequest } from "./viewers.ts";

function namesUnits(name: string) {
  return (number: number, count: number) =>
    name.replace("{number}", String(number)).replace("{count}", String(count));
}

/** Whatever the address leaves out is said in English. */
function paintedWords(texts: URLSearchParams): PaintedWords {
  const words = Object.entries(englishWords).map(([name, usual]) => [
    name,
    texts.get(name) ?? usual,
  ]);
  return { ...englishWords, ...Object.fromEntries(words) };
}

export function documentOptions(format: string, { texts, password }: ViewerRequest) {
  return {
    password,
    regionalFormat: texts.get("region") || "auto",
    words: paintedWords(texts),
    errorPlaceholder: { title: texts.get("failed") ?? "" },
    tiff: tiffCodec,
    svgDecoder: drawElsewhere(),
    onError: (error: Error) => console.warn(`[OfficeSandbox] ${format} render error:`, error),
  };
}

/** `unit` names one of its pages or slides. */
export function pagedOptions(format: string, unit: string, request: ViewerRequest) {
  return {
    ...documentOptions(format, request),
    enableTextSelection: true,
    progressiveLayout: true,
    background: "transparent",
    gap: 16,
    /** Leaves room for the control bar. */
    paddingBottom: 64,
    comments: true,
    nameUnit: namesUnits(request.texts.get(unit) ?? ""),
    math: mathRenderer,
    onPartFailure: (failure: PartFailure) =>
      console.warn(
        "[OfficeSandbox] a part of the document can't be shown:",
        JSON.stringify(failure),
      ),
  };
}
