// What pages see of an answer while it grows. Between two people that is the text itself; in
// a group, who reads and who writes.

import type { PendingAgentWork, StreamingPreview } from "@orvane/protocol/records/messages";
import type { Changes } from "../changes.ts";
import type { ConversationPlace } from "../conversation/access.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import type { Draft } from "./minds/mind.ts";
import { keepDraft } from "./stored-turns.ts";
import { isUnseen, type Turn, type Turns } from "./turns.ts";

/** A preview is sent whole each time, and so less often the longer it is. */
const PREVIEW_MS = 30;
const CHARACTERS_PER_MS = 2000;
/** A crash costs no more than this of an answer that nobody can give again. */
const KEEP_MS = 2000;

export function previewOf({ id, agent, draft }: Turn): StreamingPreview | null {
  return (
    draft && {
      message_id: id,
      sender_name: agent.callsign,
      content: draft.reply.text,
      ui: draft.reply.card ?? null,
      stage: draft.stage,
      ...(draft.steps && { screen: draft.steps }),
    }
  );
}

export function groupWork(turns: readonly Turn[]): {
  readonly pending: PendingAgentWork[];
  readonly writing: string[];
} {
  const seen = turns.filter((turn) => !isUnseen(turn));
  return {
    pending: seen.map((turn) => {
      const doing = doingOf(turn);
      return {
        agent_id: turn.agent.id,
        thread_root_id: turn.place.threadRootId,
        reply_to_id: turn.answersId,
        reading: doing === "reading",
        ...(doing === "asking" && { asking: true, ...(turn.askedId && { asks: turn.askedId }) }),
      };
    }),
    writing: seen.filter((turn) => doingOf(turn) === "writing").map(({ agent }) => agent.id),
  };
}

/** What others in a group see of an answer: it may take long, and be written in pieces. */
function doingOf({ draft, isAsking }: Turn): "asking" | "reading" | "writing" | "working" {
  if (isAsking) return "asking";
  switch (draft?.stage) {
    case undefined:
    case "received":
    case "reading":
      return "reading";
    case "responding":
      return "writing";
    default:
      return "working";
  }
}

/** Everybody in a group sees which teammates read and write, in threads as around them. */
export function tellWork(
  turns: Turns,
  { conversation, streamId }: ConversationPlace,
  changes: Changes,
): void {
  const work = groupWork(turns.in(conversation.id));
  for (const id of new Set([streamId, conversation.id])) changes.conversationNews(id, { work });
}

type PreviewCore = CoreWith<{ turns: Turns }>;

export function showDraft(core: PreviewCore, turn: Turn, wanted: Draft): void {
  // What a program tells of itself meanwhile doesn't change whom it waits for.
  const draft = turn.isAsking ? { reply: wanted.reply, stage: "asking" } : wanted;
  const isFirstWord = !turn.draft?.reply.text && draft.reply.text !== "";
  const isNewStage = turn.draft?.stage !== draft.stage;
  const before = doingOf(turn);
  turn.draft = draft;
  if (turn.place.conversation.kind === "group") {
    if (draft.stage === "responding") turn.hasWritten = true;
    if (doingOf(turn) !== before && !isUnseen(turn))
      core.announce((changes) => tellWork(core.turns, turn.place, changes));
  } else if (isFirstWord || (isNewStage && pauseAfter(draft) === PREVIEW_MS))
    tellPreview(core, turn);
  else
    turn.timer ??= setTimeout(
      () => tellPreview(core, turn),
      Math.max(0, turn.shownAt + pauseAfter(draft) - Date.now()),
    );
  // The disk may be slow, and the words don't wait for it.
  if (turn.reply === null && Date.now() - turn.keptAt >= KEEP_MS) keepNow(core, turn);
}

/** Nothing is said yet: pages see what the teammate is doing. Groups only see that it asks. */
export function showStage(core: PreviewCore, turn: Turn, stage: string): void {
  const wasAsking = turn.isAsking;
  turn.isAsking = stage === "asking";
  if (turn.place.conversation.kind === "group") {
    if (turn.isAsking !== wasAsking)
      core.announce((changes) => tellWork(core.turns, turn.place, changes));
    return;
  }
  turn.keptAt = 0;
  showDraft(core, turn, { reply: { text: "" }, stage });
}

/** The application ends in the middle of an answer: what stands is all that there will be. */
export function cutOffPreview(core: CoreBase, turn: Turn): void {
  clearTimeout(turn.timer);
  if (turn.reply === null && turn.draft) keepNow(core, turn);
}

function tellPreview(core: CoreBase, turn: Turn): void {
  clearTimeout(turn.timer);
  turn.timer = undefined;
  turn.shownAt = Date.now();
  const { id: convStreamId } = turn.place.conversation;
  // Whoever opens it later is given what there is by then.
  if (!core.isShown(convStreamId)) return;
  const preview = previewOf(turn);
  core.announce((changes) =>
    changes.tell(`conv:${convStreamId}`, "preview_snapshot", { convStreamId, preview }),
  );
}

/** What is about to run may be cut off: the next start has to know of it. */
export function keepNow(core: CoreBase, turn: Turn): void {
  turn.keptAt = Date.now();
  core.attempt(() => keepDraft(core.store, turn));
}

const pauseAfter = ({ reply }: Draft) =>
  Math.max(PREVIEW_MS, reply.text.length / CHARACTERS_PER_MS);
