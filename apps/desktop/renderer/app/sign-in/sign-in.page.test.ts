/*
 * These browser tests drive the signed-out application against a double of the core, whose answers
 * they set and whose calls they read back. Most follow one pattern: prepare the core, show the
 * application, act as a user would, then compare the page and the recorded calls. A change in the
 * core takes two steps here, first the new answer to the bootstrap, then the event that makes the
 * page ask for it again. Where a slow answer matters, the core holds a call until the test
 * releases it.
 */
import axe from "axe-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { bootstrap, workspaceAnswers } from "../../dev/workspace-answers.ts";

/**
 * Taken from the signed-in bootstrap, so that fields a test doesn't care about keep plausible
 * values. Tests spread it once more to add a locale, a theme or a waiting invite code.
 */
const signedOut = { ...bootstrap, shell: null, accounts: [], active_account_key: null };

/**
 * Every call makes a double of its own, so changed answers and recorded calls don't pass from one
 * test to the next. The bootstrap stands after the spread because the later key wins over a
 * signed-in one.
 */
function signedOutCore(): CoreDouble {
  return new CoreDouble({
    ...workspaceAnswers(),
    "auth.getBootstrap": signedOut,
    "auth.startBrowserSignIn": {},
    "auth.setPendingInviteCode": null,
    "auth.checkInviteCode": { valid: true },
    "settings.setAppearance": null,
  });
}

test("The button starts the sign-in, and the workbench follows without a reload", async () => {
  const core = signedOutCore();
  showApplication(core);
  await page.getByRole("button", { name: "Sign in with your browser" }).click();
  expect(core.called("auth.startBrowserSignIn")).toEqual([
    { origin: "https://orvane.app", inviteCode: null },
  ]);
  // The answer has to change before the event goes out. The event carries no more than a state, so
  // the page must ask for the shell and the accounts, and in the other order it could read the
  // signed-out answer again.
  core.answers["auth.getBootstrap"] = bootstrap;
  core.emit("auth", "auth_state_changed", { state: "signed_in" });
  await expect.element(page.getByRole("navigation").getByText("Members")).toBeVisible();
});

test("Whoever still looks at this window hears where the page of a link is", async () => {
  const browser = new AbortController();
  // The controller itself serves as the listener's options, since addEventListener reads its
  // signal property. Aborting it therefore removes the listener, which would otherwise stop the
  // clicks of later tests.
  onTestFinished(() => browser.abort());
  // The host opens links elsewhere.
  addEventListener("click", (event) => event.preventDefault(), browser);
  // Whether the test browser has the focus depends on the machine, so the answer is fixed to that
  // of a window still being looked at.
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  onTestFinished(() => hasFocus.mockRestore());
  showApplication(signedOutCore());
  await page.getByRole("link", { name: "Terms of Service" }).click();
  await expect.element(page.getByText(/behind this window/), { timeout: 10_000 }).toBeVisible();
});

test("Where the page doesn't fit, all of it can be scrolled to", async () => {
  await page.viewport(640, 330);
  showApplication(signedOutCore());
  await expect.element(page.getByRole("button", { name: "Language" })).toBeInViewport({ ratio: 1 });
  // The size belongs to the page and not to the test, so later tests get a roomy one again.
  await page.viewport(1320, 840);
});

test("An invite code is checked once the typing rests, and a late answer to an older one is ignored", async () => {
  const core = signedOutCore();
  // With this rule an answer for "bad" that arrives late would show as invalid, unlike the one for
  // "good".
  core.answers["auth.checkInviteCode"] = ({ code }: { code: string }) => ({
    valid: code !== "bad",
  });
  showApplication(core);
  await page.getByRole("button", { name: "Enter an invite code (optional)" }).click();
  const field = page.getByPlaceholder("Enter an invite code");
  await field.fill("b");
  await field.fill("ba");
  // The hold begins before "bad" is typed, so its answer is still outstanding when "good" replaces
  // it.
  const release = core.hold("auth.checkInviteCode");
  await field.fill("bad");
  // A list with this single entry also proves that "b" and "ba", each replaced before the typing
  // rested, were not asked about.
  await vi.waitFor(() => expect(core.called("auth.checkInviteCode")).toEqual([{ code: "bad" }]));
  await field.fill("good");
  release();
  await expect.element(page.getByText("This invite code is valid")).toBeVisible();
  expect(core.called("auth.checkInviteCode")).toEqual([{ code: "bad" }, { code: "good" }]);
  await userEvent.keyboard("{Enter}");
  expect(core.called("auth.startBrowserSignIn")).toMatchObject([{ inviteCode: "good" }]);
});

