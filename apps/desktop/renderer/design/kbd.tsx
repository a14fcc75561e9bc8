import type { ComponentProps } from "react";
import { mergeClassNames } from "./class-names.ts";

/** A key or chord as a small chip. On a tooltip it takes the tooltip's colours. */
export function Kbd({ className, ...props }: ComponentProps<"kbd">) {
  return (
    <kbd
      data-slot="kbd"
      className={mergeClassNames(
        "inline-flex h-4.5 min-w-4.5 shrink-0 select-none items-center justify-center rounded-[5px] border bg-muted px-1 font-medium font-sans text-[0.6875rem] text-muted-foreground tabular-nums in-data-[slot=tooltip-content]:border-0 in-data-[slot=tooltip-content]:bg-background/16 in-data-[slot=tooltip-content]:px-1.25 in-data-[slot=tooltip-content]:text-background/88",
        className,
      )}
      {...props}
    />
  );
}
