/*
 * Runs the whole application in a browser page against a double of the core, and checks the
 * directory, the pages opened from it and the forms of an agent. Before each test the application
 * starts with a new table of answers and goes to the members. A test puts another answer into that
 * table, or into the core's own, and then emits the event that makes the application ask again.
 * The answer has to be in place before the event, or the old one would be read once more. What was
 * saved is checked by the changes that the core received.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { MemberRecord } from "@orvane/protocol/records/workspace";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore, orchardShell } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

/**
 * The id is made from the callsign, so "Fern" gets "agent-fern", the id that the request paths
 * below are built on. The given fields are spread last and win over the defaults.
 */
function agent(callsign: string, fields: Partial<AgentRecord> = {}): AgentRecord {
  return {
    id: `agent-${callsign.toLowerCase()}`,
    callsign,
    tagline: "",
    summary: "",
    description: "",
    avatar: null,
    runtime_kind: "cloud",
    model: null,
    thinking_level: null,
    local_runtime_id: null,
    local_agent_driver: null,
    monthly_budget_credits: null,
    archived_at: null,
    system_owned: false,
    created_by: "u1",
    created_at: Date.UTC(2026, 2, 2, 12),
    can: { edit: true, talk: true },
    ...fields,
  };
}

const person = (user_id: string, name: string, email: string): MemberRecord => ({
  user_id,
  name,
  email,
  image: null,
  role: "member",
  created_at: 0,
});

/**
 * The tagline is what the directory's button is found by, and the search for "grows" relies on it
 * as well.
 */
const fern = agent("Fern", { summary: "Grows things", tagline: "Grows things" });
/**
 * Reed is archived, which is why the directory counts two AI teammates and not three.
 */
const agents = [fern, agent("Moss"), agent("Reed", { archived_at: 1 })];
/**
 * The second person has no name, so the address has to stand in for it wherever they are shown.
 */
const people = [person("u1", "Ada", "ada@example.com"), person("u2", "", "bo@example.com")];
/**
 * "Quick" is the beginning of "Quicker", so tests that want the former must ask for the exact
 * name. It is also the one model here without reasoning.
 */
const models = [
  { id: "anthropic/calm", name: "Calm", reasoning: true },
  { id: "~openai/quick", name: "Quick", reasoning: false },
  { id: "openai/quicker", name: "Quicker", reasoning: true },
];
const base = "/api/app/agents/agent-fern";

let core: CoreDouble;
let answers: Record<string, unknown>;
beforeEach(async () => {
  await page.viewport(1320, 840);
  core = orchardCore();
  // Keyed by the path of a request. The table is built anew for each test, so replacing an entry
  // in one doesn't reach the next.
  answers = {
    [base]: { agent: fern },
    [`${base}/asks`]: { asks: ["What ripens next?"] },
    [`${base}/learnings`]: { learnings: [] },
    [`${base}/assets`]: { soul: "", agents: "", user: "", tools: "", memory: "", skills: [] },
    "/api/app/models": { default_model_id: "anthropic/calm", models },
    "/api/app/scheduled-tasks": { tasks: [] },
    "/api/app/views/member/u2": { member: people[1], computers: [], agents: [fern] },
  };
  // The function looks the path up at the time of the request, so an entry replaced later counts
  // from the next request on. A path that isn't in the table, and whatever isn't a GET, is
  // answered with an empty object.
  Object.assign(core.answers, {
    "agents.get": { agents },
    "members.get": { members: people },
    "api.request": ({ path, method }: { readonly path: string; readonly method: string }) =>
      method === "GET" ? (answers[path] ?? {}) : {},
    "conv.prepareSession": { convStreamId: "session:new" },
  });
  showApplication(core);
  await page.getByRole("button", { name: "Members", exact: true }).click();
});

/**
 * Queries stay within the directory, because the page beside it can have buttons with the same
 * names.
 */
