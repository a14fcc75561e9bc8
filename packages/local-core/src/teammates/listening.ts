// Who answers a message: the agent of a session; in a group those who are asked, whoever was
// spoken with just before, or one who may know the matter and speaks up. What people say to
// each other is for them.

import type { ModelServers } from "@orvane/model-servers";
import type { GroupMeta } from "@orvane/protocol/records/conversation";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import type { ConversationPlace } from "../conversation/access.ts";
import { mutedAgents } from "../conversation/group-people.ts";
import type { CoreWith } from "../core-base.ts";
import { record } from "../input.ts";
import type { AgentRow, MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { presentAgents } from "../workspace/agents.ts";
import { groupById } from "../workspace/groups.ts";
import { offererOf } from "./answers/offers.ts";
import type { TaskNote } from "./minds/mind.ts";
import { thinks } from "./minds/who-thinks.ts";
import { namedIn, withoutQuotes } from "./names.ts";
import { followed, overheard } from "./silence.ts";
import type { Turns } from "./turns.ts";

export interface Heard {
  readonly messageId: string;
  readonly content: string;
  /** Its mentions, with those that were written by hand. */
  readonly entities: readonly unknown[];
  readonly files: readonly { readonly name: string; readonly mime_type: string }[];
  /** Who said it. */
  readonly personId: string;
  /** What it replies to. */
  readonly replyTo?: ReplyTarget | null;
  /** Why it is heard once more. What was done for it by then is done. */
  readonly again?: string;
}

interface Asked {
  readonly agents: readonly AgentRow[];
  /** Teammates without a note are asked outright, and answer. */
  readonly note: TaskNote | null;
}

type Needs = { readonly models: ModelServers; readonly turns: Turns };

const nobody: Asked = { agents: [], note: null };

export function agentsAsked(core: CoreWith<Needs>, place: ConversationPlace, said: Heard): Asked {
  const { store, shownToAll } = core;
  const { conversation, threadRootId } = place;
  if (conversation.kind === "direct") return nobody;
  if (conversation.kind === "session")
    return {
      agents: presentAgents(store, [conversation.agent_id ?? ""]),
      note: said.again === undefined ? null : { text: said.again, isAgain: true },
    };

  const heard = { ...said, content: withoutQuotes(said.content) };
  const group = groupById(store, conversation.group_id ?? "");
  const present = shownToAll.peopleOf(group).filter(({ id }) => id !== heard.personId);
  const agentsOf = (people: readonly Person[]) =>
    presentAgents(
      store,
      people.map(({ id }) => id),
    );
  const { spokenTo, spokenOf } = namedIn(heard.content, present);
  const addressed = addressedIn(store, heard, present, spokenTo);
  if (addressed.length > 0) return { agents: agentsOf(addressed), note: null };

  // A written answer can't find that a message isn't for it. Where no other person is, all are.
  const isAlone = present.every(({ kind }) => kind === "agent");
  const isThinking = (agent: AgentRow) => thinks(core, agent);
  const canJoin = (agent: AgentRow) => isAlone || isThinking(agent);
  const partnerIds = partnersOf(core, place, heard);
  const partners = agentsOf(present.filter(({ id }) => partnerIds.includes(id)));
  if (threadRootId !== null && hasAgent(store, threadRootId)) {
    const agents = spokenOf.length > 0 ? partners.filter(canJoin) : partners;
    return { agents, note: followed };
  }
  const isWaiting = /[?？]/.test(heard.content) || heard.files.length > 0;
  if (spokenOf.length > 0) {
    const named = agentsOf(spokenOf).find((agent) => isWaiting || canJoin(agent));
    return named ? { agents: [named], note: overheard } : nobody;
  }

  const muted = new Set(mutedAgents(store, group.id));
  // A program takes longer, and may be somebody's own: the others come first.
  const listening = agentsOf(present.filter(({ id }) => !muted.has(id))).sort(
    (one, other) => Number(one.program !== null) - Number(other.program !== null),
  );
  const offerer = offererOf(heard.content, isAlone && !listening.some(isThinking));
  const known =
    partners.find(isThinking) ??
    listening.find(({ script }) => script === offerer) ??
    (isWaiting || isAlone ? listening.find(isThinking) : undefined) ??
    (isAlone ? (partners[0] ?? listening[0]) : undefined);
  return known ? { agents: [known], note: overheard } : nobody;
}

type Person = GroupMeta["members"][number];

/** Those with an "@" before their name, else those who are spoken to, or replied to. */
function addressedIn(
  store: Store,
  heard: Heard,
  present: readonly Person[],
  spokenTo: readonly Person[],
): readonly Person[] {
  const marks = heard.entities.map(record);
  if (marks.some(({ kind }) => kind === "all")) return present;
  const marked = new Set(marks.map(({ id }) => id));
  const mentioned = present.filter(({ id }) => marked.has(id));
  if (mentioned.length > 0) return mentioned;
  if (spokenTo.length > 0) return spokenTo;
  const authorId = store.value<string | null>(
    "SELECT author_id FROM messages WHERE id = ?",
    heard.replyTo?.message_id ?? null,
  );
  return present.filter(({ id }) => id === authorId);
}

/** Who belongs together just before a message can be seen from this many. */
const MOST_LOOKED_BACK = 20;

/**
 * The teammates that the message goes on talking with: those who are about to answer what
 * its author said before it, or whoever answered that. In a thread, anybody may go on from
 * an answer.
 */
function partnersOf(
  { store, turns }: CoreWith<Needs>,
  { conversation, threadRootId }: ConversationPlace,
  { messageId, personId }: Heard,
): readonly string[] {
  const rows = store.all<Pick<MessageRow, "id" | "author_id" | "author_kind">>(
    `SELECT id, author_id, author_kind FROM messages
     WHERE conversation_id = @conversation AND (thread_root_id IS @root OR id = @root)
       AND id <> @messageId AND author_kind <> 'system' ORDER BY seq DESC LIMIT @most`,
    { conversation: conversation.id, root: threadRootId, messageId, most: MOST_LOOKED_BACK },
  );
  const isOthers = ({ author_id: id }: (typeof rows)[number]) => id !== personId;
  const firstOther = rows.findIndex(isOthers);
  const own = (firstOther < 0 ? rows : rows.slice(0, firstOther)).map(({ id }) => id);
  const awaited = turns
    .in(conversation.id)
    .filter(({ answersId, note }) => note === null && own.includes(answersId ?? ""));
  if (awaited.length > 0) return awaited.map(({ agent }) => agent.id);

  const before = firstOther < 0 ? [] : rows.slice(firstOther);
  const [last] = before;
  if (last?.author_kind !== "agent") return [];
  const asker = before.find(({ author_kind: kind }) => kind === "user");
  const goesOn = threadRootId !== null || asker?.author_id === personId;
  return goesOn ? [last.author_id ?? ""] : [];
}

const hasAgent = (store: Store, rootId: string): boolean =>
  store.has(
    `SELECT 1 FROM messages WHERE (thread_root_id = @rootId OR id = @rootId)
       AND author_kind = 'agent' LIMIT 1`,
    { rootId },
  );
