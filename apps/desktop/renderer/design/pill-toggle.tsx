/*
 * Draws a round button that is either a toggle by itself or one tab of a row. A role of "tab"
 * among its props decides: then choiceProps gives it the attributes of a tab, otherwise it tells
 * its state by aria-pressed. That state is the caller's, and the button keeps none.
 */
import type { ComponentProps, ReactNode } from "react";
import { mergeClassNames } from "./class-names.ts";
import { CountChip, choiceProps } from "./segmented-control.tsx";

interface PillToggleProps extends ComponentProps<"button"> {
  readonly selected?: boolean;
  /**
   * Matters only while the pill is not selected; the selected colours are the same on both.
   */
  readonly surface?: "header" | "default";
  readonly icon?: ReactNode;
  readonly trailingIcon?: ReactNode;
  /**
   * The chip shows only above zero, so the default of 0 draws none.
   */
  readonly count?: number;
  readonly size?: "sm" | "md";
}

export function PillToggle({
  selected = false,
  surface = "header",
  icon,
  trailingIcon,
  count = 0,
  size = "sm",
  className,
  children,
  ...props
}: PillToggleProps) {
  return (
    <button
      type="button"
      {...(props.role === "tab" ? choiceProps("tablist", selected) : { "aria-pressed": selected })}
      className={mergeClassNames(
        "inline-flex shrink-0 select-none items-center gap-1.5 whitespace-nowrap rounded-full border font-medium transition-[background-color,scale] duration-fast active:scale-98 disabled:opacity-50 [&_svg:not([class*='size-'])]:size-3.5",
        size === "sm" ? "h-7 px-3 text-xs" : "h-8 px-3.5 text-ui",
        selected
          ? "border-primary bg-primary text-primary-foreground"
          : surface === "header"
            ? "border-input bg-card hover:bg-muted"
            : "border-border bg-muted hover:bg-accent",
        className,
      )}
      {...props}
    >
      {icon}
      {children}
      {count > 0 && <CountChip>{count}</CountChip>}
      {trailingIcon}
    </button>
  );
}
