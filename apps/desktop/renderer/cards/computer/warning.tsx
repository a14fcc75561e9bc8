/*
 * Draws a small tinted line that warns, with a triangle that keeps its size beside the given
 * children.
 */
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";

export function Warning({ children }: { readonly children: ReactNode }) {
  return (
    <p className="mt-1 flex w-fit items-center gap-1.5 rounded-md bg-warning-soft px-2 py-1 text-warning text-xs">
      <TriangleAlert className="size-3.5 shrink-0" /> {children}
    </p>
  );
}
