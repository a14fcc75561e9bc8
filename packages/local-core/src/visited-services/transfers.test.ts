/*
 * Runs downloads, uploads and media fetches against HTTP servers that the tests start on loopback,
 * on a port the system picks, with temporary folders for what touches the disk. The servers
 * misbehave on purpose: they never end, refuse, fall silent, break off or are gone. The tests then
 * look at what the caller gets and at what is left over, such as files, open streams or requests
 * in hand. They share no state but the garbage collector, which is made reachable once for the
 * module.
 */
import {
  createReadStream,
  existsSync,
  mkdtempSync,
  type ReadStream,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as passing } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test, vi } from "vitest";
import { saveWhole } from "../files/save-whole.ts";
import { mostOfOne } from "../house-rules.ts";
import type { OwnWords } from "./own-words.ts";
import { SentFiles } from "./sent-files.ts";
import { download, fetchMedia, piecesOf, streamFile, TooMuch, upload } from "./transfers.ts";

test("a file that a service never ends fills nobody's disk", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-transfer-"));
  const server = createServer((_request, response) => {
    // `write` returns false once the buffer is full, and `drain` starts the loop again, so the
    // body goes on for as long as the connection does. It has no Content-Length, so `download`
    // can't refuse it up front and has to count the bytes as they come.
    const more = () => {
      while (!response.destroyed && response.write(Buffer.alloc(10_000)));
    };
    response.on("drain", more);
    more();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  const access = { origin: `http://127.0.0.1:${port}`, token: "t" };
  const url = `/_media/files/${"a".repeat(36)}`;
  const path = join(folder, "endless.txt");
  const saved = saveWhole(path, (unfinished) => download(access, url, unfinished, 1_000_000));
  await expect(saved).rejects.toThrow(TooMuch);
  // `download` writes to the unfinished path that `saveWhole` hands it, so a failure must leave
  // nothing under the final name.
  expect(existsSync(path)).toBe(false);
  server.closeAllConnections();
  server.close();
  rmSync(folder, { recursive: true });
});

test("what a link leads to is not sent in place of the file that was picked", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-transfer-"));
  const [secret, picked] = [join(folder, "secret"), join(folder, "picked")];
  writeFileSync(secret, "Rosebud");
  // `streamFile` opens its file only when somebody reads, so a refusal shows up in `text()` and
  // not in the call itself.
  const sent = (path: string) => new Response(streamFile(path) as ReadableStream).text();
  expect(await sent(secret)).toBe("Rosebud");
  symlinkSync(secret, picked);
  // ELOOP is the system's answer when a path that is opened without following links ends in one.
  // The read before it shows that the file itself can be sent.
  await expect(sent(picked)).rejects.toThrow("ELOOP");
  rmSync(folder, { recursive: true });
});

