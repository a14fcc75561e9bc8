/*
 * Lays out the strip that holds the caller's children, either narrowly padded or centred with a
 * width limit, and supplies the classes for the box itself.
 */
import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";

interface ComposerFrameProps {
  readonly compact?: boolean;
  readonly className?: string;
  readonly children: ReactNode;
}

/** The strip at the foot of a conversation. */
export function ComposerFrame({ compact = false, className, children }: ComposerFrameProps) {
  return (
    <div
      className={mergeClassNames(
        "relative flex w-full shrink-0 flex-col gap-2 pb-4",
        compact ? "px-3" : "mx-auto max-w-[800px] px-5",
        className,
      )}
    >
      {children}
    </div>
  );
}

/**
 * Heights animate to and from keywords such as auto only because interpolate-size allows it. The
 * anchor name lets other elements be positioned by this box in CSS.
 */
export const composerBox =
  "relative flex min-h-0 flex-col rounded-2xl border border-input bg-card [anchor-name:--composer] [interpolate-size:allow-keywords] shadow-[0_1px_3px_rgb(var(--shadow)/0.06)] transition-[border-color,height,border-radius] duration-270 ease-[cubic-bezier(0.22,1,0.36,1)] focus-within:border-ring";
