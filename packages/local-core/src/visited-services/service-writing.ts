// What this person writes for a service. Words and files are this computer's until the service
// has them, or until their place has closed to this person: then the words are kept to be copied.

import { randomUUID } from "node:crypto";
import { buffer } from "node:stream/consumers";
import { type ConvStreamId, containingConversation } from "@orvane/protocol/conv-stream-id";
import type { CoreEventKind, CoreTopic, PayloadOf } from "@orvane/protocol/core-events";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import { cutText } from "@orvane/protocol/cut-text";
import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { DraftData, KeptDraft } from "@orvane/protocol/records/drafts";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import { dropTypedFor } from "../account/typed-texts.ts";
import { keptDraft, keptDrafts } from "../conversation/drafts.ts";
import type { StagedFile, StagedFiles } from "../conversation/staged-files.ts";
import { requireSendable } from "../conversation/written.ts";
import { CoreFailureError, notFound } from "../failure.ts";
import type { FileStore } from "../files/file-store.ts";
import { type Arguments, optionalText, record, text, texts } from "../input.ts";
import type { Store } from "../store/store.ts";
import { KeptDrafts } from "./kept-drafts.ts";
import { withKeptPreviews } from "./kept-previews.ts";
import { dropLeftDraft, keepLeftWords, leftDraft } from "./left-words.ts";
import { isPrivate, type OwnQuestions } from "./lent-circles.ts";
import type { OwnWords } from "./own-words.ts";
import { isGone } from "./said.ts";
import { LARGEST_PICTURE, type SeenAnswers } from "./seen-answers.ts";
import type { SentFiles } from "./sent-files.ts";
import { ConnectionLost } from "./service-link.ts";
import { idsIn, ServiceOutbox } from "./service-outbox.ts";

interface WritingNeeds {
  readonly store: Store;
  readonly seen: SeenAnswers;
  readonly files: FileStore;
  readonly staged: StagedFiles;
  readonly sentFiles: SentFiles;
  readonly ownQuestions: OwnQuestions;
  readonly ownWords: OwnWords;
  /** Fails with `ConnectionLost` when nobody knows whether the service heard it. */
  ask<Data>(kind: "query" | "command", name: string, args: object): Promise<CoreResult<Data>>;
  tell<Kind extends CoreEventKind>(topic: CoreTopic, kind: Kind, ...payload: PayloadOf<Kind>): void;
  /** The service no longer has this conversation for this person. */
  closed(place: Arguments): void;
  workspaceName(id: unknown): string;
}

export class ServiceWriting {
  readonly #drafts: KeptDrafts;
  readonly #outbox: ServiceOutbox;
  /** Conversations of whose drafts the service was asked on this connection, and their workspaces. */
  readonly #followed = new Map<ConvStreamId, string>();
  /** Whoever deletes a conversation deletes the words for it as well. */
  readonly #deletedHere = new Set<string>();

  readonly #accountKey: string;
  readonly #needs: WritingNeeds;

