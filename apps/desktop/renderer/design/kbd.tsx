import type { ComponentProps } from "react";
import { mergeClassNames } from "./class-names.ts";

interface KbdProps extends ComponentProps<"kbd"> {
  readonly keys: string;
}

/** A key or chord as a small chip. */
export function Kbd({ keys, className, ...props }: KbdProps) {
  return (
    <kbd
      className={mergeClassNames(
        "inline-flex h-4.5 min-w-4.5 items-center justify-center rounded-[5px] bg-accent px-1 font-sans text-[11px] text-muted-foreground",
        className,
      )}
      {...props}
    >
      {keys}
    </kbd>
  );
}
