// The services at which this computer's person has accounts. While one of those is in
// use, the core stands in for its service: what is about shared work goes there, and
// what is about this computer stays here.

import { createHash } from "node:crypto";
import type { CoreNews } from "@orvane/protocol/core-events";
import { readInvitation, serviceOrigin } from "@orvane/protocol/invitation";
import { LEFT_WORDS } from "@orvane/protocol/records/left-words";
import type { InviteCheck, JoinedPlace } from "@orvane/protocol/records/members";
import type { TypedText } from "@orvane/protocol/records/typed-texts";
import type { BootstrapData } from "@orvane/protocol/records/workspace";
import { localTimeZone } from "@orvane/protocol/time-zones";
import { ACCOUNT_ORIGIN } from "../account/accounts.ts";
import { isSameSecret, oneTimeSecret } from "../browser-pages/page-server.ts";
import type { Changes } from "../changes.ts";
import type { StagedFiles } from "../conversation/staged-files.ts";
import type { CoreWith } from "../core-base.ts";
import { fail, notFound } from "../failure.ts";
import { copyNameIn, fileKeyIn } from "../files/file-store.ts";
import type { CopyUse } from "../files/local-copies.ts";
import { copyType, type ForeignMedia } from "../files/media.ts";
import { saveWhole } from "../files/save-whole.ts";
import { deviceName } from "../sign-in/device.ts";
import type { Comer, SignIn } from "../sign-in/sign-in.ts";
import { inviteRefusal } from "../workspace/invites.ts";
import { type LendingNeeds, LentComputer } from "./lent-computer.ts";
import { failOutOfReach } from "./out-of-reach.ts";
import { SeenAnswers } from "./seen-answers.ts";
import { knownShell, recordOf, ServiceAccount, type ServiceAccountRow } from "./service-account.ts";
import { download, fetchMedia, TooMuch } from "./transfers.ts";

/** In place of the token, until the person signs in again. */
const ENDED = "";
const LIFE_MS = 10 * 60_000;
/** After that, people know why they see the sign-in page. */
const TOLD_MS = 7 * 24 * 60 * 60_000;
const CHECK_MS = 5000;

interface Attempt {
  readonly origin: string;
  readonly state: string;
  readonly verifier: string;
  readonly endsAt: number;
}

interface ServiceNeeds extends LendingNeeds {
  readonly signIn: SignIn;
  readonly staged: StagedFiles;
}

export class Services {
  readonly #accounts = new Map<string, ServiceAccount>();
  /** This computer, as each of them knows it. */
  readonly #computers = new Map<ServiceAccount, LentComputer>();
  readonly #seen: SeenAnswers;
  #attempt: Attempt | undefined;
  #timeZone = localTimeZone();

  readonly #core: CoreWith<ServiceNeeds>;

  constructor(core: CoreWith<ServiceNeeds>) {
    this.#core = core;
    this.#seen = new SeenAnswers(core.config.v2DataDir);
    const rows = core.store.all<ServiceAccountRow>(
      "SELECT * FROM service_accounts WHERE left_at IS NULL ORDER BY added_at",
    );
    this.#takeWaitingFiles();
    for (const row of rows) this.#add(row).link.connect();
  }

