// Messages that have left the composer, in the order in which they were written. Each waits
// for its files, and shows from here until the conversation holds it. One that fails comes
// back into the composer.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { PageCommands } from "@orvane/protocol/core-operations";
import type { CoreError, CoreResult } from "@orvane/protocol/core-protocol";
import type { DraftData } from "@orvane/protocol/records/drafts";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { useMemo, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import type { LiveQuery } from "../../data/live-query.ts";
import { type CoreTransport, onePerTransport } from "../../data/transport.ts";
import { unsavedOf } from "../../data/unsaved.ts";
import {
  type ChosenFile,
  type ChosenFiles,
  chosenFilesOf,
  type DraftFile,
} from "./chosen-files.ts";
import {
  contentBefore,
  type DraftContent,
  type DraftPlace,
  emptyContent,
} from "./draft-content.ts";
import { type DraftKeeper, draftKeeperOf } from "./draft-keeper.ts";
import { composeOutgoingMessage } from "./quotes.ts";
import type { Leaving } from "./waiting-words.ts";

type MessageParams = PageCommands["conv.sendMessage"]["params"];

export interface WrittenMessage extends DraftPlace {
  readonly threadRootId: string | null;
  readonly hasVoiceInput: boolean;
  readonly content: DraftContent;
  readonly files: readonly DraftFile[];
  /** It was written beside a draft, which stays. */
  readonly leavesDraft: boolean;
  /** The list that the composer shows, too: two would contradict each other for moments. */
  readonly draft: LiveQuery;
  /** Keeps that list current until it is let go. */
  readonly holdDraft: () => () => void;
  /** Keeps what waits in its conversation, in case the page ends. */
  readonly keepLeaving: (leaving: Leaving | undefined) => void;
  readonly onFailed: (error: CoreError) => void;
  readonly onFilesLost: (names: readonly string[]) => void;
}

interface Outgoing extends WrittenMessage {
  readonly item: OutboxItem;
  /** "written" waits for files, "asked" for the core's answer; an error is its refusal. */
  readonly stage: "written" | "asked" | "taken" | CoreError;
}

interface HeldDraft {
  readonly query: LiveQuery;
  readonly release: () => void;
  readonly keepLeaving: WrittenMessage["keepLeaving"];
  /** The names of the messages that are kept, and of their files. */
  kept: string;
}

/** The conversation shows a message moments after the core has it; then there is no need for ours. */
const SHOWN_AFTER_MS = 10_000;
const ASK_AGAIN_MS = 1000;

class OutgoingMessages {
  #messages: readonly Outgoing[] = [];
  readonly #listeners = new Set<() => void>();
  readonly #composers = new Map<ConvStreamId, (returned: DraftContent) => void>();
  /** The drafts whose files are waited for. */
  readonly #drafts = new Map<ConvStreamId, HeldDraft>();
  readonly #transport: CoreTransport;
  readonly #chosen: ChosenFiles;
  readonly #keeper: DraftKeeper;

  constructor(transport: CoreTransport) {
    this.#transport = transport;
    this.#chosen = chosenFilesOf(transport);
    this.#keeper = draftKeeperOf(transport);
    this.#chosen.subscribe(() => {
      for (const convStreamId of [...this.#drafts.keys()]) this.#advance(convStreamId);
    });
    // What waits for a file can't go any more. Its words are kept with the draft.
    unsavedOf(transport).beforeLeaving(() =>
      this.#return(this.#messages.filter(({ stage }) => stage !== "asked" && stage !== "taken")),
    );
  }

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  getSnapshot = (): readonly Outgoing[] => this.#messages;

  /** The last composer of a conversation takes back what fails, even when it is no longer shown. */
  attach(convStreamId: ConvStreamId, takeBack: (returned: DraftContent) => void): () => void {
    this.#composers.set(convStreamId, takeBack);
    return () => {
      const isNeeded = this.#messages.some((one) => one.convStreamId === convStreamId);
      if (!isNeeded) this.#composers.delete(convStreamId);
    };
  }

  send(message: WrittenMessage): void {
    const item = itemOf(message);
    this.#change([...this.#messages, { ...message, item, stage: "written" }]);
    this.#advance(message.convStreamId, message.leavesDraft ? undefined : item.local_id);
  }

  /** Sends what is ready. `written` was written just now, and its draft is still the core's. */
  #advance(convStreamId: ConvStreamId, written?: string): void {
    const waiting = () => this.#waitingIn(convStreamId);
    for (const message of waiting()) {
      const files = message.files.map((file) => this.#stateOf(file, convStreamId));
      const lost = message.files.filter((_file, index) => files[index] === "lost");
      if (lost.length > 0) {
        // What follows may speak of it.
        this.#return(waiting());
        // Those that the core never took were told of before.
        const untold = lost.filter((file) => !file.preview || this.#chosenAs(file));
        if (untold.length > 0) message.onFilesLost(untold.map(({ name }) => name));
        break;
      }
      if (files.includes("coming")) {
        this.#watch(message);
        this.#keepLeaving(convStreamId);
        return;
      }
      const attachmentIds = files.flatMap((state) => (typeof state === "string" ? [] : state));
      void this.#deliver(message, attachmentIds, message.item.local_id === written);
    }
    this.#letGo(convStreamId);
  }

  #waitingIn(convStreamId: ConvStreamId): readonly Outgoing[] {
    return this.#messagesOf(convStreamId).filter(({ stage }) => stage === "written");
  }

  #keepLeaving(convStreamId: ConvStreamId): void {
    const held = this.#drafts.get(convStreamId);
    const waiting = this.#waitingIn(convStreamId);
    const files = waiting
      .flatMap((message) => message.files)
      .flatMap((file) => (this.#chosenAs(file) ?? { localId: file.local_id }).localId ?? []);
    const names = [...waiting.map(({ item }) => item.local_id), ...files].join();
    if (!held || held.kept === names) return;
    held.kept = names;
    held.keepLeaving(waiting.length > 0 ? { content: contentOfAll(waiting), files } : undefined);
  }

  #letGo(convStreamId: ConvStreamId): void {
    this.#keepLeaving(convStreamId);
    this.#drafts.get(convStreamId)?.release();
    this.#drafts.delete(convStreamId);
  }

  #messagesOf(convStreamId: ConvStreamId): readonly Outgoing[] {
    return this.#messages.filter((one) => one.convStreamId === convStreamId);
  }

  /** The id under which a file can be sent; none when it was taken out elsewhere. */
  #stateOf(file: DraftFile, convStreamId: ConvStreamId): "coming" | "lost" | readonly string[] {
    if (file.attachment_id) return [file.attachment_id];
    const chosen = this.#chosenAs(file);
    if (file.preview && !chosen) return "lost";
    const { status, data } = this.#drafts.get(convStreamId)?.query.getSnapshot() ?? {};
    if (status === "error") return "lost";
    const localId = chosen ? chosen.localId : file.local_id;
    if (!data || localId === undefined) return "coming";
    const staged = (data as DraftData).staged.find(({ local_id }) => local_id === localId);
    if (!staged) return chosen && !chosen.isListed ? "coming" : [];
    if (staged.status === "failed") return "lost";
    return staged.attachment_id ? [staged.attachment_id] : "coming";
  }

  #chosenAs(file: DraftFile): ChosenFile | undefined {
    return this.#chosen.getSnapshot().find(({ key }) => key === file.key);
  }

  #watch({ convStreamId, draft: query, holdDraft, keepLeaving }: Outgoing): void {
    if (this.#drafts.has(convStreamId)) return;
    const unsubscribe = query.subscribe(() => this.#look(convStreamId));
    const letGo = holdDraft();
    const release = () => {
      unsubscribe();
      letGo();
    };
    this.#drafts.set(convStreamId, { query, release, keepLeaving, kept: "" });
    this.#look(convStreamId);
  }

  #look(convStreamId: ConvStreamId): void {
    const data = this.#drafts.get(convStreamId)?.query.getSnapshot().data;
    if (data) this.#chosen.see((data as DraftData).staged);
    this.#advance(convStreamId);
  }

  async #deliver(
    message: Outgoing,
    attachmentIds: readonly string[],
    clearsDraft: boolean,
  ): Promise<void> {
    const { workspaceId, convStreamId, threadRootId, hasVoiceInput, content, item } = message;
    const asked = this.#move(message, "asked");
    const result = await this.#ask({
      workspaceId,
      convStreamId,
      messageId: item.local_id,
      ...composeOutgoingMessage(content.quotes, content.text, content.ranges),
      attachmentIds,
      replyTo: content.replyTo,
      threadRootId,
      hasVoiceInput,
      comesBack: true,
      ...(clearsDraft && {
        clearDraft: true,
        known: [content.text, ...this.#keeper.known(convStreamId)],
      }),
    });
    const answered = this.#move(asked, result.ok ? "taken" : result.error);
    if (result.ok) setTimeout(() => this.#forget([answered]), SHOWN_AFTER_MS);
    this.#returnRefused(convStreamId);
  }

  #move(message: Outgoing, stage: Outgoing["stage"]): Outgoing {
    const moved = { ...message, stage };
    this.#change(this.#messages.map((one) => (one === message ? moved : one)));
    return moved;
  }

  /** Together, once each has its answer: one by one, the last would come to stand first. */
  #returnRefused(convStreamId: ConvStreamId): void {
    const own = this.#messagesOf(convStreamId);
    const refused = own.filter(({ stage }) => typeof stage === "object");
    if (refused.length === 0 || own.some(({ stage }) => stage === "asked")) return;
    this.#return(refused);
    for (const { stage, onFailed } of refused) if (typeof stage === "object") onFailed(stage);
  }

  /** A core that dies may have the message already. The next one takes it once, by its name. */
  async #ask(params: MessageParams): Promise<CoreResult> {
    const result = await this.#transport.command("conv.sendMessage", params);
    if (result.ok || !result.error.retryable || result.error.category !== "internal") return result;
    await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
    return this.#transport.command("conv.sendMessage", params);
  }

  #return(messages: readonly Outgoing[]): void {
    const byConversation = Map.groupBy(messages, ({ convStreamId }) => convStreamId);
    this.#change(this.#messages.filter((one) => !messages.includes(one)));
    for (const [convStreamId, returned] of byConversation) {
      this.#keeper.noteTakenBack(
        convStreamId,
        returned.map(({ item }) => item.local_id),
      );
      this.#composers.get(convStreamId)?.(contentOfAll(returned));
      // The draft has them by now.
      this.#keepLeaving(convStreamId);
    }
  }

  #forget(messages: readonly Outgoing[]): void {
    this.#change(this.#messages.filter((one) => !messages.includes(one)));
    this.#chosen.drop(messages.flatMap(({ files }) => files.map(({ key }) => key)));
  }

  #change(messages: readonly Outgoing[]): void {
    this.#messages = messages;
    for (const listener of [...this.#listeners]) listener();
  }
}

