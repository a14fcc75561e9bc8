/*
 * Stacks a label above a control: a real label element where htmlFor names the control's id,
 * otherwise a span that looks the same but points at nothing.
 */
import type { ReactNode } from "react";

interface FieldProps {
  readonly label: string;
  /** Absent for controls that say their label themselves. */
  readonly htmlFor?: string;
  readonly children: ReactNode;
}

export function Field({ label, htmlFor, children }: FieldProps) {
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      {htmlFor ? (
        <label htmlFor={htmlFor} className="font-medium">
          {label}
        </label>
      ) : (
        <span className="font-medium">{label}</span>
      )}
      {children}
    </div>
  );
}
