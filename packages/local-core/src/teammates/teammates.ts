// The teammates at work: they read, write their answer step by step, and leave it as a
// message. Who thinks for them, a script or a program, is the same to everybody else.

import { randomUUID } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";
import type {
  MessageBlock,
  PendingAgentWork,
  StreamingPreview,
} from "@orvane/protocol/records/messages";
import { firstNameOf } from "../account/accounts.ts";
import type { Changes } from "../changes.ts";
import { isAllowedAhead } from "../computer/allowed.ts";
import { isPaused } from "../computer/installation.ts";
import { linkOf } from "../computer/links.ts";
import { conversationById, type Place, placeIn, threadOf } from "../conversation/access.ts";
import { addMessage } from "../conversation/messages.ts";
import { tellAsked, tellReaders } from "../conversation/notices.ts";
import type { LocalCore } from "../core.ts";
import type { AccountRow, AgentRow, MessageRow } from "../store/rows.ts";
import { agentById } from "../workspace/agents.ts";
import { groupById } from "../workspace/groups.ts";
import { pauseOf } from "../workspace/spending.ts";
import { expertFor, replyTo } from "./answers/choose.ts";
import { answerBlocks, canAskInGroup, errorOf, groupAnswer } from "./answers/message-body.ts";
import type { Question, Reply } from "./answers/reply.ts";
import { agreement } from "./answers/small-talk.ts";
import { askApproval, endCutOffQuestions, endQuestion, withoutAllowedWish } from "./approvals.ts";
import { askerOf, keeperOf } from "./asker.ts";
import { agentsAsked, type Heard } from "./listening.ts";
import type { ComputerWish, Draft, Mind, Permission, Sheet, Task, TaskNote } from "./minds/mind.ts";
import { modelMind } from "./minds/model.ts";
import { programMind } from "./minds/program.ts";
import { scriptMind } from "./minds/script.ts";
import { thinks } from "./minds/who-thinks.ts";
import { offeredTools } from "./offered-tools.ts";
import { OpenQuestions } from "./open-questions.ts";
import type { Script } from "./personas.ts";
import { replyFrom, storedReply } from "./stored-reply.ts";

/** A long answer is sent whole each time, and so less often. */
const PREVIEW_MS = 30;
const CHARACTERS_PER_MS = 2000;
/** What a crash may cost of an answer that nobody can give again. */
const KEEP_MS = 2000;
/** Programs of this computer answer at once, or not at all. */
const LOOKING_MS = 400;

/** One answer on its way. Its id becomes the message's. */
interface Turn extends Task {
  id: string;
  /** Of one who thinks, null until it is thought out. */
  readonly reply: Reply | null;
  readonly stop: AbortController;
  note: TaskNote | null;
  draft: Draft | null;
  isWriting: boolean;
  shownAt: number;
  keptAt: number;
  timer?: NodeJS.Timeout | undefined;
}

type NewTurn = Pick<Turn, "id" | "place" | "agent" | "reply" | "answersId" | "note">;

interface TurnRow {
  readonly id: string;
  readonly conversation_id: string;
  readonly agent_id: string;
  readonly thread_root_id: string | null;
  readonly answers_id: string | null;
  /** Null while it is thought out, and from versions that did not keep it. */
  readonly reply: string | null;
  readonly note: string | null;
  /** Of one who had begun to answer. */
  readonly draft: string | null;
}

export class Teammates {
  /** By conversation, in the order in which they were asked. */
  private readonly turns = new Map<string, Turn[]>();
  readonly questions = new OpenQuestions();
  private readonly programMind: Mind;
  private readonly modelMind: Mind;

  constructor(private readonly core: LocalCore) {
    this.programMind = programMind(core);
    this.modelMind = modelMind(core);
  }

  isWorking(conversationId: string): boolean {
    return this.turns.has(conversationId);
  }

