// A region that unfolds. The grid's row height moves, so nothing is measured.

import { type ReactNode, useEffect, useRef, useState } from "react";
import { mergeClassNames } from "./class-names.ts";

const SETTLED_AFTER_MS = 240;

function prefersStill(): boolean {
  return matchMedia("(prefers-reduced-motion: reduce)").matches;
}

interface CollapsibleProps {
  readonly open: boolean;
  readonly id?: string;
  /** The content is made when it is first shown. */
  readonly lazy?: boolean;
  readonly className?: string;
  readonly innerClassName?: string;
  readonly children: ReactNode;
}

export function Collapsible({
  open,
  id,
  lazy = false,
  className,
  innerClassName,
  children,
}: CollapsibleProps) {
  const [mounted, setMounted] = useState(!lazy || open);
  const [expanded, setExpanded] = useState(open);
  const [settled, setSettled] = useState(open);
  const shown = useRef(!lazy || open);
  if (open && !mounted) setMounted(true);

  useEffect(() => {
    if (!open) {
      setSettled(false);
      setExpanded(false);
      return undefined;
    }
    if (shown.current) {
      setExpanded(true);
      return undefined;
    }
    // Content that is new must be painted closed once, or it doesn't move.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => {
        shown.current = true;
        setExpanded(true);
      });
    });
    return () => cancelAnimationFrame(frame);
  }, [open]);

  useEffect(() => {
    if (!expanded || settled) return undefined;
    const timer = setTimeout(() => setSettled(true), prefersStill() ? 0 : SETTLED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [expanded, settled]);

  if (!mounted) return null;
  return (
    <div
      id={id}
      aria-hidden={!open || undefined}
      inert={!open}
      onTransitionEnd={(event) => {
        const isOwn =
          event.target === event.currentTarget && event.propertyName === "grid-template-rows";
        if (isOwn && expanded) setSettled(true);
      }}
      className={mergeClassNames(
        "grid grid-cols-[minmax(0,1fr)] transition-[grid-template-rows,opacity] duration-200 ease-out motion-reduce:transition-none",
        expanded ? "grid-rows-[1fr] opacity-100" : "grid-rows-[0fr] opacity-0",
        className,
      )}
    >
      <div
        className={mergeClassNames(
          "min-h-0 transition-transform duration-200 ease-out motion-reduce:transition-none",
          !settled && "overflow-hidden",
          !expanded && "-translate-y-1",
          innerClassName,
        )}
      >
        {children}
      </div>
    </div>
  );
}
