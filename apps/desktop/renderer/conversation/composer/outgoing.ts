// Messages that have left the composer. From then on they are the core's, which keeps them, sends
// them once it has their files, and shows what failed. Here they only show until an answer of the core
// is new enough to hold them. What the core itself doesn't take comes back into the composer.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { PageCommands } from "@orvane/protocol/core-operations";
import type { CoreError, CoreResult } from "@orvane/protocol/core-protocol";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { Signal } from "@orvane/protocol/signal";
import { useEffect, useMemo, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useCoreSelection } from "../../data/hooks.ts";
import { type CoreTransport, onePerTransport } from "../../data/transport.ts";
import { type ChosenFiles, chosenFilesOf, type DraftFile } from "./chosen-files.ts";
import { contentBefore, type DraftContent, type DraftPlace } from "./draft-content.ts";
import { type Drafts, draftsOf, untilAnswered } from "./drafts.ts";
import { composeOutgoingMessage } from "./quotes.ts";

/**
 * Derived from the command table, so a change to the params of conv.sendMessage shows up here as a
 * type error.
 */
type MessageParams = PageCommands["conv.sendMessage"]["params"];

export interface WrittenMessage extends DraftPlace {
  readonly threadRootId: string | null;
  readonly hasVoiceInput: boolean;
  readonly content: DraftContent;
  readonly files: readonly DraftFile[];
  /** It was written beside a draft, which stays. */
  readonly leavesDraft: boolean;
  readonly onFailed: (error: CoreError) => void;
}

/**
 * The item is made once, when the message is sent. Its local_id also goes to the core as
 * messageId, and by that id the message is later matched with the core's outbox and messages.
 */
interface Outgoing extends WrittenMessage {
  readonly item: OutboxItem;
  /** The core's: the revision since which it has the message, or its refusal. */
  readonly answer?: number | CoreError;
}

class OutgoingMessages {
  /**
   * Replaced as a whole and never changed in place: useSyncExternalStore compares snapshots by
   * identity and would miss a push into the same array.
   */
  #messages: readonly Outgoing[] = [];
  /**
   * Local ids, added by send and taken out again only when a message is refused. forget leaves
   * them in.
   */
  #sentFiles: readonly string[] = [];
  readonly #news = new Signal();
  readonly subscribe = this.#news.on;
  readonly #transport: CoreTransport;
  readonly #chosen: ChosenFiles;
  readonly #drafts: Drafts;

  constructor(transport: CoreTransport) {
    this.#transport = transport;
    this.#chosen = chosenFilesOf(transport);
    this.#drafts = draftsOf(transport);
  }

  getSnapshot = (): readonly Outgoing[] => this.#messages;
  /** Files that messages have taken along. The core may still list them for a moment. */
  getSentFiles = (): readonly string[] => this.#sentFiles;

  /**
   * Runs without a pause up to the first await, so the message is listed and its files are marked
   * as sent before the caller goes on. A refusal doesn't reject the promise; it is kept as the
   * message's answer.
   */
  async send(written: WrittenMessage): Promise<void> {
    const { convStreamId } = written;
    const message: Outgoing = { ...written, item: itemOf(written) };
    // Before the change below, so that whoever hears of the new message already finds its files
    // marked.
    this.#sentFiles = [...this.#sentFiles, ...written.files.map(({ local_id }) => local_id)];
    this.#change([...this.#messages, message]);
    const result = await this.#ask(message);
    const answered = { ...message, answer: result.ok ? result.rev : result.error };
    // Found by identity: the list holds this very object until the answered copy takes its place.
    this.#change(this.#messages.map((one) => (one === message ? answered : one)));
    // Together, once each has its answer: one by one, the last would come to stand first.
    const own = this.#messages.filter((one) => one.convStreamId === convStreamId);
    // If A is refused while B still waits, A stays listed. Once B has its answer, the refused ones
    // of the two go back together. An accepted message has a number for its answer and is filtered
    // out here.
    if (own.every(({ answer }) => answer !== undefined))
      this.#return(own.filter(({ answer }) => typeof answer === "object"));
  }

