// The way of this computer's own programs to connected tools: a server on the loopback
// address, where each program has a key to what is offered to it. It holds no accounts,
// and every call goes through whoever opened it.

import { randomBytes, randomUUID } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { text } from "node:stream/consumers";
import type { StreamableHTTPServerTransport } from "@modelcontextprotocol/sdk/server/streamableHttp.js";
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { withExactNumbers } from "@orvane/protocol/exact-numbers";
import manifest from "../package.json" with { type: "json" };
import type { ToolAnswer } from "./tool-answer.ts";
import type { RemoteTool } from "./tool-list.ts";

/** Programs give up on those who stay silent; people think longer. */
const STILL_HERE_MS = 10_000;
/** Some programs come and never say goodbye. So many visits are kept. */
const MOST_VISITS = 100;
/** A larger file is told of, and not sent. */
const LARGEST_FILE = 2 * 1024 * 1024;

/** What one program may see and do. */
export interface ToolDesk {
  tools(): readonly Pick<RemoteTool, "name" | "description" | "inputSchema">[];
  /** `givenUp`: the program waits no longer. */
  call(
    name: string,
    input: Readonly<Record<string, unknown>>,
    givenUp: AbortSignal,
  ): Promise<ToolAnswer>;
}

export interface GatewayAddress {
  readonly url: string;
  readonly headers: readonly { readonly name: string; readonly value: string }[];
}

export class ToolGateway {
  readonly #desks = new Map<string, ToolDesk>();
  readonly #keys = new Map<string, string>();
  readonly #visits = new Map<
    string,
    { readonly key: string; readonly transport: StreamableHTTPServerTransport }
  >();
  #server: Server | undefined;
  #origin: Promise<string> | undefined;

  /** Some programs hand their key on in a command line, where others at this computer can read it. */
  readonly #isOwnConnection: (socket: Socket) => boolean;

  constructor(isOwnConnection: (socket: Socket) => boolean) {
    this.#isOwnConnection = isOwnConnection;
  }

  /** A program keeps its key for as long as we run, whatever desk it stands at. */
  async open(program: string, desk: ToolDesk): Promise<GatewayAddress> {
    const key = this.#keys.get(program) ?? randomBytes(24).toString("base64url");
    this.#keys.set(program, key);
    this.#desks.set(key, desk);
    this.#origin ??= this.#listen();
    return {
      url: `${await this.#origin}/mcp`,
      headers: [{ name: "Authorization", value: `Bearer ${key}` }],
    };
  }

  stop(): void {
    this.#server?.close();
    this.#server?.closeAllConnections();
    this.#desks.clear();
  }

  #listen(): Promise<string> {
    const server = createServer((request, response) => {
      this.#serve(request, response).catch((error) => {
        console.error("[Connectors] a program could not be answered:", error);
        response.destroy();
      });
    });
    server.on("connection", (socket) => {
      if (!this.#isOwnConnection(socket)) socket.destroy();
    });
    this.#server = server;
    server.unref();
    return new Promise((resolve, reject) => {
      server.once("error", reject);
      server.listen(0, "127.0.0.1", () =>
        resolve(`http://127.0.0.1:${(server.address() as AddressInfo).port}`),
      );
    });
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const key = /^Bearer (\S+)$/.exec(request.headers.authorization ?? "")?.[1] ?? "";
    const desk = this.#desks.get(key);
    // Pages of browsers can't send such a header here without asking first, and get no answer.
    if (!desk) {
      response.writeHead(403).end();
      return;
    }
    const id = request.headers["mcp-session-id"];
    const known = typeof id === "string" ? this.#visits.get(id) : undefined;
    if (id !== undefined && known?.key !== key) {
      // It says hello again then.
      response.writeHead(404).end();
      return;
    }
    const transport = known?.transport ?? (await this.#welcome(key));
    const body = request.method === "POST" ? await messageIn(request) : undefined;
    await transport.handleRequest(request, response, body);
  }

  async #welcome(key: string): Promise<StreamableHTTPServerTransport> {
    const { StreamableHTTPServerTransport } = await import(
      "@modelcontextprotocol/sdk/server/streamableHttp.js"
    );
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      onsessioninitialized: (id) => {
        this.#visits.set(id, { key, transport });
        const [oldest] = this.#visits.keys();
        if (this.#visits.size > MOST_VISITS && oldest)
          void this.#visits.get(oldest)?.transport.close();
      },
    });
    // What a program finds is what its desk offers by then.
    const server = await serverFor(() => this.#desks.get(key));
    server.onclose = () => {
      if (transport.sessionId) this.#visits.delete(transport.sessionId);
    };
    await server.connect(transport);
    return transport;
  }
}

/** Null for what is none: the program is told so. */
async function messageIn(request: IncomingMessage): Promise<unknown> {
  const body = await text(request);
  try {
    return JSON.parse(withExactNumbers(body));
  } catch {
    return null;
  }
}

async function serverFor(deskNow: () => ToolDesk | undefined) {
  const { Server } = await import("@modelcontextprotocol/sdk/server/index.js");
  const { CallToolRequestSchema, ListToolsRequestSchema } = await import(
    "@modelcontextprotocol/sdk/types.js"
  );
  const { version } = manifest;
  const server = new Server({ name: "orvane", version }, { capabilities: { tools: {} } });
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: (deskNow()?.tools() ?? []).map(({ name, description, inputSchema }) => ({
      name,
      description,
      inputSchema: { ...inputSchema, type: "object" as const },
    })),
  }));
  server.setRequestHandler(
    CallToolRequestSchema,
    async ({ params }, { signal, sendNotification }) => {
      const progressToken = params._meta?.progressToken;
      let progress = 0;
      const stillHere = setInterval(() => {
        progress += 1;
        if (progressToken !== undefined)
          void sendNotification({
            method: "notifications/progress",
            params: { progressToken, progress, message: "Waiting for the person's answer" },
          });
      }, STILL_HERE_MS);
      try {
        const answer = await deskNow()?.call(params.name, params.arguments ?? {}, signal);
        return resultOf(answer ?? { isError: true, text: "Nobody is here any more.", files: [] });
      } finally {
        clearInterval(stillHere);
      }
    },
  );
  return server;
}

function resultOf({ isError, text, files }: ToolAnswer): CallToolResult {
  return {
    isError,
    content: [
      ...(text ? [{ type: "text" as const, text }] : []),
      ...files.map(({ name, mimeType, bytes }) =>
        mimeType.startsWith("image/") && bytes.length <= LARGEST_FILE
          ? { type: "image" as const, mimeType, data: Buffer.from(bytes).toString("base64") }
          : { type: "text" as const, text: `(${name}, ${bytes.length} bytes)` },
      ),
    ],
  };
}
