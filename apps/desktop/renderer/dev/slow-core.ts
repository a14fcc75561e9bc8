// A core for tests that keeps drafts, files and messages of one conversation, and takes
// its time with every answer.

import type { DraftData, StagedAttachment, StoredDraft } from "@orvane/protocol/records/drafts";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { CoreDouble } from "./core-double.ts";
import { message, snapshot, workspaceAnswers } from "./workspace-answers.ts";

interface Sent {
  readonly messageId: string;
  readonly content: string;
  readonly attachmentIds: readonly string[];
}

export class SlowCore extends CoreDouble {
  messages: readonly ChatMessage[] = [message("m1", "agent", "Hello there")];
  #draft: StoredDraft | null = null;
  #staged: readonly StagedAttachment[] = [];

  constructor(answerMs: number, uploadMs = answerMs) {
    super(workspaceAnswers());
    const late = async <Answer>(answer: () => Answer): Promise<Answer> => {
      await new Promise((resolve) => setTimeout(resolve, answerMs));
      return answer();
    };
    const setDraft = (draft: StoredDraft | null) => {
      this.#draft = draft;
      this.#tell("draft_changed");
    };
    const isFull = ({ text, quote }: StoredDraft) => text !== "" || quote !== null;
    Object.assign(this.answers, {
      "conv.open": () => snapshot(this.messages),
      "conv.getDraft": () => late((): DraftData => ({ draft: this.#draft, staged: this.#staged })),
      "conv.saveDraft": (draft: StoredDraft) =>
        late(() => setDraft(isFull(draft) ? { ...draft, reply_to: null } : null)),
      "conv.stageAttachment": ({
        files,
      }: {
        files: readonly { name: string; mimeType: string }[];
      }) => late(() => this.#stage(files, uploadMs)),
      "conv.sendMessage": (sent: Sent & { readonly clearDraft?: true }) =>
        late(() => {
          this.#staged = this.#staged.filter(
            ({ attachment_id: id }) => id === undefined || !sent.attachmentIds.includes(id),
          );
          this.messages = [...this.messages, arrived(sent)];
          this.#tell("conversation_changed");
          if (sent.clearDraft) this.#draft = null;
          this.#tell("draft_changed");
          return {};
        }),
    });
  }

  #tell(kind: "draft_changed" | "conversation_changed"): void {
    this.emit("conv:session:s1", kind, { convStreamId: "session:s1" });
  }

  #stage(files: readonly { name: string; mimeType: string }[], uploadMs: number) {
    const added = files.map(
      ({ name, mimeType }): StagedAttachment => ({
        local_id: crypto.randomUUID(),
        name,
        mime_type: mimeType,
        size_bytes: 0,
        status: "uploading",
      }),
    );
    this.#staged = [...this.#staged, ...added];
    this.#tell("draft_changed");
    setTimeout(() => {
      this.#staged = this.#staged.map((file) =>
        added.some(({ local_id }) => local_id === file.local_id)
          ? { ...file, status: "ready", attachment_id: file.name }
          : file,
      );
      this.#tell("draft_changed");
    }, uploadMs);
    return added;
  }
}

function arrived({ messageId, content, attachmentIds }: Sent): ChatMessage {
  const sent = message(messageId, "human", content);
  const files = attachmentIds.map((name) => ({ type: "attachment", name, size: "1 KB" }) as const);
  return { ...sent, blocks: [...(content ? sent.blocks : []), ...files] };
}
