// The links between this computer and workspaces. A linked computer is where agent
// programs work, each agent in a folder of its own. Other computers would need a service.

import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { arch, hostname, platform } from "node:os";
import { join } from "node:path";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fail, notFound } from "../failure.ts";
import type { Store } from "../store/store.ts";
import { leads, roleIn } from "../workspace/access.ts";
import { accessOf } from "./access.ts";
import { agentsHome } from "./agents-home.ts";
import { installId, isPaused } from "./installation.ts";
import type { LocalPrograms } from "./programs.ts";

export interface LinkRow {
  readonly id: string;
  readonly workspace_id: string;
  /** The account of the person whose computer it is. */
  readonly account_id: string;
  readonly name: string;
  readonly description: string;
  readonly logo_url: string | null;
  /** Holds the folders of the agents. */
  readonly folder: string;
  readonly created_at: number;
}

export function linkOf(store: Store, workspaceId: string): LinkRow | undefined {
  return store.get<LinkRow>("SELECT * FROM computers WHERE workspace_id = ?", workspaceId);
}

/**
 * Where teammates without a program of their own run commands: beside the folders of the others,
 * whose programs obey settings that lie in a folder above.
 */
export const teammatesFolder = ({ folder }: Pick<LinkRow, "folder">): string =>
  join(folder, "Teammates");

export const workspacesWithComputerOf = ({ store, account }: Pick<Call, "store" | "account">) =>
  store.values<string>("SELECT workspace_id FROM computers WHERE account_id = ?", account.id);

export function linkById({ store }: Pick<Call, "store">, id: string): LinkRow {
  return store.get<LinkRow>("SELECT * FROM computers WHERE id = ?", id) ?? notFound("The computer");
}

/** Only who connected it, or leads the workspace, changes it. */
export function linkToChange({ store, account }: Call, id: string): LinkRow {
  const link = linkById({ store }, id);
  if (!mayChange(store, link, account.id))
    fail("permission", "forbidden", "Only the computer's owner can change it");
  return link;
}

function mayChange(store: Store, link: LinkRow, accountId: string): boolean {
  const role = roleIn(store, link.workspace_id, accountId) ?? notFound("The computer");
  return link.account_id === accountId || leads(role);
}

/** The teammates who would be lost without it. */
function agentsOn(store: Store, linkId: string): number {
  return store.value<number>("SELECT count(*) FROM agents WHERE computer_id = ?", linkId) ?? 0;
}

export function computerRecord(
  { core, store, account }: Call<{ programs: LocalPrograms }>,
  link: LinkRow,
): ComputerRecord {
  const isOnline = !isPaused(core);
  const isOwner = link.account_id === account.id;
  const canChange = mayChange(store, link, account.id);
  const { version, stage } = core.config;
  return {
    id: link.id,
    name: link.name,
    hostname: hostname(),
    description: link.description,
    logo_url: link.logo_url,
    platform: platform(),
    arch: arch(),
    model: "",
    state: isOnline ? "online" : "offline",
    version: `vyn ${version}`,
    client: { name: "orvane-desktop", dev: stage === "dev", version },
    vyn_update: null,
    host_update: null,
    last_seen_at: Date.now(),
    created_at: link.created_at,
    auto_allow: accessOf(store, link.account_id) === "all",
    machine_id: installId(core),
    can: {
      edit: canChange,
      delete: canChange && agentsOn(store, link.id) === 0,
      bind_agent: isOwner,
      auto_allow: isOwner,
    },
    capabilities: { agents: core.programs.shown },
  };
}

/** Linking again changes nothing. */
export function linkComputer(
  { core, store, account }: Call<{ programs: LocalPrograms }>,
  workspaceId: string,
  changes: Changes,
): void {
  if (linkOf(store, workspaceId)) return;
  const workspace = store.value<string>("SELECT name FROM workspaces WHERE id = ?", workspaceId);
  store.insert("computers", {
    id: randomUUID(),
    workspace_id: workspaceId,
    account_id: account.id,
    name: hostname(),
    folder: freeFolder(agentsHome(), workspace ?? ""),
    created_at: Date.now(),
  });
  changes.afterwards(() => core.programs.lookAgain());
}

export function unlinkComputer({ store }: Call, link: LinkRow, changes: Changes): void {
  const { id, account_id: accountId, workspace_id: workspaceId } = link;
  if (agentsOn(store, id) > 0) fail("conflict", "in_use", "Agents still work on this computer");
  store.run("DELETE FROM computers WHERE id = ?", id);
  store.run(
    "DELETE FROM grants WHERE kind = 'computer' AND account_id = ? AND workspace_id = ?",
    accountId,
    workspaceId,
  );
  // The list of what is allowed may stand on the page on which it was disconnected.
  changes.tell("connectors", "connectors_changed");
}

/** The folder is named as the name reads, without what file systems or people stumble over. */
export function freeFolder(
  parent: string,
  name: string,
  isTaken: (path: string) => boolean = () => false,
): string {
  const plain = name
    .normalize("NFC")
    .replace(/['’]/g, "")
    .replace(/[^\p{L}\p{N} _-]+/gu, " ")
    .replace(/\s+/g, " ")
    .trim()
    .slice(0, 60);
  for (let number = 1; ; number += 1) {
    const path = join(parent, `${plain || "Agent"}${number === 1 ? "" : ` ${number}`}`);
    if (!existsSync(path) && !isTaken(path)) return path;
  }
}
