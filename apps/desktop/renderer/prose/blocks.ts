// A passage in blocks, each of which the renderer parses and draws by itself: while a text
// arrives only its last block changes, and what somebody has selected above stays selected.

import { type Kept, type MarkedText, moved } from "@orvane/protocol/prose/letters";
import { parseMarkdownIntoBlocks } from "streamdown";

export function blocksOf({ text, kept, ahead = 0 }: MarkedText): readonly MarkedText[] {
  const links = text.slice(0, ahead);
  let end = ahead;
  let next = 0;
  return parseMarkdownIntoBlocks(outlineOf(text, kept).slice(end)).map(({ length }) => {
    const start = end;
    end += length;
    const first = next;
    while ((kept[next]?.start ?? end) < end) next += 1;
    const own = text.slice(start, end);
    const named = own.includes("[") ? links : "";
    return { text: named + own, kept: moved(kept.slice(first, next), named.length - start) };
  });
}

/** Where blocks end another parser says, which knows nothing of kept letters and old line ends. */
function outlineOf(text: string, kept: readonly Kept[]): string {
  const parts: string[] = [];
  let done = 0;
  for (const { start, end, kind } of kept) {
    const letter = kind === "wide" ? "\t" : "x";
    parts.push(text.slice(done, start), letter.repeat(end - start));
    done = end;
  }
  return (
    (parts.join("") + text.slice(done))
      .replaceAll("\r\n", " \n")
      .replaceAll("\r", "\n")
      // A text with "[^a]" in it, be it in code, would else be one block.
      .replaceAll("[^", "[-")
  );
}
