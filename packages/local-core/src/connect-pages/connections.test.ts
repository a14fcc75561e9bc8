// People and teammates with a tool server on this machine, from the page in the browser
// to what the server was asked.

import { TestToolServer } from "@orvane/connectors/test-tool-server";
import { readConnectPage } from "@orvane/protocol/connect-page";
import type { GroupConnectorCards } from "@orvane/protocol/records/approvals";
import { afterEach, beforeEach, expect, test } from "vitest";
import { ACCOUNT_ORIGIN } from "../account/accounts.ts";
import { TestCore } from "../test-core.ts";

let core: TestCore;
let server: TestToolServer;
let workspaceId: string;
beforeEach(async () => {
  core = new TestCore();
  server = await TestToolServer.start();
  workspaceId = await core.signIn("a@x.y", "Ann");
});
afterEach(async () => {
  await core.discard();
  await server.stop();
});

/**
 * `addressFor` yields the address that opening the page leads the browser to. What `more` names
 * goes last, so it can add a `connector` or `request`.
 */
const openPage = (more: object = {}) =>
  core.addressFor(() =>
    core.run("connectors.openPage", { origin: ACCOUNT_ORIGIN, workspaceId, ...more }),
  );
const submit = async (page: string, fields: Record<string, string>) =>
  (await fetch(page, { method: "POST", body: new URLSearchParams(fields) })).text();

/** Does what a browser does: it goes to the server's own page, and back to ours. */
async function agree(page: string, fields: Record<string, string>): Promise<string> {
  const leaving = await submit(page, { do: "connect", ...fields });
  // The first link of the leaving page, with its escaped ampersands undone. `fetch` follows
  // redirects by itself, through the server's page and back to /connected, so the text returned is
  // that of the end page. Without a link, fetching the empty address fails the test.
  const link = /href="([^"]+)/.exec(leaving)?.[1]?.replaceAll("&#38;", "&") ?? "";
  return (await fetch(link)).text();
}

const connect = async () => agree(await openPage(), { address: server.address });
const accounts = async () => (await core.call("GET", "/api/app/connector-accounts")).accounts;

type Question = { readonly id: string; readonly kind: string; readonly status: string };
const latest = () =>
  core.core.store.get<Question>(
    "SELECT id, kind, status FROM approvals ORDER BY rowid DESC LIMIT 1",
  );
const pathOf = ({ id, kind }: Question) =>
  `/api/app/connector-${kind === "request" ? "requests" : "approvals"}/${id}`;

/** Says it, and gives the question that follows. */
async function ask(convStreamId: string, words: string): Promise<string> {
  // Remembered before sending, because the only sign of the new question is that the latest id
  // differs. The words must therefore lead to one, or this waits in vain.
  const before = latest()?.id;
  await core.send(workspaceId, convStreamId, words);
  await core.until(() => latest()?.id !== before);
  return pathOf(latest() ?? { id: "", kind: "", status: "" });
}

/**
 * Looks through the whole conversation as JSON, in which quotes within a message appear with a
 * backslash before them.
 */
async function hears(convStreamId: string, words: string): Promise<void> {
  const said = () => core.get("conv.open", { workspaceId, convStreamId });
  await core.until(async () => JSON.stringify(await said()).includes(words));
}

/**
 * Arguments are split by line, so the comma stays part of the title: "Tea, green".
 */
const tea = "use create_page title: Tea, green\nbody: Hot";

test("a server is connected in the browser, asked for with a question, and withdrawn", async () => {
  const page = await openPage();
  expect(await (await fetch(page)).text()).toContain("Connect a service");
  expect((await fetch(`${page}x`)).status).toBe(410);
  // Plain http to a foreign host is refused, but the visit outlives it: the same page connects
  // right after.
  expect(await submit(page, { do: "connect", address: "http://example.com" })).toContain(
    "Enter the full https:// URL",
  );
  expect(await agree(page, { address: server.address })).toContain("You can close this page");
  expect((await fetch(page)).status).toBe(410);
  const [account] = await accounts();
  expect(account).toMatchObject({ status: "connected", grants: [] });

  const session = await core.session(workspaceId);
  const question = await ask(session, tea);
  const input = { title: "Tea, green", body: "Hot" };
  expect(await core.call("GET", question)).toMatchObject({ tool: "create_page", input });
  expect(server.calls).toEqual([]);
  expect(await core.call("POST", `${question}/approve`)).toMatchObject({ status: "running" });
  await hears(session, 'create_page: {\\"title\\"');
  expect(await core.call("GET", question)).toMatchObject({ status: "done" });
  expect(server.calls).toEqual([{ name: "create_page", input }]);

  const again = await openPage({ connector: account?.connector });
  expect(await submit(again, { do: "disconnect", account: account?.id ?? "" })).toContain(
    "Disconnected. Agents",
  );
  // Disconnecting revokes at the server as well, and the teammate then finds itself without tools.
  expect(server.steps).toContain("revoke");
  expect(await accounts()).toEqual([]);
  await core.send(workspaceId, session, "Which tools do you have?");
  await hears(session, "None yet");
});

