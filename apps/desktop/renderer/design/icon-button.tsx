// Buttons of an icon alone. Their name is heard, and comes up beside them where nothing around
// them says what they do.

import type { ComponentProps } from "react";
import { Button, type ButtonProps } from "./button.tsx";
import { TooltipHint } from "./tooltip.tsx";

/** In a bar above what it acts on. */
export const headerButton =
  "flex size-8 shrink-0 items-center justify-center rounded-lg text-muted-foreground hover:bg-accent hover:text-foreground aria-pressed:bg-accent data-popup-open:bg-accent [&_svg]:size-4.5";

/** The same, smaller, in what floats on a message. */
export const hoverButton =
  "flex size-7 items-center justify-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground data-popup-open:bg-accent [&_svg]:size-4";

interface IconButtonProps extends ButtonProps {
  readonly label: string;
}

export function IconButton({ label, ...props }: IconButtonProps) {
  return <Button variant="ghost" size="icon-sm" aria-label={label} {...props} />;
}

type HintProps = Pick<ComponentProps<typeof TooltipHint>, "shortcut" | "side">;

interface HintedButtonProps extends ComponentProps<"button">, HintProps {
  readonly label: string;
}

export function HintedButton({ label, shortcut, side, ...props }: HintedButtonProps) {
  return (
    <TooltipHint content={label} shortcut={shortcut} side={side}>
      <button type="button" aria-label={label} {...props} />
    </TooltipHint>
  );
}
