// Whoever signs in has an account, a workspace, and a sign-in that can be ended.

import { randomUUID } from "node:crypto";
import type { ModelServers } from "@orvane/model-servers";
import { nameFrom } from "@orvane/protocol/names";
import type { JoinedPlace } from "@orvane/protocol/records/members";
import { keepLanguage, type ToldLanguage } from "../account/person-language.ts";
import type { Changes } from "../changes.ts";
import type { CoreBase, CoreWith } from "../core-base.ts";
import { mayMakeWorkspaces } from "../house-rules.ts";
import type { AccountRow } from "../store/rows.ts";
import { requireWorkspaceOf } from "../teammates/first-workspace.ts";
import { joinByCode } from "../workspace/invites.ts";

export interface Person {
  readonly name: string;
  readonly email: string;
}

export interface NewSignIn {
  readonly device: string;
  readonly inviteCode: string | null;
  /** What an application on another computer shows to be let in, hashed. */
  readonly secret?: string;
  readonly address?: string;
  /** The language of that application. */
  readonly language?: ToldLanguage;
}

export function enter(
  core: CoreWith<{ models: ModelServers }>,
  { name, email }: Person,
  { device, inviteCode, secret, address, language }: NewSignIn,
  changes: Changes,
): AccountRow {
  const now = Date.now();
  const newId = randomUUID();
  const account = core.store.get<AccountRow>(
    `INSERT INTO accounts (id, email, name, created_at, invited_by)
     VALUES (?, ?, ?, ?, (SELECT created_by FROM invites WHERE code = ?))
     ON CONFLICT (email) DO UPDATE SET email = excluded.email RETURNING *`,
    newId,
    email,
    name,
    now,
    inviteCode,
  ) as AccountRow;
  if (language) keepLanguage(core.store, account.id, language);
  core.store.insert("sign_ins", {
    handle: randomUUID(),
    account_id: account.id,
    device,
    started_at: now,
    seen_at: now,
    secret: secret ?? null,
    address: address ?? null,
  });
  accept(core, account, inviteCode, changes);
  // Without an invitation, whoever runs the service vouches for a newcomer.
  const isVouchedFor = account.id === newId && inviteCode === null;
  if (isVouchedFor || mayMakeWorkspaces(core, account.id)) requireWorkspaceOf(core, account, now);
  changes.lists("/api/auth/list-sessions");
  changes.concernsPeople = true;
  return account;
}

/** The workspace of the invitation is the one that shows next. */
export function accept(
  core: CoreBase,
  { id }: AccountRow,
  inviteCode: string | null,
  changes: Changes,
): JoinedPlace | undefined {
  const joined = inviteCode === null ? undefined : joinByCode(core, id, inviteCode, changes);
  if (joined) core.setState(`active_workspace:${id}`, joined.workspaceId);
  return joined;
}

/** What somebody wrote in the form that lets them in. */
export function personFrom(form: URLSearchParams): Person {
  const [name = "", email = ""] = ["name", "email"].map((field) => form.get(field) ?? "");
  return { name: nameFrom(name), email: email.trim().toLowerCase() };
}

export function isComplete({ name, email }: Person): boolean {
  return (
    name !== "" && name.length <= 100 && email.length <= 200 && /^[^\s@]+@[^\s@]+$/.test(email)
  );
}
