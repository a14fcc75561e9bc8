/*
 * Walks one wrapper through a failed load and then a successful one, noting which pointer events
 * the word inside hears and when. The two promises are settled by hand, so the test can look at
 * the state while a load is still pending.
 */
import { expect, test, vi } from "vitest";
import { loadForPointer } from "./first-pointer.ts";

test("the first move and click are answered once what finds elements is there", async () => {
  const wrapper = document.createElement("div");
  const word = wrapper.appendChild(document.createElement("span"));
  const tries = [Promise.withResolvers<void>(), Promise.withResolvers<void>()] as const;
  // The running call is already counted, so the first load gets index 0.
  const load = vi.fn(() => tries[load.mock.calls.length - 1]!.promise);
  const onFailure = vi.fn();
  loadForPointer(wrapper, { load, onFailure });
  expect(load).not.toHaveBeenCalled();

  const heard: unknown[] = [];
  for (const type of ["pointermove", "click"] as const)
    word.addEventListener(type, ({ clientX }) => heard.push([type, clientX]));
  const send = (type: string, clientX: number) =>
    word.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true, cancelable: true }));
  send("pointermove", 1);
  send("click", 2);
  // The click was stopped in the capture phase, before it came down to the word.
  expect(heard.splice(0)).toEqual([["pointermove", 1]]);
  const player = wrapper.appendChild(document.createElement("video"));
  const onPlayer = new PointerEvent("click", { bubbles: true, cancelable: true });
  expect(player.dispatchEvent(onPlayer), "a player hears of its click at once").toBe(true);
  // Without it, a click does what it can.
  tries[0].reject(new Error("offline"));
  await expect.poll(() => heard.splice(0)).toEqual([["click", 2]]);
  send("pointermove", 3);
  // After a failure moves no longer load; only a click tries again.
  expect([load.mock.calls.length, onFailure.mock.calls.length]).toEqual([1, 1]);

  send("click", 4);
  expect(heard.splice(0)).toEqual([["pointermove", 3]]);
  tries[1].resolve();
  // On success the latest move is repeated first, then the click that was held back.
  await expect
    .poll(() => heard)
    .toEqual([
      ["pointermove", 3],
      ["click", 4],
    ]);
  send("click", 5);
  expect(heard.at(-1)).toEqual(["click", 5]);
  expect(load).toHaveBeenCalledTimes(2);
});
