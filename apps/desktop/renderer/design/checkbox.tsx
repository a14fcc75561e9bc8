/*
 * Dresses the kit's checkbox: the kit handles the state and marks it in data attributes, and the
 * classes here follow those.
 */
import { Checkbox as Kit } from "@base-ui/react/checkbox";
import { Check } from "lucide-react";
import { type KitProps, mergeClassNames } from "./class-names.ts";

export function Checkbox({ className, ...props }: KitProps<typeof Kit.Root>) {
  // The unseen after layer reaches past the 16 pixels of the box, so that a press near it counts
  // too; controls set close beside it could lose presses to that layer.
  return (
    <Kit.Root
      data-slot="checkbox"
      className={mergeClassNames(
        "relative inline-flex size-4 shrink-0 items-center justify-center rounded border border-strong bg-background transition-colors duration-fast after:absolute after:-inset-x-3 after:-inset-y-2 aria-invalid:border-destructive data-disabled:cursor-not-allowed data-checked:border-primary data-checked:bg-primary data-checked:text-primary-foreground data-disabled:opacity-50 group-has-disabled/field:opacity-50 aria-invalid:ring-2 aria-invalid:ring-destructive/30",
        className,
      )}
      {...props}
    >
      <Kit.Indicator data-slot="checkbox-indicator">
        <Check className="size-3.5" strokeWidth={2.75} />
      </Kit.Indicator>
    </Kit.Root>
  );
}
