// Text of any length: the page only lays out the pieces that are in sight.

import { mergeClassNames } from "../../design/class-names.ts";
import { showControls } from "../visible-controls.ts";

const PIECE_LENGTH = 4000;

interface LongTextProps {
  readonly text: string;
  /** The first four lines. */
  readonly isCut?: boolean;
}

export function LongText({ text, isCut = false }: LongTextProps) {
  const look = "whitespace-pre-wrap [overflow-wrap:anywhere]";
  if (isCut || text.length <= PIECE_LENGTH)
    return (
      <p className={mergeClassNames(look, isCut && "line-clamp-4")}>
        {showControls(text.slice(0, PIECE_LENGTH))}
      </p>
    );
  return (
    <div className={look}>
      {piecesOf(text).map(({ start, piece }) => (
        <p key={start} className="[contain-intrinsic-size:auto_60rem] [content-visibility:auto]">
          {showControls(piece)}
        </p>
      ))}
    </div>
  );
}

/** At line ends, as long as there are any. */
function piecesOf(text: string): readonly { readonly start: number; readonly piece: string }[] {
  const pieces = [];
  for (let start = 0; start < text.length; ) {
    const most = start + PIECE_LENGTH;
    const lineEnd = most < text.length ? text.lastIndexOf("\n", most) : -1;
    const end = lineEnd > start ? lineEnd : most;
    pieces.push({ start, piece: text.slice(start, end) });
    start = lineEnd > start ? end + 1 : end;
  }
  return pieces;
}
