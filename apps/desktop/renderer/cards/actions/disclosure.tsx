/*
 * Two controls for content that is shown on demand. Disclosure takes its open state from useFold
 * and mounts its children only while open, so state kept inside them is lost on folding.
 * RestButton keeps no state: its caller holds expanded and changes it in onChange.
 */
import type { ReactNode } from "react";
import { Button } from "../../design/button.tsx";
import { FoldArrow, useFold } from "../../design/fold.tsx";

interface DisclosureProps {
  readonly show: string;
  /**
   * Left out, show stays as the label in both states.
   */
  readonly hide?: string;
  readonly children: ReactNode;
}

/** A line that unfolds what stands behind it. */
export function Disclosure({ show, hide = show, children }: DisclosureProps) {
  const { open, id, button } = useFold();
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <button
        {...button}
        className="flex w-fit max-w-full items-center gap-1 text-left text-muted-foreground hover:text-foreground"
      >
        <FoldArrow open={open} className="size-3.5" />
        <span className="min-w-0 break-words">{open ? hide : show}</span>
      </button>
      {open && <div id={id}>{children}</div>}
    </div>
  );
}

interface RestButtonProps {
  readonly expanded: boolean;
  /**
   * Gets the state that is wanted next: a press while expanded is true passes false.
   */
  readonly onChange: (expanded: boolean) => void;
  readonly children: ReactNode;
}

/** Stands below the beginning of something long, and shows or hides its rest. */
export function RestButton({ expanded, onChange, children }: RestButtonProps) {
  return (
    <Button
      variant="link"
      size="sm"
      className="px-0"
      aria-expanded={expanded}
      onClick={() => onChange(!expanded)}
    >
      {children}
    </Button>
  );
}
