/*
 * Drives the bridge against a host that records what is sent, in order, and keeps one callback for
 * each channel, which the tests call in the shell's place. The subscription tests compare who
 * heard an event with the traffic that subscribing and leaving caused. The last test follows the
 * question that comes before a window closes. Each test makes its own page, so no listeners or
 * records carry over.
 */
import { expect, test } from "vitest";
import type { BridgeHost } from "../../platform/host.ts";
import { createDesktopBridge } from "./desktop-bridge.ts";

/**
 * With `fails` set, each request is refused; posts still go through.
 */
function createPage(fails = false) {
  const sent: unknown[][] = [];
  const listeners = new Map<string, (...data: unknown[]) => void>();
  const host: BridgeHost = {
    os: "linux",
    request: async (channel, ...args) => {
      // Recorded before the refusal, so requests that fail can be counted as well.
      sent.push([channel, ...args]);
      if (fails) throw new Error("refused");
      return { ok: true };
    },
    post: (channel, ...args) => void sent.push([channel, ...args]),
    // A later listen on the same channel would replace the earlier callback, so this host works
    // only while the bridge listens once to each channel.
    listen: (channel, callback) => void listeners.set(channel, callback),
  };
  const receive = (channel: string, ...data: unknown[]) => listeners.get(channel)?.(...data);
  return { bridge: createDesktopBridge(host), sent, receive };
}

const event = (topic: string) => ({ rev: 1, topic, kind: "changed", payload: {} });

test("however many listen to a topic, the shell hears of one subscription", async () => {
  const { bridge, sent, receive } = createPage();
  const heard: string[] = [];
  // The repeated "a" must reach neither the request nor the count: the shell is asked for a and b
  // once.
  const first = await bridge.subscribe(["a", "b", "a"], () => heard.push("first"));
  const second = await bridge.subscribe(["b"], () => heard.push("second"));
  receive("core:event", event("b"));
  receive("core:event", event("nobody's"));
  first();
  // Leaving twice must send nothing more. The first call gives up only "a", since the second
  // listener still holds "b".
  first();
  receive("core:event", event("b"));
  second();
  expect(heard).toEqual(["first", "second", "second"]);
  expect(sent).toEqual([
    ["core:subscribe", ["a", "b"]],
    ["core:unsubscribe", ["a"]],
    ["core:unsubscribe", ["b"]],
  ]);
});

test("a listener that leaves during an event takes it from nobody else", async () => {
  const { bridge, receive } = createPage();
  const heard: string[] = [];
  // This listener removes itself while the event is being handed out, and the one after it must
  // still be called.
  const leave = await bridge.subscribe(["a"], () => {
    heard.push("first");
    leave();
  });
  await bridge.subscribe(["a"], () => heard.push("second"));
  receive("core:event", event("a"));
  expect(heard).toEqual(["first", "second"]);
});

test("a refused subscription leaves no listener behind", async () => {
  const { bridge, sent, receive } = createPage(true);
  const heard: unknown[] = [];
  const listen = () => heard.push(1);
  await expect(bridge.subscribe(["a"], listen)).rejects.toThrow("refused");
  await expect(bridge.subscribeAndQuery(["b"], "x", {}, listen)).rejects.toThrow("refused");
  receive("core:event", event("a"));
  receive("core:event", event("b"));
  expect(heard).toEqual([]);
  // One for each refused call: the topics are given up although the shell never accepted them, and
  // the refusal of that request stays unseen.
  expect(sent.filter(([channel]) => channel === "core:unsubscribe")).toHaveLength(2);
});

test("the first handler that acts keeps the window open", () => {
  const { bridge, sent, receive } = createPage();
  // No handler is there yet, and the shell must still get an answer, which is false.
  receive("window:close-request");
  const asked: string[] = [];
  const answering = (name: string, acts: boolean) => () => {
    asked.push(name);
    return acts;
  };
  bridge.windowControls.onCloseRequest(answering("passes", false));
  const remove = bridge.windowControls.onCloseRequest(answering("acts", true));
  bridge.windowControls.onCloseRequest(answering("last", true));
  receive("window:close-request");
  remove();
  receive("window:close-request");
  // The second request stops at "acts", so "last" is not asked. Once "acts" is removed, the third
  // goes from "passes" on to "last".
  expect(asked).toEqual(["passes", "acts", "passes", "last"]);
  expect(sent.map(([, handled]) => handled)).toEqual([false, true, true]);
});
