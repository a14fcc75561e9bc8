/*
 * Two building blocks for settings: a row with a label beside its control, and a choice of one
 * value drawn as joined segments. Neither holds state, so the caller passes the current value and
 * has to store what onChange reports.
 */
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";

interface LabeledControlRowProps {
  readonly label: ReactNode;
  readonly hint?: string;
  readonly children: ReactNode;
}

/**
 * The hint is drawn only if it has text, so an empty string leaves no second line. The label side
 * may shrink, which keeps long text from pushing the control out.
 */
export function LabeledControlRow({ label, hint, children }: LabeledControlRowProps) {
  return (
    <div className="flex items-center justify-between gap-4 px-3.5 py-2.5">
      <div className="min-w-0">
        <div className="font-medium">{label}</div>
        {hint && <div className="text-muted-foreground text-xs">{hint}</div>}
      </div>
      {children}
    </div>
  );
}

/**
 * T ties value, options and onChange to the same set of strings, so a caller with "a" | "b" can't
 * be handed another value.
 */
interface SegmentedRadioProps<T extends string> {
  readonly label: string;
  readonly value: T;
  readonly disabled?: boolean;
  readonly onChange: (value: T) => void;
  readonly options: readonly {
    readonly value: T;
    readonly label: string;
    readonly Icon?: LucideIcon;
  }[];
}

/**
 * The segment whose value equals the current one is marked as checked; if none matches, none is.
 * Values also serve as React keys and so must differ within options. Clicking the checked segment
 * calls onChange again with the same value.
 */
export function SegmentedRadio<T extends string>({
  label,
  value,
  disabled = false,
  onChange,
  options,
}: SegmentedRadioProps<T>) {
  return (
    <div
      role="radiogroup"
      aria-label={label}
      className={mergeClassNames(
        "inline-flex h-8 shrink-0 gap-0.5 rounded-lg bg-muted p-0.5",
        disabled && "opacity-50",
      )}
    >
      {options.map(({ value: own, label: text, Icon }) => (
        // biome-ignore lint/a11y/useSemanticElements: a segment with an icon
        <button
          key={own}
          type="button"
          role="radio"
          aria-checked={own === value}
          disabled={disabled}
          onClick={() => onChange(own)}
          className={mergeClassNames(
            "inline-flex items-center gap-1.5 rounded-md px-2.5 text-ui",
            own === value
              ? "bg-segmented-thumb text-foreground shadow-thumb dark:shadow-none"
              : "text-muted-foreground enabled:hover:text-foreground",
          )}
        >
          {Icon && <Icon className="size-3.5" />}
          {text}
        </button>
      ))}
    </div>
  );
}
