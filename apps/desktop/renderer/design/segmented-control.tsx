import type { ReactNode } from "react";
import { mergeClassNames } from "./class-names.ts";

const sizes = {
  xs: { frame: "h-6.5 p-0.5 text-xs", segment: "px-2.5" },
  sm: { frame: "h-8 p-0.5 text-ui", segment: "px-3" },
  md: { frame: "h-9 p-1 text-sm", segment: "px-3.5" },
} as const;

interface Segment<T extends string> {
  readonly value: T;
  readonly label: ReactNode;
  readonly icon?: ReactNode;
  readonly badge?: string | number;
  readonly disabled?: boolean;
}

interface SegmentedControlProps<T extends string> {
  readonly options: readonly Segment<T>[];
  readonly value: T;
  readonly onValueChange: (value: T) => void;
  readonly surface?: "default" | "header";
  readonly size?: keyof typeof sizes;
  readonly fullWidth?: boolean;
  readonly className?: string;
  readonly "aria-label"?: string;
}

export function SegmentedControl<T extends string>({
  options,
  value,
  onValueChange,
  surface = "default",
  size = "sm",
  fullWidth = false,
  className,
  "aria-label": label,
}: SegmentedControlProps<T>) {
  return (
    <div
      role="tablist"
      aria-label={label}
      className={mergeClassNames(
        "inline-flex shrink-0 items-stretch gap-0.5 rounded-lg",
        surface === "header" ? "bg-accent" : "bg-muted",
        sizes[size].frame,
        fullWidth && "flex w-full",
        className,
      )}
    >
      {options.map((option) => {
        const selected = option.value === value;
        return (
          <button
            key={option.value}
            type="button"
            role="tab"
            aria-selected={selected}
            disabled={option.disabled}
            onClick={() => !selected && onValueChange(option.value)}
            className={mergeClassNames(
              "inline-flex min-w-0 select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-md font-medium transition-colors duration-fast disabled:pointer-events-none disabled:opacity-45 [&_svg:not([class*='size-'])]:size-3.5",
              sizes[size].segment,
              fullWidth && "flex-1",
              selected
                ? "bg-segmented-thumb text-foreground shadow-thumb dark:shadow-none"
                : "text-muted-foreground hover:text-foreground",
            )}
          >
            {option.icon}
            {option.label}
            {option.badge !== undefined && option.badge !== 0 && (
              <CountChip>{option.badge}</CountChip>
            )}
          </button>
        );
      })}
    </div>
  );
}

/** A number beside a label, in the colour of that label. */
export function CountChip({ children }: { readonly children: ReactNode }) {
  return (
    <span className="min-w-4 rounded-full bg-current/12 px-1 text-center text-[10px] leading-4 tabular-nums">
      {children}
    </span>
  );
}