  preview(conversationId: string): StreamingPreview | null {
    const [first] = this.turns.get(conversationId) ?? [];
    return first ? previewOf(first) : null;
  }

  groupWork(conversationId: string): {
    readonly pending: PendingAgentWork[];
    readonly writing: string[];
  } {
    const turns = this.turns.get(conversationId) ?? [];
    return {
      pending: turns.map(({ agent, place, answersId, isWriting }) => ({
        agent_id: agent.id,
        thread_root_id: place.threadRootId,
        reply_to_id: answersId,
        reading: !isWriting,
      })),
      writing: turns.filter(({ isWriting }) => isWriting).map(({ agent }) => agent.id),
    };
  }

  /** Part of the message's own transaction, so that no question is forgotten. */
  hear(place: Place, heard: Heard, changes: Changes): void {
    const asked = agentsAsked(this.core.store, place, heard);
    const answerPlace = this.placeOfAnswer(place, heard);
    const { messageId, personId } = heard;
    const [thinking, scripted] = [true, false].map((wanted) =>
      asked.filter((agent) => thinks(this.core, agent) === wanted),
    ) as [AgentRow[], AgentRow[]];
    const about = { answersId: messageId, note: null };
    for (const agent of thinking) this.think(answerPlace, agent, about, changes);
    if (scripted.length === 0) return;
    const question = {
      ...heard,
      inGroup: place.conversation.kind === "group",
      atService: this.core.config.isShared === true,
      hasComputer:
        linkOf(this.core.store, place.conversation.workspace_id)?.account_id === personId &&
        !isPaused(this.core),
      tools: offeredTools(this.core, place.conversation, personId),
    };
    for (const { agent, reply } of answersOf(scripted, question))
      this.speak(answerPlace, agent, { ...reply, personId }, changes, about);
  }

  /** Those who could not go on without this computer do so once they may use it. */
  goOnWithComputer(workspaceId: string, account: AccountRow, changes: Changes): void {
    if (isPaused(this.core)) return;
    const { store } = this.core;
    const questions = store.all<MessageRow>(
      `SELECT q.* FROM conversations c
       JOIN messages a ON a.conversation_id = c.id AND a.seq = c.last_seq
       JOIN messages q ON q.conversation_id = c.id AND q.seq = (
         SELECT max(seq) FROM messages WHERE conversation_id = c.id AND author_kind = 'user')
       WHERE c.workspace_id = ? AND c.owner_id = ? AND c.kind = 'session'
         AND a.body LIKE '%"setup_request","request":{"kind":"computer"%'`,
      workspaceId,
      account.id,
    );
    for (const { id, conversation_id: conversationId, plain_text: content } of questions) {
      const heard = { messageId: id, content, entities: [], files: [], personId: account.id };
      const place = placeIn(conversationById(store, conversationId));
      this.hear(place, { ...heard, firstName: firstNameOf(account) }, changes);
    }
  }

  private placeOfAnswer(place: Place, { messageId }: Heard): Place {
    const { conversation, threadRootId } = place;
    if (conversation.kind !== "group" || threadRootId !== null) return place;
    const group = groupById(this.core.store, conversation.group_id ?? "");
    return group.reply_mode === "thread"
      ? placeIn(conversation, threadOf(conversation, messageId))
      : place;
  }

  speak(
    place: Place,
    agent: AgentRow,
    wanted: Reply,
    changes: Changes,
    about: Pick<Task, "answersId" | "note"> = { answersId: null, note: null },
  ): void {
    const { conversation } = place;
    const ownerId = personOf(place, wanted);
    const reply = withoutAllowedWish(this.core, { conversation, agent, ownerId }, wanted);
    this.add({ id: randomUUID(), place, agent, reply, ...about }, changes);
  }

  /** For those whose answer isn't known beforehand. */
  think(
    place: Place,
    agent: AgentRow,
    about: Pick<Task, "answersId" | "note">,
    changes: Changes,
  ): void {
    this.add({ id: randomUUID(), place, agent, reply: null, ...about }, changes);
  }

