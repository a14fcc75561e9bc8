// Where somebody is led in an account that they are about to use: its pages open the place as soon
// as they are there.

import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import { useEffect } from "react";
import { useCoreTransport, useScopeKey } from "./core-provider.tsx";
import { useLatest } from "./latest.ts";
import { onePerTransport } from "./transport.ts";

/** By account. Only the last one counts. */
const placesAhead = onePerTransport(() => new Map<string, NavigateToPayload>());

/** Opens what was kept for this account, and gives those that are kept for others. */
export function usePlaceAhead(
  open: (place: NavigateToPayload) => void,
): Map<string, NavigateToPayload> {
  const ahead = placesAhead(useCoreTransport());
  const account = useScopeKey();
  const openHere = useLatest(open);
  useEffect(() => {
    const place = ahead.get(account);
    ahead.clear();
    if (place) openHere(place);
  }, [ahead, account, openHere]);
  return ahead;
}
