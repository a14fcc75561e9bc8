// What the composer keeps and sends. Offsets and lengths are UTF-16 units.

import type { PickedFile } from "../bridge.ts";
import type { ConvStreamId } from "../conv-stream-id.ts";

export interface ComposerMention {
  readonly type: "mention";
  readonly kind: "member" | "agent" | "all";
  readonly id: string;
  readonly name: string;
  readonly offset: number;
  readonly length: number;
}

export interface ReplyTarget {
  readonly message_id: string;
  readonly sender_name: string;
  readonly sender_kind: "agent" | "member";
  /** The beginning of the message that is answered. */
  readonly excerpt: string;
}

export interface StoredDraft {
  readonly text: string;
  readonly entities: readonly ComposerMention[];
  /** The quotes in the composer, as JSON. */
  readonly quote: string | null;
  readonly reply_to: ReplyTarget | null;
  /** Whoever goes on from these words tells it, so that they are replaced. */
  readonly version?: string;
  /** They were written at another computer. */
  readonly isElsewhere?: true;
}

/** All that waits in one message box, with the files beside it. */
export interface KeptDraft {
  readonly convStreamId: ConvStreamId;
  readonly draft: StoredDraft | null;
  readonly staged: readonly StagedAttachment[];
}

export interface DraftData {
  readonly draft: StoredDraft | null;
  readonly staged: readonly StagedAttachment[];
  /** Another computer's own words of this version were replaced, sent or deleted. */
  readonly emptied?: string | null;
  /** When another computer last wrote or deleted something there; 0 where none did. */
  readonly changed_at?: number;
}

/** A file in the composer that no message has taken along yet. */
export interface StagedAttachment {
  readonly local_id: string;
  readonly name: string;
  readonly mime_type: string;
  readonly size_bytes: number;
  readonly status: "uploading" | "failed" | "ready";
  readonly attachment_id?: string;
  readonly preview_url?: string;
}

/**
 * A file for the core. It comes itself beside a draft, and elsewhere by a handle of this window or by
 * its bytes in Base64.
 */
export interface UploadSource {
  readonly name: string;
  readonly mimeType: string;
  readonly file?: PickedFile;
  readonly fileHandle?: string;
  readonly data?: string;
  /** Where it lies at this computer: the shell puts that in the place of the handle. */
  readonly localPath?: string;
  /** The name that its page gave it, or that it has at the computer from which it comes. */
  readonly localId?: string;
}

/** The limit holds for the text alone, in UTF-16 units. */
export const LONGEST_MESSAGE = 100_000;
/** Messages take at most this many files. */
export const ATTACHMENT_LIMIT = 100;
export const ATTACHMENT_BYTES_LIMIT = 400 * 1024 * 1024;
