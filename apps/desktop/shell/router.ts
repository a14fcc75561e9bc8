// The one way from a page into the shell. Each call must come from the main frame
// of a page of ours; each event goes only to the pages that asked for its topic.

import { randomUUID } from "node:crypto";
import type { ArtifactPlacement } from "@orvane/protocol/bridge";
import type { DomainEvent } from "@orvane/protocol/core-events";
import type { ShellCommands, ShellQueries } from "@orvane/protocol/core-operations";
import { type CallerContext, type CoreResult, TOPIC_LIMIT } from "@orvane/protocol/core-protocol";
import { isRecord } from "@orvane/protocol/raw-record";
import type { Page, PageCall, WindowHost } from "../platform/host.ts";
import { HostFile } from "../platform/host-file.ts";
import { isValidArtifactContent } from "./artifacts/content.ts";
import type { ArtifactSandboxPool } from "./artifacts/view-pool.ts";
import type { CoreHost } from "./core/core-host.ts";
import type { UploadFileRegistry } from "./files/upload-files.ts";
import { showPopupMenu } from "./menus/popup-menu.ts";
import type { PageCommand, PageCommands } from "./page-command.ts";
import type { TrustedUrls } from "./schemes/trusted-urls.ts";
import type { WindowManager } from "./windows/window-manager.ts";

/**
 * What the router hands its work on to. Its own state is only what it keeps for each page.
 */
export interface RouterParts {
  readonly core: Pick<CoreHost, "query" | "command" | "pushAudio" | "windowClosed">;
  readonly windowManager: WindowManager;
  readonly host: Pick<WindowHost, "windows" | "messages" | "menus">;
  readonly trusted: TrustedUrls;
  readonly uploadFiles: UploadFileRegistry;
  readonly sandboxPool: ArtifactSandboxPool;
  /** What the shell answers in the core's place. */
  readonly queries: Readonly<Record<keyof ShellQueries, () => CoreResult>>;
  /**
   * Unlike a query, a command is given the page, its window and newContext, which builds a fresh
   * caller context each time it is called.
   */
  readonly commands: PageCommands & Readonly<Record<keyof ShellCommands, PageCommand>>;
}

/**
 * How long a navigation counts as just sent. A document that replaces the page within these 5
 * seconds is told it again; later it is forgotten.
 */
const ARRIVAL_MS = 5000;

/** What is kept for a page. */
interface KnownPage {
  /**
   * Compared exactly with event.topic: there are no patterns or prefixes.
   */
  readonly topics: Set<string>;
  /** The latest navigation, until the page listens. */
  pending?: DomainEvent | undefined;
  /** What it was just told. Should it load anew in this moment, it goes there all the same. */
  sent?: DomainEvent | undefined;
}

export class IpcRouter {
  /**
   * Keyed by page.id. #watch makes an entry, and the destruction of the page removes it.
   */
  readonly #pages = new Map<number, KnownPage>();

  readonly #parts: RouterParts;

  constructor(parts: RouterParts) {
    this.#parts = parts;
  }

