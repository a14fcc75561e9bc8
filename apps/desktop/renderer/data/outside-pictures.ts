// Pictures that lie elsewhere in the web. Their address may carry away what an agent has
// read, so that none loads before the reader has asked for it.

import { APP_ORIGIN } from "@orvane/protocol/origins";
import { Signal } from "@orvane/protocol/signal";
import { useSyncExternalStore } from "react";
import { useCoreCommand } from "./hooks.ts";

/** The addresses that the shell gave to what was asked for, while the page lives. */
const shown = new Map<string, string>();
const news = new Signal();

/** Null when the picture is the workspace's or the page's own. */
export function outsideHost(url: string): string | null {
  if (!URL.canParse(url, document.baseURI)) return null;
  const { protocol, origin, host } = new URL(url, document.baseURI);
  // In development the pages come from a server of their own, their media never do.
  const isOwn = origin === location.origin || origin === APP_ORIGIN;
  return /^https?:$/.test(protocol) && !isOwn ? host : null;
}

/** Where the page finds a picture; undefined until its reader wants to see it. */
export function pictureAddress(url: string): string | undefined {
  return outsideHost(url) === null ? url : shown.get(url);
}

export function usePictureAddress(url: string): string | undefined {
  return useSyncExternalStore(news.on, () => pictureAddress(url));
}

/** Answers with its address; a failure has been told by then. */
export function useShowPicture(): (url: string) => Promise<string | undefined> {
  const { execute } = useCoreCommand("system.showPicture");
  return async (url) => {
    const known = pictureAddress(url);
    if (known !== undefined) return known;
    const answer = await execute({ url: new URL(url, document.baseURI).href });
    if (!answer.ok) return undefined;
    shown.set(url, answer.data.address);
    news.fire();
    return answer.data.address;
  };
}
