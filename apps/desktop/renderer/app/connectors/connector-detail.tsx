// One service: whether it is connected, and what its accounts were allowed for.

import { connectPageAddress } from "@orvane/protocol/connect-page";
import type {
  ConnectorAccount,
  ConnectorEntry,
  ConnectorGrant,
} from "@orvane/protocol/records/connectors";
import { SERVICE_ORIGIN } from "@orvane/protocol/service";
import { ExternalLink, X } from "lucide-react";
import { useState } from "react";
import { useConnectorErrorText } from "../../cards/connectors/error-text.ts";
import { ConnectorLogo } from "../../cards/connectors/logo.tsx";
import { connectorToolLabel } from "../../cards/connectors/tool-names.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { openWebPage } from "../../data/web-page.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useToast } from "../../design/toast.tsx";
import { type NamespacedText, useNamespacedT } from "../../i18n/provider.tsx";

interface ConnectorDetailProps {
  readonly connector: ConnectorEntry;
  readonly accounts: readonly ConnectorAccount[];
  /** What an account is allowed for has changed. */
  readonly onChange: () => void;
}

function statusOf(
  text: NamespacedText<"settings.connectors">,
  accounts: readonly ConnectorAccount[],
): string {
  if (accounts.length === 0) return text("status_not_connected");
  if (!accounts.some(({ status }) => status === "connected")) return text("status_reauth");
  const { length: count } = accounts;
  return count > 1 ? text("accounts_count", { count }) : text("status_connected");
}

export function ConnectorDetail({ connector, accounts, onChange }: ConnectorDetailProps) {
  const text = useNamespacedT("settings.connectors");
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const origin = useWorkspaceIdentity()?.origin || SERVICE_ORIGIN;
  const { execute, pending } = useCoreCommand("DELETE /api/app/connector-grants/{id}", {
    reasons: useConnectorErrorText(),
  });
  const { name, title, description } = connector;
  const isUsable = accounts.some(({ status }) => status === "connected");

  const connect = () => {
    if (!workspaceId) return;
    openWebPage(connectPageAddress({ workspaceId, connector: name }, origin));
  };
  const takeBack = async ({ id }: ConnectorGrant) => {
    if (!workspaceId || pending) return;
    if (!(await execute({ id, workspaceId })).ok) return;
    toast.message(text("grant_revoked"));
    onChange();
  };
  return (
    <li className="flex flex-col gap-2 py-3">
      <div className="flex items-center gap-3">
        <ConnectorLogo name={name} title={title} />
        <div className="min-w-0 grow">
          <div className="flex flex-wrap items-baseline gap-x-2">
            <span className="truncate font-medium">{title}</span>
            <span
              className={`shrink-0 text-xs ${isUsable ? "text-success" : "text-muted-foreground"}`}
            >
              {statusOf(text, accounts)}
            </span>
          </div>
          <p className="text-muted-foreground text-xs">
            {description || text("description_generic", { title })}
          </p>
        </div>
        <Button
          size="sm"
          variant={accounts.length > 0 ? "outline" : "default"}
          onClick={connect}
          aria-label={`${text(accounts.length > 0 ? "add_account" : "connect")}: ${title}`}
        >
          {text(accounts.length > 0 ? "add_account" : "connect")} <ExternalLink />
        </Button>
      </div>
      {accounts.map((account) => {
        const { id, grants = [] } = account;
        const shownName = account.account_name || account.name;
        return (
          <div key={id} className="flex flex-wrap items-center gap-1.5 pl-12 text-xs">
            {accounts.length > 1 && shownName && <span className="text-mention">{shownName}</span>}
            {grants.length > 0 && (
              <span className="text-muted-foreground">{text("grants_label")}</span>
            )}
            {grants.map((grant) => (
              <GrantBadge
                key={grant.id}
                label={grantText(text, grant, account.connector)}
                disabled={pending}
                onTakeBack={() => void takeBack(grant)}
              />
            ))}
            <DisconnectButton id={id} name={shownName || title} onDone={onChange} />
          </div>
        );
      })}
    </li>
  );
}

interface DisconnectButtonProps {
  readonly id: string;
  /** The name of the account, or of its service where it has none. */
  readonly name: string;
  readonly onDone: () => void;
}

function DisconnectButton({ id, name, onDone }: DisconnectButtonProps) {
  const text = useNamespacedT("settings.connectors");
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const [isAsked, setAsked] = useState(false);
  const { execute } = useCoreCommand("DELETE /api/app/connector-accounts/{id}", {
    reasons: useConnectorErrorText(),
  });
  const disconnect = async () => {
    const result = await execute({ id, workspaceId });
    if (!result.ok) return false;
    if (!result.data.told) toast.message(text("revocation_failed"));
    onDone();
    return true;
  };
  return (
    <>
      <button
        type="button"
        aria-label={`${text("disconnect")}: ${name}`}
        onClick={() => setAsked(true)}
        className="rounded px-1 text-muted-foreground underline-offset-2 hover:text-foreground hover:underline"
      >
        {text("disconnect")}
      </button>
      <ConfirmDialog
        open={isAsked}
        onOpenChange={setAsked}
        title={text("disconnect")}
        body={text("disconnect_confirm", { name })}
        cancelLabel={text("cancel")}
        confirmLabel={text("disconnect")}
        onConfirm={disconnect}
      />
    </>
  );
}

function grantText(
  text: NamespacedText<"settings.connectors">,
  { place, place_name: name, tool }: ConnectorGrant,
  connector: string,
): string {
  const where = () => {
    if (place === "own") return text("grant_place_own");
    if (place === "group") return text("grant_place_group", { group: name });
    return text("grant_place_agent", { agent: name });
  };
  if (!tool) return where();
  const label = connectorToolLabel(tool, connector, (action) => {
    const key = `approval.actions.${action}`;
    return text.has(key) ? text(key) : undefined;
  });
  return text("grant_tool", { tool: label, where: where() });
}

interface GrantBadgeProps {
  readonly label: string;
  readonly disabled: boolean;
  readonly onTakeBack: () => void;
}

function GrantBadge({ label, disabled, onTakeBack }: GrantBadgeProps) {
  const text = useNamespacedT("settings.connectors");
  return (
    <span className="inline-flex h-5.5 max-w-full items-center gap-1 rounded-full bg-muted pr-1 pl-2">
      <span className="truncate" title={label}>
        {label}
      </span>
      <button
        type="button"
        title={text("grant_revoke")}
        aria-label={`${text("grant_revoke")}: ${label}`}
        disabled={disabled}
        onClick={onTakeBack}
        className="grid size-4 shrink-0 place-items-center rounded-full text-muted-foreground hover:bg-accent hover:text-foreground disabled:opacity-50"
      >
        <X className="size-3" />
      </button>
    </span>
  );
}
