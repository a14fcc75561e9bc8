/*
 * Tabs in the look of the app, on top of the kit that decides which tab is active and which panel
 * shows. The parts are styled through their nesting: the root is a named group that carries the
 * orientation, the list another that carries the variant, and a trigger reads both from its
 * ancestors. A trigger outside of them loses those styles, so the order root, list, trigger has to
 * stay.
 */
import { Tabs as Kit } from "@base-ui/react/tabs";
import { type KitProps, mergeClassNames } from "./class-names.ts";

/**
 * The orientation goes to the kit for its behaviour and into a data attribute for the styles
 * below. Taking it out of the props gives both the same value, including the default.
 */
export function Tabs({
  orientation = "horizontal",
  className,
  ...props
}: KitProps<typeof Kit.Root>) {
  return (
    <Kit.Root
      data-slot="tabs"
      data-orientation={orientation}
      orientation={orientation}
      className={mergeClassNames(
        "group/tabs flex gap-2 data-[orientation=horizontal]:flex-col",
        className,
      )}
      {...props}
    />
  );
}

/**
 * `default` puts the active tab on a raised thumb within a filled bar; `line` leaves out the bar
 * and marks the tab with a thin line.
 */
interface TabsListProps extends KitProps<typeof Kit.List> {
  readonly variant?: "default" | "line";
}

export function TabsList({ variant = "default", className, ...props }: TabsListProps) {
  return (
    <Kit.List
      data-slot="tabs-list"
      data-variant={variant}
      className={mergeClassNames(
        "group/tabs-list inline-flex w-fit items-center justify-center p-[3px] text-muted-foreground group-data-[orientation=horizontal]/tabs:h-8 group-data-[orientation=vertical]/tabs:flex-col",
        variant === "line" ? "gap-1 rounded-none" : "rounded-lg bg-muted",
        className,
      )}
      {...props}
    />
  );
}

/**
 * The second group of classes draws the thumb of the `default` variant, the third the line. The
 * line exists in both variants but stays transparent unless the variant is `line` and the tab is
 * active. It lies 5px below a horizontal tab, and to the right of a vertical one.
 */
export function TabsTrigger({ className, ...props }: KitProps<typeof Kit.Tab>) {
  return (
    <Kit.Tab
      data-slot="tabs-trigger"
      className={mergeClassNames(
        "relative inline-flex h-full flex-1 select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-md px-2.5 font-medium text-sm transition-colors duration-fast hover:text-foreground data-disabled:pointer-events-none data-active:text-foreground data-disabled:opacity-50 group-data-[orientation=vertical]/tabs:h-7 group-data-[orientation=vertical]/tabs:w-full group-data-[orientation=vertical]/tabs:justify-start [&_svg:not([class*='size-'])]:size-4",
        "group-data-[variant=default]/tabs-list:data-active:bg-segmented-thumb group-data-[variant=default]/tabs-list:data-active:shadow-thumb dark:data-active:shadow-none",
        "after:absolute after:bg-foreground after:opacity-0 group-data-[variant=line]/tabs-list:data-active:after:opacity-100 group-data-[orientation=horizontal]/tabs:after:inset-x-0 group-data-[orientation=horizontal]/tabs:after:-bottom-[5px] group-data-[orientation=horizontal]/tabs:after:h-0.5 group-data-[orientation=vertical]/tabs:after:inset-y-0 group-data-[orientation=vertical]/tabs:after:-right-1 group-data-[orientation=vertical]/tabs:after:w-0.5",
        className,
      )}
      {...props}
    />
  );
}

/**
 * Belongs to the trigger with the same `value`, which reaches the kit through the props.
 */
export function TabsContent({ className, ...props }: KitProps<typeof Kit.Panel>) {
  return (
    <Kit.Panel
      data-slot="tabs-content"
      className={mergeClassNames("flex-1 text-sm", className)}
      {...props}
    />
  );
}
