import type { ComponentProps } from "react";
import { mergeClassNames } from "./class-names.ts";

/** Stands where content is still on its way; the caller gives its size. */
export function Skeleton({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="skeleton"
      className={mergeClassNames("animate-pulse rounded-md bg-accent", className)}
      {...props}
    />
  );
}
