/*
 * Reads one piece of an answer that then hangs, and checks that a stop or the time limit still
 * ends the next read after the response may have been collected as garbage.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { limitedFetch } from "./limited-fetch.ts";
import { startTestModelServer } from "./test-model-server.ts";

// The flag gives `gc` to contexts made after it, so it is fetched from a new one.
setFlagsFromString("--expose-gc");
const collectGarbage = runInNewContext("gc") as () => void;

test.each([
  ["whoever waits stops it", 60_000, "AbortError"],
  ["it has been silent for too long", 400, "Error"],
])("an answer that hangs for long ends once %s", async (_end, silenceMs, name) => {
  const server = await startTestModelServer();
  server.answers = [(response) => response.write("So")];
  const stop = new AbortController();
  // Only the reader leaves, so that nothing here keeps the response alive.
  const read = async () => {
    const { body } = await limitedFetch({ bytes: 1000 }, silenceMs)(`${server.url}/chat`, {
      method: "POST",
      body: '{"messages":[]}',
      signal: stop.signal,
    });
    return body!.getReader();
  };
  const reader = await read();
  await reader.read();
  const rest = expect(reader.read()).rejects.toMatchObject({ name });
  for (let times = 0; times < 5; times += 1) {
    await new Promise((resolve) => setTimeout(resolve, 10));
    collectGarbage();
  }
  if (silenceMs > 1000) stop.abort();
  await rest;
  await server.close();
});
