/*
 * Runs the application in a browser against a double of the core, and follows an update from its
 * notice to the restart, and from a download to its failure. Each test starts with empty storage
 * and version 1.1.0 downloaded. The tests then move the clock, change the double's answers or emit
 * updater events, and look at the screen and at the commands the core was sent.
 */
import type { UpdateState } from "@orvane/protocol/records/updates";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

const HOUR = 3_600_000;
/**
 * The starting point for all tests. `tell` lays its fields over this one, not over what was told
 * last, so each event must name everything that differs.
 */
const downloaded: UpdateState = {
  channel: "stable",
  current_version: "1.0.0",
  status: "downloaded",
  available_version: "1.1.0",
  download_percent: 100,
  release_notes: { en: ["Faster lists"], "zh-CN": ["更快"] },
  error_message: null,
  feed_expired: false,
  has_feed: true,
};

let core: CoreDouble;
// The application is shown last, because its first render already reads the clock, the stored
// reminder and the update state.
beforeEach(async () => {
  localStorage.clear();
  await page.viewport(1320, 840);
  // Only `Date` is faked. Timers stay real, so the short wait below still ends by itself, while
  // the date stands still until a test moves it.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.UTC(2026, 2, 2) });
  core = orchardCore();
  core.answers["system.getUpdateState"] = downloaded;
  showApplication(core);
});
afterEach(() => void vi.useRealTimers());

const card = page.getByText("Orvane 1.1.0 is ready");
/** Hours later the user comes back to the window. */
const comeBackAfter = (hours: number) => {
  vi.setSystemTime(Date.now() + hours * HOUR);
  window.dispatchEvent(new Event("focus"));
};

test("A notice that was put off comes back after a day, and warns after three", async () => {
  await expect.element(page.getByText("Faster lists")).toBeVisible();
  const later = page.getByRole("button", { name: "Later" });
  const messageBox = page
    .getByRole("textbox", { name: /^Reply/ })
    .element()
    .getBoundingClientRect();
  expect(later.element().getBoundingClientRect().bottom).toBeLessThan(messageBox.top);
  await later.click();
  await expect.element(card).not.toBeInTheDocument();
  comeBackAfter(23.9);
  // The card is already gone here, so a check for its absence would pass at once. The wait gives a
  // card that comes back too early time to appear.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(card.query()).toBeNull();
  // Makes exactly 24 hours since the put-off, and the limit itself counts as run out.
  comeBackAfter(0.1);
  await expect.element(card).toBeVisible();
  // 24 and 48 hours make 72 since the first sight, where the update begins to count as stale.
  comeBackAfter(48);
  await expect.element(page.getByText(/has been ready for a few days/)).toBeVisible();
});

test("The restart is asked for once, and its failure shows", async () => {
  core.answers["system.installUpdate"] = {
    ok: false,
    error: { code: "UPDATE_INSTALL_UNAVAILABLE" },
  };
  await page.getByRole("button", { name: "Update now" }).click();
  await page.getByRole("button", { name: "Restart & Update" }).click();
  expect(core.called("system.installUpdate")).toEqual([{}]);
  await expect.element(page.getByText(/Something went wrong/)).toBeVisible();
  await page.getByRole("button", { name: "Restart later" }).click();
  // "Update now" has put the version off, so closing the dialog doesn't bring the card back.
  expect(card.query()).toBeNull();
});

test("The rail tells how far a download is, and leads to what failed", async () => {
  const tell = (fields: Partial<UpdateState>) =>
    core.emit("updater", "update_state_changed", { ...downloaded, ...fields });
  await expect.element(card).toBeVisible();
  tell({ status: "available" });
  await expect.element(page.getByRole("button", { name: /update… 0%/ })).toBeVisible();
  // 41.6 is rounded to 42 for the label.
  tell({ status: "downloading", download_percent: 41.6 });
  await expect
    .element(page.getByRole("button", { name: "Downloading update… 42%" }))
    .toHaveAttribute("aria-busy", "true");
  expect(card.query()).toBeNull();
  tell({ status: "error", error_message: "No space left" });
  core.answers["system.checkForUpdate"] = null;
  await page.getByRole("button", { name: "Update failed. Click to try again." }).click();
  await expect.element(page.getByText("No space left")).toBeVisible();
  await page.getByRole("button", { name: "Try Again" }).click();
  expect(core.called("system.checkForUpdate")).toEqual([{ manual: true }]);
  tell({ status: "checking" });
  await expect.element(page.getByText("Checking for updates…")).toBeVisible();
  // The dialog is still open from the retry, and must drop the version and its notes once there is
  // no update.
  tell({ status: "idle", available_version: null, release_notes: null });
  await expect.element(page.getByText("Orvane is up to date.")).toBeVisible();
  expect(
    page
      .getByRole("dialog")
      .getByText(/is available|What's new/)
      .query(),
  ).toBeNull();
});
