// The English texts of the pages, and with them the keys that every language has.

import { desktopEnglish } from "@orvane/protocol/i18n/desktop/en";
import type {
  PlainKeyOf,
  TranslationOf,
  ValueNames,
  ValuesFor,
} from "@orvane/protocol/i18n/message-types";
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
  ...desktopEnglish,
} as const;

type English = typeof englishCatalog;

export type TextKey = keyof English;
/** It is given the number of all computers, too, and a language may say that one instead. */
type CountedEitherWay = "agent-marketplace.local.description_many";
/** What a language says on the pages' screens. Texts that no screen shows may wait. */
export type PageTranslation = Partial<
  Omit<TranslationOf<English>, CountedEitherWay> & Record<CountedEitherWay, string>
>;
export type TextValues<Key extends TextKey> = ValuesFor<ValueNames<English[Key]>>;
/** Texts that are given nothing. */
export type PlainTextKey = PlainKeyOf<English>;
