// A piece of text that leads elsewhere, by mouse and by keyboard.

import type { DocumentLink } from "./document-format.ts";

interface LinkPlace {
  /** A link that goes on on the next line is one stop of Tab. */
  readonly goesOn?: boolean;
  /** Whether something else lies over the link where the pointer is. */
  readonly isCovered?: (event: MouseEvent) => boolean;
}

export function makeLink<Link extends DocumentLink>(
  element: HTMLElement,
  link: Link,
  follow: (link: Link) => void,
  { goesOn = false, isCovered = () => false }: LinkPlace = {},
): void {
  element.role = "link";
  element.tabIndex = goesOn ? -1 : 0;
  const offer = (isOffered: boolean) => {
    element.style.cursor = isOffered ? "pointer" : "inherit";
    element.title = isOffered && link.kind === "external" ? link.url : "";
  };
  offer(true);
  const onUse = (event: Event) => {
    event.preventDefault();
    follow(link);
  };
  element.addEventListener("pointermove", (event) => offer(!isCovered(event)));
  element.addEventListener("click", (event) => {
    if (!isCovered(event)) onUse(event);
  });
  element.addEventListener("keydown", (event) => {
    if (event.key === "Enter") onUse(event);
  });
}
