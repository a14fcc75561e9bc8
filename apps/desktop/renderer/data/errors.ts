// What the reader is told when something fails. Codes with a text of their own
// say what can be done; the rest falls back on the caller's words.

import type { CoreError } from "@orvane/protocol/core-protocol";
import { useCallback } from "react";
import { hasText } from "../i18n/catalogs/page-catalogs.ts";
import { type TextFunction, useI18n } from "../i18n/provider.tsx";

export class CoreCallError extends Error {
  constructor(readonly error: CoreError) {
    super(error.message);
  }

  get code(): string {
    return this.error.code;
  }
}

export function coreErrorText(
  t: TextFunction,
  error: CoreError | null | undefined,
  fallback?: string,
): string {
  const key = `desktop.error.${error?.code}`;
  if (error && hasText(key)) return t(key);
  return fallback?.trim() ? fallback : t("desktop.error.generic");
}

export function hostErrorText(t: TextFunction, error: CoreError): string {
  if (error.code === "in_use") return t("desktop.computer.in_use");
  if (/^host_(?:not_running|unresponsive)$/.test(error.code))
    return t("desktop.computer.host_unavailable");
  return coreErrorText(t, error);
}

export function useErrorText(): (error: unknown, fallback?: string) => string {
  const { t } = useI18n();
  return useCallback(
    (error, fallback) =>
      coreErrorText(t, error instanceof CoreCallError ? error.error : null, fallback),
    [t],
  );
}

export function useTurnErrorText(): (
  text: string,
  error?: { readonly code: string } | null,
) => string {
  const { t } = useI18n();
  return useCallback(
    (text, error) => {
      if (!error) return text;
      const key = `settings.threads.turn_error.${error.code}`;
      return hasText(key) ? t(key) : text || t("settings.threads.turn_error.internal");
    },
    [t],
  );
}
