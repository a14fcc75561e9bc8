// Which addresses are the shell's own pages. Media under the same origin is what
// people and agents sent, and never a page of ours.

import { APP_ORIGIN, FILES_PATH, MEDIA_FILES_PREFIX } from "@orvane/protocol/origins";

export class TrustedUrls {
  readonly origins: readonly string[];

  /** `pageServer`: the origin of a development page server. */
  constructor(pageServer?: string) {
    this.origins = pageServer ? [APP_ORIGIN, pageServer] : [APP_ORIGIN];
  }

  isTrustedAppUrl = (url: string): boolean =>
    this.origins.some(
      (origin) =>
        url === origin || (url.startsWith(`${origin}/`) && !url.startsWith(`${origin}/_media/`)),
    );

  isTrustedMediaRequest(headers: Headers): boolean {
    return [headers.get("origin"), headers.get("referer")].every(
      (sender) => sender === null || this.isTrustedAppUrl(sender),
    );
  }
}

const LITERAL_PREFIX = "app://orvane/_media/files/";

/** The path at which the core finds a page's media address, or null for any other text. */
export function normalizeMediaPath(url: unknown): string | null {
  if (typeof url !== "string" || url === "" || url.includes("..")) return null;
  const prefixes = [MEDIA_FILES_PREFIX, LITERAL_PREFIX, "/_media/files/", FILES_PATH];
  const prefix = prefixes.find((known) => url.startsWith(known));
  return prefix === undefined ? null : `/_media/files/${url.slice(prefix.length)}`;
}
