// The shell's own texts, looked up when a menu, notice or dialog is built.

import { defaultLocale } from "../shared/i18n/locales.ts";
import { type MessageCatalogs, type MessageValues, translate } from "../shared/i18n/messages.ts";

export const shellCatalogs: MessageCatalogs = { en: {} };

let shellLocale = defaultLocale;

export function setShellLocale(code: string): void {
  shellLocale = code;
}

export function shellTextIn(code: string, key: string, values?: MessageValues): string {
  return translate(shellCatalogs, code, key, values);
}

export function shellText(key: string, values?: MessageValues): string {
  return shellTextIn(shellLocale, key, values);
}
