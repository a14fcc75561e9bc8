/*
 * Checks which draft shows when a service's words, this computer's own and those of another
 * computer meet in one store. Each test opens a fresh store through `emptyStore` and feeds it in a
 * fixed order, as each step builds on the rows that the one before left. What shows is read back
 * through `of`.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { writeDraft } from "../conversation/drafts.ts";
import { Store } from "../store/store.ts";
import { KeptDrafts } from "./kept-drafts.ts";

function emptyStore(): Store {
  const folder = mkdtempSync(join(tmpdir(), "orvane-drafts-"));
  const store = Store.open(folder);
  // The store is closed first, as some systems don't remove a folder with open files in it.
  onTestFinished(() => {
    store.close();
    rmSync(folder, { recursive: true });
  });
  return store;
}

test("what a service told wrong of a draft is put right, and what was replaced here stays away", () => {
  const store = emptyStore();
  const drafts = new KeptDrafts(store, "a");
  const place = { workspaceId: "w", convStreamId: "session:s" };
  const hear = (text: string) => {
    const draft = { text, entities: [], quote: null, reply_to: null, version: "1" };
    return drafts.hear(place, { draft, staged: [] });
  };
  // All three carry version "1", so the second counts only because its text differs; the third
  // equals the kept row and changes nothing.
  expect([hear("Wrong"), hear("Right"), hear("Right")]).toEqual([true, true, false]);
  expect(drafts.of("session:s")?.text).toBe("Right");
  drafts.keep({ ...place, text: "Right away", entities: [], version: "2", replaces: "1" });
  drafts.keep({ ...place, text: "", entities: [], replaces: "2" });
  expect([hear("Right"), drafts.of("session:s")]).toEqual([false, null]);
  // A computer that hadn't heard of the first save learns of both.
  expect(drafts.untold).toMatchObject([{ text: "", replaces: "1" }]);
});

test("words from elsewhere go when they are deleted there, and not because a service forgot them", () => {
  const drafts = new KeptDrafts(emptyStore(), "a");
  const place = { workspaceId: "w", convStreamId: "session:s" };
  const words = { text: "Dear Ben", entities: [], quote: null, reply_to: null, version: "2" };
  const older = { ...words, text: "Yesterday's", version: "1" };
  // The words are saved at 20, so null at 0 and version "1" at 10 are older and change nothing;
  // null at 30 is later and clears them.
  for (const [draft, changed_at, shown] of [
    [words, 20, "Dear Ben"],
    [null, 0, "Dear Ben"],
    [older, 10, "Dear Ben"],
    [null, 30, undefined],
  ] as const) {
    drafts.hear(place, { draft, staged: [], changed_at });
    expect(drafts.of("session:s")?.text).toBe(shown);
  }
});

test("the list shows the words with which a message box begins, also those from before an update", () => {
  const store = emptyStore();
  const drafts = new KeptDrafts(store, "a");
  const place = { accountKey: "a", workspaceId: "w", streamId: "session:s" };
  const earlier = { text: "From a train", entities: [], quote: null, reply_to: null };
  writeDraft(store, place, { computer: "earlier", version: "1", draft: earlier, replaces: null });
  // Cleared words count as no draft here, and `textsIn` sorts them before real ones, so the
  // earlier computer's row comes last and shows again.
  for (const [written, shown] of [
    [undefined, "From a train"],
    ["Mine", "Mine"],
    ["", "From a train"],
  ]) {
    const args = { workspaceId: "w", convStreamId: "session:s", text: written, entities: [] };
    if (written !== undefined) drafts.keep(args);
    expect(drafts.of("session:s")?.text).toBe(shown);
    expect(drafts.textsIn("w").get("session:s")).toBe(shown);
  }
});
