// Signing in and out at this computer, and the choice between the accounts that it has.

import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import { readInvitation } from "@orvane/protocol/invitation";
import type { BootstrapData } from "@orvane/protocol/records/workspace";
import type { Call, Command, LastingCommand, Query } from "../call.ts";
import type { Changes } from "../changes.ts";
import { notFound } from "../failure.ts";
import { type Arguments, flag, optionalText, text, wholeNumber } from "../input.ts";
import { endByPerson } from "../sign-in/ended-sign-ins.ts";
import type { SignIn } from "../sign-in/sign-in.ts";
import type { AccountRow } from "../store/rows.ts";
import type { Services } from "../visited-services/services.ts";
import { workspaceIdsOf } from "../workspace/access.ts";
import { inviteRefusal } from "../workspace/invites.ts";
import { shellOf } from "../workspace/shell.ts";
import { ACCOUNT_ORIGIN } from "./accounts.ts";
import { keepLanguage } from "./person-language.ts";

/**
 * Where services is undefined, the queries below fall back to empty lists, null or false, and only
 * the accounts in this store count.
 */
export interface AccountNeeds {
  readonly services: Services | undefined;
}

export function getAccounts({ core, store }: Call<AccountNeeds>): BootstrapData["accounts"] {
  // An account can have several sign-ins, and grouping lists it once, placed by its earliest. With
  // sign-ins started at 10 and 30 for one account and at 20 for another, the first stays ahead.
  // The id settles ties, so that the order does not waver between calls.
  const here = store.all<Pick<AccountRow, "id" | "name" | "email">>(
    `SELECT a.id, a.name, a.email FROM sign_ins s JOIN accounts a ON a.id = s.account_id
     GROUP BY a.id ORDER BY min(s.started_at), a.id`,
  );
  return [
    ...here.map(({ id, name, email }) => ({
      account_key: id,
      origin: ACCOUNT_ORIGIN,
      user_id: id,
      name,
      email,
      here: true,
      workspace_ids: workspaceIdsOf(store, id),
    })),
    ...(core.services?.records ?? []),
  ];
}

/**
 * Gathers what a page needs to start. For the active key and the shell, an account that is active
 * at a service goes before the one active here; if there is neither, both are null.
 */
export function getBootstrap(call: Call<AccountNeeds>): BootstrapData {
  const { core, store } = call;
  const account = core.activeAccount;
  const elsewhere = core.services?.active;
  return {
    stage: core.config.stage,
    version: core.config.version,
    build: core.config.build,
    locale: core.preferences.locale,
    theme: core.preferences.theme,
    accounts: getAccounts(call),
    left_accounts: core.services?.left ?? [],
    signed_out_of: core.services?.signedOutOf ?? [],
    active_account_key: elsewhere?.row.key ?? account?.id ?? null,
    shell: elsewhere?.currentShell ?? (account ? shellOf(store, account, true) : null),
    pending_invite_code: core.state("pending_invite_code") ?? null,
  };
}

export const startBrowserSignIn: LastingCommand<
  "auth.startBrowserSignIn",
  AccountNeeds & { signIn: SignIn }
> = async ({ core }, args) => {
  // An invitation that cannot be read gives a null code, just as a missing one does, and signing
  // in goes on without it.
  const invitation = optionalText(args, "inviteCode");
  const code = invitation === null ? null : (readInvitation(invitation)?.code ?? null);
  const named = optionalText(args, "origin") ?? ACCOUNT_ORIGIN;
  // The service that the invitation belongs to wins over the origin named in the arguments. The
  // origin of the local accounts counts as no service, so a call without arguments ends up at
  // signIn.start(null).
  const service =
    (invitation !== null && (await core.services?.originOf(invitation))) ||
    (named === ACCOUNT_ORIGIN ? undefined : named);
  if (service && core.services) return core.services.enter(service, code);
  return { address: await core.signIn.start(code) };
};

/** Another of those that this person has signed in with, or that kept the way back. */
export const useAccount: Command<"auth.useAccount", AccountNeeds> = (call, args, changes) => {
  const { core } = call;
  const key = text(args, "accountKey");
  // The sign-ins here are asked first; comeBackTo is tried only for a key that has none. This
  // stands before useAccount, so that an unknown key does not become the active account.
  if (!isSignedIn(call, key) && !core.services?.comeBackTo(key)) notFound("The account");
  core.useAccount(key);
  changes.tell("auth", "auth_state_changed", { state: "signed_in" });
  changes.afterwards(() => core.services?.show());
};

