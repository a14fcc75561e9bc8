// What a message that asks for a reminder says already. A phrase fills a field of the card, and
// leaves the text, only where it stands as the card or the platform writes it. All else is chosen.

import { bcp47For } from "@orvane/protocol/i18n/locales";
import { atTime } from "@orvane/protocol/schedule-text";
import { wallTimeAt } from "@orvane/protocol/time-zones";
import { sharedTexts } from "../spoken/spoken.ts";
import type { Reader } from "../when-text.ts";
import { inMinutes, type ReminderFields, relative, rhythmOptions } from "./reminder-card.ts";

/** Who says this asks for a reminder. */
const requests: Readonly<Record<string, RegExp>> = {
  en: /\bremind(?:ers?)?\b/i,
  es: /\brecu[eé]rda(?:me|nos)|\brecordar(?:me|nos)|\bme (?:recuerdas?|\S+ recordar)|recordatorio/i,
  pt: /\bme lembr|\blembr(?:e|a)-me|lembrete/i,
  "zh-CN": /提醒/,
  "zh-HK": /提醒/,
  ja: /リマインド|リマインダー/,
  ko: /라고 알려|알림/,
  th: /เตือน/,
};

/**
 * The person's own language is tried first, then the others in the order of the table. 提醒 stands
 * for both kinds of Chinese, so for somebody who reads English it gives "zh-CN". Undefined means
 * that nothing here asks for a reminder.
 */
export function languageOfRequest(content: string, personLocale: string): string | undefined {
  const text = content.slice(0, MOST_READ);
  return [personLocale, ...Object.keys(requests)].find((locale) => requests[locale]?.test(text));
}

/** What is said around the matter. The groups make a question of it. */
const asking = new RegExp(
  [
    /(\b(?:can|could|would|will) you )?(?:\bplease )?\bremind me(?: (?:to|of|about|that)\b)?/,
    /(¿? ?\b(?:me )?(?:puedes?|podr[ií]as?) (?:por favor )?recordar(?:me)?|¿? ?\bme recuerdas?)(?: (?:que|de)\b)?/,
    /(?:\bpor favor,? )?\brecu[eé]rdame(?: (?:que|de)\b)?/,
    /(\b(?:você )?(?:pode|podes|poderia|podias) )?(?:\bpor favor,? )?\b(?:me lembr(?:ar|a|e)|lembr(?:ar|a|e)-me)(?: (?:de|que))?\b/,
    /(?:[请請]|麻[烦煩])?([你您]? ?(?:能不能|能|可不可以|可唔可以|可以))? ?(?:[帮幫]我)? ?提醒我(?:一下)?/,
    /[をの]*リマインド(?:して(?:ください|((?:くれ|もらえ|いただけ)(?:ますか|ませんか|る)))?|お願いします)/,
    /알려 ?(?:줘요?|주세요|(줄래요?|주시겠어요|줄 수 있어요?|주실 수 있나요))/,
    /(?:กรุณา|รบกวน)?(?:ช่วย)?เตือน(?:ฉัน|ผม)(?:หน่อย)? ?(?:ให้|ว่า)?/,
  ]
    .map(({ source }) => source)
    .join("|"),
  "iu",
);
/**
 * Cut only when the request itself was a question. "Can you remind me to call the bank?" loses its
 * mark, while "Remind me to ask: who pays?" keeps it, as it belongs to the matter.
 */
const questionEnd = /[吗嗎]?[\s?？]*$/u;
const politeEnd = /(?:,? (?:please|por favor)| ?(?:หน่อย)?ได้ไหม(?:ครับ|ค่ะ|คะ)?)[\s.!?]*$/iu;

