/*
 * Runs the whole application in a browser against a core double and walks through the settings
 * dialog as a user would. A test puts answers under the names of core methods, acts on the page,
 * then checks what is shown and which calls the double took down. Where timing matters,
 * `core.hold` keeps back the answers to one method until the function it returns is called, so a
 * test can act in between. `core.emit` plays the part of news arriving from outside, such as a
 * changed shell or a navigation. An answer has to be in place before the step that makes the page
 * ask for it.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore, orchardShell } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

/**
 * Replaced before each test, so an answer or a recorded call from one test can't reach the next.
 */
let core: CoreDouble;
beforeEach(async () => {
  await page.viewport(1320, 840);
  core = orchardCore();
  // Set before the application is shown, because it may ask as soon as it renders. Merging keeps
  // the other answers that the double already has.
  Object.assign(core.answers, {
    "settings.getLanguage": { preference: "system", locale: "en", launch_locale: "en" },
    "settings.setAppearance": null,
    "system.getQuickAskShortcut": { keys: "Mod+Shift+Space", enabled: true, conflict: false },
    "system.getUpdateState": { status: "idle", current_version: "1.0.0" },
  });
  showApplication(core);
  // Settings are reached through the account menu, so every test starts inside the dialog with the
  // profile in view.
  await page.getByRole("button", { name: /ada@example.com/ }).click();
  await page.getByRole("menuitem", { name: "Account settings" }).click();
});

test("A new name is saved trimmed once it differs, and what is typed meanwhile stays", async () => {
  const name = page.getByRole("textbox", { name: "Name" });
  const save = page.getByRole("button", { name: "Save" });
  // Trimmed, this is the name the account already has, so there is nothing to save although the
  // text differs.
  await name.fill(" Ada ");
  await expect.element(save).toBeDisabled();
  await name.fill(" Ada Moreno ");
  // Held before Enter is pressed, so that the two letters typed after it fall into the time when
  // the request is still under way. The request must carry "Ada Moreno", while the field goes on
  // to " Ada Moreno II" and isn't reset by the answer.
  const release = core.hold("api.request");
  await userEvent.keyboard("{Enter}II");
  release();
  await vi.waitFor(() =>
    expect(core.changes()).toMatchObject([
      { method: "PATCH", path: "/api/app/me", body: { name: "Ada Moreno", image: "" } },
    ]),
  );
  await expect.element(page.getByText("Saved")).toBeVisible();
  await expect.element(name).toHaveValue(" Ada Moreno II");
  // The shell now reports what the field holds once trimmed, so Save has to go quiet without the
  // field losing its leading space.
  const identity = { ...orchardShell.identity, name: "Ada Moreno II" };
  core.emit("shell", "shell_updated", { ...orchardShell, identity });
  await expect.element(save).toBeDisabled();
  // Typed without another click: it only lands at the end if the update left focus and caret where
  // they were.
  await userEvent.keyboard("I");
  await expect.element(name).toHaveValue(" Ada Moreno III");
});

test.each(["browsers", "from-another-version"])(
  "At a service, a link to a page that it lacks (%s) leads to the profile",
  async (tab) => {
    const identity = { ...orchardShell.identity, at_service: true };
    core.emit("shell", "shell_updated", { ...orchardShell, identity });
    // Goes to another tab first. The profile is already open from the setup, so without this
    // detour the last check would pass even if the second navigation did nothing.
    core.emit("navigation", "navigate_to", { workspaceId: "", settingsTab: "preferences" });
    await expect.element(page.getByText("Appearance", { exact: true })).toBeVisible();
    core.emit("navigation", "navigate_to", { workspaceId: "", settingsTab: tab });
    await expect.element(page.getByRole("textbox", { name: "Name" })).toBeVisible();
  },
);

test("A theme that can't be kept gives way to the one that holds", async () => {
  await page.getByRole("button", { name: "Preferences" }).click();
  const choose = async (theme: string) => {
    await page.getByRole("button", { name: theme, exact: true }).click();
  };
  const isDark = () => document.documentElement.classList.contains("dark");
  // The choice is refused, so the page has to show a message and also drop the dark class again.
  core.answers["settings.setAppearance"] = coreFailure("internal", "internal", "No room");
  await choose("Dark");
  await expect.element(page.getByText("Something went wrong. Try again.")).toBeVisible();
  await vi.waitFor(() => expect(isDark()).toBe(false));
  // The same click now succeeds, which shows that the refusal didn't leave the choice stuck.
  core.answers["settings.setAppearance"] = null;
  await choose("Dark");
  await vi.waitFor(() => expect(isDark()).toBe(true));
});

