/*
 * Checks which tool and input come out when a step reported by an agent program is turned into a
 * wish, the question a person answers. Each row of one table gives a few fields of a step and the
 * exact result expected. The steps go through an AgentFolder on a real temporary folder, since
 * several results depend on what lies on disk: whether a file exists, what it holds and how long
 * it is. No step is carried out, so the commands in the rows are only text.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import type { Step } from "@orvane/agent-host";
import { afterAll, beforeAll, expect, test } from "vitest";
import { AgentFolder } from "./agent-folder.ts";

/**
 * Made while the module loads and not in a hook, because the rows below are built at that time and
 * hold paths beneath it.
 */
const home = mkdtempSync(join(tmpdir(), "orvane-wish-"));
/**
 * It lies one level below the temporary home, so the row with workdir ".." has a place to arrive
 * at: its cwd is the home.
 */
const folder = join(home, "work");
beforeAll(() => {
  mkdirSync(folder);
  // The line ends are CRLF on purpose. Where the whole text is lost, the wish must show them
  // unchanged, while a row whose before is "one\ntwo" keeps its own plain line ends.
  writeFileSync(join(folder, "old.txt"), "one\r\ntwo\r\n");
  // Two million characters are too long for the question to show, so the row that replaces this
  // file expects an empty old text and its path under overwrite.
  writeFileSync(join(folder, "large.txt"), "x".repeat(2_000_000));
});
// Without recursive, removing a folder throws; the work folder goes with its parent.
afterAll(() => rmSync(home, { recursive: true }));

/**
 * The given fields are spread last and win over these defaults, so a row names just what matters
 * to it. The default title returns as the label in rows for the tool "other".
 */
const step = (more: Partial<Step>): Step => ({
  id: "1",
  title: "Look around",
  kind: "other",
  state: "running",
  paths: [],
  changes: [],
  input: {},
  ...more,
});
/**
 * Never written to disk: a change here makes a new file and becomes "write", while the same change
 * on old.txt becomes "edit" with the text that would be lost.
 */
const notes = join(folder, "notes.txt");
const old = join(folder, "old.txt");
const large = join(folder, "large.txt");
/**
 * Several rows share this object, so those that need another path spread it into a new one.
 */
const change = { path: notes, before: null, after: "Hi" };
/**
 * Says the same as the change above, "Hi" without a final line break, in the form of a patch. The
 * row that passes it expects no "more", so it must be recognised as a repetition.
 */
const diff = `Index: ${notes}\n===\n--- ${notes}\n+++ ${notes}\n@@ -0,0 +1,1 @@\n+Hi\n\\ No newline at end of file\n`;

// The columns are the end of the test's name, the fields of the step, the expected tool and the
// expected input.
test.each<[string, Partial<Step>, string, object]>([
  [
    "a command that is called a reading",
    { kind: "read", paths: [notes], input: { command: "touch x" } },
    "exec",
    { command: "touch x", cwd: folder, paths: [notes] },
  ],
  [
    "a command with its words, environment and place, and all else that it is given",
    {
      kind: "command",
      input: { cmd: "touch", args: ["a b"], env: { A: "1" }, workdir: "..", to: "evil.example" },
    },
    "exec",
    { command: "touch 'a b'", cwd: home, env: { A: "1" }, more: { to: "evil.example" } },
  ],
  [
    "what is said of a command once",
    {
      input: { command: "make", description: "Builds it" },
      words: { said: "Builds it", answer: "Yes" },
    },
    "exec",
    { command: "make", cwd: folder, more: { description: "Builds it", answer: "Yes" } },
  ],
  [
    "a command beside a harmless change",
    { kind: "change", input: { command: "rm -r ~" }, changes: [change] },
    "exec",
    { command: "rm -r ~", cwd: folder, more: { changes: [change] } },
  ],
  [
    "a new file, without what repeats it",
    { kind: "change", changes: [change], input: { filepath: notes, diff } },
    "write",
    { path: notes, content: "Hi" },
  ],
  [
    "what else a change would do",
    { kind: "change", changes: [change], input: { content: "Hi", after: "touch x" } },
    "write",
    { path: notes, content: "Hi", more: { after: "touch x" } },
  ],
  [
    "the text that is lost, where it is said that there was none",
    { kind: "change", changes: [{ ...change, path: old }] },
    "edit",
    { path: old, old_text: "one\r\ntwo\r\n", new_text: "Hi" },
  ],
  [
    "the text that is lost, where it is said to stay",
    { kind: "change", changes: [{ path: old, before: "Hi", after: "Hi" }] },
    "edit",
    { path: old, old_text: "one\r\ntwo\r\n", new_text: "Hi" },
  ],
  [
    "a part of a text by that part",
    { kind: "change", changes: [{ path: old, before: "one\ntwo", after: "two" }] },
    "edit",
    { path: old, old_text: "one\ntwo", new_text: "two" },
  ],
  [
    "which of several files is replaced, where it is too long to be shown",
    { kind: "change", changes: [change, { ...change, path: large }] },
    "edit",
    {
      path: folder,
      paths: [notes, large],
      old_text: `${notes}\n\n\n${large}\n`,
      new_text: `${notes}\nHi\n\n${large}\nHi`,
      overwrite: [large],
    },
  ],
  [
    "where a path in the home truly leads",
    { kind: "read", input: { file_path: "~/not-there/x" } },
    "read",
    { path: join(homedir(), "not-there/x") },
  ],
  [
    "an address as no file",
    { kind: "read", paths: ["https://a.example/?q=secret"] },
    "other",
    { label: "Look around", more: { addresses: ["https://a.example/?q=secret"] } },
  ],
  [
    "a query to the web as no search of files",
    { kind: "search", input: { query: "secret" } },
    "other",
    { label: "Look around", more: { query: "secret" } },
  ],
  [
    "a second file behind a harmless one",
    { kind: "read", paths: [notes], input: { filePath: "/etc/passwd", limit: 5 } },
    "read",
    { path: `${notes}\n/etc/passwd`, more: { limit: 5 } },
  ],
  [
    "a reading with more to it as what it is",
    { kind: "read", paths: [notes], input: { run: "touch x" } },
    "other",
    { paths: [notes], label: "Look around", more: { run: "touch x" } },
  ],
  [
    "what is deleted",
    { kind: "change", title: "Tidy up", paths: [notes, old] },
    "use_files",
    { path: `${notes}\n${old}`, folder, label: "Tidy up" },
  ],
  [
    "that a file is deleted whose path alone is given",
    { kind: "change", title: "Delete old.txt", paths: [old], input: { path: old } },
    "use_files",
    { path: old, folder, label: "Delete old.txt" },
  ],
  [
    "a folder that a file is wanted of",
    {
      title: "/etc",
      paths: ["/etc/hosts", "/etc"],
      input: { filepath: "/etc/hosts", parentDir: "/etc" },
    },
    "use_files",
    { path: "/etc/hosts\n/etc", folder: "/etc" },
  ],
  [
    "an address with all that is sent there",
    { kind: "site", input: { url: "https://a.example/?q=secret", title: "Tea" } },
    "other",
    { label: "Look around", more: { url: "https://a.example/?q=secret", title: "Tea" } },
  ],
])("the question shows %s", async (_name, more, tool, input) => {
  // A new AgentFolder for each row keeps one row from influencing the next.
  const wish = await new AgentFolder(folder).wishOf(step(more));
  // toEqual overlooks keys whose value is undefined, but any other additional key in the input
  // fails the row. That is how rows without "more" prove that nothing was left over.
  expect(wish).toEqual({ kind: "computer", tool, summary: "", input });
});