// Both questions are open before the account is connected, on a page opened without any `request`.
// Each is settled by it, yet the conversation gets a single message.
test("a conversation that asked for a server, even twice, hears once of one connected elsewhere", async () => {
  const session = await core.session(workspaceId);
  const requests = [
    await ask(session, "Which tools do you have?"),
    await ask(session, `connect ${server.address}`),
  ];
  await connect();
  for (const request of requests)
    expect(await core.call("GET", request)).toMatchObject({ status: "connected" });
  await hears(session, "create_page");
  await core.until(() => core.core.store.value("SELECT count(*) FROM turns") === 0);
  const said = JSON.stringify(await core.get("conv.open", { workspaceId, convStreamId: session }));
  expect(said.match(/is connected, with one tool/g)).toHaveLength(1);
});

test("an address that no longer leads to its server can be put right", async () => {
  await connect();
  const [before] = await accounts();
  const page = await openPage({ connector: before?.connector });
  const moved = await TestToolServer.start();
  // `end` returns the response, so the comparison is true and tells the test server that the
  // request is dealt with.
  server.intercept = (_request, response) => response.writeHead(404).end() !== undefined;
  // No address is sent along, so the page that comes back has to offer the one that it knows.
  const failed = await submit(page, { do: "connect", name: "Work" });
  expect(failed).toContain("not an MCP server endpoint");
  expect(failed).toContain(`value="${server.address}"`);
  expect(await agree(page, { name: "Work", address: moved.address })).toContain("You can close");
  // The old account stays: `{}` matches it whatever it holds, and the new one has the same
  // `connector`.
  expect(await accounts()).toMatchObject([{}, { connector: before?.connector }]);
  await moved.stop();
});

/**
 * A server that states this promises to name itself, as `iss`, in its authorisation answers.
 */
const byName = { authorization_response_iss_parameter_supported: true };

// The names aren't only for reading: "its own" and "forged" in them choose the set-up below, and
// an end beginning with "Another" makes the bank the one that answers. Changing a name or end
// changes what is tested.
test.each([
  ["says who it is", {}, true, "Another service's sign-in page"],
  ["doesn't, though its server promised so", byName, false, "Another service's sign-in page"],
  ["says so, though its server named it as its own", {}, true, "Another service's sign-in page"],
  ["says so behind a name that its server forged", byName, true, "Another service's sign-in page"],
  ["says so of itself", byName, true, "You can close this page"],
])("a sign-in page that %s", async (name, metadata, saysWhoItIs, end) => {
  const bank = await TestToolServer.start();
  const answering = end.startsWith("Another") ? bank : server;
  Object.assign(answering, { saysWhoItIs });
  // Here the server's metadata points straight at the bank; in the other cases with the bank, the
  // server's own page redirects there.
  server.metadata = name.includes("its own")
    ? { authorization_endpoint: `${bank.origin}/authorize` }
    : metadata;
  // `intercept` returns whether it has answered. False leaves the request to the test server, as
  // happens for all but /authorize, and throughout when the server's own page is to answer.
  server.intercept = ({ url = "" }, response) => {
    const leadsOn = answering === bank && url.startsWith("/authorize");
    const address = new URL(url, bank.origin);
    const back = new URL(address.searchParams.get("redirect_uri") ?? bank.origin);
    // Put into the address to come back to, so that the server's own name travels beside what the
    // bank adds to it.
    if (name.includes("forged")) back.searchParams.set("iss", server.origin);
    address.searchParams.set("redirect_uri", back.href);
    if (leadsOn) response.writeHead(302, { Location: address.href }).end();
    return leadsOn;
  };
  expect(await connect()).toContain(end.replace("'", "&#39;"));
  // The code is exchanged only when the server's own page answered; one from the bank isn't sent
  // to the server.
  expect(server.steps.includes("authorization_code")).toBe(answering === server);
  await bank.stop();
});

