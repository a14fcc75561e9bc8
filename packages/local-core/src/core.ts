// The core as the shell sees it: JSON texts in and out, one store, one writer.

import { randomUUID } from "node:crypto";
import { join } from "node:path";
import {
  type CoreResult,
  coreFailure,
  type DomainEvent,
} from "../../../apps/desktop/shared/core-protocol.ts";
import { Changes } from "./changes.ts";
import { exportDiagnostics } from "./diagnostics.ts";
import { CoreFailureError, fail } from "./failure.ts";
import { FileStore } from "./files.ts";
import { type Arguments, record } from "./input.ts";
import { MediaStreams } from "./media.ts";
import { commands, lastingCommands, queries } from "./operations/index.ts";
import { accountById, shellOf } from "./people.ts";
import { Preferences } from "./preferences.ts";
import { Reading } from "./reading.ts";
import type { AccountRow } from "./rows.ts";
import { SignIn } from "./sign-in/sign-in.ts";
import { openStore, type Store } from "./store/database.ts";
import { Teammates } from "./teammates/teammates.ts";
import { markRead } from "./unread.ts";

export interface CoreConfig {
  readonly v2DataDir: string;
  readonly stage: string;
  readonly version: string;
  readonly build: number;
  readonly systemLanguages: readonly string[];
}

/** One query or command on its way through an operation. */
export interface Call {
  readonly core: LocalCore;
  readonly store: Store;
  readonly windowId: string;
  /** Fails the call when nobody is signed in. */
  readonly account: AccountRow;
}

export type Query = (call: Call, args: Arguments) => unknown;
/** Runs inside one transaction. */
export type Command = (call: Call, args: Arguments, changes: Changes) => unknown;
/** Waits for files or people, and makes its own transactions. */
export type LastingCommand = (call: Call, args: Arguments) => Promise<unknown>;

export class LocalCore {
  readonly store: Store;
  readonly files: FileStore;
  readonly preferences: Preferences;
  readonly reading = new Reading();
  readonly teammates: Teammates;
  readonly signIn: SignIn;
  private readonly media: MediaStreams;
  private readonly listeners = new Set<(event: string) => void>();
  private rev = 1;
  /** How many messages each window has loaded of a conversation. */
  readonly loadedMessages = new Map<string, number>();

  constructor(readonly config: CoreConfig) {
    this.store = openStore(config.v2DataDir);
    this.files = new FileStore(join(config.v2DataDir, "files"), this.store);
    this.media = new MediaStreams(this.files, () => this.activeAccount?.id);
    this.preferences = new Preferences(config.v2DataDir, config.systemLanguages);
    this.teammates = new Teammates(this);
    this.signIn = new SignIn(this);
    this.teammates.endInterruptedTurns();
    this.files.failInterruptedUploads();
  }

  get revision(): number {
    return this.rev;
  }

  state(key: string): string | undefined {
    return this.store
      .prepare<[string], { value: string }>("SELECT value FROM state WHERE key = ?")
      .get(key)?.value;
  }

  setState(key: string, value: string | null): void {
    if (value === null) this.store.prepare("DELETE FROM state WHERE key = ?").run(key);
    else
      this.store.prepare("INSERT OR REPLACE INTO state (key, value) VALUES (?, ?)").run(key, value);
  }

  get activeAccount(): AccountRow | undefined {
    const id = this.state("active_account");
    return id === undefined ? undefined : accountById(this.store, id);
  }

  activeWorkspaceId(accountId: string): string {
    return this.state(`active_workspace:${accountId}`) ?? "";
  }

  /** Runs the step in one transaction; what it changed is told after the commit. */
  change<T>(step: (changes: Changes) => T): T {
    const changes = new Changes();
    const result = this.store.transaction(() => step(changes)).immediate();
    this.announce(changes);
    return result;
  }

  announce(changes: Changes): void {
    if (changes.isEmpty) return;
    this.rev += 1;
    for (const event of changes.at(this.rev)) this.emit(event);
  }

  /** The account's workspaces with their rights and unread marks, for every page. */
  tellShell(changes: Changes): void {
    const account = this.activeAccount;
    if (!account) return;
    const shell = shellOf(this.store, account, this.activeWorkspaceId(account.id));
    changes.tell("shell", "shell_updated", { ...shell });
  }

