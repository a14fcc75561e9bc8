/*
 * Turns errors of the shell, its pages and the core into Sentry events and posts them with fetch.
 * Errors and page faults are first rebuilt with a stack of bare code places; then each event
 * passes through scrubCrashEvent before it is sent. User and tags set on the exposed scope go
 * along, because each capture names that scope.
 */
import { createStackParser, createTransport, Scope } from "@sentry/core";
import { nodeStackLineParser, ServerRuntimeClient } from "@sentry/core/server";
import type { CrashReportConfig } from "../core/core-host.ts";
import { placesIn, scrubCrashEvent } from "./crash-text.ts";

/** An error of a page, as far as it can be told in text. */
export interface PageFault {
  readonly name: string;
  readonly message: string;
  readonly stack: string;
  /** Where in the interface it happened, when a part of it gave way. */
  readonly componentStack: string;
}

export interface CrashClient {
  readonly scope: Scope;
  captureFatal(error: unknown): void;
  capturePageFault(fault: PageFault): void;
  /**
   * Needs an error that has been through wordless: from a message, the steps here only cut what
   * follows a quote or question mark, and the home folder.
   */
  captureCoreFault(wordless: Error): void;
  flush(timeoutMs: number): PromiseLike<boolean>;
}

export function createCrashClient(
  { dsn, release, environment }: CrashReportConfig,
  home: string,
): CrashClient {
  const scope = new Scope();
  const client = new ServerRuntimeClient({
    dsn,
    release,
    environment,
    platform: "node",
    integrations: [],
    stackParser: createStackParser(nodeStackLineParser()),
    transport: (options) =>
      createTransport(options, async ({ body }) => {
        const { status, headers } = await fetch(options.url, {
          method: "POST",
          body: body as string | Uint8Array<ArrayBuffer>,
        });
        // The transport reads these headers to hold back further reports while the server asks for
        // it.
        return {
          statusCode: status,
          headers: {
            "x-sentry-rate-limits": headers.get("x-sentry-rate-limits"),
            "retry-after": headers.get("retry-after"),
          },
        };
      }),
    beforeBreadcrumb: () => null,
    beforeSend: (event) => scrubCrashEvent(event, home),
  });
  client.init();
  scope.setClient(client);
  const capture = (
    { name, message, stack = "" }: Error,
    captureContext: Parameters<Scope["update"]>[0],
  ) => {
    // A fresh error carries over only name, message and places, so other properties of the
    // original, such as a path, stay behind. It also makes a real Error of a page's plain record.
    const error = new Error(message);
    Object.assign(error, { name, stack: placesIn(message, stack) });
    client.captureException(error, { captureContext }, scope);
  };
  return {
    scope,
    captureFatal: (error) => {
      // Something else that was thrown has no stack to filter. Its contents land in the event's
      // extra, which scrubbing deletes.
      if (error instanceof Error) capture(error, { level: "fatal" });
      else client.captureException(error, { captureContext: { level: "fatal" } }, scope);
    },
    capturePageFault: ({ componentStack, ...fault }) => {
      const contexts = componentStack ? { react: { componentStack } } : {};
      capture(fault, { tags: { process: "renderer" }, contexts });
    },
    captureCoreFault: (fault) => capture(fault, { tags: { process: "core" } }),
    flush: (timeoutMs) => client.flush(timeoutMs),
  };
}
