// A message that asks for a reminder, taken apart: when, and of what. "Remind me tomorrow to
// meet Ines on Friday" names two days, and only one of them is for us. When it isn't plain
// which, nothing is read from it, and the person is asked.

import { isTraditional, ownLetters } from "../spoken/language-of.ts";
import type { Language } from "./language.ts";
import { chinese } from "./languages/chinese.ts";
import { english } from "./languages/english.ts";
import { japanese } from "./languages/japanese.ts";
import { korean } from "./languages/korean.ts";
import { portuguese } from "./languages/portuguese.ts";
import { spanish } from "./languages/spanish.ts";
import { thai } from "./languages/thai.ts";
import type { Piece } from "./pieces.ts";
import { reckon, type When } from "./reckon.ts";

export interface ReminderRequest {
  /** A locale of the interface. */
  readonly locale: string;
  /** What was said of the time: more than one where that isn't plain, or none. */
  readonly readings: readonly (readonly Piece[])[];
  /** "" when nothing but a time was said. */
  readonly what: string;
  /** Words about time are left in it, and may be part of the matter or not. */
  readonly hasTimes: boolean;
  /** Several reminders in one message: it isn't plain which words belong to which time. */
  readonly isSeveral: boolean;
  /** Otherwise it may have been no wish at all, one for a single time, or the time of a fact. */
  readonly isSure: boolean;
  /** Others were to be reminded, too. */
  readonly isForOthers?: boolean;
  /** They want one reminder less, or to see those that there are. */
  readonly isRefusal?: true;
}

const MOST_READ = 1000;
const LEAST_MATTER = 3;

/** Finds every time that the request can mean. */
export function timesMeant(
  request: ReminderRequest,
  now: number,
  timeZone: string,
): readonly When[] {
  const found = request.readings.map((pieces) => reckon(pieces, now, timeZone));
  // An hour that doesn't fit isn't that of the matter: it is none that we understood.
  if (found.some(({ length }) => length === 0)) return [];
  return [...new Map(found.flat().map((when) => [JSON.stringify(when), when])).values()];
}

export interface Speaker {
  readonly language: Language;
  /** It can be what is spoken only where these signs are. */
  readonly signs: RegExp;
  readonly localeOf: (text: string) => string;
}

/** Those whose signs are the rarest come first. */
export const speakers: readonly Speaker[] = [
  { language: japanese, signs: ownLetters.ja, localeOf: () => "ja" },
  { language: korean, signs: ownLetters.ko, localeOf: () => "ko" },
  { language: thai, signs: ownLetters.th, localeOf: () => "th" },
  {
    language: chinese,
    signs: /\p{Script=Han}/u,
    localeOf: (text) => (isTraditional(text) ? "zh-HK" : "zh-CN"),
  },
  { language: english, signs: /[a-z]/i, localeOf: () => "en" },
  { language: portuguese, signs: /[a-z]/i, localeOf: () => "pt" },
  { language: spanish, signs: /[a-z]/i, localeOf: () => "es" },
];

/** Undefined when it asks for something else. */
export function readRequest(content: string): ReminderRequest | undefined {
  const whole = content.replace(/\s+/g, " ").trim();
  const written = plainly(whole.slice(0, MOST_READ));
  const more = whole.length > MOST_READ ? "…" : "";
  const possible = speakers.filter(({ signs }) => signs.test(written));
  const called = possible.reduce(withoutTold, written);
  const text = possible.reduce(withoutOthers, called);
  const isForOthers = text !== written;
  const refuses = possible.find(({ language }) => has(language, "refusal", text));
  if (refuses)
    return {
      locale: refuses.localeOf(text),
      readings: [],
      what: "",
      hasTimes: false,
      isSeveral: false,
      isSure: true,
      isRefusal: true,
    };
  const asks = possible.find(({ language }) => has(language, "request", text));
  for (const { language, localeOf } of asks ? [asks] : possible) {
    const read = readIn(language, text);
    const what = read?.what && read.what + more;
    if (!read) continue;
    const isSure = read.isSure && called === written;
    return { locale: localeOf(text), ...read, isSure, what: what ?? "", isForOthers };
  }
  return undefined;
}

