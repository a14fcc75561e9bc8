import { Popover as Kit } from "@base-ui/react/popover";
import type { ComponentProps } from "react";
import { type KitProps, mergeClassNames } from "./class-names.ts";

export const Popover = Kit.Root;
export const PopoverTrigger = Kit.Trigger;
export const PopoverClose = Kit.Close;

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
  ...props
}: KitProps<typeof Kit.Popup> & Placement) {
  return (
    <Kit.Portal>
      <Kit.Positioner className="z-50" {...{ side, align, sideOffset, alignOffset, anchor }}>
        <Kit.Popup
          data-slot="popover-content"
          className={mergeClassNames(
            "w-72 rounded-xl bg-popover p-3 text-popover-foreground shadow-float outline-none ring-1 ring-border transition-opacity duration-75 data-ending-style:opacity-0 data-starting-style:opacity-0",
            className,
          )}
          {...props}
        />
      </Kit.Positioner>
    </Kit.Portal>
  );
}
