// What a page asks of the shell through its bridge, and the answers. Calls are worked
// off one after the other, so that they stay in order.

import type { Page, PageCall } from "../host.ts";
import { HostFile } from "../host-file.ts";
import type { RelayReport } from "../page/relay-messages.ts";
import { decodeCall } from "./decode-call.ts";
import type { Relay, RelayLink } from "./relay-link.ts";

export type Receive = (
  call: PageCall,
  channel: string,
  args: readonly unknown[],
) => Promise<unknown> | undefined;

export class PageCalls {
  #calls: Promise<void> = Promise.resolve();

  readonly #page: Page;
  readonly #relays: RelayLink;
  readonly #receive: Receive;

  constructor(page: Page, relays: RelayLink, receive: Receive) {
    this.#page = page;
    this.#relays = relays;
    this.#receive = receive;
  }

  add({ text, files }: Extract<RelayReport, { kind: "call" }>, from: Relay): void {
    const found = files.length > 0 ? Promise.all(files.map((id) => hostFile(id, from))) : [];
    // The document may close right after its last call.
    const frame = this.#relays.isOpen(from) ? { url: this.#page.url(), isMain: true } : null;
    this.#calls = this.#calls
      .then(async () => this.#call(text, Array.isArray(found) ? found : await found, from, frame))
      .catch((error) => console.error("[Windows] a page's call can't be read:", error));
  }

  #call(text: string, files: readonly HostFile[], from: Relay, frame: PageCall["frame"]): void {
    const page = this.#page;
    const relays = this.#relays;
    const { id, channel, args } = decodeCall(text, files);
    const answer = this.#receive({ page, frame }, channel, args);
    if (id === undefined) {
      // The page waits for nothing, and its fault must not end the application.
      answer?.catch((error) => console.error(`[Windows] ${channel} failed:`, error));
      return;
    }
    (answer ?? Promise.reject(new Error(`No handler for ${channel}`)))
      .then((value) => relays.deliver({ kind: "answer", id, value }, from))
      // Some answers can't be written as text, such as records in records without an end. They fail
      // here as well.
      .catch((error: unknown) => {
        const message = error instanceof Error ? error.message : String(error);
        relays.deliver({ kind: "refusal", id, message }, from);
      });
  }
}

/** The browser tells where a file lies; a page could only claim it. */
async function hostFile(id: number, { session, context }: Relay): Promise<HostFile> {
  try {
    const file = await session.call("Runtime.evaluate", {
      expression: `orvaneFile(${id})`,
      contextId: context,
    });
    const { objectId = "" } = file.result;
    const info = await session.call("DOM.getFileInfo", { objectId });
    session.tell("Runtime.releaseObject", { objectId });
    return new HostFile(info.path);
  } catch {
    return new HostFile("");
  }
}
