// What a page asks of the shell through its bridge, and the answers. Calls are worked
// off one after the other, so that they stay in order.

import { randomUUID } from "node:crypto";
import type { Page, PageCall } from "../host.ts";
import { HostFile } from "../host-file.ts";
import type { OfKind, RelayReport } from "../page/relay-messages.ts";
import { decodeCall } from "./decode-call.ts";
import type { DevToolsSession } from "./devtools.ts";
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

  add({ text, files }: OfKind<RelayReport, "call">, from: Relay): void {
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
  const objectGroup = randomUUID();
  const release = () => session.tell("Runtime.releaseObjectGroup", { objectGroup });
  try {
    const { result } = await session.call("Runtime.evaluate", {
      expression: `orvaneFile(${id})`,
      contextId: context,
      objectGroup,
    });
    const { objectId = "" } = result;
    const { path } = await session.call("DOM.getFileInfo", { objectId });
    const file = new HostFile(path, () => bytesOf(objectId, objectGroup, session).finally(release));
    if (path === "") unread.register(file, release);
    else release();
    return file;
  } catch {
    return new HostFile("");
  }
}

/** The browser keeps a file that a page has made for as long as the shell may read it. */
const unread = new FinalizationRegistry<() => void>((release) => release());

/** Calls and answers go the same way, and have their turn between two pieces. */
const PIECE_BYTES = 256 * 1024;

async function bytesOf(
  objectId: string,
  objectGroup: string,
  session: DevToolsSession,
): Promise<Uint8Array | null> {
  const pieces: Uint8Array[] = [];
  try {
    // Of a text, letters would be read, and those between two pieces be lost.
    const functionDeclaration = "function () { return this.slice(); }";
    const ask = { objectId, functionDeclaration, objectGroup };
    const { result } = await session.call("Runtime.callFunctionOn", ask);
    const { uuid } = await session.call("IO.resolveBlob", { objectId: result.objectId ?? "" });
    const handle = `blob:${uuid}`;
    for (let isWhole = false; !isWhole; ) {
      const piece = await session.call("IO.read", { handle, size: PIECE_BYTES });
      pieces.push(Buffer.from(piece.data, "base64"));
      isWhole = piece.eof;
    }
    session.tell("IO.close", { handle });
    return Buffer.concat(pieces);
  } catch {
    return null;
  }
}
