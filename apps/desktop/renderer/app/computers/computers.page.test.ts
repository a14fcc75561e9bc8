/*
 * Drives the application in a browser against a double of its core and checks the computers' pages
 * by what a user sees and by which calls were made. Each test starts with a fresh core, no
 * computers and no prepared answers. The list is read from a shared variable, and other requests
 * are looked up by method and path. A test fills these in, clicks its way to the page and may then
 * swap the records and announce the change, as a colleague or another machine would cause it.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";
import { computer, hostStatus, program } from "./computer-double.ts";

let core: CoreDouble;
/**
 * Read anew at each GET of the list, so a test can assign other records midway; the page learns of
 * them through refresh.
 */
let computers: readonly ComputerRecord[];
/** Answers to what changes something, by method and path. */
let service: Record<string, unknown>;

// Both the list and the prepared answers are looked up when a request comes in, not when this
// runs. A test can therefore replace them at any point without setting up the core again.
beforeEach(() => {
  core = orchardCore();
  service = {};
  computers = [];
  core.answers["host.getStatus"] = hostStatus();
  // A request that has no prepared answer gets an empty object, which counts as a success. A test
  // has to prepare an answer only for a refusal, or where the page needs something from the reply.
  core.answers["api.request"] = ({ method, path }: Record<string, string>) => {
    if (path === "/api/app/computers" && method === "GET") return { computers };
    return service[`${method} ${path}`] ?? {};
  };
});

/**
 * Goes the way a user would, through the account menu to the tab. Answers that the first view
 * depends on have to be in place before this call.
 */
async function openComputers() {
  showApplication(core);
  await page.getByRole("button", { name: /ada@example.com/ }).click();
  await page.getByRole("menuitem", { name: "Account settings" }).click();
  await page.getByRole("button", { name: "Space computers" }).click();
}
/**
 * Assigning other records alone changes nothing on the screen; this event makes the application
 * fetch the list again.
 */
const refresh = () => core.emit("list:/api/app/computers", "list_changed");
/**
 * Reads the cards in the order of the page, at once and without waiting. Callers first await
 * something visible or wrap the check in vi.waitFor.
 */
const cards = () =>
  page
    .getByRole("button", { name: /Linux/ })
    .elements()
    .map((card) => card.textContent);

test("This computer comes first, and programs find the computers that have them", async () => {
  computers = [
    computer("Birch", { agents: ["Gemini", "Claude Code", "Codex"].map((name) => program(name)) }),
    computer("Willow", { machine_id: "here" }),
    computer("Alder", { state: "offline", version: "0.4.20" }),
    computer("Aspen", { state: "pending", can: { ...computer("", {}).can, bind_agent: false } }),
  ];
  // The link names a computer that isn't in the list, so Willow can be recognised only by its
  // machine id "here".
  core.answers["host.getStatus"] = hostStatus({ computer_id: "gone" }, { machine_id: "here" });
  await openComputers();
  await expect.element(page.getByText("This computer")).toBeVisible();
  expect(cards()).toEqual([
    expect.stringMatching(/^WillowThis computer.*Online$/),
    expect.stringMatching(/^Birch.*Found Gemini, Claude Code and 3 local agents in all$/),
    expect.stringMatching(/^Alder.*Needs reconnecting$/),
    expect.stringMatching(/^Aspen.*Connecting$/),
  ]);
  // The spaces and the small letter are deliberate input: " codex " still has to find Birch, the
  // one computer that has a program called Codex.
  await page.getByPlaceholder("Search computers...").fill(" codex ");
  await vi.waitFor(() => expect(cards()).toHaveLength(1));
  await page.getByPlaceholder("Search computers...").fill("oak");
  await expect.element(page.getByText("No computers match “oak”.")).toBeVisible();
});

