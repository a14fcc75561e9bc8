// A scrolling list in titled sections, however long: rows of one height, drawn where
// they are in sight.

import { type ReactNode, useRef } from "react";
import { mergeClassNames } from "./class-names.ts";
import { useLinesInSight } from "./lines-in-sight.ts";

const TITLE_HEIGHT = 28;

interface RowSection<Row> {
  readonly key: string;
  readonly title: ReactNode;
  readonly rows: readonly Row[];
}

interface SectionsInSightProps<Row> {
  readonly sections: readonly RowSection<Row>[];
  /** The height at the usual size of text. What is drawn has it in rem. */
  readonly rowHeight: number;
  readonly drawRow: (row: Row) => ReactNode;
  readonly className?: string;
}

/** Sections without rows don't show. */
export function SectionsInSight<Row>({
  sections,
  rowHeight,
  drawRow,
  className,
}: SectionsInSightProps<Row>) {
  const frame = useRef<HTMLDivElement>(null);
  const shown = sections.filter(({ rows }) => rows.length > 0);
  const sizes = shown.map(({ rows }) => ({ lines: rows.length, titleHeight: TITLE_HEIGHT }));
  const { look, toDraw, holder } = useLinesInSight(frame, sizes, rowHeight);
  return (
    <div
      ref={frame}
      onScroll={look}
      className={mergeClassNames("relative min-h-0 overflow-y-auto", className)}
    >
      {shown.map(({ key, title, rows }, at) => (
        <section key={key}>
          <h3 className="flex h-7 items-center justify-between px-2 font-normal text-muted-foreground text-xs">
            {title}
          </h3>
          <div style={holder(at)}>{rows.slice(...toDraw(at)).map(drawRow)}</div>
        </section>
      ))}
    </div>
  );
}
