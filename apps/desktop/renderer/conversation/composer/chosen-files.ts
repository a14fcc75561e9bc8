// Files of the next message, from the moment they are chosen. The core takes its time to
// list them with the draft; until then they show from here.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import { onePerTransport } from "../../data/transport.ts";

interface LocalPreview {
  /** Leads to a picture's own bytes. */
  readonly blobUrl: string | null;
  /** The beginning of a long pasted text. */
  readonly snippet: string | null;
}

export interface ChosenFile {
  /** The page's own name for it, from the first moment to the last. */
  readonly key: string;
  readonly convStreamId: ConvStreamId;
  readonly name: string;
  readonly mimeType: string;
  readonly size: number;
  readonly preview: LocalPreview;
  /** To be sent once more: the core can't read again what has no place on the disk. */
  readonly content: File;
  /** The core's name for it, once it has one. */
  readonly localId?: string;
  /** Since the core has listed it, the core's list alone says whether it is still there. */
  readonly isListed?: true;
}

/** A file beside a draft, as the person sees it. */
export interface DraftFile extends StagedAttachment {
  readonly key: string;
  readonly preview?: LocalPreview;
}

export class ChosenFiles {
  #files: readonly ChosenFile[] = [];
  readonly #listeners = new Set<() => void>();

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  getSnapshot = (): readonly ChosenFile[] => this.#files;

  add(files: readonly ChosenFile[]): void {
    this.#change([...this.#files, ...files]);
  }

  /** The core has taken it. False when the person has taken it back meanwhile. */
  name(key: string, localId: string): boolean {
    const isThere = this.#files.some((file) => file.key === key);
    if (isThere)
      this.#change(this.#files.map((file) => (file.key === key ? { ...file, localId } : file)));
    return isThere;
  }

  drop(keys: readonly string[]): void {
    const dropped = this.#files.filter(({ key }) => keys.includes(key));
    for (const { preview } of dropped) if (preview.blobUrl) URL.revokeObjectURL(preview.blobUrl);
    if (dropped.length > 0) this.#change(this.#files.filter((file) => !dropped.includes(file)));
  }

  /** The core's list has arrived. */
  see(staged: readonly StagedAttachment[]): void {
    const isNews = (file: ChosenFile) =>
      !file.isListed && staged.some(({ local_id }) => local_id === file.localId);
    if (!this.#files.some(isNews)) return;
    this.#change(this.#files.map((file) => (isNews(file) ? { ...file, isListed: true } : file)));
  }

  #change(files: readonly ChosenFile[]): void {
    this.#files = files;
    for (const listener of [...this.#listeners]) listener();
  }
}

/** What the core lists, and behind it what it doesn't list yet. */
export function draftFiles(
  convStreamId: ConvStreamId,
  staged: readonly StagedAttachment[],
  chosen: readonly ChosenFile[],
): readonly DraftFile[] {
  const listed = staged.map((item) => {
    const own = chosen.find(({ localId }) => localId === item.local_id);
    return own
      ? { ...item, size_bytes: item.size_bytes || own.size, key: own.key, preview: own.preview }
      : { ...item, key: item.local_id };
  });
  const ahead = chosen
    .filter(
      (file) =>
        file.convStreamId === convStreamId &&
        !file.isListed &&
        !staged.some(({ local_id }) => local_id === file.localId),
    )
    .map(
      ({ key, localId, name, mimeType, size, preview }): DraftFile => ({
        key,
        preview,
        local_id: localId ?? key,
        name,
        mime_type: mimeType,
        size_bytes: size,
        status: "uploading",
      }),
    );
  return [...listed, ...ahead];
}

/** A file that is on its way outlives its composer. */
export const chosenFilesOf = onePerTransport(() => new ChosenFiles());
