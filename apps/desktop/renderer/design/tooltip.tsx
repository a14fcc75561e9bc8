/*
 * Gives one element a hint that floats beside it, with a text, a shortcut or both. The child
 * itself becomes the trigger, and the popup is drawn in a portal whose place comes from
 * `usePortalPlace`. The kit keeps the open state; `actions` reaches into it for a single case, the
 * Escape key. With nothing to show, the root is disabled and not left out.
 */
import { Tooltip as Kit } from "@base-ui/react/tooltip";
import { type ComponentProps, type ReactElement, type ReactNode, useRef } from "react";
import { Kbd } from "./kbd.tsx";
import { usePortalPlace } from "./portal-place.ts";

export const TooltipProvider = Kit.Provider;

interface TooltipHintProps {
  readonly content?: ReactNode;
  /**
   * For the eyes only: it is drawn with `aria-hidden`.
   */
  readonly shortcut?: string | undefined;
  readonly side?: ComponentProps<typeof Kit.Positioner>["side"];
  readonly sideOffset?: number;
  readonly disabled?: boolean;
  readonly children: ReactElement;
}

export function TooltipHint({
  content,
  shortcut,
  side = "top",
  sideOffset = 4,
  disabled = false,
  children,
}: TooltipHintProps) {
  const place = usePortalPlace();
  const actions = useRef<Kit.Root.Actions>(null);
  // Always the same tree: a button that was built anew would lose the focus.
  return (
    <Kit.Root
      disabled={disabled || (!content && !shortcut)}
      actionsRef={actions}
      onOpenChange={(_, { reason, cancel, allowPropagation }) => {
        if (reason !== "escape-key") return;
        // The hint would keep the key from what its button belongs to.
        cancel();
        allowPropagation();
        // `cancel` has called off the kit's own closing too, so the hint is closed by hand while
        // the key travels on.
        actions.current?.close();
      }}
    >
      <Kit.Trigger render={children} />
      <Kit.Portal {...place}>
        <Kit.Positioner className="isolate z-70" side={side} sideOffset={sideOffset}>
          <Kit.Popup
            data-slot="tooltip-content"
            className="flex max-w-72 origin-(--transform-origin) items-center gap-2 rounded-lg bg-foreground px-2 py-1 text-background text-xs shadow-float transition-opacity duration-100 data-ending-style:opacity-0 data-starting-style:opacity-0 data-instant:duration-0"
          >
            {content}
            {shortcut && <Kbd aria-hidden="true">{shortcut}</Kbd>}
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}
