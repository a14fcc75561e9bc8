// Files of the next message, from the moment they are chosen. The core takes its time to
// list them with the draft; until then they show from here.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import { Signal } from "@orvane/protocol/signal";
import { onePerTransport } from "../../data/transport.ts";

interface LocalPreview {
  /** Leads to a picture's own bytes. */
  readonly blobUrl: string | null;
  /** The beginning of a long pasted text. */
  readonly snippet: string | null;
}

export interface ChosenFile {
  /** The page gives it this name, and the core takes it over. */
  readonly key: string;
  readonly convStreamId: ConvStreamId;
  readonly name: string;
  readonly mimeType: string;
  readonly size: number;
  readonly preview: LocalPreview;
  /** To be sent once more: the core can't read again what has no place on the disk. */
  readonly content: File;
  /** Since the core has listed it, the core's list alone says whether it is still there. */
  readonly isListed?: true;
}

/** A file beside a draft, as the person sees it. */
export interface DraftFile extends StagedAttachment {
  readonly preview?: LocalPreview;
}

export class ChosenFiles {
  #files: readonly ChosenFile[] = [];
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;

  getSnapshot = (): readonly ChosenFile[] => this.#files;

  add(files: readonly ChosenFile[]): void {
    this.#change([...this.#files, ...files]);
  }

  drop(keys: readonly string[]): void {
    const dropped = this.#files.filter(({ key }) => keys.includes(key));
    for (const { preview } of dropped) if (preview.blobUrl) URL.revokeObjectURL(preview.blobUrl);
    if (dropped.length > 0) this.#change(this.#files.filter((file) => !dropped.includes(file)));
  }

  /** The core's list has arrived. */
  see(staged: readonly StagedAttachment[]): void {
    const isNews = (file: ChosenFile) =>
      !file.isListed && staged.some(({ local_id }) => local_id === file.key);
    if (!this.#files.some(isNews)) return;
    this.#change(this.#files.map((file) => (isNews(file) ? { ...file, isListed: true } : file)));
  }

  #change(files: readonly ChosenFile[]): void {
    this.#files = files;
    this.#news.fire();
  }
}

/** What the core lists, and behind it what it doesn't list yet. */
export function draftFiles(
  convStreamId: ConvStreamId,
  staged: readonly StagedAttachment[],
  chosen: readonly ChosenFile[],
): readonly DraftFile[] {
  const listed = staged.map((item) => {
    const own = chosen.find(({ key }) => key === item.local_id);
    return own ? { ...item, size_bytes: item.size_bytes || own.size, preview: own.preview } : item;
  });
  const ahead = chosen
    .filter(
      (file) =>
        file.convStreamId === convStreamId &&
        !file.isListed &&
        !staged.some(({ local_id }) => local_id === file.key),
    )
    .map(
      ({ key, name, mimeType, size, preview }): DraftFile => ({
        preview,
        local_id: key,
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