  /** Earlier versions kept files beside drafts by their place on the disk, or with their bytes. */
  #takeWaitingFiles(): void {
    const { store, staged } = this.#core;
    const waiting = store.all<{ readonly account_key: string; readonly request: string }>(
      "SELECT account_key, request FROM waiting_files ORDER BY position",
    );
    // Taken twice, they would keep every later start from its end.
    store.transaction(() => {
      for (const { account_key: accountKey, request } of waiting) {
        const { workspaceId, convStreamId: streamId, files } = JSON.parse(request);
        staged.add({ accountKey, workspaceId, streamId }, files);
      }
      store.run("DELETE FROM waiting_files");
    });
  }

  /** The account in use, when it is one at a service. */
  get active(): ServiceAccount | undefined {
    if (this.#accounts.size === 0) return undefined;
    return this.#accounts.get(this.#core.state("active_account") ?? "");
  }

  get records(): BootstrapData["accounts"] {
    return [...this.#accounts.values()].map(({ record }) => record);
  }

  get left(): BootstrapData["accounts"] {
    return this.#core.store
      .all<ServiceAccountRow>(
        `SELECT * FROM service_accounts WHERE left_at IS NOT NULL AND token <> '${ENDED}'
         ORDER BY left_at DESC`,
      )
      .map((row) => recordOf(row, knownShell(row)));
  }

  /** Whose account it was is nobody's business here any more. */
  get signedOutOf(): readonly string[] {
    return this.#core.store.values<string>(
      "SELECT DISTINCT origin FROM service_accounts WHERE token = ? AND left_at > ?",
      ENDED,
      Date.now() - TOLD_MS,
    );
  }

  /** This computer, as the account's service knows it. */
  computerFor(account: ServiceAccount): LentComputer | undefined {
    return this.#computers.get(account);
  }

  /** Access to it was turned off or on, or its programs are others. */
  computerChanged(): void {
    for (const computer of this.#computers.values()) void computer.follow();
    const { active } = this;
    if (active) this.#computers.get(active)?.tellHost();
  }

  find(key: string): ServiceAccount | undefined {
    return this.#accounts.get(key);
  }

  #add(row: ServiceAccountRow): ServiceAccount {
    const account = new ServiceAccount(row, {
      store: this.#core.store,
      seen: this.#seen,
      files: this.#core.files,
      staged: this.#core.staged,
      revision: () => this.#core.events.rev,
      language: () => this.#core.preferences.toldLanguage,
      tell: (teller, event) => this.#tell(teller, event),
      ended: (one, isDeleted) => this.#end(one, isDeleted),
      isInSight: (id) => this.#core.here.open.isBeingRead(id),
      follow: (follower) => {
        this.tellFocus(follower);
        void this.#computers.get(follower)?.follow();
      },
    });
    this.#computers.set(account, new LentComputer(this.#core, account, this.#seen));
    this.#accounts.set(row.key, account);
    return account;
  }

  #tell(teller: ServiceAccount, event: CoreNews): void {
    // Pages read all that was typed when they begin, and the desktop shows notices, whosoever it is:
    // but none of what is in sight under another account. All services are told where the person is.
    const { open } = this.#core.here;
    const isHeard =
      teller === this.active ||
      event.kind === "typed_changed" ||
      event.kind === "person_moved" ||
      (event.kind === "notification_due" &&
        !open.isBeingRead(event.payload.message?.convStreamId ?? "")) ||
      event.kind === "notification_over";
    if (isHeard) this.#core.events.retell(event);
  }

  /** Which service an invitation is of. Undefined for this computer's own. */
  async originOf(text: string): Promise<string | undefined> {
    const invitation = readInvitation(text);
    if (!invitation) return undefined;
    const { code, origin } = invitation;
    if (origin === ACCOUNT_ORIGIN || origin === (await this.#core.signIn.listen()))
      return undefined;
    if (origin !== undefined) return origin;
    if (inviteRefusal(this.#core.store, code) !== "unknown") return undefined;
    // A code alone is asked for where this person is known. Of two services, neither is to
    // hear of the other's invitations, nor to pass for it.
    const [known, ...others] = new Set(this.records.map((record) => record.origin));
    if (known === undefined || others.length > 0) return undefined;
    return (await this.#ask(known, code)).valid ? known : undefined;
  }

  async check(origin: string, text: string): Promise<InviteCheck> {
    return this.#ask(origin, readInvitation(text)?.code ?? "");
  }

  async #ask(origin: string, code: string): Promise<InviteCheck> {
    try {
      const signal = AbortSignal.timeout(CHECK_MS);
      const account = [...this.#accounts.values()].find(({ row }) => row.origin === origin);
      const answer = await fetch(`${origin}/api/invites/${code}`, {
        signal,
        redirect: "error",
        // An invitation that is over still leads its members to their workspace.
        headers: account ? { Authorization: `Bearer ${account.row.token}` } : {},
      });
      return answer.ok ? ((await answer.json()) as InviteCheck) : { valid: null };
    } catch {
      return { valid: null };
    }
  }

  /** People enter through the browser, unless an account there can join by itself. */
  async enter(
    given: string,
    code: string | null,
  ): Promise<{ readonly address: string } | { readonly joined: JoinedPlace }> {
    const origin =
      serviceOrigin(given) ?? fail("validation", "invalid_argument", "A service needs https");
    const joined = code === null ? undefined : await this.#joinWithAccount(origin, code);
    if (joined !== undefined) return { joined };
    const accounts = [...this.records, ...this.left].filter((one) => one.origin === origin);
    const addresses = accounts.flatMap(({ email }) => email || []);
    const address = await this.#entryOf(origin, code, addresses);
    await this.#core.signIn.showOutside(address);
    return { address };
  }

  /** Its page asks whoever has accounts there which one they mean. */
  async #entryOf(origin: string, code: string | null, accounts: readonly string[]) {
    const back = new URL(await this.#core.signIn.listen());
    const [state, verifier] = [oneTimeSecret(), oneTimeSecret()];
    this.#attempt = { origin, state, verifier, endsAt: Date.now() + LIFE_MS };
    const query = new URLSearchParams({
      state,
      challenge: createHash("sha256").update(verifier).digest("base64url"),
      port: back.port,
      ...(code !== null && { invite: code }),
    });
    for (const account of accounts) query.append("account", account);
    return `${origin}/app/sign-in?${query}`;
  }

  async #joinWithAccount(origin: string, code: string): Promise<JoinedPlace | undefined> {
    for (const account of this.#accounts.values()) {
      if (account.row.origin !== origin || account.link.state !== "connected") continue;
      const joined = await account.link.call("join", code).catch(() => null);
      if (joined === null) continue;
      await account.begin();
      this.#use(account);
      account.askAgain();
      return joined;
    }
    return undefined;
  }

  /**
   * The browser comes back. Undefined when it brings nothing that was waited for; null when only
   * the browser reaches the service: it may know more certificates.
   */
  async comeBack(answer: URLSearchParams): Promise<Comer | URL | null | undefined> {
    const attempt = this.#attempt;
    if (!attempt || Date.now() > attempt.endsAt) return undefined;
    if (!isSameSecret(answer.get("state"), attempt.state)) return undefined;
    this.#attempt = undefined;
    const { origin, verifier } = attempt;
    const invite = answer.get("invite");
    if (invite !== null) {
      const joined = await this.#joinWithAccount(origin, invite);
      // Their account may not be in use. The page says what is to be done then.
      if (!joined) return new URL(await this.#entryOf(origin, invite, []));
      return { name: this.active?.record.name ?? "", place: joined };
    }
    const { locale, choice, choiceAgeMs } = this.#core.preferences.toldLanguage;
    const body = new URLSearchParams({
      code: answer.get("code") ?? "",
      verifier,
      device: deviceName(this.#core.config.version),
      locale,
      ...(choice && { choice, choice_age_ms: String(choiceAgeMs) }),
    });
    const asked = { method: "POST", body, redirect: "error" } as const;
    const given = await fetch(`${origin}/api/token`, asked).catch((error) => {
      console.warn("[Core] the service of a sign-in was not reached:", error);
    });
    if (!given) return null;
    if (!given.ok) return undefined;
    const { token, user_id, chosen_locale } = (await given.json()) as {
      readonly token: string;
      readonly user_id: string;
      readonly chosen_locale?: string;
    };
    if (chosen_locale !== undefined) this.#takeOver(chosen_locale);
    const key = `${user_id}@${new URL(origin).host}`;
    this.#core.store.run(
      `INSERT INTO service_accounts (key, origin, user_id, token, added_at) VALUES (?, ?, ?, ?, ?)
       ON CONFLICT (key) DO UPDATE SET token = excluded.token, left_at = NULL`,
      key,
      origin,
      user_id,
      token,
      Date.now(),
    );
    let account = await this.#open(key);
    if (this.#takeUpFormer(account)) account = await this.#open(key);
    this.#use(account);
    return { name: account.record.name ?? "" };
  }

  async #open(key: string): Promise<ServiceAccount> {
    const before = this.#accounts.get(key);
    if (before) this.#close(before);
    const row = this.#core.store.get<ServiceAccountRow>(
      "SELECT * FROM service_accounts WHERE key = ?",
      key,
    ) as ServiceAccountRow;
    const account = this.#add(row);
    // Pages tell where they are when they open, and that was before.
    void account.moveTo(this.#timeZone);
    await account.begin();
    return account;
  }

  /**
   * A service that was set back to a copy has forgotten who came since, and they join once more. An
   * address has but one account there, so what waits under the former one goes on under this.
   */
  #takeUpFormer({ row: { key, origin }, record: { email } }: ServiceAccount): boolean {
    const core = this.#core;
    const { store } = core;
    const former = store
      .all<ServiceAccountRow>(
        "SELECT * FROM service_accounts WHERE origin = ? AND key <> ?",
        origin,
        key,
      )
      .filter((row) => email && knownShell(row)?.identity.email === email);
    for (const { key: formerKey } of former) {
      store.transaction(() => {
        for (const table of ["posts", "drafts", "staged_files", "typed_texts"])
          store.run(
            `UPDATE OR REPLACE ${table} SET account_key = ? WHERE account_key = ?`,
            key,
            formerKey,
          );
      });
      this.comeBackTo(formerKey);
      this.remove(formerKey);
    }
    const typed = store.all<TypedText>(
      "SELECT account_key, place, texts FROM typed_texts WHERE account_key = ?",
      key,
    );
    core.announce((changes) => {
      for (const one of typed) changes.tell("typed", "typed_changed", one);
    });
    return former.length > 0;
  }

  /** Where nobody has chosen a language yet, the one that the person chose elsewhere holds. */
  #takeOver(locale: string): void {
    const core = this.#core;
    const { preferences } = core;
    if (preferences.toldLanguage.choice) return;
    core.attempt(() => {
      // Any choice is later than this one, also one that is still on its way.
      preferences.change({ locale }, 0);
      core.announce((changes) => changes.language(preferences.language));
      this.tellLanguage();
    });
  }

  #use(account: ServiceAccount): void {
    const core = this.#core;
    core.change((changes) => {
      core.useAccount(account.row.key);
      core.setState("pending_invite_code", null);
      // The spare copy is to have it, too.
      changes.concernsPeople = true;
      changes.tell("auth", "auth_state_changed", { state: "signed_in" });
    });
    this.show();
  }

  show(): void {
    for (const account of this.#accounts.values()) this.tellFocus(account);
    this.active?.show();
  }

  /**
   * Nobody reads along in the accounts that were left, nor where a window shows no conversation. That
   * much is heard by earlier services, too, which don't know what stands in sight.
   */
  tellFocus(account = this.active, focusedWindow = this.#core.here.open.focusedWindow): void {
    const { inSight } = this.#core.here.open;
    const windowId = account === this.active && inSight?.size !== 0 ? focusedWindow : null;
    const convStreamIds = windowId === null ? [] : inSight && [...inSight];
    if (convStreamIds) {
      const seen = JSON.stringify({ convStreamIds, heardRev: account?.heardRev });
      const context = JSON.stringify({ windowId: windowId ?? "" });
      account?.link.tell("command", context, "conv.tellInSight", seen);
    }
    account?.link.tell("windowFocused", windowId);
  }

  /** The person is here, and this the time zone. */
  moveTo(timeZone = this.#timeZone): void {
    this.#timeZone = timeZone;
    for (const account of this.#accounts.values()) void account.moveTo(timeZone);
  }

  tellLanguage(isNewChoice = false): void {
    for (const account of this.#accounts.values()) void account.tellLanguage(isNewChoice);
  }

  /** Nobody but this computer has these words and files. */
  hasUnsent(key: string): boolean {
    // An account of this computer keeps what was written in it.
    if (!this.#accounts.has(key)) return false;
    return this.#core.store.has(
      `SELECT 1 FROM posts WHERE account_key = @key
       UNION ALL SELECT 1 FROM staged_files WHERE account_key = @key
       UNION ALL SELECT 1 FROM drafts WHERE account_key = @key AND draft <> 'null' AND NOT is_told
       UNION ALL SELECT 1 FROM typed_texts WHERE account_key = @key AND place GLOB @left || '*'`,
      { key, left: LEFT_WORDS },
    );
  }

  /** All stays as it is until the person comes back, and nothing of this computer runs there. */
  leave(key: string): void {
    const account = this.#accounts.get(key);
    if (!account) return;
    this.#accounts.delete(key);
    this.#core.files.copies.forgetOf(key);
    this.#close(account);
    this.#core.store.run("UPDATE service_accounts SET left_at = ? WHERE key = ?", Date.now(), key);
  }

  /**
   * Its person ended the sign-in from another computer: whoever sits here sees nothing more of the
   * account. What was never sent waits behind that person's next sign-in, if there can be one.
   */
  #end(account: ServiceAccount, isDeleted: boolean): void {
    const core = this.#core;
    const { key } = account.row;
    // Whoever signs out here has left already.
    if (this.find(key) !== account) return;
    const { workspace_ids = [] } = account.record;
    this.leave(key);
    this.#seen.forget(key);
    core.attempt(() =>
      core.change((changes) => {
        core.store.run("UPDATE service_accounts SET token = ? WHERE key = ?", ENDED, key);
        if (isDeleted) this.forgetEnded(key);
        for (const id of workspace_ids) changes.noticesOver([key], id);
        changes.deletesForGood = true;
        this.chooseNext(key, changes);
      }),
    );
  }

  /** Somebody left an account at this computer. Whoever has another one goes on with that. */
  chooseNext(left: string, changes: Changes): void {
    const core = this.#core;
    const active = core.state("active_account");
    const next =
      (active === left ? undefined : active) ??
      core.store.value<string>("SELECT account_id FROM sign_ins ORDER BY seen_at DESC LIMIT 1") ??
      this.records[0]?.account_key;
    core.useAccount(next ?? null);
    changes.afterwards(() => this.show());
    changes.tell("auth", "auth_state_changed", { state: next ? "signed_in" : "signed_out" });
  }

  /** The person deleted their account, and with it went the sign-in. */
  forgetEnded(key: string): void {
    const sql = "DELETE FROM service_accounts WHERE key = ? AND token = ?";
    this.#core.store.run(sql, key, ENDED);
  }

  /** Tells whether the account is there: it may have been all the time. */
  comeBackTo(key: string): boolean {
    if (this.#accounts.has(key)) return true;
    const row = this.#core.store.get<ServiceAccountRow>(
      `UPDATE service_accounts SET left_at = NULL WHERE key = ? AND token <> '${ENDED}' RETURNING *`,
      key,
    );
    if (!row) return false;
    const account = this.#add(row);
    // Pages tell where they are when they open, and that was before.
    void account.moveTo(this.#timeZone);
    account.link.connect();
    return true;
  }

  /** The service forgets the sign-in, when it can be told. */
  remove(key: string): void {
    const account = this.#accounts.get(key);
    if (!account) return;
    this.#accounts.delete(key);
    this.#core.files.copies.forgetOf(key);
    // What runs here for others doesn't wait for the service.
    this.#takeBackComputer(account);
    account
      .endSignIn()
      .catch((error) => console.warn("[Core] a service was not told of the sign-out:", error))
      .finally(() => {
        this.#close(account);
        this.#seen.forget(key);
      });
    this.#core.store.run("DELETE FROM service_accounts WHERE key = ?", key);
  }

  async fetchMedia(
    { row, link }: ServiceAccount,
    mediaPath: string,
    range: string | null,
  ): Promise<ForeignMedia | undefined> {
    const seen = (name: string) => this.#seen.file(row.key, name, range);
    const name = copyNameIn(mediaPath);
    const copy = name && seen(name);
    if (copy) return copy;
    const key = fileKeyIn(mediaPath) ?? mediaPath;
    // What lies under a file's own key never changes.
    let media = key === mediaPath && link.state === "connected" ? undefined : seen(key);
    if (!media) {
      const fetched = await fetchMedia(row, mediaPath, range).catch(() => undefined);
      media = fetched ? this.#seen.keepingFile(row.key, key, fetched) : seen(key);
    }
    return media && name ? { ...media, copyPlace: { account: row.key, name } } : media;
  }

  keepCopy(account: string, name: string, bytes: Uint8Array): void {
    if (this.#accounts.has(account))
      this.#seen.keepPicture(account, name, copyType(bytes), [bytes]);
  }

  save({ row }: ServiceAccount, url: string, destination: string): Promise<void> {
    return saveWhole(destination, (path) => this.#load(row, url, path));
  }

  /** Other programs open the file under its own name. */
  async localCopy(
    { row }: ServiceAccount,
    url: string,
    name: string,
    use: CopyUse,
    mostBytes?: number,
  ): Promise<string> {
    const key = fileKeyIn(url) ?? notFound("The attachment");
    const load = (path: string) => this.#load(row, url, path, mostBytes);
    return this.#core.files.copies.of({ key, name }, row.key, use, load);
  }

  async #load(
    row: ServiceAccountRow,
    url: string,
    path: string,
    mostBytes?: number,
  ): Promise<void> {
    await download(row, url, path, mostBytes).catch((error) => {
      if (error instanceof TypeError) failOutOfReach("connecting");
      if (error instanceof TooMuch) fail("validation", "file_too_large", error.message);
      throw error;
    });
  }

  /** Notices go to the person's other computers from here on. */
  fallAsleep(): void {
    this.tellFocus(this.active, null);
  }

  networkChanged(): void {
    for (const { link } of this.#accounts.values()) link.networkChanged();
  }

  /** The computer came back. */
  renew(): void {
    for (const { link } of this.#accounts.values()) link.renew();
  }

  stop(): void {
    for (const account of this.#accounts.values()) this.#close(account);
    this.#seen.close();
  }

  #close(account: ServiceAccount): void {
    this.#takeBackComputer(account);
    account.close();
  }

  #takeBackComputer(account: ServiceAccount): void {
    this.#computers.get(account)?.close();
    this.#computers.delete(account);
  }
}
