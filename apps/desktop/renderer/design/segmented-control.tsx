// One of a few, side by side: views of the same thing as tabs, values of a setting as
// radio buttons. Where the row is too narrow it goes on below.

import type { ComponentProps, ReactNode } from "react";
import { chooseByArrows } from "./arrow-keys.ts";
import { mergeClassNames } from "./class-names.ts";

const sizes = {
  xs: { frame: "p-0.5 text-xs", segment: "min-h-5.5 px-2.5" },
  sm: { frame: "p-0.5 text-ui", segment: "min-h-7 px-3" },
  md: { frame: "p-1 text-sm", segment: "min-h-7 px-3.5" },
} as const;

interface Segment<T extends string> {
  /**
   * Also the key of its button, so no two options may share a value.
   */
  readonly value: T;
  readonly label: ReactNode;
  readonly icon?: ReactNode;
  /**
   * Left out when undefined or the number 0. The text "0" is still drawn.
   */
  readonly badge?: string | number;
  readonly disabled?: boolean;
}

interface SegmentedControlProps<T extends string> {
  readonly role?: "tablist" | "radiogroup";
  readonly options: readonly Segment<T>[];
  readonly value: T;
  readonly onValueChange: (value: T) => void;
  /**
   * Turns off every segment and dims the whole frame, while an option's own flag dims and turns
   * off that segment alone.
   */
  readonly disabled?: boolean;
  readonly surface?: "default" | "header";
  readonly size?: keyof typeof sizes;
  readonly fullWidth?: boolean;
  readonly className?: string;
  readonly "aria-label"?: string;
}

/**
 * Keeps no choice of its own: a click reports the option's value, and the thumb moves once the
 * caller passes it back. The role goes both to the row and to each button, so that a tablist holds
 * tabs and a radiogroup holds radio buttons.
 */
export function SegmentedControl<T extends string>({
  role = "tablist",
  options,
  value,
  onValueChange,
  disabled = false,
  surface = "default",
  size = "sm",
  fullWidth = false,
  className,
  "aria-label": label,
}: SegmentedControlProps<T>) {
  // A value that is none of the options would leave every button with tabIndex -1, and Tab would
  // pass the row by. The first button is the stop then: with options a and b and the value c, a
  // gets 0 and b gets -1, and neither is marked as selected.
  const isKnown = options.some((option) => option.value === value);
  return (
    <ChoiceRow
      role={role}
      aria-label={label}
      className={mergeClassNames(
        "inline-flex max-w-full shrink-0 flex-wrap items-stretch gap-0.5 rounded-lg",
        surface === "header" ? "bg-accent" : "bg-muted",
        sizes[size].frame,
        fullWidth && "flex w-full",
        disabled && "opacity-50",
        className,
      )}
    >
      {options.map((option, at) => {
        // The selected segment can still be pressed, but its click reports nothing, so
        // onValueChange hears only of changes.
        const selected = option.value === value;
        return (
          <button
            key={option.value}
            type="button"
            {...choiceProps(role, selected, isKnown ? selected : at === 0)}
            disabled={disabled || option.disabled}
            onClick={() => !selected && onValueChange(option.value)}
            className={mergeClassNames(
              "inline-flex min-w-0 select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-md font-medium transition-colors duration-fast disabled:pointer-events-none [&_svg:not([class*='size-'])]:size-3.5",
              option.disabled && "opacity-45",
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
    </ChoiceRow>
  );
}

/** What holds choices of any look: one stop for Tab, and arrow keys inside. */
export function ChoiceRow({
  role,
  ...props
}: ComponentProps<"div"> & { readonly role: "tablist" | "radiogroup" }) {
  // biome-ignore lint/a11y/noStaticElementInteractions: its role is one of two that take keys
  return <div role={role} onKeyDown={chooseByArrows} {...props} />;
}

/**
 * The attributes of one choice, matched to the role of the row that holds it. Tab stops at the
 * selected choice unless isTabStop says otherwise; SegmentedControl uses that for an unknown
 * value, and PillToggle leaves it to the default.
 */
export function choiceProps(
  row: "tablist" | "radiogroup",
  selected: boolean,
  isTabStop = selected,
) {
  const tabIndex = isTabStop ? 0 : -1;
  return row === "tablist"
    ? ({ role: "tab", "aria-selected": selected, tabIndex } as const)
    : ({ role: "radio", "aria-checked": selected, tabIndex } as const);
}

/** A number beside a label, in the colour of that label. */
export function CountChip({ children }: { readonly children: ReactNode }) {
  // The background is the current text colour at 12 percent, so the chip follows a label whose
  // colour changes on selection or hover. Digits of one width keep it from jumping as the number
  // changes.
  return (
    <span className="min-w-4 rounded-full bg-current/12 px-1 text-center text-[0.625rem] leading-4 tabular-nums">
      {children}
    </span>
  );
}