const directory = () => page.getByRole("complementary", { name: "Members" });
const entry = (name: string | RegExp) => directory().getByRole("button", { name });
const openFern = () => entry(/Grows things/).click();

test("A search finds agents by what they do and people by address, the archived too", async () => {
  await expect.element(entry(/Invite someone/)).toBeVisible();
  const search = directory().getByRole("textbox");
  await search.fill("grows");
  await expect.element(entry(/Grows things/)).toBeVisible();
  await expect.element(entry(/Moss/)).not.toBeInTheDocument();
  await expect.element(entry(/Invite someone/)).not.toBeInTheDocument();
  // The count stays at two while the search shows Fern alone: it tells how many there are, not how
  // many were found.
  await expect.element(entry("AI teammates 2")).toBeVisible();
  await search.fill("bo@");
  await expect.element(entry(/bo@example.com/)).toBeVisible();
  await search.fill("reed");
  await expect.element(entry(/Reed Archived/)).toBeVisible();
  await search.fill("nobody");
  await expect.element(directory()).toHaveTextContent("No members match “nobody”.");
});

test("Agents are in the cloud at a service, and nowhere else", async () => {
  await expect.element(entry("AI teammates 2")).toBeVisible();
  // Only the identity's flag changes, and the heading has to follow without a restart.
  const identity = { ...orchardShell.identity, at_service: true };
  core.emit("shell", "shell_updated", { ...orchardShell, identity });
  await expect.element(entry("Cloud agents 2")).toBeVisible();
});

test("Of a thousand agents those in sight are drawn, down to the last, with larger text too", async () => {
  // Counting from 1000 gives every callsign four digits, so no name is contained in another and a
  // query for "Bee 1000" finds one button.
  core.answers["agents.get"] = {
    agents: Array.from({ length: 1000 }, (_, index) => agent(`Bee ${1000 + index}`)),
  };
  core.emit("agents:w1", "agents_changed");
  await expect.element(entry("AI teammates 1000")).toBeVisible();
  // The second size makes whatever is measured in rem half as large again, so a list that reckoned
  // with fixed pixels would miss its end.
  for (const fontSize of ["16px", "24px"]) {
    document.documentElement.style.fontSize = fontSize;
    const list = entry("AI teammates 1000").element().closest("section")?.parentElement;
    list?.scrollTo({ top: 0 });
    await expect.element(entry("Bee 1000")).toBeInViewport();
    list?.scrollTo({ top: list.scrollHeight });
    await expect.element(entry("Bee 1999")).toBeInViewport();
    // Of a thousand entries fewer than fifty may be in the document, even after scrolling from one
    // end to the other.
    expect(directory().getByRole("button", { name: /^Bee/ }).elements().length).toBeLessThan(50);
  }
  // The tests share one document, so the size has to be put back for those that follow.
  document.documentElement.style.fontSize = "";
});

test("The directory keeps its search while one goes through what it found", async () => {
  const search = directory().getByRole("textbox");
  // The letter is in Bo's address and in "Grows things", so both entries stay in sight for the
  // clicks that follow.
  await search.fill("o");
  await entry(/bo@example.com/).click();
  await expect.element(page.getByRole("heading", { name: "bo@example.com" })).toBeVisible();
  await openFern();
  await expect.element(page.getByRole("heading", { name: "Fern" })).toBeVisible();
  await expect.element(search).toHaveValue("o");
});

test("From a person's page one goes on to their agents, and asks one something", async () => {
  await entry(/bo@example.com/).click();
  await expect.element(page.getByRole("heading", { name: "bo@example.com" })).toBeVisible();
  // Looked for within the article, since the directory has a button for Fern as well.
  await page.getByRole("article").getByRole("button", { name: /Fern/ }).click();
  await page.getByRole("button", { name: "What ripens next?" }).click();
  // The session's id is the one that "conv.prepareSession" answers with. The draft is saved some
  // time after the click, hence the waiting.
  await vi.waitFor(() =>
    expect(core.called("conv.saveDraft")).toContainEqual(
      expect.objectContaining({ convStreamId: "session:new", text: "What ripens next?" }),
    ),
  );
});