test("In a small window nothing that is looked for pushes the page out of the dialog", async () => {
  await page.viewport(480, 320);
  const dialog = page.getByRole("dialog").element();
  const title = page.getByRole("heading", { name: "Orchard", exact: true }).element();
  // `scrollIntoView` moves every scrollable ancestor, even one whose overflow is hidden, so it can
  // shift the dialog itself if the content is wider than the dialog.
  title.scrollIntoView();
  expect([dialog.scrollLeft, dialog.scrollTop]).toEqual([0, 0]);
  // Proves that scrolling was needed and that the navigation took it up. Without this the two
  // zeros above could just mean that everything fitted.
  expect(title.closest("nav")!.scrollLeft).toBeGreaterThan(0);
});

test("A shortcut for everywhere is recorded, unless something speaks against it", async () => {
  await page.getByRole("button", { name: "Preferences" }).click();
  const recorder = page.getByRole("button", { name: /Quick Ask shortcut/ });
  await recorder.click();
  // This one is turned down by the page itself: the list of calls checked further down holds only
  // the next combination.
  await userEvent.keyboard("{Control>}k{/Control}");
  await expect.element(page.getByRole("alert")).toHaveTextContent(/Ctrl\+K is a common shortcut/);
  core.answers["system.setQuickAskShortcut"] = coreFailure("conflict", "SHORTCUT_TAKEN", "Taken");
  // The recorder is still listening after the first refusal, so no second click on it is needed.
  await userEvent.keyboard("{Control>}{Alt>}j{/Alt}{/Control}");
  await expect.element(page.getByRole("alert")).toHaveTextContent(/is used by another app/);
  // Control is sent as `Mod`, and the order is that of the notation, not of the keys pressed:
  // Control, Alt, J becomes "Alt+Mod+J".
  expect(core.called("system.setQuickAskShortcut")).toEqual([{ keys: "Alt+Mod+J" }]);
  // Escape must end the recording alone. The settings dialog stays open, and the button returns to
  // the shortcut that still holds.
  await userEvent.keyboard("{Escape}");
  await expect.element(recorder).toHaveTextContent("Ctrl+Shift+Space");
  await expect.element(page.getByRole("dialog")).toBeVisible();

  // A failure with another code gets its own message, and again the old shortcut has to come back.
  core.answers["system.setQuickAskShortcut"] = coreFailure("internal", "disk_full", "No room");
  await recorder.click();
  await userEvent.keyboard("{Control>}{Alt>}j{/Alt}{/Control}");
  await expect.element(page.getByText(/The disk is full/)).toBeVisible();
  await expect.element(recorder).toHaveTextContent("Ctrl+Shift+Space");

  // Where a desktop takes its time, a second click is about what the first one chose.
  core.answers["system.setQuickAskShortcut"] = {};
  // With the first answer held, the switch must already show off, so that the second click means
  // on. Both wishes then reach the core in the order of the clicks.
  const release = core.hold("system.setQuickAskShortcut");
  const isOn = page.getByRole("switch", { name: "Turn on the Quick Ask shortcut" });
  await isOn.click();
  await expect.element(isOn).not.toBeChecked();
  await isOn.click();
  release();
  // `slice(-2)` leaves out the two earlier calls, which tried to set keys.
  await vi.waitFor(() =>
    expect(core.called("system.setQuickAskShortcut").slice(-2)).toEqual([
      { enabled: false },
      { enabled: true },
    ]),
  );

  // Whoever says no to the desktop's question sees that it holds.
  const off = { keys: "Mod+Shift+Space", enabled: false, conflict: false };
  // Reading and setting both answer "off", so the outcome is the same whichever of the two the
  // page goes by.
  core.answers["system.getQuickAskShortcut"] = off;
  core.answers["system.setQuickAskShortcut"] = off;
  // The switch stands at on here, so the first click turns it off and the second asks for on,
  // which the answer denies.
  await isOn.click();
  await isOn.click();
  await expect.element(isOn).not.toBeChecked();
});

test("The workspace can't be left behind by mistake", async () => {
  await page.getByRole("button", { name: "General" }).click();
  await page.getByRole("button", { name: "Delete space" }).click();
  const question = page.getByRole("dialog", { name: "Delete Orchard?" });
  await question.getByRole("button", { name: "Cancel" }).click();
  await expect.element(question).not.toBeInTheDocument();
  expect(core.changes()).toEqual([]);
  // Only the deletion fails. Other requests get an empty object, so that the page around the
  // question keeps working.
  core.answers["api.request"] = ({ method }: { readonly method: string }) =>
    method === "DELETE" ? coreFailure("internal", "broken", "Broken") : {};
  await page.getByRole("button", { name: "Delete space" }).click();
  // Looked up inside the question, because the page behind it has a button of the same name.
  await question.getByRole("button", { name: "Delete space" }).click();
  // Waits until the request has gone out. Checked earlier, the question would be visible simply
  // because nothing had happened yet.
  await vi.waitFor(() => expect(core.changes()).toHaveLength(1));
  await expect.element(question).toBeVisible();
});

