// The host's end of the relays in one page: one in each of its frames, whatever
// process a frame runs in. The main frame's relay speaks for the page.

import { takeLongTexts } from "../long-texts.ts";
import type { DeliveryPart, HostDelivery, HostOrder, RelayReport } from "../page/relay-messages.ts";
import type { DevToolsSession } from "./devtools.ts";
import type { ChromiumView } from "./view.ts";

const RELAY_WORLD = "orvane relay";
const frameOrders = new Set<HostOrder["kind"]>([
  "menuOpen",
  "watchKeys",
  "watchChord",
  "watchEscape",
  "writtenAnew",
  "scrollTo",
  "zoomPdf",
]);

/** A relay in one document of one frame. */
export interface Relay extends FrameRole {
  readonly session: DevToolsSession;
  readonly context: number;
  readonly frame: string;
  readonly isMain: boolean;
}

export interface FrameRole {
  /** Only a window's own session has it. */
  readonly mainFrame?: string;
  /** The frame belongs to this view. */
  readonly view?: ChromiumView;
}

export class RelayLink {
  #main: Relay | undefined;
  readonly #relays = new Map<string, Relay>();
  /** Orders that hold for documents to come, the latest of each kind. */
  readonly #standing = new Map<HostOrder["kind"], HostOrder>();

  readonly #script: string;
  readonly #received: (report: RelayReport, from: Relay) => void;

  constructor(script: string, received: (report: RelayReport, from: Relay) => void) {
    this.#script = script;
    this.#received = received;
  }

  /** Has to be called before the frames of this session run. */
  attach(session: DevToolsSession, role: FrameRole): void {
    const keyOf = (context: number) => `${session.id} ${context}`;
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name !== RELAY_WORLD) return;
      const frame: string = context.auxData.frameId;
      const isMain = frame === role.mainFrame;
      const relay = { ...role, session, context: context.id, frame, isMain };
      this.#relays.set(keyOf(context.id), relay);
      if (isMain) this.#main = relay;
      for (const order of this.#standing.values()) this.#give(order, relay);
      if (role.view) this.#give({ kind: "watchEscape", ...role.view.keys }, relay);
      const top = role.view?.top;
      if (top !== undefined) this.#give({ kind: "scrollTo", top }, relay);
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      if (this.#relays.get(keyOf(executionContextId)) === this.#main) this.#main = undefined;
      this.#relays.delete(keyOf(executionContextId));
    });
    session.on("Runtime.bindingCalled", ({ payload, executionContextId }) => {
      const relay = this.#relays.get(keyOf(executionContextId));
      if (relay) this.#received(JSON.parse(payload), relay);
    });
    session.on("Page.documentOpened", ({ frame }) => {
      const relay = this.of(frame.id);
      if (relay && !relay.isMain) this.#give({ kind: "writtenAnew" }, relay);
    });
    session.tell("Runtime.enable");
    session.tell("Runtime.addBinding", { name: "orvaneReport", executionContextName: RELAY_WORLD });
    session.tell("Page.addScriptToEvaluateOnNewDocument", {
      source: this.#script,
      worldName: RELAY_WORLD,
    });
  }

  forget(session: DevToolsSession): void {
    for (const [key, relay] of this.#relays) {
      if (relay.session === session) this.#relays.delete(key);
    }
    if (this.#main?.session === session) this.#main = undefined;
  }

  /** False once the relay's document is gone. */
  isOpen(relay: Relay): boolean {
    return relay === this.#main;
  }

  /** The order holds for every document from now on. */
  stand(order: HostOrder): void {
    this.#standing.set(order.kind, order);
    this.orderAll(order);
  }

  /** The order goes to the documents that are open, in the frames, too. */
  orderAll(order: HostOrder): void {
    for (const relay of this.#relays.values()) this.#give(order, relay);
  }

  /** The order holds for the document that is open. The answer is false when there is none. */
  order(order: HostOrder): boolean {
    if (this.#main) this.#give(order, this.#main);
    return this.#main !== undefined;
  }

  /** The order goes to the documents that a view shows now. */
  orderView(view: ChromiumView, order: HostOrder): void {
    for (const relay of this.#relays.values()) if (relay.view === view) this.#give(order, relay);
  }

  /** An event that names no relay goes to the page's present document. */
  deliver(delivery: HostDelivery, to = this.#main): void {
    if (!to || to !== this.#main) return;
    const texts: string[] = [];
    const record = JSON.stringify(takeLongTexts(delivery, texts));
    for (const text of texts) this.#deliverParts(text, "text", to);
    this.#deliverParts(record, "delivery", to);
  }

  #deliverParts(text: string, whole: DeliveryPart["ends"], to: Relay): void {
    for (let at = 0; at < text.length; ) {
      const end = endOfPart(text, at);
      to.session.tell("Runtime.callFunctionOn", {
        functionDeclaration: "(part, ends) => orvaneDeliver(part, ends)",
        executionContextId: to.context,
        arguments: [{ value: text.slice(at, end) }, { value: end === text.length ? whole : null }],
      });
      at = end;
    }
  }

  /** The relay in a frame that has a process of its own. */
  of(frame: string | undefined): Relay | undefined {
    return [...this.#relays.values()].findLast((relay) => relay.frame === frame);
  }

  /** Settles once all frames have had a moment, or are gone. */
  async pingFrames(): Promise<void> {
    const frames = [...this.#relays.values()].filter(({ isMain }) => !isMain);
    const sessions = new Set(frames.map(({ session }) => session));
    await Promise.allSettled(
      [...sessions].map((session) => session.call("Runtime.evaluate", { expression: "0" })),
    );
  }

  /** Runs in a relay, the main frame's if none is named, as if the person had just done something. */
  async evaluate(expression: string, relay = this.#main): Promise<unknown> {
    return relay?.session.evaluate(expression, { contextId: relay.context, userGesture: true });
  }

  /** Puts a file of this computer into the field that the main frame's relay makes. */
  async fill(field: string, path: string): Promise<void> {
    if (!this.#main) return;
    const { session, context: contextId } = this.#main;
    const made = await session.call("Runtime.evaluate", { expression: field, contextId });
    const { objectId = "" } = made.result;
    await session.call("DOM.setFileInputFiles", { files: [path], objectId });
    session.tell("Runtime.releaseObject", { objectId });
  }

  #give(order: HostOrder, { session, context, isMain }: Relay): void {
    if (!isMain && !frameOrders.has(order.kind)) return;
    session.tell("Runtime.callFunctionOn", {
      functionDeclaration: "(order) => orvaneOrder(order)",
      executionContextId: context,
      arguments: [{ value: order }],
    });
  }
}

/** Characters that the page takes at once, emoji ten times as slowly. In between it is free. */
const PART_LENGTH = 64 * 1024;

/** The protocol knows no half of a surrogate pair. */
function endOfPart(text: string, from: number): number {
  const end = from + PART_LENGTH;
  if (end >= text.length) return text.length;
  return /[\ud800-\udbff]/.test(text.charAt(end - 1)) ? end - 1 : end;
}