  constructor(accountKey: string, needs: WritingNeeds) {
    this.#accountKey = accountKey;
    this.#needs = needs;
    this.#drafts = new KeptDrafts(needs.store, accountKey);
    this.#outbox = new ServiceOutbox(needs.store, needs.staged, accountKey, {
      send: (message) => this.#send(message),
      changed: (streamId, workspaceId) => {
        needs.tell(`conv:${streamId}`, "outbox_changed");
        needs.tell(`inbox:${workspaceId}`, "inbox_changed");
      },
      // Its conversation may be closed to this person, or just one of its files gone.
      refused: (message, { category }) => {
        if (category === "not_found") void this.lookAt(message);
      },
    });
  }

  /** The service can be told of all that waits. */
  connected(): void {
    this.#outbox.deliver();
    this.#followed.clear();
    void this.#tellDrafts().then(() => {
      // They may have been replaced elsewhere, and the inbox shows them.
      for (const place of this.#drafts.places) void this.lookAt(place);
    });
  }

  /** Undefined for what the service has to do. */
  carryOut(name: string, args: Arguments): object | Promise<object> | undefined {
    const { staged } = this.#needs;
    const id = () => text(args, "localId");
    switch (name) {
      case "conv.sendMessage":
        this.#post(args);
        return {};
      case "conv.retryOutbox":
        return this.#outbox.retry(id()) ? {} : undefined;
      case "conv.deleteOutbox":
        return this.#outbox.remove(id()) ? {} : undefined;
      case "conv.saveDraft":
        this.#drafts.keep(args);
        this.#tellDraft(args);
        void this.#tellDrafts();
        return {};
      case "conv.stageAttachment": {
        const [workspaceId, streamId] = [text(args, "workspaceId"), text(args, "convStreamId")];
        const place = { accountKey: this.#accountKey, workspaceId, streamId };
        const added = staged.add(place, args.files);
        this.#tellDraft(args);
        return added;
      }
      case "conv.retryStagedAttachment":
        return this.#tryAgain(args);
      case "conv.cancelStagedAttachment":
        if (!staged.takeOut(this.#accountKey, id())) notFound("The file");
        this.#tellDraft(args);
        return {};
      default:
        return undefined;
    }
  }

  async #tryAgain(args: Arguments): Promise<object> {
    const tried = this.#needs.staged.retry(this.#accountKey, text(args, "localId"));
    this.#tellDraft(args);
    await tried;
    return {};
  }

  /** Whatever ends the application, the words are in their draft or on their way. */
  #post(args: Arguments): void {
    requireSendable(args);
    const { attachmentIds: _files, clearDraft, replaces, version, from, ...rest } = args;
    const { messageId, ...message } = rest;
    this.#needs.store.transaction(() => {
      const id = typeof messageId === "string" ? messageId : randomUUID();
      const { workspaceId, convStreamId } = args;
      const { version: draftVersion } = this.#drafts.of(String(convStreamId)) ?? {};
      const sent = clearDraft === true ? { ...message, draftVersion } : message;
      this.#outbox.post(sent, id, texts(args, "attachmentIds"));
      if (clearDraft === true) {
        const goesOn = { replaces, version, from };
        this.#drafts.keep({ workspaceId, convStreamId, text: "", ...goesOn });
      }
    });
    this.#needs.tell(`conv:${text(args, "convStreamId")}`, "outbox_changed");
    this.#tellDraft(args);
    void this.#tellDrafts();
    this.#outbox.deliver();
  }

  async #send(message: Arguments): Promise<CoreResult> {
    const { ownQuestions, ownWords, sentFiles } = this.#needs;
    const { convStreamId, messageId, content } = message;
    ownQuestions.note(String(convStreamId), String(messageId), String(content));
    if (isPrivate(String(convStreamId))) ownWords.note(String(content));
    const staged = this.#needs.staged.of(String(messageId));
    const files = staged.map(({ name, mime_type: mimeType }) => ({
      name,
      mimeType,
      fileHandle: randomUUID(),
    }));
    let isWanted = true;
    try {
      const answer = this.#needs.ask("command", "conv.sendMessage", { ...message, files });
      // The service waits for them, one after the other.
      void sentFiles.sendAll(
        staged.map(({ key }, index) => ({
          open: () => this.#needs.files.read({ key }),
          handle: files[index]?.fileHandle ?? "",
        })),
        convStreamId,
        () => isWanted,
      );
      const result = await answer;
      if (result.ok) await this.#keepPictures(staged, result.data);
      return result;
    } catch (error) {
      if (error instanceof CoreFailureError) return { ok: false, error: error.failure };
      throw error;
    } finally {
      isWanted = false;
    }
  }

  /** They stand in the conversation under other names, also without a connection. */
  async #keepPictures(staged: readonly StagedFile[], answer: unknown): Promise<void> {
    const { files, seen } = this.#needs;
    const keys = texts({ files: record(answer).files }, "files");
    for (const [index, { key, mime_type, size }] of staged.entries()) {
      const name = keys[index];
      if (!name || !mime_type.startsWith("image/") || size > LARGEST_PICTURE) continue;
      const bytes = await buffer(files.read({ key })).catch(() => undefined);
      if (bytes) seen.keepPicture(this.#accountKey, name, mime_type, [bytes]);
    }
  }

  /** The file is on this disk, or can't be read. */
  fileCame(file: StagedFile): void {
    const { workspace_id: workspaceId, stream_id: convStreamId, message_id: messageId } = file;
    this.#tellDraft({ workspaceId, convStreamId });
    // Its message can show it, and may be on its way for long.
    if (messageId !== null) this.#needs.tell(`conv:${convStreamId}`, "outbox_changed");
    this.#outbox.deliver();
  }

  /** People write on this computer, whatever the line is like. Other words come when they do. */
  allDrafts({ accountKey }: Arguments): readonly KeptDraft[] {
    return keptDrafts(this.#needs.store, this.#needs.staged, this.#accountKey, accountKey);
  }

  draftFor(args: Arguments): DraftData {
    this.follow(args);
    const { draft, staged } = this.#kept(text(args, "convStreamId"));
    return { draft, staged };
  }

  #kept(streamId: ConvStreamId): KeptDraft {
    return keptDraft(this.#needs.store, this.#needs.staged, this.#accountKey, streamId);
  }

  /** Whoever opens a conversation is to find there what they wrote on other computers. */
  follow(args: Arguments): void {
    if (!this.#followed.has(text(args, "convStreamId"))) void this.lookAt(args);
  }

  /** What was begun here shows in the inbox in place of what the service knows. */
  previewIn(convStreamId: ConvStreamId) {
    const { text: own } = this.#drafts.of(convStreamId) ?? {};
    return own ? draftPreview(convStreamId, own) : undefined;
  }

  /** Every window may show the same message box, and the inbox the beginning of its text. */
  #tellDraft({ workspaceId, convStreamId }: Arguments): void {
    const streamId = String(convStreamId);
    const kept = this.#kept(streamId);
    this.#needs.tell(`conv:${streamId}`, "draft_changed", { convStreamId: streamId });
    this.#needs.tell("drafts", "drafts_changed", { kept });
    const draft = draftPreview(streamId, kept.draft?.text);
    this.#needs.tell(`inbox:${workspaceId}`, "inbox_changed", { draft });
  }

  /** The person's other computers are to know what was written here. */
  async #tellDrafts(): Promise<void> {
    try {
      for (const draft of this.#drafts.untold) {
        const result = await this.#needs.ask("command", "conv.saveDraft", draft);
        if (result.ok) this.#drafts.noteTold(draft);
        else if (isGone(result.error)) {
          this.#needs.closed(draft);
          // A thread may be gone without its group.
          this.close(String(draft.convStreamId));
        }
      }
    } catch (error) {
      // The application may have ended meanwhile, and its store with it.
      if (!(error instanceof ConnectionLost))
        console.warn("[Core] a service was not told of a draft:", error);
    }
  }

  /** Somebody wrote there, maybe on this computer. */
  draftChanged(convStreamId: ConvStreamId): void {
    const workspaceId = this.#followed.get(convStreamId);
    if (workspaceId !== undefined) void this.lookAt({ workspaceId, convStreamId });
  }

  /** Asks what was written on other computers. Also tells whether the conversation is there. */
  async lookAt({ workspaceId, convStreamId }: Arguments): Promise<void> {
    const place = { workspaceId, convStreamId };
    this.#followed.set(String(convStreamId), String(workspaceId));
    try {
      const result = await this.#needs.ask<DraftData>("query", "conv.getDraft", place);
      if (result.ok) {
        const isHeard = this.#drafts.hear(place, result.data);
        if (this.#takeBackLeft(place) || isHeard) this.#tellDraft(place);
      } else if (isGone(result.error)) this.#needs.closed(place);
    } catch (error) {
      if (error instanceof ConnectionLost) this.#followed.delete(String(convStreamId));
      else console.warn("[Core] a service was not asked for a draft:", error);
    }
  }

  /** The conversation is open to this person again, and what they had begun is in its box. */
  #takeBackLeft(place: Arguments): boolean {
    const streamId = String(place.convStreamId);
    const { store, tell } = this.#needs;
    const words = leftDraft(store, this.#accountKey, streamId);
    const begun = this.#drafts.of(streamId)?.text ?? "";
    if (words === undefined || (begun !== "" && begun !== words)) return false;
    store.transaction(() => {
      if (begun === "") this.#drafts.keep({ ...place, text: words });
      tell("typed", "typed_changed", dropLeftDraft(store, this.#accountKey, streamId));
    });
    void this.#tellDrafts();
    return begun === "";
  }

  deletedHere(conversationId: string): void {
    this.#deletedHere.add(conversationId);
  }

  /**
   * A conversation, a workspace or an agent is no longer there for this person. All that waits for
   * it goes in one step, and its words stay theirs.
   */
  close(placeId: string): void {
    const { store } = this.#needs;
    // They are kept before they go: twice kept, they are there once.
    for (const message of this.#outbox.about(placeId))
      this.#keep(message, message.content, String(message.messageId));
    for (const draft of this.#drafts.about(placeId)) this.#keep(draft, draft.text);
    this.#outbox.dropAbout(placeId);
    for (const table of ["drafts", "staged_files"])
      store.run(
        `DELETE FROM ${table} WHERE account_key = ? AND (workspace_id = ? OR instr(stream_id, ?))`,
        this.#accountKey,
        placeId,
        placeId,
      );
    dropTypedFor(store, this.#accountKey, placeId);
    this.#needs.tell("drafts", "drafts_changed");
    // It may open again, with what was written elsewhere meanwhile.
    for (const [streamId, workspaceId] of [...this.#followed])
      if (workspaceId === placeId || streamId.includes(placeId)) this.#followed.delete(streamId);
  }

  #keep(place: Arguments, words: unknown, id?: string): void {
    const { store, tell } = this.#needs;
    const streamId = String(place.convStreamId);
    if ([...this.#deletedHere].some((deleted) => streamId.includes(deleted))) return;
    const unsent = { streamId, words: String(words ?? ""), ...(id !== undefined && { id }) };
    const kept = keepLeftWords(store, this.#accountKey, unsent, this.#nameOf(place));
    if (kept) tell("typed", "typed_changed", kept);
  }

  /** As its reader last saw it. */
  #nameOf({ workspaceId, convStreamId }: Arguments): string {
    const place = { workspaceId, convStreamId: containingConversation(String(convStreamId)) };
    const seen = this.#needs.seen.get(this.#accountKey, `conv.open ${JSON.stringify(place)}`);
    const { group, peer, agent } = record(record(record(JSON.parse(seen ?? "{}")).data).meta);
    const name = optionalText({ ...record(group), ...record(peer), ...record(agent) }, "name");
    return name ?? this.#needs.workspaceName(workspaceId);
  }

  /** What waits here belongs into the service's answers. Undefined where nothing does. */
  additionToConversation(args: Arguments): ((data: unknown) => unknown) | undefined {
    const streamId = text(args, "convStreamId");
    if (this.#outbox.of(streamId, new Set()).length === 0) return undefined;
    return (data) => {
      const { outbox, ...snapshot } = data as GroupSnapshot;
      const waiting = this.#outbox.of(streamId, idsIn(snapshot.messages));
      return { ...snapshot, outbox: [...outbox, ...waiting] };
    };
  }

  additionToInbox(args: Arguments): ((data: unknown) => unknown) | undefined {
    const workspaceId = text(args, "workspaceId");
    const refused = this.#outbox.refused(workspaceId);
    const drafts = this.#drafts.textsIn(workspaceId);
    if (refused.size + drafts.size === 0) return undefined;
    return (inbox) => withKeptPreviews(inbox as InboxSnapshot, refused, drafts);
  }

  /** What was sent to a thread that was never seen before is on its way. */
  threadBegunHere({ convStreamId }: Arguments): GroupSnapshot | undefined {
    const streamId = String(convStreamId);
    if (!streamId.startsWith("thread:") || this.#outbox.of(streamId, new Set()).length === 0)
      return undefined;
    return {
      conv_stream_id: streamId,
      meta: null,
      messages: [],
      outbox: [],
      has_older: false,
      loading: false,
      pending: [],
      writing: [],
    };
  }

  stop(): void {
    this.#outbox.close();
  }
}

const draftPreview = (convStreamId: ConvStreamId, words = "") => ({
  convStreamId,
  preview: cutText(words, PREVIEW_LENGTH),
});
