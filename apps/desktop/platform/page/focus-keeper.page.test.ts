import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { FocusKeeper } from "./focus-keeper.ts";

test("a frame that takes the focus gives it back, and is stopped when it goes on", async () => {
  const message = document.createElement("textarea");
  const frame = document.createElement("iframe");
  frame.srcdoc = "<input>";
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
  document.body.append(message, frame);
  await loaded;
  const stopped = vi.fn();
  const keeper = new FocusKeeper(stopped);
  const take = () => frame.contentDocument!.querySelector("input")!.focus();
  message.focus();
  // It completes a name there, say, and leads nowhere.
  message.addEventListener("keydown", (event) => event.preventDefault());
  await userEvent.keyboard("{Tab}");
  for (let tries = 1; tries <= 3; tries += 1) {
    expect(stopped).not.toHaveBeenCalled();
    take();
    expect(document.activeElement).toBe(frame);
    await vi.waitFor(() => expect(document.activeElement).toBe(message));
  }
  expect(stopped).toHaveBeenCalledExactlyOnceWith(frame);

  // Screen readers go there by themselves, but not while somebody types.
  const button = document.createElement("button");
  document.body.append(button);
  keeper.trust(frame);
  take();
  await vi.waitFor(() => expect(document.activeElement).toBe(message));
  button.focus();
  take();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(document.activeElement).toBe(frame);
  button.remove();
  message.focus();

  // Whoever was sent there stays.
  keeper.give(frame);
  take();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(document.activeElement).toBe(frame);
  frame.remove();
  message.remove();
});