test("a picture comes once its service has time for it", async () => {
  let asked = 0;
  const server = createServer((_request, response) => {
    asked += 1;
    // The first request gets 429 and the next one 200, so `fetchMedia` has to pause and ask again
    // by itself.
    response.writeHead(asked === 1 ? 429 : 200).end("x");
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  const access = { origin: `http://127.0.0.1:${port}`, token: "t" };
  const { status, chunks } = await fetchMedia(access, "/_media/files/x", null);
  chunks.destroy();
  expect(status).toBe(200);
  server.closeAllConnections();
  server.close();
});

// The flag only reaches contexts made after it is set, so `gc` is taken out of a new one.
setFlagsFromString("--expose-gc");
/** What only a request knew of, such as its signal, may be gone while people wait. */
const collectGarbage = runInNewContext("gc") as () => void;

// Each row has what the answers carry, in order, and the Range headers expected with them. In the
// first, "wh" brings bytes 0 and 1 of 5, so `bytes=2-4` is asked for. That gets silence and is
// asked for again, until "ole" completes the file.
test.each([
  ["falls silent", ["wh", "", "ole"], [undefined, "bytes=2-4", "bytes=2-4"]],
  ["never begins", ["", "whole"], [undefined, undefined]],
  ["takes its time to begin", ["late"], [undefined]],
  ["breaks off when it is back", ["wh", "cut", "ole"], [undefined, "bytes=2-4", "bytes=2-4"]],
])("a file arrives whole though its service %s", async (_name, says, ranges) => {
  // Only these two are faked. Sockets and `setImmediate` need the real event loop.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const asked: (string | undefined)[] = [];
  const times = new Set<number>();
  let seconds = 0;
  const server = createServer(({ headers }, response) => {
    const part = says[asked.length] ?? "";
    asked.push(headers.range);
    // Notes the faked second of each request. As many different seconds as requests means that no
    // retry followed at once.
    times.add(seconds);
    const length = headers.range ? 3 : 5;
    response.writeHead(headers.range ? 206 : 200, {
      "Content-Length": length,
      "Accept-Ranges": "bytes",
    });
    // The server shares the faked clock, so these 40 seconds pass in 40 rounds of the loop below.
    // The row expects a single request, so such a wait must not count as a failure.
    if (part === "late") setTimeout(() => response.end("whole"), 40_000);
    else if (part === "cut") {
      // The headers have to leave before the connection breaks. The client then holds a 206 that
      // brought no byte, which is the case where only `line.mayComeBack` allows another try.
      response.flushHeaders();
      setImmediate(() => response.destroy());
    } else if (part) response.write(part);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  const access = { origin: `http://127.0.0.1:${port}`, token: "t" };
  let text: string | undefined;
  void fetchMedia(access, "/_media/files/x", null).then(async ({ chunks }) => {
    text = Buffer.concat(await chunks.toArray()).toString();
  });
  // Each round is one faked second, then a collection, then 10 real milliseconds in which the
  // sockets can deliver. Without the real wait, the clock would outrun the network.
  for (; text === undefined; seconds += 1) {
    await vi.advanceTimersByTimeAsync(1000);
    collectGarbage();
    await passing(10);
  }
  vi.useRealTimers();
  expect(text).toBe("whole");
  expect(asked).toEqual(ranges);
  expect(times.size).toBe(asked.length);
  expect(seconds).toBeLessThan(100);
  server.closeAllConnections();
  server.close();
});

test("no file stays open for a service that is gone", async () => {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  // The port was just given back, so connecting to it fails.
  await new Promise((resolve) => server.close(resolve));
  const opened: ReadStream[] = [];
  const open = () => {
    const file = createReadStream(import.meta.filename);
    opened.push(file);
    return file;
  };
  let tries = 1;
  // True once, then false: `upload` makes one try, pauses, and gives up when it asks again.
  const isConnected = () => tries-- > 0;
  const access = { origin: `http://127.0.0.1:${port}`, token: "t" };
  const isSent = await upload(access, "x", open, isConnected);
  expect(opened.filter(({ destroyed }) => !destroyed)).toHaveLength(0);
  expect(isSent).toBe(false);
});

test("a slow line carries no files that their service would refuse", async () => {
  let [coming, most, whole] = [0, 0, 0];
  const server = createServer((request, response) => {
    coming += 1;
    most = Math.max(most, coming);
    // The body has to be read for `end` to come. The 20 milliseconds after it keep requests in
    // hand long enough to overlap, so that `most` shows the peak.
    request.resume().on("end", () => {
      setTimeout(() => {
        coming -= 1;
        whole += 1;
        response.writeHead(204).end();
      }, 20);
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  const access = { origin: `http://127.0.0.1:${port}`, token: "t" };
  const files = new SentFiles(access, {} as OwnWords, () => true);
  const open = () => piecesOf(Buffer.from("x"));
  const groups = Array.from({ length: 50 }, (_, index) => `group:${index}`);
  // Every file has a group of its own, so the limit has to hold across groups and not just within
  // one.
  const sent = groups.map((group) => files.sendAll([{ open, handle: group }], group, () => true));
  await Promise.all(sent);
  expect(whole).toBe(50);
  expect(most).toBeLessThanOrEqual(mostOfOne.filesAtOnce);
  server.closeAllConnections();
  server.close();
});
