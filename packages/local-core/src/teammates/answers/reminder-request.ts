// What a message that asks for a reminder says already. A phrase fills a field of the card, and
// leaves the text, only where it stands as the card or the platform writes it. All else is chosen.

import { bcp47For } from "@orvane/protocol/i18n/locales";
import { atTime } from "@orvane/protocol/schedule-text";
import { wallTimeAt } from "@orvane/protocol/time-zones";
import type { Reader } from "../when-text.ts";
import { inMinutes, type ReminderFields, relative, rhythmOptions } from "./reminder-card.ts";
import { sharedTexts } from "./reminder-texts.ts";

/** Who says this asks for a reminder. */
const requests: Readonly<Record<string, RegExp>> = {
  en: /\bremind(?:ers?)?\b/i,
  es: /\brecu[eé]rda(?:me|nos)|recordatorio/i,
  pt: /\bme lembr|\blembr(?:e|a)-me|lembrete/i,
  "zh-CN": /提醒/,
  "zh-HK": /提醒/,
  ja: /リマインド|リマインダー/,
  ko: /라고 알려|알림/,
  th: /เตือน/,
};

export function languageOfRequest(content: string, personLocale: string): string | undefined {
  const text = content.slice(0, MOST_READ);
  return [personLocale, ...Object.keys(requests)].find((locale) => requests[locale]?.test(text));
}

/** What is said around the matter. */
const asking =
  /\b(?:please )?remind me(?: (?:to|of|about|that)\b)?|\brecu[eé]rdame(?: (?:que|de)\b)?|\b(?:me lembr[ae]|lembr[ae]-me)(?: (?:de|que)\b)?|提醒我|[をの]*リマインドして(?:ください)?|알려 ?(?:줘|주세요)|เตือนฉัน ?(?:ให้|ว่า)?/iu;

/** Of the two ways to say "in" ten minutes, the platform writes the first. */
const within: Readonly<Record<string, readonly [string, string]>> = {
  es: ["dentro de", "en"],
  pt: ["em", "daqui a"],
  ko: ["후", "뒤"],
  th: ["ในอีก", "อีก"],
};

/** "Day after tomorrow", "por la mañana" and "大后天" are other times than the word in them. */
const NOT_BEHIND = "(?<!\\p{Script=Latin}|[\\d:大]|\\b(?:after|la|esta)\\s)";
const NOT_WITHIN = "(?<!\\p{Script=Latin}(?=\\p{Script=Latin})|\\d(?=:?\\d))";
/** With one of these, 7:30 is another time than on the clock. */
const laterHalf =
  /\b(?:tonight|evening|night|afternoon|noche|tarde|noite)\b|[晚夜]|下午|午後|오후|저녁|밤|บ่าย|เย็น|ค่ำ|คืน|ทุ่ม/i;
const MOST_READ = 1000;
const MOST_MINUTES = 7 * 24 * 60;

export function readRequest(content: string, reader: Reader, now: number): ReminderFields {
  const { locale } = reader;
  const whole = content
    .replace(/\s+/g, " ")
    .replace(/[０-９：]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0));
  let text = whole.slice(0, MOST_READ);
  const take = (phrase: string): boolean => {
    const rest = text.replace(asWritten(phrase), " ");
    const isFound = rest !== text;
    text = rest;
    return isFound;
  };

  const counts = (text.match(/\d{1,5}/g) ?? []).map(Number);
  const takeMinutes = (count: number) => {
    const phrase = inMinutes(count, locale);
    return take(phrase) || take(phrase.replace(...(within[locale] ?? ["", ""])));
  };
  const minutes = [...new Set(counts.flatMap((count) => [count, count * 60]))].find(
    (count) => count > 0 && count <= MOST_MINUTES && takeMinutes(count),
  );
  const day = minutes === undefined ? takeDay(locale, take) : "";
  const time = minutes === undefined ? takeTime(text, locale, take) : undefined;
  const { hour, minute } = wallTimeAt(now, reader.timeZone);
  const isAhead = time && time.hour * 60 + time.minute > hour * 60 + minute;
  const matter = text.replace(/\s+/g, " ").replace(asking, " ").trim();
  return {
    what: `${matter.replace(/^[\s,:;、，。]+|[\s,:;.、，。]+$/g, "")}${whole.slice(MOST_READ)}`,
    soon: minutes === undefined ? (day || time ? "other" : "") : `+${minutes}`,
    day: day || (isAhead ? "+0" : ""),
    hour: time ? String(time.hour) : "",
    minute: String(time?.minute ?? 0),
  };
}

function asWritten(phrase: string): RegExp {
  const signs = phrase.trim().replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  const inside = signs.replace(/\s+/g, "\\s*");
  return new RegExp(`${NOT_BEHIND}${inside}${NOT_WITHIN}[に에]?`, "iu");
}

function takeDay(locale: string, take: (phrase: string) => boolean): string {
  const rhythm = rhythmOptions(locale).find(({ label }) => take(label));
  if (rhythm) return rhythm.value;
  const days = [1, 0].find((count) => take(relative(locale).format(count, "day")));
  return days === undefined ? "" : `+${days}`;
}

/** Of two times, either may be that of the matter. */
function takeTime(text: string, locale: string, take: (phrase: string) => boolean) {
  const [found, ...more] = text.matchAll(/(?<!\d)(\d{1,2})(?::([0-5]\d))?(?!:?\d)/g);
  if (!found || more.some(([, , minute]) => minute)) return undefined;
  const [said, written, minutes] = found;
  const [clock, minute] = [Number(written), Number(minutes ?? 0)];
  const phrase = (hour: number, time: string) =>
    atTime(sharedTexts(locale), hour, 0).replace(/\d+:\d+/, time);
  const takeAny = (hour: number, time: string) => take(phrase(hour, time)) || take(time);
  for (const hour of [clock % 12, (clock % 12) + 12]) {
    const time = new Date(2000, 0, 1, hour, minute).toLocaleTimeString(bcp47For(locale), {
      hour: "numeric",
      ...(minutes && { minute: "2-digit" }),
      hour12: true,
    });
    if (clock <= 12 && takeAny(hour, time)) return { hour, minute };
  }
  const isPlain = minutes !== undefined && clock < 24 && (clock > 12 || !laterHalf.test(text));
  return isPlain && takeAny(clock, said) ? { hour: clock, minute } : undefined;
}
