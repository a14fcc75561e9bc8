/*
 * Shows a sent answer as a small pill that unfolds into the full list of its fields. The pill's
 * line is made from the first few answers, while the list is drawn from every field, also those
 * that the summary leaves out. Both hang on one fold state: it decides whether the list is drawn
 * and goes to the arrow as well.
 */
import type { UiSubmission } from "@orvane/protocol/records/messages";
import { Check } from "lucide-react";
import { FoldArrow, useFold } from "../design/fold.tsx";
import { useThreadsText } from "./node-env.ts";

/** The answer to a card, as the message that it was sent in. */
export function UiSubmittedChip({ submission }: { readonly submission: UiSubmission }) {
  const text = useThreadsText();
  const { open, id, button } = useFold();
  const { fields, label } = submission;
  // Empty answers and a bare "✗" say nothing in a summary: "", "✗", "Ann", "Rome", "Oslo" reads
  // "Ann · Rome".
  const values = fields.map(({ value }) => value).filter((value) => value && value !== "✗");
  // With no value left the join is an empty string, so the label stands in, or else the dash.
  const summary = values.slice(0, 2).join(" · ") || label || "—";
  return (
    <div className="flex min-w-0 flex-col items-end gap-1.5 text-ui">
      <button
        {...button}
        className="flex h-8 max-w-full items-center gap-1.5 rounded-full bg-bubble px-3"
      >
        <Check className="size-4 shrink-0 text-success" />
        <span className="truncate">{text("ui_submitted_chip", { summary })}</span>
        <FoldArrow open={open} className="size-3.5 text-muted-foreground" />
      </button>
      {open && (
        <dl id={id} className="w-80 max-w-full divide-y rounded-xl border bg-card px-3">
          {fields.map((field, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a field is its place
            <div key={index} className="flex gap-3 py-2">
              <dt className="w-28 shrink-0 break-words text-muted-foreground">{field.label}</dt>
              <dd className="min-w-0 break-words">{field.value || "—"}</dd>
            </div>
          ))}
        </dl>
      )}
    </div>
  );
}
