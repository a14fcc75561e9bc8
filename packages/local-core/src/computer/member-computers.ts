// Computers of members, whose agents answer in the workspaces of a shared core. Work waits
// for the one connection that its computer's owner made from there; that application fetches
// it, does it and tells how it goes. Nothing that is said here is ever a yes over there.

import { randomUUID } from "node:crypto";
import type {
  ComputerAbout,
  ComputerWork,
  WorkOrder,
} from "@orvane/protocol/records/computer-work";
import type { ComputerRecord, LocalAgentProgram } from "@orvane/protocol/records/computers";
import { accountById } from "../account/accounts.ts";
import type { Call } from "../call.ts";
import type { Caller } from "../caller.ts";
import { takesPart } from "../conversation/access.ts";
import type { CoreWith } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import { mostOfOne } from "../house-rules.ts";
import type { AccountRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { askerOf, isAskedByPerson } from "../teammates/asker.ts";
import { questionOf } from "../teammates/deeds.ts";
import type { Task } from "../teammates/minds/mind.ts";
import type { Workplace } from "../teammates/minds/workplace.ts";
import type { OpenQuestions } from "../teammates/open-questions.ts";
import { leads, requireRole, roleIn } from "../workspace/access.ts";
import { clearName } from "../workspace/clear-name.ts";
import { groupById } from "../workspace/groups.ts";
import type { LinkRow } from "./linked-computers.ts";
import { MemberWork } from "./member-work.ts";
import { readWork, TEAMMATE } from "./work.ts";

interface MemberComputerRow extends Omit<LinkRow, "folder"> {
  /** What the computer tells of itself, as a stored `ComputerAbout`. */
  readonly about: string;
  readonly seen_at: number;
}

/** A connection that breaks comes back within that time, or its computer is gone. */
const PATIENCE_MS = 10_000;
/** Applications try again more and more rarely while the service is away. */
const START_MS = 30_000;
/** Its owner gets it with each look at the computers of a workspace. */
const LARGEST_ABOUT = 300_000;
/** So much of its programs everybody else gets: a member may connect many computers. */
const LARGEST_FOR_OTHERS = 10_000;

export class MemberComputers {
  /** Those that are there, with the connection that each was offered by. */
  readonly #present = new Map<string, Caller>();
  /** Until when the connection of one that is lost may come back. */
  readonly #awaitedUntil = new Map<string, number>();
  readonly works = new Map<string, MemberWork>();
  readonly #startsUntil = performance.now() + START_MS + PATIENCE_MS;

  readonly #core: CoreWith<{ questions: OpenQuestions }>;

  constructor(core: CoreWith<{ questions: OpenQuestions }>) {
    this.#core = core;
  }

  get #store(): Store {
    return this.#core.store;
  }

  connect(caller: Caller, workspaceId: string, aboutText: string): string {
    const account = accountOf(caller);
    requireRole(this.#store, workspaceId, account.id);
    const about = readWork("about", withinReason(aboutText));
    return this.#core.change((changes) => {
      changes.lists("/api/app/computers");
      const connected = this.#store.value<string>(
        `INSERT INTO member_computers
           (id, workspace_id, account_id, install_id, name, about, created_at, seen_at)
         VALUES (@id, @workspaceId, @accountId, @installId, @name, @about, @now, @now)
         ON CONFLICT (workspace_id, account_id, install_id)
           DO UPDATE SET about = excluded.about, seen_at = excluded.seen_at
         RETURNING id`,
        {
          id: randomUUID(),
          workspaceId,
          accountId: account.id,
          installId: about.installId,
          name: about.name,
          about: JSON.stringify(about),
          now: Date.now(),
        },
      ) as string;
      const former = this.#store.all<MemberComputerRow>(
        `SELECT * FROM member_computers WHERE workspace_id = ? AND account_id = ?
         ORDER BY seen_at DESC, rowid DESC LIMIT -1 OFFSET ?`,
        workspaceId,
        account.id,
        mostOfOne.computers,
      );
      for (const one of former) this.remove(one);
      return connected;
    });
  }

  /** What this application offers from here on, and what is wanted of it. */
  offer(caller: Caller, offerText: string): string {
    const account = accountOf(caller);
    const { computers, running } = readWork("offer", offerText);
    const own = computers.filter(({ id }) => this.#rowOf(id)?.account_id === account.id);
    const isNew = own.some(({ id }) => !this.#present.has(id));
    for (const [id, owner] of this.#present)
      if (owner === caller && !own.some((one) => one.id === id)) this.#lose(id, 0);
    for (const { id, about } of own) {
      this.#present.set(id, caller);
      this.#keepAbout(id, about, isNew);
    }
    const open = () =>
      [...this.works.values()].filter(
        ({ order, isClosed }) => !isClosed && this.#present.get(order.computerId) === caller,
      );
    // The application knows nothing of what it had begun before it was started anew.
    for (const work of open()) if (!running.includes(work.order.id)) work.forgotten();
    const wanted: ComputerWork["wanted"] = {
      works: open().map(({ order }) => order),
      gone: computers.filter((one) => !own.includes(one)).map(({ id }) => id),
    };
    return JSON.stringify(wanted);
  }

  #keepAbout(id: string, about: ComputerAbout, isNew: boolean): void {
    const text = withinReason(JSON.stringify(about));
    const isKnown = this.#rowOf(id)?.about === text;
    if (isKnown && !isNew) return;
    this.#core.change((changes) => {
      this.#store.run(
        "UPDATE member_computers SET about = ?, seen_at = ? WHERE id = ?",
        text,
        Date.now(),
        id,
      );
      changes.lists("/api/app/computers");
    });
  }

  async begin(caller: Caller, workId: string, sessionText: string): Promise<string | null> {
    const parts = await this.#workOf(caller, workId)?.begin(sessionText);
    return parts ? JSON.stringify(parts) : null;
  }

  tell(caller: Caller, workId: string, number: number, newsText: string): boolean {
    const work = this.#workOf(caller, workId);
    work?.hear(number, () => readWork("news", newsText));
    return work !== undefined;
  }

  /** Nobody but the connection that its computer was offered by has to do with it. */
  #workOf(caller: Caller, id: string): MemberWork | undefined {
    const work = this.works.get(id);
    return work && this.#present.get(work.order.computerId) === caller ? work : undefined;
  }

  left(caller: Caller): void {
    if (this.#core.isClosed) return;
    // Nobody comes back under a sign-in that has ended.
    const until = caller.account ? performance.now() + PATIENCE_MS : 0;
    for (const [id, owner] of this.#present) if (owner === caller) this.#lose(id, until);
  }

  /** Nobody waits for the return of a computer that was taken away. */
  #lose(id: string, awaitedUntil: number): void {
    this.#present.delete(id);
    this.#awaitedUntil.set(id, awaitedUntil);
    if (this.#core.isClosed) return;
    this.#core.announce((changes) => changes.lists("/api/app/computers"));
    this.#giveUpLater(id);
  }

  /** A connection that breaks for a moment costs no answer. */
  #giveUpLater(computerId: string): void {
    const until = this.#awaitedUntil.get(computerId);
    const giveUp = () => {
      // It may have come back meanwhile, and gone once more.
      if (this.#present.has(computerId) || this.#awaitedUntil.get(computerId) !== until) return;
      for (const work of this.works.values())
        if (work.order.computerId === computerId) work.fail("offline", "The computer is offline");
    };
    const left = (until ?? this.#startsUntil) - performance.now();
    setTimeout(giveUp, Math.max(0, left)).unref();
  }

  #rowOf(id: string): MemberComputerRow | undefined {
    return this.#store.get<MemberComputerRow>("SELECT * FROM member_computers WHERE id = ?", id);
  }

  /**
   * The computer that a teammate may use for whoever asks it by themselves: where they did something
   * last, or else another one of theirs that is there. Undefined where they connected none.
   */
  computerFor(task: Task): MemberComputerRow | undefined {
    const { owner_id: ownerId, workspace_id: workspaceId } = task.place.conversation;
    if (!isAskedByPerson(this.#store, task)) return undefined;
    const own = this.#store.all<MemberComputerRow>(
      `SELECT * FROM member_computers WHERE workspace_id = ? AND account_id = ?
       ORDER BY seen_at DESC`,
      workspaceId,
      ownerId,
    );
    const latest = accountById(this.#store, ownerId ?? "")?.last_sign_in;
    return (
      own.find(({ id }) => this.#present.get(id)?.signIn === latest) ??
      own.find(({ id }) => this.#present.has(id)) ??
      own[0]
    );
  }

  /** To the computer, a step of a teammate is an answer whose only words are what came of it. */
  takeStep(task: Task, stopped: AbortSignal): MemberWork {
    const row = this.computerFor(task) ?? notFound("The computer");
    const sessionId = questionOf(this.#store, task);
    // Earlier applications refuse it. Of a conversation, they would ask their person first.
    const step = { program: TEAMMATE, sessionId, askedIn: "" };
    return this.#begin(task, row, step, stopped);
  }

  #begin(
    task: Task,
    row: MemberComputerRow | undefined,
    more: Pick<WorkOrder, "sessionId"> & Partial<WorkOrder>,
    stopped: AbortSignal,
  ): MemberWork {
    const { agent, place } = task;
    const { conversation } = place;
    const owner = { id: row?.account_id ?? "", computer: row?.name ?? "" };
    const isAlone = conversation.owner_id === row?.account_id && isAskedByPerson(this.#store, task);
    const asker = accountById(this.#store, askerOf(this.#store, task) ?? "");
    const order = {
      id: randomUUID(),
      computerId: row?.id ?? agent.computer_id ?? "",
      computerName: owner.computer,
      agentId: agent.id,
      agentName: agent.callsign,
      program: agent.program ?? "",
      model: agent.model,
      thinkingLevel: agent.thinking_level,
      aloneIn: isAlone ? conversation.id : null,
      askedIn: conversation.id,
      askedInName:
        conversation.group_id === null ? null : groupById(this.#store, conversation.group_id).name,
      askedBy: asker ? clearName(this.#store, asker, conversation.workspace_id) : null,
      ...more,
    };
    const work = new MemberWork(this.#core, order, owner);
    this.works.set(order.id, work);
    const stop = () => work.stop();
    stopped.addEventListener("abort", stop);
    void work.over.then(() => {
      // A teammate may take dozens of steps for one answer.
      stopped.removeEventListener("abort", stop);
      this.works.delete(order.id);
      this.#call(owner.id);
    });
    if (!this.#present.has(order.computerId)) this.#giveUpLater(order.computerId);
    this.#call(owner.id);
    return work;
  }

  /** Where an agent works that somebody put on a computer of their own. */
  workplace(task: Task): Workplace {
    const computerId = task.agent.computer_id ?? "";
    const row = this.#rowOf(computerId);
    let work: MemberWork | undefined;
    return {
      refusal: () => {
        if (!this.#rowOf(computerId)) return "computer_gone";
        const isShared = row && takesPart(this.#store, task.place.conversation.id, row.account_id);
        return isShared ? undefined : "local_not_shared";
      },
      open: (sessionId, stopped) => {
        work = this.#begin(task, row, { sessionId }, stopped);
        return work.session;
      },
      attach: async ({ key, name, mime_type }) => ({
        kind: "file",
        path: `/_media/files/${key}`,
        name,
        mimeType: mime_type,
      }),
      wishOf: async (step) => work?.wishOf(step) ?? notFound("The question"),
      // Of those that were too large, the answer itself tells.
      made: () => ({ files: work?.made ?? [], tooLarge: [], isSomeLeft: false }),
    };
  }

  /** Has their applications look at what is wanted of them. */
  #call(accountId: string): void {
    this.#core.announce((changes) => changes.tellPerson(accountId, "work", "work_changed"));
  }

  of({ account }: Pick<Call, "account">, workspaceId: string, ownerId?: string): ComputerRecord[] {
    return this.#store
      .all<MemberComputerRow>(
        "SELECT * FROM member_computers WHERE workspace_id = ? ORDER BY created_at",
        workspaceId,
      )
      .filter(({ account_id }) => account_id === (ownerId ?? account_id))
      .map((row) => this.#recordOf(row, account));
  }

  #recordOf(row: MemberComputerRow, account: AccountRow): ComputerRecord {
    const about = JSON.parse(row.about) as ComputerAbout;
    const isOnline = this.#present.has(row.id);
    return {
      id: row.id,
      name: row.name,
      hostname: about.name,
      description: row.description,
      logo_url: row.logo_url,
      platform: about.platform,
      arch: about.arch,
      model: "",
      state: isOnline ? "online" : "offline",
      version: `vyn ${about.version}`,
      client: { name: "orvane-desktop", dev: false, version: about.version },
      vyn_update: null,
      host_update: null,
      last_seen_at: isOnline ? Date.now() : row.seen_at,
      created_at: row.created_at,
      auto_allow: false,
      machine_id: row.account_id === account.id ? about.installId : "",
      // The rest is for whoever sits at it: it adds that to the record by itself.
      can: {
        edit: false,
        bind_agent: false,
        auto_allow: false,
        delete: this.#mayChange(row, account),
      },
      capabilities: {
        agents:
          row.account_id === account.id
            ? (about.programs ?? [])
            : this.#programsForOthers(row.id, about),
      },
    };
  }

  /** Only its owner chooses among their models: others see what its agents there answer with. */
  #programsForOthers(id: string, { programs = [] }: ComputerAbout): readonly LocalAgentProgram[] {
    const used = this.#store.values<string>("SELECT model FROM agents WHERE computer_id = ?", id);
    let room = LARGEST_FOR_OTHERS;
    return programs
      .map((program) => ({
        ...program,
        // Without any, a program counts as one that can't answer.
        models: program.models.filter((model, index) => index === 0 || used.includes(model.id)),
      }))
      .filter((program) => {
        room -= JSON.stringify(program).length;
        return room >= 0;
      });
  }

  #mayChange({ account_id, workspace_id }: MemberComputerRow, { id }: AccountRow): boolean {
    return account_id === id || leads(roleIn(this.#store, workspace_id, id));
  }

  /** Gives the one that may be changed by this person; undefined for none of these. */
  toChange({ account }: Pick<Call, "account">, id: string): MemberComputerRow | undefined {
    const row = this.#rowOf(id);
    if (!row) return undefined;
    if (!this.#mayChange(row, account)) notFound("The computer");
    return row;
  }

  /** Its agents stay, and answer nobody until somebody gives them another place. */
  remove({ id, account_id }: MemberComputerRow): void {
    this.#store.run("DELETE FROM member_computers WHERE id = ?", id);
    // Nobody who waits for it depends on what its application does next.
    this.#lose(id, 0);
    this.#call(account_id);
  }

  /** Its owner puts agents of the workspace on it that it was lent to, while it is there. */
  requirePlace(
    { account }: Pick<Call, "account">,
    workspaceId: string,
    id: string,
    program: string,
  ): void {
    const row = this.#rowOf(id);
    if (row?.workspace_id !== workspaceId || !this.#present.has(id))
      fail("conflict", "computer_offline", "That computer is not connected");
    if (row.account_id !== account.id)
      fail("permission", "computer_not_yours", "Somebody else connected this computer");
    const { programs = [] } = JSON.parse(row.about) as ComputerAbout;
    if (!programs.some((one) => one.id === program))
      fail("conflict", "computer_capability_missing", "This computer doesn't have that program");
  }

  stop(): void {
    for (const work of this.works.values()) work.stop();
  }
}

function withinReason(about: string): string {
  if (about.length > LARGEST_ABOUT)
    fail("validation", "invalid_argument", "The computer tells too much of itself");
  return about;
}

const accountOf = ({ account }: Caller): AccountRow =>
  account ?? fail("auth", "signed_out", "This sign-in has ended");
