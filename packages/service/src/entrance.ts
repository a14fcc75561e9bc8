// How people get in. The browser shows them our page, where an invitation or a one-time
// link vouches for them; the application that sent it there gets a code, and changes it
// for a token that only it can ask for. Tokens and links are kept as hashes.

import { chosenLocale } from "@orvane/local-core/account/person-language";
import type { Caller } from "@orvane/local-core/caller";
import type { LocalCore } from "@orvane/local-core/core";
import { mayBringAccount, mayJoin } from "@orvane/local-core/house-rules";
import {
  accept,
  enter,
  isComplete,
  type NewSignIn,
  type Person,
} from "@orvane/local-core/sign-in/enter";
import { addEntryCode, hashOf, newSecret } from "@orvane/local-core/sign-in/entry-codes";
import { inviteRefusal, openInvite, workspaceKnownBy } from "@orvane/local-core/workspace/invites";
import type { InviteRefusal, JoinedPlace } from "@orvane/protocol/records/members";

const GRANT_MS = 5 * 60_000;
/** Whoever has a link may ask again and again. Applications fetch theirs at once. */
const MOST_GRANTS = 1000;
const PAUSE_MS = 1000;

interface EntryCode {
  readonly hash: string;
  readonly email: string | null;
  readonly expires_at: number;
}

/** The people that a code lets in. */
export type Admission =
  | { readonly kind: "invited"; readonly workspace: string }
  | { readonly kind: "known"; readonly person: Person }
  | { readonly kind: "new"; readonly email: string | null }
  | { readonly kind: "refused"; readonly refusal: InviteRefusal };

interface Grant {
  readonly person: Person;
  readonly entry: string;
  /** The hash of what the application keeps for itself. */
  readonly challenge: string;
  readonly endsAt: number;
}

type Visitor = Pick<NewSignIn, "device" | "address" | "language">;

export interface SignIn {
  readonly handle: string;
  readonly accountId: string;
}

export interface Token {
  readonly token: string;
  readonly user_id: string;
  /** The language that the person chose in one of their applications. */
  readonly chosen_locale?: string | undefined;
}

export class Entrance {
  readonly #grants = new Map<string, Grant>();
  /** When and from where sign-ins were used last. Nobody waits for the disk to have that. */
  readonly #uses = new Map<string, { readonly address: string; readonly at: number }>();
  #timer: NodeJS.Timeout | undefined;

  readonly #core: LocalCore;

  constructor(core: LocalCore) {
    this.#core = core;
  }

  /** A newcomer's first link, or one for somebody who has an account. */
  makeLink(email: string | null): string {
    return addEntryCode(this.#core.store, email);
  }

  get isEmpty(): boolean {
    return !this.#core.store.has("SELECT 1 FROM accounts WHERE gone_at IS NULL");
  }

  /** `visitorId`: the account of whoever asks, where that is known. */
  look(code: string, visitorId = ""): Admission {
    const { store } = this.#core;
    const entry = this.#entryCode(code);
    if (entry) {
      const person = store.get<Person>(
        "SELECT name, email FROM accounts WHERE email = ? AND gone_at IS NULL",
        entry.email,
      );
      return person ? { kind: "known", person } : { kind: "new", email: entry.email };
    }
    const invite = openInvite(store, code);
    const isNewcomer = visitorId === "";
    const letsIn =
      invite &&
      (isNewcomer
        ? mayBringAccount(store, invite.created_by)
        : mayJoin(store, visitorId, invite.workspace_id, invite.created_at));
    const workspaceId = letsIn ? invite.workspace_id : workspaceKnownBy(store, visitorId, code);
    if (workspaceId === undefined) {
      const refusal = inviteRefusal(store, code) ?? (isNewcomer ? "used_up" : "revoked");
      return { kind: "refused", refusal };
    }
    const workspace = store.value<string>("SELECT name FROM workspaces WHERE id = ?", workspaceId);
    return { kind: "invited", workspace: workspace ?? "" };
  }

  #entryCode(code: string): EntryCode | undefined {
    return this.#core.store.get<EntryCode>(
      "SELECT * FROM entry_codes WHERE hash = ? AND expires_at > ?",
      hashOf(code),
      Date.now(),
    );
  }

  /** Why this person can't get in with the code; they may try again. */
  refusalOf(code: string, person: Person): "invalid" | "has_account" | undefined {
    const admission = this.look(code);
    if (admission.kind === "known") return undefined;
    if (!isComplete(person)) return "invalid";
    if (admission.kind === "new" && admission.email !== null && admission.email !== person.email)
      return "invalid";
    // An invitation vouches for no one but a newcomer.
    const isTaken = this.#core.store.value("SELECT 1 FROM accounts WHERE email = ?", person.email);
    return isTaken === undefined ? undefined : "has_account";
  }

  grant(entry: string, person: Person, challenge: string): string {
    const now = Date.now();
    for (const [code, { endsAt }] of this.#grants)
      if (endsAt < now || this.#grants.size >= MOST_GRANTS) this.#grants.delete(code);
    const admission = this.look(entry);
    const code = newSecret();
    this.#grants.set(code, {
      person: admission.kind === "known" ? admission.person : person,
      entry,
      challenge,
      endsAt: now + GRANT_MS,
    });
    return code;
  }

  /** Undefined when the code is used up, late, or somebody else's. */
  exchange(code: string, verifier: string, application: Visitor): Token | undefined {
    const grant = this.#grants.get(code);
    this.#grants.delete(code);
    if (!grant || grant.endsAt < Date.now() || hashOf(verifier) !== grant.challenge)
      return undefined;
    const core = this.#core;
    const { entry, person } = grant;
    return core.change((changes) => {
      // Meanwhile others may have come in with it, or somebody taken it back.
      if (this.look(entry).kind === "refused" || this.refusalOf(entry, person)) return undefined;
      const isInvite = this.#entryCode(entry) === undefined;
      core.store.run("DELETE FROM entry_codes WHERE hash = ?", hashOf(entry));
      const token = newSecret();
      const account = enter(
        core,
        person,
        {
          ...application,
          inviteCode: isInvite ? entry : null,
          secret: hashOf(token),
        },
        changes,
      );
      return {
        token,
        user_id: account.id,
        chosen_locale: chosenLocale(core.store, account.id),
      };
    });
  }

  /** The sign-in that a token stands for. */
  signInOf(token: string, address: string): SignIn | undefined {
    const signIn = this.#core.store.get<SignIn>(
      "SELECT handle, account_id AS accountId FROM sign_ins WHERE secret = ?",
      hashOf(token),
    );
    if (!signIn) return undefined;
    this.#uses.set(signIn.handle, { address, at: Date.now() });
    this.#timer ??= setTimeout(() => this.writeUses(), PAUSE_MS).unref();
    return signIn;
  }

  writeUses(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const { store } = this.#core;
    this.#core.attempt(() =>
      store.transaction(() => {
        for (const [handle, { address, at }] of this.#uses)
          store.run(
            "UPDATE sign_ins SET seen_at = ?, address = ? WHERE handle = ?",
            at,
            address,
            handle,
          );
      }),
    );
    this.#uses.clear();
  }
}

/** Somebody who has an account here follows another invitation. */
export function joinAgain(core: LocalCore, caller: Caller, code: string): JoinedPlace | null {
  const { account } = caller;
  if (!account) return null;
  return core.change((changes) => accept(core, account, code, changes)) ?? null;
}
