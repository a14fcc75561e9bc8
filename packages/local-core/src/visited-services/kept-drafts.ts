// Drafts that a service doesn't have yet, and files that were taken out of them. They wait here for
// it. Drafts are with all else that is typed and not saved: nothing can ask for them again.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { DraftData } from "@orvane/protocol/records/drafts";
import { keepTypedText } from "../account/typed-texts.ts";
import { knownToSend } from "../conversation/joined-draft.ts";
import { type Arguments, optionalText, record, texts } from "../input.ts";
import type { Store } from "../store/store.ts";
import type { SeenAnswers } from "./seen-answers.ts";

const FOLDER = "draft/";

export interface KeptDraft {
  /** As it is to be saved. */
  readonly args: Arguments;
  /**
   * What the service had when this was begun, and what it may have got from here since, though no
   * answer came. Any other words there came from elsewhere.
   */
  readonly known: readonly string[];
}

interface Places {
  readonly store: Store;
  readonly seen: SeenAnswers;
}

export class KeptDrafts {
  readonly #store: Store;
  readonly #seen: SeenAnswers;
  readonly #accountKey: string;

  constructor({ store, seen }: Places, accountKey: string) {
    this.#store = store;
    this.#seen = seen;
    this.#accountKey = accountKey;
    // Earlier versions had them among the answers, which may be thrown away.
    const earlier = record(JSON.parse(seen.get(accountKey, "drafts") ?? "{}"));
    for (const [streamId, args] of Object.entries(earlier))
      this.keep(streamId, record(args), false);
    if (Object.keys(earlier).length > 0) seen.drop(accountKey, ["drafts"]);
  }

  get streams(): readonly ConvStreamId[] {
    return this.#all().map(({ place }) => place.slice(FOLDER.length));
  }

  #all(): readonly { readonly place: string; readonly texts: string }[] {
    return this.#store.all(
      "SELECT place, texts FROM typed_texts WHERE account_key = ? AND place GLOB ? || '*'",
      this.#accountKey,
      FOLDER,
    );
  }

  of(streamId: ConvStreamId): KeptDraft | undefined {
    const found = this.#all().find(({ place }) => place === FOLDER + streamId);
    return found && (JSON.parse(found.texts) as KeptDraft);
  }

  textsIn(workspaceId: string): ReadonlyMap<ConvStreamId, string> {
    const own = this.#all().flatMap(({ place, texts }) => {
      const { args } = JSON.parse(texts) as KeptDraft;
      return args.workspaceId === workspaceId
        ? [[place.slice(FOLDER.length), optionalText(args, "text") ?? ""] as const]
        : [];
    });
    return new Map(own);
  }

  /** Drafts of a conversation, or of all in a workspace. Ours are newer than what the service told. */
  about(placeId: string): readonly Arguments[] {
    const asked = this.#seen.about(this.#accountKey, "conv.getDraft", placeId);
    const told = asked.map((question): Arguments => {
      const text = this.told(question)?.draft?.text ?? "";
      return { ...record(JSON.parse(question)), text };
    });
    const own = this.#all().map(({ texts }) => (JSON.parse(texts) as KeptDraft).args);
    const isAbout = ({ convStreamId, workspaceId }: Arguments) =>
      workspaceId === placeId || String(convStreamId).includes(placeId);
    const byStream = [...told, ...own]
      .filter(isAbout)
      .map((draft) => [draft.convStreamId, draft] as const);
    return [...new Map(byStream).values()];
  }

  /** The draft as the service last told it, which is asked for in the same words as its conversation. */
  told(argsText: string): DraftData | undefined {
    const draft = this.#seen.get(this.#accountKey, `conv.getDraft ${argsText}`);
    return draft === undefined ? undefined : (JSON.parse(draft) as { data: DraftData }).data;
  }

  keep(streamId: ConvStreamId, args: Arguments, isSent: boolean): KeptDraft {
    const [shown = this.told(placeOf(args))?.draft?.text ?? ""] = texts(args, "known");
    const [first = shown, ...sent] = this.of(streamId)?.known ?? [];
    // The latest come first, and hardly more than one is on its way at a time.
    if (isSent) sent.unshift(optionalText(args, "text") ?? "");
    const kept: KeptDraft = { args, known: [first, ...sent.slice(0, 3)] };
    this.#write(streamId, JSON.stringify(kept));
    return kept;
  }

  /** Unless something else was written since. */
  forget(streamId: ConvStreamId, { args }: KeptDraft): void {
    const kept = this.of(streamId);
    if (JSON.stringify(kept?.args) === JSON.stringify(args)) this.#write(streamId, "");
  }

  #write(streamId: ConvStreamId, texts: string): void {
    keepTypedText(this.#store, { account_key: this.#accountKey, place: FOLDER + streamId, texts });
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
}

export const placeOf = ({ workspaceId, convStreamId }: Arguments) =>
  JSON.stringify({ workspaceId, convStreamId });

/** As it is sent: with all texts that it may replace, the latest first. */
export function draftToSend({ args, known: [first = "", ...sent] }: KeptDraft): Arguments {
  const known = new Set([...sent, ...texts(args, "known"), first]);
  known.delete(optionalText(args, "text") ?? "");
  return { ...args, known: knownToSend([...known]) };
}

/** As the service would tell it. */
export function draftFrom(args: Arguments): DraftData["draft"] {
  const content = optionalText(args, "text") ?? "";
  const quote = optionalText(args, "quote");
  const reply_to = (args.replyTo ?? null) as NonNullable<DraftData["draft"]>["reply_to"];
  if (content === "" && quote === null && reply_to === null) return null;
  const entities = (args.entities ?? []) as NonNullable<DraftData["draft"]>["entities"];
  return { text: content, entities, quote, reply_to };
}
