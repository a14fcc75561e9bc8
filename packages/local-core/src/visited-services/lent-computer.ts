// This computer in the workspaces of one service. What runs here for them, and what they are
// told of it, is settled in one exchange: we say what there is, the service what it wants.
// The same exchange mends whatever a broken connection left behind.

import { createHash, randomUUID } from "node:crypto";
import { arch, hostname, platform } from "node:os";
import type {
  ComputerAbout,
  ComputerWork,
  WorkOrder,
} from "@orvane/protocol/records/computer-work";
import type { HostStatus } from "@orvane/protocol/records/computers";
import { agentsHome } from "../computer/agents-home.ts";
import { hostStatusIn } from "../computer/host-status.ts";
import { installId, isPaused } from "../computer/installation.ts";
import type { KeepAwake } from "../computer/keep-awake.ts";
import { freeFolder, teammatesFolder } from "../computer/linked-computers.ts";
import { readWork, TEAMMATE } from "../computer/work.ts";
import type { CoreWith } from "../core-base.ts";
import { deferred } from "../deferred.ts";
import { saveWhole } from "../files/save-whole.ts";
import { MAYBE_DONE } from "../teammates/minds/tool-uses.ts";
import { say } from "../teammates/spoken/spoken.ts";
import { refusal } from "../teammates/tools.ts";
import { circleOf, isPrivate, ownCircle, privateConversation } from "./lent-circles.ts";
import { LentQuestions } from "./lent-questions.ts";
import { type LentNeeds, LentWork, type WorkOffice, type WorkPlace } from "./lent-work.ts";
import { failOutOfReach } from "./out-of-reach.ts";
import type { SeenAnswers } from "./seen-answers.ts";
import type { ServiceAccount } from "./service-account.ts";
import { ConnectionLost } from "./service-link.ts";
import { download, piecesOf, upload } from "./transfers.ts";

export interface LentRow {
  readonly id: string;
  readonly workspace_id: string;
  /** Holds the folders of its agents. */
  readonly folder: string;
  /** Which of its programs work there, as a list. */
  readonly programs: string;
}

export interface LendingNeeds extends LentNeeds {
  readonly awake: KeepAwake;
}

/** The others wait: whoever asks a hundred things at once doesn't bring the computer down. */
const MOST_AT_ONCE = 8;
/** A step of a teammate waits for its person's yes, which may take days, and keeps nobody else waiting. */
const MOST_STEPS = 50;

export class LentComputer {
  readonly questions: LentQuestions;
  readonly #office: WorkOffice;
  readonly #works = new Map<string, LentWork>();
  /** Orders that aren't tried again. */
  readonly #refused = new Set<string>();
  #current: Promise<void> = Promise.resolve();
  #next: Promise<void> | undefined;
  #reached = deferred<void>();
  #isOffered = false;
  #isClosed = false;

  readonly #core: CoreWith<LendingNeeds>;
  readonly account: ServiceAccount;

