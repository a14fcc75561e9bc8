// A piece of text that leads elsewhere, by mouse and by keyboard.

import type { DocumentLink } from "./document-format.ts";

/** A link that goes on on the next line is one stop of Tab. */
export function makeLink<Link extends DocumentLink>(
  element: HTMLElement,
  link: Link,
  follow: (link: Link) => void,
  goesOn = false,
): void {
  element.role = "link";
  element.tabIndex = goesOn ? -1 : 0;
  element.style.cursor = "pointer";
  if (link.kind === "external") element.title = link.url;
  const onUse = (event: Event) => {
    event.preventDefault();
    follow(link);
  };
  element.addEventListener("click", onUse);
  element.addEventListener("keydown", (event) => {
    if (event.key === "Enter") onUse(event);
  });
}
