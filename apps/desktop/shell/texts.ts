// The shell's own texts, looked up when a menu, notice or dialog is built.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import { defaultLocale } from "@orvane/protocol/i18n/locales";
import { type MessageValues, translate } from "@orvane/protocol/i18n/messages";

export const shellCatalogs = desktopCatalogs;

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
