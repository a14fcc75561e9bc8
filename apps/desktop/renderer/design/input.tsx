/*
 * Three form fields share one set of classes, and each adds its own height and padding. A caller's
 * className is merged last, and other props are spread after the defaults, so that callers can
 * replace even data-slot.
 */
import type { ComponentProps } from "react";
import { mergeClassNames } from "./class-names.ts";

const fieldLook =
  "w-full rounded-lg border border-input bg-background text-ui outline-none placeholder:text-faint-foreground focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring/30 disabled:cursor-not-allowed disabled:opacity-50 [&[readonly]]:bg-muted aria-invalid:border-destructive aria-invalid:ring-destructive/30";

export function Input({ className, ...props }: ComponentProps<"input">) {
  return (
    <input
      data-slot="input"
      className={mergeClassNames(fieldLook, "h-9 px-3", className)}
      {...props}
    />
  );
}

/**
 * Grows with its text from min-h-16 on, as field-sizing-content measures the content.
 */
export function Textarea({ className, ...props }: ComponentProps<"textarea">) {
  return (
    <textarea
      data-slot="textarea"
      className={mergeClassNames(
        fieldLook,
        "field-sizing-content min-h-16 px-3 py-2 text-sm",
        className,
      )}
      {...props}
    />
  );
}

interface BodyTextareaProps extends ComponentProps<"textarea"> {
  readonly invalid?: boolean;
}

/**
 * Keeps the height that rows gives it. A false invalid becomes undefined, so that no aria-invalid
 * attribute is written.
 */
export function BodyTextarea({
  invalid = false,
  rows = 3,
  className,
  ...props
}: BodyTextareaProps) {
  return (
    <textarea
      data-slot="textarea"
      rows={rows}
      aria-invalid={invalid || undefined}
      className={mergeClassNames(fieldLook, "resize-none px-3 py-2 text-prose", className)}
      {...props}
    />
  );
}
