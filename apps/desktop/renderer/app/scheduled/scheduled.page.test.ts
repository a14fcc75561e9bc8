/*
 * Drives the scheduled jobs page in a real browser against a double of the core. The tests set the
 * shared variables for tasks, runs and the answer to changes, and the double reads them at each
 * request, so a new value counts from the next fetch on. A test that alters the list midway
 * therefore assigns first and then emits list_changed. Holding api.request keeps answers back,
 * which makes the states in between visible.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { ScheduledTask, ScheduledTaskRun } from "@orvane/protocol/records/scheduled-tasks";
import { beforeEach, expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

const LIST = "/api/app/scheduled-tasks";

/**
 * A plain job by default: enabled, weekly on Monday at 9:00, without an end. The id doubles as the
 * title, by which card finds it.
 */
function task(id: string, fields: Partial<ScheduledTask> = {}): ScheduledTask {
  return {
    id,
    agent_id: "agent-fern",
    title: id,
    prompt: `Please ${id}`,
    schedule: "0 9 * * 1",
    enabled: true,
    paused_by_admin: false,
    next_run_at: null,
    last_run_at: null,
    last_status: null,
    last_error: null,
    repeat: null,
    run_count: 0,
    ...fields,
  };
}

let core: CoreDouble;
/**
 * Not reset before each test, because open assigns it.
 */
let tasks: readonly ScheduledTask[] = [];
let runs: readonly ScheduledTaskRun[] = [];
let hasMoreRuns = false;
let change: () => unknown;
beforeEach(async () => {
  await page.viewport(1320, 840);
  runs = [];
  hasMoreRuns = false;
  change = () => ({});
  core = orchardCore();
  // Anything but a GET gets what change returns at that moment, so a test can swap in a failure
  // and later a success.
  core.answers["api.request"] = (call: { readonly method: string; readonly path: string }) => {
    if (call.method !== "GET") return change();
    if (call.path === LIST) return { tasks };
    return call.path.endsWith("/runs") ? { runs, has_more: hasMoreRuns } : {};
  };
});

/**
 * The tasks have to be set before the application shows, as it may fetch from then on. Waiting for
 * Fern's message makes sure that the page is up before the palette is called.
 */
const open = async (...shown: readonly ScheduledTask[]) => {
  tasks = shown;
  showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "command_palette" });
  await page.getByRole("combobox").fill("scheduled jobs");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("heading", { name: "Your scheduled jobs" })).toBeVisible();
};
const card = (name: string) =>
  page.getByRole("listitem").filter({ has: page.getByRole("heading", { name }) });

test("Jobs stand with their agents, also those of an agent that is gone", async () => {
  await open(
    task("water", { agent_id: "gone" }),
    task("prune", { agent_id: "agent-moss", repeat: 5, run_count: 7 }),
    task("sow", { enabled: false, paused_by_admin: true, last_status: "silent" }),
    task("weed", { title: "", paused_by_admin: true, last_status: "error", last_error: "No rake" }),
  );
  const groups = page
    .getByRole("region", { name: "Your scheduled jobs" })
    .getByRole("heading", { level: 2 });
  await expect.element(groups.nth(2)).toBeVisible();
  // The job of "gone" was passed first and still comes last, since its agent isn't in the
  // workspace.
  expect(groups.elements().map(({ textContent }) => textContent)).toEqual(["Fern", "Moss", "gone"]);
  // Five repeats less seven runs would be -2; the card stops at 0.
  await expect.element(card("prune")).toHaveTextContent("Next run: — · 0 left");
  await expect.element(card("sow")).toHaveTextContent(/silent\s*paused by an admin/);
  await expect.element(card("Please weed")).toHaveTextContent(/failed.*No rake/);
  // This job is marked as paused by an admin but is still enabled, so the card mustn't call it
  // paused.
  await expect.element(card("Please weed")).not.toHaveTextContent("paused");
});