  /**
   * Connects the channels with the host's messages. A request gets an answer, and what its handler
   * throws fails the page's call; a message gets none. Arguments arrive as unknown, so handlers
   * check them, convert them, or pass them on as unknown.
   */
  install(): void {
    this.#onRequest("core:query", ({ page }, name, params) => this.#query(page, name, params));
    this.#onRequest("core:subscribeAndQuery", ({ page }, topics, name, params) => {
      // The topics go in before the query starts, so an event that comes while it runs still
      // reaches the page instead of falling between answer and subscription.
      this.#addTopics(page, topics);
      return this.#query(page, name, params);
    });
    this.#onRequest("core:subscribe", ({ page }, topics) => {
      this.#addTopics(page, topics);
      return { subscribed: true };
    });
    this.#onRequest("core:unsubscribe", ({ page }, topics) => {
      // Looked up without #watch: a page that isn't known has nothing to remove and needs no entry
      // for it.
      const known = this.#pages.get(page.id);
      for (const topic of Array.isArray(topics) ? topics : []) known?.topics.delete(topic);
      return { unsubscribed: true };
    });
    this.#onRequest("core:command", ({ page }, name, params, forAccount) =>
      this.#command(page, name, params, forAccount),
    );
    this.#onRequest("upload:registerFile", ({ page }, file) => this.#registerFile(page, file));
    this.#onRequest("ui:popupMenu", ({ page }, request) =>
      showPopupMenu(this.#parts.host.menus, this.#parts.host.windows.fromPage(page), request),
    );
    this.#onMessage("speech:audio", (_call, streamId, frames) => {
      // A message can't report an error to the page, so audio of another shape is dropped in
      // silence.
      if (typeof streamId === "string" && frames instanceof ArrayBuffer) {
        this.#parts.core.pushAudio(streamId, frames);
      }
    });
    this.#onMessage("window:close-response", ({ page }, handled) => {
      // Only a literal true counts as handled; a missing or other value is passed on as false.
      this.#parts.windowManager.completeCloseRequest(page, handled === true);
    });
    this.#installArtifactChannels();
  }

  #installArtifactChannels(): void {
    const { sandboxPool, host } = this.#parts;
    this.#onRequest("artifact:open", async ({ page }, slot, content) => {
      const window = host.windows.fromPage(page);
      // If the window is gone or an argument doesn't fit, nothing is opened and the page's request
      // still resolves, with undefined.
      if (window && typeof slot === "string" && isValidArtifactContent(content))
        await sandboxPool.open(window, page, slot, content);
    });
    this.#onRequest("artifact:snapshot", ({ page }, slot) =>
      sandboxPool.snapshot(page, String(slot)),
    );
    this.#onMessage("artifact:place", ({ page }, slot, placement) => {
      // Whatever isn't a record reaches the pool as null.
      const place = isRecord(placement) ? (placement as unknown as ArtifactPlacement) : null;
      sandboxPool.place(page, String(slot), place);
    });
    this.#onMessage("artifact:close", ({ page }, slot) => sandboxPool.close(page, String(slot)));
  }

  broadcastDomainEvent(event: DomainEvent): void {
    // Registered files go before the pages are told, so no page hears of the sign-out while the
    // old registrations still stand.
    if (event.kind === "auth_state_changed" && event.payload.state === "signed_out")
      this.#parts.uploadFiles.clearAll();
    for (const { page } of this.#parts.windowManager.getAllWindows())
      this.sendDomainEvent(page, event);
  }

  /**
   * A page that asked for the topic gets the event now. A navigation that finds no listener is
   * kept, one per page: after "first" and "second" only "second" waits. Other events are simply
   * not sent to that page.
   */
  sendDomainEvent(page: Page, event: DomainEvent): void {
    if (this.#pages.get(page.id)?.topics.has(event.topic)) this.#send(page, event);
    else if (event.topic === "navigation") this.#watch(page).pending = event;
  }

  #send(page: Page, event: DomainEvent): void {
    page.send("core:event", event);
    // A step, unlike a place, would be taken twice.
    if (event.kind !== "navigate_to" || event.payload.panel !== undefined) return;
    const known = this.#watch(page);
    known.sent = event;
    // The comparison protects a newer navigation. If one is sent at 0 s and another at 3 s, the
    // first timer fires at 5 s, finds the second and leaves it until 8 s. Because of unref the
    // timer doesn't keep the process alive.
    setTimeout(() => {
      if (known.sent === event) known.sent = undefined;
    }, ARRIVAL_MS).unref();
  }

  windowIdOf(page: Page): string {
    // Watching comes with the name: once the core may have learnt a window's id, its closing is
    // sure to be reported.
    this.#watch(page);
    return this.#parts.windowManager.kernelWindowId(page);
  }

  /**
   * Both must hold, the main frame and an address of ours. For a frame that has gone the condition
   * is undefined, which ends in the refusal as well.
   */
  #assertTrustedSender({ frame }: PageCall): void {
    if (frame?.isMain && this.#parts.trusted.isTrustedAppUrl(frame.url)) return;
    throw new Error(`Untrusted IPC sender blocked: ${frame?.url ?? "(frame gone)"}`);
  }

  #onRequest(channel: string, handle: (call: PageCall, ...args: unknown[]) => unknown): void {
    this.#parts.host.messages.onRequest(channel, (call, ...args) => {
      // Checked at each call and not once for a page, since the frame and its address belong to
      // the single call.
      this.#assertTrustedSender(call);
      return handle(call, ...args);
    });
  }

  #onMessage(channel: string, handle: (call: PageCall, ...args: unknown[]) => void): void {
    this.#parts.host.messages.onMessage(channel, (call, ...args) => {
      // Only the check stands inside the try. What the handler itself throws isn't taken for a
      // refused sender.
      try {
        this.#assertTrustedSender(call);
      } catch (error) {
        console.warn("[Main]", error instanceof Error ? error.message : error);
        return;
      }
      handle(call, ...args);
    });
  }

  #query(page: Page, name: unknown, params: unknown): CoreResult | Promise<CoreResult> {
    const called = String(name);
    const own = ownEntry(this.#parts.queries, called);
    // Without an entry of the shell's own, own?.() is undefined and the core is asked, under the
    // same text that was looked up. The shell's queries get neither the page nor the params.
    return own?.() ?? this.#parts.core.query(this.#buildCallerContext(page), called, params);
  }

  #command(
    page: Page,
    name: unknown,
    params: unknown,
    forAccount: unknown,
  ): CoreResult | Promise<CoreResult> {
    // Without an account given as text the key is left out altogether, instead of being there as
    // undefined.
    const whose = typeof forAccount === "string" ? { forAccount } : {};
    // A function and not a value, so that each operation a command starts has a traceId of its
    // own.
    const newContext = () => ({ ...this.#buildCallerContext(page), ...whose });
    // The core would know a list of one name by that name: the shell must, too.
    const called = String(name);
    const own = ownEntry(this.#parts.commands, called);
    if (!own) return this.#parts.core.command(newContext(), called, params);
    const window = this.#parts.host.windows.fromPage(page);
    return own({ page, window, params: isRecord(params) ? params : {}, newContext });
  }

  #registerFile(page: Page, file: unknown): string | null {
    if (!(file instanceof HostFile)) throw new Error("invalid file path");
    // A page that made the file itself sends its bytes.
    if (file.path === "") return null;
    // Registrations are kept under page.id, and only a watched page has them forgotten when it is
    // destroyed.
    this.#watch(page);
    return this.#parts.uploadFiles.register(page.id, file.path);
  }

  #buildCallerContext(page: Page): CallerContext {
    return { windowId: this.windowIdOf(page), traceId: randomUUID() };
  }

  /**
   * Entries that aren't text or exceed TOPIC_LIMIT are skipped without an error, and the others
   * still count. Anything but a list adds nothing, yet a waiting navigation is looked at all the
   * same.
   */
  #addTopics(page: Page, topics: unknown): void {
    const known = this.#watch(page);
    for (const topic of Array.isArray(topics) ? topics : []) {
      if (typeof topic === "string" && topic.length <= TOPIC_LIMIT) known.topics.add(topic);
    }
    const { pending } = known;
    if (pending && known.topics.has(pending.topic)) {
      // Cleared before sending, so that the next subscription doesn't deliver the same navigation
      // again.
      known.pending = undefined;
      this.#send(page, pending);
    }
  }

  /** All that is kept for a page goes with it. */
  #watch(page: Page): KnownPage {
    // Returning early also keeps the two listeners below from being added twice for one page.
    const seen = this.#pages.get(page.id);
    if (seen) return seen;
    const known: KnownPage = { topics: new Set() };
    this.#pages.set(page.id, known);
    // Noted now, because the core must hear of the closing under the name it knew, at a time when
    // the window is already going.
    const windowId = this.#parts.windowManager.kernelWindowId(page);
    // A new document hasn't asked for navigation yet, whatever the last one did:
    // what comes meanwhile must wait for it.
    page.onNewDocument(() => {
      known.topics.delete("navigation");
      // A navigation that already waits is newer than the one that was sent, so it wins. Otherwise
      // the one just sent gets back in line for the new document.
      known.pending ??= known.sent;
    });
    page.onDestroyed(() => {
      this.#pages.delete(page.id);
      this.#parts.uploadFiles.forget(page.id);
      this.#parts.core.windowClosed(windowId);
    });
    return known;
  }
}

/**
 * Names come from pages. A plain lookup of "constructor" or "toString" would find what every
 * object inherits, and that would then be called as a handler.
 */
function ownEntry<T>(entries: Readonly<Record<string, T>>, name: string): T | undefined {
  return Object.hasOwn(entries, name) ? entries[name] : undefined;
}
