// Texts and formats in the language of the page.

import type { Locale } from "@orvane/protocol/i18n/locales";
import type { RestOf } from "@orvane/protocol/i18n/message-types";
import { type MessageValues, translate } from "@orvane/protocol/i18n/messages";
import {
  createContext,
  type PropsWithChildren,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react";
import type { PlainTextKey, TextKey, TextValues } from "./catalogs/en.ts";
import {
  hasText,
  isLoaded,
  loadTexts,
  offeredLocales,
  pageCatalogs,
  textEdition,
} from "./catalogs/page-catalogs.ts";
import {
  formatLocaleDateTime,
  formatLocaleList,
  formatLocaleNumber,
  formatLocaleRelative,
} from "./format.ts";
import { timeZoneHere, useTimeZone } from "./here-and-now.ts";

export type TextFunction = <Key extends TextKey>(key: Key, ...values: TextValues<Key>) => string;

export interface I18n {
  readonly t: TextFunction;
  readonly locale: string;
  /** The time zone in which the reader is. */
  readonly timeZone: string;
  /** Whether the workspace lives on this computer, and not at a service. */
  readonly isAtHome: boolean;
  readonly setLocale: (code: string) => void;
  readonly offeredLocales: readonly Locale[];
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

/**
 * In a workspace that lives on this computer, some texts have a twin that is true there. Those of
 * accounts hold at services as well, which ask about each use, too.
 */
function translateHere({ locale, isAtHome }: Place, key: string, values?: MessageValues): string {
  const twin = `at_home.${key}`;
  const isMeant = isAtHome || key.startsWith("settings.connectors.");
  return translateFor(locale, isMeant && hasText(twin) ? twin : key, values);
}

type Place = Pick<I18n, "locale" | "timeZone" | "isAtHome" | "setLocale">;

function createI18n(place: Place): I18n {
  const { locale } = place;
  return {
    ...place,
    t: (key, ...[values]) => translateHere(place, key, values),
    offeredLocales,
    formatDateTime: (value, options) => formatLocaleDateTime(locale, value, options),
    formatNumber: (value, options) => formatLocaleNumber(locale, value, options),
    formatList: (items, options) => formatLocaleList(locale, items, options),
    formatRelativeUnit: (value, unit, options) =>
      formatLocaleRelative(locale, value, unit, options),
  };
}

const I18nContext = createContext<I18n>(
  createI18n({
    locale: "en",
    timeZone: timeZoneHere(),
    isAtHome: false,
    setLocale: () => undefined,
  }),
);

interface LocaleProviderProps {
  readonly locale: string;
  readonly onLocaleChange: (code: string) => void;
  readonly children: ReactNode;
}

/** Shows nothing until the first language is there, and the last one until the next is. */
export function LocaleProvider({ locale, onLocaleChange, children }: LocaleProviderProps) {
  const shown = useLoadedLocale(locale);
  const timeZone = useTimeZone();
  const edition = useSyncExternalStore(textEdition.subscribe, textEdition.current);
  // All who write times are drawn again when the zone changes.
  // biome-ignore lint/correctness/useExhaustiveDependencies: every edition shows all texts again
  const i18n = useMemo(
    () =>
      shown && createI18n({ locale: shown, timeZone, isAtHome: false, setLocale: onLocaleChange }),
    [shown, timeZone, onLocaleChange, edition],
  );
  return i18n && <I18nContext value={i18n}>{children}</I18nContext>;
}

/** Around what belongs to a workspace that lives on this computer. */
export function HomeTexts({ isAtHome, children }: Pick<I18n, "isAtHome"> & PropsWithChildren) {
  const i18n = useI18n();
  const here = useMemo(
    () => (isAtHome === i18n.isAtHome ? i18n : createI18n({ ...i18n, isAtHome })),
    [i18n, isAtHome],
  );
  return <I18nContext value={here}>{children}</I18nContext>;
}

function useLoadedLocale(locale: string): string | null {
  const [shown, setShown] = useState(() => (isLoaded(locale) ? locale : null));
  useEffect(() => {
    let isWanted = true;
    const show = () => isWanted && setShown(locale);
    if (isLoaded(locale)) show();
    // English stands in if they can't be loaded.
    else void loadTexts(locale).then(show, show);
    return () => {
      isWanted = false;
    };
  }, [locale]);
  return shown;
}

export function useI18n(): I18n {
  return useContext(I18nContext);
}

/** The ends of those keys whose texts take no values. */
export type PlainRestOf<Start extends string> = RestOf<PlainTextKey, Start>;
type FullKey<Start extends string, Rest extends string> = Extract<TextKey, `${Start}${Rest}`>;

export interface TextsFrom<Start extends string> {
  <Rest extends RestOf<TextKey, Start>>(
    key: Rest,
    ...values: TextValues<FullKey<Start, Rest>>
  ): string;
  /** Some keys are named by data. This tells whether there is a text for them. */
  readonly has: (key: string) => key is PlainRestOf<Start>;
}

export type NamespacedText<Prefix extends string> = TextsFrom<`${Prefix}.`>;

/** Gives the texts whose keys begin alike, by what follows in the key. */
export function useTextsFrom<Start extends string>(start: Start): TextsFrom<Start> {
  const i18n = useI18n();
  return useMemo(() => {
    const text = (key: string, values?: MessageValues) =>
      translateHere(i18n, `${start}${key}`, values);
    return Object.assign(text, {
      has: (key: string) => hasText(`${start}${key}`),
    }) as TextsFrom<Start>;
  }, [i18n, start]);
}

export function useNamespacedT<Prefix extends string>(prefix: Prefix): NamespacedText<Prefix> {
  return useTextsFrom(`${prefix}.`);
}

export type ComponentTextKey = "close" | "loading" | "user";
type ComponentText = (key: ComponentTextKey) => string;

const withoutPage: Readonly<Record<ComponentTextKey, string>> = {
  close: "Close",
  loading: "Loading...",
  user: "User",
};
const ComponentTextContext = createContext<ComponentText>((key) => withoutPage[key]);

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
