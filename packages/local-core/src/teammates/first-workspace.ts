// What a new user finds: four teammates, and a week of theirs to look into. Only the
// greeting and the group are marked as new; the rest is there without asking.

import { randomUUID } from "node:crypto";
import type { ModelServers } from "@orvane/model-servers";
import { localTimeZone } from "@orvane/protocol/time-zones";
import { firstNameOf } from "../account/accounts.ts";
import { conversationById, placeIn, threadOf } from "../conversation/access.ts";
import { addSession } from "../conversation/beginnings.ts";
import { groupBody } from "../conversation/message-bodies.ts";
import { addMessage, completeMessage } from "../conversation/messages.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import { type AccountRow, type AgentRow, type ConversationRow, toStored } from "../store/rows.ts";
import { addAgent } from "../workspace/agents.ts";
import { addGroup } from "../workspace/groups.ts";
import { addWorkspace } from "../workspace/workspaces.ts";
import { pageAnswer } from "./answers/code.ts";
import { answerBlocks } from "./answers/message-body.ts";
import { spreadsheetAnswer, weekAnswer } from "./answers/numbers.ts";
import type { Answer, MadeFile, Reply } from "./answers/reply.ts";
import { trophy } from "./answers/trophy.ts";
import { briefAnswer } from "./answers/words.ts";
import { writtenReply } from "./answers/written-reply.ts";
import { setupCard } from "./bring-up.ts";
import { asksOf, personas, type Script } from "./personas.ts";
import type { SpokenKey } from "./spoken/english.ts";
import { personLocale, say } from "./spoken/spoken.ts";

const MINUTE_MS = 60_000;

/** At their own computer, nobody who is signed in is without a workspace. */
export function requireWorkspaceOf(
  core: CoreWith<{ models: ModelServers }>,
  account: AccountRow,
  now: number,
): void {
  // Being a member anywhere is enough, also in a workspace of somebody else. This makes it
  // harmless to call again for the same account.
  if (core.store.has("SELECT 1 FROM members WHERE account_id = ?", account.id)) return;
  // Most who have one at a service have another one at home.
  const key = core.config.isShared ? "first.team" : "first.workspace";
  const name = say(personLocale(core, account.id), key, { name: firstNameOf(account) });
  const id = addWorkspace(core.store, name, account.id, now);
  furnishWorkspace(core, id, account, now, { withExamples: true });
}

/**
 * Fills a workspace that exists already. The small functions at the top share its id, owner and
 * `now`, and all times count back from that one `now`. The order of the steps below matters:
 * examples, then read marks, then the group and the greeting, which are to stay unread.
 */
