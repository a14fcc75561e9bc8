// The core behind the shell's typed interface, in a thread of its own. Slow questions
// never keep windows waiting.

import { Worker } from "node:worker_threads";
import type { DomainEvent } from "@orvane/protocol/core-events";
import type { CallerContext, CoreResult } from "@orvane/protocol/core-protocol";
import { coreThread } from "../start/places.ts";
import type { CorePort, CoreStart } from "./core-calls.ts";
import type { CoreHost, CoreHostOptions, MediaFetchResult, MediaRequest } from "./core-host.ts";
import { CoreThreadLink } from "./core-thread-link.ts";

/** Long enough for a slow question before it, and for the store to settle. */
const CLOSING_MS = 3000;

/**
 * Starts one thread and must report its death through onDeath. Being a parameter of openCoreHost,
 * it can be swapped for something other than a real worker.
 */
type StartCoreThread = (start: CoreStart, onDeath: (error: Error) => void) => CorePort;

const startWorker: StartCoreThread = (start, onDeath) => {
  const worker = new Worker(coreThread, { workerData: start });
  // A worker that throws emits "error" and then "exit". The error is kept until the exit, so
  // onDeath is called once, with the real cause when there is one and the exit code otherwise.
  let reason: Error | undefined;
  worker.on("error", (error: Error) => {
    reason = error;
  });
  worker.on("exit", (code) =>
    onDeath(reason ?? new Error(`The core's thread ended with code ${code}`)),
  );
  return worker as unknown as CorePort;
};

