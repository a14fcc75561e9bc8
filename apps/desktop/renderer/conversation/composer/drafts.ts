// The words in all message boxes of this page. Each conversation has one record: what stands in its
// box, however many boxes show it, and the core's words from which that goes on. Each letter is
// written into it at once. The core is told what was changed in its words, and tells what they are
// then: others may have written there as well.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { GoingOn } from "@orvane/protocol/core-operations";
import type { CoreError, CoreResult } from "@orvane/protocol/core-protocol";
import { emptyDraft } from "@orvane/protocol/joined-draft";
import type { KeptDraft, StagedAttachment, StoredDraft } from "@orvane/protocol/records/drafts";
import { Signal } from "@orvane/protocol/signal";
import { useEffect, useState, useSyncExternalStore } from "react";
import { useScopeKey, useWriterTransport } from "../../data/core-provider.tsx";
import { useTellFailure } from "../../data/failures.ts";
import { useLiveQuery } from "../../data/hooks.ts";
import { draftsSpec } from "../../data/preload.ts";
import { type CoreTransport, onePerTransport } from "../../data/transport.ts";
import { type Unsaved, unsavedOf } from "../../data/unsaved.ts";
import {
  contentOf,
  type DraftContent,
  type DraftPlace,
  emptyContent,
  storedOf,
} from "./draft-content.ts";

/** Whoever has typed nothing for so long may have gone on at another computer. */
const WRITING_MS = 5000;

interface Written {
  /** What stands in the message box. */
  content: DraftContent;
  /** The core's words from which that goes on, and how often they have changed. */
  from: StoredDraft;
  base: number;
  /** The core is told of what is new, and has it once it says so. */
  state: "new" | "told" | "saved";
  /** When somebody typed here last. */
  typedAt: number;
}

const noFiles: readonly StagedAttachment[] = [];
const unsavedName = (id: ConvStreamId) => `composer ${id}`;

/** A core that dies may have done it already. The next one does it once, by its name. */
export async function untilAnswered<Answer>(
  ask: () => Promise<CoreResult<Answer>>,
): Promise<CoreResult<Answer>> {
  const result = await ask();
  const isLost = !result.ok && result.error.retryable && result.error.category === "internal";
  return isLost ? ask() : result;
}

export class Drafts {
  readonly #written = new Map<ConvStreamId, Written>();
  /** What the core has, as it told last. Until it has, all that is written goes behind that. */
  #kept: ReadonlyMap<ConvStreamId, KeptDraft> | undefined;
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;
  /** The core knows by it what it has heard from this page. */
  readonly #name = crypto.randomUUID();
  #said = 0;
  #isUpToDate = false;
  #isDiskFull = false;
  onDiskFull = (_error: CoreError): void => undefined;

  readonly #transport: CoreTransport;
  readonly #unsaved: Unsaved;

  constructor(transport: CoreTransport) {
    this.#transport = transport;
    this.#unsaved = unsavedOf(transport);
  }

  read(id: ConvStreamId): DraftContent {
    return this.#written.get(id)?.content ?? emptyContent;
  }

  filesBeside(id: ConvStreamId): readonly StagedAttachment[] {
    return this.#kept?.get(id)?.staged ?? noFiles;
  }

  isWriting(id: ConvStreamId): boolean {
    const { typedAt } = this.#of(id);
    return document.hasFocus() && performance.now() - typedAt < WRITING_MS;
  }

  write({ workspaceId, convStreamId }: DraftPlace, content: DraftContent): void {
    const place = { workspaceId, convStreamId };
    const written = this.#of(convStreamId);
    written.typedAt = performance.now();
    this.#show(written, content, "new");
    this.#unsaved.keep(unsavedName(convStreamId), content, () => this.#save(place));
  }

  /** They leave with a message, if the core takes it. What is typed from now on is for the next one. */
  send<Answer>(
    { convStreamId: id }: DraftPlace,
    ask: (goingOn: GoingOn) => Promise<CoreResult<Answer>>,
  ): Promise<CoreResult<Answer>> {
    this.#show(this.#of(id), { ...emptyContent }, "new");
    return this.#tell(id, ask);
  }

  /** Saves at once, and resolves when the core has answered. */
  flush(id: ConvStreamId): Promise<void> {
    return this.#unsaved.flush(unsavedName(id));
  }

  /** Whoever turns to something else may go on elsewhere, and comes back to what was written there. */
  leave(id: ConvStreamId): void {
    void this.flush(id);
    this.#of(id).typedAt = Number.NEGATIVE_INFINITY;
    this.#follow(id);
  }

