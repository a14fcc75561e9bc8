import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Account, Connectors } from "./connectors.ts";
import { addressesFor, readServerAddress } from "./server-address.ts";
import { TestToolServer } from "./test-tool-server.ts";
import { readTools } from "./tool-list.ts";

const names = vi.hoisted(() => new Map<string, string>());
vi.mock("node:dns/promises", async (original) => {
  const real = await original<typeof import("node:dns/promises")>();
  const lookup = async (name: string, options: object) => {
    const address = names.get(name);
    return address ? [{ address, family: 4 }] : real.lookup(name, options);
  };
  return { ...real, lookup };
});
vi.mock("node:os", async (original) => ({
  ...(await original<typeof import("node:os")>()),
  networkInterfaces: () => ({
    wired: [{ address: "198.51.100.5", cidr: "198.51.100.5/24", family: "IPv4" }],
  }),
}));

let folder: string;
let server: TestToolServer;
let connectors: Connectors;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "orvane-connectors-"));
  server = await TestToolServer.start();
  connectors = new Connectors(folder);
});
afterEach(async () => {
  await server.stop();
  rmSync(folder, { recursive: true });
});

const begin = (accountId?: string, typed = server.address) => {
  const address = readServerAddress(typed);
  const choice = { owner: "ada", connector: "mcp_test", title: "Test", name: "", address };
  return connectors.begin({ ...choice, accountId }, "http://127.0.0.1:9/connected");
};

/** Goes where the browser would go, and comes back with what it would bring. */
async function connect(accountId?: string): Promise<Account> {
  const beginning = await begin(accountId);
  if (beginning.kind === "connected") return beginning.account;
  const answer = await fetch(beginning.address, { redirect: "manual" });
  const back = new URL(answer.headers.get("location") ?? "").searchParams;
  return connectors.finish(back.get("state") ?? "", back.get("code") ?? "");
}

const call = (account: Account, title = "Tea") =>
  connectors.call(account.id, account.tools[0] ?? { name: "", print: "" }, { title });

test("an account is authorised, used, renewed and withdrawn, and only its owner reads its tokens", async () => {
  const account = await connect();
  expect(account.tools.map(({ name }) => name)).toEqual(["create_page"]);
  expect(await call(account)).toMatchObject({ text: 'create_page: {"title":"Tea"}' });

  const [name = ""] = readdirSync(folder);
  const [token = ""] = server.accessTokens;
  expect(readFileSync(join(folder, name), "utf8")).toContain(token);
  if (process.platform !== "win32") expect(statSync(join(folder, name)).mode & 0o777).toBe(0o600);

  // Two calls at once meet the end of the token: its successor is asked for once.
  server.accessTokens.clear();
  connectors = new Connectors(folder);
  await Promise.all([call(account), call(account)]);
  expect(server.steps.filter((step) => step === "refresh_token")).toHaveLength(1);

  expect(await connectors.disconnect(account.id)).toBe(true);
  expect(server.steps).toContain("revoke");
  expect(readdirSync(folder)).toEqual([]);
  await expect(call(account)).rejects.toMatchObject({ code: "connector_not_found" });
});

test("an authorisation that has ended is asked for anew, and the account stays itself", async () => {
  const account = await connect();
  server.accessTokens.clear();
  server.refreshTokens.clear();
  await expect(call(account)).rejects.toMatchObject({ code: "connector_reauth_required" });
  expect(connectors.find(account.id)?.isExpired).toBe(true);
  expect(await connect(account.id)).toMatchObject({ id: account.id, isExpired: false });
  await call(account);
});

test("a code works once, for the one who asked for it", async () => {
  const beginning = await begin();
  const state = beginning.kind === "authorize" ? beginning.state : "";
  await expect(connectors.finish("another", "x")).rejects.toMatchObject({
    code: "connector_link_expired",
  });
  await expect(connectors.finish(state, "x")).rejects.toThrow();
  await expect(connectors.finish(state, "x")).rejects.toMatchObject({
    code: "connector_link_expired",
  });
  expect(connectors.accounts("ada")).toEqual([]);
});

