// What lies elsewhere in the web. An address can carry away what an agent has read, so
// a page gets such a picture only after its reader has asked for it: then it has an
// address of our own that nobody can guess, and so none that a text could name.

import { randomUUID } from "node:crypto";
import { APP_ORIGIN } from "@orvane/protocol/origins";
import { allBytes } from "../../platform/all-bytes.ts";
import type { HostRequest, HostResponse } from "../../platform/host.ts";
import { fetchElsewhere } from "../artifacts/fetch-elsewhere.ts";
import type { MediaFetchResult } from "../core/core-host.ts";

type Fetch = (request: HostRequest) => Promise<HostResponse>;

const PATH = "/_media/outside/";
const MOST_REDIRECTS = 5;
/** Some hosts refuse whoever doesn't say what they are. */
const ownHeaders = { accept: "image/*,*/*;q=0.8", "user-agent": "Mozilla/5.0 (Orvane)" };

export function isOutside(url: unknown): url is string {
  return typeof url === "string" && /^https?:/i.test(url) && !url.startsWith(`${APP_ORIGIN}/`);
}

/** Every step is checked anew: a redirect may lead anywhere. */
async function fetchOutside(url: string, fetch: Fetch): Promise<HostResponse> {
  const headers = new Headers(ownHeaders);
  let address = url;
  for (let step = 0; step <= MOST_REDIRECTS; step += 1) {
    address = address.replace(/^http:/i, "https:");
    const response = await fetch({ url: address, method: "GET", headers });
    const next = headerOf(response, "location");
    if (response.status < 300 || response.status >= 400 || next === undefined) return response;
    if (response.body instanceof ReadableStream) await response.body.cancel();
    if (!URL.canParse(next, address)) break;
    address = new URL(next, address).href;
  }
  return { status: 502, headers: [], body: null };
}

function headerOf({ headers }: HostResponse, name: string): string | undefined {
  return headers.find(([known]) => known.toLowerCase() === name)?.[1];
}

/** Whoever sends more than this sends no picture that anybody waits for. */
export const MOST_PICTURE_BYTES = 64 * 1024 * 1024;

export async function pictureBytes({ body }: Picture): Promise<Buffer> {
  return body instanceof Uint8Array ? Buffer.from(body) : allBytes(body, MOST_PICTURE_BYTES);
}

interface Picture {
  readonly contentType: string;
  readonly body: NonNullable<HostResponse["body"]>;
}

export class ChosenPictures {
  readonly #chosen = new Map<string, string>();

  readonly #fetch: Fetch;

  constructor(fetch: Fetch = fetchElsewhere) {
    this.#fetch = fetch;
  }

  /** The address under which pages get it from now on. */
  choose(url: string): string {
    const path = PATH + randomUUID();
    this.#chosen.set(path, url);
    return APP_ORIGIN + path;
  }

  /** Undefined for what isn't ours to answer. */
  async answer(mediaPath: string): Promise<MediaFetchResult | undefined> {
    if (!mediaPath.startsWith(PATH)) return undefined;
    const url = this.#chosen.get(mediaPath.split("?", 1)[0] ?? "");
    const picture = url === undefined ? undefined : await this.fetchPicture(url);
    if (picture) return { status: 200, ...picture };
    return { status: 404, contentType: "text/plain", body: new Uint8Array() };
  }

  /** Undefined when nothing comes, or something else, such as a page that says why. */
  async fetchPicture(url: string): Promise<Picture | undefined> {
    const response = await fetchOutside(url, this.#fetch);
    const contentType = headerOf(response, "content-type") ?? "";
    const { status, body } = response;
    if (status === 200 && body && /^\s*image\//i.test(contentType)) return { contentType, body };
    if (body instanceof ReadableStream) await body.cancel();
    return undefined;
  }
}
