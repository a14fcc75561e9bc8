// Why a server could not be connected or used. The codes are those of the core's table.

import type { ServerTrouble } from "@orvane/protocol/web-routes";

export type ConnectorFailureCode =
  | ServerTrouble
  | "connector_not_found"
  | "connector_reauth_required"
  | "connector_link_expired"
  /** The server wants rights that its person didn't give it. */
  | "connector_access_missing"
  /** What was allowed is no longer what the server offers under that name. */
  | "connector_tool_changed"
  /** The call went out, and no answer came back. */
  | "connector_call_interrupted"
  /** Larger or longer than anything of use. */
  | "connector_answer_too_large"
  | "connector_tool_failed";

export class ConnectorFailure extends Error {
  readonly code: ConnectorFailureCode;

  constructor(code: ConnectorFailureCode, message: string) {
    super(message);
    this.code = code;
  }
}