/** An hour without minutes. "Look at 8 pictures" has none. */
const hourSaid =
  /(?:at|a las?|às?) (\d{1,2})(?:h|(?: o'clock)?( in the morning| de la mañana| da manhã)?)(?![\p{L}\d:])|(早上|上午|朝|午前|아침 ?|오전 ?)?(\d{1,2}) ?(?:[点點][钟鐘]?|時|시|โมง)(เช้า)?[に에]?/u
    .source;
/**
 * An hour counts only at the start or the end of the matter. The pattern is in here twice, so its
 * groups are too, and hourByDay has to look through them all.
 */
const hourBeside = new RegExp(`^(?:${hourSaid})|(?<!\\S)(?:${hourSaid})$`, "iu");

/** Of the two ways to say "in" ten minutes, the platform writes the first. */
const within: Readonly<Record<string, readonly [string, string]>> = {
  es: ["dentro de", "en"],
  pt: ["em", "daqui a"],
  ko: ["후", "뒤"],
  th: ["ในอีก", "อีก"],
};

/**
 * The positions match the words in numberWords: 15 is the seventh number, and "fifteen" the
 * seventh word. A number added here needs a word at the same place in every language.
 */
const SPELLED = [1, 2, 3, 4, 5, 10, 15, 20, 30];
/** How people write these numbers in words. */
const numberWords: Readonly<Record<string, string>> = {
  en: "an?|one two three four five ten fifteen twenty thirty",
  es: "una? dos tres cuatro cinco diez quince veinte treinta",
  pt: "uma? dois|duas três quatro cinco dez quinze vinte trinta",
  "zh-CN": "一 二|两 三 四 五 十 十五 二十 三十",
  "zh-HK": "一 二|兩 三 四 五 十 十五 二十 三十",
  ja: "一 二 三 四 五 十 十五 二十 三十",
  ko: "일|한 이|두 삼|세 사|네 오|다섯 십|열 십오 이십 삼십",
  th: "หนึ่ง สอง สาม สี่ ห้า สิบ สิบห้า ยี่สิบ สามสิบ",
};
/** Forty minutes aren't ten. */
const NOT_IN_NUMBER =
  "(?<![一二三四五六七八九十百两兩일이삼사오육칠팔구십열](?=[一二三四五十两兩일이삼사오십열한두세네다]))";

/** "Day after tomorrow", "por la mañana" and "大后天" are other times than the word in them. */
const NOT_BEHIND = "(?<!\\p{Script=Latin}|[\\d:大]|\\b(?:after|la|esta)\\s)";
/**
 * Keeps a phrase from ending inside a longer word or number: "at 8" is not taken out of "at 80" or
 * "at 8:30".
 */
const NOT_WITHIN = "(?<!\\p{Script=Latin}(?=\\p{Script=Latin})|\\d(?=:?\\d))";
/** With one of these, 7:30 is another time than on the clock. */
const laterHalf =
  /\b(?:tonight|evening|night|afternoon|noche|tarde|noite)\b|[晚夜]|下午|午後|오후|저녁|밤|บ่าย|เย็น|ค่ำ|คืน|ทุ่ม/i;
/**
 * Patterns run over this many characters only. What lies beyond is added to the matter untouched.
 */
const MOST_READ = 1000;
/**
 * One week, or 10,080 minutes. A longer delay isn't taken and stays in the text.
 */
const MOST_MINUTES = 7 * 24 * 60;

/**
 * Works by removal: what is recognised is cut out of the text, and what remains is the matter.
 * "Remind me in 10 minutes to call the bank" loses "in 10 minutes" and then "Remind me to", which
 * gives soon "+10" and what "call the bank". The order of the steps matters, since each sees only
 * what the earlier ones left.
 */
export function readRequest(content: string, reader: Reader, now: number): ReminderFields {
  const { locale } = reader;
  // Full-width digits and colons become plain ones, so "８：３０" reads "8:30". This comes before the
  // cut at MOST_READ, so that the head and the rest meet exactly.
  const whole = content
    .replace(/\s+/g, " ")
    .replace(/[０-９：]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0));
  let text = whole.slice(0, MOST_READ);
  // Removes the first place where the phrase stands and says whether there was one. A call that
  // returns true has changed the text for all later ones.
  const take = (phrase: string): boolean => {
    const rest = text.replace(asWritten(phrase, locale), " ");
    const isFound = rest !== text;
    text = rest;
    return isFound;
  };

  // Numbers written in digits are tried first, then those that may be spelled out.
  const counts = [...(text.match(/\d{1,5}/g) ?? []).map(Number), ...SPELLED];
  const takeMinutes = (count: number) => {
    const phrase = inMinutes(count, locale);
    return take(phrase) || take(phrase.replace(...(within[locale] ?? ["", ""])));
  };
  // Each number is tried as minutes and as hours. For "in 2 hours", 2 gives "in 2 minutes", which
  // isn't there, and 120 gives "in 2 hours", which is. The search stops at the first hit, so only
  // one delay is removed.
  const minutes = [...new Set(counts.flatMap((count) => [count, count * 60]))].find(
    (count) => count > 0 && count <= MOST_MINUTES && takeMinutes(count),
  );
  // A delay fixes the moment already. Any day or clock time beside it is left in the matter.
  const day = minutes === undefined ? takeDay(locale, take) : "";
  const { hour, minute } = wallTimeAt(now, reader.timeZone);
  const isLater = (time: Time) => time.hour * 60 + time.minute > hour * 60 + minute;
  const takeHour = (): Time | undefined => {
    // The hour is sought in the matter, where the request words no longer hide its place at the
    // edge, but removed from the full text. "Remind me at 8 to call" thus becomes "Remind me to
    // call", and the later matterIn can drop the "to" as well.
    const found = laterHalf.test(text) ? undefined : hourByDay(matterIn(text));
    // Without a day, an hour that has passed today is not taken: at 10:00, "at 9" stays in the
    // matter.
    if (!found || (day === "" && !isLater(found))) return undefined;
    text = text.replace(/\s+/g, " ").replace(found.said, " ");
    return found;
  };
  const time = minutes === undefined ? (takeTime(text, locale, take) ?? takeHour()) : undefined;
  // A time without a day means today if it is still ahead. At 10:00, "at 14:30" gives day "+0",
  // hour "14" and minute "30". A time that has passed leaves the day empty, so the person must
  // choose.
  const isAhead = time && isLater(time);
  return {
    what: `${matterIn(text)}${whole.slice(MOST_READ)}`,
    soon: minutes === undefined ? (day || time ? "other" : "") : `+${minutes}`,
    day: day || (isAhead ? "+0" : ""),
    hour: time ? String(time.hour) : "",
    minute: String(time?.minute ?? 0),
  };
}

interface Time {
  readonly hour: number;
  readonly minute: number;
}

/** At 8 is in the morning, and at 3 in the afternoon. The card shows it, and another one is near. */
function hourByDay(matter: string): (Time & { readonly said: string }) | undefined {
  const [said, ...groups] = hourBeside.exec(matter) ?? [];
  const found = groups.filter(Boolean);
  // The groups hold the number and perhaps a word for the morning, before or after it, so the
  // number is found by its digit. 0 and anything above 23 are refused.
  const number = Number(found.find((group) => /^\d/.test(group)));
  if (said === undefined || number < 1 || number > 23) return undefined;
  const isMorning = found.length > 1;
  // Hours 1 to 6 move to the afternoon unless the morning was named: "at 3" is 15, "at 3 in the
  // morning" is 3, and "at 7" stays 7.
  return { said, hour: number < 7 && !isMorning ? number + 12 : number, minute: 0 };
}

function matterIn(text: string): string {
  const said = text.replace(/\s+/g, " ");
  // Only the questioning forms, such as "can you", fill a group. A plain "remind me" matches
  // without one.
  const isQuestion = asking.exec(said)?.slice(1).some(Boolean);
  return said
    .replace(asking, " ")
    .replace(isQuestion ? questionEnd : "", "")
    .replace(politeEnd, "")
    .replace(/^[\s,:;、，。の]+|[\s,:;.、，。]+$/g, "");
}

function asWritten(phrase: string, locale: string): RegExp {
  const signs = phrase.trim().replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  // Spaces become optional, and the first number may also be a word, so "in 10 minutes" finds "in
  // ten minutes" and "in 10minutes". Numbers outside SPELLED have no word and match as digits
  // only.
  const inside = signs.replace(/\s+/g, "\\s*").replace(/\d+/, (number) => {
    const words = numberWords[locale]?.split(" ")[SPELLED.indexOf(Number(number))];
    return words ? `(?:${number}|(?:${words})\\s*)` : number;
  });
  return new RegExp(`${NOT_BEHIND}${NOT_IN_NUMBER}${inside}${NOT_WITHIN}[に에]?`, "iu");
}

function takeDay(locale: string, take: (phrase: string) => boolean): string {
  // The search has an effect: it ends at the first label that take could remove. Rhythms come
  // before single days, and only one of them is read.
  const rhythm = rhythmOptions(locale).find(({ label }) => take(label));
  if (rhythm) return rhythm.value;
  const days = [1, 0].find((count) => take(relative(locale).format(count, "day")));
  return days === undefined ? "" : `+${days}`;
}

/** Of two times, either may be that of the matter. */
function takeTime(text: string, locale: string, take: (phrase: string) => boolean) {
  const [found, ...more] = text.matchAll(/(?<!\d)(\d{1,2})(?::([0-5]\d))?(?!:?\d)/g);
  // Only the first number can be the time. "At 8 buy 3 eggs" goes on with 8, but in "buy 3 eggs at
  // 8:30" a later number has minutes, so nothing is taken here.
  if (!found || more.some(([, , minute]) => minute)) return undefined;
  const [said, written, minutes] = found;
  const [clock, minute] = [Number(written), Number(minutes ?? 0)];
  const phrase = (hour: number, time: string) =>
    atTime(sharedTexts(locale), hour, 0).replace(/\d+:\d+/, time);
  // The platform writes "下午3时", and people "下午3点".
  const spoken = (time: string) => time.replace("时", "点").replace("時", "點");
  // The longest form goes first, so that a word like "at" leaves the text together with the time.
  const takeAny = (hour: number, time: string) =>
    take(phrase(hour, time)) || take(time) || take(spoken(time));
  // Tries both halves of the day: 8 gives 8 and 20, and 12 gives 0 and 12. The half that the text
  // names is the one that matches.
  for (const hour of [clock % 12, (clock % 12) + 12]) {
    // The date is only a carrier. It is made and written in the same local zone, so the hour comes
    // out as it went in. Minutes are written only if the message had them, since "8 PM" and "8:00
    // PM" are different phrases.
    const time = new Date(2000, 0, 1, hour, minute).toLocaleTimeString(bcp47For(locale), {
      hour: "numeric",
      ...(minutes && { minute: "2-digit" }),
      hour12: true,
    });
    // Hours above 12 are kept out, because 14 would otherwise be looked for as 2.
    if (clock <= 12 && takeAny(hour, time)) return { hour, minute };
  }
  // A time without AM or PM needs its minutes. "19:30" is taken as it stands, but "7:30" only if
  // no word for the later part of the day is in the text.
  const isPlain = minutes !== undefined && clock < 24 && (clock > 12 || !laterHalf.test(text));
  return isPlain && takeAny(clock, said) ? { hour: clock, minute } : undefined;
}