const has = (language: Language, list: "request" | "refusal" | "again", text: string) =>
  language.pattern(language[list], "iu").test(text);

/** Without a time, it is to be told at once, and no reminder. */
function withoutTold(text: string, { language }: Speaker): string {
  const [told, reads] = language.othersTold ?? [];
  const hasTime = () => language.find(text).some(({ pieces }) => hasHour(pieces));
  return told && reads && language.pattern(told, "iu").test(text) && hasTime()
    ? text.replace(language.pattern(told, "iu"), reads)
    : text;
}

/** "Remind all of us" becomes "remind me": what follows reads the same. */
const withoutOthers = (text: string, { language }: Speaker): string =>
  text.replace(language.pattern(language.othersPeople, "iu"), language.remindMe);

/** Wide digits and Thai ones as others write them, each in its place. */
export function plainly(text: string): string {
  return text
    .replace(/[\uff01-\uff5e]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/[๐-๙]/g, (digit) => String(digit.charCodeAt(0) - 0x0e50));
}

interface Span {
  readonly start: number;
  readonly end: number;
}

interface Phrase extends Span {
  readonly pieces: readonly Piece[];
}

function readIn(language: Language, text: string): Omit<ReminderRequest, "locale"> | undefined {
  const strong = language.pattern(language.request, "iu").exec(text);
  const weak =
    strong || !language.weakRequest
      ? null
      : language.pattern(language.weakRequest, "iu").exec(text);
  const request = strong ?? weak;
  const asked = request
    ? { start: request.index, end: request.index + request[0].length }
    : { start: 0, end: 0 };
  if (!request && !has(language, "again", text)) return undefined;
  const phrases = phrasesIn(language, text, asked);
  const beside = withOneDay(
    phrases.filter((phrase) => isBeside(language, text, phrase, asked)),
    asked,
  );
  const [last] = phrases;
  const isOne = last && phrases.length === 1;
  const isLast = isOne && isAtEnd(language, text, last);
  // "I take my pills at eight, remind me": it may be their hour, or that of the reminder.
  const isBefore = isOne && request && isOnly(language, "polite", text.slice(asked.end));
  // "Remind me at five gym": what follows may be more about the time.
  const isNext = last && request && isNextTo(language, text, last, asked);
  const chosen = beside.length > 0 ? beside : isLast || isBefore || isNext ? [last] : [];
  const said = chosen.flatMap(({ pieces }) => pieces);
  const isRhythm = said.some(({ kind }) => kind === "every");
  const isAt = (phrase: Phrase) => isTimed(language, phrase, text);
  const isWish = strong ?? (weak && (phrases.some(isAt) || (beside.length > 0 && hasHour(said))));
  // "How many sign-ups do we have every day?" wants an answer, and once.
  const isQuestion = /[?？]\s*$/.test(text);
  if (!isWish && (!isRhythm || isQuestion)) return undefined;
  const what = matter(language, text, [asked, ...chosen]);
  const others = phrases.filter((phrase) => !chosen.includes(phrase));
  const isTorn = others.some((other) =>
    chosen.some(
      (phrase) =>
        isNear(text, phrase, other) &&
        !isBehindHour(language, text, phrase, other) &&
        !isBetween(asked, phrase, other),
    ),
  );
  const isAside = language.asides && language.pattern(language.asides, "iu").test(what);
  const isFact = !isNamed(text) && tellsFact(language, text.slice(asked.end), what);
  if (isFact && weak) return undefined;
  // "Tomorrow", and further on "at 4": the hour may be that of the matter.
  const hours = hasHour(said) ? [] : others.filter(({ pieces }) => isHourAlone(pieces));
  return {
    readings: isTorn || isAside ? [] : [said, ...hours.map(({ pieces }) => [...said, ...pieces])],
    what,
    hasTimes: others.length > 0,
    isSeveral: areSeveral(language, text, chosen, others),
    // "Every Monday at nine I have a meeting" may be no wish at all, and "on Monday and
    // Tuesday" may be every week or once.
    isSure:
      Boolean(strong ?? (weak && chosen.some(isAt))) &&
      (beside.length > 0 || isLast === true) &&
      !isFact &&
      (isRhythm || said.filter(isWeekday).length < 2),
  };
}

