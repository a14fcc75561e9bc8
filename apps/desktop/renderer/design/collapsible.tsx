// A region that unfolds.

import { type ReactNode, useState } from "react";
import { mergeClassNames } from "./class-names.ts";

interface CollapsibleProps {
  readonly open: boolean;
  readonly id?: string;
  /** The content is made when it is first shown. */
  readonly lazy?: boolean;
  readonly children: ReactNode;
}

export function Collapsible({ open, id, lazy = false, children }: CollapsibleProps) {
  const [isMade, setIsMade] = useState(open || !lazy);
  if (open && !isMade) setIsMade(true);
  return (
    <div
      id={id}
      aria-hidden={!open || undefined}
      inert={!open}
      className={mergeClassNames(
        "flow-root [interpolate-size:allow-keywords]",
        // What lies around the edges, such as the ring of the focus, shows once all is unfolded.
        open
          ? "[transition:height_200ms_var(--ease-out),opacity_200ms_var(--ease-out),overflow_200ms_step-end_allow-discrete]"
          : "h-0 overflow-hidden opacity-0 transition-[height,opacity] duration-200 ease-out",
      )}
    >
      <div
        className={mergeClassNames(
          "transition-[translate] duration-200 ease-out",
          !open && "-translate-y-1",
        )}
      >
        {isMade && children}
      </div>
    </div>
  );
}