  constructor(core: CoreWith<LendingNeeds>, account: ServiceAccount, seen: SeenAnswers) {
    this.#core = core;
    this.account = account;
    this.questions = new LentQuestions(core, seen, account.row.key);
    this.#office = {
      questions: this.questions,
      ownWords: account.ownWords,
      link: account.link,
      reach: (call) => this.#reach(call),
      fetch: (url, path, most) =>
        saveWhole(path, (unfinished) => download(account.row, url, unfinished, most)),
      send: async ({ bytes, name, mimeType }, isWanted) => {
        const handle = randomUUID();
        await upload(account.row, handle, () => piecesOf(bytes), isWanted);
        return { handle, name, mimeType };
      },
      keepWords: (words, { computerName, askedIn }) => ({
        message: say(core.preferences.locale, "trouble.kept", {
          computer: computerName,
        }),
        kept: account.keptWords.keep(words, askedIn),
      }),
      accountsThere: async (computerId) => {
        const workspaceId = this.#workspaceOf(computerId);
        const said = await account.request("GET /api/app/connector-tools", { workspaceId });
        // Services of earlier releases keep no accounts.
        return ((said.ok && said.data.accounts) || []).map(({ url: address, ...one }) => {
          return { ...one, address, owner: "", createdAt: 0, isExpired: false };
        });
      },
      callThere: async (computerId, { accountId, print, input }) => {
        const isReached = account.link.state === "connected";
        const called = await account.request("POST /api/app/connector-accounts/{id}/call", {
          id: accountId,
          workspaceId: this.#workspaceOf(computerId),
          body: { print, input },
        });
        if (!called.ok) {
          const { category, message } = called.error;
          return isReached && category === "internal"
            ? { outcome: "stopped", answer: refusal(MAYBE_DONE) }
            : { outcome: "failed", answer: refusal(`${message}. Nothing was done.`) };
        }
        const { outcome, text, files } = called.data;
        const kept = files.map(({ data, ...file }) => ({
          ...file,
          bytes: Buffer.from(data, "base64"),
        }));
        return { outcome, answer: { isError: outcome !== "done", text, files: kept } };
      },
    };
  }

  get #rows(): LentRow[] {
    return this.#core.store.all<LentRow>(
      "SELECT * FROM lent_computers WHERE account_key = ?",
      this.account.row.key,
    );
  }

  #workspaceOf(computerId: string): string {
    return this.#rows.find(({ id }) => id === computerId)?.workspace_id ?? "";
  }

  in(workspaceId: string): LentRow | undefined {
    return this.#rows.find(({ workspace_id }) => workspace_id === workspaceId);
  }

  /** Another one for each account: two services can't tell that both know the same computer. */
  get #ownId(): string {
    const whole = `${installId(this.#core)} ${this.account.row.key}`;
    return createHash("sha256").update(whole).digest("hex").slice(0, 32);
  }

  #about(chosen: readonly string[]): ComputerAbout {
    const core = this.#core;
    return {
      installId: this.#ownId,
      name: hostname(),
      platform: platform(),
      arch: arch(),
      version: core.config.version,
      programs: core.programs.found
        .filter(({ id }) => chosen.includes(id))
        .map((program) => ({ ...program, error: null })),
    };
  }

  async connect(workspaceId: string): Promise<void> {
    const { account } = this;
    const core = this.#core;
    const { link, row, currentShell } = account;
    if (this.in(workspaceId)) return;
    const id = await link
      .call("connectComputer", workspaceId, JSON.stringify(this.#about([])))
      .catch((error) => {
        if (error instanceof ConnectionLost) failOutOfReach(link.state);
        throw error;
      });
    const workspace = currentShell?.workspaces.find((one) => one.id === workspaceId)?.name ?? "";
    core.setState(this.#takenBack + id, null);
    core.store.insert(
      "lent_computers",
      {
        id,
        account_key: row.key,
        workspace_id: workspaceId,
        folder: freeFolder(agentsHome(), workspace),
      },
      "REPLACE",
    );
    core.programs.lookAgain();
    await this.follow();
    this.tellHost(workspaceId);
  }

  /** This works without a connection, too: the service hears of it with the next one. */
  async disconnect({ id, workspace_id: workspaceId }: LentRow): Promise<void> {
    this.#core.store.run("DELETE FROM lent_computers WHERE id = ?", id);
    this.#core.setState(this.#takenBack + id, workspaceId);
    await this.follow();
    this.tellHost(workspaceId);
  }

  /** Before the names of computers that the service may still take for lent. */
  get #takenBack(): string {
    return `taken_back:${this.account.row.key}:`;
  }

  async #tellTakenBack(): Promise<void> {
    const core = this.#core;
    const kept = core.store.all<{ readonly key: string; readonly value: string }>(
      "SELECT key, value FROM state WHERE instr(key, ?) = 1",
      this.#takenBack,
    );
    for (const { key, value: workspaceId } of kept) {
      const id = key.slice(this.#takenBack.length);
      const answer = await this.account.request("DELETE /api/app/computers/{id}", {
        id,
        workspaceId,
      });
      if (core.isClosed || this.account.link.state !== "connected") return;
      // It had trouble of its own, and hears of this again with the next exchange.
      if (!answer.ok && answer.error.retryable) continue;
      core.setState(key, null);
    }
  }

  /** A program that its person chose for agents there. The service hears of no other. */
  async choose(row: LentRow, program: string): Promise<void> {
    void this.#core.programs.prepare(program);
    const chosen = new Set([...(JSON.parse(row.programs) as string[]), program]);
    this.#core.store.run(
      "UPDATE lent_computers SET programs = ? WHERE id = ?",
      JSON.stringify([...chosen]),
      row.id,
    );
    await this.follow();
  }

  /** The tray asks about the workspace that is shown. */
  status(workspaceId = this.account.currentShell?.active_workspace_id ?? ""): HostStatus {
    return hostStatusIn(this.#core, workspaceId, this.in(workspaceId));
  }

  tellHost(workspaceId?: string): void {
    const status = this.status(workspaceId);
    this.#core.announce((changes) => changes.tell("host", "host_status_changed", status));
  }

  /** What it lends at the moment. */
  get #lent(): readonly LentRow[] {
    return isPaused(this.#core) ? [] : this.#rows;
  }

  /** Called after anything that either side may want to know. It resolves once both do. */
  follow(): Promise<void> {
    this.#stopUnwanted();
    this.#next ??= this.#current.then(() => {
      this.#next = undefined;
      this.#current = this.#exchange().catch((error) => {
        if (!(error instanceof ConnectionLost))
          console.warn("[Core] this computer could not be offered to a service:", error);
      });
      return this.#current;
    });
    return this.#next;
  }

  /**
   * A service gives up what it hears nothing of for a while. What is allowed after that would be
   * done for nobody.
   */
  async requireWanted(): Promise<void> {
    await this.follow();
    const { state } = this.account.link;
    if (state !== "connected") failOutOfReach(state);
  }

  /** Its owner alone ends this: whether the service can be reached, and answers, is no matter. */
  #stopUnwanted(): void {
    if (this.#core.isClosed) return;
    // Whoever ended the sign-in wants nothing more of what was asked under it.
    const isOver = this.account.link.state === "signed_out";
    const lent = this.#lent;
    for (const work of this.#works.values())
      if (isOver || !lent.some(({ id }) => id === work.computerId)) work.stop();
  }

  async #exchange(): Promise<void> {
    const { account } = this;
    const core = this.#core;
    const works = this.#works;
    const { link } = account;
    if (this.#isClosed || core.isClosed || link.state !== "connected") return;
    await this.#tellTakenBack();
    if (this.#isClosed || core.isClosed) return;
    const rows = this.#lent;
    if (rows.length === 0 && !this.#isOffered) return;
    this.#isOffered = rows.length > 0;
    const offer: ComputerWork["offer"] = {
      computers: rows.map(({ id, programs }) => ({ id, about: this.#about(JSON.parse(programs)) })),
      running: [...works.keys()],
    };
    const wanted = readWork("wanted", await link.call("offerComputers", JSON.stringify(offer)));
    if (this.#isClosed || core.isClosed) return;
    for (const row of rows.filter(({ id }) => wanted.gone.includes(id))) {
      core.store.run("DELETE FROM lent_computers WHERE id = ?", row.id);
      this.tellHost(row.workspace_id);
    }
    for (const [id, work] of works) if (!wanted.works.some((order) => order.id === id)) work.stop();
    for (const order of wanted.works) this.#begin(order);
    this.#reached.resolve();
    this.#reached = deferred();
  }

  #begin(order: WorkOrder): void {
    const works = this.#works;
    const core = this.#core;
    const row = this.#rows.find(({ id }) => id === order.computerId);
    if (!row || works.has(order.id) || this.#refused.has(order.id)) return;
    const isStep = order.program === TEAMMATE;
    const alike = [...works.values()].filter((work) => work.isStep === isStep);
    if (alike.length >= (isStep ? MOST_STEPS : MOST_AT_ONCE)) return;
    const work = new LentWork(
      core,
      this.#office,
      this.#taken(row, order),
      this.#placeFor(row, order),
    );
    works.set(order.id, work);
    void work.run().finally(() => {
      works.delete(order.id);
      if (work.isRefused) this.#refused.add(order.id);
      void this.follow();
    });
  }

  /** Whatever a service asks for: programs that nobody chose for it don't run. */
  #taken(row: LentRow, order: WorkOrder): WorkOrder {
    const { program, aloneIn } = order;
    const askedIn = aloneIn ?? "";
    // Its teammates ask for single steps, in a conversation with the owner alone. The card names the
    // service by its address: all other names are its own choice.
    if (program === TEAMMATE && isPrivate(askedIn)) {
      const askedInName = new URL(this.account.row.origin).host;
      return { ...order, askedIn, askedInName, askedBy: null };
    }
    const isChosen =
      program !== TEAMMATE && (JSON.parse(row.programs) as string[]).includes(program);
    return { ...order, program: isChosen ? program : "" };
  }

  #placeFor(row: LentRow, order: WorkOrder): WorkPlace {
    const { store } = this.#core;
    const conversation = privateConversation(order);
    // A scheduled job in the same conversation answers nobody's question.
    const words =
      conversation === undefined || order.aloneIn === null
        ? undefined
        : this.account.ownQuestions.take(conversation, order.agentId);
    const isAsked = words !== undefined;
    return {
      claim: conversation === undefined ? "others" : isAsked ? "owner" : "unproven",
      words,
      own: () => ownCircle(store, row, order),
      here: () => circleOf(store, row, order),
      teammates: teammatesFolder(row),
    };
  }

  async #reach<T>(call: () => Promise<T>): Promise<T> {
    for (;;) {
      const { promise } = this.#reached;
      try {
        return await call();
      } catch (error) {
        if (!(error instanceof ConnectionLost)) throw error;
        await promise;
      }
    }
  }

  close(): void {
    this.#isClosed = true;
    // Nobody has to wait like this for a connection that doesn't come back.
    this.account.link.tell("offerComputers", nothing);
    for (const work of this.#works.values()) work.stop();
  }
}

const nothing = JSON.stringify({ computers: [], running: [] } satisfies ComputerWork["offer"]);