export function furnishWorkspace(
  core: CoreWith<{ models: ModelServers }>,
  workspaceId: string,
  owner: AccountRow,
  now: number,
  { withExamples }: { readonly withExamples: boolean },
): void {
  const locale = personLocale(core, owner.id);
  // The teammates come first, because everything written below needs one of them as its author.
  const agents = addTeammates(core, workspaceId, locale, now);
  const firstName = firstNameOf(owner);
  const values = { name: firstName, question: say(locale, "ask.week") };
  const tell = (key: SpokenKey) => say(locale, key, values);
  // written(32) lies 32 × 60,000 = 1,920,000 ms before `now`.
  const written = (minutesAgo: number) => now - minutesAgo * MINUTE_MS;
  // The cast holds as long as each script used below has a persona, for addTeammates makes one
  // agent for each of those. A script without one would throw here.
  const authorOf = (script: Script) => {
    const { id, callsign } = agents.get(script) as AgentRow;
    return { kind: "agent", id, name: callsign } as const;
  };
  const keep = (conversationId: string, { bytes, name, mimeType }: MadeFile) =>
    core.files.keepBytes(
      { name, mimeType, accountId: owner.id, workspaceId, conversationId },
      bytes,
    );
  // Opens a session dated back to its last answer. Each one is marked as an example, the greeting
  // too, so what its person first writes there can name it.
  const begin = (script: Script, title: SpokenKey, minutesAgo: number) => {
    const id = `session:${randomUUID()}`;
    addSession(core.store, {
      id,
      workspace_id: workspaceId,
      owner_id: owner.id,
      agent_id: authorOf(script).id,
      title: tell(title),
      is_example: 1,
      last_activity_at: written(minutesAgo),
    });
    return conversationById(core.store, id);
  };
  // Writes the reply at once, as far as it goes. If a document belongs to it, the same message is
  // completed later, and nobody waits for that.
  const answer = (place: ConversationRow, script: Script, minutesAgo: number, reply: Reply) => {
    // Made here and not by addMessage, since the blocks need it, and so does the later step to
    // find the message again.
    const id = randomUUID();
    const files = (reply.files ?? []).map((file) => keep(place.id, file));
    const body = { blocks: answerBlocks(reply, files, id) };
    const message = { id, author: authorOf(script), body, now: written(minutesAgo) };
    addMessage(core.store, placeIn(place), message);
    // Without a document the reply is whole already.
    if (!reply.document) return;
    core.finishLater(writtenReply(reply), (whole) =>
      core.change((changes) => {
        // Whoever signed in may have deleted it at once.
        if (!core.store.has("SELECT 1 FROM messages WHERE id = ?", id)) return;
        // Files are kept only after the check above, so a deleted message leaves none behind.
        const made = (whole.files ?? []).map((file) => keep(place.id, file));
        // Replaces all blocks of the message that stands there. No second one is added, so the
        // conversation keeps its place in lists.
        completeMessage(core.store, id, { blocks: answerBlocks(whole, made, id) });
        changes.conversation(place.id);
      }),
    );
  };

  // The greeting is then all there is: no group, and no read marks, so it shows as new.
  if (!withExamples) {
    const text = tell("first.welcome_space");
    answer(begin("guide", "first.welcome_title", 0), "guide", 0, { text });
    return;
  }
  for (const { script, title, minutesAgo, asked } of week) {
    const place = begin(script, title, minutesAgo);
    // The brief, for example, is asked 34 minutes before `now` and answered 32 before it.
    for (const [question, askedAgo, answeredAgo, answerTo] of asked) {
      addMessage(core.store, placeIn(place), {
        author: { kind: "user", id: owner.id, name: owner.name },
        body: { blocks: [{ type: "text", text: tell(question) }] },
        now: written(askedAgo),
      });
      // These answers are made from the script, language and name alone: they get no message,
      // files, computer or tools.
      const about = { content: "", script, locale, firstName, timeZone: localTimeZone() };
      const reply = answerTo({ ...about, files: [], hasComputer: false, tools: [] });
      answer(place, script, answeredAgo, reply);
    }
  }
  // Marks every session so far as read up to its last message. It has to stand after the examples
  // and before the greeting: any later, and the greeting would count as read as well.
  core.store.run(
    `INSERT INTO read_marks (account_id, conversation_id, seq)
     SELECT owner_id, id, last_seq FROM conversations WHERE workspace_id = ? AND kind = 'session'`,
    workspaceId,
  );

  // Later than all before it: lists stand in the order in which things were written.
  const group = addGroup(core.store, {
    workspace_id: workspaceId,
    name: tell("week.launch"),
    avatar: toStored({ kind: "emoji", value: "🚀", color: "#d8e4f8" }),
    visibility: "public",
    created_by: owner.id,
    created_at: written(30),
  });
  // Nothing returns the conversation of a group directly, so it is looked up by the id that is
  // built from the group's own.
  const talk = conversationById(core.store, `group:${group.id}`);
  // Filled when the idea has been written. In `talkedOver` the idea must therefore stand above
  // whatever is said in its thread.
  let idea = "";
  for (const [script, minutesAgo, key, isInThread] of talkedOver) {
    // The cup is the one message here with a file, and that is kept under the group's
    // conversation.
    const files = key === "group.cup" ? [keep(talk.id, trophy())] : [];
    // Without the mark "thread" the second argument is undefined, and the message stands in the
    // group itself.
    const { id } = addMessage(core.store, placeIn(talk, isInThread && threadOf(talk, idea)), {
      author: authorOf(script),
      body: groupBody({ content: tell(key), entities: [], replyTo: null }, files),
      now: written(minutesAgo),
    });
    if (key === "group.idea") idea = id;
  }

  const { models, config } = core;
  // Where the core is shared, the card for setting up a model is left out even if none is lent.
  const canThink = models.isLent || config.isShared;
  // Somebody else may have lent it before this person came.
  const place = config.isShared ? "" : models.placesBeyond.join(", ");
  // An empty `place` stays an empty text, so the greeting ends without a further paragraph.
  // Several places are joined by commas into one sentence.
  const where = place && `\n\n${say(locale, "first.words_go", { place })}`;
  // The questions that can be pressed show below while nothing is written yet.
  answer(begin("guide", "first.welcome_title", 0), "guide", 0, {
    text: tell("first.welcome") + where,
    ...(!canThink && { blocks: [setupCard("model")] }),
  });
}

