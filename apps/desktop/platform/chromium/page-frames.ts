// The frames inside a page. Those of other sites run in processes of their own, with
// a session each, which is caught before their first script.

import { FRAME_ENDED } from "@orvane/protocol/bridge";
import { mayGuest } from "@orvane/protocol/guest-rights";
import type { Protocol } from "devtools-protocol/types/protocol.js";
import type { ConsoleMessage } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";
import type { Guest, GuestWatch } from "./guests.ts";
import { listenToConsole } from "./page-console.ts";
import type { RelayLink } from "./relay-link.ts";
import type { ServedProfile } from "./serving.ts";
import type { ChromiumView } from "./view.ts";

/** Opening a window is the host's matter: the page's script asks by a link. */
export const openByLink = `window.open = (url = "") => {
  const link = Object.assign(document.createElement("a"), { href: url, target: "_blank" });
  document.documentElement.append(link);
  link.click();
  link.remove();
  return null;
};`;

/**
 * So does the browser's viewer of PDFs, which has means of its own. It also runs their scripts
 * unless it learns that the person wants none: they could print, ask and write letters unasked.
 */
const openByLinkInViewer = `if (location.protocol === "chrome-extension:") {
  const open = ({ url }) => window.open(url);
  chrome.tabs.update = (tab, changes) => open(changes);
  chrome.tabs.create = open;
  chrome.windows.create = open;
  const blocked = { setting: "block" };
  const get = (about, done) => (done ? done(blocked) : Promise.resolve(blocked));
  Object.defineProperty(chrome.contentSettings, "javascript", { value: { get } });
}`;

export interface FrameHooks {
  sessionOf(id: string): DevToolsSession;
  heard(message: ConsoleMessage): void;
  /** A new document in the page's main frame. */
  mayNavigate(url: string): boolean;
}

export class PageFrames {
  /** What each frame was opened for. */
  readonly #origins = new Map<string, string>();
  /** Those that belong to no view, by their session. */
  readonly guests = new Map<DevToolsSession, Guest>();
  #mainFrame: string | undefined;

  readonly #relays: RelayLink;
  readonly #profile: ServedProfile;
  readonly #views: ReadonlySet<ChromiumView>;
  readonly #watch: GuestWatch;
  readonly #hooks: FrameHooks;

  constructor(
    relays: RelayLink,
    profile: ServedProfile,
    views: ReadonlySet<ChromiumView>,
    watch: GuestWatch,
    hooks: FrameHooks,
  ) {
    this.#relays = relays;
    this.#profile = profile;
    this.#views = views;
    this.#watch = watch;
    this.#hooks = hooks;
  }

  attach(session: DevToolsSession, mainFrame: string): void {
    this.#mainFrame = mainFrame;
    this.#relays.attach(session, { mainFrame });
    listenToConsole(session, true, this.#hooks.heard);
    void this.#profile.watchPage(session, this.#mayShow);
    this.#follow(session);
  }

  /** The page has another document, and its old frames are gone. */
  forget(): void {
    this.#origins.clear();
  }

  #follow(session: DevToolsSession, inView?: ChromiumView): void {
    session.on("Page.frameNavigated", ({ frame }) => this.#navigated(frame));
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const frame = this.#hooks.sessionOf(sessionId);
      if (targetInfo.type !== "iframe") {
        // A worker's requests come on the session of the frame that owns it.
        frame.tell("Runtime.runIfWaitingForDebugger");
        return;
      }
      const view = inView ?? [...this.#views].find((each) => each.owns(targetInfo.targetId));
      this.#relays.attach(frame, view ? { view } : {});
      if (view) {
        view.attach(frame, targetInfo.targetId);
        void this.#profile.watchView(frame, view);
      } else {
        listenToConsole(frame, false, this.#hooks.heard);
        void this.#profile.watchPage(frame, this.#mayShow);
        this.#receive(frame, targetInfo.targetId, session);
      }
      this.#follow(frame, view);
      frame.tell("Page.enable");
      if (!mayGuest(view?.content ?? "card", "files"))
        frame.tell("Page.setInterceptFileChooserDialog", { enabled: true, cancel: true });
      frame.tell("Page.addScriptToEvaluateOnNewDocument", {
        source: `${openByLink}\n${openByLinkInViewer}`,
      });
      frame.tell("Runtime.runIfWaitingForDebugger");
    });
    session.on("Target.detachedFromTarget", ({ sessionId }) => {
      const frame = this.#hooks.sessionOf(sessionId);
      this.#relays.forget(frame);
      this.guests.delete(frame);
    });
    session.tell("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    });
  }

  /** The page hears of its end by an event of the frame's element. */
  #receive(frame: DevToolsSession, id: string, owner: DevToolsSession): void {
    this.#watch.forget();
    this.guests.set(frame, {
      frames: new Set([id]),
      ping: () => frame.call("Runtime.evaluate", { expression: "0" }),
      end(reason) {
        console.warn(`[Windows] a page in a card was ended: ${reason}`);
        frame.tell("Page.crash");
      },
    });
    frame.on("Inspector.targetCrashed", () => {
      this.guests.delete(frame);
      this.#relays.forget(frame);
      tellElement(owner, id).catch((error) =>
        console.warn("[Windows] a page did not hear of its frame's end:", error),
      );
    });
  }

  #navigated({ id, url }: Protocol.Page.Frame): void {
    const { origin } = new URL(url);
    if (id !== this.#mainFrame && origin !== "null" && !this.#origins.has(id))
      this.#origins.set(id, origin);
  }

  /** A frame shows what the page has opened it for, and never leads itself elsewhere. */
  readonly #mayShow = (frameId: string, url: string): boolean => {
    if (frameId === this.#mainFrame) return this.#hooks.mayNavigate(url);
    const shown = this.#origins.get(frameId);
    return shown === undefined || shown === new URL(url).origin;
  };
}

async function tellElement(owner: DevToolsSession, frameId: string): Promise<void> {
  const { backendNodeId } = await owner.call("DOM.getFrameOwner", { frameId });
  const { object } = await owner.call("DOM.resolveNode", { backendNodeId });
  await owner.call("Runtime.callFunctionOn", {
    objectId: object.objectId,
    functionDeclaration: `function () { this.dispatchEvent(new Event("${FRAME_ENDED}")); }`,
  });
}