test("What was begun for one space is neither saved nor asked for the next", async () => {
  const go = (workspaceId: string) => core.emit("navigation", "navigate_to", { workspaceId });
  await page.getByRole("button", { name: "General" }).click();
  await page.getByRole("button", { name: "Edit space" }).click();
  const form = page.getByRole("dialog", { name: "Edit space" });
  await expect.element(form.getByRole("textbox", { name: "Name" })).toHaveValue("Orchard");
  go("w2");
  // The next space has to be on screen before the absence of the form says anything.
  await expect.element(page.getByRole("heading", { name: "Mill" }).first()).toBeVisible();
  await expect.element(form).not.toBeInTheDocument();
  await page.getByRole("button", { name: "Delete space" }).click();
  // Matches the question whatever space it names. After the move back, a question that stayed open
  // and merely changed its name would still be found, and the test would fail.
  const question = page.getByRole("dialog", { name: /^Delete .*\?$/ });
  await expect.element(question).toBeVisible();
  go("w1");
  await expect.element(question).not.toBeInTheDocument();
});

test("A name that a colleague gives the space meanwhile is not taken back", async () => {
  await page.getByRole("button", { name: "General" }).click();
  await page.getByRole("button", { name: "Edit space" }).click();
  // The form is open but untouched when the name changes. Had it kept "Orchard" as an edit, Save
  // would be enabled and would overwrite "Garden".
  const workspaces = orchardShell.workspaces.map((one) => ({ ...one, name: "Garden" }));
  core.emit("shell", "shell_updated", { ...orchardShell, workspaces });
  await expect.element(page.getByText("Garden").first()).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Save" })).toBeDisabled();
});

test("A role that is taken back before it was given is taken back", async () => {
  // A plain member, since an owner's row shows a badge in place of the role choice.
  const bo = { user_id: "u2", name: "Bo", email: "", image: null, role: "member", created_at: 0 };
  core.answers["members.get"] = { members: [bo] };
  // Tells the page that the members changed, so that it takes up the answer set just above.
  core.emit("members:w1", "members_changed");
  // One object with the fields of several responses, as the members page sends more than one kind
  // of request through this method.
  core.answers["api.request"] = { members: [], invites: [], joins: [], can: {}, period_end: "" };
  await page.getByRole("button", { name: "Members & invites" }).click();
  const role = page.getByRole("combobox", { name: "Role" });
  // Keeps the first change unanswered while the second is chosen. The record still says "member"
  // at that point, so comparing the second choice with the record alone would drop it and leave Bo
  // an admin.
  const release = core.hold("api.request");
  for (const wanted of ["Admin", "Member"]) {
    await role.click();
    await page.getByRole("option", { name: wanted, exact: true }).click();
    await expect.element(role).toHaveTextContent(wanted);
  }
  release();
  await vi.waitFor(() =>
    expect(core.changes()).toMatchObject([
      { body: { role: "admin" } },
      { body: { role: "member" } },
    ]),
  );
});

test("While a link is made, nothing else can be chosen than what it will allow", async () => {
  const invite = { id: "i1", code: "fresh", max_uses: 10, used_count: 0, expires_at: null };
  core.answers["api.request"] = ({ method }: { readonly method: string }) =>
    method === "POST" ? { invite } : { invites: [], groups: [] };
  await page.getByRole("button", { name: "Members & invites" }).click();
  await page.getByRole("button", { name: "New invite link" }).click();
  const dialog = page.getByRole("dialog", { name: "Invite people" });
  const people = dialog.getByRole("combobox", { name: "People who can join" });
  // The dialog has to be loaded before requests are held, or its own loading would be held as
  // well.
  await expect.element(people).toBeVisible();
  const release = core.hold("api.request");
  await dialog.getByRole("button", { name: "Copy invite link" }).click();
  // `inert` on an ancestor takes the choices out of reach of mouse and keyboard, so they can't
  // drift from the link being made. It must go again once the answer is in.
  await vi.waitFor(() => expect(people.element().closest("[inert]")).not.toBeNull());
  release();
  await vi.waitFor(() => expect(people.element().closest("[inert]")).toBeNull());
  await expect.element(people).toHaveTextContent("10 people");
  await expect.element(dialog.getByRole("textbox", { name: "Invite links" })).toBeVisible();
});

