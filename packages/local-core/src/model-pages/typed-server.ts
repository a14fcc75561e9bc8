// Servers as people name them.

import { knownServices } from "@orvane/model-servers/known-services";
import { isLoopbackHost } from "@orvane/protocol/private-address";

export const serviceNamed = (name: string) => knownServices.find((one) => one.name === name);

export const serviceAt = (address: string) => knownServices.find(({ url }) => url === address);

/** Guides give the address without its beginning, or with that of one question at its end. */
export function addressOf(typed: string): string {
  const text = typed.trim().replace(/\/(?:chat\/completions|models)\/?$/, "");
  // A word alone may be anything, also a key that was pasted here.
  if (text.includes("://") || !/[.:]/.test(text)) return text;
  const here = `http://${text}`;
  return URL.canParse(here) && isLoopbackHost(new URL(here).hostname) ? here : `https://${text}`;
}
