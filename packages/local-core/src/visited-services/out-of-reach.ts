// What stands in for the answer of a service that can't be asked, and says why.

import { coreFailure } from "@orvane/protocol/core-protocol";
import { CoreFailureError } from "../failure.ts";
import type { LinkState } from "./service-link.ts";

const offline = coreFailure("internal", "offline", "There is no connection to the service", true);
const signedOut = coreFailure("auth", "reauth_required", "The service knows the sign-in no more");

const reasonFor = (state: LinkState) => (state === "signed_out" ? signedOut : offline);

export const noAnswer = (state: LinkState) => JSON.stringify(reasonFor(state));

export function failOutOfReach(state: LinkState): never {
  throw new CoreFailureError(reasonFor(state).error);
}
