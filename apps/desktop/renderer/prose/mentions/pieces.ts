import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import { collectMentionRanges, type MentionRange, type MentionViewer } from "./ranges.ts";

export type MentionPiece =
  | { readonly type: "text"; readonly text: string }
  | { readonly type: "mention"; readonly text: string; readonly entity: MentionRange };

export interface PieceOptions extends MentionViewer {
  readonly clean?: ((text: string) => string) | undefined;
}

// Private-use characters around a range's number mark its place while the rest of
// the text is cleaned.
const markers = /\ue000(\d+)\ue001/g;
const anyMarker = /[\ue000\ue001]/;

export function splitMentionPieces(
  text: string,
  entities: readonly unknown[] | null | undefined,
  { clean = stripPreviewMarkup, ...viewer }: PieceOptions = {},
): MentionPiece[] {
  const ranges = collectMentionRanges(text, entities, viewer);
  const plain = (): MentionPiece[] => {
    const cleaned = clean(text);
    return cleaned ? [{ type: "text", text: cleaned }] : [];
  };
  if (ranges.length === 0 || anyMarker.test(text)) return plain();

  const pieces: MentionPiece[] = [];
  const marked = clean(markRanges(text, ranges));
  let done = 0;
  for (const match of marked.matchAll(markers)) {
    const entity = ranges[Number(match[1])];
    if (!entity) return plain();
    pieces.push({ type: "text", text: marked.slice(done, match.index) });
    pieces.push({ type: "mention", text: text.slice(entity.start, entity.end), entity });
    done = match.index + match[0].length;
  }
  pieces.push({ type: "text", text: marked.slice(done) });
  const shown = pieces.filter((piece) => piece.text !== "");
  return shown.some((piece) => piece.type === "text" && anyMarker.test(piece.text))
    ? plain()
    : shown;
}

function markRanges(text: string, ranges: readonly MentionRange[]): string {
  let marked = "";
  let done = 0;
  for (const [number, { start, end }] of ranges.entries()) {
    marked += `${text.slice(done, start)}\ue000${number}\ue001`;
    done = end;
  }
  return marked + text.slice(done);
}
