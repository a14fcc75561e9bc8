import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { FocusKeeper } from "./focus-keeper.ts";

// It listens for as long as its window is there. A second one would hear no frame, and take each
// for one that hangs.
const stopped = vi.fn();
const keeper = new FocusKeeper(stopped);

/** A frame with a field, which tells of itself as those of the host do. */
async function openFrame(): Promise<HTMLIFrameElement> {
  const frame = document.createElement("iframe");
  frame.srcdoc = `<input><script>
    tell = (word) => parent.postMessage("ORVANE_BRIDGE_KEY " + word, "*");
    word = "asking";
    onfocus = () => word && tell(word);
    onblur = () => tell("left");
  </script>`;
  const loaded = new Promise((resolve) => frame.addEventListener("load", resolve));
  document.body.append(frame);
  await loaded;
  onTestFinished(() => frame.remove());
  return frame;
}

function openField(): HTMLTextAreaElement {
  const field = document.createElement("textarea");
  document.body.append(field);
  onTestFinished(() => field.remove());
  field.focus();
  return field;
}

const focusIn = (frame: HTMLIFrameElement) =>
  frame.contentDocument!.querySelector("input")!.focus();
const rest = () => new Promise((resolve) => setTimeout(resolve, 50));
/** Until the window has heard what its frames have said. */
const hear = () =>
  new Promise((resolve) => {
    addEventListener("message", resolve, { once: true });
    postMessage("heard", "*");
  });
const run = (frame: HTMLIFrameElement, script: string) =>
  (frame.contentWindow as unknown as typeof globalThis).eval(script);

test("a frame that takes the focus gives it back, and is stopped when it goes on", async () => {
  const frame = await openFrame();
  const take = () => focusIn(frame);
  const message = openField();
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
  await rest();
  expect(document.activeElement).toBe(frame);
  button.remove();
  message.focus();

  // Whoever was sent there stays.
  keeper.give(frame);
  take();
  await rest();
  expect(document.activeElement).toBe(frame);
});

test("a frame that was pressed keeps the focus, however late it says so", async () => {
  const frame = await openFrame();
  const message = openField();
  const back = vi.fn();
  message.addEventListener("focus", back);
  // It is busy.
  run(frame, 'word = ""');
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    focusIn(frame);
    vi.advanceTimersByTime(900);
    run(frame, 'tell("pressed"); tell("entered")');
    await hear();
    vi.advanceTimersByTime(900);
  } finally {
    vi.useRealTimers();
  }
  expect(document.activeElement).toBe(frame);
  expect(back).not.toHaveBeenCalled();

  // The browser may bring the next key to the window yet, and the focus to the frame after it.
  message.focus();
  run(frame, 'word = "entered"; tell("pressed")');
  await userEvent.keyboard("x");
  focusIn(frame);
  await rest();
  expect(document.activeElement).toBe(frame);

  // One that never says a word hangs.
  message.focus();
  run(frame, 'word = ""; onblur = null');
  focusIn(frame);
  await vi.waitFor(() => expect(document.activeElement).toBe(message));
  // What was typed meanwhile was for the message, and for nothing that the person does by now.
  const typed = `tell('typed {"key":{"key":"y"}}')`;
  run(frame, typed);
  await vi.waitFor(() => expect(message.value).toBe("xy"));
  const other = openField();
  run(frame, typed);
  await hear();
  expect([message.value, other.value]).toEqual(["xy", ""]);
});

test("a frame may go while its words are on their way", async () => {
  const frame = await openFrame();
  const failed = vi.fn();
  addEventListener("error", failed);
  onTestFinished(() => removeEventListener("error", failed));
  run(frame, 'tell("asking"); tell("pressed")');
  frame.remove();
  await hear();
  expect(failed).not.toHaveBeenCalled();
});

test("a frame that was pressed keeps the focus when the browser drops it, but not when it is left", async () => {
  const frame = await openFrame();
  openField();
  run(frame, "word = 'entered'");
  focusIn(frame);
  await hear();
  expect(document.activeElement).toBe(frame);
  frame.blur();
  await vi.waitFor(() => expect(document.activeElement).toBe(frame));
  keeper.letGo();
  frame.blur();
  await hear();
  await rest();
  expect(document.activeElement).toBe(document.body);
});
