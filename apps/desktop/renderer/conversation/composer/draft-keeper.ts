// Drafts of messages on their way to the core. A draft counts as saved when the core says so.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { type CoreTransport, onePerTransport } from "../../data/transport.ts";
import { type Unsaved, unsavedOf } from "../../data/unsaved.ts";
import {
  type ComposerDraft,
  contentOf,
  type DraftContent,
  type DraftPlace,
  draftOf,
} from "./draft-content.ts";

/** Those that the core may still have, though later ones are on their way. */
const MOST_KNOWN = 4;

const placeOf = (id: ConvStreamId) => `composer ${id}`;

export class DraftKeeper {
  readonly #saved = new Map<
    ConvStreamId,
    { readonly draft: ComposerDraft; readonly rev: number }
  >();
  /** Texts of each draft that were shown here, the latest first. */
  readonly #known = new Map<ConvStreamId, readonly string[]>();
  /** Messages whose words are back in a draft that isn't saved yet. */
  readonly #takenBack = new Map<ConvStreamId, readonly string[]>();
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
    return !this.#unsaved.has(placeOf(id)) && rev >= (this.#saved.get(id)?.rev ?? 0);
  }

  /** The draft as this page last had it, if the core's of that revision is older. */
  newerThan(id: ConvStreamId, rev: number): ComposerDraft | undefined {
    const saved = this.#saved.get(id);
    return this.waiting(id) ?? (saved && saved.rev > rev ? saved.draft : undefined);
  }

  /** The person has seen this text in the composer: it can be replaced. */
  noteShown(id: ConvStreamId, text: string): void {
    const others = this.known(id).filter((known) => known !== text);
    this.#known.set(id, [text, ...others].slice(0, MOST_KNOWN));
  }

  known(id: ConvStreamId): readonly string[] {
    return this.#known.get(id) ?? [];
  }

  noteTakenBack(id: ConvStreamId, messageIds: readonly string[]): void {
    // They are new to the draft, which may have been emptied of them.
    this.noteShown(id, "");
    this.#takenBack.set(id, [...(this.#takenBack.get(id) ?? []), ...messageIds]);
  }

  keep(draft: ComposerDraft): void {
    this.#unsaved.keep(placeOf(draft.convStreamId), draft, (latest) => this.#save(latest));
  }

  /** Resolves when the core has answered, whatever it said. */
  flush(id: ConvStreamId): Promise<void> {
    return this.#unsaved.flush(placeOf(id));
  }

  /** Changes the draft of a place that may not be open. True once nothing is left to do. */
  async change(
    { workspaceId, convStreamId }: DraftPlace,
    step: (before: DraftContent) => DraftContent,
  ): Promise<boolean> {
    await this.flush(convStreamId);
    if (this.waiting(convStreamId)) return false;
    const place = { workspaceId, convStreamId };
    const read = await this.#transport.query("conv.getDraft", place);
    if (!read.ok) return read.error.category === "not_found";
    const before = contentOf(read.data.draft);
    this.noteShown(convStreamId, before.text);
    return this.#save(draftOf(place, step(before)));
  }

  async #save(draft: ComposerDraft): Promise<boolean> {
    const { convStreamId: id } = draft;
    const known = this.known(id);
    const takenBack = this.#takenBack.get(id);
    this.noteShown(id, draft.text);
    const result = await this.#transport.command("conv.saveDraft", {
      ...draft,
      known,
      ...(takenBack && { takenBack }),
    });
    if (result.ok) {
      if (takenBack === this.#takenBack.get(id)) this.#takenBack.delete(id);
      this.#saved.set(draft.convStreamId, { draft, rev: result.rev });
      return true;
    }
    // Any other failure: the conversation is gone, or not ours any more.
    const { category, code } = result.error;
    return category !== "internal" && code !== "message_too_long";
  }
}

/** The whole page shares one keeper. */
export const draftKeeperOf = onePerTransport((transport) => new DraftKeeper(transport));
