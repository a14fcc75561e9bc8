// Figures, tables, timelines and progress in a card.

import { evaluateUiNumber } from "@orvane/protocol/cards/expression/evaluate";
import { asWritten, formatUiNumber } from "@orvane/protocol/cards/expression/values";
import type { UiNodeOf, UiTone } from "@orvane/protocol/cards/spec/nodes";
import { CircleCheck } from "lucide-react";
import { mergeClassNames } from "../../design/class-names.ts";
import { ColumnHeading } from "../../design/table.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { type NodeProps, uiTemplateText } from "../node-env.ts";
import { UI_TONE_TEXT } from "./tones.ts";

/**
 * The value stands in a bdi, so that its own writing direction can't reorder the text around it. A
 * stat without a tone takes the default one.
 */
export function StatNode({ node, env }: NodeProps<"stat">) {
  const text = uiTemplateText(env);
  return (
    <div dir="auto" className="min-w-0">
      <p className="text-muted-foreground text-xs uppercase tracking-wide">{text(node.label)}</p>
      <p
        className={mergeClassNames(
          "font-semibold text-xl tabular-nums",
          UI_TONE_TEXT[node.tone ?? "default"],
        )}
      >
        <bdi>{text(node.value)}</bdi>
      </p>
      {node.hint && <p className="text-muted-foreground text-xs">{text(node.hint)}</p>}
    </div>
  );
}

/**
 * Body cells are aligned one by one, by their own type, while a heading follows its whole column.
 * In a column of 3 and "n/a", the 3 stands at the end, and "n/a" and the heading at the start.
 * Digits in a string count as text and go through the template, not through formatUiNumber.
 */
