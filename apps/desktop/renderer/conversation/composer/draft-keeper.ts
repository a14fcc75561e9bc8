// Drafts on their way to the core. A draft counts as saved when the core says so; until
// then it is tried again, longer and longer apart, whether its composer still shows or
// not, and once more when the page closes.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { type CoreTransport, onePerTransport } from "../../data/transport.ts";
import type { ComposerDraft } from "./draft-content.ts";

const SAVE_AFTER_MS = 200;
const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;

interface Unsaved {
  readonly draft: ComposerDraft;
  timer: ReturnType<typeof setTimeout> | undefined;
  retryMs: number;
  /** While the core is asked. */
  saving: Promise<void> | undefined;
}

export class DraftKeeper {
  readonly #unsaved = new Map<ConvStreamId, Unsaved>();
  readonly #savedRevs = new Map<ConvStreamId, number>();

  readonly #transport: Pick<CoreTransport, "command">;

  constructor(transport: Pick<CoreTransport, "command">) {
    this.#transport = transport;
    window.addEventListener("pagehide", () => {
      for (const id of this.#unsaved.keys()) void this.flush(id);
    });
  }

  /** What the core doesn't have yet. */
  waiting(id: ConvStreamId): ComposerDraft | undefined {
    return this.#unsaved.get(id)?.draft;
  }

  /** Whether the core's draft of that revision is news to this page. */
  isNews(id: ConvStreamId, rev: number): boolean {
    return !this.#unsaved.has(id) && rev >= (this.#savedRevs.get(id) ?? 0);
  }

  keep(draft: ComposerDraft): void {
    const id = draft.convStreamId;
    clearTimeout(this.#unsaved.get(id)?.timer);
    const entry: Unsaved = {
      draft,
      timer: setTimeout(() => void this.flush(id), SAVE_AFTER_MS),
      retryMs: FIRST_RETRY_MS,
      saving: undefined,
    };
    this.#unsaved.set(id, entry);
  }

  /** Resolves when the core has answered, whatever it said. */
  flush(id: ConvStreamId): Promise<void> {
    const entry = this.#unsaved.get(id);
    if (!entry) return Promise.resolve();
    clearTimeout(entry.timer);
    entry.saving ??= this.#save(id, entry).finally(() => {
      entry.saving = undefined;
    });
    return entry.saving;
  }

  async #save(id: ConvStreamId, entry: Unsaved): Promise<void> {
    const result = await this.#transport.command("conv.saveDraft", { ...entry.draft });
    if (result.ok) this.#savedRevs.set(id, result.rev);
    // What was typed meanwhile has a timer of its own.
    if (this.#unsaved.get(id) !== entry) return;
    if (result.ok || isFinal(result)) {
      this.#unsaved.delete(id);
      return;
    }
    entry.timer = setTimeout(() => void this.flush(id), entry.retryMs);
    entry.retryMs = Math.min(entry.retryMs * 2, LONGEST_RETRY_MS);
  }
}

/** The conversation is gone, or not ours any more. */
function isFinal(result: CoreResult): boolean {
  return !result.ok && result.error.category !== "internal";
}

/** One for the page. */
export const draftKeeperOf = onePerTransport((transport) => new DraftKeeper(transport));
