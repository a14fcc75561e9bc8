import { coreFailure } from "@orvane/protocol/core-protocol";
import type { ComputerStatus, UserBrowser } from "@orvane/protocol/records/computers";
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore, orchardShell } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";
import { message, snapshot } from "../../dev/workspace-answers.ts";
import { hostStatus } from "./computer-double.ts";

const here: ComputerStatus = {
  client_id: "c/1",
  install_id: "i1",
  name: "Willow",
  online: true,
  connecting: false,
  paused: false,
  auto_allow_read: true,
  auto_allow_all: false,
  screen_enabled: true,
};
const browser: UserBrowser = {
  id: "b1",
  name: "Firefox on Willow",
  online: false,
  auto_allow: true,
  sites: ["https://mail.example", "old entry"],
};

let core: CoreDouble;
let changed: unknown;
beforeEach(() => {
  core = orchardCore();
  changed = {};
  core.answers["computer.getStatus"] = here;
  core.answers["host.getStatus"] = hostStatus();
  core.answers["api.request"] = ({ method, path }: Record<string, string>) => {
    if (method !== "GET") return changed;
    return path === "/api/app/me/browsers" ? { browsers: [browser] } : {};
  };
});

async function open(tab: string) {
  showApplication(core);
  await page.getByRole("button", { name: /ada@example.com/ }).click();
  await page.getByRole("menuitem", { name: "Account settings" }).click();
  await page.getByRole("button", { name: tab }).click();
}
const changes = () =>
  core.changes().map(({ method, path, body, query }) => [method, path, body ?? query]);

test("Who listens hears that the computer is connected that an agent asked for", async () => {
  const asking = { type: "notice", key: "setup_request", request: { kind: "computer" } } as const;
  core.answers["conv.open"] = snapshot([{ ...message("m1", "agent", ""), blocks: [asking] }]);
  core.answers["computer.getStatus"] = { ...here, online: false };
  core.answers["host.getStatus"] = hostStatus({ state: "none" });
  showApplication(core);
  await expect.element(page.getByRole("button", { name: /^Connect this/ })).toBeVisible();
  core.answers["computer.getStatus"] = here;
  core.emit("computer", "computer_status_changed", here);
  const told = () => document.querySelector("body > [aria-live]")?.textContent;
  await expect.poll(told).toContain("Connected: Willow");
});

test("Agents get a free hand only after a second question", async () => {
  await open("My computer");
  // The question hides what is behind it.
  const mode = (name: string) => page.getByRole("radio", { name, includeHidden: true });
  await expect.element(mode("Auto-allow reading")).toBeChecked();
  await mode("Auto-allow reading").click();
  await mode("Allow everything").click();
  await page.getByRole("button", { name: "Cancel" }).click();
  expect(changes()).toEqual([]);
  await mode("Allow everything").click();
  const release = core.hold("api.request");
  await page.getByRole("button", { name: "Turn on" }).click();
  await expect.element(mode("Allow everything")).toBeChecked();
  changed = coreFailure("internal", "broken", "Broken");
  release();
  await expect.element(page.getByText("Could not save. Try again.")).toBeVisible();
  await expect.element(mode("Auto-allow reading")).toBeChecked();
  expect(changes()).toEqual([
    ["PATCH", "/api/app/me/computers/c%2F1", { auto_allow_read: true, auto_allow_all: true }],
  ]);
});

test("What was allowed for a conversation is listed until it is taken back", async () => {
  let grants = [{ id: "g1", kind: "computer", name: "", agent: "Ines", title: "Launch" }];
  core.answers["api.request"] = ({ method, path }: Record<string, string>) => {
    if (method === "DELETE") grants = [];
    return path === "/api/app/computer-grants" ? { grants } : {};
  };
  await open("My computer");
  const name = "Take back: Everything on this computer, Ines · Launch";
  await page.getByRole("button", { name }).click();
  await expect.element(page.getByRole("button", { name })).not.toBeInTheDocument();
  expect(changes()).toEqual([["DELETE", "/api/app/computer-grants/g1", undefined]]);
});

test("A computer that is switched off offers nothing but to switch it on", async () => {
  core.answers["computer.getStatus"] = { ...here, paused: true };
  core.answers["computer.setPaused"] = {};
  await open("My computer");
  await expect.element(page.getByText("Off", { exact: true })).toBeVisible();
  await expect.element(page.getByRole("radio", { name: "Ask every time" })).toBeDisabled();
  await expect.element(page.getByText("System permissions")).not.toBeInTheDocument();
  await page.getByRole("switch", { name: "Allow access to this computer" }).click();
  await vi.waitFor(() => expect(core.called("computer.setPaused")).toEqual([{ paused: false }]));
});

test("Nothing is allowed ahead in a service's workspaces, and access can be turned off there", async () => {
  const identity = { ...orchardShell.identity, at_service: true };
  core.answers["workspace.getShell"] = { ...orchardShell, identity };
  core.answers["computer.getStatus"] = { ...here, online: false };
  await open("My computer");
  await expect.element(page.getByText("Online", { exact: true })).toBeVisible();
  await expect.element(page.getByText("Allow everything")).not.toBeInTheDocument();
  await expect
    .element(page.getByRole("switch", { name: "Allow access to this computer" }))
    .toBeChecked();
});

test("A browser's sites are taken back by what was stored, and asking comes back at once", async () => {
  await open("Local browsers");
  await page.getByRole("button", { name: "Stop always allowing mail.example" }).click();
  await page.getByRole("button", { name: "Stop always allowing old entry" }).click();
  await page.getByRole("switch", { name: "Use any website without asking" }).click();
  await page.getByRole("button", { name: "Remove", exact: true }).click();
  await page
    .getByRole("dialog", { name: /^Remove/ })
    .getByRole("button", { name: "Remove" })
    .click();
  await vi.waitFor(() =>
    expect(changes()).toEqual([
      ["DELETE", "/api/app/me/browsers/b1/sites", { origin: "https://mail.example" }],
      ["DELETE", "/api/app/me/browsers/b1/sites", { origin: "old entry" }],
      ["PUT", "/api/app/me/browsers/b1/auto-allow", { enabled: false }],
      ["DELETE", "/api/app/me/browsers/b1", undefined],
    ]),
  );
});
