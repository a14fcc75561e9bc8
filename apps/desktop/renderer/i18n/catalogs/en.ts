// The English texts of the pages, and with them the keys that every language has.

import { desktopEnglish } from "@orvane/protocol/i18n/desktop/en";
import type {
  PlainKeyOf,
  TranslationOf,
  ValueNames,
  ValuesFor,
} from "@orvane/protocol/i18n/message-types";
import { englishAtHome } from "./at-home/en.ts";
import { agentMarketplace } from "./en/agent-marketplace.ts";
import { common } from "./en/common.ts";
import { onboarding } from "./en/onboarding.ts";
import { settingsAccount } from "./en/settings-account.ts";
import { settingsAgents } from "./en/settings-agents.ts";
import { settingsBilling } from "./en/settings-billing.ts";
import { settingsChat } from "./en/settings-chat.ts";
import { settingsComputers } from "./en/settings-computers.ts";
import { settingsConnectors } from "./en/settings-connectors.ts";
import { settingsOther } from "./en/settings-other.ts";
import { settingsThreads } from "./en/settings-threads.ts";
import { website } from "./en/website.ts";
import { workspace } from "./en/workspace.ts";
import { unshownEnglish } from "./unshown/en.ts";

export const englishCatalog = {
  ...common,
  ...workspace,
  ...settingsAccount,
  ...settingsAgents,
  ...settingsThreads,
  ...settingsComputers,
  ...settingsBilling,
  ...settingsChat,
  ...settingsConnectors,
  ...agentMarketplace,
  ...onboarding,
  ...website,
  ...settingsOther,
  ...unshownEnglish,
  ...englishAtHome,
  ...desktopEnglish,
} as const;

type English = typeof englishCatalog;

export type TextKey = keyof English;
/** The pages' own ones; the others are shared with the shell. */
type PageTextKey = Exclude<TextKey, `desktop.${string}`>;
/** A language may count all computers, or say how much of a price is left to pay. */
type FreelyFilled =
  | "agent-marketplace.local.description_many"
  | `settings.billing.coupon_${"offer" | "first_payment" | "buy"}`;
/** What a language says on the pages' screens. */
export type PageTranslation = Pick<TranslationOf<English>, Exclude<PageTextKey, FreelyFilled>> &
  Readonly<Record<FreelyFilled, string>>;
export type UnshownTranslation = Pick<
  PageTranslation,
  Extract<keyof typeof unshownEnglish, keyof PageTranslation>
>;
export type AtHomeTranslation = Pick<
  PageTranslation,
  Extract<keyof typeof englishAtHome, keyof PageTranslation>
>;
export type TextValues<Key extends TextKey> = ValuesFor<ValueNames<English[Key]>>;
/** Texts that are given nothing. */
export type PlainTextKey = PlainKeyOf<English>;
