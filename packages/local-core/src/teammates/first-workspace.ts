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
import type { CoreWith } from "../core-base.ts";
import {
  type AccountRow,
  type AgentRow,
  type ConversationRow,
  type FileRow,
  toStored,
} from "../store/rows.ts";
import { addAgent } from "../workspace/agents.ts";
import { addGroup } from "../workspace/groups.ts";
import { addWorkspace } from "../workspace/workspaces.ts";
import { pageAnswer } from "./answers/code.ts";
import { answerBlocks } from "./answers/message-body.ts";
import { spreadsheetAnswer, weekAnswer } from "./answers/numbers.ts";
import type { MadeFile, Question, Reply } from "./answers/reply.ts";
import { trophy } from "./answers/trophy.ts";
import { briefAnswer } from "./answers/words.ts";
import { writtenReply } from "./answers/written-reply.ts";
import { setupCard } from "./bring-up.ts";
import { asksOf, personas, type Script } from "./personas.ts";
import type { SpokenKey } from "./spoken/english.ts";
import { personLocale } from "./spoken/person-locale.ts";
import { say } from "./spoken/spoken.ts";

const MINUTE_MS = 60_000;

/** At their own computer, nobody who is signed in is without a workspace. */
export function requireWorkspaceOf(
  core: CoreWith<{ models: ModelServers }>,
  account: AccountRow,
  now: number,
): void {
  const belongs = core.store.value("SELECT 1 FROM members WHERE account_id = ?", account.id);
  if (belongs !== undefined) return;
  const name = say(personLocale(core, account.id), "first.workspace", {
    name: firstNameOf(account),
  });
  const id = addWorkspace(core.store, name, account.id, now);
  furnishWorkspace(core, id, account, now, { withExamples: true });
}

