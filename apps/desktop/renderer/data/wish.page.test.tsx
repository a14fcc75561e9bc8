/*
 * Shows a choice whose save succeeds while the held value stays false, and checks that the chosen
 * value gives way to the held one in the end.
 */
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { useWish } from "./wish.ts";

function Choice() {
  const [shown, choose] = useWish<boolean>(false, async () => true);
  return (
    <button type="button" onClick={() => void choose(true)}>
      {shown ? "on" : "off"}
    </button>
  );
}

test("A choice that a colleague took back before anybody heard of it shows no longer", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const container = document.body.appendChild(document.createElement("div"));
  const root = createRoot(container);
  root.render(<Choice />);
  const shows = (text: string) => vi.waitFor(() => expect(container.textContent).toBe(text));
  await shows("off");
  container.querySelector("button")?.click();
  await shows("on");
  // Ten seconds is past the five for which `useWish` keeps a saved wish.
  vi.advanceTimersByTime(10_000);
  await shows("off");
  root.unmount();
  vi.useRealTimers();
});
