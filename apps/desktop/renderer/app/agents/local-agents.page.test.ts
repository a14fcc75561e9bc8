/*
 * Drives the members page in a real browser against a core double, and checks what the forms for
 * local agents show and send. Before each test a fresh core and a fresh table of answers are made,
 * the application is shown and the members page is opened. A test may change the table while it
 * runs, since requests look their answer up when they come in. What the form sent is then read
 * from the core's recorded changes.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { AgentRecord } from "@orvane/protocol/records/agents";
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";
import { computer, program } from "../computers/computer-double.ts";

/**
 * Deep takes a high level and Swift only a low one, so going from Deep to Swift with "high" chosen
 * forces the level to be given up.
 */
const models = [
  { id: "deep", name: "Deep", supported_reasoning_efforts: ["low", "high"] },
  { id: "swift", name: "Swift", supported_reasoning_efforts: ["low"] },
];
const desk = computer("Desk", {
  logo_url: "/api/app/files/desk.png",
  agents: [
    program("Fern"),
    program("Codex", { models, default_model_id: "deep" }),
    program("Goose", { decides_itself: true }),
  ],
});
/**
 * Shared by both tests: the first expects it in the body that creates an agent, the second spreads
 * it into an agent that exists already.
 */
const binding = { runtime_kind: "local", local_runtime_id: "Desk", local_agent_driver: "codex" };

let core: CoreDouble;
let answers: Record<string, unknown>;
beforeEach(async () => {
  await page.viewport(1320, 840);
  core = orchardCore();
  answers = {
    "/api/app/computers": { computers: [desk] },
    "/api/app/models": { default_model_id: null, models: [] },
  };
  // A GET is answered by its path, any other request by its method alone, so answers.POST serves
  // every POST. What has no entry gets an empty object.
  core.answers["api.request"] = (request: { readonly path: string; readonly method: string }) =>
    answers[request.method === "GET" ? request.path : request.method] ?? {};
  showApplication(core);
  await page.getByRole("button", { name: "Members", exact: true }).click();
});

const choose = async (label: string, option: string) => {
  await page.getByRole("combobox", { name: label }).click();
  await page.getByRole("option", { name: option }).click();
};

test("A new local agent takes its program's name and model, until told otherwise", async () => {
  await page.getByRole("button", { name: /^New agent/ }).click();
  await page.getByRole("button", { name: /^Local computer/ }).click();
  const logo = page.getByRole("img", { name: "Desk" });
  await expect.element(logo).toHaveAttribute("src", expect.stringMatching(/_media\/files\/desk/));
  const name = page.getByRole("textbox", { name: "Name" });
  await expect.element(name).toHaveValue("Fern 2");
  await choose("Local agent", "Codex");
  await expect.element(name).toHaveValue("Codex");
  await choose("Thinking level", "High");
  // Set only now, so that creating the agent is refused while the form has been filled in
  // normally.
  answers.POST = coreFailure("conflict", "computer_capability_missing", "Gone");
  const create = page.getByRole("button", { name: "Create", exact: true });
  await create.click();
  await vi.waitFor(() => expect(core.changes()).toHaveLength(1));
  expect(core.changes()[0]?.body).toMatchObject({
    ...binding,
    callsign: "Codex",
    model: "deep",
    thinking_level: "high",
    teammate_access: false,
  });
  await expect.element(page.getByRole("dialog").getByRole("alert")).toBeVisible();
  // The refusal leaves the dialog open with an alert, and the name goes from "Codex" back to the
  // "Fern 2" that it began with.
  await expect.element(name).toHaveValue("Fern 2");
});

test("A level that another model lacks is given up, and said so, as what another program may do", async () => {
  const agent: Partial<AgentRecord> = {
    ...(binding as Partial<AgentRecord>),
    id: "agent-fern",
    callsign: "Fern",
    tagline: "",
    description: "",
    avatar: null,
    model: "deep",
    thinking_level: "high",
    monthly_budget_credits: null,
    archived_at: null,
    created_at: 0,
    can: { edit: true, talk: true },
  };
  answers["/api/app/agents/agent-fern"] = { agent };
  await page.getByRole("complementary", { name: "Members" }).getByText("Fern").click();
  await expect.element(page.getByText("Local · Desk")).toBeVisible();
  await page.getByRole("button", { name: /^Advanced settings/ }).click();
  await expect.element(page.getByRole("button", { name: "Open", exact: true })).toBeVisible();
  // Of its credits, nothing can be set.
  expect(page.getByRole("button", { name: "Change", exact: true }).elements()).toHaveLength(1);
  await page.getByRole("button", { name: "Edit profile" }).click();
  await choose("Local agent", "Goose");
  await expect.element(page.getByText(/^Goose decides by itself/)).toBeVisible();
  // Going to Goose and back drops the level, as only the codex program keeps one; that is why
  // "High" is chosen anew before the model changes.
  await choose("Local agent", "Codex");
  await choose("Thinking level", "High");
  await choose("Model on this computer", "Swift");
  await expect.element(page.getByText(/Reset to Default; save to apply/)).toBeVisible();
  await page.getByRole("button", { name: "Save profile" }).click();
  await vi.waitFor(() => expect(core.changes()).toHaveLength(1));
  // toEqual compares the whole body, so a further field with a value would fail here. Swift lacks
  // "high", hence the null level.
  expect(core.changes()[0]?.body).toEqual({
    callsign: "Fern",
    tagline: "",
    description: "",
    local_runtime_id: "Desk",
    local_agent_driver: "codex",
    model: "swift",
    thinking_level: null,
  });
});
