/** "1.5 KB": short, and the same in every language. */
export function formatAttachmentSize(bytes: number): string {
  // Zero, negative, NaN and infinite sizes all end here, so the divisions below get a positive,
  // finite number.
  if (!Number.isFinite(bytes) || bytes <= 0) return "0 B";
  if (bytes < 1024) return `${Math.round(bytes)} B`;
  // From 100 up the decimal goes: 1536 bytes give "1.5 KB", 153600 give "150 KB".
  const short = (value: number) => (value >= 100 ? String(Math.round(value)) : oneDecimal(value));
  const kilobytes = bytes / 1024;
  if (kilobytes < 1024) return `${short(kilobytes)} KB`;
  const megabytes = kilobytes / 1024;
  return megabytes < 1024 ? `${short(megabytes)} MB` : `${oneDecimal(megabytes / 1024)} GB`;
}

function oneDecimal(value: number): string {
  return value.toFixed(1).replace(/\.0$/, "");
}
