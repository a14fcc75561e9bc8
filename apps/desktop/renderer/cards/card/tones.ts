/*
 * Gives each tone its classes, one set for border and background and one for text; the Record
 * types make the compiler ask for both when a tone is added.
 */
import type { UiTone } from "@orvane/protocol/cards/spec/nodes";

export const UI_TONE_SURFACES: Readonly<Record<UiTone, string>> = {
  default: "border-border bg-card",
  info: "border-sky-500/30 bg-sky-500/5",
  success: "border-emerald-500/30 bg-emerald-500/5",
  warning: "border-amber-500/30 bg-amber-500/5",
  danger: "border-destructive/30 bg-destructive/5",
};

export const UI_TONE_TEXT: Readonly<Record<UiTone, string>> = {
  default: "text-foreground",
  info: "text-sky-700 dark:text-sky-300",
  success: "text-emerald-700 dark:text-emerald-300",
  warning: "text-amber-700 dark:text-amber-300",
  danger: "text-destructive",
};
