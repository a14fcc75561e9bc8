/*
 * Runs a real gateway and the SDK's own client against each other over loopback HTTP, in one long
 * test. Two desks are opened, and the client uses the key of the first, so what it lists and calls
 * must come from that desk alone. Raw requests then reuse the client's session for bodies the SDK
 * wouldn't send. The last part depends on order: the call has to reach the desk before it is
 * aborted.
 */
import { once } from "node:events";
import { connect } from "node:net";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { afterEach, expect, test } from "vitest";
import { type ToolDesk, ToolGateway } from "./tool-gateway.ts";

/**
 * The gateway asks this anew for each connection, so the test can turn strangers away midway.
 */
let isOwn = true;
const gateway = new ToolGateway(() => isOwn);
const client = new Client({ name: "program", version: "1" });
afterEach(async () => {
  await client.close();
  gateway.stop();
});

test("a program finds the tools of its own desk, which hears when it gives up", async () => {
  let begun = () => {};
  let ended = () => {};
  const hasBegun = new Promise<void>((resolve) => {
    begun = resolve;
  });
  const isGivenUp = new Promise<void>((resolve) => {
    ended = resolve;
  });
  const desk: ToolDesk = {
    tools: () => [{ name: "read", description: "Reads", inputSchema: { properties: {} } }],
    async call(name, input, givenUp) {
      // Only a call with `wait` stays open, and only the gateway's abort signal ends it.
      if (input.wait) {
        givenUp.addEventListener("abort", ended);
        begun();
        await isGivenUp;
      }
      return { isError: false, text: `${name} ${JSON.stringify(input)}`, files: [] };
    },
  };
  const { url, headers } = await gateway.open("one", desk);
  await gateway.open("other", { ...desk, tools: () => [] });
  // Sent without the key, so it is refused before its body matters.
  expect((await fetch(url, { method: "POST", body: "{}" })).status).toBe(403);

  const requestInit = {
    headers: Object.fromEntries(headers.map(({ name, value }) => [name, value])),
  };
  await client.connect(new StreamableHTTPClientTransport(new URL(url), { requestInit }));
  expect((await client.listTools()).tools.map(({ name }) => name)).toEqual(["read"]);
  const answer = await client.callTool({ name: "read", arguments: { a: 1 } });
  expect(answer).toMatchObject({ isError: false, content: [{ text: 'read {"a":1}' }] });

  // Some programs know larger numbers than ours.
  const sent = async (body: string) => {
    const { sessionId: id = "" } = client.transport as StreamableHTTPClientTransport;
    const types = "application/json, text/event-stream";
    const more = { Accept: types, "Content-Type": "application/json", "Mcp-Session-Id": id };
    const sending = { method: "POST", headers: { ...requestInit.headers, ...more }, body };
    return (await fetch(url, sending)).text();
  };
  const call = { jsonrpc: "2.0", id: "x", method: "tools/call", params: { name: "read" } };
  const params = `{"name":"read","arguments":{"id":12345678901234567891}}`;
  // The number is put in as text, because a JavaScript number would already have rounded it.
  const long = JSON.stringify(call).replace('{"name":"read"}', params);
  // It reaches the desk as a string with all its digits. The backslashes are there because the
  // desk's JSON is itself a string inside the answer.
  expect(await sent(long)).toContain(String.raw`{\"id\":\"12345678901234567891\"}`);
  expect(await sent("{")).toContain("error");
  // Another user of this computer, who may have read the key, isn't even listened to.
  isOwn = false;
  // Without resume() the socket would never read to its end, and "end" would not come.
  await once(connect(Number(new URL(url).port), "127.0.0.1").resume(), "end");
  isOwn = true;

  const stop = new AbortController();
  const waiting = client.callTool({ name: "read", arguments: { wait: true } }, undefined, {
    signal: stop.signal,
  });
  await hasBegun;
  stop.abort();
  await expect(waiting).rejects.toThrow();
  // Would hang until the test times out if the abort stopped at the client and never reached the
  // desk.
  await isGivenUp;
});
