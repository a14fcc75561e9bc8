import type { StoredDraft } from "./drafts.ts";

export interface SpeechCapabilities {
  readonly enabled: boolean;
  readonly realtime: { readonly enabled: boolean; readonly max_duration_ms?: number };
  readonly accepted_mime_types: readonly string[];
  readonly max_file_bytes: number;
  readonly max_duration_ms?: number;
}

/** The composer's text with what was said in it. */
export interface SpokenDraft extends Partial<StoredDraft> {
  readonly text: string;
}
