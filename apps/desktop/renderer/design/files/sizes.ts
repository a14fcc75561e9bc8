import type { I18n } from "../../i18n/provider.tsx";

/** "1.5 KB": short, and the same in every language. */
export function formatAttachmentSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return "0 B";
  if (bytes < 1024) return `${Math.round(bytes)} B`;
  const short = (value: number) => (value >= 100 ? String(Math.round(value)) : oneDecimal(value));
  const kilobytes = bytes / 1024;
  if (kilobytes < 1024) return `${short(kilobytes)} KB`;
  const megabytes = kilobytes / 1024;
  return megabytes < 1024 ? `${short(megabytes)} MB` : `${oneDecimal(megabytes / 1024)} GB`;
}

function oneDecimal(value: number): string {
  return value.toFixed(1).replace(/\.0$/, "");
}

/** "1.0 KB", with the reader's decimal sign. */
export function formatFileSize(
  bytes: number | undefined,
  formatNumber: I18n["formatNumber"],
): string | null {
  if (bytes === undefined || !Number.isFinite(bytes) || bytes < 0) return null;
  if (bytes < 1024) return `${formatNumber(bytes)} B`;
  const power = bytes < 1024 ** 2 ? 1 : bytes < 1024 ** 3 ? 2 : 3;
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
  return `${formatNumber(bytes / 1024 ** power, digits)} ${["KB", "MB", "GB"][power - 1]}`;
}

/** Minutes and seconds; an hour is sixty minutes. */
export function formatMediaDuration(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
}
