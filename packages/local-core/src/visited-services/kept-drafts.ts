// Drafts that were written while a service couldn't be reached, and files that were taken out of
// them. They wait here for it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { DraftData } from "@orvane/protocol/records/drafts";
import { type Arguments, optionalText } from "../input.ts";
import type { SeenAnswers } from "./seen-answers.ts";

type Drafts = Readonly<Record<ConvStreamId, Arguments | undefined>>;

export class KeptDrafts {
  readonly #seen: SeenAnswers;
  readonly #accountKey: string;

  constructor(seen: SeenAnswers, accountKey: string) {
    this.#seen = seen;
    this.#accountKey = accountKey;
  }

  /** As they were to be saved, by their streams. */
  get all(): Drafts {
    return JSON.parse(this.#seen.get(this.#accountKey, "drafts") ?? "{}");
  }

  /** Undefined where none is kept; the service's own one counts then. */
  of(streamId: ConvStreamId): DraftData["draft"] | undefined {
    const kept = this.all[streamId];
    return kept && draftFrom(kept);
  }

  textsIn(workspaceId: string): ReadonlyMap<ConvStreamId, string> {
    const own = Object.entries(this.all).flatMap(([streamId, draft]) =>
      draft?.workspaceId === workspaceId
        ? [[streamId, optionalText(draft, "text") ?? ""] as const]
        : [],
    );
    return new Map(own);
  }

  keep(streamId: ConvStreamId, draft: Arguments): void {
    this.#write({ ...this.all, [streamId]: draft });
  }

  forget(streamId: ConvStreamId): void {
    const { [streamId]: kept, ...others } = this.all;
    if (kept) this.#write(others);
  }

  /** As they were to be taken out. */
  get dropped(): readonly Arguments[] {
    return JSON.parse(this.#seen.get(this.#accountKey, "dropped files") ?? "[]");
  }

  drop(file: Arguments): void {
    this.#keepDropped([...this.dropped, file]);
  }

  forgetDropped({ localId }: Arguments): void {
    this.#keepDropped(this.dropped.filter((file) => file.localId !== localId));
  }

  #keepDropped(files: readonly Arguments[]): void {
    this.#seen.keep(this.#accountKey, "dropped files", JSON.stringify(files));
  }

  #write(drafts: Drafts): void {
    this.#seen.keep(this.#accountKey, "drafts", JSON.stringify(drafts));
  }
}

function draftFrom(args: Arguments): DraftData["draft"] {
  const content = optionalText(args, "text") ?? "";
  const quote = optionalText(args, "quote");
  const reply_to = (args.replyTo ?? null) as NonNullable<DraftData["draft"]>["reply_to"];
  if (content === "" && quote === null && reply_to === null) return null;
  const entities = (args.entities ?? []) as NonNullable<DraftData["draft"]>["entities"];
  return { text: content, entities, quote, reply_to };
}
