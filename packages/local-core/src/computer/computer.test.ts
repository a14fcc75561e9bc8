import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { installDocumentedAdapter, installDoubles } from "@orvane/agent-host/test-programs";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { conversationById } from "../conversation/access.ts";
import { TestCore } from "../test-core.ts";
import { agentById } from "../workspace/agents.ts";
import { answerAhead } from "./allowed.ts";

let core: TestCore;
let workspaceId: string;

beforeEach(async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-computer-"));
  vi.stubEnv("HOME", folder);
  core = new TestCore(folder, installDoubles(join(folder, "bin"), "opencode"));
  workspaceId = await core.signIn();
});
afterEach(() => core.discard());

const computers = async () => (await core.call("GET", "/api/app/computers")).computers;
const connect = () => core.run("host.connectSpace", { workspaceId });

/** Once its programs are known. */
async function linked(): Promise<ComputerRecord> {
  await connect();
  await core.until(async () => (await computers())[0]?.capabilities.agents.length === 1);
  return (await computers())[0] as ComputerRecord;
}

const newAgent = (computer: ComputerRecord, more: object = {}) =>
  core.call("POST", "/api/app/agents", {
    callsign: "Coder",
    runtime_kind: "local",
    local_runtime_id: computer.id,
    local_agent_driver: "opencode",
    model: "large",
    ...more,
  });

test("a linked computer has its programs, and goes once no agent needs it", async () => {
  expect(await computers()).toEqual([]);
  const computer = await linked();
  expect(computer).toMatchObject({ state: "online", can: { delete: true, bind_agent: true } });
  expect(computer.capabilities.agents).toMatchObject([
    { id: "opencode", version: "1.2.3", ready: true, default_model_id: "small", custom: false },
  ]);
  const status = await core.get("host.getStatus", { workspaceId });
  expect(status.workspace_link).toMatchObject({ state: "linked", computer_id: computer.id });
  const logo = { name: "desk.png", mimeType: "image/png", data: btoa("Desk") };
  const target = { kind: "computer", id: computer.id };
  expect(await core.run("transfer.upload", { ...logo, target })).toHaveProperty("file_url");

  const { agent } = await newAgent(computer);
  expect(agent).toMatchObject({ runtime_kind: "local", local_agent_driver: "opencode" });
  expect((await computers())[0]?.can.delete).toBe(false);
  await expect(core.run("host.disconnectSpace", { workspaceId })).rejects.toThrow("in_use");
  core.events.length = 0;
  await core.call("DELETE", `/api/app/agents/${agent.id}`);
  // Pages that show the computer learn that it may go.
  expect(core.events.map(({ topic }) => topic)).toContain("list:/api/app/computers");
  await core.run("host.disconnectSpace", { workspaceId });
  expect(await computers()).toEqual([]);
});

test("a workspace that this computer isn't linked to isn't told that it is", async () => {
  const isOnline = async () => (await core.get("computer.getStatus")).online;
  expect(await isOnline()).toBe(false);
  await connect();
  expect(await isOnline()).toBe(true);
  const { workspace } = await core.call("POST", "/api/app/workspaces", { name: "Elsewhere" });
  await core.run("workspace.activate", { workspaceId: workspace.id });
  expect(await isOnline()).toBe(false);
  expect(core.events.findLast(({ kind }) => kind === "computer_status_changed")).toMatchObject({
    payload: { online: false },
  });
});

