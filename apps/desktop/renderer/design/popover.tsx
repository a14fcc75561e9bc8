/*
 * Puts the parts of Base UI's popover together in one look, with root and trigger handed on as
 * they are. PopoverContent marks its children as inside something floating, which usePortalPlace
 * reads when a further popup opens from there.
 */
import { Popover as Kit } from "@base-ui/react/popover";
import type { ComponentProps } from "react";
import { type KitProps, mergeClassNames } from "./class-names.ts";
import { floating } from "./floating.ts";
import { InsideFloating, usePortalPlace } from "./portal-place.ts";

export const Popover = Kit.Root;
export const PopoverTrigger = Kit.Trigger;

/**
 * These go to the positioner, while the remaining props of PopoverContent go to the popup.
 */
type Placement = Pick<
  ComponentProps<typeof Kit.Positioner>,
  "side" | "align" | "sideOffset" | "alignOffset" | "anchor"
>;

export function PopoverContent({
  side = "bottom",
  align = "center",
  sideOffset = 4,
  alignOffset = 0,
  anchor,
  className,
  children,
  ...props
}: KitProps<typeof Kit.Popup> & Placement) {
  // Read above the provider below, so it tells where this popover itself stands, not its children.
  const place = usePortalPlace();
  return (
    <Kit.Portal {...place}>
      <Kit.Positioner
        className="isolate z-50"
        {...{ side, align, sideOffset, alignOffset, anchor }}
      >
        <Kit.Popup
          data-slot="popover-content"
          className={mergeClassNames(
            floating,
            "flex max-h-(--available-height) w-72 flex-col gap-2.5 overflow-y-auto p-3",
            className,
          )}
          {...props}
        >
          <InsideFloating value={true}>{children}</InsideFloating>
        </Kit.Popup>
      </Kit.Positioner>
    </Kit.Portal>
  );
}
