import { expect, onTestFinished, test } from "vitest";
import { TestCore } from "../test-core.ts";
import { firstNameOf } from "./accounts.ts";

test.each([
  ["Ada Moreno", "Ada"],
  ["김 철수", "김 철수"],
  ["张 伟", "张 伟"],
  ["Dr. Anna Berg", "Dr. Anna Berg"],
  ["García, Ana", "García, Ana"],
])("%s is called %s", (name, called) => {
  expect(firstNameOf({ name })).toBe(called);
});

test("words that come late are their writer's, and nobody's once that account has left", async () => {
  const core = new TestCore();
  onTestFinished(() => core.discard());
  const workspaceId = await core.signIn("ann@home.x", "Ann");
  const ann = core.core.activeAccount?.id ?? "";
  const convStreamId = await core.session(workspaceId);
  await core.signIn("ben@home.x", "Ben");
  const draft = { workspaceId, convStreamId, text: "Ann's", entities: [] };
  const save = () => core.ask("command", "conv.saveDraft", { ...draft, forAccount: ann });
  expect(await save()).toMatchObject({ ok: true });
  expect(core.core.store.values("SELECT account_id FROM drafts")).toEqual([ann]);
  await core.run("auth.signOut", { accountKey: ann });
  expect(await save()).toMatchObject({ ok: false, error: { code: "account_changed" } });
});
