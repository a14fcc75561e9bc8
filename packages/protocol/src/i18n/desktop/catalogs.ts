// The texts that shell and pages share, in every language of the interface.

import type { MessageCatalogs } from "../messages.ts";
import { desktopEnglish } from "./en.ts";
import { spanish } from "./es.ts";
import { japanese } from "./ja.ts";
import { korean } from "./ko.ts";
import { portuguese } from "./pt.ts";
import { thai } from "./th.ts";
import { simplifiedChinese } from "./zh-CN.ts";
import { traditionalChinese } from "./zh-HK.ts";

export const desktopCatalogs: MessageCatalogs = {
  en: desktopEnglish,
  "zh-CN": simplifiedChinese,
  "zh-HK": traditionalChinese,
  ja: japanese,
  ko: korean,
  th: thai,
  es: spanish,
  pt: portuguese,
};
