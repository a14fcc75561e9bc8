/*
 * Shows the application with a given billing answer and checks what it says about credits: the
 * reminder when few are left, the alert when none are, and which button goes with it. Balances are
 * in millionths of a credit. `show` sets the first answer and opens the page; `change` replaces
 * the answer and then sends the event upon which the page reads it again.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

/**
 * 500000000 millionths are 500 credits, exactly the most at which the reminder still appears.
 */
const low = { enabled: true, plan: "free", balance: "500000000", depleted: false };

let core: CoreDouble;
beforeEach(async () => {
  localStorage.clear();
  await page.viewport(1320, 840);
  core = orchardCore();
});
// Gives `window.open` back after the test that replaces it.
afterEach(() => void vi.restoreAllMocks());

const show = (billing: object) => {
  core.answers["billing.get"] = billing;
  showApplication(core);
};
/**
 * The answer has to be in place before the event, or the page would read the old one again.
 */
const change = (billing: object) => {
  core.answers["billing.get"] = billing;
  core.emit("billing:w1", "billing_changed");
};

test("The last 500 credits of a free plan are told, and where to get more", async () => {
  const opened = vi.spyOn(window, "open").mockReturnValue(null);
  show(low);
  await expect.element(page.getByText("500 credits left")).toBeVisible();
  // The way to more credits has to remain while the reminder is collapsed, so the next line
  // presses it in that state.
  await page.getByRole("button", { name: "Collapse credit reminder" }).click();
  await page.getByRole("button", { name: "Add credits now" }).click();
  expect(opened.mock.calls).toEqual([
    [
      "https://orvane.app/app/w/w1/pricing?billing_from=low_credits#purchase-options",
      "_blank",
      "noopener,noreferrer",
    ],
  ]);
  // One millionth above 500 credits, and the reminder goes. The balance is a number here and a
  // string elsewhere, and both have to be understood.
  change({ ...low, balance: 500_000_001 });
  const more = page.getByRole("button", { name: "Add credits now" });
  await expect.element(more).not.toBeInTheDocument();
  // 0.999999 credits are told as "<1", and not rounded to 1 or 0.
  change({ ...low, balance: "999999" });
  await expect.element(page.getByText("<1 credits left")).toBeVisible();
});

// The last column is the one button of the alert, or null where it must have none, as when credits
// renew by themselves.
test.each([
  [
    "spent",
    { depleted: true, recovery: "plan", can: { manage_billing: true } },
    "Upgrade your plan",
  ],
  ["spent, for who can't pay", { depleted: true, recovery: "plan" }, "View billing"],
  ["renewing", { depleted: true, renewing: true }, null],
  ["at one's own limit", { member_limit: { reached: true, limit: "5" } }, "View my limit"],
])("Credits %s stop the teammates, and say what helps", async (_name, fields, button) => {
  show({ ...low, ...fields });
  const hint = page.getByRole("alert");
  await expect.element(hint).toBeVisible();
  const buttons = hint.getByRole("button").elements();
  expect(buttons.map(({ textContent }) => textContent?.trim() ?? "")).toEqual(
    button ? [button] : [],
  );
});

test("The last tenth of one's own limit is told, with nothing to buy where models are lent", async () => {
  // The limit is 50 credits, so 5000000 left are 5 credits, the last tenth. With "0" left the
  // limit counts as reached.
  const own = (left: string) => ({ reached: left === "0", limit: "50000000", left });
  // The balance is zero but not `depleted`, so whatever is told here comes from the member's limit
  // and not from the balance.
  const lent = { ...low, plan: "local", balance: "0" };
  show({ ...lent, member_limit: own("5000000") });
  await expect.element(page.getByText("5 credits left")).toBeVisible();
  expect(page.getByRole("button", { name: "Add credits now" }).elements()).toEqual([]);
  change({ ...lent, member_limit: own("0") });
  await expect.element(page.getByRole("alert")).toHaveTextContent("used your monthly credit limit");
  expect(page.getByRole("alert").getByRole("button").elements()).toEqual([]);
  await page.getByRole("button", { name: /ada@example.com/ }).click();
  // Waits until the menu is open. Otherwise the missing "Buy a plan" would prove nothing.
  await expect.element(page.getByRole("menuitem", { name: "Account settings" })).toBeVisible();
  expect(page.getByRole("menuitem", { name: "Buy a plan" }).elements()).toEqual([]);
});
