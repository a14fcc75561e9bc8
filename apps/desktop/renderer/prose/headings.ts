// Links to headings name them as the web has agreed to: in small letters, with a line for each
// blank, and without most other signs. Of equal ones, the second has a 1 behind it.

import { unescaped } from "@orvane/protocol/unescaped";
import { drawAll } from "./near-view.ts";

/** Dispatched at a link before it leads elsewhere in its text. */
export const LEAVES_BY_LINK = "orvane-leaves-by-link";

const nameOf = (heading: string) =>
  heading
    .trim()
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}\p{Pc}\s-]/gu, "")
    .replace(/\s/g, "-");

/** Looks through the whole text that the link stands in. */
export async function findHeading(link: Element, name: string): Promise<Element | undefined> {
  const text = link.closest(".message-prose");
  if (!text) return undefined;
  await drawAll(text);
  const wanted = unescaped(name).toLowerCase();
  const seen = new Map<string, number>();
  return [...text.querySelectorAll("h1, h2, h3, h4, h5, h6")].find((heading) => {
    const plain = nameOf(heading.textContent);
    const before = seen.get(plain) ?? 0;
    seen.set(plain, before + 1);
    return wanted === (before > 0 ? `${plain}-${before}` : plain);
  });
}
