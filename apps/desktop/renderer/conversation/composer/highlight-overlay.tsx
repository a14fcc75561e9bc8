/*
 * Draws a text again as a row of spans, so that mentions and the words being composed can be
 * styled apart from the rest. The text is cut wherever a mention or the composition begins or
 * ends, and each piece is styled by what covers it.
 */
import type { MentionRanges } from "@orvane/protocol/mention-ranges";
import { mergeClassNames } from "../../design/class-names.ts";

export interface Span {
  readonly start: number;
  readonly end: number;
}

interface MentionHighlightOverlayProps {
  readonly text: string;
  readonly ranges: MentionRanges;
  readonly composition: Span | null;
}

/** While words are composed the field shows its own text, and only mentions are painted over it. */
export function MentionHighlightOverlay({
  text,
  ranges,
  composition,
}: MentionHighlightOverlayProps) {
  const mentions = ranges.map(({ offset, length }) => ({ start: offset, end: offset + length }));
  const spans = composition ? [...mentions, composition] : mentions;
  const limits = [0, text.length, ...spans.flatMap(({ start, end }) => [start, end])];
  // Limits outside the text are clamped and duplicates dropped. Ten characters with a mention from
  // 2 to 5 give 0, 2, 5 and 10, hence three pieces; an empty text gives only 0, hence none.
  const cuts = [...new Set(limits.map((cut) => Math.min(Math.max(0, cut), text.length)))].sort(
    (a, b) => a - b,
  );
  const holds = ({ start, end }: Span, at: number) => start <= at && at < end;
  return (
    <div className="whitespace-pre-wrap break-words [unicode-bidi:plaintext] [word-break:normal]">
      {cuts.slice(0, -1).map((cut, index) => {
        // No span begins or ends inside a piece, so its first position speaks for all of it.
        const isMention = mentions.some((span) => holds(span, cut));
        return (
          <span
            key={cut}
            className={mergeClassNames(
              isMention && "text-mention",
              composition && (isMention ? "bg-card" : "text-transparent"),
              composition && holds(composition, cut) && "underline",
            )}
          >
            {text.slice(cut, cuts[index + 1])}
          </span>
        );
      })}
      {text.endsWith("\n") && " "}
    </div>
  );
}
