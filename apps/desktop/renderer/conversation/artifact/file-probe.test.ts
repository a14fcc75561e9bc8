/*
 * Checks that probeFile tells real office files from texts with an office ending by their first
 * byte, and that reasonOf names the result.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { probeFile, reasonOf } from "./file-probe.ts";

test.each([
  ["a web page", "<", "unsupported"],
  ["an RTF text", "{", "unsupported"],
  ["a workbook of today", "P", undefined],
  ["a workbook of 1997", "\xd0", undefined],
])("%s with the ending of an office file is told from one", async (_name, first, reason) => {
  // One byte per character: encoded as UTF-8, "\xd0" would become two.
  const body = Uint8Array.of(first.charCodeAt(0));
  const headers = { "Content-Range": "bytes 0-0/300" };
  const ask = vi.spyOn(globalThis, "fetch");
  onTestFinished(() => ask.mockRestore());
  ask.mockResolvedValue(new Response(body, { status: 206, headers }));
  const failure = await probeFile("https://files.example/list.xls", { isOffice: true });
  expect(failure && reasonOf(failure)).toBe(reason);
});
