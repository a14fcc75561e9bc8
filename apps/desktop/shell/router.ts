// The one way from a page into the shell. Each call must come from the main frame
// of a page of ours; each event goes only to the pages that asked for its topic.

import { randomUUID } from "node:crypto";
import type { Page, PageCall, PageMessages } from "../platform/host.ts";
import {
  type CallerContext,
  type CoreResult,
  type DomainEvent,
  TOPIC_LIMIT,
} from "../shared/core-protocol.ts";
import type { CoreHost } from "./core/core-host.ts";
import type { TrustedUrls } from "./schemes/trusted-urls.ts";
import type { WindowManager } from "./windows/window-manager.ts";

export interface RouterParts {
  readonly core: Pick<CoreHost, "query" | "command" | "pushAudio" | "windowClosed">;
  readonly windowManager: WindowManager;
  readonly messages: PageMessages;
  readonly trusted: TrustedUrls;
  /** The shell's own revisions, from 100001 on. */
  readonly nextRev: () => number;
}

type Params = Readonly<Record<string, unknown>>;

export class IpcRouter {
  private readonly subscriptionsByPage = new Map<number, Set<string>>();
  /** The latest navigation of a page that doesn't listen yet. */
  private readonly pendingNavigation = new Map<number, DomainEvent>();
  private readonly pagesSeen = new Set<number>();

  constructor(private readonly parts: RouterParts) {}

  install(): void {
    this.onRequest("core:query", ({ page }, name, params) => this.query(page, name, params));
    this.onRequest("core:subscribeAndQuery", ({ page }, topics, name, params) => {
      this.addTopics(page, topics);
      return this.query(page, name, params);
    });
    this.onRequest("core:subscribe", ({ page }, topics) => {
      this.addTopics(page, topics);
      return { subscribed: true };
    });
    this.onRequest("core:unsubscribe", ({ page }, topics) => {
      const held = this.subscriptionsByPage.get(page.id);
      for (const topic of Array.isArray(topics) ? topics : []) held?.delete(topic);
      return { unsubscribed: true };
    });
    this.onRequest("core:command", ({ page }, name, params) => this.command(page, name, params));
    this.onMessage("speech:audio", (_call, streamId, frames) => {
      if (typeof streamId === "string" && frames instanceof ArrayBuffer) {
        this.parts.core.pushAudio(streamId, frames);
      }
    });
    this.onMessage("window:close-response", ({ page }, handled) => {
      this.parts.windowManager.completeCloseRequest(page, handled === true);
    });
    this.onMessage("window:set-traffic-lights", ({ page }, visible) => {
      this.parts.windowManager.setTrafficLightsVisible(page, visible === true);
    });
  }

  broadcastDomainEvent(event: DomainEvent): void {
    for (const { page } of this.parts.windowManager.getAllWindows())
      this.sendDomainEvent(page, event);
  }

  sendDomainEvent(page: Page, event: DomainEvent): void {
    if (this.subscriptionsByPage.get(page.id)?.has(event.topic)) {
      page.send("core:event", event);
    } else if (event.topic === "navigation") {
      this.watch(page);
      this.pendingNavigation.set(page.id, event);
    }
  }

  windowIdOf(page: Page): string {
    this.watch(page);
    return this.parts.windowManager.kernelWindowId(page);
  }

  private assertTrustedSender({ frame }: PageCall): void {
    if (frame?.isMain && this.parts.trusted.isTrustedAppUrl(frame.url)) return;
    throw new Error(`Untrusted IPC sender blocked: ${frame?.url ?? "(frame gone)"}`);
  }

  private onRequest(
    channel: string,
    handle: (call: PageCall, ...args: unknown[]) => unknown,
  ): void {
    this.parts.messages.onRequest(channel, (call, ...args) => {
      this.assertTrustedSender(call);
      return handle(call, ...args);
    });
  }

  private onMessage(channel: string, handle: (call: PageCall, ...args: unknown[]) => void): void {
    this.parts.messages.onMessage(channel, (call, ...args) => {
      try {
        this.assertTrustedSender(call);
      } catch (error) {
        console.warn("[Main]", error instanceof Error ? error.message : error);
        return;
      }
      handle(call, ...args);
    });
  }

  private query(page: Page, name: unknown, params: unknown): Promise<CoreResult> {
    return this.parts.core.query(this.buildCallerContext(page), String(name), params);
  }

  private async command(page: Page, name: unknown, params: unknown): Promise<CoreResult> {
    const args = (typeof params === "object" && params !== null ? params : {}) as Params;
    return (
      this.answerCommand(String(name), args) ??
      this.parts.core.command(this.buildCallerContext(page), String(name), params)
    );
  }

  /** The commands that concern windows are the shell's own. */
  private answerCommand(name: string, params: Params): CoreResult | undefined {
    const { windowManager, nextRev } = this.parts;
    const success = (data: unknown): CoreResult => ({ ok: true, rev: nextRev(), data });
    switch (name) {
      case "window.openDetached": {
        const window = windowManager.openOrFocusDetached({
          targetKey: String(params.targetKey),
          workspaceId: String(params.workspaceId),
          route: String(params.route),
          ...(typeof params.title === "string" && { title: params.title }),
        });
        return success({ windowId: `wc:${window.page.id}` });
      }
      case "window.toggleQuickAsk":
        return success({ visible: windowManager.toggleQuickAsk() });
      case "window.openDesignGallery":
        return success({ opened: windowManager.openDesignGallery() });
      default:
        return undefined;
    }
  }

  private buildCallerContext(page: Page): CallerContext {
    return { windowId: this.windowIdOf(page), traceId: randomUUID() };
  }

  private addTopics(page: Page, topics: unknown): void {
    this.watch(page);
    let held = this.subscriptionsByPage.get(page.id);
    if (!held) {
      held = new Set();
      this.subscriptionsByPage.set(page.id, held);
    }
    for (const topic of Array.isArray(topics) ? topics : []) {
      if (typeof topic === "string" && topic.length <= TOPIC_LIMIT) held.add(topic);
    }
    const navigation = this.pendingNavigation.get(page.id);
    if (navigation && held.has(navigation.topic)) {
      this.pendingNavigation.delete(page.id);
      page.send("core:event", navigation);
    }
  }

  /** All that is kept for a page goes with it. */
  private watch(page: Page): void {
    if (this.pagesSeen.has(page.id)) return;
    this.pagesSeen.add(page.id);
    const windowId = this.parts.windowManager.kernelWindowId(page);
    // A new document hasn't asked for navigation yet, whatever the last one did:
    // what comes meanwhile must wait for it.
    page.onNewDocument(() => this.subscriptionsByPage.get(page.id)?.delete("navigation"));
    page.onDestroyed(() => {
      this.pagesSeen.delete(page.id);
      this.subscriptionsByPage.delete(page.id);
      this.pendingNavigation.delete(page.id);
      this.parts.core.windowClosed(windowId);
    });
  }
}
