// Languages that a section names itself, as "[$-411]" or "[$-F800]": by Windows
// number, by tag, or as the system's own long date or time.

import { languageMarks } from "./language-marks.ts";

export type SystemFormat = "longDate" | "time";

export type LocaleTagInfo =
  | {
      readonly system: SystemFormat;
      readonly japaneseEra: false;
      readonly legacyJapaneseNames: false;
      readonly namesFirstYear?: undefined;
    }
  | {
      readonly system?: undefined;
      readonly tag?: string;
      readonly japaneseEra: boolean;
      /** Month names stay English beside Japanese eras. */
      readonly legacyJapaneseNames: boolean;
      /** Months have the form that they take behind a day. */
      readonly bendsMonths?: boolean;
      /** The first year of an era has a name of its own. */
      readonly namesFirstYear?: boolean;
    };

const JAPANESE = 0x0411;

export function localeTagInfo(section: string): LocaleTagInfo | undefined {
  let tag: string | undefined;
  let japaneseEra = false;
  let legacyJapaneseNames = false;
  let bendsMonths = false;
  let namesFirstYear = false;
  for (const { id, tag: named, variant } of languageMarks(section)) {
    const system = systemFormatKind(named, id);
    if (system) return { system, japaneseEra: false, legacyJapaneseNames: false };
    if (id === JAPANESE || (id === undefined && /^ja\b/i.test(named))) japaneseEra = true;
    if (tag === undefined) {
      bendsMonths = variant?.startsWith("gen") ?? false;
      namesFirstYear = variant === "gannen";
      tag = supportedDateLocale(named);
      legacyJapaneseNames = tag !== undefined && id === JAPANESE;
    }
  }
  if (tag === undefined && !japaneseEra) return undefined;
  return {
    ...(tag !== undefined && { tag }),
    japaneseEra,
    legacyJapaneseNames,
    ...(bendsMonths && { bendsMonths }),
    ...(namesFirstYear && { namesFirstYear }),
  };
}

function systemFormatKind(written: string, id: number | undefined): SystemFormat | undefined {
  const word = written.toLowerCase();
  if (id === 0xf800 || word === "x-sysdate") return "longDate";
  return id === 0xf400 || word === "x-systime" ? "time" : undefined;
}

const CACHE_LIMIT = 64;
const supported = new Map<string, string | undefined>();

/** The tag in its canonical form when dates can be written in it. */
function supportedDateLocale(tag: string): string | undefined {
  if (supported.has(tag)) return supported.get(tag);
  let found: string | undefined;
  try {
    [found] = Intl.DateTimeFormat.supportedLocalesOf([tag], { localeMatcher: "lookup" });
  } catch {
    // A malformed tag names no language.
  }
  if (supported.size >= CACHE_LIMIT) supported.clear();
  supported.set(tag, found);
  return found;
}
