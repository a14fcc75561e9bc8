// Texts by key and language. A message is compiled once for each language and
// then only applied; one without "{" never meets the formatter. Nothing here
// throws: a missing text shows as its key, a wrong value as its placeholder.

import { IntlMessageFormat } from "intl-messageformat";
import { bcp47For, defaultLocale } from "./locales.ts";

/** The messages by their dotted keys. An empty message counts as missing. */
export type MessageCatalog = Readonly<Record<string, string>>;
export type MessageCatalogs = Readonly<Record<string, MessageCatalog | undefined>>;
export type MessageValues = Readonly<Record<string, string | number | null | undefined>>;

const formatters = new Map<string, IntlMessageFormat>();

export function formatMessage(
  text: string,
  values: MessageValues | undefined,
  code: string,
): string {
  if (!text.includes("{")) return text;
  try {
    const key = `${code}\0${text}`;
    let formatter = formatters.get(key);
    if (!formatter) {
      formatter = new IntlMessageFormat(text, bcp47For(code), undefined, { ignoreTag: true });
      formatters.set(key, formatter);
    }
    return String(formatter.format(values && withNumbersWritten(text, values, code)));
  } catch {
    return values ? fillPlainly(text, values) : text;
  }
}

const numberFormats = new Map<string, Intl.NumberFormat>();

/** The formatter writes numbers as the language does only where a message counts with them. */
function withNumbersWritten(text: string, values: MessageValues, code: string): MessageValues {
  const named = Object.entries(values).flatMap(([name, value]) =>
    typeof value === "number" && !text.includes(`{${name},`) ? [[name, value] as const] : [],
  );
  if (named.length === 0) return values;
  const format = numberFormats.get(code) ?? new Intl.NumberFormat(bcp47For(code));
  numberFormats.set(code, format);
  const written = named.map(([name, value]) => [name, format.format(value)]);
  return { ...values, ...Object.fromEntries(written) };
}

function fillPlainly(text: string, values: MessageValues): string {
  return text.replace(/\{{1,2}\s*([\w.-]+)\s*\}{1,2}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? placeholder) : placeholder,
  );
}

export function translate(
  catalogs: MessageCatalogs,
  code: string,
  key: string,
  values?: MessageValues,
): string {
  const message = ownText(catalogs[code], key);
  if (message) return formatMessage(message, values, code);
  const english = ownText(catalogs[defaultLocale], key);
  return english ? formatMessage(english, values, defaultLocale) : key;
}

function ownText(catalog: MessageCatalog | undefined, key: string): string | undefined {
  return catalog && Object.hasOwn(catalog, key) ? catalog[key] : undefined;
}
