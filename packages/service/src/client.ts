// One application that is connected. It speaks as the core's thread does with the shell;
// whatever it asks for is asked under the account that it signed in with.

import type { Socket } from "node:net";
import type { Caller } from "@orvane/local-core/caller";
import type { LocalCore } from "@orvane/local-core/core";
import { notFound } from "@orvane/local-core/failure";
import { endOf } from "@orvane/local-core/sign-in/ended-sign-ins";
import { unlessKnown } from "@orvane/local-core/visited-services/known-answers";
import {
  CLOSE_CODES,
  type CoreNews,
  type FunctionCall,
  type ServiceFunctions,
} from "@orvane/protocol/core-messages";
import { coreFailure } from "@orvane/protocol/core-protocol";
import { parseLimited } from "@orvane/protocol/limited-json";
import { isRecord } from "@orvane/protocol/raw-record";
import type { WebSocket } from "ws";
import { CalmEvents } from "./calm-events.ts";
import { joinAgain } from "./entrance.ts";
import type { Share } from "./shares.ts";

/**
 * So much may wait for an account that doesn't read. Its applications come back then, and
 * ask for all they show.
 */
const MOST_WAITING_BYTES = 64 * 1024 * 1024;
/** Words of a growing answer are said again with the next ones. */
const MOST_BEFORE_PREVIEWS = 256 * 1024;

/**
 * Built once, since it doesn't depend on the call. It goes out as the value of an ordinary
 * `answer` and not as a `failure`, and being text already it is quoted a second time when the news
 * around it is turned into JSON.
 */
const TOO_MUCH = JSON.stringify(
  coreFailure(
    "rate_limit",
    "too_many_requests",
    "Too much of this account waits for an answer: try again once some of it has one",
    true,
  ),
);

type Call = FunctionCall<ServiceFunctions>;

/**
 * Ties one socket to one caller for as long as the socket is open. News goes out through `tell`,
 * calls come in through `share.call`, and the `close` handler undoes what was set up here. The
 * caller comes from the sign-in and never from a message, so no call can name another account to
 * act under.
 */