test("Another model is chosen by its vendor, and sent without what stayed", async () => {
  await openFern();
  await page.getByRole("button", { name: "Edit profile" }).click();
  await page.getByLabelText("Model").click();
  await expect.element(page.getByRole("button", { name: "Calm" }).last()).toBeVisible();
  // The model's id begins with "~openai", yet it has to be found under the same vendor as the one
  // with plain "openai".
  await page.getByRole("button", { name: "OpenAI" }).click();
  await page.getByRole("button", { name: "Quick", exact: true }).click();
  // Quick has no reasoning, so there is no level of thinking to choose.
  await expect.element(page.getByRole("combobox", { name: "Thinking level" })).toBeDisabled();
  await page.getByRole("textbox", { name: "Tagline" }).fill(" Grows more ");
  await page.getByRole("button", { name: "Save profile" }).click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  // The callsign and the description go along though nobody touched them, and the tagline has lost
  // its outer spaces. The avatar, the budget and the level of thinking are absent, as they stayed
  // what they were.
  const body = {
    callsign: "Fern",
    tagline: "Grows more",
    description: "",
    model: "~openai/quick",
  };
  expect(core.changes()).toEqual([{ method: "PATCH", path: base, workspaceId: "w1", body }]);
});

test("The form of an agent shows what colleagues change in it, and keeps what is typed", async () => {
  // The form opens with a budget, so that the later answer without one can be seen to turn the
  // switch off.
  answers[base] = { agent: { ...fern, monthly_budget_credits: 10 } };
  await openFern();
  await page.getByRole("button", { name: "Edit profile" }).click();
  const form = page.getByRole("dialog");
  const tagline = form.getByRole("textbox", { name: "Tagline" });
  await tagline.fill("Grows more");
  const avatar = { kind: "emoji", value: "🌿", color: "#d9efd6" } as const;
  // The colleague changes the tagline too, which sets what was typed against what arrived: the
  // typed one must win, while untouched fields take the new values.
  answers[base] = { agent: { ...fern, callsign: "Ferny", tagline: "Rests", avatar } };
  core.emit(`list:${base}`, "list_changed");
  await expect.element(form.getByRole("textbox", { name: "Name" })).toHaveValue("Ferny");
  await expect.element(form.getByRole("switch")).not.toBeChecked();
  await expect.element(form.getByRole("radio", { name: "Emoji" })).toBeChecked();
  await expect.element(tagline).toHaveValue("Grows more");
  await form.getByRole("button", { name: "Save profile" }).click();
  await expect.element(form).not.toBeInTheDocument();
  // The callsign is the colleague's "Ferny", so saving doesn't put the old one back. Their avatar
  // isn't sent, as it wasn't changed in this form.
  const body = { callsign: "Ferny", tagline: "Grows more", description: "" };
  expect(core.changes()).toEqual([{ method: "PATCH", path: base, workspaceId: "w1", body }]);
});

