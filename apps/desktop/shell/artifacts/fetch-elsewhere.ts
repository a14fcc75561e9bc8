// The only way of pages and artifacts to other hosts. What they ask for may have been
// written by strangers, so it never leads to this machine or its network.

import { forwardRequest } from "../../platform/forward-request.ts";
import type { HostRequest, HostResponse } from "../../platform/host.ts";
import { textResponse } from "../schemes/responses.ts";
import { checkArtifactUrl } from "./url-check.ts";

export async function fetchElsewhere(request: HostRequest): Promise<HostResponse> {
  const checked = await checkArtifactUrl(request.url);
  return checked.allowed
    ? forwardRequest(request, checked.pinned)
    : textResponse(403, `blocked: ${checked.reason}`);
}
