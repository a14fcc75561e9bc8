// In which direction the lines around a text run, and what stands upright among them. Pages,
// cells and text boxes say it; text is laid out lying all the same, and turned afterwards.

import type { Affine } from "@orvane/core/canvas/affine";
import { getOrMake } from "@orvane/core/get-or-make";
import type { TextEnvironment } from "../text/runs/text-environment.ts";
import type { SectionLayout } from "./section-layout.ts";

/** A cell or a text box that turns its text a quarter. Pictures stand upright in it. */
export interface TurnedLines {
  readonly holder: "cell" | "box";
  readonly run: "down" | "up";
  /** East Asian letters stand upright, too. */
  readonly lettersStand: boolean;
  /** So do formulas, in a box that stacks its letters. */
  readonly formulasStand: boolean;
}

const known = new Map<string, TurnedLines>();

/** The same record each time: what was laid out between such lines is found again by it. */
export function turnedLines(holder: TurnedLines["holder"], direction: string): TurnedLines {
  const key = `${holder} ${direction}`;
  return getOrMake(known, key, () => ({
    holder,
    run: direction === "vert270" ? "up" : "down",
    lettersStand: direction !== "vert" && direction !== "vert270",
    formulasStand: direction.startsWith("wordArt"),
  }));
}

/** Lines that run up the page are set like any others, and only turned. */
export function linesOfPage({ vertical }: SectionLayout): Partial<TextEnvironment> {
  if (!vertical) return {};
  const { writingMode } = vertical;
  if (writingMode === "sideways-lr") return picturesAmong("up");
  return {
    ...picturesAmong("down"),
    pageWritingMode: writingMode,
    verticalPageFrame: true,
    verticalCJK: true,
  };
}

export function linesInside({
  holder,
  run,
  lettersStand,
  formulasStand,
}: TurnedLines): Partial<TextEnvironment> {
  if (holder === "cell") return { ...picturesAmong(run), verticalCJK: lettersStand };
  return {
    ...picturesAmong(run),
    verticalFrameLines: lettersStand ? "upright" : "rotated",
    ...(formulasStand && { formulasStand }),
    nonHorizontalContainerFlow: true,
  };
}

/** Leads from the lying text to where its objects are placed. */
export function standUpAmong({ run }: TurnedLines): Affine {
  return run === "up"
    ? { a: 0, b: -1, c: 1, d: 0, e: 0, f: 0 }
    : { a: 0, b: 1, c: -1, d: 0, e: 0, f: 0 };
}

function picturesAmong(run: TurnedLines["run"]) {
  return {
    uprightResourceOrientation:
      run === "up" ? "upright-physical-counter-clockwise" : "upright-physical",
  } as const;
}
