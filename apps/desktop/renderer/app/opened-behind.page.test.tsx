/*
 * Clicks two links in a small tree of its own and checks that only the https one leads to the
 * message, after two seconds without loss of focus.
 */
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { Toaster, ToastProvider } from "../design/toast.tsx";
import { LocaleProvider } from "../i18n/provider.tsx";
import { OutsideLink } from "../prose/links.tsx";
import { OpenedBehindTeller } from "./opened-behind.tsx";

test("only of pages that a browser opens, people hear where they are", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  vi.spyOn(document, "hasFocus").mockReturnValue(true);
  // Keeps the browser from following the links. It listens on the window, which a click reaches
  // after the document, so the teller there still sees the event as not prevented. On the document
  // or below, it could silence the teller.
  const stay = (event: Event) => event.preventDefault();
  addEventListener("click", stay);
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  onTestFinished(() => {
    root.unmount();
    removeEventListener("click", stay);
    vi.restoreAllMocks();
    vi.useRealTimers();
  });
  root.render(
    <LocaleProvider locale="en" onLocaleChange={() => undefined}>
      <ToastProvider>
        <OpenedBehindTeller />
        <OutsideLink address="http://example.org">unsecured</OutsideLink>
        <OutsideLink address="https://example.org">page</OutsideLink>
        <Toaster />
      </ToastProvider>
    </LocaleProvider>,
  );
  const told = page.getByText(/opens in your browser/);
  // An http link starts no timer, so the same wait must bring nothing.
  await page.getByText("unsecured").click();
  vi.advanceTimersByTime(2000);
  await expect.element(told).not.toBeInTheDocument();
  await page.getByText("page").click();
  vi.advanceTimersByTime(2000);
  await expect.element(told).toBeVisible();
});