export function furnishWorkspace(
  core: CoreWith<{ models: ModelServers }>,
  workspaceId: string,
  owner: AccountRow,
  now: number,
  { withExamples }: { readonly withExamples: boolean },
): void {
  const locale = personLocale(core, owner.id);
  const agents = new Map<Script, AgentRow>();
  for (const [index, persona] of personas.entries()) {
    const agent = addAgent(core.store, {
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
    for (const [path, content] of Object.entries(persona.files)) {
      core.store.run(
        "INSERT INTO agent_files (agent_id, path, content) VALUES (?, ?, ?)",
        agent.id,
        path,
        content,
      );
    }
  }
  const stage = new Stage(core, workspaceId, owner, agents, now);
  if (withExamples) {
    stage.showBrief();
    stage.showPage();
    stage.showNumbers();
    stage.markRead();
    stage.showGroup();
  }
  stage.greet(withExamples);
}

class Stage {
  readonly #firstName: string;
  readonly #locale: string;

  readonly #core: CoreWith<{ models: ModelServers }>;
  readonly #workspaceId: string;
  readonly #owner: AccountRow;
  readonly #agents: ReadonlyMap<Script, AgentRow>;
  readonly #now: number;

  constructor(
    core: CoreWith<{ models: ModelServers }>,
    workspaceId: string,
    owner: AccountRow,
    agents: ReadonlyMap<Script, AgentRow>,
    now: number,
  ) {
    this.#core = core;
    this.#workspaceId = workspaceId;
    this.#owner = owner;
    this.#agents = agents;
    this.#now = now;
    this.#firstName = firstNameOf(owner);
    this.#locale = personLocale(core, owner.id);
  }

  #say(key: SpokenKey): string {
    return say(this.#locale, key, { name: this.#firstName });
  }

  /** The questions that can be pressed show below while nothing is written yet. */
  greet(hasExamples: boolean): void {
    const conversation = this.#session("guide", this.#say("first.welcome_title"), 0);
    if (!hasExamples) {
      this.#answer(conversation, "guide", 0, { text: this.#say("first.welcome_space") });
      return;
    }
    const { models, config } = this.#core;
    const canThink = models.isLent || config.isShared;
    // Somebody else may have lent it before this person came.
    const place = config.isShared ? "" : models.placesBeyond.join(", ");
    const where = place && `\n\n${say(this.#locale, "first.words_go", { place })}`;
    this.#answer(conversation, "guide", 0, {
      text: this.#say("first.welcome") + where,
      ...(!canThink && { blocks: [setupCard("model")] }),
    });
  }

  showNumbers(): void {
    const conversation = this.#session("analyst", this.#say("ask.week"), 11);
    this.#ask(conversation, this.#say("ask.week"), 14);
    this.#answer(conversation, "analyst", 13, weekAnswer(this.#question("analyst")));
    this.#ask(conversation, this.#say("first.ask_spreadsheet"), 12);
    this.#answer(conversation, "analyst", 11, spreadsheetAnswer(this.#question("analyst")));
  }

  showPage(): void {
    const conversation = this.#session("engineer", this.#say("first.page_title"), 21);
    this.#ask(conversation, this.#say("first.ask_page"), 23);
    this.#answer(conversation, "engineer", 21, pageAnswer(this.#question("engineer")));
  }

  showBrief(): void {
    const conversation = this.#session("writer", this.#say("first.brief_title"), 32);
    this.#ask(conversation, this.#say("first.ask_brief"), 34);
    const reply = briefAnswer(this.#question("writer"));
    const id = this.#answer(conversation, "writer", 32, reply);
    const core = this.#core;
    core.finishLater(writtenReply(reply), (written) =>
      core.change((changes) => {
        // Whoever signed in may have deleted it at once.
        if (!core.store.value("SELECT 1 FROM messages WHERE id = ?", id)) return;
        const files = (written.files ?? []).map((file) => this.#keep(conversation, file));
        completeMessage(core.store, id, { blocks: answerBlocks(written, files, id) });
        changes.conversation(conversation.id);
      }),
    );
  }

  /** Later than all before it: lists stand in the order in which things were written. */
  showGroup(): void {
    const { store } = this.#core;
    const group = addGroup(store, {
      workspace_id: this.#workspaceId,
      name: this.#say("week.launch"),
      avatar: toStored({ kind: "emoji", value: "🚀", color: "#d8e4f8" }),
      visibility: "public",
      created_by: this.#owner.id,
      created_at: this.#now - 30 * MINUTE_MS,
    });
    const conversation = conversationById(store, `group:${group.id}`);
    const post = (
      script: Script,
      minutesAgo: number,
      content: string,
      { rootId, files = [] }: { rootId?: string; files?: readonly MadeFile[] } = {},
    ) => {
      const place = placeIn(conversation, rootId && threadOf(conversation, rootId));
      const kept = files.map((file) => this.#keep(conversation, file));
      return addMessage(store, place, {
        author: this.#author(script),
        body: groupBody({ content, entities: [], replyTo: null }, kept),
        now: this.#now - minutesAgo * MINUTE_MS,
      }).id;
    };
    post("engineer", 10, this.#say("group.odd"));
    const idea = post("writer", 9, this.#say("group.idea"));
    post("engineer", 5, this.#say("group.changed"), { rootId: idea });
    post("analyst", 4, this.#say("group.back"), { rootId: idea });
    post("analyst", 3, this.#say("group.thursday"));
    post("engineer", 2, this.#say("group.cup"), { files: [trophy()] });
    post("guide", 1, this.#say("group.yours"));
  }

  markRead(): void {
    this.#core.store.run(
      `INSERT INTO read_marks (account_id, conversation_id, seq)
       SELECT owner_id, id, last_seq FROM conversations WHERE workspace_id = ? AND kind = 'session'`,
      this.#workspaceId,
    );
  }

  #question(script: Script): Question {
    return {
      content: "",
      locale: this.#locale,
      script,
      firstName: this.#firstName,
      timeZone: localTimeZone(),
      files: [],
      hasComputer: false,
      tools: [],
    };
  }

  #author(script: Script) {
    const agent = this.#agents.get(script) as AgentRow;
    return { kind: "agent", id: agent.id, name: agent.callsign } as const;
  }

  #session(script: Script, title: string, minutesAgo: number): ConversationRow {
    const id = `session:${randomUUID()}`;
    addSession(this.#core.store, {
      id,
      workspace_id: this.#workspaceId,
      owner_id: this.#owner.id,
      agent_id: this.#agents.get(script)?.id ?? "",
      title,
      is_example: 1,
      last_activity_at: this.#now - minutesAgo * MINUTE_MS,
    });
    return conversationById(this.#core.store, id);
  }

  #ask(conversation: ConversationRow, text: string, minutesAgo: number): void {
    addMessage(this.#core.store, placeIn(conversation), {
      author: { kind: "user", id: this.#owner.id, name: this.#owner.name },
      body: { blocks: [{ type: "text", text }] },
      now: this.#now - minutesAgo * MINUTE_MS,
    });
  }

  #answer(conversation: ConversationRow, script: Script, minutesAgo: number, reply: Reply): string {
    const id = randomUUID();
    const files = (reply.files ?? []).map((file) => this.#keep(conversation, file));
    addMessage(this.#core.store, placeIn(conversation), {
      id,
      author: this.#author(script),
      body: { blocks: answerBlocks(reply, files, id) },
      now: this.#now - minutesAgo * MINUTE_MS,
    });
    return id;
  }

  #keep(conversation: ConversationRow, { bytes, name, mimeType }: MadeFile): FileRow {
    const file = {
      name,
      mimeType,
      accountId: this.#owner.id,
      workspaceId: this.#workspaceId,
      conversationId: conversation.id,
    };
    return this.#core.files.keepBytes(file, bytes);
  }
}