export function TableNode({ node, env }: NodeProps<"table">) {
  const text = uiTemplateText(env);
  // Headings and cells share this, so that their edges line up. The outer columns drop their outer
  // padding to sit flush with the rest of the card.
  const cell = "px-3 py-1.5 text-start align-top first:ps-0 last:pe-0";
  /** A column of numbers has its heading over them, whichever cells are empty. */
  const isNumeric = (column: number) => {
    // A row that is too short gives an empty list here, which flatMap removes, and empty strings
    // are filtered out after it. So 3, "" and a missing cell leave only 3, and the column is
    // numeric.
    const filled = node.rows.flatMap((row) => row[column] ?? []).filter((value) => value !== "");
    // The length is checked because every() is true for an empty list: a column with nothing in it
    // would count as numbers otherwise.
    return filled.length > 0 && filled.every((value) => typeof value === "number");
  };
  return (
    <div dir="auto" className="overflow-x-auto">
      <table className="w-full border-collapse break-words">
        <thead>
          <tr className="border-b text-muted-foreground text-xs">
            {node.columns.map((column, index) => (
              <ColumnHeading
                // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
                key={index}
                scope="col"
                className={mergeClassNames(
                  cell,
                  "font-medium",
                  isNumeric(index) && "text-end",
                  index === node.highlight && "text-foreground",
                )}
              >
                {text(column)}
              </ColumnHeading>
            ))}
          </tr>
        </thead>
        <tbody>
          {node.rows.map((row, rowIndex) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a row is its place
            <tr key={rowIndex} className="border-b last:border-0">
              {row.map((value, index) => (
                <td
                  // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
                  key={index}
                  className={mergeClassNames(
                    cell,
                    typeof value === "number" && "text-end tabular-nums",
                    index === node.highlight && "bg-primary-soft font-medium",
                  )}
                >
                  <bdi>{typeof value === "number" ? formatUiNumber(value) : text(value)}</bdi>
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * Taken from the node's own type, so that it follows the protocol when the statuses there change.
 */
type TimelineStatus = UiNodeOf<"timeline">["items"][number]["status"];

/**
 * An item that is neither done nor current, one without a status included, gets the plain dot. Dot
 * and margins add up to the size of the check mark, 8 + 4 + 4 = 16 px at the default root size, so
 * the marks stay in one line. The card-coloured ring and background cover the connecting line
 * behind them.
 */
function TimelineMark({ status }: { readonly status: TimelineStatus }) {
  if (status === "done") return <CircleCheck className="size-4 bg-card text-success" />;
  return (
    <span
      className={mergeClassNames(
        "m-1 size-2 rounded-full ring-4 ring-card",
        status === "current" ? "bg-primary outline-2 outline-primary/30" : "bg-input",
      )}
    />
  );
}

/**
 * Each item draws the line to the next one itself: it starts 8 px below the item's top, the middle
 * of its mark, and runs 8 px past its bottom, to the middle of the next mark. The last item has
 * none. Marks have no text, so the status is also written out for screen readers, and kept out of
 * selections.
 */
export function TimelineNode({ node, env }: NodeProps<"timeline">) {
  const { t } = useI18n();
  const text = uiTemplateText(env);
  return (
    <ol dir="auto" className="flex flex-col">
      {node.items.map(({ title, time, detail, status }, index) => (
        <li
          // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place
          key={index}
          className="relative flex gap-3 pb-3 before:absolute before:top-2 before:bottom-[-8px] before:start-[7.5px] before:w-px before:bg-border last:pb-0 last:before:hidden"
        >
          <span className="relative flex size-4 shrink-0 items-center justify-center">
            <TimelineMark status={status} />
          </span>
          <div className="min-w-0 -mt-px">
            <p>
              {status && (
                <span className="sr-only select-none">{t(`desktop.card.timeline_${status}`)} </span>
              )}
              <span
                className={mergeClassNames(
                  "font-medium",
                  status === "upcoming" && "text-muted-foreground",
                )}
              >
                {text(title)}
              </span>
              {time && <span className="ms-2 text-muted-foreground text-xs">{text(time)}</span>}
            </p>
            {detail && <p className="text-muted-foreground">{text(detail)}</p>}
          </div>
        </li>
      ))}
    </ol>
  );
}

/**
 * Being a Record over UiTone, this fails to compile when a tone has no fill. The tones default and
 * info look the same here.
 */
const fills: Readonly<Record<UiTone, string>> = {
  default: "bg-primary",
  info: "bg-primary",
  success: "bg-emerald-500",
  warning: "bg-amber-500",
  danger: "bg-destructive",
};

export function ProgressNode({ node, env }: NodeProps<"progress">) {
  const label = uiTemplateText(env)(node.label);
  // A value that gives no number shows as an empty bar.
  const value = evaluateUiNumber(node.value, env.scope) ?? 0;
  // The || also catches a maximum of 0, which ?? would let through to the division below. With a
  // value of 30 and a maximum of 0, the bar stands at 30 of 100.
  const max = evaluateUiNumber(node.max ?? 100, env.scope) || 100;
  // Kept within 0 and 100, so the bar can't outgrow its track: 3 of 4 gives 75, 5 of 4 gives 100
  // instead of 125, and -1 of 4 gives 0. The written figure, the progressbar's value and the width
  // all come from this one number; only aria-valuenow is rounded to a whole one with Math.round.
  const percent = asWritten(Math.min(100, Math.max(0, (value / max) * 100)));
  return (
    <div dir="auto">
      <div className="mb-1 flex justify-between gap-3">
        <span>{label}</span>
        <span className="shrink-0 text-muted-foreground tabular-nums">
          {formatUiNumber(percent, 0)}%
        </span>
      </div>
      <div
        role="progressbar"
        aria-label={label || undefined}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(percent)}
        className="h-1.5 overflow-hidden rounded-full bg-muted"
      >
        <div
          data-solid=""
          className={mergeClassNames(
            "h-full rounded-full transition-[width] duration-300",
            fills[node.tone ?? "default"],
          )}
          style={{ width: `${percent}%` }}
        />
      </div>
    </div>
  );
}