export function serveClient(
  core: LocalCore,
  signIn: string,
  socket: WebSocket,
  wire: Socket,
  share: Share,
): Caller {
  share.addLink(socket);
  const caller = core.join(signIn, () => {
    // `endOf` may know no reason, in which case the socket closes as plainly signed out.
    const code = CLOSE_CODES[endOf(core.store, signIn) ?? "signedOut"];
    // Whoever ended the sign-in from here still hears that it is done.
    setImmediate(() => socket.close(code, "signed out"));
  });
  const tell = (news: CoreNews) => {
    // Both must hold: a socket that has taken all it was sent stays open, even while its share is
    // over the limit. The socket is terminated rather than closed, since a closing handshake would
    // have to wait behind all that is unread.
    if (socket.bufferedAmount > 0 && share.unreadBytes > MOST_WAITING_BYTES) socket.terminate();
    else if (socket.readyState === socket.OPEN) {
      // All that is told by then goes out in one piece: the busier it is, the more.
      if (wire.writableCorked === 0) {
        // Only the first news of a turn finds the wire uncorked, so there is one `uncork` for each
        // `cork`, and later news of the same turn just joins what is held.
        wire.cork();
        setImmediate(() => wire.uncork());
      }
      socket.send(JSON.stringify(news));
    }
  };
  // The text is searched without parsing it. Quotation marks within a JSON string are escaped, so
  // words that somebody typed can't be mistaken for this kind.
  const isSpare = (text: string) =>
    socket.bufferedAmount > MOST_BEFORE_PREVIEWS && text.includes('"kind":"preview_snapshot"');
  // The check comes after the calming, so it goes by what waits at the moment of sending and not
  // when the event was heard.
  const calm = new CalmEvents((text) => {
    if (!isSpare(text)) tell({ kind: "event", text });
  });
  const events = core.onEvent((text) => calm.hear(text), caller);

  core.newsForOthers.soon((other) => other === caller);
  const computers = core.memberComputers ?? notFound("Computers of members");

  const functions: ServiceFunctions = {
    query: async (context, name, args) =>
      unlessKnown(context, await core.query(context, name, args, caller)),
    command: (context, name, args) => core.command(context, name, args, caller),
    join: async (code) => joinAgain(core, caller, code),
    readCardHtml: (convStreamId, messageId, blockIdx) =>
      core.readCardHtml(null, convStreamId, messageId, blockIdx, caller),
    windowClosed: (windowId) => core.windowClosed(windowId, caller),
    windowFocused: (windowId) => core.windowFocused(windowId, caller),
    foregrounded: () => core.foregrounded(caller),
    notificationOpened: (convStreamId) => core.notificationOpened(convStreamId, undefined, caller),
    connectComputer: async (workspaceId, about) => computers.connect(caller, workspaceId, about),
    offerComputers: async (offer) => computers.offer(caller, offer),
    beginWork: (workId, session) => computers.begin(caller, workId, session),
    tellWork: async (workId, number, news) => computers.tell(caller, workId, number, news),
  };

  const answer = async (call: Call | undefined, hasRoom: boolean) => {
    if (!call) {
      socket.close(1008, "not a call");
      return;
    }
    // Only a query is dropped once the socket is no longer open. A command still runs then,
    // because its effect is wanted even if its answer reaches nobody.
    const { id, name, args } = call;
    // Nobody is there any more to whom an answer would matter.
    if (name === "query" && socket.readyState !== socket.OPEN) return;
    try {
      // The cast gives up the types of the arguments. That holds because `readCall` lets through
      // only names in `shapes`, with arguments that fit them.
      const run = functions[name] as (...args: readonly unknown[]) => unknown;
      // Nothing else waits for others.
      const value = name === "command" && !hasRoom ? TOO_MUCH : await run(...args);
      if (id !== null) tell({ kind: "answer", id, value });
    } catch (error) {
      // The full message stays in the service's log, and the application learns only that the call
      // failed. A call whose `id` is null gets neither an answer nor a failure.
      const message = error instanceof Error ? error.message : String(error);
      console.warn(`[Service] ${name} failed:`, message);
      if (id !== null) tell({ kind: "failure", id, error: { message: "The call failed" } });
    }
  };
  socket.on("message", (data: Buffer, isBinary) => {
    if (isBinary) socket.close(1008, "not a call");
    else
      share.call({
        link: socket,
        bytes: data.length,
        // The text is parsed only when the share runs the call, so what waits there is still
        // unread text, counted by its bytes.
        run: (hasRoom) => answer(readCall(String(data)), hasRoom),
      });
  });
  socket.on("error", (error) => console.warn("[Service] a connection failed:", error.message));
  socket.on("close", () => {
    core.removeEventListener(events);
    // A timer that was left running would go on telling events to a closed socket.
    calm.stop();
    core.leave(caller);
  });
  return caller;
}

type Shape = readonly ("text" | "text?" | "number")[];

/** What each function takes. Whatever is not here can't be called. */
const shapes: { readonly [Name in keyof ServiceFunctions]: Shape } = {
  query: ["text", "text", "text"],
  command: ["text", "text", "text"],
  join: ["text"],
  readCardHtml: ["text", "text", "number"],
  windowClosed: ["text"],
  windowFocused: ["text?"],
  foregrounded: [],
  notificationOpened: ["text?"],
  connectComputer: ["text", "text"],
  offerComputers: ["text"],
  beginWork: ["text", "text"],
  tellWork: ["text", "number", "text"],
};

function readCall(text: string): Call | undefined {
  try {
    const call = parseLimited(text);
    if (!isRecord(call)) return undefined;
    const { id, name, args } = call;
    // `Object.hasOwn` matters here: with `in`, inherited names such as `toString` would count as
    // functions that can be called.
    const isNamed = typeof name === "string" && Object.hasOwn(shapes, name);
    if (!isNamed || !Array.isArray(args) || !(id === null || Number.isSafeInteger(id)))
      return undefined;
    const shape = shapes[name as keyof ServiceFunctions];
    // An argument that is absent reads as undefined and fits no kind, not even `text?`, which
    // wants an explicit null. Arguments too many pass here and fail at the comparison of lengths:
    // `["a", "b"]` for `join` is refused.
    const fits = shape.every((wanted, index) => {
      const value: unknown = args[index];
      if (wanted === "number") return Number.isSafeInteger(value);
      return typeof value === "string" || (wanted === "text?" && value === null);
    });
    return fits && args.length === shape.length ? (call as unknown as Call) : undefined;
  } catch {
    return undefined;
  }
}
