/*
 * Feeds `readWork` JSON in which unreadable entries stand before good ones, for both parts, and
 * expects just the good ones back, unchanged.
 */
import { expect, test } from "vitest";
import { readWork } from "./work.ts";

test("a file keeps its ending, and what makes no sense is neither a yes nor the end of the rest", () => {
  // 250 letters and ".docx" make 255, exactly what `readWork` leaves uncut.
  const file = {
    kind: "file",
    url: "/api/files/1",
    name: `${"l".repeat(250)}.docx`,
    mimeType: "text/plain",
  };
  expect(readWork("parts", JSON.stringify([{ kind: "later" }, file]))).toEqual([file]);
  const text = { kind: "text", text: "Good morning" };
  const decision = { kind: "decision", id: "1", isAllowed: "yes" };
  expect(readWork("news", JSON.stringify([decision, null, text]))).toEqual([text]);
});
