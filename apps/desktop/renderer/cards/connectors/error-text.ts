/*
 * Turns an error of the core into the sentence that a person reads about a connector. The hook
 * looks up the error's code in one table and its category in a second, coarser one. What neither
 * table knows goes to coreErrorText, together with the default text for connectors. The tables
 * hold only translation keys, so the words themselves come from the i18n provider.
 */
import type { CoreTopic } from "@orvane/protocol/core-events";
import type { CoreError } from "@orvane/protocol/core-protocol";
import { useCallback } from "react";
import { coreErrorText } from "../../data/errors.ts";
import { type PlainRestOf, useI18n, useNamespacedT } from "../../i18n/provider.tsx";

export const CONNECTORS_TOPIC: CoreTopic = "connectors";

type ErrorKey = PlainRestOf<"settings.connectors.errors.">;

const errorKeys: Readonly<Record<string, ErrorKey>> = {
  connectors_unavailable: "service_unavailable",
  connectors_not_configured: "not_configured",
  connector_reauth_required: "reauth_required",
  connector_revoked: "connection_revoked",
  connector_not_found: "connector_not_found",
  connector_not_configured: "connector_not_configured",
  connector_link_expired: "session_unavailable",
  connector_no_access_step: "no_access_step",
  connector_request_done: "already_done",
  connector_server_url_invalid: "invalid_server_url",
  connector_server_not_public: "server_not_public",
  connector_server_unreachable: "server_unreachable",
  connector_server_not_mcp: "not_mcp_server",
  connector_server_auth_unsupported: "server_auth_unsupported",
  connector_server_registration_unsupported: "server_registration_unsupported",
  connector_server_registration_failed: "server_registration_failed",
  connector_server_limit: "custom_connector_limit",
  connector_servers_unavailable: "custom_servers_unavailable",
};

const categoryKeys: Readonly<Record<string, ErrorKey>> = {
  rate_limit: "rate_limited",
  not_found: "not_found",
  validation: "invalid_request",
};

/** Why something about a connector failed: by what happened, or else by its kind. */
export function useConnectorErrorText(): (error: CoreError | null) => string {
  const { t } = useI18n();
  const text = useNamespacedT("settings.connectors.errors");
  return useCallback(
    (error) => {
      // A known code wins over the category, as it says more precisely what happened. For null
      // both lookups use an empty string and find nothing, so null itself reaches coreErrorText.
      const key = errorKeys[error?.code ?? ""] ?? categoryKeys[error?.category ?? ""];
      return key ? text(key) : coreErrorText(t, error, text("default"));
    },
    [t, text],
  );
}