  private add(turn: NewTurn, changes: Changes): void {
    const { place } = turn;
    this.keepTurn(turn);
    changes.conversation(place.streamId);
    changes.inboxWith(place.conversation);
    changes.afterwards(() => this.begin(turn));
  }

  private keepTurn(turn: NewTurn): void {
    const { place, agent, reply, note } = turn;
    this.core.store.run(
      `INSERT INTO turns (id, conversation_id, agent_id, thread_root_id, answers_id, reply, note)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      turn.id,
      place.conversation.id,
      agent.id,
      place.threadRootId,
      turn.answersId,
      reply && storedReply(reply),
      note && JSON.stringify(note),
    );
  }

  private begin(newTurn: NewTurn): void {
    const stop = new AbortController();
    const turn: Turn = { ...newTurn, stop, draft: null, isWriting: false, shownAt: 0, keptAt: 0 };
    const { conversation } = turn.place;
    const waiting = this.turns.get(conversation.id);
    if (waiting) waiting.push(turn);
    else this.turns.set(conversation.id, [turn]);
    // One at a time where two people talk; all at once where many do.
    if (conversation.kind === "group" || !waiting) void this.run(turn);
  }

  private async run(turn: Turn): Promise<void> {
    const { conversation } = turn.place;
    if (conversation.kind !== "group") this.show(turn, { reply: { text: "" }, stage: "working" });
    const sheet: Sheet = {
      show: (draft) => this.show(turn, draft),
      ask: (...question) => this.ask(turn, ...question),
      stopped: turn.stop.signal,
    };
    let reply: Reply;
    try {
      reply = await (await this.mindOf(turn)).answer(turn, sheet);
    } catch (error) {
      if (this.core.isClosed) return;
      console.error("[Core] a teammate could not answer:", error);
      reply = { ...(turn.draft?.reply ?? { text: "" }), error: "internal" };
    }
    if (!this.core.isClosed) this.finish(turn, reply);
  }

  private async mindOf(turn: Turn): Promise<Mind> {
    const { agent, place } = turn;
    const scripted =
      this.pausedReply(turn) ?? ((await this.isLentMeanwhile(turn)) ? null : turn.reply);
    if (scripted)
      return scriptMind(scripted, (this.turns.get(place.conversation.id) ?? []).indexOf(turn));
    return agent.program === null ? this.modelMind : this.programMind;
  }

  /** Somebody may have started a model program just before they asked. */
  private async isLentMeanwhile({ agent, answersId, reply }: Turn): Promise<boolean> {
    const { models } = this.core;
    const couldThink = agent.program === null && agent.model === null && answersId !== null;
    if (!couldThink || !reply || reply.error || models.isLent) return false;
    await Promise.race([models.refresh(), pause(LOOKING_MS)]);
    return models.isLent;
  }

  /** Programs of this computer cost nothing here, and what was allowed is told to its end. */
  private pausedReply({ agent, place, answersId, note, reply }: Turn): Reply | undefined {
    const isAsked = answersId !== null || note !== null;
    if (agent.program !== null || !isAsked || reply?.error) return undefined;
    const { store } = this.core;
    const paused = pauseOf(store, agent.id, askerOf(store, { place, answersId }));
    return paused ? { text: "", paused } : undefined;
  }

  private show(turn: Turn, draft: Draft): void {
    const isFirstWord = !turn.draft?.reply.text && draft.reply.text !== "";
    const isNewStage = turn.draft?.stage !== draft.stage;
    turn.draft = draft;
    if (turn.place.conversation.kind === "group") {
      if (!turn.isWriting && draft.stage === "responding") {
        turn.isWriting = true;
        this.core.announce((changes) => changes.conversation(turn.place.streamId));
      }
    } else if (isFirstWord || isNewStage) this.tellPreview(turn);
    else
      turn.timer ??= setTimeout(
        () => this.tellPreview(turn),
        Math.max(0, turn.shownAt + previewPause(draft) - Date.now()),
      );
    // The disk may be slow, and the words don't wait for it.
    if (turn.reply === null) this.keepDraft(turn);
  }

  private tellPreview(turn: Turn): void {
    clearTimeout(turn.timer);
    turn.timer = undefined;
    turn.shownAt = Date.now();
    const { id: convStreamId } = turn.place.conversation;
    // Whoever opens it later is given what there is by then.
    if (!this.core.openIds().has(convStreamId)) return;
    const preview = previewOf(turn);
    this.core.announce((changes) =>
      changes.tell(`conv:${convStreamId}`, "preview_snapshot", { convStreamId, preview }),
    );
  }

  private keepDraft(turn: Turn): void {
    const now = Date.now();
    if (now - turn.keptAt < KEEP_MS) return;
    turn.keptAt = now;
    const draft = storedReply(turn.draft?.reply ?? { text: "" });
    this.core.attempt(() =>
      this.core.store.run("UPDATE turns SET draft = ? WHERE id = ?", draft, turn.id),
    );
  }

  private async ask(
    turn: Turn,
    ...[draft, wish, beginAnew]: Parameters<Sheet["ask"]>
  ): Promise<Permission> {
    const { core, questions } = this;
    const { place, agent, note } = turn;
    const { conversation } = place;
    const without = (isAllowed: boolean): Permission => ({
      isAllowed,
      report: () => undefined,
    });
    const reportOn = (id: string) => (isDone: boolean) =>
      endQuestion(core, id, isDone ? "done" : "failed");
    const asking = { conversation, agent, ownerId: personOf(place, draft) };
    if (note?.allowed && isSame(note.allowed, wish)) {
      // That yes was for once.
      turn.note = { text: note.text, runId: note.runId };
      return { isAllowed: true, report: reportOn(note.approvalId ?? "") };
    }
    const isElsewhere = wish.elsewhere !== undefined;
    if (!isElsewhere) {
      if (isAllowedAhead(core, asking, wish)) return without(true);
      // Nobody but its owner says what happens on a computer.
      const owner = linkOf(core.store, conversation.workspace_id)?.account_id;
      if (conversation.kind === "group" || asking.ownerId !== owner) return without(false);
    }
    const approvalId = core.change((changes) => this.leaveQuestion(turn, draft, wish, changes));
    const isGroup = conversation.kind === "group";
    if (!isGroup) beginAnew();
    // With us, the answer at another computer would be lost: the next start is to say so.
    if (isElsewhere && !isGroup) core.attempt(() => this.keepTurn(turn));
    this.showStage(turn, "asking");
    const isAllowed = await questions.wait(approvalId, turn.stop.signal);
    if (core.isClosed) return without(false);
    if (turn.stop.signal.aborted) endQuestion(core, approvalId, "expired");
    // The program may have ended meanwhile, and the answer with it.
    if (!this.turns.get(conversation.id)?.includes(turn)) return without(false);
    if (!isElsewhere) core.attempt(() => this.keepTurn(turn));
    this.showStage(turn, "working");
    return { isAllowed, report: reportOn(approvalId) };
  }

  /** Groups see the question itself, and the answer goes on in its place. */
  private showStage(turn: Turn, stage: string): void {
    if (turn.place.conversation.kind === "group") return;
    turn.keptAt = 0;
    this.show(turn, { reply: { text: "" }, stage });
  }

  /**
   * What stands so far stays, with the question below it. The answer goes on in a new
   * message; should the application end meanwhile, the question is all there is of it.
   */
  private leaveQuestion(turn: Turn, draft: Reply, wish: ComputerWish, changes: Changes): string {
    const { place, agent } = turn;
    const { conversation, streamId } = place;
    const asking = { conversation, agent, personId: personOf(place, draft) };
    const { id, notice } = askApproval(this.core, asking, wish, streamId, changes);
    if (conversation.kind === "group") {
      const askedId = wish.elsewhere?.ownerId ?? asking.personId;
      tellAsked(this.core, conversation, askedId, agent.callsign, changes);
      return id;
    }
    const reply = { ...draft, blocks: [...(draft.blocks ?? []), notice] };
    tellReaders(this.core, conversation, this.leaveMessage(turn, reply, changes), changes);
    this.core.store.run("DELETE FROM turns WHERE id = ?", turn.id);
    turn.id = randomUUID();
    turn.draft = null;
    changes.conversation(place.streamId);
    changes.inboxWith(place.conversation);
    return id;
  }

  /** Those who are at work there; the others have their turn. */
  stopAnswers(conversationId: string, agentId: string | null): void {
    const turns = this.turns.get(conversationId) ?? [];
    const [first] = turns;
    const atWork = first?.place.conversation.kind === "group" ? turns : turns.slice(0, 1);
    for (const { agent, stop } of atWork)
      if (agentId === null || agent.id === agentId) stop.abort();
  }

  /** Of all that programs of this computer are doing. */
  stopPrograms(): void {
    for (const { agent, stop } of [...this.turns.values()].flat())
      if (agent.program !== null) stop.abort();
  }

  private finish(turn: Turn, reply: Reply): void {
    clearTimeout(turn.timer);
    // It was allowed to, and never did.
    if (turn.note?.approvalId) endQuestion(this.core, turn.note.approvalId, "failed");
    const { conversation } = turn.place;
    const left = (this.turns.get(conversation.id) ?? []).filter((other) => other !== turn);
    if (left.length > 0) this.turns.set(conversation.id, left);
    else this.turns.delete(conversation.id);
    const isKept = this.core.attempt(() =>
      this.core.change((changes) => this.keep(turn, reply, changes)),
    );
    // The next start takes it up again.
    if (!isKept) this.core.announce((changes) => this.tellEnd(turn, changes));
    const [next] = left;
    if (next && conversation.kind !== "group") void this.run(next);
  }

  private keep(turn: Turn, reply: Reply, changes: Changes): void {
    // The conversation may be gone by now, and its turns with it.
    if (this.core.store.run("DELETE FROM turns WHERE id = ?", turn.id) === 0) return;
    const isGroup = turn.place.conversation.kind === "group";
    const message = isEmpty(reply, isGroup) ? undefined : this.leaveMessage(turn, reply, changes);
    const runId = turn.note?.runId;
    if (runId !== undefined) this.core.tasks.ended(runId, errorOf(reply), changes);
    this.tellEnd(turn, changes);
    if (message) tellReaders(this.core, turn.place.conversation, message, changes);
  }

  private tellEnd({ place: { conversation, streamId } }: Turn, changes: Changes): void {
    changes.conversation(streamId);
    changes.tell(`conv:${conversation.id}`, "preview_snapshot", {
      convStreamId: conversation.id,
      preview: null,
    });
    changes.inboxWith(conversation);
  }

  private leaveMessage(turn: Turn, reply: Reply, changes: Changes): MessageRow {
    const { store } = this.core;
    const { id, place, agent } = turn;
    const { conversation } = place;
    const keeperId = keeperOf(store, turn);
    const files = (reply.files ?? []).map(({ bytes, name, mimeType }) =>
      this.core.files.keepBytes(
        {
          name,
          mimeType,
          accountId: keeperId,
          workspaceId: conversation.workspace_id,
          conversationId: conversation.id,
        },
        bytes,
      ),
    );
    if (reply.task) this.core.tasks.add(conversation, agent, keeperId, reply.task, changes);
    const question = this.askWish(place, agent, reply, changes);
    const author = { kind: "agent", id: agent.id, name: agent.callsign } as const;
    const body =
      conversation.kind === "group"
        ? groupAnswer(reply, files)
        : { blocks: [...answerBlocks(reply, files, id), ...question] };
    const message = addMessage(store, place, { id, author, body, now: Date.now() });
    if (turn.note?.runId !== undefined) this.core.tasks.said(turn.note.runId, message.plain_text);
    return message;
  }

  private askWish(place: Place, agent: AgentRow, reply: Reply, changes: Changes): MessageBlock[] {
    const { wish } = reply;
    const { conversation, streamId } = place;
    if (!wish || (conversation.kind === "group" && !canAskInGroup(wish))) return [];
    // Neither accounts of other services nor the computer that the core runs on are theirs.
    if (this.core.config.isShared && wish.kind !== "marketplace")
      return [{ type: "text", text: "In a workspace that a service keeps, I can't do that." }];
    const asking = { conversation, agent, personId: personOf(place, reply) };
    return [askApproval(this.core, asking, wish, streamId, changes).notice];
  }

  /** Takes up what waited for an answer when the last run ended. */
  resume(): void {
    const { store } = this.core;
    for (const row of store.all<TurnRow>("SELECT * FROM turns ORDER BY rowid")) {
      const agent = agentById(store, row.agent_id);
      const conversation = conversationById(store, row.conversation_id);
      const { thread_root_id: root, answers_id: answersId } = row;
      const place = placeIn(conversation, root === null ? undefined : threadOf(conversation, root));
      const note = row.note === null ? null : (JSON.parse(row.note) as TaskNote);
      const reply = row.reply === null ? this.interrupted(agent, row) : replyFrom(row.reply);
      this.begin({ id: row.id, place, agent, reply, answersId, note });
    }
    endCutOffQuestions(store);
  }

  /** Null for those who had not begun: nothing is done twice. */
  private interrupted(agent: AgentRow, { draft }: TurnRow): Reply | null {
    if (draft === null) return null;
    const error = agent.program === null ? "interrupted" : "local_interrupted";
    return { ...replyFrom(draft), error };
  }

  stop(): void {
    for (const turn of [...this.turns.values()].flat()) {
      clearTimeout(turn.timer);
      if (turn.reply === null && turn.draft) {
        turn.keptAt = 0;
        this.keepDraft(turn);
      }
      turn.stop.abort();
    }
    this.turns.clear();
  }
}

const isSame = (one: ComputerWish, other: ComputerWish) =>
  JSON.stringify([one.tool, one.input]) === JSON.stringify([other.tool, other.input]);

/** Groups have no place for blocks. */
function isEmpty(reply: Reply, isGroup: boolean): boolean {
  const { text, error, paused, wish, card, figures, before = [], blocks = [], files = [] } = reply;
  const parts = [...files, ...(isGroup ? [] : [...before, ...blocks])];
  const holdsMore = error || paused || wish || card || figures || parts.length > 0;
  return text === "" && !holdsMore;
}

function previewOf({ id, agent, draft }: Turn): StreamingPreview | null {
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

const previewPause = ({ reply }: Draft) =>
  Math.max(PREVIEW_MS, reply.text.length / CHARACTERS_PER_MS);

/** Of a conversation between two, or whoever asked in a group. */
const personOf = ({ conversation }: Place, { personId }: Reply) =>
  conversation.owner_id ?? personId ?? "";

/** Asked together, the one who knows answers, and the others leave it at a word. */
function answersOf(agents: readonly AgentRow[], heard: Heard & Omit<Question, "script">) {
  const expert = expertFor(heard.content);
  const hasExpert = agents.length > 1 && agents.some(({ script }) => script === expert);
  const rank = ({ script }: AgentRow) => Number(hasExpert && script !== expert);
  return [...agents]
    .sort((left, right) => rank(left) - rank(right))
    .map((agent) => {
      const question = { ...heard, script: agent.script as Script };
      return { agent, reply: rank(agent) === 0 ? replyTo(question) : agreement(question) };
    });
}