test("An invite link that lets nobody in any more says so, and isn't handed out", async () => {
  const link = { role: "member", created_by_name: "Ada", group_name: null, used_count: 2 };
  const open = { ...link, id: "i1", code: "open", max_uses: 3, expires_at: null };
  // One invite for each case: 2 of 3 uses is still open, 2 of 2 is full, an expiry one millisecond
  // ago is past, and an empty code gives no link to copy.
  const invites = [
    open,
    { ...open, id: "i2", code: "full", max_uses: 2 },
    { ...open, id: "i3", code: "late", expires_at: Date.now() - 1 },
    // It leads into a group that the reader isn't in.
    { ...open, id: "i4", code: "" },
  ];
  core.answers["api.request"] = ({ path }: { readonly path: string }) =>
    path.endsWith("/invites") ? { invites } : {};
  await page.getByRole("button", { name: "Members & invites" }).click();
  await expect.element(page.getByText("This invitation has expired.")).toBeVisible();
  await expect.element(page.getByText(/As many people as this invitation allows/)).toBeVisible();
  await expect.element(page.getByText("/join/…")).toBeVisible();
  // `all()` doesn't wait, which is why the texts of the refused rows are awaited first. The one
  // button left belongs to the open link.
  expect(page.getByRole("button", { name: "Copy invite link" }).all()).toHaveLength(1);
});

test("What somebody who left had planned can be read, and deleted", async () => {
  // No owner name stands for an account that is gone, and the cron expression `0 9 * * 1` must be
  // read out as Monday at 9:00.
  const left = {
    id: "t1",
    agent_callsign: "Fern",
    owner_name: null,
    schedule: "0 9 * * 1",
    prompt: "Count the apples",
  };
  core.answers["api.request"] = ({ path }: { readonly path: string }) =>
    path.startsWith("/api/app/scheduled-tasks") ? { tasks: [left] } : {};
  await page.getByRole("button", { name: "General" }).click();
  const task = page.getByRole("listitem").filter({ hasText: "Count the apples" });
  await expect
    .element(task)
    .toHaveTextContent("Fern · was a deleted account's · Every Monday at 9:00");
  await task.getByRole("button", { name: "Delete" }).click();
  const question = page.getByRole("dialog", { name: "Delete this task?" });
  await question.getByRole("button", { name: "Delete" }).click();
  await expect.element(question).not.toBeInTheDocument();
  expect(core.changes()).toMatchObject([{ method: "DELETE", path: "/api/app/scheduled-tasks/t1" }]);
});

test("What a model cost stands under the name that people chose it by", async () => {
  const ada = { user_id: "u1", name: "Ada", email: "ada@example.com", used: "5", limit: null };
  // Amounts are strings in millionths of what is displayed: "-15000" appears as −0.015, with a
  // true minus sign.
  const use = {
    kind: "usage",
    description: "",
    amount: "-15000",
    measured: "15000",
    balance_after: "0",
  };
  const at = { created_at: "2026-03-02T08:00:00Z", session_id: null };
  const agent = { name: "Fern", avatar: null };
  // Both ids occur in the ledger, but only the first is in the list of models. The second
  // therefore has to show its bare id.
  const ids = ["127.0.0.1:8080/small", "127.0.0.1:8080/gone"];
  const answers: Readonly<Record<string, object>> = {
    "/api/app/models": { models: [{ id: ids[0], name: "Small", reasoning: false }] },
    "/api/app/billing/ledger": {
      entries: ids.map((id) => ({ ...use, ...at, agent, id, model_id: id })),
      next_cursor: null,
      can: { view_workspace_usage: true },
    },
    "/api/app/billing/members": {
      period_end: "2026-04-01T00:00:00Z",
      can: { manage_limits: true },
      members: [{ ...ada, role: "owner" }],
    },
  };
  core.answers["api.request"] = ({ path }: { readonly path: string }) => answers[path] ?? {};
  await page.getByRole("button", { name: "General" }).click();
  await page.getByRole("button", { name: "View credit usage" }).click();
  await expect.element(page.getByText("Fern · Small", { exact: true })).toBeVisible();
  await expect.element(page.getByText(`Fern · ${ids[1]}`, { exact: true })).toBeVisible();
  await expect.element(page.getByText("−0.015").first()).toBeVisible();
  // Nobody is there whose use could be limited.
  await expect.element(page.getByText("Member usage this period")).toBeVisible();
  // Limits may be managed here, yet the only member is the owner, so no button is offered.
  // `query()` doesn't wait, hence the heading is awaited first.
  expect(page.getByRole("button", { name: "Set limits" }).query()).toBeNull();
});