test("This space is connected on request, and a declined question is no failure", async () => {
  core.answers["host.getStatus"] = hostStatus({ state: "none" });
  core.answers["host.connectSpace"] = coreFailure("conflict", "HOST_CONNECT_CANCELLED", "No");
  await openComputers();
  const connect = page.getByRole("button", { name: "Connect this computer" });
  await connect.click();
  // The next answer is set only after the first call is on record, so that the first click meets
  // the cancellation and not the failure meant for the second.
  await vi.waitFor(() => expect(core.called("host.connectSpace")).toHaveLength(1));
  core.answers["host.connectSpace"] = coreFailure("conflict", "host_not_running", "Gone");
  await connect.click();
  await expect.element(page.getByText(/Orvane Host isn't responding/)).toBeVisible();
  expect(core.called("host.connectSpace")[0]).toEqual({ workspaceId: "w1", computerUse: false });
});

/**
 * Each code is "fr_" and one letter repeated 43 times, 46 characters in all. They differ in that
 * letter, so a test can tell which of them is on the screen.
 */
const codes = ["a", "b"].map((letter) => `fr_${letter.repeat(43)}`);

test("Each opening pairs with a code of its own, and goes on once the computer is there", async () => {
  service["POST /api/app/computers"] = {
    computer_id: "new",
    server_url: "https://orvane.app",
    code: codes[0],
  };
  await openComputers();
  const open = page.getByRole("button", { name: "Connect computer" });
  await open.click();
  await expect.element(page.getByText(new RegExp(`code=${codes[0]}`))).toBeVisible();
  await page.getByRole("button", { name: "Back" }).click();
  // The second opening is answered with another code. Seeing this one proves that the page asked
  // again and didn't show the code of the first opening.
  service["POST /api/app/computers"] = {
    computer_id: "new",
    server_url: "https://orvane.app",
    code: codes[1],
  };
  await open.click();
  await expect.element(page.getByText(new RegExp(`code=${codes[1]}`))).toBeVisible();

  const agents = [program("Fern"), program("Codex", { decides_itself: true })];
  // The id is the computer_id from the pairing answer. That is how the open page knows that the
  // computer it waits for has arrived.
  computers = [computer("new", { name: "Elm", agents })];
  refresh();
  // "Fern" is taken by a teammate.
  await expect.element(page.getByRole("textbox", { name: "Name for Fern" })).toHaveValue("Fern 2");
  await expect.element(page.getByText(/^Codex decides by itself/)).toBeVisible();
  await expect.element(page.getByText(/^Fern decides by itself/)).not.toBeInTheDocument();
  service["POST /api/app/agents"] = coreFailure("conflict", "agent_limit_reached", "Full");
  // Pairing has already sent changes of its own, so only those after this point are compared.
  const before = core.changes().length;
  await page.getByRole("button", { name: "Add 2 agents" }).click();
  await expect.element(page.getByText(/agent limit is reached/)).toBeVisible();
  // The arrays must be equally long: two agents were to be added, but the refusal of "Fern 2" ends
  // the run, and no request for Codex follows.
  expect(core.changes().slice(before)).toMatchObject([
    { path: "/api/app/agents", body: { callsign: "Fern 2", local_runtime_id: "new" } },
  ]);
});

// The address contains $(id), which a shell would replace with the output of a command. The page
// has to show a failure and a way to try again, and no prompt to copy.
test("An address that a shell could act on gives no command", async () => {
  service["POST /api/app/computers"] = {
    computer_id: "new",
    server_url: "https://$(id).example",
    code: codes[0],
  };
  await openComputers();
  await page.getByRole("button", { name: "Connect computer" }).click();
  await expect.element(page.getByText("Couldn't start computer registration")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Try again" })).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Copy prompt" })).not.toBeInTheDocument();
});

/**
 * Makes the record the only computer and opens its details. The name is used as a pattern at the
 * start of the card's label, so it should have no characters that are special in a regular
 * expression.
 */
async function openComputer(record: ComputerRecord) {
  computers = [record];
  await openComputers();
  await page.getByRole("button", { name: new RegExp(`^${record.name}`) }).click();
}

test("This very computer, turned off, only has to be turned on again", async () => {
  // The link and the record share the id "oak", which makes the offline computer this very one. It
  // then gets a switch and no instructions for reconnecting.
  core.answers["host.getStatus"] = hostStatus({ computer_id: "oak" });
  core.answers["computer.getStatus"] = { name: "Oak", paused: true };
  core.answers["computer.setPaused"] = {};
  await openComputer(computer("oak", { name: "Oak", state: "offline" }));
  await page.getByRole("switch", { name: "Allow access to this computer" }).click();
  expect(core.called("computer.setPaused")).toEqual([{ paused: false }]);
  await expect.element(page.getByText("Restore computer connection")).not.toBeInTheDocument();
});

