// What callers and a core send each other, between threads as between computers: calls
// with an id are answered, and events come in between.

import type { JoinedPlace } from "./records/members.ts";

type Functions<Offered> = { readonly [Name in keyof Offered]: (...args: never[]) => unknown };

export interface FunctionCall<
  Offered extends Functions<Offered>,
  Name extends keyof Offered = keyof Offered,
> {
  /** Null when nobody waits for an answer. */
  readonly id: number | null;
  readonly name: Name;
  readonly args: Readonly<Parameters<Offered[Name]>>;
}

export type CoreNews =
  | { readonly kind: "event"; readonly text: string }
  | { readonly kind: "answer"; readonly id: number; readonly value: unknown }
  | { readonly kind: "failure"; readonly id: number; readonly error: ThrownError };

/** Copies of errors between threads lose what was added to them. */
export interface ThrownError {
  readonly message: string;
  readonly stack?: string;
  readonly code?: string;
  readonly path?: string;
}

/** What a service offers of its core over a connection. */
export interface ServiceFunctions {
  query(context: string, name: string, args: string): Promise<string>;
  command(context: string, name: string, args: string): Promise<string>;
  /** Joins by an invitation's code. Null when it opens nothing to this account. */
  join(code: string): Promise<JoinedPlace | null>;
  readCardHtml(convStreamId: string, messageId: string, blockIdx: number): Promise<string | null>;
  windowClosed(windowId: string): void;
  windowFocused(windowId: string | null): void;
  foregrounded(): void;
  notificationOpened(convStreamId: string | null): void;

  /** A computer that a member's application runs on joins a workspace; gives its name there. */
  connectComputer(workspaceId: string, about: string): Promise<string>;
  /** Which of them are there, and what runs on them. Gives all that is wanted of them. */
  offerComputers(offer: string): Promise<string>;
  /** The program is ready; gives what it is asked, or null when nobody wants it any more. */
  beginWork(workId: string, session: string): Promise<string | null>;
  /** News are numbered: what comes twice counts once. False when nobody wants the rest. */
  tellWork(workId: string, number: number, news: string): Promise<boolean>;
}

/**
 * Changes whenever an older side would misunderstand the newer one. That is rarely needed, if new
 * fields are optional: records from an older side that lack a needed one are left out.
 */
export const SERVICE_PROTOCOL = 2;
/** Where the connection is made, and the header that names the protocol. */
export const SERVICE_LINK_PATH = "/api/link";
export const PROTOCOL_HEADER = "orvane-protocol";
/**
 * Says "ended" where a connection is refused because the person ended the sign-in. With the status 410,
 * they deleted the account.
 */
export const SIGN_IN_HEADER = "orvane-sign-in";
/**
 * Why a service closes a connection: it knows the sign-in no more, or the person ended it, or deleted
 * the account. An application that doesn't know the code connects again, and hears it there.
 */
export const CLOSE_CODES = { signedOut: 4001, ended: 4002, deleted: 4003 } as const;
/** Whoever says more in one go is hung up on. Files come by themselves. */
export const MOST_CALL_BYTES = 2 * 1024 * 1024;