test("A code has its length, and the link of an invitation its own, letter by letter", async () => {
  showApplication(signedOutCore());
  await page.getByRole("button", { name: "Enter an invite code (optional)" }).click();
  const field = page.getByPlaceholder("Enter an invite code");
  await field.fill("x".repeat(40));
  // Of the 40 letters 32 remain. The link below has 45 and must stay whole, although at its 33rd
  // letter the field holds no more than the beginning of a link.
  await expect.element(field).toHaveValue("x".repeat(32));
  const link = "https://orvane.team.example/app/join/ABCDEFGH";
  await field.clear();
  await userEvent.type(field, link);
  await expect.element(field).toHaveValue(link);
});

test("A link that is typed quickly loses no letter to what the core kept of it", async () => {
  const core = signedOutCore();
  const link = "https://team.example/app/join/ABCDEFGH";
  // Plays a core that has kept a code and says so. The event doesn't carry the code, so the answer
  // is set first.
  const hears = (code: string | null) => {
    core.answers["auth.getBootstrap"] = { ...signedOut, pending_invite_code: code };
    core.emit("auth", "invite_code_changed");
  };
  showApplication(core);
  await page.getByRole("button", { name: "Enter an invite code (optional)" }).click();
  const field = page.getByPlaceholder("Enter an invite code");
  await field.fill(link);
  await field.fill(`${link}JK`);
  // Counting before the event lets the test wait until the page has really read the older link.
  // Without that, the field would pass simply because nothing had happened yet.
  const asked = core.called("auth.getBootstrap").length;
  hears(link);
  await vi.waitFor(() => expect(core.called("auth.getBootstrap").length).toBeGreaterThan(asked));
  await expect.element(page.getByText("This invite code is valid")).toBeVisible();
  await expect.element(field).toHaveValue(`${link}JK`);
  // The first call repeats what the field already holds. The second brings a link that wasn't
  // typed here, and that one has to replace the text.
  hears(`${link}JK`);
  hears("https://other.example/app/join/ABCDEFGH");
  await expect.element(field).toHaveValue("https://other.example/app/join/ABCDEFGH");
});

test("A link arrives whole also from what types faster than the page is drawn", async () => {
  showApplication(signedOutCore());
  await page.getByRole("button", { name: "Enter an invite code (optional)" }).click();
  const field = page.getByPlaceholder("Enter an invite code");
  const link = `https://orvane.team.example/app/join/${"ABCD1234".repeat(4)}`;
  (field.element() as HTMLInputElement).focus();
  // The loop gives the browser no pause between letters, so nothing is drawn until all 69 are in.
  // A field that went back to its last drawn value would lose some.
  for (const letter of link) document.execCommand("insertText", false, letter);
  await expect.element(field).toHaveValue(link);
});

test("An invitation that the browser hands over is to be seen, and its service hears nothing yet", async () => {
  const core = signedOutCore();
  showApplication(core);
  await expect.element(page.getByRole("button", { name: "Enter an invite code" })).toBeVisible();
  const link = "https://team.example/app/join/ABCDEFGH";
  core.answers["auth.getBootstrap"] = { ...signedOut, pending_invite_code: link };
  core.emit("auth", "invite_code_changed");
  const field = page.getByPlaceholder("Enter an invite code");
  await expect.element(field).toHaveValue(link);
  await field.fill(`${link}J`);
  await expect.element(page.getByText("This invite code is valid")).toBeVisible();
  // The link alone caused no check although it stood in the field. The one call belongs to the
  // text with the added J, after a person had changed it.
  expect(core.called("auth.checkInviteCode")).toEqual([{ code: `${link}J` }]);
});

