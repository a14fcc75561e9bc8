// What the reader is told when something fails. Codes with a text of their own
// say what can be done; the rest falls back on the caller's words.

import type { CoreError } from "@orvane/protocol/core-protocol";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { useCallback } from "react";
import { hasText } from "../i18n/catalogs/page-catalogs.ts";
import { type TextFunction, useI18n } from "../i18n/provider.tsx";

/** It was deleted, or its reader has left it: what was seen of it is theirs no more. */
export const isGone = (error: CoreError | null) => error?.category === "not_found";

/** Why it failed, for codes that mean the same wherever they come up. */
export function knownReason(t: TextFunction, { code }: CoreError): string | undefined {
  if (code === "in_use") return t("desktop.computer.in_use");
  if (code === "host_not_running" || code === "host_unresponsive")
    return t("desktop.computer.host_unavailable");
  if (code === "file_not_written") return t("desktop.diagnostics.export_failed_body");
  const key = `desktop.error.${code}`;
  return hasText(key) ? t(key) : undefined;
}

export function coreErrorText(
  t: TextFunction,
  error: CoreError | null | undefined,
  fallback?: string,
): string {
  const reason = error && knownReason(t, error);
  // What is gone doesn't come back by trying again.
  const unnamed = error && isGone(error) ? "desktop.state.gone_title" : "desktop.error.generic";
  return reason || fallback?.trim() || t(unnamed);
}

/** What is to be said of a message that hasn't arrived. */
export function outboxText(
  t: TextFunction,
  { status, error }: Pick<OutboxItem, "status" | "error">,
): string {
  if (status === "failed") return coreErrorText(t, error, t("settings.chat.send_failed"));
  return t(status === "waiting" ? "desktop.message.waiting" : "desktop.message.sending");
}

export function useTurnErrorText(): (
  text: string,
  error?: { readonly code: string } | null,
) => string {
  const { t } = useI18n();
  return useCallback(
    (text, error) => {
      if (!error) return text;
      const own = `desktop.turn_error.${error.code}`;
      if (hasText(own)) return t(own);
      const key = `settings.threads.turn_error.${error.code}`;
      return hasText(key) ? t(key) : text || t("settings.threads.turn_error.internal");
    },
    [t],
  );
}
