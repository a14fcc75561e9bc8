/*
 * Starts eight decodings together through inTurn and checks the highest count that ran at one
 * time.
 */
import { expect, test } from "vitest";
import { inTurn } from "./decoding-turns.ts";

test("large pictures are decoded one after the other, and small ones at the same time", async () => {
  let atOnce = 0;
  const mostAtOnce = async (pixels: number) => {
    const seen = await Promise.allSettled(
      Array.from({ length: 8 }, (_, at) =>
        inTurn(pixels, async () => {
          atOnce += 1;
          const current = atOnce;
          await Promise.resolve();
          atOnce -= 1;
          // One that is damaged holds up nobody.
          if (at === 2) throw new Error("damaged");
          return current;
        }),
      ),
    );
    return Math.max(...seen.map((each) => (each.status === "fulfilled" ? each.value : 0)));
  };
  // Each picture exceeds the limit of 2 ** 26 and runs only alone; eight of 2 ** 20 come to 2 **
  // 23 and fit.
  expect(await mostAtOnce(2 ** 27)).toBe(1);
  expect(await mostAtOnce(2 ** 20)).toBe(8);
});
