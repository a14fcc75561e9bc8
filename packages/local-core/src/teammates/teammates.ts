// The teammates at work: they hear what is said, read, write their answer step by step, and
// leave it as a message. Who thinks for them, a script, a program or a model, is the same to
// everybody else.

import { randomUUID } from "node:crypto";
import type { Connectors } from "@orvane/connectors";
import type { ModelServers } from "@orvane/model-servers";
import { remedyFor } from "@orvane/protocol/answer-troubles";
import { accountById, firstNameOf } from "../account/accounts.ts";
import { timeZoneOf } from "../account/time-zone.ts";
import type { Changes } from "../changes.ts";
import { isPaused } from "../computer/installation.ts";
import {
  type ConversationPlace,
  conversationById,
  placeIn,
  threadOf,
} from "../conversation/access.ts";
import { tellNewMessage } from "../conversation/message-news.ts";
import { tellReaders } from "../conversation/notices.ts";
import { markRead } from "../conversation/read-marks.ts";
import type { CoreWith } from "../core-base.ts";
import { isDiskFull } from "../failure.ts";
import { hasRoomForJobs } from "../house-rules.ts";
import { pause } from "../pause.ts";
import type { AccountRow, AgentRow, ConversationRow, MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { groupById } from "../workspace/groups.ts";
import { pauseOf } from "../workspace/spending.ts";
import { isEmpty, leaveAnswer, leaveError } from "./answer-message.ts";
import { answeredCard, isScriptsCard } from "./answered-card.ts";
import type { Answering, Matter } from "./answering.ts";
import { replyTo } from "./answers/choose.ts";
import { errorOf } from "./answers/message-body.ts";
import { offererOf } from "./answers/offers.ts";
import type { Reply } from "./answers/reply.ts";
import { endApproval, endCutOffQuestions } from "./approvals.ts";
import { askerOf, personOf } from "./asker.ts";
import { noteTold } from "./deeds.ts";
import { withoutAllowedWish } from "./done-at-once.ts";
import { tellFailedErrand } from "./errands.ts";
import { agentsAsked, type Heard } from "./listening.ts";
import type { AnswerSheet, Mind } from "./minds/mind.ts";
import { type ModelMindNeeds, modelMind } from "./minds/model.ts";
import { type ProgramMindNeeds, programMind } from "./minds/program.ts";
import { scriptMind } from "./minds/script.ts";
import { thinks } from "./minds/who-thinks.ts";
import { offeredTools } from "./offered-tools.ts";
import type { Script } from "./personas.ts";
import { cutOffPreview, keepNow, showDraft, showStage, tellWork } from "./previews.ts";
import { isOpenRun } from "./scheduled-runs.ts";
import { heardDraft, heardReply } from "./silence.ts";
import { situationOf } from "./situation.ts";
import { personLocale, say } from "./spoken/spoken.ts";
import { stopUnwanted } from "./stop-unwanted.ts";
import { cutOffTurns, dropTurn, keepTurn } from "./stored-turns.ts";
import { withDeedsTold } from "./told-deeds.ts";
import {
  askInTurn,
  hasUnheardWords,
  leaveQuestions,
  openCards,
  type QuestionNeeds,
} from "./turn-questions.ts";
import { isUnseen, type NewTurn, type Turn, type Turns } from "./turns.ts";

/** Programs of this computer answer at once, or not at all. */
const LOOKING_MS = 400;
/** Whoever finds nothing by then is to know why. Without a network, they do. */
const MOST_MINUTES = 30;

/** Nothing tells when somebody has made room on a full disk. */
const NO_ROOM_MS = 5000;

type Needs = ModelMindNeeds &
  ProgramMindNeeds &
  QuestionNeeds & { connectors: Connectors; models: ModelServers };

const again =
  "(The person has connected this computer, as you proposed. Go on with what they asked for. What your tools did by then is done.)";

export class Teammates implements Answering {
  readonly #core: CoreWith<Needs>;
  readonly #programMind: Mind;
  readonly #modelMind: Mind;

  constructor(core: CoreWith<Needs>) {
    this.#core = core;
    this.#programMind = programMind(core);
    this.#modelMind = modelMind(core);
  }

  hear(place: ConversationPlace, heard: Heard, changes: Changes): void {
    const core = this.#core;
    const { agents, note } = agentsAsked(core, place, heard);
    const answerPlace = this.#placeOfAnswer(place, heard);
    const { messageId, personId } = heard;
    const card = answeredCard(core.store, place, heard.content);
    const isOurs = card !== undefined && isScriptsCard(card);
    const [thinking, scripted] = [true, false].map((wanted) =>
      agents.filter((agent) => (!isOurs && thinks(core, agent)) === wanted),
    ) as [AgentRow[], AgentRow[]];
    // A model that was lent just now takes up what somebody asked, and no answer to such a card.
    const answersId = isOurs ? null : messageId;
    for (const agent of thinking) {
      if (note?.listening === "overhears") core.turns.stopListening(answerPlace, agent.id);
      this.speak(answerPlace, agent, { answersId, note }, changes);
    }
    const [first] = scripted;
    if (!first) return;
    const isBooked = card && core.tasks.toldIn(card.messageId, personId) !== undefined;
    const person = accountById(core.store, personId);
    const question = {
      ...heard,
      firstName: person ? firstNameOf(person) : "",
      card: card && { ...card, isBooked: isBooked === true },
      locale: personLocale(core, personId),
      ...situationOf(core, place.conversation, personId),
      isBookFull: !hasRoomForJobs(core, personId),
      timeZone: timeZoneOf(core.store, personId),
      tools: offeredTools(core, place.conversation, personId),
    };
    // Asked together, one answers for all.
    const offerer = offererOf(heard.content);
    const agent = scripted.find(({ script }) => script === offerer) ?? first;
    const asked = { ...question, script: agent.script as Script, agentId: agent.id };
    const reply = { ...replyTo(asked), personId };
    this.speak(answerPlace, agent, { answersId, reply }, changes);
  }

  /** Those who could not go on without this computer do so once they may use it. */
  goOnWithComputer(workspaceId: string, account: AccountRow, changes: Changes): void {
    if (isPaused(this.#core)) return;
    const { store } = this.#core;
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
      this.hear(placeIn(conversationById(store, conversationId)), { ...heard, again }, changes);
    }
  }

  #placeOfAnswer(place: ConversationPlace, { messageId }: Heard): ConversationPlace {
    const { conversation, threadRootId } = place;
    if (conversation.kind !== "group" || threadRootId !== null) return place;
    const group = groupById(this.#core.store, conversation.group_id ?? "");
    return group.reply_mode === "thread"
      ? placeIn(conversation, threadOf(conversation, messageId))
      : place;
  }

  speak(
    place: ConversationPlace,
    agent: AgentRow,
    { answersId = null, note = null, reply: wanted }: Matter,
    changes: Changes,
  ): void {
    const core = this.#core;
    const { conversation } = place;
    const reply = wanted
      ? withoutAllowedWish(core, { conversation, agent, ownerId: personOf(place, wanted) }, wanted)
      : null;
    const turn = { id: randomUUID(), place, agent, answersId, note, reply };
    keepTurn(core.store, turn);
    if (conversation.kind !== "group") {
      changes.conversation(place.streamId);
      changes.inboxWith(conversation);
    }
    changes.afterwards(() => this.#begin(turn));
  }

  /** Takes up what waited for an answer when the last run ended. */
  resume(): void {
    const { store } = this.#core;
    for (const turn of cutOffTurns(store)) {
      const runId = turn.note?.runId;
      if (runId !== undefined && !isOpenRun(store, runId)) dropTurn(store, turn);
      else this.#begin(turn);
    }
    // Somebody may have been shut out while nothing ran.
    stopUnwanted(this.#core);
    endCutOffQuestions(store);
  }

  #begin(wanted: NewTurn): void {
    const { turns } = this.#core;
    const { conversation } = wanted.place;
    const isFirst = !turns.isAnswering(conversation.id);
    const turn = turns.add(wanted);
    if (conversation.kind === "group")
      this.#core.announce((changes) => tellWork(turns, turn.place, changes));
    // One at a time where two people talk; all at once where many do.
    if (conversation.kind === "group" || isFirst) void this.#run(turn);
    else {
      const [first] = turns.in(conversation.id);
      if (first?.draft?.stage === "retrying") this.#core.models.tellNews();
      // Whoever writes to a teammate that waits for a yes is heard.
      if (first && hasUnheardWords(this.#core, first)) leaveQuestions(this.#core, first);
    }
  }

  async #run(turn: Turn): Promise<void> {
    const core = this.#core;
    showStage(core, turn, "working");
    const sheet: AnswerSheet = {
      show: (draft) => showDraft(core, turn, heardDraft(draft, turn.note)),
      keeps: (cutOff) => {
        turn.cutOff = cutOff;
      },
      keep: () => keepNow(core, turn),
      ask: (question) => askInTurn(core, turn, question),
      heard: (seq) => {
        turn.heardSeq = seq;
      },
      stopped: turn.stop.signal,
    };
    const runId = turn.note?.runId;
    let reply: Reply;
    try {
      const isWanted = runId === undefined || core.tasks.begins(runId);
      reply = isWanted ? await this.#answer(turn, sheet) : { text: "" };
    } catch (error) {
      if (core.isClosed) return;
      console.error("[Core] a teammate could not answer:", error);
      reply = { ...(turn.cutOff?.() ?? turn.draft?.reply ?? { text: "" }), error: "internal" };
    }
    if (core.isClosed) return;
    if (turn.stoppedBy && !isUnseen(turn)) reply = { ...reply, error: turn.stoppedBy };
    if (isMissed(core, turn, reply)) reply = { ...reply, error: "interrupted" };
    if (turn.stop.signal.aborted || reply.error) reply = { ...reply, isCutOff: true };
    const heard = heardReply(reply, turn.note);
    const isUntold = turn.note?.listening === "acts" && isEmpty(heard, true);
    const text = isUntold
      ? say(personLocale(core, askerOf(core.store, turn) ?? ""), "done.silent")
      : heard.text;
    const told = withDeedsTold(core, turn, { ...heard, text });
    const isJob = runId !== undefined && !turn.stop.signal.aborted;
    this.#finish(turn, isJob ? core.tasks.atLeastNamed(turn, told) : told);
  }

  /**
   * Whoever asks hears at once what went wrong. What came due by itself waits until that has passed,
   * unless somebody asks for more in its conversation.
   */
  async #answer(turn: Turn, sheet: AnswerSheet): Promise<Reply> {
    const core = this.#core;
    const { stop, place } = turn;
    for (let minutesOnline = 0; ; ) {
      if (turn.note?.due) turn.note = core.tasks.asDueNow(turn.note);
      const mind = await this.#mindOf(turn);
      const reply = await mind(turn, sheet);
      const { text, uses = [], error = "" } = reply;
      const mayPass = remedyFor(error) === "time" && text === "" && uses.length === 0;
      const isAlone = core.turns.in(place.conversation.id).length === 1;
      if (!turn.note?.due || !mayPass || !isAlone || minutesOnline >= MOST_MINUTES) return reply;
      // It may be something that its person has to see to.
      if (turn.note.due === "untold") core.tasks.tellDue(turn);
      showStage(core, turn, "retrying");
      const hasNews = await core.models.nextNews(stop.signal);
      if (stop.signal.aborted) return { text: "" };
      if (hasNews) continue;
      if (error !== "model_offline") minutesOnline += 1;
    }
  }

  async #mindOf(turn: Turn): Promise<Mind> {
    const { agent, place } = turn;
    const scripted =
      this.#pausedReply(turn) ?? ((await this.#isLentMeanwhile(turn)) ? null : turn.reply);
    if (scripted)
      return scriptMind(scripted, this.#core.turns.in(place.conversation.id).indexOf(turn));
    return agent.program === null ? this.#modelMind : this.#programMind;
  }

  /** Somebody may have started a model program just before they asked. */
  async #isLentMeanwhile({ agent, answersId, reply }: Turn): Promise<boolean> {
    const { models } = this.#core;
    const couldThink = agent.program === null && agent.model === null && answersId !== null;
    if (!couldThink || !reply || reply.error || models.isLent) return false;
    await Promise.race([models.refresh(), pause(LOOKING_MS)]);
    return models.isLent;
  }

  /**
   * Programs of this computer cost nothing here, nor do reminders, and what was allowed is told to
   * its end.
   */
  #pausedReply(turn: Turn): Reply | undefined {
    const { agent, answersId, note, reply } = turn;
    const isAsked = answersId !== null || (note !== null && reply === null);
    if (agent.program !== null || !isAsked || reply?.error) return undefined;
    const { store } = this.#core;
    const { workspace_id: workspaceId, id: agentId } = agent;
    const paused = pauseOf(store, { workspaceId, agentId, personId: askerOf(store, turn) });
    return paused ? { text: "", paused, uses: note?.uses ?? [] } : undefined;
  }

  #finish(turn: Turn, reply: Reply): void {
    const core = this.#core;
    if (core.isClosed) return;
    // It was allowed to, and never did.
    if (turn.note?.approvalId) endApproval(core, turn.note.approvalId, "failed");
    const { conversation } = turn.place;
    core.turns.remove(turn);
    const answered = reply.isCutOff || reply.text === "" ? [] : answeredWith(core, turn);
    for (const other of answered) core.turns.remove(other);
    const [next] = core.turns.in(conversation.id);
    try {
      core.change((changes) => {
        for (const other of answered) dropTurn(core.store, other);
        this.#leave(turn, reply, changes);
      });
    } catch (error) {
      if (isDiskFull(error)) {
        // It stays on the screen until there is room, and the next questions wait.
        core.turns.putBack([turn, ...answered]);
        if (turn.draft?.reply !== reply) showDraft(core, turn, { reply, stage: "responding" });
        setTimeout(() => this.#finish(turn, reply), NO_ROOM_MS).unref();
        return;
      }
      core.store.noteFailure(error);
      console.error("[Core] an answer could not be kept:", error);
      // The next start takes it up again.
      core.announce((changes) => tellEnd(core.turns, turn, changes));
    }
    clearTimeout(turn.timer);
    if (next && conversation.kind !== "group") void this.#run(next);
  }

  #leave(turn: Turn, reply: Reply, changes: Changes): void {
    const core = this.#core;
    const { conversation } = turn.place;
    const isKept = dropTurn(core.store, turn);
    const isExplained = turn.isAsking || turn.stoppedBy !== undefined;
    // The conversation may be gone by now, and its turns with it.
    if (!isKept && !(isExplained && isThere(core.store, conversation))) return;
    // An open question has taken the place of its turn: its answer takes up what has failed.
    const isTakenUp = !isKept && reply.text === "" && turn.stoppedBy === undefined;
    const isSilent = isTakenUp || isEmpty(reply, conversation.kind === "group");
    const { error, ...said } = reply;
    // A group shows either the words of a message or why there are none.
    const isBrokenOff = conversation.kind === "group" && error !== undefined && said.text !== "";
    const answer = isBrokenOff ? { ...said, hasFailed: true as const } : reply;
    const message = isSilent ? undefined : leaveAnswer(core, turn, answer, changes);
    const runId = turn.note?.runId;
    if (runId !== undefined) core.tasks.ended(runId, errorOf(reply), changes);
    if (errorOf(reply) !== undefined) tellFailedErrand(core, turn, changes);
    tellEnd(core.turns, turn, changes);
    // In a talk between two, the cards of an answer without a word have told of what it did.
    const isTold =
      message !== undefined || (conversation.kind === "session" && runId === undefined);
    if (isTold && !reply.isCutOff && !errorOf(reply)) noteTold(core, turn, message === undefined);
    if (!message) return;
    const why = isBrokenOff && leaveError(core, turn, reply);
    // Whoever stopped it before its first word knows that.
    if (isEmpty({ ...reply, uses: [] }, conversation.kind === "group")) {
      tellNewMessage(core.store, conversation, message, changes);
      markRead(core.store, conversation.owner_id ?? "", conversation.id, changes);
    } else {
      // Whoever else reads a group can do nothing about an answer that failed.
      const hearerId = message.plain_text === "" && error ? askerOf(core.store, turn) : undefined;
      tellReaders(core, conversation, message, changes, false, hearerId);
    }
    if (why) tellNewMessage(core.store, conversation, why, changes);
  }

  stop(): void {
    const { turns } = this.#core;
    for (const turn of turns.all) {
      cutOffPreview(this.#core, turn);
      turn.stop.abort();
    }
    turns.clear();
  }
}

/**
 * Of several quick messages, the later ones may all have been there when an answer began. A
 * scheduled job that has its turn in between answers none of them.
 */
const answeredWith = ({ store, turns }: CoreWith<Needs>, { place, note: job, heardSeq }: Turn) =>
  turns
    .in(place.conversation.id)
    .filter(
      ({ answersId, note, reply }) =>
        place.conversation.kind === "session" &&
        (job === null || job.isAgain) &&
        note === null &&
        reply === null &&
        (store.value<number>("SELECT seq FROM messages WHERE id = ?", answersId) ?? heardSeq + 1) <=
          heardSeq,
    );

/**
 * Whoever stops an agent in a group before its first word knows of it; the others would go on
 * waiting. Of several that were stopped at once, the last one to end tells them.
 */
function isMissed({ store, turns }: CoreWith<Needs>, turn: Turn, reply: Reply): boolean {
  const { conversation, streamId } = turn.place;
  if (conversation.kind !== "group" || !turn.stop.signal.aborted || !isEmpty(reply, true))
    return false;
  // A scheduled job has a record of its own. What has an open card goes on with a yes: whoever is told to
  // ask again has it done twice.
  const awaited = turns
    .in(conversation.id)
    .filter(
      (one) =>
        one.agent.id === turn.agent.id &&
        one.place.streamId === streamId &&
        one.stop.signal.aborted &&
        one.note?.runId === undefined &&
        !isUnseen(one) &&
        openCards(store, one).length === 0,
    );
  // What was done is kept with a message.
  const isLast = awaited.length === 1 || (reply.uses ?? []).length > 0;
  return isLast && awaited.includes(turn);
}

const isThere = (store: Store, { id }: ConversationRow): boolean =>
  store.has("SELECT 1 FROM conversations WHERE id = ?", id);

function tellEnd(turns: Turns, { place }: Turn, changes: Changes): void {
  const { conversation, streamId } = place;
  if (conversation.kind === "group") {
    tellWork(turns, place, changes);
    return;
  }
  changes.conversation(streamId);
  changes.tell(`conv:${conversation.id}`, "preview_snapshot", {
    convStreamId: conversation.id,
    preview: null,
  });
  changes.inboxWith(conversation);
}
