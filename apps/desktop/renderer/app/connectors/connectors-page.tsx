// Which services agents may read, by category. Accounts are connected on the web; what
// they were allowed for can be taken back here.

import { Cable } from "lucide-react";
import { useState } from "react";
import { useApiQuery, useRefetchOnFocus } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { asOneQuery, LoadFailure } from "../../design/load-failure.tsx";
import { PillToggle } from "../../design/pill-toggle.tsx";
import { ChoiceRow } from "../../design/segmented-control.tsx";
import { SelectField } from "../../design/select.tsx";
import { SettingsSection } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import {
  CONNECTOR_STATUS_FILTERS,
  type ConnectorCatalog,
  type ConnectorStatusFilter,
  groupConnectorsByCategory,
  mergeConnectorCatalog,
} from "./catalogue.ts";
import { ConnectorDetail } from "./connector-detail.tsx";

/**
 * The topic the three queries below share. Two of them add further ones, because their answers
 * also contain words or names that change elsewhere.
 */
const topics = ["connectors"] as const;

/**
 * Asks in two steps: the catalogue comes first, and accounts and servers are enabled once it says
 * that connectors are configured. A place without connectors is therefore never asked for
 * accounts.
 */
function useConnectors() {
  const workspaceId = useWorkspaceId();
  const catalogue = useApiQuery(
    "GET /api/app/connectors",
    { workspaceId },
    // The core words its own entries in the chosen language.
    { topics: [...topics, "settings"] },
  );
  // False as well while the catalogue is loading or has failed, so by itself it does not mean "not
  // offered". The order of the checks in `body` depends on this.
  const configured = catalogue.data?.configured === true;
  const options = { topics, enabled: configured };
  const accounts = useApiQuery(
    "GET /api/app/connector-accounts",
    { workspaceId },
    // Their grants name teammates and groups.
    { ...options, topics: [...topics, `agents:${workspaceId}`, `inbox:${workspaceId}`] },
  );
  const servers = useApiQuery("GET /api/app/connector-servers", { workspaceId }, options);
  // People come back from the web page on which they connected an account.
  useRefetchOnFocus([catalogue, accounts, servers]);
  return { catalogue, configured, accounts, servers };
}

export function ConnectorsSettings() {
  const text = useNamespacedT("settings.connectors");
  const { catalogue, configured, accounts, servers } = useConnectors();
  // A query with older data is not missing, even if its last refetch failed. The list then stays
  // on the page instead of giving way to the failure.
  const isMissing = (query: typeof catalogue | typeof accounts) => !query.data && query.isError;
  const body = () => {
    const notOffered = <p className="text-muted-foreground">{text("not_configured")}</p>;
    // Services of earlier releases refuse the question.
    if (catalogue.error?.code === "forbidden") return notOffered;
    // Accounts count here only where connectors are configured, since otherwise their query is
    // disabled. Servers are left out: without their answer the directory is drawn with an empty
    // list of them.
    if (isMissing(catalogue) || (configured && isMissing(accounts)))
      return (
        <LoadFailure
          query={asOneQuery([catalogue, accounts])}
          title={text("load_failed")}
          retry={text("retry")}
        />
      );
    if (!catalogue.data || (configured && !accounts.data)) return <Skeleton className="h-40" />;
    // Must come after the check for loading. `configured` is false until the catalogue has
    // arrived, so an earlier check would show "not configured" during each first load.
    if (!configured) return notOffered;
    // The three answers are merged anew with each render. A change in a row refetches the accounts
    // alone, as neither the catalogue nor the servers tell what was granted.
    return (
      <ConnectorDirectory
        catalog={mergeConnectorCatalog(
          catalogue.data,
          accounts.data?.accounts ?? [],
          servers.data?.servers ?? [],
        )}
        onChange={() => void accounts.refetch()}
      />
    );
  };
  return (
    <SettingsSection icon={Cable} title={text("title")} description={text("description")}>
      {body()}
    </SettingsSection>
  );
}

interface ConnectorDirectoryProps {
  readonly catalog: ConnectorCatalog;
  readonly onChange: () => void;
}

function ConnectorDirectory({ catalog, onChange }: ConnectorDirectoryProps) {
  const text = useNamespacedT("settings.connectors");
  // What was last pressed, which may name a category that a newer catalogue no longer has. Use
  // `category` below for what is in force.
  const [wanted, setCategory] = useState<string | null>(null);
  const [status, setStatus] = useState<ConnectorStatusFilter>("all");
  if (catalog.connectors.length === 0)
    return <p className="text-muted-foreground">{text("empty")}</p>;

  const accountsOf = (name: string) =>
    catalog.accounts.filter(({ connector }) => connector === name);
  // The comparison `> 0` binds tighter than `===`, so this asks whether "has an account" equals
  // "connected is wanted". A service with 0 accounts gives false, and under a filter other than
  // "connected" false === false lets it pass.
  const passes = (name: string, filter: ConnectorStatusFilter) =>
    filter === "all" || accountsOf(name).length > 0 === (filter === "connected");
  const groups = groupConnectorsByCategory(catalog);
  // The group whose name is null gets no tab of its own. Its services are found under the tab for
  // all, whose name is null too.
  const named = groups.filter(({ name }) => name !== null);
  // Falls back to null, which means all, if the wanted category is gone. Without this the page
  // would stay empty with no tab selected.
  const category = named.some(({ name }) => name === wanted) ? wanted : null;
  // Groups left without a service by the status filter are dropped, so no heading stands alone,
  // and an empty result is what brings up the "no match" line.
  const visible = groups
    .filter(({ name }) => category === null || name === category)
    .map((group) => ({
      ...group,
      connectors: group.connectors.filter(({ name }) => passes(name, status)),
    }))
    .filter(({ connectors }) => connectors.length > 0);
  return (
    <div className="flex flex-col gap-5">
      <div className="flex flex-wrap items-center justify-between gap-2">
        {named.length > 1 && (
          <ChoiceRow
            role="tablist"
            aria-label={text("categories")}
            className="flex flex-wrap gap-1.5"
          >
            {[{ name: null, title: text("category_all") }, ...named].map(({ name, title }) => (
              <PillToggle
                key={name}
                role="tab"
                selected={name === category}
                onClick={() => setCategory(name)}
              >
                {title || name}
              </PillToggle>
            ))}
          </ChoiceRow>
        )}
        <SelectField
          aria-label={text("status_filter")}
          size="sm"
          className={`ml-auto w-48 ${status === "all" ? "" : "border-primary font-medium"}`}
          value={status}
          onValueChange={setStatus}
          options={CONNECTOR_STATUS_FILTERS.map((value) => {
            // Counted over the whole catalogue and not over the chosen category. "Connected (1)"
            // can thus lead to an empty list while another category is selected.
            const count = catalog.connectors.filter(({ name }) => passes(name, value)).length;
            return { value, label: `${text(`status_filter_${value}`)} (${count})` };
          })}
        />
      </div>
      {visible.length === 0 && <p className="text-muted-foreground">{text("no_match")}</p>}
      {visible.map(({ name, title, connectors }) => (
        <section key={name} className="flex flex-col gap-1">
          {title && category === null && <h3 className="font-medium">{title}</h3>}
          <ul className="divide-y">
            {connectors.map((connector) => (
              <ConnectorDetail
                key={connector.name}
                connector={connector}
                accounts={accountsOf(connector.name)}
                onChange={onChange}
              />
            ))}
          </ul>
        </section>
      ))}
    </div>
  );
}
