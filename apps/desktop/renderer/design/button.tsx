/*
 * Draws a native button whose look comes from two tables, one for colours and one for measures.
 * While loading, it puts a spinner before the children and switches itself off.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "./class-names.ts";
import { Spinner } from "./message-status.tsx";

/**
 * default and primary look the same; data-variant still tells them apart.
 */
const variants = {
  default: "bg-primary text-primary-foreground hover:brightness-110",
  primary: "bg-primary text-primary-foreground hover:brightness-110",
  outline: "border border-button-edge bg-background hover:bg-muted",
  ghost: "text-muted-foreground hover:bg-accent hover:text-foreground",
  secondary: "bg-muted text-foreground hover:bg-accent",
  destructive: "bg-destructive-soft text-destructive hover:brightness-95",
  link: "text-link underline-offset-2 hover:underline",
  brand: "bg-brand text-brand-foreground hover:brightness-110",
} as const;

const sizes = {
  sm: "h-7 gap-1.5 rounded-md px-2.5 text-xs",
  default: "h-8 gap-2 rounded-lg px-3 text-ui",
  lg: "h-10 gap-2 rounded-xl px-4 text-sm",
  icon: "size-8 rounded-lg",
  "icon-sm": "size-7 rounded-md",
} as const;

export interface ButtonProps extends ComponentProps<"button"> {
  readonly variant?: keyof typeof variants;
  readonly size?: keyof typeof sizes;
  /** A spinner turns in the button while it works, and it takes no second press. */
  readonly loading?: boolean;
}

export function Button({
  variant = "default",
  size = "default",
  loading = false,
  disabled,
  className,
  children,
  ...props
}: ButtonProps) {
  // The type is "button" since a plain one inside a form would submit it; the spread comes later,
  // so a caller can still ask for "submit". disabled is kept out of the spread, or passing false
  // would undo loading. Icons get 16 pixels unless they carry a size class of their own.
  return (
    <button
      type="button"
      data-slot="button"
      data-variant={variant}
      disabled={disabled || loading}
      className={mergeClassNames(
        "inline-flex shrink-0 select-none items-center justify-center whitespace-nowrap font-medium transition-[background-color,filter,color] duration-100 disabled:opacity-50 [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
        variants[variant],
        sizes[size],
        className,
      )}
      {...props}
    >
      {loading && <Spinner size={14} />}
      {children}
    </button>
  );
}
