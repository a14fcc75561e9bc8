import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { handOver, takeOver } from "./typed-for-main.ts";

test("what is typed before the main window has the focus is in the field that it opens there", async () => {
  document.body.innerHTML = `<textarea id="message"></textarea><textarea data-composer="session:1"></textarea>
    <div role="dialog" data-closed><input></div>`;
  const [message, composer] = document.querySelectorAll("textarea");
  const dialog = document.querySelector("[role=dialog]")!;
  const field = dialog.querySelector("input")!;
  field.addEventListener(
    "keydown",
    ({ key }) => key === "Enter" && dialog.setAttribute("data-closed", ""),
  );
  const kept: Record<string, string> = {};
  const keep = (id: string, words: string) => (kept[id] = (kept[id] ?? "") + words);
  onTestFinished(takeOver({ opened: async () => "session:1", keep }));
  // However slow the machine is, neither window gives up before the other has answered.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "performance"] });
  onTestFinished(() => void vi.useRealTimers());

  message!.focus();
  handOver("command_palette", new KeyboardEvent("keydown", { key: "k", ctrlKey: true }));
  // The main window has much to do.
  await userEvent.keyboard("orv");
  await userEvent.keyboard("{Enter}hello{Enter}");
  expect(message!.value).toBe("");
  dialog.removeAttribute("data-closed");
  await vi.waitFor(() => expect(composer!.value).toBe("hello"));
  expect(field.value).toBe("orv");

  // This time, the conversation never shows.
  composer!.remove();
  message!.focus();
  handOver("command_palette", new KeyboardEvent("keydown", { key: "k", ctrlKey: true }));
  await userEvent.keyboard("{Enter}hello");
  dialog.removeAttribute("data-closed");
  await vi.waitFor(async () => {
    vi.advanceTimersByTime(1000);
    expect(kept).toEqual({ "session:1": "hello" });
  });
});
