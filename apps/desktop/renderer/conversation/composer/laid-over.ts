// A word that is begun before its message box is there has to be composed where it was begun: the
// input method would forget it. So that field lies over the box meanwhile, at the caret. People see
// what they write where it will stand, and the choices of the input method beside it.

import { takeTextLook } from "./text-look.ts";

/** How far the end of a text is from where it begins. */
function endOf(box: HTMLTextAreaElement, look: CSSStyleDeclaration) {
  if (box.value === "") return { right: 0, down: 0 };
  const copy = document.createElement("div");
  const [start, end] = [document.createElement("span"), document.createElement("span")];
  copy.append(start, box.value, end);
  takeTextLook(copy, look);
  Object.assign(copy.style, { position: "fixed", width: `${box.clientWidth}px` });
  for (const edge of [start, end]) edge.textContent = "\u200b";
  document.body.append(copy);
  const [from, to] = [start.getBoundingClientRect(), end.getBoundingClientRect()];
  copy.remove();
  return { right: to.left - from.left, down: to.top - from.top };
}

export function layOver(field: HTMLTextAreaElement, box: HTMLTextAreaElement): void {
  const look = getComputedStyle(box);
  const { right, down } = endOf(box, look);
  box.dataset.laidUnder = "";
  box.scrollTop = box.scrollHeight;
  const { left, top, width, bottom } = box.getBoundingClientRect();
  const line = top + down - box.scrollTop;
  takeTextLook(field, look);
  Object.assign(field.style, {
    left: `${left}px`,
    top: `${line}px`,
    width: `${width}px`,
    height: `${bottom - line}px`,
    textIndent: `${right}px`,
    opacity: "1",
    // Words stand in the place of those that ask for them.
    background: box.value === "" && field.value !== "" ? "var(--card) content-box" : "none",
  });
}

export function putOutOfSight(field: HTMLTextAreaElement): void {
  field.removeAttribute("style");
  for (const box of document.querySelectorAll<HTMLElement>("[data-laid-under]"))
    delete box.dataset.laidUnder;
}
