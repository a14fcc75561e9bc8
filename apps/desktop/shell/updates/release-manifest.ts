// What a release feed says, and whether it really comes from the makers. The signed
// text is kept as it came: a signature covers its very bytes.

import { verify } from "node:crypto";
import { isRecord } from "@orvane/protocol/raw-record";

export interface Release {
  readonly version: string;
  readonly notes: unknown;
  readonly archive: ReleaseArchive | undefined;
}

export interface ReleaseArchive {
  readonly url: string;
  readonly size: number;
  readonly sha256: string;
}

/** Whoever holds the feed's server can repeat an old text for ever, but not renew it. */
export class ExpiredFeedError extends Error {
  constructor(expires: string) {
    super(`The release feed has expired on ${expires}`);
  }
}

/** Fails when the signature isn't the makers' or the text says something else than it should. */
export function readRelease(
  feedText: string,
  { feedUrl, publicKey, system }: { feedUrl: string; publicKey: string; system: string },
): Release {
  const feed: unknown = JSON.parse(feedText);
  const { release: signed, signature } = isRecord(feed) ? feed : {};
  const isOurs =
    typeof signed === "string" &&
    typeof signature === "string" &&
    verify(null, Buffer.from(signed), publicKey, Buffer.from(signature, "base64"));
  if (!isOurs) throw new Error("The release feed isn't signed by the makers");

  const release: unknown = JSON.parse(signed);
  const { version, notes, archives, expires } = isRecord(release) ? release : {};
  if (typeof version !== "string" || !/^\d+(\.\d+)*$/.test(version) || !isRecord(archives))
    throw new Error("The release feed names no release");
  if (typeof expires !== "string" || !(Date.parse(expires) > Date.now()))
    throw new ExpiredFeedError(String(expires));
  const archive = Object.hasOwn(archives, system) ? archives[system] : undefined;
  return { version, notes, archive: archive ? readArchive(archive, feedUrl) : undefined };
}

function readArchive(archive: unknown, feedUrl: string): ReleaseArchive {
  const { url, size, sha256 } = isRecord(archive) ? archive : {};
  const isWhole =
    typeof url === "string" &&
    URL.canParse(url, feedUrl) &&
    Number.isSafeInteger(size) &&
    typeof sha256 === "string" &&
    /^[\da-f]{64}$/.test(sha256);
  if (!isWhole) throw new Error("The release feed describes no archive");
  return { url: new URL(url, feedUrl).href, size: Number(size), sha256 };
}

/** The answer is above 0 when the left version is the newer one. */
export function compareVersions(left: string, right: string): number {
  const parts = (version: string) => version.split(".").map(Number);
  const [ours, theirs] = [parts(left), parts(right)];
  for (let at = 0; at < Math.max(ours.length, theirs.length); at += 1) {
    const difference = (ours[at] ?? 0) - (theirs[at] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}
