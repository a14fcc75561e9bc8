/*
 * Runs two WaitingWords over one shared store and one slow draft, as two windows would, to see
 * that the lock on a draft keeps their changes apart.
 */
import { expect, test, vi } from "vitest";
import type { OwnTexts } from "../../data/typed-texts.ts";
import { type DraftContent, emptyContent } from "./draft-content.ts";
import { WaitingWords } from "./waiting-words.ts";

test("What two windows type ahead for one conversation is in its draft, each once", async () => {
  const kept = new Map<string, object>();
  const texts: OwnTexts = {
    read: (place) => kept.get(place) ?? {},
    // Keeping a value without words drops the piece, so an empty map means that nothing waits.
    keep: (place, value) => void ("words" in value ? kept.set(place, value) : kept.delete(place)),
    places: (beginning) => [...kept.keys()].filter((place) => place.startsWith(beginning)),
    flush: async () => undefined,
    isKept: async (place) => kept.has(place),
  };
  let draft = { ...emptyContent, text: "Hello" };
  const drafts = {
    change: async (_place: object, step: (before: DraftContent) => DraftContent) => {
      // Read before the pause and written after it, so changes that overlap would lose words.
      const before = draft;
      await new Promise((resolve) => setTimeout(resolve, 20));
      draft = step(before);
      return true;
    },
  };
  const open = () => new WaitingWords({ texts, drafts, isShown: async () => undefined });
  const place = { workspaceId: "w1", convStreamId: "session:s1" };
  open().add(place, ", Ivy");
  // This one finds ", Ivy" in the store when it is built, and queues it before "!". Once it gets
  // the lock that piece is gone, so it adds only its own.
  open().add(place, "!");
  await vi.waitFor(() => expect(kept.size).toBe(0), 10_000);
  expect(draft.text).toBe("Hello, Ivy!");
});
