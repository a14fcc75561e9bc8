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
  onTestFinished(takeOver(async () => "session:1"));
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
});
