import { once } from "node:events";
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Account, Connectors } from "./connectors.ts";
import { guardedFetch } from "./guarded-fetch.ts";
import { Seal } from "./seal.ts";
import { addressesFor, publicAddresses, readServerAddress } from "./server-address.ts";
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

const ada = { owner: "ada", signIn: null };

const begin = (accountId?: string, typed = server.address) => {
  const address = readServerAddress(typed);
  const choice = { ...ada, connector: "mcp_test", title: "Test", name: "", address };
  return connectors.begin({ ...choice, accountId }, "http://127.0.0.1:9/connected");
};

/** Goes where the browser would go, and comes back with what it would bring. */
async function connect(accountId?: string): Promise<Account> {
  const beginning = await begin(accountId);
  if (beginning.kind === "connected") return beginning.account;
  const answer = await fetch(beginning.address, { redirect: "manual" });
  const back = new URL(answer.headers.get("location") ?? "").searchParams;
  return connectors.finish(ada, back.get("state") ?? "", back.get("code") ?? "");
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

test.each([503, 429])(
  "a sign-in that answers with %i for a while ends no account",
  async (status) => {
    const account = await connect();
    server.accessTokens.clear();
    server.intercept = ({ url }, response) =>
      url === "/token" && !!response.writeHead(status).end("<h1>Later</h1>");
    await expect(call(account)).rejects.toMatchObject({ code: "connector_server_unreachable" });
    server.intercept = () => false;
    await call(account);
  },
);

test("no token is spent for one that the disk has no room for", async () => {
  const account = await connect();
  server.accessTokens.clear();
  const blocked = join(folder, `${account.id}.json.new`);
  mkdirSync(blocked);
  await expect(call(account)).rejects.toThrow();
  expect(server.steps).not.toContain("refresh_token");
  rmdirSync(blocked);
  await call(account);
});

test("tokens that come for an account that was just disconnected are withdrawn as well", async () => {
  const account = await connect();
  server.accessTokens.clear();
  let isGone: Promise<boolean> | undefined;
  server.intercept = ({ url }) => {
    if (url === "/token") isGone ??= connectors.disconnect(account.id);
    return false;
  };
  await expect(call(account)).rejects.toMatchObject({ code: "connector_not_found" });
  expect(await isGone).toBe(true);
  expect(server.accessTokens.size).toBe(0);
});

test("a sign-in's answer is in no log when it can't be read", async () => {
  server.intercept = ({ url }, response) =>
    url === "/token" && !!response.writeHead(200).end("access_token=abc");
  await expect(connect()).rejects.toThrow(/^(?!.*abc)/s);
});

test("a code works once, for the one who asked for it", async () => {
  const beginning = await begin();
  const state = beginning.kind === "authorize" ? beginning.state : "";
  const expired = { code: "connector_link_expired" };
  await expect(connectors.finish(ada, "another", "x")).rejects.toMatchObject(expired);
  const others = [
    { owner: "eve", signIn: null },
    { owner: "ada", signIn: "elsewhere" },
  ];
  for (const other of others)
    await expect(connectors.finish(other, state, "x")).rejects.toMatchObject(expired);
  await expect(connectors.finish(ada, state, "x")).rejects.not.toMatchObject(expired);
  await expect(connectors.finish(ada, state, "x")).rejects.toMatchObject(expired);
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
  // No page is too long, but there is always another one.
  server.tools = [{ name: "long", description: "x".repeat(1_000_000), inputSchema: schema }];
  server.nextPage = "more";
  await expect(connect()).rejects.toMatchObject({ code: "connector_answer_too_large" });
  // One that never ends, and says nothing.
  server.intercept = (_request, response) => {
    response.writeHead(200, { "Content-Type": "text/event-stream" });
    response.write(`: ${"x".repeat(500_000)}\n\n`.repeat(20));
    return true;
  };
  await expect(connect()).rejects.toMatchObject({ code: "connector_answer_too_large" });
});

test("an answer that comes letter by letter has an end", async () => {
  server.intercept = (_request, response) => {
    const drip = setInterval(() => response.write(" "), 10);
    return !!response.on("close", () => clearInterval(drip));
  };
  const home = new URL(server.address);
  const answer = await guardedFetch(home, addressesFor, { longestMs: 300 })(home);
  await expect(answer.text()).rejects.toThrow();
});

test("a call that was stopped before its turn came isn't made", async () => {
  const account = await connect();
  const answers: (() => void)[] = [];
  server.answer = () => new Promise((resolve) => answers.push(() => resolve({ content: [] })));
  const stop = new AbortController();
  const tool = account.tools[0] ?? { name: "", print: "" };
  const calls = Array.from({ length: 6 }, () =>
    connectors.call(account.id, tool, { title: "Tea" }, stop.signal),
  );
  await vi.waitFor(() => expect(answers).toHaveLength(5));
  stop.abort();
  for (const answer of answers) answer();
  await expect(Promise.all(calls.slice(0, 5))).resolves.toHaveLength(5);
  await expect(calls[5]).rejects.toBe(stop.signal.reason);
  expect(server.calls).toHaveLength(5);
});

test("tokens of an account that isn't kept are withdrawn", async () => {
  const beginning = await begin();
  const page = beginning.kind === "authorize" ? beginning.address : "";
  const answer = await fetch(page, { redirect: "manual" });
  const back = new URL(answer.headers.get("location") ?? "").searchParams;
  server.intercept = ({ url }, response) => url === "/mcp" && !!response.writeHead(503).end();
  const finished = connectors.finish(ada, back.get("state") ?? "", back.get("code") ?? "");
  await expect(finished).rejects.toMatchObject({ code: "connector_server_unreachable" });
  await vi.waitFor(() => expect(server.steps).toContain("revoke"));
  expect(server.accessTokens.size).toBe(0);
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

test.each([
  ["https://203.0.113.1/", true],
  ["https://203.0.113.1:8443/", true],
  ["http://203.0.113.1/", false],
  ["https://127.0.0.1/", false],
  ["http://127.0.0.1:9/", false],
  ["https://10.1.2.3/", false],
  ["https://169.254.169.254/latest", false],
  ["https://192.0.0.192/", false],
  ["https://[::ffff:10.1.2.3]/", false],
  ["https://[::ffff:7f00:1]/", false],
  ["https://[64:ff9b::a01:203]/", false],
  ["https://[fd00::1]/", false],
  ["https://0x7f.1/", false],
  ["https://inwards.example/", false],
  ["https://outwards.example/", true],
  ["https://198.51.100.5/", false],
  ["https://198.51.100.9/", false],
  ["https://tools.lan/", true],
  ["https://tools.lan:8443/", false],
  ["http://tools.lan/", false],
  ["http://127.0.0.1:8080/mcp", true],
])("a member sends a service to %s: %s", async (target, isAllowed) => {
  names.set("inwards.example", "10.0.0.7");
  names.set("outwards.example", "203.0.113.9");
  names.set("tools.lan", "10.0.0.8");
  const find = publicAddresses(["tools.lan", "127.0.0.1:8080"]);
  const address = new URL(target);
  const found = find(address, address).then(
    () => true,
    ({ code }) => code !== "connector_server_not_public",
  );
  expect(await found).toBe(isAllowed);
});

test("whatever a server leads to is as far away: its sign-in, and what comes after it", async () => {
  const reached = [new URL(server.origin).host];
  const find: typeof addressesFor = (target, home) => publicAddresses(reached)(target, home);
  connectors = new Connectors(folder, undefined, { find });
  const account = await connect();
  const inside = await TestToolServer.start();
  // Not even told of its token's end does it go there.
  server.metadata = { token_endpoint: `${inside.origin}/token` };
  await expect(connect()).rejects.toMatchObject({ code: "connector_server_not_public" });
  server.intercept = ({ url }, response) =>
    url === "/mcp" && !!response.writeHead(307, { Location: inside.address }).end();
  await expect(call(account)).rejects.toThrow();
  server.intercept = () => false;
  reached.pop();
  await expect(call(account)).rejects.toMatchObject({ code: "connector_server_not_public" });
  expect([...inside.steps, ...inside.calls]).toEqual([]);
  await inside.stop();
});

test("a copy of the folder opens no account without the key that lies elsewhere", async () => {
  const keys = mkdtempSync(join(tmpdir(), "orvane-keys-"));
  const open = (key: string) =>
    new Connectors(folder, undefined, { seal: new Seal(join(keys, "made", key)) });
  connectors = open("key");
  const account = await connect();
  const [name = ""] = readdirSync(folder);
  const closed = readFileSync(join(folder, name), "utf8");
  for (const secret of [...server.accessTokens, account.address]) {
    expect(closed).not.toContain(secret);
    expect(Buffer.from(closed, "base64").toString("latin1")).not.toContain(secret);
  }
  expect(open("key").accounts("ada")).toMatchObject([{ id: account.id }]);
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  expect(open("another").accounts("ada")).toEqual([]);
  // Nor does one account's file pass for another's.
  const other = "00000000-0000-4000-8000-000000000000";
  writeFileSync(join(folder, `${other}.json`), closed);
  expect(open("key").accounts("ada")).toMatchObject([{ id: account.id }]);
  // Where a key has no place, nobody is asked to agree to anything.
  writeFileSync(join(keys, "file"), "");
  connectors = open("../file/key");
  const steps = [...server.steps];
  await expect(begin()).rejects.toThrow();
  expect(server.steps).toEqual(steps);
  expect(console.error).toHaveBeenCalledWith(
    expect.stringContaining("--account-key"),
    expect.stringContaining("file"),
  );
  vi.restoreAllMocks();
  rmSync(keys, { recursive: true });
});

test("one owner's requests wait for each other, and another's don't wait for them", async () => {
  const held: (() => void)[] = [];
  server.needsSignIn = false;
  server.intercept = (_request, response) => {
    held.push(() => response.writeHead(503).end());
    return true;
  };
  const all = Promise.allSettled(Array.from({ length: 30 }, () => begin()));
  await vi.waitFor(() => expect(held).toHaveLength(5));
  const address = new URL(server.address);
  const eve = { owner: "eve", signIn: null, connector: "x", title: "x", name: "", address };
  const other = connectors.begin(eve, "http://127.0.0.1:9/connected").catch(() => undefined);
  await vi.waitFor(() => expect(held).toHaveLength(6));
  server.intercept = (_request, response) => !!response.writeHead(503).end();
  for (const release of held) release();
  expect((await all).every(({ status }) => status === "rejected")).toBe(true);
  await other;
});

test("tools take no more room than their person has", async () => {
  server.needsSignIn = false;
  const inputSchema = { type: "object", description: "x".repeat(30_000) };
  server.tools = Array.from({ length: 200 }, (_, index) => ({
    name: `tool_${index}`,
    inputSchema,
  }));
  const { tools } = await connect();
  expect(JSON.stringify(tools).length).toBeLessThan(512 * 1024);
  for (const path of ["a", "b", "c", "d"])
    await begin(undefined, `${server.address}?${path}`).catch(() => undefined);
  await expect(begin(undefined, `${server.address}?e`)).rejects.toMatchObject({
    code: "connector_server_limit",
  });
  expect(JSON.stringify(connectors.accounts("ada")).length).toBeLessThan(2 * 1024 * 1024);
});

test("nor do small accounts take more when they are connected anew", async () => {
  server.needsSignIn = false;
  const tools = (size: number) =>
    Array.from({ length: 20 }, (_, index) => ({
      name: `tool_${index}`,
      inputSchema: { type: "object", description: "x".repeat(size) },
    }));
  server.tools = tools(1);
  for (const path of ["a", "b", "c", "d", "e", "f"])
    await begin(undefined, `${server.address}?${path}`);
  server.tools = tools(25_000);
  for (const { id, address } of connectors.accounts("ada"))
    await begin(id, address).catch(() => undefined);
  expect(JSON.stringify(connectors.accounts("ada")).length).toBeLessThan(2.1 * 1024 * 1024);
});
