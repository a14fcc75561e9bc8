import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Readable } from "node:stream";
import { text } from "node:stream/consumers";
import { expect, test } from "vitest";
import { SeenAnswers } from "./seen-answers.ts";

test("what somebody has seen whole is there later, though its reader moved the memory", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-seen-"));
  const seen = new SeenAnswers(folder);
  const song = ["by the", " river"].map((words) => new TextEncoder().encode(words));
  const answer = (from: number) => ({
    status: 206,
    contentType: "audio/mpeg",
    contentRange: `bytes ${from}-${from + 11}/${from + 12}`,
    contentLength: 12,
    chunks: Readable.from(song.map((part) => part.slice())),
  });
  for await (const chunk of seen.keepingFile("ann", "song", answer(0)).chunks)
    structuredClone(chunk, { transfer: [chunk.buffer] });
  await text(seen.keepingFile("ann", "rest", answer(7)).chunks);

  expect(seen.file("ann", "rest", null)).toBeUndefined();
  expect(seen.file("ben", "song", null)).toBeUndefined();
  const part = seen.file("ann", "song", "bytes=7-");
  expect(part).toMatchObject({ status: 206, contentRange: "bytes 7-11/12", contentLength: 5 });
  expect(part && (await text(part.chunks))).toBe("river");
  seen.close();
  rmSync(folder, { recursive: true });
});
