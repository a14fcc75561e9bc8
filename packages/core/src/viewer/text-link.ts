// A piece of text that leads elsewhere, by mouse and by keyboard.

import type { DocumentLink } from "./document-format.ts";
import { canFollow } from "./external-link.ts";

interface LinkPlace {
  /** A link that goes on on the next line is one stop of Tab. */
  readonly goesOn?: boolean;
  /** Whether something else lies over the link where the pointer is. */
  readonly isCovered?: (event: MouseEvent) => boolean;
  /** Whether the link turns out to lead nowhere, which may take until all units are there. */
  readonly isLost?: () => Promise<boolean>;
}

export function makeLink<Link extends DocumentLink>(
  element: HTMLElement,
  link: Link,
  follow: (link: Link, words: string) => void,
  { goesOn = false, isCovered = () => false, isLost }: LinkPlace = {},
): void {
  const isFollowed = canFollow(link);
  const offer = (isOffered: boolean) => {
    if (isFollowed) element.style.cursor = isOffered ? "pointer" : "inherit";
    element.title = isOffered ? addressOf(link) : "";
  };
  offer(true);
  element.addEventListener("pointermove", (event) => offer(!isCovered(event)));
  if (!isFollowed) return;
  element.role = "link";
  element.tabIndex = goesOn ? -1 : 0;
  void isLost?.().then((isText) => {
    if (!isText) return;
    element.removeAttribute("role");
    element.removeAttribute("tabindex");
  });
  const onUse = (event: Event) => {
    event.preventDefault();
    follow(link, wordsOf(element));
  };
  element.addEventListener("click", (event) => {
    if (!isCovered(event)) onUse(event);
  });
  element.addEventListener("keydown", (event) => {
    if (event.key === "Enter") onUse(event);
  });
}

/** All of them, though each line and each look has an element of its own. */
function wordsOf(element: HTMLElement): string {
  const layer = element.closest("[data-ooxml-selection-surface]");
  const links = [...(layer?.querySelectorAll<HTMLElement>("[role=link]") ?? [])];
  const isFirst = ({ tabIndex }: HTMLElement) => tabIndex === 0;
  const at = links.indexOf(element);
  const first = links.findLastIndex((link, index) => index <= at && isFirst(link));
  const next = links.findIndex((link, index) => index > at && isFirst(link));
  const parts = links.slice(Math.max(0, first), next < 0 ? undefined : next);
  return parts.map(({ textContent, ariaLabel }) => textContent || ariaLabel).join("");
}

export function addressOf(link: DocumentLink | undefined): string {
  return link?.kind === "external" ? link.url : "";
}
