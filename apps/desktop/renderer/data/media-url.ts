// Addresses of pictures and files. The service names files by paths of its web
// interface; pages load them from the shell, which gets them from the core.

import { APP_ORIGIN, FILES_PATH, MEDIA_FILES_PREFIX } from "@orvane/protocol/origins";
import { putLast } from "@orvane/protocol/put-last";
import { isOwnHost } from "./web-origin.ts";

const STORAGE = "/api/storage/file/";

export function toMediaUrl(url: string): string;
export function toMediaUrl(url: string | null | undefined): string | null | undefined;
export function toMediaUrl(url: string | null | undefined): string | null | undefined {
  if (!url) return url;
  const address = /^https?:/i.test(url) && URL.canParse(url) ? new URL(url) : undefined;
  const path = address && isOwnHost(address.host) ? address.pathname + address.search : url;
  const prefix = [FILES_PATH, STORAGE].find((known) => path.startsWith(known));
  if (prefix) return MEDIA_FILES_PREFIX + path.slice(prefix.length);
  const connector = /^\/api\/app\/connectors\/([a-z][a-z\d_-]{0,31})\/avatar$/.exec(path)?.[1];
  return connector ? `${APP_ORIGIN}/_media/connectors/${connector}/avatar` : url;
}

/**
 * The address of a face that somebody chose. The shell looks at each picture before a page draws
 * it; one that its address holds never passes there, and a hundred letters may unfold to gigabytes.
 */
export function toFaceUrl(url: string): string {
  return URL.canParse(url) && new URL(url).protocol === "data:" ? "" : toMediaUrl(url);
}

const SIZES = [480, 960, 2048] as const;

const hasCopies = /\.(?:jpe?g|png|webp)$/i;

export function sizedImageUrl(url: string, width: number): string {
  const path = url.startsWith(STORAGE) ? FILES_PATH + url.slice(STORAGE.length) : url;
  if (!path.startsWith(FILES_PATH)) return url;
  const { pathname, searchParams, hash, search } = new URL(path, APP_ORIGIN);
  const hasSize = searchParams.has("w") || searchParams.has("mode");
  // A file's address may be a number, with its name behind it.
  const isSized = [pathname, searchParams.get("name") ?? ""].some((name) => hasCopies.test(name));
  if (!isSized || hash || hasSize) return url;
  const size = SIZES.find((known) => known >= width) ?? 2048;
  return `${path}${search ? "&" : "?"}w=${size}`;
}

const WARM_IMAGES = 300;
/** Pictures are kept, so that the same one shows at once when it comes back. */
const warm = new Map<string, HTMLImageElement>();

export function preloadImage(url: string): HTMLImageElement | undefined {
  // People may have chosen anything as their picture.
  const address = url && URL.parse(url, document.baseURI)?.href;
  if (!address) return undefined;
  const image = warm.get(address) ?? Object.assign(new Image(), { src: address });
  putLast(warm, address, image, WARM_IMAGES);
  return image;
}

export async function preloadImages(urls: readonly string[], maxWaitMs?: number): Promise<void> {
  const decoded = Promise.allSettled(urls.map((url) => preloadImage(url)?.decode()));
  const timeUp = new Promise((resolve) => {
    if (maxWaitMs !== undefined) setTimeout(resolve, Math.max(0, maxWaitMs));
  });
  await Promise.race([decoded, timeUp]);
}