const isWeekday = ({ kind }: Piece) => kind === "weekday";

const DAYS: ReadonlySet<Piece["kind"]> = new Set(["day", "weekday", "week", "date", "month-end"]);
const namesDay = ({ pieces }: Phrase) => pieces.some(({ kind }) => DAYS.has(kind));

/** "Tonight remind me that tomorrow is a holiday": the day behind the request is the matter's. */
function withOneDay(beside: readonly Phrase[], asked: Span): readonly Phrase[] {
  const before = beside.filter(({ end }) => end <= asked.start);
  const isTold =
    before.some(namesDay) && beside.some((one) => namesDay(one) && !before.includes(one));
  return isTold ? before : beside;
}

/** What stands between quotation marks or behind a colon is a matter, whatever it says. */
const isNamed = (text: string) => /[「“]|:(?!\d)/.test(text);

/** Where words are set apart, a fact begins right after "remind me". */
function tellsFact({ facts, hasBlanks, pattern }: Language, rest: string, what: string): boolean {
  const fact = pattern(facts, "iu");
  return hasBlanks
    ? new RegExp(`^\\s*${fact.source}`, "iu").test(rest)
    : fact.test(rest) || fact.test(what);
}

function areSeveral(
  language: Language,
  text: string,
  chosen: readonly Phrase[],
  others: readonly Phrase[],
): boolean {
  const isPlain = ({ pieces }: Phrase) => pieces.every(({ kind }) => kind !== "unclear");
  const clocks = chosen.flatMap(({ pieces }) => pieces.filter(({ kind }) => kind === "clock"));
  if (clocks.length > 1) return chosen.every(isPlain);
  const [first] = chosen;
  if (!first) return others.filter((other) => hasHour(other.pieces) && isPlain(other)).length > 1;
  const { request, joining, pattern } = language;
  if (others.length > 0 && [...text.matchAll(pattern(request))].length > 1) return true;
  const next = new RegExp(`[,;.!?。、！？]|${pattern(joining, "iu").source}`, "giu");
  return others.some(({ start }) => {
    if (start <= first.end) return false;
    const before = text.slice(first.end, start);
    const last = [...before.matchAll(next)].at(-1);
    return last && isOnly(language, "glue", before.slice(last.index + last[0].length));
  });
}

/** Next to "remind me", or where the sentence begins. */
function isBeside(language: Language, text: string, { start, end }: Phrase, asked: Span): boolean {
  const isGlue = (from: number, to: number) => isOnly(language, "glue", text.slice(from, to));
  if (end <= asked.start) {
    const isFirst = isGlue(0, start);
    const isNext = isGlue(end, asked.start);
    return language.isVerbLast || !language.hasBlanks ? isFirst || isNext : isFirst && isNext;
  }
  if (!isNextTo(language, text, { start, end }, asked)) return false;
  if (asked.end === 0) return true;
  const goesOn = language.goesOn && language.pattern(language.goesOn, "iu").source;
  return (
    !goesOn || new RegExp(`^(?:\\s*[.:;!?]|[\\s,]*(?:$|${goesOn}))`, "iu").test(text.slice(end))
  );
}

const isNextTo = (language: Language, text: string, { start }: Span, asked: Span): boolean =>
  start >= asked.end && isOnly(language, "glue", text.slice(asked.end, start));

function isAtEnd(language: Language, text: string, { start, end }: Phrase): boolean {
  const { ownedBy, pattern } = language;
  const isOwned =
    ownedBy !== undefined &&
    new RegExp(`${pattern(ownedBy, "iu").source}\\s*$`, "iu").test(text.slice(0, start));
  return !isOwned && isOnly(language, "polite", text.slice(end));
}