  /**
   * Text and mentions are composed again from the same content as in itemOf, so what is sent
   * matches what is shown. A file that has no attachment_id yet goes by its local id.
   */
  #ask(message: Outgoing): Promise<CoreResult> {
    const { workspaceId, convStreamId, threadRootId, hasVoiceInput, content, item } = message;
    const params: MessageParams = {
      workspaceId,
      convStreamId,
      messageId: item.local_id,
      ...composeOutgoingMessage(content.quotes, content.text, content.ranges),
      attachmentIds: message.files.map((file) => file.attachment_id ?? file.local_id),
      replyTo: content.replyTo,
      threadRootId,
      hasVoiceInput,
    };
    // What is passed in is spread last and therefore wins over the params above.
    const send = (draft: Partial<MessageParams>) =>
      this.#transport.command("conv.sendMessage", { ...params, ...draft });
    // This way the command carries no clearDraft, and the draft beside it is left alone.
    if (message.leavesDraft) return untilAnswered(() => send({}));
    return this.#drafts.send(message, (goingOn) => send({ clearDraft: true, ...goingOn }));
  }

  /**
   * Takes refused messages of one conversation off the list, puts their contents into its draft
   * and then reports each error. An empty list changes nothing.
   */
  #return(refused: readonly Outgoing[]): void {
    const [first] = refused;
    if (!first) return;
    const files = refused.flatMap((one) => one.files.map(({ local_id }) => local_id));
    // Unmarks the files. Otherwise the next send would leave them out as already taken along.
    this.#sentFiles = this.#sentFiles.filter((id) => !files.includes(id));
    this.#change(this.#messages.filter((one) => !refused.includes(one)));
    // The user may have written on since the message left, so the current draft is read and
    // becomes the last part of what is written back.
    const since = this.#drafts.read(first.convStreamId);
    // Folded from the last message to the first. With A and B refused over a draft D this gives
    // contentBefore(A, contentBefore(B, D)), which keeps the order of writing.
    this.#drafts.write(
      first,
      refused.reduceRight((later, { content }) => contentBefore(content, later), since),
    );
    for (const { answer, onFailed } of refused) if (typeof answer === "object") onFailed(answer);
  }

  /** Those that an answer of this revision holds. */
  heldAt(convStreamId: ConvStreamId, rev: number): readonly string[] {
    // A message accepted at revision 7 is held by answers of revision 7 or 9, but not by one of
    // revision 5. Waiting and refused messages have no number and are never held.
    return this.#messages
      .filter(
        (one) =>
          one.convStreamId === convStreamId && typeof one.answer === "number" && one.answer <= rev,
      )
      .map(({ item }) => item.local_id);
  }

  forget(ids: readonly string[]): void {
    const held = this.#messages.filter(({ item }) => ids.includes(item.local_id));
    // Without this, each call that matches nothing would still give the subscribers a new array
    // and have them draw again.
    if (held.length === 0) return;
    this.#change(this.#messages.filter((one) => !held.includes(one)));
    // Only messages that the core holds let go of their files. Refused ones pass through #return
    // instead, which doesn't drop them, since they may be sent again.
    this.#chosen.drop(held.flatMap(({ files }) => files.map(({ local_id }) => local_id)));
  }

  #change(messages: readonly Outgoing[]): void {
    // Set before the signal fires, because subscribers read the snapshot when they hear it.
    this.#messages = messages;
    this.#news.fire();
  }
}

/**
 * Makes the entry that stands in the outbox until the core shows its own. The picture made on this
 * device is preferred to preview_url.
 */
function itemOf({ content, files }: WrittenMessage): OutboxItem {
  return {
    local_id: crypto.randomUUID(),
    ...composeOutgoingMessage(content.quotes, content.text, content.ranges),
    attachments_preview: files.map((file) => ({
      id: file.local_id,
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

/**
 * The composer that sends and the hook that shows must get the same instance, or a sent message
 * would not appear.
 */
export const outgoingOf = onePerTransport((transport) => new OutgoingMessages(transport));

interface Shown {
  readonly messages: readonly { readonly id: string }[];
  readonly outbox: readonly OutboxItem[];
}

/**
 * One shared array. A new one as the default would differ at every render and defeat the memo in
 * useOutbox.
 */
const nothing: readonly OutboxItem[] = [];

/** The core's outbox, and behind it what its answer is too old to hold. */
export function useOutbox(
  { workspaceId, convStreamId }: DraftPlace,
  shown: Shown | undefined,
): readonly OutboxItem[] {
  const outgoing = outgoingOf(useWriterTransport());
  const all = useSyncExternalStore(outgoing.subscribe, outgoing.getSnapshot);
  // Ids that the conversation's answer is new enough to hold, judged by its own revision. Without
  // data nothing counts as held.
  const held = useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId },
    ({ data, rev }) => (data ? outgoing.heldAt(convStreamId, rev) : []),
  );
  // Runs after the render, so for one render a message can be both held and still listed. The
  // known ids below hide it meanwhile.
  useEffect(() => outgoing.forget(held), [outgoing, held]);
  const { messages, outbox = nothing } = shown ?? {};
  return useMemo(() => {
    const own = all.filter((one) => one.convStreamId === convStreamId);
    // Hands back the same array, so nothing that depends on it changes when there is nothing to
    // add.
    if (own.length === 0) return outbox;
    // A message may already be in the outbox or among the messages before it is forgotten here.
    // Leaving out any one of these sources could show it twice.
    const known = new Set([
      ...held,
      ...(messages ?? []).map(({ id }) => id),
      ...outbox.map(({ local_id }) => local_id),
    ]);
    const ahead = own.filter(({ item }) => !known.has(item.local_id)).map(({ item }) => item);
    return [...outbox, ...ahead];
  }, [all, held, convStreamId, messages, outbox]);
}
