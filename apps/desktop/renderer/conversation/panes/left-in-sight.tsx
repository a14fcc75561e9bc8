// Whoever leaves a place sees it until the next one has something to show: nothing flashes. What they
// see is only its picture. The next place is there already, below, and has the keys.

import { type ReactNode, useInsertionEffect, useRef } from "react";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";

const PICTURE = "data-left-picture";

/** Stands around a place, with a key of that place. */
export function LeftInSight({ children }: { readonly children: ReactNode }) {
  const { whenFilled } = useWorkbenchActions();
  const frame = useRef<HTMLDivElement>(null);
  // Other effects also end when a place is hidden for a moment, and still needs its elements.
  useInsertionEffect(
    () => () => {
      const [left, area] = [frame.current, frame.current?.parentElement];
      if (!left || !area) return;
      const filled = whenFilled();
      const picture = area.querySelector(`:scope > [${PICTURE}]`) ?? pictureOf(left, area);
      void filled.then(() => whenFilled() === filled && picture.remove());
    },
    [whenFilled],
  );
  return (
    <div ref={frame} className="contents">
      {children}
    </div>
  );
}

/** The elements themselves: copies would load their pictures anew, and forget how far they were read. */
function pictureOf(left: Element, area: Element): HTMLElement {
  const picture = document.createElement("div");
  picture.setAttribute(PICTURE, "");
  picture.inert = true;
  picture.className = "absolute inset-0 z-10 flex bg-background";
  area.append(picture);
  for (const part of [...left.childNodes]) picture.moveBefore(part, null);
  // Whoever looks for the message box means the next one.
  for (const box of picture.querySelectorAll("[data-composer]"))
    box.removeAttribute("data-composer");
  return picture;
}
