/*
 * Checks the order in which FairTurns serves two people, one of them with two conversations, when
 * one piece runs at a time.
 */
import { expect, test } from "vitest";
import { FairTurns } from "./fair-turns.ts";

test("whoever has much to do keeps others waiting for one piece of it", async () => {
  const turns = new FairTurns(1);
  const done: string[] = [];
  const work = (name: string) =>
    turns.run([name.charAt(0), name.charAt(2)], async () => {
      done.push(name);
      // A piece that fails must still hand on its turn, or b1 and those behind it would wait
      // forever.
      if (name === "a2") throw new Error("It failed");
    });
  // The last two are for another conversation of the same person.
  const all = ["a1", "a2", "a3", "a4", "b1", "b2", "a5x", "a6x"].map(work);
  await Promise.allSettled(all);
  // After a1, the persons alternate while both wait: a2, b1, a5x, b2. Within a, the conversations
  // alternate too, so a5x comes before a3 and a6x before a4.
  expect(done).toEqual(["a1", "a2", "b1", "a5x", "b2", "a3", "a6x", "a4"]);
});
