// A text that somebody has to agree to, in a box of limited height that says how much of it is
// out of sight.

import { type ReactNode, useRef } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import type { NamespacedText } from "../../i18n/provider.tsx";
import { useLinesBelow } from "../lines-below.ts";
import type { GapWords } from "../visible-gaps.ts";

type ApprovalText = NamespacedText<"settings.computers.approval">;

export const gapWords = (text: ApprovalText): GapWords => ({
  emptyLines: (count) => text("empty_lines", { count }),
  blanks: (count) => text("blanks", { count }),
});

interface LongBoxProps {
  readonly text: ApprovalText;
  readonly className: string;
  readonly children: ReactNode;
}

export function LongBox({ text, className, children }: LongBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  const { lines, look } = useLinesBelow(box);
  return (
    <>
      <div
        ref={box}
        tabIndex={lines > 0 ? 0 : undefined}
        onScroll={look}
        className={mergeClassNames("overflow-y-auto", className)}
      >
        <div>{children}</div>
      </div>
      {lines > 0 && (
        <p className="px-3 font-sans text-warning text-xs">
          {text("write_more_lines", { count: lines })}
        </p>
      )}
    </>
  );
}
