import { ChevronRight } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { mergeClassNames } from "../../design/class-names.ts";

interface DisclosureProps {
  readonly show: string;
  readonly hide?: string;
  readonly children: ReactNode;
}

/** A line that unfolds what stands behind it. */
export function Disclosure({ show, hide = show, children }: DisclosureProps) {
  const [open, setOpen] = useState(false);
  const contentId = useId();
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <button
        type="button"
        aria-expanded={open}
        aria-controls={contentId}
        onClick={() => setOpen(!open)}
        className="flex w-fit max-w-full items-center gap-1 text-left text-muted-foreground hover:text-foreground"
      >
        <ChevronRight
          className={mergeClassNames("size-3.5 shrink-0 transition-transform", open && "rotate-90")}
        />
        <span className="min-w-0 break-words">{open ? hide : show}</span>
      </button>
      {open && <div id={contentId}>{children}</div>}
    </div>
  );
}