const contentOfAll = (messages: readonly Outgoing[]): DraftContent =>
  messages.reduceRight((later, { content }) => contentBefore(content, later), emptyContent);

function itemOf({ content, files }: WrittenMessage): OutboxItem {
  return {
    local_id: crypto.randomUUID(),
    ...composeOutgoingMessage(content.quotes, content.text, content.ranges),
    attachments_preview: files.map((file) => ({
      id: file.key,
      url: file.preview?.blobUrl ?? file.preview_url ?? "",
      name: file.name,
      mime_type: file.mime_type,
      size_bytes: file.size_bytes,
    })),
    reply_to: content.replyTo,
    status: "sending",
    error: null,
  };
}

export const outgoingOf = onePerTransport((transport) => new OutgoingMessages(transport));

interface Shown {
  readonly messages: readonly { readonly id: string }[];
  readonly outbox: readonly OutboxItem[];
}

const nothing: readonly OutboxItem[] = [];

/** The core's outbox, and behind it what the core doesn't show yet. */
export function useOutbox(
  convStreamId: ConvStreamId,
  shown: Shown | undefined,
): readonly OutboxItem[] {
  const outgoing = outgoingOf(useWriterTransport());
  const all = useSyncExternalStore(outgoing.subscribe, outgoing.getSnapshot);
  const { messages, outbox = nothing } = shown ?? {};
  return useMemo(() => {
    const own = all.filter((one) => one.convStreamId === convStreamId);
    if (own.length === 0) return outbox;
    const known = new Set([
      ...(messages ?? []).map(({ id }) => id),
      ...outbox.map(({ local_id }) => local_id),
    ]);
    const ahead = own.filter(({ item }) => !known.has(item.local_id)).map(({ item }) => item);
    // What failed is about to be back in the composer. Sent again from here, it would be said twice.
    const kept = outbox.map(
      (one) => own.find(({ item }) => item.local_id === one.local_id)?.item ?? one,
    );
    return [...kept, ...ahead];
  }, [all, convStreamId, messages, outbox]);
}
