import type { I18n } from "../../i18n/provider.tsx";

/** "1.5 KB", with the reader's decimal sign; null when the size isn't known. */
export function formatFileSize(bytes: unknown, formatNumber: I18n["formatNumber"]): string | null {
  if (typeof bytes !== "number" || !Number.isFinite(bytes) || bytes < 0) return null;
  if (bytes < 1024) return `${formatNumber(bytes)} B`;
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
  // Rounded, the last bytes of a megabyte are one: there are no "1,024.0 KB".
  const power = [1, 2].find((one) => Number((bytes / 1024 ** one).toFixed(1)) < 1024) ?? 3;
  return `${formatNumber(bytes / 1024 ** power, digits)} ${["KB", "MB", "GB"][power - 1]}`;
}

/** Minutes and seconds; an hour is sixty minutes. */
export function formatMediaDuration(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
}