export const setPendingInviteCode: Command<"auth.setPendingInviteCode"> = (
  { core },
  args,
  changes,
) => {
  // A call without a code stores null, which clears a code kept earlier; getBootstrap then reports
  // that none is pending.
  const code = optionalText(args, "code");
  core.setState("pending_invite_code", code);
  changes.tell("auth", "invite_code_changed");
  return { code };
};

export const checkInviteCode: LastingCommand<"auth.checkInviteCode", AccountNeeds> = async (
  { core, store },
  args,
) => {
  const given = text(args, "code");
  const service = await core.services?.originOf(given);
  // Here valid has a third value: null means that the code belongs to a service whose check gave
  // no result. It must not be read as a refusal.
  if (service) return (await core.services?.check(service, given)) ?? { valid: null };
  // Text that is not a readable invitation is looked up as it stands, so a bare code works too.
  const refusal = inviteRefusal(store, readInvitation(given)?.code ?? given);
  return refusal ? { valid: false, refusal } : { valid: true };
};

/** Nobody need be signed in at this computer itself. */
const leavingOf = (call: Call<AccountNeeds>, args: Arguments): string =>
  optionalText(args, "accountKey") ?? (call.accountKey || call.account.id);

/**
 * Without services the answer is false, as local accounts have no count of their own here.
 */
export const hasUnsent: Query<"auth.hasUnsent", AccountNeeds> = (call, args) =>
  call.core.services?.hasUnsent(leavingOf(call, args)) ?? false;

export const signOut: Command<"auth.signOut", AccountNeeds> = (call, args, changes) => {
  const { core } = call;
  const leaving = leavingOf(call, args);
  // The order decides what signing out means: first an account at a service, then one with
  // sign-ins here, and last one that has neither, for which only forgetEnded is called. The last
  // case keeps a repeated sign-out from ending in the "not found" of endSignIns.
  if (core.services?.find(leaving)) {
    if (flag(args, "keepsWayBack")) core.services.leave(leaving);
    else {
      core.services.remove(leaving);
      // The spare copy of the store knows it by name.
      changes.deletesForGood = true;
    }
    core.services.chooseNext(leaving, changes);
  } else if (isSignedIn(call, leaving)) endSignIns(call, leaving, changes);
  else core.services?.forgetEnded(leaving);
};

/** Whoever deleted their account has left with it. */
function isSignedIn({ store }: Call, accountId: string): boolean {
  return store.has("SELECT 1 FROM sign_ins WHERE account_id = ?", accountId);
}

/** Its data stays. Another account that is signed in takes its place. */
export function endSignIns(call: Call<AccountNeeds>, accountId: string, changes: Changes): void {
  const { core, store, caller } = call;
  const own = "SELECT handle FROM sign_ins WHERE account_id = ?";
  // All sign-ins of the account are ended, not just the one that the call came through. The
  // handles are read first because endByPerson works from them.
  const signIns = store.values<string>(own, accountId);
  if (signIns.length === 0) notFound("The account");
  endByPerson(store, signIns);
  changes.afterwards(() => core.leaveEnded());
  // For a caller at another computer it ends here: the copied files and the choice of the active
  // account belong to this one.
  if (!caller.isHere) return;
  core.files.copies.forgetOf(accountId);
  core.services?.chooseNext(accountId, changes);
}

/** A service only wants to know in which language it speaks to the person. */
export const setAppearance: Command<"settings.setAppearance", AccountNeeds> = (
  call,
  args,
  changes,
) => {
  const { core, store } = call;
  const { preferences } = core;
  // Callers elsewhere change only the language kept for their own account. A theme they send is
  // not read, and the answer carries the theme of this computer.
  if (!call.caller.isHere) {
    const told = normalizeLocale(text(args, "locale"));
    const choice = optionalText(args, "choice");
    const choiceAgeMs = wholeNumber(args, "choiceAgeMs");
    keepLanguage(store, call.account.id, { locale: told, choice, choiceAgeMs });
    return { theme: preferences.theme, locale: told };
  }
  // Has to be read before preferences.change, since the comparison below decides whether a new
  // language is told or just the theme.
  const before = preferences.language;
  const chosen = optionalText(args, "locale");
  preferences.change({ locale: chosen, theme: optionalText(args, "theme") });
  const { language, theme, locale } = preferences;
  if (language.preference !== before.preference) changes.language(language);
  else changes.tell("settings", "appearance_changed", { theme });
  // A change of the theme alone leaves chosen null, and the services are told nothing.
  if (chosen !== null) changes.afterwards(() => core.services?.tellLanguage(true));
  return { theme, locale };
};
