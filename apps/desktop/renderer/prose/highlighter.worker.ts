import { colourLines } from "./colour-code.ts";
import type { ColourAnswer, ColourRequest } from "./colour-requests.ts";

/** What is still wanted. */
const running = new Set<number>();

async function colour(id: number, code: string, language: string): Promise<void> {
  const answer = (lines: ColourAnswer["lines"]) =>
    postMessage({ id, lines } satisfies ColourAnswer);
  try {
    // The page hears beforehand of what may take for ever.
    answer([]);
    for await (const lines of colourLines(code, language)) {
      answer(lines);
      // Others may wait, or this one may not be wanted any more.
      await new Promise((resolve) => setTimeout(resolve));
      if (!running.has(id)) return;
      answer([]);
    }
  } finally {
    // Code whose colours fail stays plain, and isn't waited for.
    running.delete(id);
    answer(null);
  }
}

addEventListener("message", ({ data: { id, text } }: MessageEvent<ColourRequest>) => {
  if (!text) {
    running.delete(id);
    return;
  }
  running.add(id);
  colour(id, text.code, text.language).catch(reportError);
});
