// Lines that unfold what stands below them.

import { ChevronRight } from "lucide-react";
import { useId, useState } from "react";
import { type KitProps, mergeClassNames } from "./class-names.ts";

/** `button` goes to the line's button, and `id` to what it shows and hides. */
export function useFold(startsOpen = false) {
  const [open, setOpen] = useState(startsOpen);
  const id = useId();
  const button = {
    type: "button",
    "aria-expanded": open,
    "aria-controls": id,
    onClick: () => setOpen(!open),
  } as const;
  return { open, id, button };
}

/** Points down once the line is unfolded. */
export function FoldArrow({
  open,
  className,
  ...props
}: KitProps<typeof ChevronRight> & { readonly open: boolean }) {
  return (
    <ChevronRight
      {...props}
      className={mergeClassNames(
        "size-4 shrink-0 transition-transform duration-fast",
        open && "rotate-90",
        className,
      )}
    />
  );
}
