/*
 * Tells pages who is signed in and with which settings, and changes both. Rows in `sign_ins` say
 * which accounts are signed in, possibly several at once, while the state `active_account` names
 * the one in use; signing out has to keep the two in step. What a page needs at its start is
 * gathered into one object from these, the preferences and the shell of the active workspace.
 * Changes of sign-in and appearance are announced through `changes`.
 */
import type { BootstrapData } from "../../../../apps/desktop/shared/records/workspace.ts";
import type { Call, Command, LastingCommand } from "../core.ts";
import { optionalText, text } from "../input.ts";
import { LOCAL_ORIGIN, shellOf } from "../people.ts";
import { tellUnread } from "../unread.ts";

/**
 * DISTINCT lists an account once, however many sign-ins it has. The account's id serves both as
 * its key and as the user id.
 */
export function getAccounts({ store }: Call): BootstrapData["accounts"] {
  const accounts = store
    .prepare<[], { id: string }>(
      "SELECT DISTINCT account_id AS id FROM sign_ins ORDER BY started_at",
    )
    .all();
  return accounts.map(({ id }) => ({ account_key: id, origin: LOCAL_ORIGIN, user_id: id }));
}

/**
 * Also answers when nobody is signed in: the active key and the shell are then null, and the rest
 * is filled in as usual.
 */
export function getBootstrap(call: Call): BootstrapData {
  const { core, store } = call;
  const account = core.activeAccount;
  return {
    stage: core.config.stage,
    version: core.config.version,
    build: core.config.build,
    locale: core.preferences.locale,
    theme: core.preferences.theme,
    accounts: getAccounts(call),
    active_account_key: account?.id ?? null,
    shell: account ? shellOf(store, account, core.activeWorkspaceId(account.id)) : null,
    pending_invite_code: core.state("pending_invite_code") ?? null,
  };
}

export const startBrowserSignIn: LastingCommand = async ({ core }, args) => {
  await core.signIn.start(optionalText(args, "inviteCode"));
  return {};
};

export const setPendingInviteCode: Command = ({ core }, args) => {
  const code = optionalText(args, "code");
  core.setState("pending_invite_code", code);
  return { code };
};

/**
 * Only looks and uses nothing up. A null limit means no limit. With max_uses 5, a code used 4
 * times is valid and one used 5 times is not; a code that expires at this very millisecond is no
 * longer valid.
 */
export const checkInviteCode: Command = ({ store }, args) => {
  const open = store
    .prepare(
      `SELECT 1 FROM invites WHERE code = ? AND (expires_at IS NULL OR expires_at > ?)
         AND (max_uses IS NULL OR uses < max_uses)`,
    )
    .get(text(args, "code"), Date.now());
  return { valid: open !== undefined };
};

export const signOut: Command = ({ core, store, account }, args, changes) => {
  const leaving = optionalText(args, "accountKey") ?? account.id;
  store.prepare("DELETE FROM sign_ins WHERE account_id = ?").run(leaving);
  // Another account than the active one has left, so the active one stays and the state is still
  // signed in.
  if (leaving !== account.id) {
    changes.tell("auth", "auth_state_changed", { state: "signed_in" });
    return;
  }
  // Runs after the delete, so the account that leaves can't be chosen again. The one seen last
  // takes over.
  const next = store
    .prepare<[], { id: string }>(
      "SELECT account_id AS id FROM sign_ins ORDER BY seen_at DESC LIMIT 1",
    )
    .get();
  core.setState("active_account", next?.id ?? null);
  changes.tell("auth", "auth_state_changed", { state: next ? "signed_in" : "signed_out" });
  if (next) tellUnread(core, next.id, changes);
  else changes.tell("badge", "badge_changed", { count: 0 });
};

export const setAppearance: Command = ({ core }, args, changes) => {
  const { preferences } = core;
  // Held from before the change, since the choice of event below compares with it.
  const before = preferences.language;
  preferences.change({ locale: optionalText(args, "locale"), theme: optionalText(args, "theme") });
  const { language, theme, locale } = preferences;
  if (language.preference !== before.preference)
    changes.tell("settings", "language_changed", { ...language });
  else changes.tell("settings", "appearance_changed", { theme });
  return { theme, locale };
};
