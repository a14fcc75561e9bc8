import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { type MentionPiece, type PieceOptions, splitMentionPieces } from "./pieces.ts";

interface MentionTextProps extends PieceOptions {
  readonly pieces?: readonly MentionPiece[];
  readonly preview?: string;
  readonly entities?: readonly unknown[];
  readonly fallback?: ReactNode;
}

/** One line of text with its mentions. */
export function MentionText({
  pieces,
  preview = "",
  entities,
  fallback = null,
  ...options
}: MentionTextProps) {
  const shown = pieces ?? splitMentionPieces(preview, entities, options);
  if (shown.length === 0) return fallback;
  return shown.map((piece, index) => {
    if (piece.type === "text") return piece.text;
    const { data, pill, start } = piece.entity;
    const before = shown[index - 1];
    const needsGap = before?.type === "text" && !/\s$/.test(before.text);
    return (
      <span
        key={start}
        data-mention={data.kind}
        data-mention-pill={pill}
        className={mergeClassNames(
          pill
            ? "mr-0.5 inline-flex h-4.5 items-center rounded-full bg-mention-pill px-1.5 align-middle font-medium text-white text-xs"
            : "text-mention",
          pill && needsGap && "ml-0.5",
        )}
      >
        {piece.text}
      </span>
    );
  });
}
