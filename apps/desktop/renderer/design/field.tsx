import type { ReactNode } from "react";
import { mergeClassNames } from "./class-names.ts";

interface FieldProps {
  readonly label: string;
  /** Absent for controls that say their label themselves. */
  readonly htmlFor?: string;
  /** Stands below the control while nothing is wrong with it. */
  readonly hint?: string;
  /** What is wrong with it. The control names it as "{htmlFor}-problem". */
  readonly problem?: string | undefined;
  readonly children: ReactNode;
}

/** A control of a form, below its label. */
export function Field({ label, htmlFor, hint, problem, children }: FieldProps) {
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
      {problem ? (
        <p id={`${htmlFor}-problem`} role="alert" className="text-destructive text-xs">
          {problem}
        </p>
      ) : (
        hint && <p className="text-muted-foreground text-xs">{hint}</p>
      )}
    </div>
  );
}

interface ProblemProps {
  /** Nothing shows while there is none. */
  readonly text: string | false | null | undefined;
  readonly className?: string;
}

/** What went wrong, said where the person looks. */
export function Problem({ text, className }: ProblemProps) {
  return (
    text && (
      <p role="alert" className={mergeClassNames("text-destructive", className)}>
        {text}
      </p>
    )
  );
}
