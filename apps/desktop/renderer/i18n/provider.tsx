// Texts and formats in the language of the page.

import { type Locale, supportedLocales } from "@orvane/protocol/i18n/locales";
import { type MessageValues, translate } from "@orvane/protocol/i18n/messages";
import { createContext, type ReactNode, useContext, useMemo } from "react";
import { pageCatalogs } from "./catalogs/page-catalogs.ts";
import {
  formatLocaleDateTime,
  formatLocaleList,
  formatLocaleNumber,
  formatLocaleRelative,
} from "./format.ts";

export type TextFunction = (key: string, values?: MessageValues) => string;

export interface I18n {
  readonly t: TextFunction;
  readonly locale: string;
  readonly setLocale: (code: string) => void;
  readonly supportedLocales: readonly Locale[];
  readonly formatDateTime: (
    value: Date | number | string,
    options?: Intl.DateTimeFormatOptions,
  ) => string;
  readonly formatNumber: (value: number, options?: Intl.NumberFormatOptions) => string;
  readonly formatList: (items: readonly string[], options?: Intl.ListFormatOptions) => string;
  readonly formatRelativeUnit: (
    value: number,
    unit: Intl.RelativeTimeFormatUnit,
    options?: Intl.RelativeTimeFormatOptions,
  ) => string;
}

export function translateFor(code: string, key: string, values?: MessageValues): string {
  return translate(pageCatalogs, code, key, values);
}

function createI18n(locale: string, setLocale: (code: string) => void): I18n {
  return {
    t: (key, values) => translateFor(locale, key, values),
    locale,
    setLocale,
    supportedLocales,
    formatDateTime: (value, options) => formatLocaleDateTime(locale, value, options),
    formatNumber: (value, options) => formatLocaleNumber(locale, value, options),
    formatList: (items, options) => formatLocaleList(locale, items, options),
    formatRelativeUnit: (value, unit, options) =>
      formatLocaleRelative(locale, value, unit, options),
  };
}

const I18nContext = createContext<I18n>(createI18n("en", () => undefined));

interface LocaleProviderProps {
  readonly locale: string;
  readonly onLocaleChange: (code: string) => void;
  readonly children: ReactNode;
}

export function LocaleProvider({ locale, onLocaleChange, children }: LocaleProviderProps) {
  const i18n = useMemo(() => createI18n(locale, onLocaleChange), [locale, onLocaleChange]);
  return <I18nContext value={i18n}>{children}</I18nContext>;
}

export function useI18n(): I18n {
  return useContext(I18nContext);
}

export type NamespacedText = TextFunction & {
  /** Whether some language in use has a text for the key. */
  readonly has: (key: string) => boolean;
};

export function useNamespacedT(prefix: string): NamespacedText {
  const { t } = useI18n();
  return useMemo(() => {
    const full = (key: string) => `${prefix}.${key}`;
    const text: TextFunction = (key, values) => t(full(key), values);
    return Object.assign(text, { has: (key: string) => t(full(key)) !== full(key) });
  }, [t, prefix]);
}

type ComponentText = (key: string) => string;

const withoutPage: Readonly<Record<string, string>> = {
  close: "Close",
  loading: "Loading...",
  user: "User",
};
const ComponentTextContext = createContext<ComponentText>((key) => withoutPage[key] ?? "");

/** The few texts that the shared components bring along. */
export function ComponentTextProvider(props: {
  readonly translate: ComponentText;
  readonly children: ReactNode;
}) {
  return <ComponentTextContext value={props.translate}>{props.children}</ComponentTextContext>;
}

export function useComponentText(): ComponentText {
  return useContext(ComponentTextContext);
}
