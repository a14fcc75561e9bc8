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
      void removeWhenFilled(
        whenFilled,
        area.querySelector(`:scope > [${PICTURE}]`) ?? pictureOf(left, area),
      );
    },
    [whenFilled],
  );
  return (
    <div ref={frame} className="contents">
      {children}
    </div>
  );
}

/** Whoever goes on to another place meanwhile sees it until that one has something to show. */
async function removeWhenFilled(whenFilled: () => Promise<void>, picture: Element): Promise<void> {
  let filled: Promise<void>;
  do {
    filled = whenFilled();
    await filled;
  } while (filled !== whenFilled());
  picture.remove();
}

/** The elements themselves: copies would load their pictures anew, and forget how far they were read. */
function pictureOf(left: Element, area: Element): HTMLElement {
  const picture = document.createElement("div");
  picture.setAttribute(PICTURE, "");
  picture.inert = true;
  // What the next place has to show may be there before anybody sees the page again.
  picture.hidden = true;
  requestAnimationFrame(() => {
    picture.hidden = false;
  });
  picture.className = "absolute inset-0 z-10 flex bg-background";
  area.append(picture);
  for (const part of [...left.childNodes]) picture.moveBefore(part, null);
  // Whoever looks for the message box means the next one.
  for (const box of picture.querySelectorAll("[data-composer]"))
    box.removeAttribute("data-composer");
  return picture;
}