test("The language follows the core, and texts without a translation stay English", async () => {
  const core = signedOutCore();
  showApplication(core);
  await page.getByRole("button", { name: "Language" }).click();
  await page.getByRole("menuitemradio", { name: "日本語" }).click();
  expect(core.called("settings.setAppearance")).toEqual([{ locale: "ja" }]);
  // The click merely sends the setting. The texts change once the core reports the language, so
  // the test has to play that part too.
  core.answers["auth.getBootstrap"] = { ...signedOut, locale: "ja" };
  core.emit("settings", "language_changed", { locale: "ja" });
  await expect.element(page.getByRole("button", { name: "ブラウザでログイン" })).toBeVisible();
  expect(document.documentElement.lang).toBe("ja");
});

test("Without a bridge the page says so", async () => {
  showApplication(signedOutCore());
  // Nothing is drawn yet.
  window.orvane = undefined as never;
  await expect.element(page.getByText("preload_bridge_missing")).toBeVisible();
});

test("A page that fails says so in its language", async () => {
  const core = signedOutCore();
  core.answers["auth.getBootstrap"] = { ...signedOut, locale: "ja" };
  showApplication(core);
  await expect.element(page.getByRole("button", { name: "ブラウザでログイン" })).toBeVisible();
  window.dispatchEvent(new Event("orvane:test-crash"));
  await expect.element(page.getByRole("button", { name: "再読み込み" })).toBeVisible();
});

test("Whoever leaves an account whose page fails loses nothing, and comes back from the sign-in", async () => {
  const core = signedOutCore();
  const remove = showApplication(core);
  await expect.element(page.getByRole("button", { name: "Language" })).toBeVisible();
  const account = { account_key: "k1", origin: "https://team.example", user_id: "u1" };
  // No event announces this answer. The host in the name of the button below can come from nowhere
  // else.
  core.answers["auth.getBootstrap"] = {
    ...signedOut,
    accounts: [account],
    active_account_key: "k1",
  };
  // The page would be loaded anew.
  core.hold("auth.signOut");
  window.dispatchEvent(new Event("orvane:test-crash"));
  const leave = page.getByRole("button", { name: "Sign out of team.example" });
  await leave.click();
  await vi.waitFor(() =>
    expect(core.called("auth.signOut")).toEqual([{ accountKey: "k1", keepsWayBack: true }]),
  );
  // Removing the application and showing it again takes the place of the reload that the held call
  // keeps from happening.
  remove();
  core.answers["auth.getBootstrap"] = {
    ...signedOut,
    left_accounts: [{ ...account, name: "Ann" }],
    signed_out_of: ["https://office.example"],
  };
  core.answers["auth.useAccount"] = null;
  showApplication(core);
  await expect.element(page.getByText(/signed out of office\.example from another/)).toBeVisible();
  await page.getByRole("button", { name: "Continue as Ann (team.example)" }).click();
  expect(core.called("auth.useAccount")).toEqual([{ accountKey: "k1" }]);
});

test.each(["light", "dark"])(
  "Nothing stands in a reader's way, with the %s look",
  async (theme) => {
    const core = signedOutCore();
    core.answers["auth.getBootstrap"] = { ...signedOut, theme };
    showApplication(core);
    await expect.element(page.getByRole("heading", { level: 1 })).toBeVisible();
    await vi.waitFor(() =>
      expect(document.documentElement.classList.contains("dark")).toBe(theme === "dark"),
    );
    // Puts the focus on a control, so that its focused look is examined as well.
    await userEvent.tab();
    // Colours that are still changing are no colours of ours.
    const changes = document.getAnimations().filter((one) => one instanceof CSSTransition);
    await Promise.allSettled(changes.map(({ finished }) => finished));
    const { violations } = await axe.run();
    // Each violation becomes its rule and the HTML concerned, so a failure shows at once what to
    // look for.
    expect(violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html)}`)).toEqual(
      [],
    );
  },
);