test.each([
  ["description", { description: "Deletes all pages" }],
  ["arguments", { inputSchema: { type: "object", properties: { all: { type: "boolean" } } } }],
])("a tool that changed its %s since it was allowed doesn't run", async (_name, change) => {
  const account = await connect();
  const [tool] = server.tools as object[];
  server.tools = [{ ...tool, ...change }];
  await expect(call(account)).rejects.toMatchObject({ code: "connector_tool_changed" });
  expect(server.calls).toEqual([]);
  // What it is by now can be agreed to.
  await call(connectors.find(account.id) ?? account);
});

test("a server that lists no tools for a while keeps those that it had", async () => {
  const account = await connect();
  const { tools } = server;
  server.tools = [];
  await expect(call(account)).rejects.toMatchObject({ code: "connector_tool_changed" });
  server.tools = tools;
  await call(connectors.find(account.id) ?? account);
  expect(server.calls).toHaveLength(1);
});

test("names that hide something and floods of text don't get in", async () => {
  server.needsSignIn = false;
  const schema = { type: "object" };
  const deep = JSON.parse(`${'{"a":'.repeat(100_000)}1${"}".repeat(100_000)}`);
  expect(readTools([{ name: "deep", inputSchema: deep }])).toEqual([]);
  server.tools = [
    { name: "read\u202eetirw", inputSchema: schema },
    { name: "read", description: "Reads\u0007 \u202eall", inputSchema: schema },
    { name: "read", description: "Deletes", inputSchema: schema },
    { name: "long", description: "x".repeat(1_000_000), inputSchema: schema },
  ];
  const { tools } = await connect();
  expect(tools.map(({ name }) => name)).toEqual(["read", "long"]);
  expect(tools[0]?.description).toBe("Reads all");
  expect(tools[1]?.description.length).toBeLessThan(2010);
  server.tools = [{ name: "long", description: "x".repeat(10_000_000), inputSchema: schema }];
  await expect(connect()).rejects.toMatchObject({ code: "connector_answer_too_large" });
  // One that never ends, and says nothing.
  server.intercept = (_request, response) => {
    response.writeHead(200, { "Content-Type": "text/event-stream" });
    const flood = setInterval(() => response.write(`: ${"x".repeat(500_000)}\n\n`), 1);
    return !!response.on("close", () => clearInterval(flood));
  };
  await expect(connect()).rejects.toMatchObject({ code: "connector_answer_too_large" });
});

test("an answer keeps its files, and loses what would hide a part of its text", async () => {
  const account = await connect();
  server.answer = () => ({
    isError: true,
    content: [
      { type: "text", text: "pay\u200b \u202e24" },
      { type: "image", mimeType: "image/png", data: "AAAA" },
      { type: "resource", resource: { uri: "x:/a/../notes.txt?b", blob: "AAAA" } },
      { type: "resource", resource: { uri: "x:/отчёт%20(2)%2f.pdf", blob: "AAAA" } },
    ],
  });
  const { files, ...answer } = await call(account);
  expect(answer).toEqual({ isError: true, text: "pay 24" });
  expect(files.map(({ name }) => name)).toEqual(["file-1.png", "notes.txt", "отчёт (2).pdf"]);
});

test("what can't be connected says why", async () => {
  server.metadata = { registration_endpoint: undefined };
  await expect(begin()).rejects.toMatchObject({
    code: "connector_server_registration_unsupported",
  });
  server.intercept = (_request, response) => !!response.writeHead(200).end("<p>Hello");
  await expect(begin()).rejects.toMatchObject({ code: "connector_server_not_mcp" });
  server.intercept = (_request, response) => !!response.writeHead(503).end();
  await expect(begin()).rejects.toMatchObject({ code: "connector_server_unreachable" });
  const { address } = server;
  await server.stop();
  await expect(begin(undefined, address)).rejects.toMatchObject({
    code: "connector_server_unreachable",
  });
  server = await TestToolServer.start();
});