test("Whoever looks at a computer that runs the application is promised no command", async () => {
  const client = { name: "orvane-desktop", dev: false, version: "1.1.0" };
  await openComputer(computer("Alder", { state: "offline", client }));
  await expect.element(page.getByText(/Open the app on it/)).toBeVisible();
  // This looks only once and doesn't wait. The awaited text before it makes sure that the page has
  // been drawn.
  expect(page.getByText(/run the command yourself/).elements()).toEqual([]);
});

test("A computer that left is brought back with a code that is asked for once", async () => {
  // The slash in the id "oak/1" has to arrive as %2F. Unescaped, it would split the path, and this
  // answer wouldn't be found.
  service["POST /api/app/computers/oak%2F1/reconnect"] = {
    server_url: "https://orvane.app",
    code: codes[0],
  };
  await openComputer(
    computer("oak/1", { name: "Oak", hostname: "oak.local", state: "offline", version: "0.4.20" }),
  );
  await expect.element(page.getByText(/Run it only on Oak \(oak.local\)/)).toBeVisible();
  // Holds the answer back, so that the moment between click and reply can be checked: the button
  // must already be gone, which rules out a second request.
  const release = core.hold("api.request");
  const generate = page.getByRole("button", { name: "Generate reconnect details" });
  await generate.click();
  await expect.element(generate).not.toBeInTheDocument();
  release();
  await expect.element(page.getByText(new RegExp(`code=${codes[0]}`)).first()).toBeVisible();
  // The code worked: nothing is left to be done, nor of the command.
  computers = [computer("oak/1", { name: "Oak" })];
  refresh();
  await expect.element(page.getByText("Just now")).toBeInTheDocument();
  await expect.element(page.getByText(new RegExp(`code=${codes[0]}`))).not.toBeInTheDocument();
  // The single change is the request for the code. Neither the wait nor the return of the computer
  // sent another.
  expect(core.changes()).toHaveLength(1);
});

test("What a colleague changes in a computer's profile is shown there, and not taken back", async () => {
  await openComputer(computer("oak", { name: "Oak" }));
  await page.getByRole("button", { name: "Edit computer profile" }).click();
  const form = page.getByRole("dialog", { name: "Edit computer profile" });
  await form.getByRole("textbox", { name: "Description" }).fill("By the door");
  const logo_url = "/files/elm.png";
  // The colleague changes all three values while only the description has been typed in.
  computers = [computer("oak", { name: "Elm", description: "Upstairs", logo_url })];
  refresh();
  await expect.element(form.getByRole("textbox", { name: "Computer name" })).toHaveValue("Elm");
  await form.getByRole("button", { name: "Save changes" }).click();
  // The untouched name and logo follow the colleague, while the typed "By the door" wins over
  // "Upstairs". Sending the old name would undo the colleague's change.
  const body = { name: "Elm", description: "By the door", logo_url };
  await vi.waitFor(() => expect(core.changes()).toMatchObject([{ body }]));
});

test("An update stops running tasks only when told to", async () => {
  const path = "/api/app/computers/oak/update";
  service[`POST ${path}`] = coreFailure("conflict", "computer_busy", "Busy");
  await openComputer(computer("oak", { host_update: "1.2.0", vyn_update: "1.1.0" }));
  await expect.element(page.getByText("Orvane Host 1.2.0 is available.")).toBeVisible();
  await page.getByRole("button", { name: "Update now" }).click();
  await expect.element(page.getByText(/^Tasks are running on this computer/)).toBeVisible();
  service[`POST ${path}`] = { started: true, latest: "1.2.0" };
  await page.getByRole("button", { name: "Update anyway" }).click();
  await expect.element(page.getByText(/^Updating Orvane Host to 1.2.0/)).toBeVisible();
  // The first attempt never forces. Only the confirmation after the busy answer sends force as
  // true.
  expect(core.changes().map(({ body }) => body)).toEqual([{ force: false }, { force: true }]);
});

