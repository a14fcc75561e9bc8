/*
 * Puts questions on the page and checks who can answer them: a click counts only when the question
 * has been in sight, and no letter typed, for half a second, and the focus starts on the question
 * instead of its first button while somebody may be writing. The tests share one document and the
 * module's time of the last letter, so dialogs are removed after each test, and tests with a faked
 * clock reset that time.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { showDialog } from "./dialogs.ts";
import type { Layer } from "./layer.ts";

const layer = { add: (child: HTMLElement) => document.body.append(child) } as Layer;
afterEach(() => {
  for (const dialog of document.querySelectorAll("dialog")) dialog.remove();
});

/**
 * The browser stamps events by its own clock, which fake timers don't move. An own property hides
 * that stamp, so that events and performance.now() can be compared.
 */
const at = <Kind extends Event>(event: Kind, value = performance.now()) =>
  Object.defineProperty(event, "timeStamp", { value });
const write = (key: KeyboardEventInit, time?: number) =>
  dispatchEvent(at(new KeyboardEvent("keydown", key), time));
/** By the page's own clock, letters of a test may be of the future. */
const forgetLetters = () => void write({ key: "a" }, Number.NEGATIVE_INFINITY);

test("who listens hears the whole question before they can say yes, also with two of them", async () => {
  const ask = (message: string, detail: string) => {
    const options = { message, detail, buttons: ["Yes", "No"] };
    showDialog(layer, options, () => undefined);
    const dialog = page.getByRole("dialog", { name: message, includeHidden: true });
    return expect.element(dialog).toHaveAccessibleDescription(`${message} ${detail}`);
  };
  await ask("Connect this computer?", "Agents can run programs on it.");
  // The first dialog still stands. Without an id of its own, this question would be described by
  // the words of the first.
  await ask("Quit?", "Two answers are on their way.");
});

test("nobody says yes to what they had no time to read", async () => {
  const field = document.body.appendChild(document.createElement("textarea"));
  onTestFinished(() => field.remove());
  field.focus();
  vi.useFakeTimers({ toFake: ["setTimeout", "performance", "requestAnimationFrame"] });
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(forgetLetters);
  const press = () => yes()?.dispatchEvent(at(new MouseEvent("click")));
  const yes = () => [...document.querySelectorAll("button")].find((one) => one.matches(":focus"));

  const answers: number[] = [];
  // An input method has taken it.
  write({ key: "Process", keyCode: 229 });
  const options = { message: "Sure?", buttons: ["Yes", "No"] };
  showDialog(layer, options, ({ button }) => answers.push(button));
  expect(document.activeElement, "who writes isn't interrupted").toBe(field);
  // Counted from the letter, the question comes at 500 ms and is in sight two frames later. At 600
  // that is less than 100 ms ago, too short for a click to count.
  vi.advanceTimersByTime(600);
  expect(yes()?.textContent).toBe("Yes");
  press();
  vi.advanceTimersByTime(600);
  expect(document.querySelector(".heard")?.textContent).toBe("Sure? Yes");
  // At 1200 ms the question has been seen for long enough, but this letter starts the wait anew: a
  // click at once is 0 ms after it, the one at 1800 is 600.
  write({ key: "a" });
  press();
  expect(answers).toEqual([]);
  vi.advanceTimersByTime(600);
  press();
  expect(answers).toEqual([0]);
});

test("an Enter for what is being written says yes to no question that came over it", async () => {
  const answers: number[] = [];
  const options = { message: "Sure?", buttons: ["Yes", "No"] };
  const ask = () => showDialog(layer, options, ({ button }) => answers.push(button));
  const focused = () => document.activeElement?.textContent;
  const field = document.body.appendChild(document.createElement("textarea"));
  onTestFinished(() => field.remove());
  field.value = "I'll be there";
  field.focus();
  ask();
  expect(focused()).toBe("Sure?");
  await userEvent.keyboard("{Tab}");
  expect(focused()).toBe("Yes");
  await userEvent.keyboard("{Escape}");
  // Escape answers with the last button, here index 1.
  expect(answers).toEqual([1]);

  field.value = "";
  // The field is empty now, so only the window's missing focus keeps Yes from getting it.
  const inAnotherWindow = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  onTestFinished(() => inAnotherWindow.mockRestore());
  field.focus();
  ask();
  expect(focused()).toBe("Sure?");
  await userEvent.keyboard("{Escape}");
  inAnotherWindow.mockRestore();

  field.focus();
  ask();
  expect(focused()).toBe("Yes");
  await userEvent.keyboard("so");
  expect(focused()).toBe("Sure?");
});

test("letters leave somebody at the button that they have chosen by Tab", () => {
  vi.useFakeTimers({ toFake: ["performance", "requestAnimationFrame"] });
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(forgetLetters);
  const options = { message: "Sure?", buttons: ["Yes", "No"] };
  showDialog(layer, options, () => undefined);
  const no = [...document.querySelectorAll("button")].find((one) => one.textContent === "No");
  const focusedAfter = (key: KeyboardEventInit) => {
    // A dispatched Tab moves no focus, so the button gets it here.
    no?.focus();
    no?.dispatchEvent(at(new KeyboardEvent("keydown", { ...key, bubbles: true })));
    return document.activeElement?.textContent;
  };
  expect(focusedAfter({ key: "c", ctrlKey: true })).toBe("No");
  expect(focusedAfter({ key: "a" })).toBe("Sure?");
  vi.advanceTimersByTime(600);
  // This Tab comes over 500 ms after both the letter and the sight of the question, so it counts
  // as a choice.
  focusedAfter({ key: "Tab" });
  expect(focusedAfter({ key: "a" })).toBe("No");
});

test.each([
  ["closes a notice", ["OK"], "OK"],
  ["answers no question", ["Yes", "No"], "Sure?"],
])("an Enter of somebody who was in a file %s", (_what, buttons, focused) => {
  const file = document.body.appendChild(document.createElement("iframe"));
  onTestFinished(() => file.remove());
  // What is written in a frame can't be known: with two buttons the question gets the focus, with
  // one its OK.
  file.focus();
  const options = { message: "Sure?", buttons };
  showDialog(layer, options, () => undefined);
  expect(document.activeElement?.textContent).toBe(focused);
});
