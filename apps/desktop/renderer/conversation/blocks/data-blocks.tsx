// Numbers, steps and decisions inside an agent's message.

import type { MessageBlock } from "@orvane/protocol/records/messages";
import {
  ArrowDown,
  ArrowRight,
  ArrowUp,
  Check,
  Circle,
  CircleAlert,
  CircleCheck,
  CircleStop,
  CircleX,
  Image,
  LoaderCircle,
  X,
} from "lucide-react";
import { useState } from "react";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { ColumnHeading } from "../../design/table.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { renderInlineMarkdown } from "./inline-markdown.tsx";
import { signOf } from "./message-markdown.ts";
import { MiniBarChart, Sparkline } from "./mini-charts.tsx";

/**
 * Picks from the union the member with this type, so that BlockOf<"table"> has headers and rows
 * without a cast. Each view below takes its block in this form.
 */
export type BlockOf<Type extends MessageBlock["type"]> = Extract<
  MessageBlock,
  { readonly type: Type }
>;

export const smallCaps =
  "font-medium text-[0.6875rem] text-muted-foreground uppercase tracking-wide";
/**
 * The hidden overflow clips what lies inside to the round corners, such as the tinted heading row
 * of a table. Content that may be too wide therefore needs a scrolling box of its own.
 */
export const frame = "overflow-hidden rounded-xl border bg-card";

/** A number, with whatever it is counted in. */
function isAmount(text: string): boolean {
  // Up to three signs may stand before the number and up to three behind it: "$1,234.50", "-5%"
  // and "12 ms" pass, "12 items" doesn't, as its word is too long. An empty text fails for want of
  // a digit. Looking at no more than 40 letters keeps the test short for long cells.
  return /^[^\d\s]{0,3}\s?\d[\d.,\s]*[^\d\s]{0,3}$/.test(text.slice(0, 40).trim());
}

