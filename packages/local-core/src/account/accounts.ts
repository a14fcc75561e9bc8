import type { WorkspaceIdentity } from "@orvane/protocol/records/workspace";
import { SERVICE_ORIGIN } from "@orvane/protocol/service";
import type { AccountRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";

/** Accounts live on this machine; the origin is where their links lead. */
export const ACCOUNT_ORIGIN = SERVICE_ORIGIN;

export function accountById(store: Store, id: string): AccountRow | undefined {
  return store.get<AccountRow>("SELECT * FROM accounts WHERE id = ?", id);
}

export function identityOf(account: AccountRow): WorkspaceIdentity {
  return {
    origin: ACCOUNT_ORIGIN,
    account_key: account.id,
    user_id: account.id,
    name: account.name,
    email: account.email,
    avatar_url: account.avatar_url,
    guest: false,
  };
}

const familyFirst = /[\p{Script=Hangul}\p{Script=Han}]/u;
/** Teammates say names among their own words, in which these would be marks, or make a link. */
const unspoken = /www\.|[^\p{L}\p{M}\p{N}\p{Join_Control}\s'’.,·・-]+/giu;

/**
 * The name by which people are addressed. Where the family's name comes first, it alone
 * would be rude, and a title or "García," is no name by itself: such names stay whole.
 */
export function firstNameOf({ name }: Pick<AccountRow, "name">): string {
  const whole = name.replace(unspoken, " ").replace(/\s+/g, " ").trim() || name.trim();
  const [first = ""] = whole.split(/\s+/, 1);
  return familyFirst.test(whole) || /[.,]$/.test(first) ? whole : first;
}
