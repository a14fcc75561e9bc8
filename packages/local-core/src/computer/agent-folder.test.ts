import { mkdtempSync, rmSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { AgentFolder } from "./agent-folder.ts";

test("what is attached in one conversation is handed over in no other", async () => {
  const place = mkdtempSync(join(tmpdir(), "orvane-folder-"));
  const [one, other] = [new AgentFolder(place), new AgentFolder(place)];
  const picture = { key: "1", name: "a.png", mimeType: "image/png" };
  await one.attach(picture, (path) => writeFile(path, "x"));
  await writeFile(join(place, "b.png"), "x");
  expect(other.made().files.map(({ name }) => name)).toEqual(["b.png"]);
  rmSync(place, { recursive: true });
});
