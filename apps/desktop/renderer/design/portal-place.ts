// Where menus, dialogs and hints stand in the document: in the page's main part, where
// those who go from part to part by a screen reader find them. What opens inside a
// dialog goes along with it, since all around a dialog is hidden from them.

import { createContext, useContext } from "react";

const mainPart = {
  get current(): HTMLElement {
    const main = document.querySelector("main");
    // In a small window the list of conversations takes its place, and has menus of its own.
    return main?.checkVisibility() ? main : document.body;
  },
};

export const InsideFloating = createContext(false);

export function usePortalPlace() {
  const isInside = useContext(InsideFloating);
  // The element has no box of its own, and so never moves what stands beside it.
  return { className: "contents", container: isInside ? undefined : mainPart };
}