test("Whoever leads the space adds no program to a computer of somebody else", async () => {
  const { can } = computer("oak", {});
  // The right to edit stays as the double gives it, and only the owner's rights are taken away. So
  // detecting is still offered, while adding is not.
  await openComputer(computer("oak", { can: { ...can, bind_agent: false, auto_allow: false } }));
  await page.getByRole("tab", { name: "Agents" }).click();
  await expect.element(page.getByRole("button", { name: "Detect again" })).toBeVisible();
  expect(page.getByRole("button", { name: "Add custom" }).query()).toBeNull();
});

test("What is wrong with programs is told, and one in use can't be removed", async () => {
  // Covers both kinds of error: Codex has no models left and counts as failed, while Adapter keeps
  // its models and is only stale.
  const agents = [
    program("Codex", { error: "exit 1", models: [] }),
    program("Adapter", { custom: true, error: "slow" }),
  ];
  const scout = {
    id: "a1",
    callsign: "Scout",
    avatar: null,
    runtime_kind: "local",
    local_runtime_id: "oak",
    local_agent_driver: "adapter",
    model: "gone",
    archived_at: 1,
    can: { edit: true, talk: false },
  };
  // Both agents use Adapter, which is why it can't be removed. Scout's model "gone" is not among
  // the program's models and shows as unavailable; Ranger's "__default__" shows as the local
  // default.
  core.answers["agents.get"] = {
    agents: [scout, { ...scout, id: "a2", callsign: "Ranger", model: "__default__" }],
  };
  service["POST /api/app/computers/oak/refresh"] = { computer: computer("oak", { agents }) };
  await openComputer(computer("oak", { agents }));
  await page.getByRole("tab", { name: "Agents" }).click();
  await expect.element(page.getByText(/^Detection failed/)).toBeVisible();
  await page.getByRole("button", { name: /^Adapter/ }).click();
  await expect.element(page.getByText("Use local default model")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "Remove" })).toBeDisabled();
  // The opened card of Adapter has a refresh button with the same name, so the first match, the
  // one in the header, is taken.
  await page.getByRole("button", { name: "Detect again" }).first().click();
  // The count takes in every program with an error, the stale Adapter as well as the failed Codex.
  await expect.element(page.getByText(/^Refreshed, but 2 local agent/)).toBeVisible();
  await page.getByRole("tab", { name: "Contacts" }).click();
  const ranger = page.getByRole("button", { name: "Ranger" });
  await expect.element(ranger).toHaveTextContent("Adapter · Use local default model");
  await page.getByRole("button", { name: /Scout.*Model unavailable/ }).click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("What a program complained of is told when it can't be added", async () => {
  service["POST /api/app/computers/oak/agents"] = coreFailure(
    "validation",
    "computer_capability_missing",
    "/opt/notary can't be run",
  );
  await openComputer(computer("oak", {}));
  await page.getByRole("tab", { name: "Agents" }).click();
  await page.getByRole("button", { name: "Add custom" }).click();
  await page.getByRole("textbox").last().fill("/opt/notary");
  await page.getByRole("button", { name: "Register agent" }).click();
  // Both lines are expected: the general sentence and, with it, the message that came with the
  // refusal.
  await expect.element(page.getByText("Couldn't register the custom local agent")).toBeVisible();
  await expect.element(page.getByText("/opt/notary can't be run")).toBeVisible();
});

test("This computer is unlinked by its own program, and a refusal keeps the question", async () => {
  // The link names the opened computer, so disconnecting goes to the host on this machine.
  core.answers["host.getStatus"] = hostStatus({ computer_id: "oak" });
  core.answers["host.disconnectSpace"] = coreFailure("conflict", "in_use", "In use");
  await openComputer(computer("oak", {}));
  await page.getByRole("button", { name: "Disconnect computer" }).click();
  const question = page.getByRole("dialog", { name: "Disconnect oak?" });
  await question.getByRole("button", { name: "Disconnect computer" }).click();
  await expect.element(page.getByText(/^Reassign this computer's Orvane agents/)).toBeVisible();
  await expect.element(question).toBeVisible();
  // The same question is answered again without being reopened, this time with success, which
  // leads back to the list.
  core.answers["host.disconnectSpace"] = {};
  await question.getByRole("button", { name: "Disconnect computer" }).click();
  await expect.element(page.getByPlaceholder("Search computers...")).toBeVisible();
  // No changing request went to the service: the unlinking is left to the host command alone.
  expect(core.changes()).toEqual([]);
});
