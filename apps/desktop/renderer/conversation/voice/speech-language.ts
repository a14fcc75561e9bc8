// The language that speech is recognised in: the user's choice, the same in every
// composer of every window, or one that fits the language of the interface.

import { useSyncExternalStore } from "react";
import { readStored, writeStored } from "../../data/stored.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useI18n } from "../../i18n/provider.tsx";

export const speechLanguages = ["auto", "en", "cmn", "yue", "th", "ko", "ja", "es", "pt"] as const;
export type SpeechLanguage = (typeof speechLanguages)[number];

/**
 * The browser sends "storage" only to the other windows. This event tells the composers in the
 * window where the choice was made.
 */
const CHANGED = "orvane:speech-language";

function isSpeechLanguage(code: string | null): code is SpeechLanguage {
  return speechLanguages.some((known) => known === code);
}

/**
 * The two Chinese locales have codes of their own here. Others are used as they are if they are in
 * the list: "ko" stays "ko", and "de" becomes "auto".
 */
function speechLanguageForLocale(locale: string): SpeechLanguage {
  if (locale === "zh-CN") return "cmn";
  if (locale === "zh-HK") return "yue";
  return isSpeechLanguage(locale) ? locale : "auto";
}

function onLanguageChange(listener: () => void): () => void {
  addEventListener("storage", listener);
  addEventListener(CHANGED, listener);
  return () => {
    removeEventListener("storage", listener);
    removeEventListener(CHANGED, listener);
  };
}

export function useSpeechLanguage(): readonly [
  language: SpeechLanguage,
  choose: (language: SpeechLanguage) => void,
] {
  const { locale } = useI18n();
  const userId = useWorkspaceIdentity()?.user_id;
  // The choice is kept for each user. Without a user there is no key, so nothing is read and
  // choose() does nothing.
  const key = userId && `orvane.speech.language:${userId}`;
  const stored = useSyncExternalStore(onLanguageChange, () => (key ? readStored(key) : null));
  const choose = (language: SpeechLanguage) => {
    if (!key) return;
    writeStored(key, language);
    // Sent after the write, because listeners read the stored value again at once.
    dispatchEvent(new Event(CHANGED));
  };
  // A stored code that isn't in the list counts as no choice.
  return [isSpeechLanguage(stored) ? stored : speechLanguageForLocale(locale), choose];
}
