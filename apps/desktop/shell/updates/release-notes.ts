import { isRecord } from "@orvane/protocol/raw-record";
import type { ReleaseNotes } from "@orvane/protocol/records/updates";

/** Reads a feed's notes, which may be lines by language, the same as JSON, or plain text. */
export function normalizeReleaseNotes(notes: unknown): ReleaseNotes | null {
  if (typeof notes !== "string") return linesByLanguage(notes);
  const text = notes.trim();
  if (text === "") return null;
  let parsed: unknown;
  try {
    parsed = JSON.parse(text);
  } catch {
    // Plain text.
  }
  return linesByLanguage(parsed) ?? { en: [text] };
}

function linesByLanguage(notes: unknown): ReleaseNotes | null {
  if (!isRecord(notes)) return null;
  const lists = Object.entries(notes).flatMap(([language, lines]) =>
    Array.isArray(lines)
      ? [[language, lines.filter((line): line is string => typeof line === "string")] as const]
      : [],
  );
  return lists.length > 0 ? Object.fromEntries(lists) : null;
}
