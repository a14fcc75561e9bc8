// Text of any length: the page only lays out the pieces that are in sight.

import { cutText } from "@orvane/protocol/cut-text";
import { useRef } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useLinesBelow } from "../lines-below.ts";
import { showControls } from "../visible-controls.ts";

const PIECE_LENGTH = 4000;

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
      {piecesOf(text).map(({ start, piece }) => (
        <p
          key={start}
          className={`[contain-intrinsic-size:auto_60rem] [content-visibility:auto] ${lines}`}
        >
          {showControls(piece)}
        </p>
      ))}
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

/** The text is cut at line ends, as long as there are any. */
function piecesOf(text: string): readonly { readonly start: number; readonly piece: string }[] {
  const pieces = [];
  for (let start = 0; start < text.length; ) {
    const most = start + PIECE_LENGTH;
    const lineEnd = most < text.length ? text.lastIndexOf("\n", most) : -1;
    const end =
      lineEnd > start ? lineEnd : start + cutText(text.slice(start, most + 1), PIECE_LENGTH).length;
    pieces.push({ start, piece: text.slice(start, end) });
    start = lineEnd > start ? end + 1 : end;
  }
  return pieces;
}