test("a server that sends people to somebody else's page doesn't do so unseen", async () => {
  const leave = async () => submit(await openPage(), { do: "connect", address: server.address });
  const told = await leave();
  expect(told).toContain("Read the address of the next page");
  expect(told).not.toContain("<script");
  server.metadata = { authorization_endpoint: "https://203.0.113.7/authorize" };
  const leaving = await leave();
  expect(leaving).not.toContain("<script");
  expect(leaving).toContain(
    `What you allow at 203.0.113.7 can then be used by ${new URL(server.address).host}`,
  );
});

test("an always allowed tool runs unasked until that is taken back, or the tool changes", async () => {
  await connect();
  const session = await core.session(workspaceId);
  // Expects "pending" before its yes, so each use also proves that the tool isn't allowed already.
  const allow = async () => {
    const question = await ask(session, tea);
    expect(await core.call("GET", question)).toMatchObject({ status: "pending" });
    await core.call("POST", `${question}/approve`, { remember: "tool" });
    await core.until(() => latest()?.status === "done");
  };
  await allow();
  const other = await core.session(workspaceId, "Milo");
  // Another conversation and teammate: the entry is still made, but comes to "done" without
  // anybody approving.
  await ask(other, tea);
  await core.until(() => latest()?.status === "done");
  expect(server.calls).toHaveLength(2);

  const [grant] = (await accounts())[0]?.grants ?? [];
  expect(grant).toMatchObject({ place: "own", tool: "create_page" });
  await core.call("DELETE", `/api/app/connector-grants/${grant?.id}`);
  await allow();
  const [tool] = server.tools as object[];
  // Same name, other description: the remembered yes was for the tool as it was.
  server.tools = [{ ...tool, description: "Deletes all pages" }];
  const unasked = await ask(other, tea);
  // The entry that would have run unasked fails, and a new pending one follows it. The calls stay
  // at three: one by each `allow` and one by Milo.
  await core.until(() => pathOf(latest() as Question) !== unasked);
  expect(await core.call("GET", unasked)).toMatchObject({ status: "failed" });
  expect(latest()?.status).toBe("pending");
  expect(server.calls).toHaveLength(3);
  expect((await accounts())[0]?.grants).toEqual([]);
});

test.each(["card", "settings"])(
  "an authorisation that has ended is asked for; once the %s gave it, the teammate goes on",
  async (from) => {
    await connect();
    const session = await core.session(workspaceId);
    const question = await ask(session, tea);
    // With both kinds of token gone, the access can neither be used nor renewed, and only the
    // person can help.
    server.accessTokens.clear();
    server.refreshTokens.clear();
    await core.call("POST", `${question}/approve`);
    await core.until(() => latest()?.kind === "request");
    const request = pathOf(latest() as Question);
    const [expired] = await accounts();
    expect(expired).toMatchObject({ status: "expired" });
    if (from === "card") {
      // The card's address carries what it was asked for; from the settings the page is given the
      // server and account alone.
      const { url } = await core.call<{ url: string }>("POST", `${request}/open`);
      await agree(await openPage(readConnectPage(url)), { name: "Work" });
    } else {
      const page = await openPage({ connector: expired?.connector });
      await agree(page, { do: "reconnect", account: expired?.id ?? "", name: "Work" });
    }
    expect(await core.call("GET", request)).toMatchObject({ status: "connected" });
    // The earlier yes isn't used again: the call is asked about anew, under the account's new
    // name, and reaches the server once.
    await core.until(() => latest()?.kind === "connector" && latest()?.status === "pending");
    const again = pathOf(latest() as Question);
    expect(await core.call("GET", again)).toMatchObject({ account_name: "Work" });
    await core.call("POST", `${again}/approve`);
    await core.until(() => server.calls.length === 1);
    expect(await accounts()).toMatchObject([{ status: "connected" }]);
  },
);

