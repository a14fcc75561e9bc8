// The shell's own texts, looked up when a menu, notice or dialog is built.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import type { DesktopTextKey, DesktopTextValues } from "@orvane/protocol/i18n/desktop/en";
import { defaultLocale } from "@orvane/protocol/i18n/locales";
import { translate } from "@orvane/protocol/i18n/messages";

const shellCatalogs = desktopCatalogs;

/**
 * Shared by the whole process. A text that was already built keeps its old language until its
 * owner builds it again.
 */
let shellLocale = defaultLocale;

export function setShellLocale(code: string): void {
  shellLocale = code;
}

/**
 * Takes the language from the caller and leaves `shellLocale` alone. The rest tuple lets the key's
 * type decide whether values must be given.
 */
export function shellTextIn<Key extends DesktopTextKey>(
  code: string,
  key: Key,
  ...[values]: DesktopTextValues<Key>
): string {
  return translate(shellCatalogs, code, key, values);
}

export function shellText<Key extends DesktopTextKey>(
  key: Key,
  ...values: DesktopTextValues<Key>
): string {
  return shellTextIn(shellLocale, key, ...values);
}