test("What was saved can be left without a question, but not what was chosen meanwhile", async () => {
  await openFern();
  await page.getByRole("button", { name: "Message" }).click();
  await page.getByRole("button", { name: "More", exact: true }).click();
  await page.getByRole("menuitem", { name: "Settings" }).click();
  const tagline = page.getByRole("textbox", { name: "Tagline" });
  // In a window this low the form is longer than the dialog, and the button to save must still end
  // above the dialog's lower edge.
  await page.viewport(900, 500);
  const endOf = (role: "button" | "dialog", name: string) =>
    page.getByRole(role, { name }).element().getBoundingClientRect().bottom;
  expect(endOf("button", "Save profile")).toBeLessThan(endOf("dialog", "Settings"));
  await tagline.fill(" Grows more ");
  // Holding the request keeps the save under way while another kind of avatar is chosen. That
  // choice is not part of what is being saved.
  const release = core.hold("api.request");
  await page.getByRole("button", { name: "Save profile" }).click();
  await page.getByRole("radio", { name: "Image" }).click();
  release();
  await expect.element(tagline).toBeEnabled();
  // The tagline is saved by now, so the question can only be about the avatar chosen meanwhile.
  await userEvent.keyboard("{Escape}");
  await page.getByRole("button", { name: "Keep Writing" }).click();
  // Fern has no avatar of its own, so this choice leads back to what is stored, and the next
  // Escape closes the dialog without asking.
  await page.getByRole("radio", { name: "Generated" }).click();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("What was typed into a text of an agent is there again after a walk elsewhere", async () => {
  const soul = `${base}/resources/SOUL.md`;
  answers[soul] = { content: "Calm" };
  await openFern();
  await page.getByRole("button", { name: /Advanced settings/ }).click();
  await page.getByRole("button", { name: /^Personality/ }).click();
  await page.getByRole("button", { name: "Edit", exact: true }).click();
  const field = page.getByRole("textbox", { name: "Personality" });
  await field.fill("Calm and bold");
  // Leaves the agent's page without saving or cancelling, which takes the field out of the
  // document.
  await page.getByRole("button", { name: "Message" }).click();
  await expect.element(field).not.toBeInTheDocument();
  // Meanwhile the agent has written there, too.
  answers[soul] = { content: "Calm, mostly" };
  await page.getByRole("button", { name: "Members", exact: true }).click();
  await openFern();
  const row = page.getByRole("button", { name: /^Personality/ });
  // The row shows the draft before it is opened, so it was kept outside the field that went away.
  await expect.element(row).toHaveTextContent("Draft: Calm and bold");
  await row.click();
  await expect.element(field).toHaveValue("Calm and bold");
  // The draft began from "Calm" and the file now says "Calm, mostly". The typed text stays, and
  // the change is only told.
  await expect.element(page.getByText(/^This file has changed since you began/)).toBeVisible();
  // Cancelling drops the kept draft as well, not just the open field.
  await page.getByRole("button", { name: "Cancel" }).click();
  await expect.element(row).not.toHaveTextContent("Draft");
});

test("Whoever writes in an agent's memory hears that the agent writes there, too", async () => {
  const note = "memory/บันทึกการประชุมทีม.md";
  // Each part of the path is encoded by itself, so the slash between the folder and the name stays
  // a slash while the letters outside ASCII are escaped.
  const path = `${base}/resources/${note.split("/").map(encodeURIComponent).join("/")}`;
  answers[`${base}/resources`] = { entries: [note] };
  answers[path] = { content: "Monday" };
  await page.getByRole("button", { name: /^Fern/ }).first().click();
  await page.getByRole("button", { name: "More", exact: true }).click();
  await page.getByRole("menuitem", { name: /^Settings/ }).click();
  await page.getByRole("button", { name: "Files", exact: true }).click();
  await page.getByRole("button", { name: new RegExp(note) }).click();
  await page.getByRole("textbox", { name: note }).fill("Monday at nine");
  answers[path] = { content: "Tuesday" };
  // Both the file and the list of files are announced as changed, and neither may replace what is
  // being typed.
  core.emit(`list:${path}`, "list_changed");
  core.emit(`list:${base}/resources`, "list_changed");
  await expect.element(page.getByText(/^This file has changed since you began/)).toBeVisible();
});

test("The page of an agent, or of a member, goes when they do", async () => {
  // This failure has a message of its own, so the page must not fall back to the general one for
  // errors.
  const gone = coreFailure("not_found", "not_found", "Not found");
  await openFern();
  await expect.element(page.getByRole("button", { name: "Message" })).toBeVisible();
  answers[base] = gone;
  core.emit(`list:${base}`, "list_changed");
  await expect.element(page.getByText("Agent not found")).toBeVisible();
  expect(page.getByText("Something went wrong").query()).toBeNull();
  expect(page.getByRole("button", { name: "Message" }).query()).toBeNull();

  await entry(/bo@example.com/).click();
  const view = "/api/app/views/member/u2";
  await expect.element(page.getByRole("button", { name: "Message" })).toBeVisible();
  answers[view] = gone;
  // Only Ada is left among the members, and the view of Bo fails too. Both have to be announced,
  // since the list and the page are asked for separately.
  core.answers["members.get"] = { members: people.slice(0, 1) };
  core.emit("members:w1", "members_changed");
  core.emit(`list:${view}`, "list_changed");
  await expect.element(page.getByRole("button", { name: "Message" })).not.toBeInTheDocument();
});

test("Those who can't change an agent see what it can, not what it knows", async () => {
  // One entry of each sort: what the agent can do is shown to everybody, what it learned about a
  // person only to those who may edit it.
  const learnings = [
    { created_at: Date.now(), kind: "skill", text: "Prune in March" },
    { created_at: Date.now(), kind: "person", text: "Bo dislikes plums" },
  ];
  answers[`${base}/learnings`] = { learnings };
  answers[base] = { agent: { ...fern, can: { edit: false, talk: true } } };
  await openFern();
  const profile = page.getByRole("article");
  await expect.element(profile).toHaveTextContent(/Prune in March/);
  await expect.element(profile).not.toHaveTextContent(/plums/);
  for (const name of ["Undo", "Edit profile", /Advanced settings/])
    await expect.element(profile.getByRole("button", { name })).not.toBeInTheDocument();
});

test("What an agent learned is not said to be nothing where it could not be read", async () => {
  // A failed request must look different from an empty list, whose text would invite people to
  // give Fern a first task.
  answers[`${base}/learnings`] = coreFailure("internal", "broken", "Broken");
  await openFern();
  const activity = page.getByRole("article");
  const retry = activity.getByRole("button", { name: "Retry" });
  await expect.element(retry).toBeVisible();
  await expect.element(activity).not.toHaveTextContent(/Give Fern a task/);
  const learned = { created_at: Date.now(), kind: "skill", text: "Prune in March" };
  // Replaced without an event, so it is the click on Retry that fetches it.
  answers[`${base}/learnings`] = { learnings: [learned] };
  await retry.click();
  await expect.element(activity).toHaveTextContent(/Prune in March/);
  await expect.element(retry).not.toBeInTheDocument();
});

test("Activity grows by pages until all of it is shown", async () => {
  // Each entry is a millisecond older than the one before it, so their order by time is settled.
  const learnings = Array.from({ length: 30 }, (_, index) => ({
    created_at: Date.now() - index,
    kind: "rule",
    text: `Rule ${index}`,
  }));
  answers[`${base}/learnings`] = { learnings };
  await openFern();
  const rules = page.getByText(/^Changed how it works · Rule/);
  const more = page.getByRole("button", { name: "Show more" });
  // Eight are shown at first, sixteen more after one click, and the second click brings the
  // remaining six. With nothing left to show, the button goes.
  await expect.poll(() => rules.elements().length).toBe(8);
  await more.click();
  await expect.poll(() => rules.elements().length).toBe(24);
  await more.click();
  await expect.poll(() => rules.elements().length).toBe(30);
  await expect.element(more).not.toBeInTheDocument();
});

test("Where it is narrow, whoever was chosen takes the place of the directory", async () => {
  await page.viewport(480, 427);
  await entry(/bo@example.com/).click();
  const profile = page.getByRole("article");
  await expect.element(profile).toBeVisible();
  // The directory is hidden by CSS and still mounted. A query by role passes over hidden elements,
  // which is why it counts as absent.
  await expect.element(directory()).not.toBeInTheDocument();
  // Beside a directory of 276 pixels at most 204 of the 480 would be left, so more than 300 shows
  // that the page has its place.
  expect(profile.element().clientWidth).toBeGreaterThan(300);
  await page.getByRole("button", { name: "Back to members" }).click();
  await expect.element(entry(/bo@example.com/)).toBeVisible();
});