test("in a group only the account's owner is asked, and opens it to the others", async () => {
  await connect();
  const invite = await core.invite(workspaceId);
  const { groups } = await core.call("GET", "/api/app/groups");
  const group = `group:${groups[0]?.id}`;
  const cards = () =>
    core.call<GroupConnectorCards>("GET", `/api/app/groups/${groups[0]?.id}/connector-cards`);
  const question = await ask(group, `@Wren ${tea}`);
  expect((await cards()).approvals).toHaveLength(1);
  expect(await core.call("GET", question)).toMatchObject({
    place: { kind: "group", allowed: false },
  });
  const waiting = await ask(group, `@Milo ${tea}`);
  await core.signIn("b@x.y", "Ben", invite.code);
  // Signing in makes Ben the one who asks. He sees no cards, and an approval reads as not there
  // rather than forbidden.
  expect(await cards()).toEqual({ approvals: [], requests: [] });
  await expect(core.call("POST", `${question}/approve`)).rejects.toThrow("not_found");
  // Ben's teammates know nothing of Ann's account, until she opens it.
  await core.send(workspaceId, group, "@Wren which tools do you have?");
  await hears(group, "None yet");
  await core.signIn("a@x.y", "Ann");
  await core.call("POST", `${question}/approve`, { remember: "account" });
  await core.until(() => server.calls.length === 1);
  // What else is open offers no more than what it can still do.
  await core.call("PATCH", `/api/app/groups/${groups[0]?.id}`, { name: "Harvest" });
  // Milo's question was put before both the opening and the new name, yet its card shows them: the
  // place is read when asked for.
  const place = { kind: "group", name: "Harvest", allowed: true };
  expect(await core.call("GET", waiting)).toMatchObject({ place });

  await core.signIn("b@x.y", "Ben");
  // An opened account doesn't allow its tools: Ben's message still leads to a question, and it
  // goes to Ann.
  const next = await ask(group, `@Wren ${tea}`);
  expect((await cards()).approvals).toEqual([]);
  await core.signIn("a@x.y", "Ann");
  expect(await core.call("GET", next)).toMatchObject({ place: { allowed: true } });
});

test("somebody else's teammate gets an account first, and its tools after that", async () => {
  await connect();
  core.core.store.run(
    "INSERT INTO accounts (id, email, name, created_at) VALUES ('cy', 'c@x.y', 'Cy', 0)",
  );
  // Without a `WHERE`, this gives all teammates to Cy, who exists only as a row.
  core.core.store.run("UPDATE agents SET created_by = 'cy'");
  const session = await core.session(workspaceId);
  const place = { kind: "agent", name: "Wren", creator_name: "Cy" };
  // Until its teammate says so, the same words would be taken for the same order.
  const isSaid = () =>
    core.until(
      () =>
        core.core.store
          .value<string>("SELECT body FROM messages ORDER BY seq DESC LIMIT 1")
          ?.includes("Done.") === true,
    );
  const first = await ask(session, tea);
  expect(await core.call("GET", first)).toMatchObject({ place: { ...place, allowed: false } });
  // Allowing a tool for good needs the account opened to this teammate first; until then it is
  // refused and the question stays open.
  const tooMuch = core.call("POST", `${first}/approve`, { remember: "tool" });
  await expect(tooMuch).rejects.toThrow("invalid_argument");
  await core.call("POST", `${first}/approve`, { remember: "account" });
  await isSaid();
  const second = await ask(session, tea);
  expect(await core.call("GET", second)).toMatchObject({ place: { ...place, allowed: true } });
  await core.call("POST", `${second}/approve`, { remember: "tool" });
  await isSaid();
  // No approval follows: the grant for the tool lets this third call run.
  await ask(session, tea);
  await isSaid();
  expect(server.calls).toHaveLength(3);

  const grants = (await accounts())[0]?.grants ?? [];
  // The grant without a `tool` is that for the whole account. Taking it back takes the one for the
  // tool with it.
  const whole = grants.find(({ tool }) => tool === undefined);
  await core.call("DELETE", `/api/app/connector-grants/${whole?.id}`);
  expect((await accounts())[0]?.grants).toEqual([]);
});

test("an account goes with its person, and its server is told", async () => {
  await connect();
  await core.call("DELETE", "/api/app/me");
  await core.until(() => server.steps.includes("revoke"));
  expect(core.core.connectors.owners()).toEqual([]);
});

test("an account is disconnected from the settings, by its owner alone", async () => {
  await connect();
  const [account] = await accounts();
  const { servers } = await core.call("GET", "/api/app/connector-servers");
  expect(servers).toMatchObject([{ title: "test", host: new URL(server.address).host }]);
  const path = `/api/app/connector-accounts/${account?.id}`;
  await core.signIn("b@x.y", "Ben");
  await expect(core.call("DELETE", path)).rejects.toThrow("not_found");
  const key = core.core.store.value<string>("SELECT id FROM accounts WHERE name = 'Ann'");
  await core.run("auth.useAccount", { accountKey: key });
  expect(await core.call("DELETE", path)).toEqual({ told: true });
  expect(await accounts()).toEqual([]);
  expect(server.accessTokens.size).toBe(0);
});
