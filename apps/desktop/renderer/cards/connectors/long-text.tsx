// Text of any length: the page only lays out the pieces that are in sight.

import { cutText } from "@orvane/protocol/cut-text";
import { type ReactNode, useRef } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useLinesBelow } from "../lines-below.ts";
import { showControls } from "../visible-controls.ts";

const PIECE_LENGTH = 4000;
/** Letters that run to the left take the square of their line's length to be laid out. */
const LONGEST_LINE = 100_000;

/** Each line is read from where its language begins. */
const lines = "[unicode-bidi:plaintext]";
const look = `whitespace-pre-wrap [overflow-wrap:anywhere] ${lines}`;

interface LongTextProps {
  readonly text: string;
  /** The first four lines. */
  readonly isCut?: boolean;
}

export function LongText({ text, isCut = false }: LongTextProps) {
  if (isCut) return <CutText text={text} />;
  if (text.length <= PIECE_LENGTH) return <p className={look}>{showControls(text)}</p>;
  return (
    <div className={look}>
      {piecesOf(text).map(({ start, piece }) => {
        const isLine = piece.length > PIECE_LENGTH;
        const goesOn = start > 0 && text[start - 1] !== "\n";
        return (
          <p
            key={start}
            dir={isLine ? "auto" : undefined}
            className={mergeClassNames(
              "[contain-intrinsic-size:auto_60rem] [content-visibility:auto]",
              isLine ? "[unicode-bidi:isolate]" : lines,
              goesOn && "before:text-warning before:content-['↳_']",
            )}
          >
            {isLine ? inParts(showControls(piece)) : showControls(piece)}
          </p>
        );
      })}
    </div>
  );
}

/** Says how much more there is; of what isn't even drawn, as far as that can be judged. */
function CutText({ text }: Pick<LongTextProps, "text">) {
  const { t } = useI18n();
  const box = useRef<HTMLParagraphElement>(null);
  const { lines: hidden } = useLinesBelow(box);
  const count = Math.ceil(hidden * Math.max(1, text.length / PIECE_LENGTH));
  return (
    <>
      <p ref={box} className={mergeClassNames(look, "line-clamp-4")}>
        {showControls(cutText(text, PIECE_LENGTH))}
      </p>
      {count > 0 && (
        <p className="text-warning text-xs">
          {t("settings.computers.approval.write_more_lines", { count })}
        </p>
      )}
    </>
  );
}

/** As one part, Arabic would take twenty times as long to be laid out. */
function inParts(line: string): readonly ReactNode[] {
  const parts: ReactNode[] = [];
  for (let start = 0; start < line.length; ) {
    const part = cutText(line.slice(start, start + PIECE_LENGTH + 1), PIECE_LENGTH);
    parts.push(<span key={start}>{part}</span>);
    start += part.length;
  }
  return parts;
}

interface Piece {
  readonly start: number;
  readonly piece: string;
}

/** Each ends where a line does: elsewhere the text would seem to have one more line. */
function piecesOf(text: string): readonly Piece[] {
  const pieces: Piece[] = [];
  for (let start = 0; start < text.length; ) {
    const most = start + PIECE_LENGTH;
    const lastEnd = most < text.length ? text.lastIndexOf("\n", most - 1) : -1;
    const lineEnd = lastEnd > start ? lastEnd : text.indexOf("\n", most);
    const end = lineEnd < 0 ? text.length : lineEnd + 1;
    const piece = cutText(text.slice(start, Math.min(end, start + LONGEST_LINE + 1)), LONGEST_LINE);
    pieces.push({ start, piece });
    start += piece.length;
  }
  return pieces;
}
