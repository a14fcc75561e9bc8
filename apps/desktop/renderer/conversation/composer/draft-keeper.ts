// Drafts of messages on their way to the core. A draft counts as saved when the core says so.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { CoreError } from "@orvane/protocol/core-protocol";
import type { StoredDraft } from "@orvane/protocol/records/drafts";
import { type CoreTransport, onePerTransport } from "../../data/transport.ts";
import { type Unsaved, unsavedOf } from "../../data/unsaved.ts";
import type { ComposerDraft } from "./draft-content.ts";

/** The core's draft, and the revision at which it was read. Absent: it could not be read. */
export interface CoreDraft {
  readonly draft: StoredDraft | null | undefined;
  readonly rev: number;
}

const placeOf = (id: ConvStreamId) => `composer ${id}`;

export class DraftKeeper {
  readonly #saved = new Map<
    ConvStreamId,
    { readonly draft: ComposerDraft; readonly rev: number }
  >();
  /** The words of the core that were shown here last, by their version. */
  readonly #shown = new Map<ConvStreamId, string>();
  /** The revision at which they were read. */
  readonly #shownAt = new Map<ConvStreamId, number>();
  /** Words that were written before their draft was read, on their way to it. */
  #added: Promise<unknown> = Promise.resolve();
  /** The revisions since which the core has such words. */
  readonly #addedAt = new Map<ConvStreamId, number>();
  #isDiskFull = false;
  readonly #transport: CoreTransport;
  readonly #unsaved: Unsaved;

  constructor(transport: CoreTransport) {
    this.#transport = transport;
    this.#unsaved = unsavedOf(transport);
  }

  /** What the core doesn't have yet. */
  waiting(id: ConvStreamId): ComposerDraft | undefined {
    return this.#unsaved.read(placeOf(id)) as ComposerDraft | undefined;
  }

  /** Whether the core's draft of that revision is news to this page. */
  isNews(id: ConvStreamId, rev: number): boolean {
    const latest = Math.max(this.#saved.get(id)?.rev ?? 0, this.#shownAt.get(id) ?? 0);
    return !this.#unsaved.has(placeOf(id)) && rev >= latest;
  }

  /** False for an answer of the core that lacks what was added since. */
  isWhole(id: ConvStreamId, rev: number): boolean {
    return rev >= (this.#addedAt.get(id) ?? 0);
  }

  /** The draft as this page last had it, if the core's of that revision is older. */
  newerThan(id: ConvStreamId, rev: number): ComposerDraft | undefined {
    const saved = this.#saved.get(id);
    return this.waiting(id) ?? (saved && saved.rev > rev ? saved.draft : undefined);
  }

  /** The person has seen these words in the composer, and goes on from them. */
  noteShown(id: ConvStreamId, { draft, rev }: CoreDraft): void {
    this.#shownAt.set(id, rev);
    if (draft?.version !== undefined) this.#shown.set(id, draft.version);
  }

  replacedBy(id: ConvStreamId): { readonly replaces?: string } {
    const replaces = this.#shown.get(id);
    return replaces === undefined ? {} : { replaces };
  }

  /** `onDiskFull` is called once, and again after somebody has made room. */
  keep(draft: ComposerDraft, onDiskFull?: (error: CoreError) => void): void {
    this.#unsaved.keep(placeOf(draft.convStreamId), draft, async (latest) => {
      const error = await this.#save(latest);
      const isFull = error?.code === "disk_full";
      if (error && isFull && !this.#isDiskFull) onDiskFull?.(error);
      this.#isDiskFull = isFull;
      // Any other failure: the conversation is gone, or not ours any more.
      return error?.category !== "internal" && error?.code !== "message_too_long";
    });
  }

  /** Resolves when the core has answered, whatever it said. */
  async flush(id: ConvStreamId): Promise<void> {
    await Promise.all([this.#unsaved.flush(placeOf(id)), this.#added]);
  }

  /**
   * Somebody has written there, and left before the draft was read. It goes on with their words.
   * Answers whether the core has them.
   */
  async addTo(written: ComposerDraft): Promise<boolean> {
    const { text, quote, replyTo } = written;
    if (text === "" && quote === null && replyTo === null) return true;
    const { convStreamId: id } = written;
    this.#addedAt.set(id, Number.POSITIVE_INFINITY);
    const saving = this.#transport.command("conv.saveDraft", { ...written, goesOn: true });
    this.#added = saving;
    const result = await saving;
    this.#addedAt.set(id, result.ok ? result.rev : 0);
    return result.ok;
  }

  async #save(draft: ComposerDraft): Promise<CoreError | undefined> {
    const { convStreamId: id } = draft;
    const saved = { ...draft, ...this.replacedBy(id) };
    const result = await this.#transport.command("conv.saveDraft", saved);
    if (!result.ok) return result.error;
    this.#saved.set(id, { draft, rev: result.rev });
    return undefined;
  }
}

/** The whole page shares one keeper. */
export const draftKeeperOf = onePerTransport((transport) => new DraftKeeper(transport));
