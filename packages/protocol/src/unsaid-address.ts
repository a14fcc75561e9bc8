// A link whose words hold an address is believed to lead there.

import { unescaped } from "./unescaped.ts";

const unseen = /\p{Default_Ignorable_Code_Point}+/gu;
/** It may stand in quotes or brackets. */
const opening = /^[^\p{L}\p{N}]+/u;
const LONGEST_ADDRESS = 320;
const webAddress = /^(?:https?:\/\/|(?=www\.))([^\s/?#]*[^\s/?#\p{Pe}\p{Pf}"'.,:;!])/iu;
const mailAddress = /^(?:mailto:)?([^\s@/<>()]+@[\p{L}\p{N}.-]*[\p{L}\p{N}])/iu;
const bareHost = /^((?:[\p{L}\p{N}][\p{L}\p{M}\p{N}-]*\.)+(\p{L}[\p{L}\p{M}]+))/u;
/** Within a word, an address may begin here. Some scripts have no spaces before it. */
const beforeAddress =
  /:(?!\/\/)|[^\p{L}\p{M}\p{N}\-.:/@?#%&+_~]+|(?<=[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}\p{sc=Thai}])(?=[a-z\d])|(?=https?:\/\/)/iu;
/**
 * Words that end like this name a file, or a library. Some others of these are also countries'
 * places, as in "bank.rs", and nobody can tell which of both is meant.
 */
const fileEnding =
  /^(?:[cm]?[jt]sx?|conf|cpp|cs[sv]?|doc[mx]?|dart|env|gif|go|hpp|html?|ini|ipynb|java|jpe?g|json[cl]?|kts?|lock|log|markdown|mp[34]|pdf|php|png|pp[st][mx]?|rb|rtf|scss|sql|svg|swift|toml|tsv|txt|vue|wav|webp|xls[bmx]?|xml|ya?ml)$/i;
/** Some letters look the same in these scripts. */
const mixedScripts =
  /\p{sc=Latin}[^.]*[\p{sc=Cyrl}\p{sc=Grek}]|[\p{sc=Cyrl}\p{sc=Grek}][^.]*\p{sc=Latin}/u;
/** A word all of whose Cyrillic letters look like Latin ones. */
const lookalike =
  /(?:^|\.)(?=[\d-]*\p{sc=Cyrl})[\d\-\u0430\u0435\u043e\u0440\u0441\u0443\u0445\u0455\u0456\u0458\u04bb\u04cf\u0501\u051b\u051d]+\.(?=.*[a-z])/iu;

interface NamedPlace {
  readonly host: string;
  /** Whole, where it is for mail. */
  readonly mailbox?: string;
}

/** Where a link leads, if its words name another place or one that only looks like it. */
export function unsaidAddress(words: string, href: string): string | undefined {
  const target = URL.parse(href);
  if (!target) return undefined;
  for (const word of words.replace(unseen, "").split(/\s+/)) {
    const named = placeNamedBy(word);
    const unsaid = named && unsaidBy(named, target);
    if (unsaid !== undefined) return unsaid;
  }
  return undefined;
}

function unsaidBy(named: NamedPlace, target: URL): string | undefined {
  if (target.protocol === "mailto:") {
    const mailbox = unescaped(target.pathname);
    const isSaid =
      named.mailbox === undefined
        ? isSameHost(named.host, mailbox.replace(/^.*@/s, ""))
        : named.mailbox.toLowerCase() === mailbox.toLowerCase();
    return isSaid && !isMisread(named.host) ? undefined : target.pathname || target.search;
  }
  if (!/^https?:$/.test(target.protocol)) return undefined;
  // What stands before an "@" is no place.
  const isSaid = !named.host.includes("@") && isSameHost(named.host, target.hostname);
  return isSaid && !isMisread(named.host) ? undefined : target.hostname;
}

/** What follows an address without a space belongs to it. */
function placeNamedBy(word: string): NamedPlace | undefined {
  if (!/[.@]/.test(word)) return undefined;
  for (const part of word.split(beforeAddress)) {
    const place = placeAtStart(part);
    if (place) return place;
  }
  return undefined;
}

function placeAtStart(part: string): NamedPlace | undefined {
  const start = part.slice(0, LONGEST_ADDRESS).replace(opening, "");
  const [, web] = webAddress.exec(start) ?? [];
  if (web !== undefined) return { host: web };
  const [, mailbox] = mailAddress.exec(start) ?? [];
  if (mailbox !== undefined) return { host: mailbox.replace(/^.*@/, ""), mailbox };
  const [, host, ending = ""] = bareHost.exec(start) ?? [];
  return host === undefined || fileEnding.test(ending) ? undefined : { host };
}

function isSameHost(one: string, other: string): boolean {
  const read = (host: string) => URL.parse(`https://${host}`)?.hostname.replace(/^www\./, "");
  return read(one) !== undefined && read(one) === read(other);
}

const isMisread = (host: string) => mixedScripts.test(host) || lookalike.test(host);