  /** They aren't up to date while the core is asked for all of them again. */
  hear(drafts: readonly KeptDraft[], isUpToDate: boolean): void {
    this.#isUpToDate = isUpToDate;
    this.#kept = new Map(drafts.map((draft) => [draft.convStreamId, draft]));
    for (const id of new Set([...this.#written.keys(), ...this.#kept.keys()])) this.#follow(id);
    this.#news.fire();
  }

  #of(id: ConvStreamId): Written {
    const known = this.#written.get(id);
    if (known) return known;
    const typedAt = Number.NEGATIVE_INFINITY;
    const nothing = { content: emptyContent, from: emptyDraft, base: 0 };
    const written = { ...nothing, state: "saved" as const, typedAt };
    this.#written.set(id, written);
    return written;
  }

  #show(written: Written, content: DraftContent, state: Written["state"]): void {
    written.content = content;
    written.state = state;
    this.#news.fire();
  }

  /**
   * Shows the core's words, once it has all that was written here. Nobody's change under their hands
   * because they are said to have been sent at another computer, or to have gone on there: whoever
   * presses Enter means what they wrote.
   */
  #follow(id: ConvStreamId): void {
    const written = this.#of(id);
    if (written.state !== "saved" || !this.#kept || !this.#isUpToDate) return;
    const news = this.#kept.get(id)?.draft ?? emptyDraft;
    const isFromAway = news === emptyDraft || news.isElsewhere;
    if (isFromAway && news.text !== written.content.text && this.isWriting(id)) {
      setTimeout(() => this.#follow(id), WRITING_MS);
      return;
    }
    if (news === written.from) return;
    written.from = news;
    written.base += 1;
    this.#show(written, contentOf(news), "saved");
  }

  /** Tells the core what stands here, and from which of its words that goes on. */
  async #tell<Answer>(
    id: ConvStreamId,
    ask: (goingOn: GoingOn) => Promise<CoreResult<Answer>>,
  ): Promise<CoreResult<Answer>> {
    const written = this.#of(id);
    const { content, from, base } = written;
    written.state = "told";
    this.#said += 1;
    const goingOn = { version: `${this.#name} ${base} ${this.#said}`, from };
    const replaces = from.version === undefined ? {} : { replaces: from.version };
    const result = await untilAnswered(() => ask({ ...goingOn, ...replaces }));
    // What was written meanwhile holds all of this, and has to be told as well.
    if (written.content === content) {
      written.state = result.ok ? "saved" : "new";
      this.#follow(id);
    }
    return result;
  }

  /** False when it has to be tried again. */
  async #save(place: DraftPlace): Promise<boolean> {
    const { content, state } = this.#of(place.convStreamId);
    if (state !== "new") return true;
    const { reply_to: replyTo, ...draft } = storedOf(content);
    const result = await this.#tell(place.convStreamId, (goingOn) =>
      this.#transport.command("conv.saveDraft", { ...place, ...draft, replyTo, ...goingOn }),
    );
    const error = result.ok ? undefined : result.error;
    const isFull = error?.code === "disk_full";
    // Once, and again after somebody has made room.
    if (error && isFull && !this.#isDiskFull) this.onDiskFull(error);
    this.#isDiskFull = isFull;
    // Any other failure: the conversation is gone, or not ours any more.
    return error?.category !== "internal" && error?.code !== "message_too_long";
  }
}

/** The whole page shares them. */
export const draftsOf = onePerTransport((transport) => new Drafts(transport));

/** Follows what the core has. False until message boxes can begin with their words. */
export function useDraftsRead(): boolean {
  const drafts = draftsOf(useWriterTransport());
  const tellFailure = useTellFailure();
  const { topics, name, params } = draftsSpec(useScopeKey());
  const query = useLiveQuery(topics, name, params, {});
  const [isRead, setRead] = useState(false);
  useEffect(() => {
    if (!query) return undefined;
    const hear = () => {
      const { status, data, isRefetching } = query.getSnapshot();
      if (data) drafts.hear(data as readonly KeptDraft[], !isRefetching);
      if (status === "success" || status === "error") setRead(true);
    };
    // The window may have asked before it was drawn.
    hear();
    return query.subscribe(hear);
  }, [query, drafts]);
  useEffect(() => {
    drafts.onDiskFull = (error) => void tellFailure(error, {});
  }, [drafts, tellFailure]);
  return isRead;
}

export function useFilesBeside(id: ConvStreamId): readonly StagedAttachment[] {
  const drafts = draftsOf(useWriterTransport());
  return useSyncExternalStore(drafts.subscribe, () => drafts.filesBeside(id));
}