  private emit(event: DomainEvent): void {
    const text = JSON.stringify(event);
    for (const listener of this.listeners) listener(text);
  }

  onEvent(callback: (eventText: string) => void): unknown {
    this.listeners.add(callback);
    return callback;
  }

  removeEventListener(handle: unknown): void {
    this.listeners.delete(handle as (event: string) => void);
  }

  query(context: string, name: string, args: string): Promise<string> {
    return this.answer(context, args, (call, parsed) => {
      const run =
        queries.get(name) ?? fail("not_found", "unknown_operation", `There is no query ${name}`);
      const { rev } = this;
      return { ok: true, rev, data: run(call, parsed) };
    });
  }

  command(context: string, name: string, args: string): Promise<string> {
    return this.answer(context, args, async (call, parsed) => {
      const lasting = lastingCommands.get(name);
      const run = commands.get(name);
      if (!lasting && !run) fail("not_found", "unknown_operation", `There is no command ${name}`);
      const data = lasting
        ? await lasting(call, parsed)
        : this.change((changes) => run?.(call, parsed, changes));
      return { ok: true, rev: this.rev, data: data ?? {} };
    });
  }

  private async answer(
    contextText: string,
    argsText: string,
    run: (call: Call, args: Arguments) => CoreResult | Promise<CoreResult>,
  ): Promise<string> {
    const core = this;
    const context = JSON.parse(contextText) as { windowId: string };
    const call: Call = {
      core,
      store: this.store,
      windowId: context.windowId,
      get account() {
        return core.activeAccount ?? fail("auth", "signed_out", "Nobody is signed in");
      },
    };
    try {
      return JSON.stringify(await run(call, record(JSON.parse(argsText))));
    } catch (error) {
      if (error instanceof CoreFailureError)
        return JSON.stringify({ ok: false, error: error.failure });
      console.error("[Core] an operation failed:", error);
      const message = error instanceof Error ? error.message : String(error);
      return JSON.stringify(coreFailure("internal", "internal", message, true));
    }
  }

  async runStartupMigration(): Promise<void> {
    this.files.writeMarker(join(this.config.v2DataDir, "migration_v2.json"));
  }

  handleAuthCallback = (rawUrl: string): Promise<void> => this.signIn.complete(rawUrl);

  readCardHtml = async (
    _account: null,
    convStreamId: string,
    messageId: string,
    blockIdx: number,
  ): Promise<string | null> => this.teammates.cardHtml(convStreamId, messageId, blockIdx);

  fetchMedia = (_account: null, mediaPath: string, range: string | null) =>
    this.media.fetch(mediaPath, range);
  readMedia = (streamId: string) => this.media.read(streamId);
  closeMedia = (streamId: string) => this.media.close(streamId);

  windowFocused(windowId: string | null): void {
    this.reading.focus(windowId);
    this.markOpenRead();
  }

  windowClosed(windowId: string): void {
    this.reading.closeWindow(windowId);
  }

  notificationOpened(): void {
    this.markOpenRead();
  }

  foregrounded(): void {}
  appActive(): void {}
  powerChanged(): void {}
  pushAudio(): void {}
  flushAnalytics(): void {}

  networkChanged(online: boolean): void {
    const changes = new Changes();
    changes.tell("network", "network_changed", { online });
    this.announce(changes);
  }

  setSystemLanguages(tags: readonly string[]): void {
    if (!this.preferences.setSystemLanguages(tags)) return;
    const changes = new Changes();
    changes.tell("settings", "language_changed", { ...this.preferences.language });
    this.announce(changes);
  }

  private markOpenRead(): void {
    const account = this.activeAccount;
    if (!account) return;
    this.change((changes) => {
      for (const id of this.reading.beingRead()) markRead(this, account.id, id, changes);
    });
  }

  exportDiagnostics = (path: string): Promise<void> => exportDiagnostics(this, path);

  debugPanic(): never {
    throw new Error(`The core was asked to fail (${randomUUID()})`);
  }

  async shutdown(): Promise<void> {
    this.teammates.stop();
    this.signIn.stop();
    this.store.close();
  }
}
