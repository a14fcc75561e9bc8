/*
 * Two switches over the same kit component, which keeps the state and handles keys and pointer,
 * while the code here adds size and look. The first takes a short list of props and passes on just
 * the new state when it changes; the second accepts whatever the kit's root does. In both, the
 * thumb moves by a distance that has to fit the width of the track.
 */
import { Switch as Kit } from "@base-ui/react/switch";
import { type KitProps, mergeClassNames } from "./class-names.ts";

interface ToggleSwitchProps {
  readonly checked?: boolean;
  readonly defaultChecked?: boolean;
  /**
   * Gets the new state alone. It is taken out of the props before they are spread, or it would
   * replace the wrapper that drops the kit's further arguments.
   */
  readonly onCheckedChange?: (checked: boolean) => void;
  readonly disabled?: boolean;
  readonly size?: "sm" | "md";
  readonly id?: string;
  readonly name?: string;
  readonly className?: string;
  readonly "aria-label"?: string;
}

/** The switch of settings. */
export function ToggleSwitch({
  size = "md",
  className,
  onCheckedChange,
  ...props
}: ToggleSwitchProps) {
  // Track, padding and thumb belong together. At 4px a step, `md` is 40px wide, less 2px of
  // padding on both sides: 36px, of which the thumb takes 18px and travels the other 18px. For
  // `sm` it is 28px, split 14 and 14.
  return (
    <Kit.Root
      className={mergeClassNames(
        "inline-flex shrink-0 cursor-pointer items-center rounded-full bg-strong p-0.5 transition-colors duration-fast ease-out data-disabled:cursor-not-allowed data-checked:bg-primary data-disabled:opacity-45",
        size === "sm" ? "h-4.5 w-8" : "h-5.5 w-10",
        className,
      )}
      onCheckedChange={(checked) => onCheckedChange?.(checked)}
      {...props}
    >
      <Kit.Thumb
        className={mergeClassNames(
          "rounded-full bg-white shadow-thumb transition-transform duration-fast ease-out dark:data-checked:bg-primary-foreground",
          size === "sm"
            ? "size-3.5 data-checked:translate-x-3.5"
            : "size-4.5 data-checked:translate-x-4.5",
        )}
      />
    </Kit.Root>
  );
}

interface SwitchProps extends KitProps<typeof Kit.Root> {
  readonly size?: "default" | "sm";
}

/** The switch of forms. It can be pressed a little beside it, and shows what is invalid. */
export function Switch({ size = "default", className, ...props }: SwitchProps) {
  // The percentage refers to the thumb's own width. By default that is 16px, so it travels 14px,
  // which together fill the 30px inside the borders of a 32px track.
  return (
    <Kit.Root
      data-slot="switch"
      data-size={size}
      className={mergeClassNames(
        "relative inline-flex shrink-0 items-center rounded-full border border-transparent bg-strong transition-colors duration-fast after:absolute after:-inset-x-3 after:-inset-y-2 aria-invalid:border-destructive data-disabled:cursor-not-allowed data-checked:bg-primary data-disabled:opacity-50 aria-invalid:ring-2 aria-invalid:ring-destructive/30",
        size === "sm" ? "h-3.5 w-6" : "h-[18.4px] w-8",
        className,
      )}
      {...props}
    >
      <Kit.Thumb
        data-slot="switch-thumb"
        className={mergeClassNames(
          "rounded-full bg-background transition-transform duration-fast data-checked:translate-x-[calc(100%-2px)] dark:bg-foreground dark:data-checked:bg-primary-foreground",
          size === "sm" ? "size-3" : "size-4",
        )}
      />
    </Kit.Root>
  );
}
