/*
 * Draws the heading cell of a table as a ColumnHeading, where props passed in replace the
 * defaults, className included.
 */
import type { ComponentProps } from "react";
import { ColumnHeading } from "../design/table.tsx";

export function TableHeading({
  node: _node,
  ...heading
}: ComponentProps<"th"> & { readonly node?: unknown }) {
  return (
    <ColumnHeading
      className="whitespace-nowrap text-start font-semibold"
      data-streamdown="table-header-cell"
      {...heading}
    />
  );
}