export function openCoreHost(options: CoreHostOptions, startThread = startWorker): CoreHost {
  // Memory shared with the core's thread: 0 until serveCore stores 1 after the shutdown. A message
  // could not do this, since shutdown blocks the very thread that would have to receive it.
  const closed = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
  // The two callbacks must be taken out here: what remains in facts is copied to the worker, and
  // functions cannot be copied.
  const { logsDir, crashReporting, businessDataDir, onDomainEvent, onFailure, ...facts } = options;
  const start: CoreStart = {
    logsDir,
    crashReporting,
    config: { ...facts, v2DataDir: businessDataDir, build: 100 },
    closed: closed.buffer,
  };
  // Each core counts from 1, and pages drop what is older than what they hold.
  let countedBefore = 0;
  // The highest number handed out so far, over all cores. It becomes countedBefore when a core
  // dies.
  let latest = 0;
  // Gives a copy with the number moved past those of earlier cores. If 5 was the highest before a
  // death, the next core's 1 becomes 6 and its 5 becomes 10.
  const stamped = <T extends { readonly rev: number }>(record: T): T => {
    const rev = countedBefore + record.rev;
    // Records may arrive out of order, so a lower number must not pull the highest back.
    latest = Math.max(latest, rev);
    return { ...record, rev };
  };
  // A listener that throws is logged, and later events still get through.
  const tellShell = (event: DomainEvent) => {
    try {
      onDomainEvent(stamped(event));
    } catch (error) {
      console.error("[Main] an event of the core was not handled:", event.kind, error);
    }
  };
  const thread = new CoreThreadLink((onDeath) => startThread(start, onDeath), {
    onEvent: (text) => tellShell(JSON.parse(text) as DomainEvent),
    onDeath(error, isOver) {
      // Must happen before the new core's first record is stamped, or its numbers would start
      // again below what pages hold and be dropped.
      countedBefore = latest;
      onFailure(error, isOver);
    },
    // Made up here rather than sent by the core. Its rev of 1 goes through stamped like any other,
    // which puts it just above everything handed out before.
    onRestart: () => tellShell({ rev: 1, topic: "resync", kind: "core_restarted", payload: {} }),
  });
  const opened = thread.start();

  const call =
    (kind: "query" | "command") =>
    async (context: CallerContext, name: string, args?: unknown): Promise<CoreResult> => {
      const text = await thread.call(
        kind,
        JSON.stringify(context),
        name,
        JSON.stringify(args ?? {}),
      );
      const result = JSON.parse(text) as CoreResult;
      // Only a successful result is stamped; a failure passes through as it came.
      return result.ok ? stamped(result) : result;
    };
  return {
    opened,
    query: call("query"),
    command: call("command"),
    receiveFile: (name, bytes) => thread.tell("receiveFile", name, bytes),
    pushAudio: (streamId, bytes) => thread.tell("pushAudio", streamId, bytes),
    lookupCardHtml: ({ convStreamId, messageId, blockIdx }) =>
      thread.call("readCardHtml", null, convStreamId, messageId, blockIdx),
    completeOAuthCallback: ({ rawUrl }) => thread.call("handleAuthCallback", rawUrl),
    windowClosed: (windowId) => thread.tell("windowClosed", windowId),
    windowFocused: (windowId) => thread.establish("windowFocused", windowId),
    networkChanged: (online) => thread.establish("networkChanged", online),
    powerChanged: (awake) => thread.tell("powerChanged", awake),
    foregrounded: () => thread.tell("foregrounded"),
    appActive: (active) => thread.tell("appActive", active),
    notificationOpened: (...opened) => thread.tell("notificationOpened", ...opened),
    // establish is for lasting state rather than a passing event: languages set once are expected
    // to reach a replacement core too.
    setSystemLanguages: (tags) => thread.establish("setSystemLanguages", tags),
    fetchMedia: (request) => fetchMedia(thread, request),
    writeLog: (level, area, text) => thread.tell("writeLog", level, area, text),
    setCrashUser: (userId) => thread.establish("setCrashUser", userId),
    exportDiagnostics: (path) => thread.call("exportDiagnostics", path),
    debugPanic: () => thread.call("debugPanic"),
    flushAnalytics: () => thread.tell("flushAnalytics"),
    // Blocks the calling thread on purpose, until the core has closed or CLOSING_MS has passed. If
    // the core's own shutdown fails, the flag stays 0 and the wait runs its full 3000 ms.
    shutdown() {
      if (!thread.isRunning) return;
      thread.tell("shutdown");
      // Waits while the value is still 0. If the core has already stored 1, this returns at once,
      // so a quick shutdown cannot be missed.
      Atomics.wait(closed, 0, 0, CLOSING_MS);
    },
  };
}

async function fetchMedia(
  thread: CoreThreadLink,
  { mediaPath, range, origin }: MediaRequest,
): Promise<MediaFetchResult | null> {
  try {
    const answer = await thread.call("fetchMedia", null, mediaPath, range, origin);
    const { streamId, copyPlace, ...facts } = answer;
    const body = streamId ? mediaStream(thread, streamId) : new Uint8Array();
    // keepCopy exists when the core named a place for a copy. The place stays in this closure and
    // is kept out of the facts.
    if (!copyPlace) return { ...facts, body };
    return { ...facts, body, keepCopy: (bytes) => thread.call("keepCopy", copyPlace, bytes) };
  } catch (error) {
    console.warn(
      "[Orvane Main] media /_media/* failed:",
      error instanceof Error ? error.message : error,
    );
    return null;
  }
}

/** One chunk a pull, so that a slow reader holds no more than one. */
function mediaStream(thread: CoreThreadLink, streamId: string): ReadableStream<Uint8Array> {
  // A mark of 0 stops the stream from asking the thread for a chunk before somebody reads.
  return new ReadableStream(
    {
      async pull(controller) {
        const chunk = await thread.call("readMedia", streamId);
        // Null is the end. A rejected call, such as one cut off by the core's death, breaks the
        // stream for its reader.
        if (chunk) controller.enqueue(chunk);
        else controller.close();
      },
      cancel: () => thread.call("closeMedia", streamId),
    },
    { highWaterMark: 0 },
  );
}
