// Toggles in a strip. The group's size and variant hold for all of them.

import { Toggle as KitToggle } from "@base-ui/react/toggle";
import { ToggleGroup as Kit } from "@base-ui/react/toggle-group";
import { createContext, type FocusEvent, useContext } from "react";
import { useSame } from "../data/merge.ts";
import { type KitProps, mergeClassNames } from "./class-names.ts";

const sizes = {
  default: "h-8 min-w-8 px-2",
  sm: "h-7 min-w-7 rounded-md px-1.5 text-[0.8rem] [&_svg:not([class*='size-'])]:size-3.5",
  lg: "h-9 min-w-9 px-2.5",
} as const;
const variants = {
  default: "bg-transparent",
  outline: "border border-input bg-transparent",
} as const;

interface ToggleLook {
  readonly variant?: keyof typeof variants;
  readonly size?: keyof typeof sizes;
}

/**
 * `undefined` takes the default here as well, so an item can hand on whatever its context lacks.
 */
function toggleVariants({ variant = "default", size = "default" }: ToggleLook): string {
  return mergeClassNames(
    "inline-flex select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-lg font-medium text-ui transition-colors duration-fast hover:bg-muted data-disabled:pointer-events-none aria-invalid:border-destructive data-pressed:bg-accent data-disabled:opacity-50 aria-invalid:ring-2 aria-invalid:ring-destructive/30 [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
    variants[variant],
    sizes[size],
  );
}

/**
 * A group settles every field, while the context holds a `Partial` of this for items that stand
 * alone.
 */
interface GroupLook extends Required<ToggleLook> {
  /** The distance in units of the page's spacing. At 0 the toggles join. */
  readonly spacing: number;
  readonly orientation: "horizontal" | "vertical";
}

/**
 * An item outside any group reads this empty object: its own variant and size then hold, and as
 * `spacing` is undefined and not 0, it keeps its round corners.
 */
const ToggleGroupContext = createContext<Partial<GroupLook>>({});

/** Whoever comes by Tab begins at what is chosen. */
function enterAtPressed({ currentTarget: group, target, relatedTarget }: FocusEvent): void {
  // Moves between toggles have a `relatedTarget` inside the group and must pass, or each arrow key
  // would be thrown back to the pressed toggle. A toggle focused without `:focus-visible`, as by a
  // mouse click, keeps the focus too.
  if (group.contains(relatedTarget) || !target.matches(":focus-visible")) return;
  // This focus event comes back to the handler, but stops at the check above, since it started
  // inside. If nothing is pressed, the focus stays where Tab has put it.
  group.querySelector<HTMLElement>("[data-pressed]")?.focus();
}

/**
 * `style` is left out of the props because the gap is written there. The rest is spread last, so a
 * caller's `onFocus` or `role` replaces the one set here.
 */
export function ToggleGroup({
  variant = "default",
  size = "default",
  spacing = 0,
  orientation = "horizontal",
  className,
  children,
  ...props
}: Omit<KitProps<typeof Kit>, "style"> & Partial<GroupLook>) {
  // The literal is a new object at each render, and React compares context values by identity:
  // handed on as it is, it would render all items again.
  const look = useSame({ variant, size, spacing, orientation });
  return (
    <Kit
      // One stop for Tab. Screen readers leave the arrow keys to a toolbar, and not to a group.
      role="toolbar"
      data-slot="toggle-group"
      onFocus={enterAtPressed}
      orientation={orientation}
      style={{ gap: `calc(var(--spacing) * ${spacing})` }}
      className={mergeClassNames(
        "flex w-fit items-center",
        size === "sm" ? "rounded-md" : "rounded-lg",
        orientation === "vertical" && "flex-col items-stretch",
        className,
      )}
      {...props}
    >
      <ToggleGroupContext value={look}>{children}</ToggleGroupContext>
    </Kit>
  );
}

export function ToggleGroupItem({
  variant = "default",
  size = "default",
  className,
  ...props
}: KitProps<typeof KitToggle> & ToggleLook) {
  const group = useContext(ToggleGroupContext);
  // The group wins, even with its defaults: an item with `size="lg"` in a group without a size
  // gets `default`.
  const look = { variant: group.variant ?? variant, size: group.size ?? size };
  const joined = group.spacing === 0;
  return (
    <KitToggle
      data-slot="toggle-group-item"
      className={mergeClassNames(
        toggleVariants(look),
        joined && "focus-visible:z-10",
        joined &&
          (group.orientation === "vertical"
            ? "not-first:rounded-t-none not-last:rounded-b-none"
            : "not-first:rounded-l-none not-last:rounded-r-none"),
        joined &&
          look.variant === "outline" &&
          (group.orientation === "vertical" ? "not-first:border-t-0" : "not-first:border-l-0"),
        className,
      )}
      {...props}
    />
  );
}