test("The switch shows what is wanted until it is refused, then what is", async () => {
  await open(task("water"));
  const toggle = card("water").getByRole("switch", { name: "Enable or disable" });
  // Without the hold the refusal could arrive before the wished state was seen.
  const release = core.hold("api.request");
  change = () => coreFailure("internal", "broken", "Broken");
  await toggle.click();
  await expect.element(toggle).not.toBeChecked();
  release();
  await expect.element(page.getByText("Couldn't update the job")).toBeVisible();
  await expect.element(toggle).toBeChecked();

  change = () => ({});
  await toggle.click();
  await expect.element(toggle).not.toBeChecked();
  // First the service confirms the wish, then it reports the opposite: the wish mustn't outlive
  // its confirmation and cover a later change.
  for (const enabled of [false, true]) {
    tasks = [task("water", { enabled })];
    core.emit(`list:${LIST}`, "list_changed");
    // The switch is already off in the first round, so checking it would pass before the new list
    // came in. The word "paused" appears with the fetched state.
    await (enabled
      ? expect.element(toggle).toBeChecked()
      : expect.element(card("water")).toHaveTextContent("paused"));
  }
});

test("A job of an archived agent says so, and offers nothing that can only fail", async () => {
  await open(task("Report", { enabled: false, agent_archived: true }));
  await expect.element(card("Report").getByText("Archived")).toBeVisible();
  await expect.element(card("Report").getByRole("switch")).toBeDisabled();
  await expect.element(card("Report").getByRole("button", { name: "Run now" })).toBeDisabled();
  // Deleting needs no working agent, so it stays on offer.
  await expect.element(card("Report").getByRole("button", { name: "Delete" })).toBeEnabled();
});

test("A job is gone once the service has deleted it, not before", async () => {
  await open(task("water"));
  await card("water").getByRole("button", { name: "Delete" }).click();
  const question = page.getByRole("dialog", { name: "Delete this job?" });
  // Whoever listens hears the question, and not only a button.
  await expect.element(question).toHaveFocus();
  // Held so that the dialog can be tried while the deletion is on its way: neither Escape nor
  // Cancel may close it then.
  const release = core.hold("api.request");
  await question.getByRole("button", { name: "Delete" }).click();
  await userEvent.keyboard("{Escape}");
  await expect.element(question.getByRole("button", { name: "Cancel" })).toBeDisabled();
  release();
  await expect.element(question).not.toBeInTheDocument();
  // The dialog closes on the answer, but the card leaves with the list. Emptied after the event,
  // the list could still be fetched with the job in it.
  tasks = [];
  core.emit(`list:${LIST}`, "list_changed");
  await expect.element(page.getByText(/You have no scheduled jobs yet/)).toBeVisible();
});

test("The latest runs are shown, all on demand, and each leads to its conversation", async () => {
  // Four runs, newest first, from March 9 back to March 6. The second has neither text nor error,
  // the third has an error alone, and the fourth lies beyond the three shown at first.
  runs = ["**Done**", "", "", "One"].map((preview, index) => ({
    session_id: `run-${index}`,
    preview,
    error: index === 2 ? "model_error" : null,
    created_at: Date.UTC(2026, 2, 9 - index),
  }));
  await open(task("water"));
  await expect
    .element(card("water").getByRole("button", { name: /^No message sent/ }))
    .toBeVisible();
  await expect.element(page.getByRole("button", { name: /^The model call failed/ })).toBeVisible();
  // query looks once and doesn't wait, so it proves something only after the lines above have seen
  // the runs drawn.
  expect(page.getByRole("button", { name: /^One/ }).query()).toBeNull();
  await page.getByRole("button", { name: "Show all 4" }).click();
  await expect.element(page.getByRole("button", { name: /^One/ })).toBeVisible();
  // The preview was "**Done**": the button's name begins without the Markdown signs.
  await page.getByRole("button", { name: /^Done/ }).click();
  await vi.waitFor(() =>
    expect(core.called("conv.open")).toContainEqual(
      expect.objectContaining({ convStreamId: "session:run-0" }),
    ),
  );
});

test("A list of runs that ends before the first of them isn't called whole", async () => {
  // With more runs on the service than were sent, the button says "the latest 4" where it would
  // otherwise say "all 4".
  hasMoreRuns = true;
  runs = [4, 3, 2, 1].map((day) => ({
    session_id: "run",
    preview: `Day ${day}`,
    created_at: Date.UTC(2026, 2, day),
  }));
  await open(task("water"));
  await page.getByRole("button", { name: "Show the latest 4" }).click();
  await expect.element(page.getByRole("button", { name: /^Day 1/ })).toBeVisible();
});

