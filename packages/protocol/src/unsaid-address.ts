// A link whose words hold an address is believed to lead there.

import { unescaped } from "./unescaped.ts";

const unseen = /\p{Default_Ignorable_Code_Point}+/gu;
/** It may stand in quotes or brackets. */
const opening = /^[^\p{L}\p{N}]+/u;
const LONGEST_ADDRESS = 320;
const webAddress = /^(?:https?:\/\/|(?=www\.))([^\s/?#]*[^\s/?#\p{Pe}\p{Pf}"'.,:;!])/iu;
const mailAddress = /^(?:mailto:)?([^\s@/<>()]+@[\p{L}\p{N}.-]*[\p{L}\p{N}])/iu;
const bareHost =
  /^((?:[\p{L}\p{N}][\p{L}\p{M}\p{N}-]*\.)+([a-z]{2,}|\p{L}[\p{L}\p{M}]+))(?![a-z\d_-])/iu;
/** Some scripts have no space behind an address, either. */
const goesOn = /(?<=\.[a-z]{2,})[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}\p{sc=Thai}]+$/iu;
/** Within a word, an address may begin here. Some scripts have no spaces before it. */
const beforeAddress =
  /:(?!\/\/)|[^\p{L}\p{M}\p{N}\-.:/@?#%&+_~]+|(?<=[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}\p{sc=Thai}])(?=[a-z\d])|(?=https?:\/\/)/iu;
/**
 * Places end like this: "pandas.DataFrame", "notes.txt" and "1.介绍" are none. Of the countries' two
 * letters, "py", "sh" and "tf" end files. "bank.rs" may be either, and nobody can tell which.
 */
const placeEnding =
  /^(?:a[c-gilmoq-uwxz]|b[abd-jmnorstvwyz]|c[acdf-ik-oru-z]|d[ejkmoz]|e[cegrstu]|f[ijkmor]|g[abd-ilmnp-uwy]|h[kmnrtu]|i[del-oq-t]|j[emop]|k[eghimnprwyz]|l[abcikr-vy]|m[acdeghk-z]|n[acefgilopruz]|om|p[ae-hk-nrstw]|qa|r[eosuw]|s[a-egi-or-vx-z]|t[cdghj-ortvwz]|u[agksyz]|v[aceginu]|w[fs]|y[et]|z[amw]|agency|app|bank|biz|blog|capital|cash|cloud|com|coop|credit|dev|digital|edu|email|example|exchange|finance|financial|fund|gov|info|insurance|int|loans|mil|money|net|online|org|pro|shop|site|software|store|support|tax|tech|travel|website|wiki|xyz|中[国國]|公司|网络|香港|台[湾灣]|한국|ไทย|рф|рус|укр|бел|срб)$/i;
/** Files and libraries whose names end like that, and which nobody takes for places. */
const wellKnown =
  /^(?:(?:agents|changelog|contributing|license|readme|security)\.md|(?:build|lib|main|mod)\.rs|(?:ado|asp|vb)\.net|socket\.io)$/i;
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
        ? isWithin(mailbox.replace(/^.*@/s, ""), named.host)
        : named.mailbox.toLowerCase() === mailbox.toLowerCase();
    return isSaid && !isMisread(named.host) ? undefined : target.pathname || target.search;
  }
  if (!/^https?:$/.test(target.protocol)) return undefined;
  // What stands before an "@" is no place.
  const isSaid = !named.host.includes("@") && isWithin(target.hostname, named.host);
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
  if (web !== undefined) return { host: web.replace(goesOn, "") };
  const mailbox = mailAddress.exec(start)?.[1]?.replace(goesOn, "");
  // "react@18.2.0" is none.
  if (mailbox !== undefined && /@.*\.[^.\d][^.]+$/.test(mailbox))
    return { host: mailbox.replace(/^.*@/, ""), mailbox };
  const [, host, ending = ""] = bareHost.exec(start) ?? [];
  return host !== undefined && placeEnding.test(ending) && !wellKnown.test(host)
    ? { host }
    : undefined;
}

const read = (host: string) => URL.parse(`https://${host}`)?.hostname.replace(/^www\./, "");

/** "docs.a.example" belongs to "a.example". */
function isWithin(target: string, said: string): boolean {
  const [host, place] = [read(target), read(said)];
  return place !== undefined && `.${host}`.endsWith(`.${place}`);
}

const isMisread = (host: string) => mixedScripts.test(host) || lookalike.test(host);
