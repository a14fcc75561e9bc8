// What can be connected: the service's own connectors, then the servers and accounts
// that people brought along, which its catalogue doesn't know.

import type {
  ConnectorAccount,
  ConnectorCatalogue,
  ConnectorEntry,
  ConnectorServer,
} from "@orvane/protocol/records/connectors";

export interface ConnectorCatalog extends Required<ConnectorCatalogue> {
  readonly accounts: readonly ConnectorAccount[];
}

export interface ConnectorCategoryGroup {
  /** Null for what has no category. */
  readonly name: string | null;
  readonly title: string | null;
  readonly connectors: readonly ConnectorEntry[];
}

export const CONNECTOR_STATUS_FILTERS = ["all", "connected", "not_connected"] as const;
export type ConnectorStatusFilter = (typeof CONNECTOR_STATUS_FILTERS)[number];

export function connectorDisplayName(id: string): string {
  const words = id
    .trim()
    .replace(/^mcp[_-]+/i, "")
    .split(/[^a-z\d]+/i)
    .filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(" ") || id;
}

export function accountDisplayName(account: ConnectorAccount): string {
  const trimmed = (text: string | undefined) => text?.trim() ?? "";
  const login = trimmed(account.account_name);
  const shown = trimmed(account.display_name);
  const name = trimmed(account.name);
  return (
    trimmed(account.workspace_name) ||
    (shown !== login && shown) ||
    (name !== login && !name.includes("@") && name) ||
    connectorDisplayName(account.connector)
  );
}

function entryOf(name: string, title: string, description: string | undefined): ConnectorEntry {
  return { name, title, ...(description && { description }) };
}

export function mergeConnectorCatalog(
  catalogue: ConnectorCatalogue,
  accounts: readonly ConnectorAccount[],
  servers: readonly ConnectorServer[] = [],
): ConnectorCatalog {
  const entries = new Map((catalogue.connectors ?? []).map((entry) => [entry.name, entry]));
  for (const { name, title, host, url } of servers) {
    if (!name || entries.has(name)) continue;
    const shown = title.trim() || connectorDisplayName(name);
    entries.set(name, entryOf(name, shown, host.trim() || url.trim()));
  }
  for (const account of accounts) {
    const { connector } = account;
    if (!connector || entries.has(connector)) continue;
    const entry = entryOf(connector, accountDisplayName(account), account.account_name.trim());
    entries.set(connector, entry);
  }
  return {
    configured: catalogue.configured,
    categories: catalogue.categories ?? [],
    connectors: [...entries.values()],
    accounts: [...accounts],
  };
}

export function groupConnectorsByCategory({
  categories,
  connectors,
}: Pick<ConnectorCatalog, "categories" | "connectors">): readonly ConnectorCategoryGroup[] {
  const groups: ConnectorCategoryGroup[] = categories
    .map(({ name, title }) => ({
      name,
      title,
      connectors: connectors.filter(({ category }) => category === name),
    }))
    .filter((group) => group.connectors.length > 0);
  const others = connectors.filter(({ category }) => !groups.some(({ name }) => name === category));
  if (others.length > 0) groups.push({ name: null, title: null, connectors: others });
  const [only] = groups;
  // A heading over everything tells nothing.
  return only && groups.length === 1 ? [{ ...only, title: null }] : groups;
}
