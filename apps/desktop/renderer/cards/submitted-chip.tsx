import { ChevronRight, ListChecks } from "lucide-react";
import type { UiSubmission } from "../../shared/records/messages.ts";

export function UiSubmittedChip({ submission }: { readonly submission: UiSubmission }) {
  const { fields, label } = submission;
  const values = fields.map(({ value }) => value.trim()).filter((value) => value && value !== "✗");
  return (
    <details className="group/chip min-w-0 rounded-2xl rounded-br-md bg-bubble px-3.5 py-2 text-ui">
      <summary className="flex cursor-default list-none items-center gap-2">
        <ListChecks className="size-4 shrink-0 text-link" />
        <span className="truncate">{values.slice(0, 2).join(" · ") || label || "—"}</span>
        <ChevronRight className="size-3.5 shrink-0 text-muted-foreground transition-transform group-open/chip:rotate-90" />
      </summary>
      <dl className="mt-2 grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
        {fields.map((field) => (
          <div key={field.label} className="contents">
            <dt className="text-muted-foreground">{field.label}</dt>
            <dd className="break-words">{field.value}</dd>
          </div>
        ))}
      </dl>
    </details>
  );
}
