import type { ComponentProps } from "react";
import { mergeClassNames } from "./class-names.ts";

/** A table of settings. Where it is wider than its place it scrolls, and nothing else does. */
export function TableContainer({ className, ...props }: ComponentProps<"table">) {
  return (
    <div data-slot="table-container" className="relative w-full overflow-x-auto">
      <table
        data-slot="table"
        className={mergeClassNames(
          "w-full text-ui [&_tbody_tr:last-child]:border-0 [&_td]:py-2.5 [&_td]:pr-3 [&_th]:whitespace-nowrap [&_th]:py-2 [&_th]:pr-3 [&_th]:font-medium [&_thead]:text-left [&_thead]:text-muted-foreground [&_thead]:text-xs [&_tr]:border-b",
          className,
        )}
        {...props}
      />
    </div>
  );
}

/** An empty one names no column: to screen readers it is a cell like the others. */
export function ColumnHeading(props: ComponentProps<"th">) {
  return <th role={props.children ? undefined : "cell"} {...props} />;
}
