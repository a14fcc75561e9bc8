export interface ConnectorCatalogue {
  /** False while connectors are not offered. */
  readonly configured: boolean;
  readonly categories?: readonly { readonly name: string; readonly title: string }[];
  readonly connectors?: readonly ConnectorEntry[];
}

export interface ConnectorEntry {
  readonly name: string;
  readonly title: string;
  readonly description?: string;
  readonly category?: string;
}

export interface ConnectorAccount {
  readonly id: string;
  readonly connector: string;
  /** Anything but "connected" needs connecting again. */
  readonly status: string;
  readonly account_name: string;
  readonly name: string;
  readonly display_name: string;
  readonly workspace_name: string;
  readonly grants: readonly ConnectorGrant[];
}

export interface ConnectorGrant {
  readonly id: string;
  /** "own", "group", or anything else for an agent. */
  readonly place: string;
  readonly place_name: string;
  /** This tool runs without asking. */
  readonly tool?: string;
}

export interface ConnectorServer {
  readonly name: string;
  readonly title: string;
  readonly host: string;
  readonly url: string;
}
