// What stands in for the answer of a service that can't be asked, and says why.

import { type CoreFailure, coreFailure } from "@orvane/protocol/core-protocol";
import { CoreFailureError } from "../failure.ts";
import type { LinkState } from "./service-link.ts";

const offline = coreFailure("internal", "offline", "There is no connection to the service", true);
const signedOut = coreFailure("auth", "reauth_required", "The service knows the sign-in no more");
const otherVersion = coreFailure(
  "conflict",
  "service_version",
  "The service speaks another version than this application",
);

/**
 * Partial, so a state may be left out without a type error; `reasonFor` decides what it gets then.
 */
const reasons: Partial<Readonly<Record<LinkState, CoreFailure>>> = {
  signed_out: signedOut,
  older: otherVersion,
  newer: otherVersion,
};

/**
 * `older` gives the `service_version` conflict; a state without an entry, even one added to
 * LinkState later, counts as offline.
 */
const reasonFor = (state: LinkState) => reasons[state] ?? offline;

export const noAnswer = (state: LinkState) => JSON.stringify(reasonFor(state));

/**
 * Throws just the inner `error`, where `noAnswer` serialises the whole failure; `never` lets
 * callers go on without a return.
 */
export function failOutOfReach(state: LinkState): never {
  throw new CoreFailureError(reasonFor(state).error);
}
