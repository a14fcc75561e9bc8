import { type ReactNode, useEffect, useRef } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { attachHoverBarPlacement } from "./hover-placement.ts";

export const hoverBar = mergeClassNames(
  "pointer-events-none flex items-center gap-0.5 rounded-lg bg-popover p-0.5 opacity-0 shadow-float ring-1 ring-border in-data-key-active:invisible",
  "group-hover/row:pointer-events-auto group-hover/row:opacity-100 has-focus-visible:pointer-events-auto has-focus-visible:opacity-100 has-data-popup-open:pointer-events-auto has-data-popup-open:opacity-100",
);

interface MessageHoverRailProps {
  readonly size: "wide" | "narrow";
  /** Only keeps the room, so that all texts are equally wide. */
  readonly spacerOnly?: boolean;
  readonly children?: ReactNode;
}

/** The column beside a group's messages where their actions appear. */
export function MessageHoverRail({ size, spacerOnly = false, children }: MessageHoverRailProps) {
  const rail = useRef<HTMLDivElement>(null);
  const bar = useRef<HTMLDivElement>(null);
  const isEmpty = spacerOnly || !children;
  useEffect(() => {
    const row = rail.current?.closest<HTMLElement>("[data-message-id]");
    if (isEmpty || !rail.current || !bar.current || !row) return undefined;
    return attachHoverBarPlacement(rail.current, bar.current, row);
  }, [isEmpty]);
  return (
    <div
      ref={rail}
      data-selection-ignore=""
      className={mergeClassNames(
        "w-0 shrink-0 select-none",
        size === "wide" ? "@lg:w-24" : "@sm:w-17",
      )}
    >
      {!isEmpty && (
        <div
          ref={bar}
          className={mergeClassNames(
            hoverBar,
            "absolute right-0 z-10",
            // Where there is no room for the column, it lies over the text: there where lines end.
            size === "wide"
              ? "@max-lg:right-to-left:right-auto @max-lg:right-to-left:left-11"
              : "@max-sm:right-to-left:right-auto @max-sm:right-to-left:left-11",
          )}
        >
          {children}
        </div>
      )}
    </div>
  );
}