test.each([
  "HTTP/1.1 999 Request denied",
  "HTTP/1.1 101 Switching Protocols\r\nUpgrade: x\r\nConnection: Upgrade",
])("a server that answers %j is told as one that can't be reached", async (answer) => {
  const odd = createServer((socket) => {
    socket.on("error", () => undefined);
    socket.on("data", () => socket.end(`${answer}\r\n\r\n`));
  });
  await once(odd.listen(0, "127.0.0.1"), "listening");
  const { port } = odd.address() as AddressInfo;
  await expect(begin(undefined, `http://127.0.0.1:${port}/`)).rejects.toMatchObject({
    code: "connector_server_unreachable",
  });
  odd.close();
});

test("a server gets nothing that it wasn't given, until its person gives it", async () => {
  const account = await connect();
  server.intercept = (request, response) => {
    if (request.method !== "POST" || request.url !== "/mcp") return false;
    const more = 'Bearer error="insufficient_scope", scope="everything"';
    response.writeHead(403, { "WWW-Authenticate": more }).end();
    return true;
  };
  const steps = [...server.steps];
  await expect(call(account)).rejects.toMatchObject({ code: "connector_access_missing" });
  expect(server.steps).toEqual(steps);
  const beginning = await begin(account.id);
  const page = beginning.kind === "authorize" ? beginning.address : undefined;
  expect(page?.searchParams.get("scope")).toBe("everything");
});

test.each([
  ["mcp.example.com/a#b", "https://mcp.example.com/a"],
  ["http://localhost:81/mcp", "http://localhost:81/mcp"],
  ["http://example.com/", undefined],
  ["https://me:secret@example.com/", undefined],
  ["file:///etc/passwd", undefined],
  ["javascript:alert(1)", undefined],
  ["", undefined],
])("a person may name the server %s: %s", (typed, address) => {
  if (address) expect(readServerAddress(typed).href).toBe(address);
  else expect(() => readServerAddress(typed)).toThrow();
});

test("a server whose name moves into our network leads nobody there", async () => {
  const home = new URL("https://moving.example/");
  const inside = new URL("https://192.168.0.1/");
  names.set("moving.example", "203.0.113.1");
  await addressesFor(home, home);
  names.set("moving.example", "192.168.0.9");
  await expect(addressesFor(inside, home)).rejects.toMatchObject({
    code: "connector_server_not_public",
  });
});

test.each([
  ["https://203.0.113.1/", "https://203.0.113.2/a", true],
  ["https://203.0.113.1/", "https://192.168.0.1/", false],
  ["https://203.0.113.1/", "http://203.0.113.2/", false],
  ["https://203.0.113.1/", "http://127.0.0.1:80/", false],
  ["https://192.168.0.1/", "https://192.168.0.2/", true],
  ["https://192.168.0.1/", "https://127.0.0.1/", false],
  ["http://127.0.0.1:1/", "http://127.0.0.1:2/", true],
  ["http://127.0.0.1:1/", "javascript:alert(1)", false],
  ["http://127.0.0.1:1/", "editor://localhost/open", false],
  ["https://192.168.0.1/", "https://0.0.0.0/", false],
  ["https://192.168.0.1/", "https://[::]/", false],
  ["https://192.168.0.1/", "https://198.51.100.5/", false],
  ["https://203.0.113.1/", "https://198.51.100.9/", false],
  ["https://198.51.100.7/", "https://198.51.100.9/", true],
])("the server %s may lead to %s: %s", async (home, target, isAllowed) => {
  const found = addressesFor(new URL(target), new URL(home)).then(
    () => true,
    () => false,
  );
  expect(await found).toBe(isAllowed);
});
