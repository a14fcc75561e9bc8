/*
 * Dresses the menu parts of Base UI in one shared look. Context menus have their own root and
 * trigger, but their content and items wrap the dropdown ones and only change defaults. That works
 * because each wrapped part spreads its props last, so the data-slot handed down replaces its own.
 */
import { ContextMenu as ContextKit } from "@base-ui/react/context-menu";
import { Menu as Kit } from "@base-ui/react/menu";
import { Check } from "lucide-react";
import type { ComponentProps, PropsWithChildren } from "react";
import { type KitProps, mergeClassNames } from "./class-names.ts";
import { floating } from "./floating.ts";
import { usePortalPlace } from "./portal-place.ts";

export const DropdownMenu = Kit.Root;
export const DropdownMenuTrigger = Kit.Trigger;
export const DropdownMenuRadioGroup = Kit.RadioGroup;
export const ContextMenu = ContextKit.Root;
export const ContextMenuTrigger = ContextKit.Trigger;

type Placement = Pick<
  ComponentProps<typeof Kit.Positioner>,
  "side" | "align" | "sideOffset" | "alignOffset"
>;

/**
 * The positioner sets --available-height, so a menu too long for the window scrolls inside itself.
 */
const popup = mergeClassNames(
  floating,
  "max-h-(--available-height) min-w-36 overflow-y-auto overflow-x-hidden p-1",
);
const item =
  "flex min-h-8 cursor-default select-none items-center gap-2 rounded-lg px-2 text-ui outline-none data-disabled:pointer-events-none data-highlighted:bg-accent data-disabled:opacity-50 [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0";

/**
 * The four placement props are taken out here because they belong to the positioner, while the
 * rest goes to the popup. The menu is as wide as its trigger unless className says otherwise.
 */
export function DropdownMenuContent({
  side = "bottom",
  align = "start",
  sideOffset = 4,
  alignOffset = 0,
  className,
  ...props
}: KitProps<typeof Kit.Popup> & Placement) {
  const place = usePortalPlace();
  return (
    <Kit.Portal {...place}>
      <Kit.Positioner className="isolate z-50" {...{ side, align, sideOffset, alignOffset }}>
        <Kit.Popup
          data-slot="dropdown-menu-content"
          className={mergeClassNames(popup, "w-(--anchor-width) min-w-32", className)}
          {...props}
        />
      </Kit.Positioner>
    </Kit.Portal>
  );
}

/**
 * Opens beside the pointer, so w-auto is passed in place of the anchor's width, which would mean
 * nothing for a point. The spread comes last and lets a caller change the placement.
 */
export function ContextMenuContent({
  className,
  ...props
}: ComponentProps<typeof DropdownMenuContent>) {
  return (
    <DropdownMenuContent
      data-slot="context-menu-content"
      side="right"
      sideOffset={0}
      alignOffset={4}
      className={mergeClassNames("w-auto min-w-36", className)}
      {...props}
    />
  );
}

interface ItemProps extends KitProps<typeof Kit.Item> {
  readonly variant?: "default" | "destructive";
  /** Room for a mark that other items of the menu have. */
  readonly inset?: boolean;
}

/**
 * A false inset leaves the attribute out altogether, where "false" would still match a selector
 * for its presence. The caller's className comes after the variant and the inset.
 */
export function DropdownMenuItem({
  variant = "default",
  inset = false,
  className,
  ...props
}: ItemProps) {
  return (
    <Kit.Item
      data-slot="dropdown-menu-item"
      data-variant={variant}
      data-inset={inset || undefined}
      className={mergeClassNames(
        item,
        variant === "destructive" && "text-destructive data-highlighted:bg-destructive-soft",
        inset && "pl-8",
        className,
      )}
      {...props}
    />
  );
}

export function ContextMenuItem(props: ItemProps) {
  return <DropdownMenuItem data-slot="context-menu-item" {...props} />;
}

/**
 * Base UI leaves a menu open after a radio choice unless closeOnClick is set. The check is placed
 * absolutely, so pr-8 keeps the text clear of it, and the indicator draws it only for the chosen
 * item.
 */
export function DropdownMenuRadioItem({
  inset = false,
  className,
  children,
  ...props
}: KitProps<typeof Kit.RadioItem> & Pick<ItemProps, "inset">) {
  return (
    <Kit.RadioItem
      data-slot="dropdown-menu-radio-item"
      data-inset={inset || undefined}
      closeOnClick
      className={mergeClassNames(item, "relative pr-8", inset && "pl-8", className)}
      {...props}
    >
      {children}
      <span
        data-slot="dropdown-menu-radio-item-indicator"
        className="pointer-events-none absolute right-2 text-primary"
      >
        <Kit.RadioItemIndicator>
          <Check />
        </Kit.RadioItemIndicator>
      </span>
    </Kit.RadioItem>
  );
}

/**
 * A className given here replaces these classes and is not merged with them, unlike on the items.
 */
export function DropdownMenuLabel(props: KitProps<typeof Kit.GroupLabel>) {
  return <Kit.GroupLabel className="px-2 py-1.5 text-muted-foreground text-xs" {...props} />;
}

/**
 * The negative margin cancels the p-1 of the popup, so that the line reaches both edges.
 */
export function DropdownMenuSeparator() {
  return <hr className="-mx-1 my-1" />;
}

export const ContextMenuSeparator = DropdownMenuSeparator;

/**
 * Only shows the keys, pushed to the end of the item's row by ml-auto. Nothing here listens for
 * them.
 */
export function DropdownMenuShortcut({ children }: PropsWithChildren) {
  return (
    <span className="ml-auto pl-4 text-faint-foreground text-xs tracking-wide">{children}</span>
  );
}

export const ContextMenuShortcut = DropdownMenuShortcut;