/** "내일 날씨 알려줘" asks for the weather of tomorrow, and "3시 회의 알려줘" perhaps for a meeting. */
const isTimed = ({ isVerbLast }: Language, { pieces, end }: Phrase, text: string) =>
  !isVerbLast ||
  pieces.some(({ kind }) => kind === "after" || kind === "every") ||
  /^(?: ?(?:[쯤경전뒤후頃前後]|정각|ごろ|まで|까지))?(?:에|に)/.test(text.slice(end));

/** "9시에 근무 시간": the hour has ended, and what comes then is the matter. */
const isBehindHour = ({ behindHours }: Language, text: string, said: Phrase, next: Span): boolean =>
  behindHours !== undefined &&
  next.start > said.end &&
  hasHour(said.pieces) &&
  new RegExp(`^\\s*(?:${behindHours})`, "u").test(text.slice(said.end));

const isBetween = (span: Span, one: Span, other: Span) =>
  Math.min(one.end, other.end) <= span.start && span.end <= Math.max(one.start, other.start);

/** Too little stands between them for a matter of its own. */
function isNear(text: string, one: Span, other: Span): boolean {
  const between = text.slice(Math.min(one.end, other.end), Math.max(one.start, other.start));
  return between.replace(/\s/g, "").length <= LEAST_MATTER;
}

const hasHour = (pieces: readonly Piece[]) =>
  pieces.some(
    (piece) =>
      piece.kind === "clock" ||
      piece.kind === "part" ||
      (piece.kind === "after" && (piece.unit === "hour" || piece.unit === "minute")) ||
      (piece.kind === "every" && (piece.unit === "hour" || piece.unit === "minute")),
  );
const isHourAlone = (pieces: readonly Piece[]) =>
  pieces.every(({ kind }) => kind === "clock" || kind === "part" || kind === "unclear");

/** Whether there is nothing else, blanks, signs and politeness aside. */
function isOnly(language: Language, list: "glue" | "polite" | "pointing", text: string): boolean {
  const rest = text.replace(language.pattern(language[list]), "");
  return rest.replace(language.pattern(language.polite), "").replace(/[\s\p{P}]+/gu, "") === "";
}

/** Pieces that nothing but glue sets apart, except those that belong to the matter. */
function phrasesIn(language: Language, text: string, asked: Span): readonly Phrase[] {
  const phrases: Phrase[] = [];
  const isGlue = (from: number, to: number) => isOnly(language, "glue", text.slice(from, to));
  /** The end of the last words about time that belong to the matter. */
  let ofMatter = 0;
  for (const { start, end, pieces } of language.find(text)) {
    const last = phrases.at(-1);
    const between = last && text.slice(last.end, start);
    const isNext = end <= asked.start && isGlue(end, asked.start);
    if (pieces.length === 0) continue;
    if (ofMatter > 0 && !isNext && isGlue(ofMatter, start)) {
      ofMatter = end;
      continue;
    }
    if (last && between !== undefined && isOnly(language, "glue", between)) {
      if (!isNext && isPartOfMatter(language, last.pieces, between, pieces)) {
        ofMatter = end;
        continue;
      }
      phrases.splice(-1, 1, { ...last, end, pieces: [...last.pieces, ...pieces] });
    } else phrases.push({ start, end, pieces });
  }
  const { owning, limitsBefore, limitsAfter } = language;
  const owns = new RegExp(`^(?:${owning})`, "iu");
  const before = new RegExp(
    `${language.pattern(limitsBefore, "iu").source}\\s*$|\\d(?:\\s*[-–~〜～]\\s*)?$`,
    "iu",
  );
  const after = new RegExp(`^\\s*(?:${language.pattern(limitsAfter, "iu").source}|\\d)`, "iu");
  return phrases
    .filter(({ end }) => !owns.test(text.slice(end)))
    .map((phrase) => {
      const isLimited =
        before.test(text.slice(0, phrase.start)) || after.test(text.slice(phrase.end));
      return isLimited ? { ...phrase, pieces: [...phrase.pieces, { kind: "unclear" }] } : phrase;
    });
}

