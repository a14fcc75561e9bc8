// Drafts of messages on their way to the core. A draft counts as saved when the core says so.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { type CoreTransport, onePerTransport } from "../../data/transport.ts";
import { type Unsaved, unsavedOf } from "../../data/unsaved.ts";
import type { ComposerDraft } from "./draft-content.ts";

const placeOf = (id: ConvStreamId) => `composer ${id}`;

class DraftKeeper {
  readonly #savedRevs = new Map<ConvStreamId, number>();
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
    return !this.#unsaved.has(placeOf(id)) && rev >= (this.#savedRevs.get(id) ?? 0);
  }

  keep(draft: ComposerDraft): void {
    this.#unsaved.keep(placeOf(draft.convStreamId), draft, (latest) => this.#save(latest));
  }

  /** Resolves when the core has answered, whatever it said. */
  flush(id: ConvStreamId): Promise<void> {
    return this.#unsaved.flush(placeOf(id));
  }

  async #save(draft: ComposerDraft): Promise<boolean> {
    const result = await this.#transport.command("conv.saveDraft", { ...draft });
    if (result.ok) {
      this.#savedRevs.set(draft.convStreamId, result.rev);
      return true;
    }
    // Any other failure: the conversation is gone, or not ours any more.
    const { category, code } = result.error;
    return category !== "internal" && code !== "message_too_long";
  }
}

/** The whole page shares one keeper. */
export const draftKeeperOf = onePerTransport((transport) => new DraftKeeper(transport));
