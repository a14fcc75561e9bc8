import { Tooltip as Kit } from "@base-ui/react/tooltip";
import type { ComponentProps, ReactElement, ReactNode } from "react";
import { Kbd } from "./kbd.tsx";

export const TooltipProvider = Kit.Provider;

interface TooltipHintProps {
  readonly content?: ReactNode;
  readonly shortcut?: string | undefined;
  readonly side?: ComponentProps<typeof Kit.Positioner>["side"];
  readonly offset?: number;
  readonly disabled?: boolean;
  readonly children: ReactElement;
}

export function TooltipHint({
  content,
  shortcut,
  side = "bottom",
  offset = 6,
  disabled = false,
  children,
}: TooltipHintProps) {
  if (disabled || (!content && !shortcut)) return children;
  return (
    <Kit.Root>
      <Kit.Trigger render={children} />
      <Kit.Portal>
        <Kit.Positioner className="z-50" side={side} sideOffset={offset}>
          <Kit.Popup
            data-slot="tooltip-content"
            className="flex max-w-64 items-center gap-2 rounded-lg bg-foreground px-2 py-1 text-background text-xs shadow-float"
          >
            {content}
            {shortcut && (
              <Kbd
                aria-hidden="true"
                keys={shortcut}
                className="bg-background/20 text-background"
              />
            )}
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}
