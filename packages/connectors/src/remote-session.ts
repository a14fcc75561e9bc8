// One conversation with a server, from hello to goodbye. We offer it nothing: no
// sampling, no questions to the person, no folders, whatever it asks for.

import { extractWWWAuthenticateParams } from "@modelcontextprotocol/sdk/client/auth.js";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import {
  StreamableHTTPClientTransport,
  StreamableHTTPError,
} from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import type { FetchLike } from "@modelcontextprotocol/sdk/shared/transport.js";
import { ErrorCode, McpError } from "@modelcontextprotocol/sdk/types.js";
import type {
  JsonSchemaValidator,
  jsonSchemaValidator,
} from "@modelcontextprotocol/sdk/validation/types.js";
import manifest from "../package.json" with { type: "json" };
import { ConnectorFailure } from "./failure.ts";
import { guardedFetch } from "./guarded-fetch.ts";
import { harmlessText } from "./plain-text.ts";
import type { FindAddresses } from "./server-address.ts";
import { type ListedTool, type RemoteTool, readTools } from "./tool-list.ts";

const GREETING_MS = 20_000;
const CALL_MS = 180_000;
const GOODBYE_MS = 5000;
const MOST_PAGES = 20;
const LONGEST_NAME = 60;

/** How a server told that it wants somebody's authorisation. */
export type Challenge = ReturnType<typeof extractWWWAuthenticateParams>;

export class NotAuthorized extends Error {
  readonly challenge: Challenge;

  constructor(challenge: Challenge) {
    super("The server wants an authorisation");
    this.challenge = challenge;
  }
}

/** The account is known, and may not do this; the person can give it more. */
export class AccessMissing extends ConnectorFailure {
  readonly challenge: Challenge;

  constructor(challenge: Challenge) {
    super("connector_access_missing", "The server refused this account");
    this.challenge = challenge;
  }
}

/** Nobody here relies on what a schema promises, and compiling one runs the server's text. */
const unchecked: jsonSchemaValidator = {
  getValidator:
    <T>(): JsonSchemaValidator<T> =>
    (input) => ({ valid: true, data: input as T, errorMessage: undefined }),
};

export async function withServer<T>(
  home: URL,
  find: FindAddresses,
  accessToken: string | undefined,
  step: (client: Client) => Promise<T>,
): Promise<T> {
  // What goes wrong while an answer is read is told here, and nowhere else.
  let broken: Error | undefined;
  const refusal: { status?: number; challenge?: Challenge } = {};
  const ask = guardedFetch(home, find, {
    longestMs: CALL_MS,
    onFlood(failure) {
      broken = failure;
      void client.close();
    },
  });
  const fetch: FetchLike = async (address, init) => {
    // It may speak when it is asked, and not in between.
    const headers = new Headers(init?.headers);
    if (init?.method === "GET" && !headers.has("last-event-id"))
      return new Response(null, { status: 405 });
    const answer = await ask(address, init);
    if (answer.status === 401 || answer.status === 403) {
      refusal.status = answer.status;
      refusal.challenge = extractWWWAuthenticateParams(answer);
    }
    return answer;
  };
  const transport = new StreamableHTTPClientTransport(home, {
    fetch,
    ...(accessToken && { requestInit: { headers: { Authorization: `Bearer ${accessToken}` } } }),
  });
  const client = new Client(
    { name: "Orvane", version: manifest.version },
    { capabilities: {}, jsonSchemaValidator: unchecked },
  );
  client.onerror = (error) => {
    broken ??= error;
  };
  try {
    await client.connect(transport, { timeout: GREETING_MS });
    return await step(client);
  } catch (error) {
    if (refusal.status === 401) throw new NotAuthorized(refusal.challenge ?? {});
    if (refusal.status === 403) throw new AccessMissing(refusal.challenge ?? {});
    throw failureOf(error, broken);
  } finally {
    void sayGoodbye(client, transport);
  }
}

/** What a server tells of itself before anybody uses it. */
export async function lookAround(client: Client): Promise<ServerFacts> {
  const { title, name = "" } = client.getServerVersion() ?? {};
  return {
    tools: await listTools(client),
    toldName: harmlessText(title || name, LONGEST_NAME)
      .replace(/\s+/g, " ")
      .trim(),
  };
}

export interface ServerFacts {
  readonly tools: readonly RemoteTool[];
  readonly toldName: string;
}

/** Nobody waits for it, and a server that doesn't listen forgets us by itself. */
async function sayGoodbye(client: Client, transport: StreamableHTTPClientTransport): Promise<void> {
  const end = setTimeout(() => void client.close(), GOODBYE_MS);
  await transport.terminateSession().catch(() => undefined);
  clearTimeout(end);
  await client.close();
}

function failureOf(error: unknown, broken: Error | undefined): Error {
  for (const one of [error, broken]) if (one instanceof ConnectorFailure) return one;
  const { message } = error as Error;
  if (error instanceof McpError) {
    const isSilent =
      error.code === ErrorCode.RequestTimeout || error.code === ErrorCode.ConnectionClosed;
    return isSilent
      ? new ConnectorFailure("connector_server_unreachable", broken?.message ?? message)
      : new ConnectorFailure("connector_tool_failed", message);
  }
  const isDown = error instanceof StreamableHTTPError && (error.code ?? 0) >= 500;
  return new ConnectorFailure(
    isDown ? "connector_server_unreachable" : "connector_server_not_mcp",
    message,
  );
}

export async function listTools(client: Client): Promise<readonly RemoteTool[]> {
  const listed: ListedTool[] = [];
  let cursor: string | undefined;
  for (let page = 0; page < MOST_PAGES; page += 1) {
    const answer = await client.listTools(cursor ? { cursor } : undefined, {
      timeout: GREETING_MS,
    });
    listed.push(...answer.tools);
    cursor = answer.nextCursor;
    if (!cursor) break;
  }
  return readTools(listed);
}

export const callOptions = { timeout: CALL_MS, maxTotalTimeout: CALL_MS } as const;