/**
 * Makes one agent for each persona, with texts in the owner's language, and gives them by script,
 * which is how the rest of the furnishing finds its authors.
 */
function addTeammates(
  { store }: CoreBase,
  workspaceId: string,
  locale: string,
  now: number,
): ReadonlyMap<Script, AgentRow> {
  const agents = new Map<Script, AgentRow>();
  // The index is added to the time of making, so that no two have the same: the first is made at
  // `now`, the fourth at `now` + 3. Sorting by time gives the order of `personas`.
  for (const [index, persona] of personas.entries()) {
    const agent = addAgent(store, {
      workspace_id: workspaceId,
      callsign: persona.callsign,
      script: persona.script,
      tagline: say(locale, `${persona.script}.tagline`),
      description: say(locale, `${persona.script}.description`),
      // Pages put the name of whoever looks into it.
      greeting: say(locale, `${persona.script}.greeting`, { name: "{name}" }),
      starter_prompts: JSON.stringify(asksOf(persona.script, locale)),
      avatar: toStored({ kind: "image", value: persona.avatar, color: null }),
      system_owned: Number(persona.script === "guide"),
      created_at: now + index,
    });
    agents.set(persona.script, agent);
    for (const [path, content] of Object.entries(persona.files))
      store.insert("agent_files", { agent_id: agent.id, path, content });
  }
  return agents;
}

/**
 * One conversation to look into, as it is written down in `week`. Titles and questions are keys,
 * put into the owner's language when the workspace is furnished.
 */
interface Example {
  readonly script: Script;
  readonly title: SpokenKey;
  /**
   * Becomes the last activity of the session, so it should equal the time of the last answer in
   * `asked`: 11 for the analyst, whose answers are 13 and 11 minutes old.
   */
  readonly minutesAgo: number;
  /** When it was asked, and answered, in minutes before now. */
  readonly asked: readonly (readonly [SpokenKey, number, number, Answer])[];
}

/**
 * From the oldest to the newest, so that messages are added in the order of their times. The
 * analyst's first question is the title as well.
 */
const week: readonly Example[] = [
  {
    script: "writer",
    title: "first.brief_title",
    minutesAgo: 32,
    asked: [["first.ask_brief", 34, 32, briefAnswer]],
  },
  {
    script: "engineer",
    title: "first.page_title",
    minutesAgo: 21,
    asked: [["first.ask_page", 23, 21, pageAnswer]],
  },
  {
    script: "analyst",
    title: "ask.week",
    minutesAgo: 11,
    asked: [
      ["ask.week", 14, 13, weekAnswer],
      ["first.ask_spreadsheet", 12, 11, spreadsheetAnswer],
    ],
  },
];

/** In the group. Some of it is said in a thread below the idea. */
const talkedOver: readonly (readonly [Script, number, SpokenKey, "thread"?])[] = [
  ["engineer", 10, "group.odd"],
  ["writer", 9, "group.idea"],
  ["engineer", 5, "group.changed", "thread"],
  ["analyst", 4, "group.back", "thread"],
  ["analyst", 3, "group.thursday"],
  ["engineer", 2, "group.cup"],
  ["guide", 1, "group.yours"],
];