test("agents go on in the home of whoever the data was moved to", async () => {
  const { agent } = await newAgent(await linked());
  const { store } = core.core;
  const folders = () => [
    agentById(core.core.store, agent.id)?.folder,
    core.core.store.value("SELECT folder FROM computers"),
  ];
  const here = folders();
  for (const table of ["agents", "computers"])
    store.run(
      `UPDATE ${table} SET folder = replace(folder, ?, '/nowhere/anna')`,
      process.env.HOME ?? "",
    );
  expect(folders()[0]).toMatch(/^\/nowhere\/anna\/Orvane\//);
  await core.restart();
  expect(folders()).toEqual(here);
});

test("agents whose names differ by a sign alone don't share a folder", async () => {
  const computer = await linked();
  const made = await Promise.all(
    ["Ann's", "Anns", "’"].map((callsign) => newAgent(computer, { callsign })),
  );
  const folders = made.map(({ agent }) => agentById(core.core.store, agent.id)?.folder ?? "");
  expect(folders.map((folder) => basename(folder))).toEqual(["Anns", "Anns 2", "Agent"]);
});

test("agents come only to a computer that is there, with programs that it has", async () => {
  const computer = await linked();
  const refusal = (more: object) =>
    newAgent(computer, more).then(
      () => "",
      ({ message }) => message,
    );
  expect(await refusal({ local_runtime_id: "other" })).toBe("computer_offline");
  expect(await refusal({ local_agent_driver: "other" })).toBe("computer_capability_missing");
  await core.run("computer.setPaused", { paused: true });
  expect((await computers())[0]?.state).toBe("offline");
  expect(core.events.findLast(({ kind }) => kind === "host_status_changed")).toMatchObject({
    payload: { install_state: "stopped", workspace_link: { state: "linked" } },
  });
  expect(await refusal({})).toBe("computer_offline");
});

test("a program that another speaks for tells its models once that one is there", async () => {
  const bin = join(core.folder, "bin");
  installDoubles(bin, "codex", "adapter");
  const fetchWith = (script: string) =>
    writeFileSync(join(bin, "npx"), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const noConnection = "echo Nothing answers >&2; exit 1";
  fetchWith(noConnection);
  await connect();
  const codex = async () =>
    (await computers())[0]?.capabilities.agents.find(({ id }) => id === "codex");
  await core.until(async () => (await codex()) !== undefined);
  expect(await codex()).toMatchObject({ models: [{ id: "__default__" }] });
  const refresh = async () =>
    core.call("POST", `/api/app/computers/${(await computers())[0]?.id}/refresh`);
  const error = expect.stringContaining("Nothing answers");
  await refresh();
  expect(await codex()).toMatchObject({ models: [], error });
  await core.restart();
  core.core.programs.lookAgain();
  await core.until(async () => (await codex())?.error === null);
  expect(await codex()).toMatchObject({ models: [{ id: "__default__" }] });

  fetchWith('case "$*" in *--package*) ;; *) exec adapter;; esac');
  await refresh();
  const known = [{ id: "small", supported_reasoning_efforts: ["low", "high"] }, { id: "large" }];
  expect(await codex()).toMatchObject({ models: known, default_model_id: "small" });

  fetchWith(noConnection);
  await core.restart();
  await refresh();
  expect(await codex()).toMatchObject({ models: known, error });

  // Its agents go on being asked, however often it fails to tell them.
  fetchWith('case "$*" in *--package*) ;; *) exit 1;; esac');
  for (const _time of [1, 2]) await refresh();
  expect(await codex()).toMatchObject({ models: known, error: expect.any(String) });
});

test("a program added by hand stays, under its name, until no agent works with it", async () => {
  const computer = await linked();
  const path = `/api/app/computers/${computer.id}/agents`;
  await expect(core.call("POST", path, { executable: "/bin/true" })).rejects.toThrow(
    "computer_capability_missing",
  );
  const executable = installDocumentedAdapter(core.folder);
  await core.call("POST", path, { executable });
  await core.restart();
  const found = async () =>
    (await computers())[0]?.capabilities.agents.find(({ custom }) => custom);
  const own = await found();
  expect(own).toMatchObject({ name: "Notary", ready: true });
  const { agent } = await newAgent(computer, { local_agent_driver: own?.id, model: "plain" });
  await expect(core.call("DELETE", `${path}/${own?.id}`)).rejects.toThrow("in_use");
  writeFileSync(executable, "#!/bin/sh\nexit 1\n");
  for (const _time of [1, 2]) await core.call("POST", `/api/app/computers/${computer.id}/refresh`);
  expect(await found()).toMatchObject({ name: "Notary", error: expect.any(String) });
  await core.call("DELETE", `/api/app/agents/${agent.id}`);
  await core.call("DELETE", `${path}/${own?.id}`);
  expect((await computers())[0]?.capabilities.agents).toHaveLength(1);
});

test("all pages say the same of what agents may do, and it is so for their owner alone", async () => {
  const { id } = await linked();
  const mine = async () => (await core.call("GET", "/api/app/me/computers")).computers[0];
  const set = async (read: boolean, all: boolean) =>
    core.call("PATCH", `/api/app/me/computers/${(await mine())?.id}`, {
      auto_allow_read: read,
      auto_allow_all: all,
    });
  const shown = async () => {
    const own = await mine();
    return [own?.auto_allow_read, own?.auto_allow_all, (await computers())[0]?.auto_allow];
  };
  await core.call("PUT", `/api/app/computers/${id}/auto-allow`, { enabled: true });
  expect(await shown()).toEqual([true, true, true]);
  await set(false, false);
  expect(await shown()).toEqual([false, false, false]);
  await set(true, true);
  expect(await shown()).toEqual([true, true, true]);

  const { agent } = await newAgent(await linked());
  const conversation = conversationById(core.core.store, await core.session(workspaceId, "Coder"));
  const make = {
    kind: "computer",
    tool: "exec",
    summary: "",
    input: { command: "make", cwd: "/tmp" },
  } as const;
  const answerFor = (ownerId: string) =>
    answerAhead(
      core.core,
      { conversation, agent: agentById(core.core.store, agent.id), ownerId },
      make,
    );
  const ann = conversation.owner_id ?? "";
  expect([answerFor(ann), answerFor("somebody")]).toEqual([true, false]);
  await core.call("PUT", `/api/app/computers/${id}/auto-allow`, { enabled: false });
  expect(await shown()).toEqual([false, false, false]);
  expect(answerFor(ann)).toBeUndefined();
});