export function TableBlockView({ block }: { readonly block: BlockOf<"table"> }) {
  const { headers, rows, emphasizeColumn, caption } = block;
  // Columns count from 0. Without an emphasizeColumn no column matches, and the false that results
  // adds no class.
  const emphasis = (column: number) =>
    column === emphasizeColumn && "font-semibold text-foreground";
  // One cell that is no amount, such as "n/a", sets the whole column to the start, and so does a
  // row too short to reach it. A table without rows passes the test for all columns, so its
  // headings stand at the end. Cells beyond the last heading get no alignment.
  const alignment = headers.map((_, column) =>
    rows.every((row) => isAmount(row[column] ?? "")) ? "text-end tabular-nums" : "text-start",
  );
  // The figure clips, so the box inside it does the scrolling sideways. Each cell's text is
  // isolated by bdi, so that its direction of writing can't reorder what stands around it.
  return (
    <figure dir="auto" className={frame}>
      <div className="overflow-x-auto">
        <table className="w-full border-collapse text-ui">
          <thead>
            <tr className="border-b bg-muted/50">
              {headers.map((header, column) => (
                <ColumnHeading
                  // biome-ignore lint/suspicious/noArrayIndexKey: two columns may have one name
                  key={column}
                  className={mergeClassNames(
                    smallCaps,
                    "px-3 py-2",
                    alignment[column],
                    emphasis(column),
                  )}
                >
                  {header}
                </ColumnHeading>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows have no name of their own
              <tr key={index} className="border-b last:border-0 hover:bg-muted/60">
                {row.map((cell, column) => (
                  <td
                    // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its column
                    key={column}
                    className={mergeClassNames(
                      "px-3 py-2",
                      column === 0 && "font-medium",
                      alignment[column],
                      emphasis(column),
                    )}
                  >
                    <bdi>{cell}</bdi>
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      {caption && (
        <figcaption className={mergeClassNames(smallCaps, "border-t px-3 py-2")}>
          {caption}
        </figcaption>
      )}
    </figure>
  );
}

const trends = { up: ArrowUp, down: ArrowDown, flat: ArrowRight };
/**
 * The default adds no colour, which leaves the number in that of the card and the change below it
 * muted.
 */
const metricTones = { warn: "text-warning", good: "text-link", default: undefined };

export function MetricBlockView({ block }: { readonly block: BlockOf<"metric"> }) {
  const { formatNumber } = useI18n();
  // In two columns, an odd last item fills its row: of five, the fifth is as wide as two. Three
  // items get three columns once there is room, and other counts get four on a still wider place;
  // there the last item goes back to one column, or it would break the row.
  return (
    <div
      className={mergeClassNames(
        "grid grid-cols-2 gap-2",
        block.items.length % 2 === 1 && "*:last:col-span-2",
        block.items.length === 3
          ? "@sm:grid-cols-3 @sm:*:last:col-span-1"
          : "@2xl:grid-cols-4 @2xl:*:last:col-span-1",
      )}
    >
      {block.items.map(({ label, value, trend, deltaPct, tone = "default" }, index) => {
        // A capital letter is needed for JSX to take it as a component. It is undefined when the
        // item has no trend.
        const Trend = trend && trends[trend];
        // The change needs both a trend and a number; testing the type lets a change of 0 through,
        // which a test for truth would drop. The arrow shows the direction to the eye, so the
        // visible number goes without the sign from signOf. Screen readers get the signed text
        // instead, which is kept out of a selection so that the number isn't copied twice.
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: two numbers may have one name
          <div key={index} dir="auto" className={mergeClassNames(frame, "px-3 py-2.5")}>
            <div className={mergeClassNames(smallCaps, "truncate")}>{label}</div>
            <div
              className={mergeClassNames(
                "mt-1 font-semibold text-xl tabular-nums",
                metricTones[tone],
              )}
            >
              <bdi>{value}</bdi>
            </div>
            {Trend && typeof deltaPct === "number" && (
              <div
                className={mergeClassNames(
                  "mt-0.5 flex items-center gap-1 text-muted-foreground text-xs",
                  metricTones[tone],
                )}
              >
                <Trend className="size-3" />
                <bdi aria-hidden="true">{formatNumber(deltaPct)}%</bdi>
                <span className="sr-only select-none">
                  {`${signOf(trend, deltaPct)}${formatNumber(deltaPct)}%`}
                </span>
              </div>
            )}
          </div>
        );
      })}
    </div>
  );
}

const chartTones = {
  primary: "var(--color-primary)",
  amber: "var(--color-warning)",
  destructive: "var(--color-destructive)",
};

export function ChartBlockView({ block }: { readonly block: BlockOf<"chart"> }) {
  const { kind, label, valueLabel, data, labels, tone = "primary" } = block;
  // The default above covers a tone that is left out; this covers one that the table doesn't know,
  // which would otherwise leave the chart without a colour.
  const color = chartTones[tone] ?? chartTones.primary;
  // Whatever isn't a sparkline is drawn as bars, and just the bars receive the labels. The value
  // in the heading has the colour of the chart.
  return (
    <div className={mergeClassNames(frame, "p-3")}>
      <div className="mb-3 flex items-baseline justify-between gap-3">
        <span dir="auto" className={smallCaps}>
          {label}
        </span>
        {valueLabel && (
          <span className="font-semibold text-sm tabular-nums" style={{ color }}>
            {valueLabel}
          </span>
        )}
      </div>
      {kind === "sparkline" ? (
        <Sparkline data={data} color={color} height={48} />
      ) : (
        <MiniBarChart data={data} color={color} labels={labels} />
      )}
    </div>
  );
}

/**
 * Made once and shared by all steps, which works because the elements hold nothing of a single
 * step. The keys are the values of a step's status.
 */
const stepMarks = {
  done: <CircleCheck className="size-4 text-link" />,
  running: <LoaderCircle className="size-4 animate-spin text-link" />,
  pending: <Circle className="size-4 text-faint-foreground opacity-60" />,
  failed: <CircleX className="size-4 text-destructive" />,
  stopped: <CircleStop className="size-4 text-muted-foreground" />,
};

export function StepsBlockView({ block }: { readonly block: BlockOf<"steps"> }) {
  const { t } = useI18n();
  // Failed and stopped steps are also named in words, and their status is part of the
  // translation's key, so a new one of these needs a text of its own. A time of 1234 ms reads
  // "1.23s", and one of 0 is still shown, as "0.00s". Texts marked plain skip the Markdown, so
  // that their signs stay as written.
  return (
    <div className={frame}>
      {block.title && (
        <div dir="auto" className={mergeClassNames(smallCaps, "border-b px-3 py-2")}>
          {block.title}
        </div>
      )}
      <ol className="divide-y">
        {block.items.map(({ status, text, plain, durationMs }, index) => (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
            key={index}
            className={mergeClassNames(
              "flex items-center gap-2.5 px-3 py-2 [&>svg]:shrink-0",
              status === "pending" && "text-muted-foreground",
              status === "done" && "opacity-85",
            )}
          >
            {stepMarks[status]}
            <span dir="auto" className="min-w-0 grow truncate">
              {plain ? text : renderInlineMarkdown(text)}
            </span>
            {(status === "failed" || status === "stopped") && (
              <span className="shrink-0 text-muted-foreground text-xs">
                {t(`desktop.conversation.step_${status}`)}
              </span>
            )}
            {typeof durationMs === "number" && (
              <span className="font-mono text-muted-foreground text-xs">
                {(durationMs / 1000).toFixed(2)}s
              </span>
            )}
          </li>
        ))}
      </ol>
    </div>
  );
}

export function ApprovalBlockView({ block }: { readonly block: BlockOf<"approval"> }) {
  const { t } = useI18n();
  const [choice, setChoice] = useState<"primary" | "secondary">();
  const { title, rationale, primary, secondary } = block;
  // The names of the choices are also the names of the block's fields, so block[choice] gives the
  // label of the button that was pressed. The choice lives in this component: once it is made,
  // this line replaces the question, and mounting the block anew brings the question back.
  if (choice) {
    return (
      <p className="flex items-center gap-1.5 text-muted-foreground text-ui [&_svg]:size-4">
        {choice === "primary" ? <Check /> : <X />}
        {block[choice]} · {t("settings.threads.just_now")}
      </p>
    );
  }
  // The labels come with the message and can be long, so the buttons may shrink, wrap their text
  // and grow in height.
  return (
    <div className="flex max-w-[500px] gap-3 rounded-xl bg-warning-soft px-4 py-3">
      <CircleAlert className="mt-0.5 size-4 shrink-0 text-warning" />
      <div className="min-w-0">
        <div dir="auto" className="font-medium">
          {title}
        </div>
        {rationale && (
          <p dir="auto" className="mt-1 text-muted-foreground">
            {rationale}
          </p>
        )}
        <div className="mt-3 flex flex-wrap gap-2 *:h-auto *:min-h-7 *:shrink *:whitespace-normal *:py-1 *:text-start">
          <Button size="sm" onClick={() => setChoice("primary")}>
            <Check /> {primary}
          </Button>
          <Button size="sm" variant="outline" onClick={() => setChoice("secondary")}>
            <X /> {secondary}
          </Button>
        </div>
      </div>
    </div>
  );
}

/**
 * The class names are written out in full because Tailwind finds them by reading the source; names
 * put together from a colour at run time would get no styles.
 */
const tints = {
  slate: "from-slate-200 to-slate-400 dark:from-slate-700 dark:to-slate-900",
  sky: "from-sky-200 to-sky-400 dark:from-sky-800 dark:to-sky-950",
  amber: "from-amber-200 to-amber-400 dark:from-amber-800 dark:to-amber-950",
  violet: "from-violet-200 to-violet-400 dark:from-violet-800 dark:to-violet-950",
};

export function ImageBlockView({ block }: { readonly block: BlockOf<"image"> }) {
  const { width, height, alt, caption, tint = "slate" } = block;
  // The drawing is made of plain elements in a box with the proportions of the image: 1600 by 900
  // in a place 400 pixels wide is 225 high. The ratio is an inline style since it is known only at
  // run time. An unknown tint falls back to slate, and the sketch is hidden from screen readers,
  // which still get the alt text from the caption.
  return (
    <figure className={frame}>
      <div
        className={mergeClassNames(
          "relative flex items-center justify-center bg-linear-to-br",
          tints[tint] ?? tints.slate,
        )}
        style={{ aspectRatio: `${width} / ${height}` }}
      >
        <div
          aria-hidden="true"
          className="w-1/2 rounded-lg border border-foreground/20 p-2 opacity-50"
        >
          <div className="flex gap-1">
            {["a", "b", "c"].map((dot) => (
              <i key={dot} className="size-1.5 rounded-full bg-foreground/40" />
            ))}
          </div>
          <div className="my-2 h-1.5 w-1/2 rounded bg-foreground/30" />
          <div className="grid grid-cols-3 gap-1.5">
            {["a", "b", "c"].map((tile) => (
              <i
                key={tile}
                className={mergeClassNames(
                  "h-6 rounded bg-foreground/20",
                  tile === "b" && "outline outline-foreground/50",
                )}
              />
            ))}
          </div>
        </div>
        <span className="absolute top-2 right-2 flex items-center gap-1 rounded-md bg-background/80 px-1.5 py-0.5 font-mono text-[0.6875rem]">
          <Image className="size-3" /> {width}×{height}
        </span>
      </div>
      <figcaption dir="auto" className="px-3 py-2">
        <div className="truncate">{alt}</div>
        {caption && <div className="font-mono text-muted-foreground text-xs">{caption}</div>}
      </figcaption>
    </figure>
  );
}