/**
 * "9시에 밤 기차", "18時に明日の夕食": the day, and which half of it is meant, stand before the hour.
 * "At nine, every day" can be said in that order, too.
 */
function isPartOfMatter(
  { behindHours }: Language,
  said: readonly Piece[],
  between: string,
  next: readonly Piece[],
): boolean {
  const last = said.at(-1)?.kind;
  const hasEnded =
    last === "clock" ||
    (last === "after" && !hasHour(next)) ||
    (last === "part" && !next.some(({ kind }) => kind === "clock"));
  return (
    behindHours !== undefined &&
    hasEnded &&
    next.every(({ kind }) => kind !== "every") &&
    new RegExp(`^\\s*(?:${behindHours})`, "u").test(between)
  );
}

/** What is left of the message, without the words that held it together. */
function matter(language: Language, text: string, taken: readonly Span[]): string {
  const { isVerbLast, hasBlanks, joints, glue, polite, weakRequest } = language;
  const starting = (list: string) =>
    new RegExp(`^[\\s\\p{P}]*(?:${language.pattern(list, "iu").source})`, "iu");
  const ending = (list: string) =>
    new RegExp(`(?:${language.pattern(list, "iu").source})[\\s.,;:!?。，、！？]*$`, "iu");
  const [request, ...whens] = taken;
  const spans = [...taken].sort((left, right) => left.start - right.start);
  const isPointing = (part: string) => isOnly(language, "pointing", part);
  // "My flight is at six, so remind me at three to pack" is about the packing.
  const own = spans
    .reduceRight(
      (left, { start, end }) =>
        start < (request?.end ?? 0) ? left : left.slice(0, start) + left.slice(end),
      text,
    )
    .slice(request?.end);
  const isAbout = starting(joints).test(own);
  const points = [text.slice(request?.start, request?.end), own.replace(starting(joints), "")].some(
    (part) => /\p{L}/u.test(part) && isPointing(part),
  );
  const parts: string[] = [];
  let from = 0;
  for (const { start, end } of [...spans, { start: text.length, end: text.length }]) {
    const part = text.slice(from, Math.max(from, start));
    const isAfterWhen = whens.some((when) => when.end === from);
    const isBeforeWhen = whens.some((when) => when.start === start);
    const isJoined = isVerbLast ? isAfterWhen : isBeforeWhen;
    const plain = isJoined ? withoutAll(part, (isVerbLast ? starting : ending)(glue)) : part;
    // "Hello! Remind me …": a sentence before the request is none of its matter.
    const isGreeting =
      hasBlanks &&
      start === request?.start &&
      !points &&
      (isAbout || (/[.!?,]\s*$/.test(part) && language.find(part).length === 0));
    if (/[\p{L}\p{N}]/u.test(plain) && !isGreeting && !isPointing(plain)) parts.push(plain.trim());
    from = Math.max(from, end);
  }
  const joined = parts.join(hasBlanks || /[a-z\uac00-\ud7af] /i.test(text) ? " " : "");
  const bare = [
    starting(polite),
    ending(polite),
    ...(isVerbLast && weakRequest ? [ending(weakRequest)] : []),
    (isVerbLast ? ending : starting)(joints),
  ];
  return bare
    .reduce(withoutAll, joined)
    .replace(/^[\s,;:.!?。，、！？：–—-]+|[\s,;:.!?。，、！？–—-]+$/gu, "")
    .replace(/^[「“"](.*)[」”"]$/u, "$1");
}

/** One after the other: a pattern that repeats itself could take years over a row of commas. */
function withoutAll(text: string, found: RegExp): string {
  const rest = text.replace(found, "");
  return rest === text ? rest : withoutAll(rest, found);
}
