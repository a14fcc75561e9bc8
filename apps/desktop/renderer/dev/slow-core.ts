// A core for tests that keeps drafts, files and messages of one conversation, and takes
// its time with every answer.

import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { CoreDouble } from "./core-double.ts";
import { message, snapshot, workspaceAnswers } from "./workspace-answers.ts";

interface Sent {
  readonly messageId: string;
  readonly content: string;
  readonly attachmentIds: readonly string[];
}

interface Named {
  readonly localId: string;
  readonly name: string;
  readonly mimeType: string;
}

/**
 * The one conversation that drafts and events are told for; it matches the default stream id of
 * snapshot.
 */
const OWN = "session:s1";

/**
 * A file goes from staged to copied, a message from the outbox to messages. Both paths end in
 * #deliver, since either a new message or a finished copy can make something ready.
 */
export class SlowCore extends CoreDouble {
  messages: readonly ChatMessage[] = [message("m1", "agent", "Hello there")];
  /** No file is there before this. */
  copying: Promise<unknown> = Promise.resolve();
  #staged: readonly StagedAttachment[] = [];
  /** In their order, until their files are there. */
  #outbox: readonly Sent[] = [];
  /**
   * Ids stay here after their files leave the draft, because a message in the outbox still asks
   * for them.
   */
  readonly #copied = new Set<string>();
  readonly #names = new Map<string, string>();

  constructor(answerMs: number, uploadMs = answerMs) {
    super(workspaceAnswers());
    // The answer is worked out after the wait, not before, so a draft or an outbox changes only
    // when its delay is over.
    const late = async <Answer>(answer: () => Answer): Promise<Answer> => {
      await new Promise((resolve) => setTimeout(resolve, answerMs));
      return answer();
    };
    Object.assign(this.answers, {
      "conv.open": () => snapshot(this.messages, { outbox: this.#outbox.map(waiting) }),
      "conv.saveDraft": () => late(() => null),
      "conv.stageAttachment": ({ files }: { files: readonly Named[] }) =>
        late(() => this.#stage(files, uploadMs)),
      "conv.sendMessage": (sent: Sent) =>
        late(() => {
          // A file may be sent while it is still uploading. It leaves the draft here, and its copy
          // later releases the message through #copied.
          this.#staged = this.#staged.filter(
            ({ local_id }) => !sent.attachmentIds.includes(local_id),
          );
          this.#outbox = [...this.#outbox, sent];
          this.tellDraft(OWN, { staged: this.#staged });
          this.#deliver();
          return {};
        }),
    });
  }

  /** All that has its files, up to the first that hasn't. */
  #deliver(): void {
    const isReady = ({ attachmentIds }: Sent) => attachmentIds.every((id) => this.#copied.has(id));
    // With A ready, B waiting and C ready, first is 1: A goes out, and C stays behind B to keep
    // the order. When none waits, first is -1 and the whole outbox goes.
    const first = this.#outbox.findIndex((sent) => !isReady(sent));
    const ready = this.#outbox.slice(0, first < 0 ? undefined : first);
    this.#outbox = this.#outbox.slice(ready.length);
    const nameOf = (id: string) => this.#names.get(id) ?? id;
    this.messages = [...this.messages, ...ready.map((sent) => arrived(sent, nameOf))];
    // Told even if nothing was delivered, since a message that has just joined the outbox must
    // show too.
    this.emit(`conv:${OWN}`, "outbox_changed");
  }

  #stage(files: readonly Named[], uploadMs: number) {
    const added = files.map(({ localId: local_id, name, mimeType }): StagedAttachment => {
      this.#names.set(local_id, name);
      const file = { name, mime_type: mimeType, size_bytes: 0, status: "uploading" } as const;
      return { local_id, attachment_id: local_id, ...file };
    });
    this.#staged = [...this.#staged, ...added];
    this.tellDraft(OWN, { staged: this.#staged });
    // Not awaited, so the caller gets the files back as "uploading". A test that puts a pending
    // promise in copying before staging holds them there.
    void this.copying.then(async () => {
      await new Promise((resolve) => setTimeout(resolve, uploadMs));
      const ids = added.map(({ local_id }) => local_id);
      for (const id of ids) this.#copied.add(id);
      this.#staged = this.#staged.map((file) =>
        ids.includes(file.local_id) ? { ...file, status: "ready" } : file,
      );
      this.tellDraft(OWN, { staged: this.#staged });
      this.#deliver();
    });
    return added;
  }
}

const waiting = ({ messageId, content }: Sent): OutboxItem => ({
  local_id: messageId,
  content,
  entities: [],
  attachments_preview: [],
  status: "sending",
});

function arrived(
  { messageId, content, attachmentIds }: Sent,
  nameOf: (id: string) => string,
): ChatMessage {
  const sent = message(messageId, "human", content);
  const files = attachmentIds.map(
    (id) => ({ type: "attachment", name: nameOf(id), size: "1 KB" }) as const,
  );
  // A message with files and no words gets no empty text block.
  return { ...sent, blocks: [...(content ? sent.blocks : []), ...files] };
}
