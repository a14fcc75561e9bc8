// A paragraph is cut into pieces, the smallest things that a line can hold: grapheme
// clusters, tabs and objects. Pieces between hard breaks form a group, and every group
// is laid out by itself.

import { graphemeClusters } from "../grapheme-clusters.ts";
import { isBreakAnywhereCharacter } from "../wide-letters.ts";

export type TextBodyRun<Style, Payload> =
  | { readonly type: "text"; readonly text: string; readonly style: Style }
  | { readonly type: "break"; readonly style?: Style }
  | {
      readonly type: "object";
      readonly style: Style;
      readonly width: number;
      readonly payload: Payload;
      /** Has its line to itself, or begins or ends what has lines to itself. */
      readonly display?: boolean | "begins" | "ends" | undefined;
    };

interface PieceOrigin<Style> {
  readonly style: Style;
  /** The index of its run. */
  readonly run: number;
}

export interface RunPiece<Style> extends PieceOrigin<Style> {
  readonly kind: "text";
  readonly text: string;
  readonly isSpace: boolean;
  /** East Asian text, which breaks on both sides. */
  readonly isWide: boolean;
}

export type Piece<Style, Payload> =
  | RunPiece<Style>
  | (PieceOrigin<Style> & { readonly kind: "tab" })
  | (PieceOrigin<Style> & {
      readonly kind: "object";
      readonly width: number;
      readonly payload: Payload;
    });

export interface PieceGroup<Style, Payload> {
  readonly pieces: Piece<Style, Payload>[];
  /** The run whose line feed the group follows. */
  readonly lineFeedRun?: number;
  /** The break run that ends the group. */
  endBreakRun?: number;
  /** Text runs that begin in this group, and before which piece. */
  readonly textRuns: { readonly run: number; readonly at: number }[];
}

export function cutIntoGroups<Style, Payload>(
  runs: readonly TextBodyRun<Style, Payload>[],
): PieceGroup<Style, Payload>[] {
  let group: PieceGroup<Style, Payload> = { pieces: [], textRuns: [] };
  const groups = [group];
  const startGroup = (lineFeedRun?: number) => {
    group = { pieces: [], textRuns: [], ...(lineFeedRun !== undefined && { lineFeedRun }) };
    groups.push(group);
  };
  // Behind a display object a line begins only when something stands on it.
  let isClosed = false;
  runs.forEach((run, index) => {
    if (isClosed) startGroup();
    isClosed = false;
    if (run.type === "break") {
      group.endBreakRun = index;
      startGroup();
    } else if (run.type === "object") {
      if (run.display && run.display !== "ends" && group.pieces.length > 0) startGroup();
      const { style, width, payload } = run;
      group.pieces.push({ kind: "object", style, width, payload, run: index });
      isClosed = run.display === true || run.display === "ends";
    } else {
      group.textRuns.push({ run: index, at: group.pieces.length });
      // An empty run gives its line a height.
      for (const cluster of run.text === "" ? [""] : graphemeClusters(run.text)) {
        if (cluster === "\n" || cluster === "\r\n") startGroup(index);
        else if (cluster === "\t") group.pieces.push({ kind: "tab", style: run.style, run: index });
        else if (cluster !== "\r") group.pieces.push(textPiece(cluster, run.style, index));
      }
    }
  });
  return groups;
}

function textPiece<Style>(text: string, style: Style, run: number): RunPiece<Style> {
  const isWide = text !== "" && isBreakAnywhereCharacter(text.codePointAt(0)!);
  return { kind: "text", text, style, run, isSpace: text === " ", isWide };
}
