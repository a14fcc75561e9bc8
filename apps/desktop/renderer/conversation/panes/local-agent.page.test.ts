/*
 * Runs the application in a browser on top of a CoreDouble and checks what people read about an
 * agent on a local computer. Each test begins with showFern, whose arguments decide whether the
 * agent's computer is there and which model it names.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { workspaceAnswers } from "../../dev/workspace-answers.ts";

/**
 * The only computer has the id "c2". Passing "c2" therefore gives Fern its computer, while "gone"
 * points to one that isn't in the list.
 */
function showFern(computerId: string, model = "small"): CoreDouble {
  const fern = {
    id: "g1",
    callsign: "Fern",
    avatar: null,
    runtime_kind: "local",
    local_runtime_id: computerId,
    local_agent_driver: "pilot",
    model,
    archived_at: null,
    can: { edit: true, talk: true },
  };
  const agents = [{ id: "pilot", name: "Pilot", models: [{ id: "small", name: "Small One" }] }];
  const studio = { id: "c2", name: "Studio", state: "online", capabilities: { agents } };
  // The two answers after the spread replace any of the same name. Paths other than the computers
  // get an empty object.
  const core = new CoreDouble({
    ...workspaceAnswers(),
    "agents.get": { agents: [fern] },
    "api.request": ({ path }: { path: string }) =>
      path === "/api/app/computers" ? { computers: [{ ...studio, can: {} }] } : {},
  });
  showApplication(core);
  return core;
}

test("A conversation names the model of an agent's program as its profile does", async () => {
  showFern("c2");
  await page.getByRole("button", { name: "Thread info" }).click();
  await expect.element(page.getByText("Small One")).toBeVisible();
});

test("An agent whose computer was disconnected is led to another, not told to wait", async () => {
  showFern("gone");
  const notice = page.getByRole("status").filter({ hasText: "currently unavailable" });
  await expect.element(notice).toHaveTextContent(/was disconnected. Choose one in its profile/);
  await expect.element(notice.getByRole("button", { name: "Edit profile" })).toBeVisible();
});

test("What a program chooses by itself has a name on its agent's card and in the palette", async () => {
  // "__default__" isn't among the program's models, which hold only "small", so its name can't
  // come from that list.
  const core = showFern("c2", "__default__");
  const name = "Use local default model";
  await page.getByRole("button", { name: "Fern", exact: true }).first().click();
  await expect.element(page.getByRole("dialog")).toHaveTextContent(name);
  await userEvent.keyboard("{Escape}");
  // The palette is opened by an event from the core, after Escape was pressed for the card's
  // dialog.
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "command_palette" });
  await page.getByRole("combobox", { name: "Command palette" }).fill("Fern");
  await expect.element(page.getByRole("option", { name })).toBeVisible();
});
