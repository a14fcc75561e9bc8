import type { BootstrapData } from "@orvane/protocol/records/workspace";
import type { Call, Command, LastingCommand } from "../call.ts";
import type { Changes } from "../changes.ts";
import { notFound } from "../failure.ts";
import { optionalText, text } from "../input.ts";
import { inviteRefusal } from "../workspace/invites.ts";
import { shellOf } from "../workspace/workspaces.ts";
import { ACCOUNT_ORIGIN } from "./accounts.ts";

export function getAccounts({ store }: Call): BootstrapData["accounts"] {
  return store
    .values<string>(
      "SELECT account_id FROM sign_ins GROUP BY account_id ORDER BY min(started_at), account_id",
    )
    .map((id) => ({ account_key: id, origin: ACCOUNT_ORIGIN, user_id: id }));
}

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
    shell: account ? shellOf(store, account, true) : null,
    pending_invite_code: core.state("pending_invite_code") ?? null,
  };
}

export const startBrowserSignIn: LastingCommand<"auth.startBrowserSignIn"> = async (
  { core },
  args,
) => {
  return { address: await core.signIn.start(optionalText(args, "inviteCode")) };
};

export const setPendingInviteCode: Command<"auth.setPendingInviteCode"> = (
  { core },
  args,
  changes,
) => {
  const code = optionalText(args, "code");
  core.setState("pending_invite_code", code);
  changes.tell("auth", "invite_code_changed");
  return { code };
};

export const checkInviteCode: Command<"auth.checkInviteCode"> = ({ store }, args) => {
  const refusal = inviteRefusal(store, text(args, "code"));
  return refusal ? { valid: false, refusal } : { valid: true };
};

export const signOut: Command<"auth.signOut"> = (call, args, changes) => {
  const leaving = optionalText(args, "accountKey") ?? call.account.id;
  endSignIns(call, leaving, changes);
};

/** Its data stays. Another account that is signed in takes its place. */
export function endSignIns(call: Call, accountId: string, changes: Changes): void {
  const { core, store, caller } = call;
  const active = core.activeAccount;
  if (store.run("DELETE FROM sign_ins WHERE account_id = ?", accountId) === 0)
    notFound("The account");
  changes.afterwards(() => core.leaveEnded());
  if (!caller.isHere) return;
  const next =
    active && active.id !== accountId
      ? active.id
      : store.value<string>("SELECT account_id FROM sign_ins ORDER BY seen_at DESC LIMIT 1");
  core.setState("active_account", next ?? null);
  changes.tell("auth", "auth_state_changed", { state: next ? "signed_in" : "signed_out" });
}

export const setAppearance: Command<"settings.setAppearance"> = ({ core }, args, changes) => {
  const { preferences } = core;
  const before = preferences.language;
  preferences.change({ locale: optionalText(args, "locale"), theme: optionalText(args, "theme") });
  const { language, theme, locale } = preferences;
  if (language.preference !== before.preference)
    changes.tell("settings", "language_changed", { ...language });
  else changes.tell("settings", "appearance_changed", { theme });
  return { theme, locale };
};