test("A run that is on its way or broke off isn't taken for a whole one", async () => {
  const run = (day: number, fields: Partial<ScheduledTaskRun>) => ({
    session_id: "run",
    preview: "",
    created_at: Date.UTC(2026, 2, day),
    ...fields,
  });
  // The second run has both text and an error, and the card has to show the two together.
  runs = [run(3, { running: true }), run(2, { preview: "Half", error: "model_error" })];
  // Disabled with two of two runs done, which counts as over and not as paused.
  await open(task("water", { enabled: false, repeat: 2, run_count: 2 }));
  await expect.element(card("water").getByRole("button", { name: /^Running/ })).toBeVisible();
  await expect.element(card("water").getByRole("button", { name: /^Half.*failed/ })).toBeVisible();
  // It is over, and nobody paused it.
  expect(card("water").getByText("paused").query()).toBeNull();
});

test("Schedules stand in words", async () => {
  // The last three keep their cron form because simple words would be untrue: 25 doesn't divide
  // 60, so the gaps are uneven; February has no day 30; and a day of the month beside a weekday
  // means either of them in cron.
  const texts = {
    "*/30 * * * *": "Every 30 minutes",
    "0 */6 * * *": "Every 6 hours",
    "15 * * * *": "Every hour",
    "0 */1 * * *": "Every hour",
    "5 9 * * *": "Every day at 9:05",
    "0 9 * * 1-5": "Every weekday at 9:00",
    "0 9 * * 1,4": "Every Monday and Thursday at 9:00",
    "0 8 1 * *": "Monthly on day 1 at 8:00",
    "0 9 L * *": "On the last day of each month at 9:00",
    "30 14 24 12 *": "Every year on December 24 at 14:30",
    "0 9 30 2 *": "0 9 30 2 *",
    "*/25 * * * *": "*/25 * * * *",
    "0 9 1 * 1": "0 9 1 * 1",
  };
  await open(...Object.keys(texts).map((schedule) => task(`Job ${schedule}`, { schedule })));
  for (const [schedule, text] of Object.entries(texts))
    await expect.element(card(`Job ${schedule}`).getByText(text, { exact: true })).toBeVisible();
});

test("What happens once shows its moment, and all times are those of the reader", async () => {
  await cdp().send("Emulation.setTimezoneOverride", { timezoneId: "Europe/Berlin" });
  // Months count from 0, so this is March 5, 8:00 UTC: 9:00 in Berlin, before summer time, and
  // 17:00 in Tokyo.
  const next_run_at = Date.UTC(2026, 2, 5, 8);
  // The first happens once and shows as a moment; the second repeats and shows its schedule in
  // words.
  await open(
    task("call", { schedule: "0 9 5 3 *", run_at: next_run_at, next_run_at, repeat: 1 }),
    task("rest", { schedule: "0 9 * * *", time_zone: "Europe/Berlin", missed_at: next_run_at }),
  );
  await expect
    .element(card("call"))
    .toHaveTextContent(/March 5, 2026 at 09:00.*Mar 5, 2026, 09:00/);
  await expect
    .element(card("rest"))
    .toHaveTextContent(/Every day at 9:00.*Missed: Mar 5, 2026, 09/);
  await cdp().send("Emulation.setTimezoneOverride", { timezoneId: "Asia/Tokyo" });
  // Changing the override raises no event in the page, so a focus event has it look at the zone
  // again.
  window.dispatchEvent(new Event("focus"));
  await expect
    .element(card("call"))
    .toHaveTextContent(/March 5, 2026 at 17:00.*Mar 5, 2026, 17:00/);
  // A repeating job keeps the hour of its own zone and names that zone once the reader's differs.
  // The single moment above was converted instead.
  await expect.element(card("rest")).toHaveTextContent("Every day at 9:00 (Europe/Berlin)");
  expect(core.called("settings.setTimeZone").at(-1)).toEqual({ timeZone: "Asia/Tokyo" });
  // Lifts the override, which would otherwise outlast this test.
  await cdp().send("Emulation.setTimezoneOverride", { timezoneId: "" });
});
