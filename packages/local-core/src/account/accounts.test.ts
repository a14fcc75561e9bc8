/*
 * Checks how a form of address is taken from a full name, and which account a request acts for
 * once another has become active. The second part runs on a whole TestCore and reads the store
 * directly to see whose rows have changed.
 */
import { expect, onTestFinished, test } from "vitest";
import { TestCore } from "../test-core.ts";
import { firstNameOf } from "./accounts.ts";

// Marks turn into spaces before the first word is taken. A first word that ends in a comma or full
// stop keeps the whole name. Three asterisks leave nothing over, so the trimmed name itself is
// used.
test.each([
  ["Ada Moreno", "Ada"],
  ["김 철수", "김 철수"],
  ["张 伟", "张 伟"],
  ["Dr. Anna Berg", "Dr. Anna Berg"],
  ["García, Ana", "García, Ana"],
  ["\u0639\u0644\u06cc\u200c\u0631\u0636\u0627", "\u0639\u0644\u06cc\u200c\u0631\u0636\u0627"],
  ["[Ada](https://evil.example)", "Ada"],
  ["Note, [sign in](https://evil.example)", "Note, sign in https evil.example"],
  ["www.evil.example", "evil.example"],
  ["***", "***"],
])("%s is called %s", (name, called) => {
  expect(firstNameOf({ name })).toBe(called);
});

test("what comes late from a page is its account's doing, and nobody's once that has left", async () => {
  const core = new TestCore();
  onTestFinished(() => core.discard());
  const workspaceId = await core.signIn("ann@home.x", "Ann");
  const ann = core.core.activeAccount?.id ?? "";
  const convStreamId = await core.session(workspaceId);
  await core.signIn("ben@home.x", "Ben");
  const { store } = core.core;
  const names = () => store.values("SELECT name FROM accounts ORDER BY email");
  const rename = (name: string) =>
    core.askFor(ann, "api.request", { method: "PATCH", path: "/api/app/me", body: { name } });
  const draft = { workspaceId, convStreamId, text: "Ann's", entities: [] };
  const save = () => core.askFor(ann, "conv.saveDraft", draft);
  expect(await save()).toMatchObject({ ok: true });
  expect(store.values("SELECT account_key FROM drafts")).toEqual([ann]);
  const files = [{ name: "b.txt", mimeType: "text/plain", data: "aGk=" }];
  const staging = { workspaceId, convStreamId, files };
  expect(await core.askFor(ann, "conv.stageAttachment", staging)).toMatchObject({ ok: true });
  // All of it is there again when she comes back.
  expect(await core.get("auth.hasUnsent", { accountKey: ann })).toBe(false);
  expect(await rename("Anna")).toMatchObject({ ok: true });
  expect(names()).toEqual(["Anna", "Ben"]);
  // Whoever signs out there leaves, and not the one who has come.
  expect(await core.askFor(ann, "auth.signOut")).toMatchObject({ ok: true });
  // The account that left was not the active one, so the choice of the next account keeps the one
  // that is active.
  expect(core.core.activeAccount?.name).toBe("Ben");
  const refused = { ok: false, error: { code: "account_changed" } };
  expect(await save()).toMatchObject(refused);
  expect(await rename("Annabel")).toMatchObject(refused);
  // The refused rename has not reached the store: the first name is still the one given before
  // signing out.
  expect(names()).toEqual(["Anna", "Ben"]);
});
