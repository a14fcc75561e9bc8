/*
 * Runs keepLanguage and chosenLocale against a signed-in account, to pin down which choice wins
 * when one claims to be older than the clock allows.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { TestCore } from "../test-core.ts";
import { chosenLocale, keepLanguage } from "./person-language.ts";

let core: TestCore;
beforeEach(() => {
  core = new TestCore();
});
afterEach(() => core.discard());

test("a choice of unknown age counts until there is another, though its clock is ahead", async () => {
  await core.signIn();
  const { store } = core.core;
  const id = store.value<string>("SELECT id FROM accounts") ?? "";
  const choose = (choice: string, choiceAgeMs: number) => {
    keepLanguage(store, id, { locale: choice, choice, choiceAgeMs });
    return chosenLocale(store, id);
  };
  const unknownAge = Date.now() + 60_000;
  // Its age is capped at now, so chosenAt is 0, and 0 <= 0 still passes against the column's
  // initial 0.
  expect(choose("ko", unknownAge)).toBe("ko");
  expect(choose("ja", 1000)).toBe("ja");
  // Again chosenAt is 0, now below the time stored with "ja", so the update matches no row.
  expect(choose("ko", unknownAge)).toBe("ja");
});
