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

/** What somebody is about to connect, for the page in their browser. */
export interface ConnectionOffer {
  /** Absent where they name a server there, or pick one. */
  readonly server?: ChosenServer;
  /** Their accounts at that server, or all of them. */
  readonly accounts: readonly OwnAccount[];
}

export interface ChosenServer {
  readonly connector: string;
  readonly title: string;
  readonly url: string;
  /** The account that is authorised anew, instead of a further one. */
  readonly account_id?: string;
}

export interface OwnAccount {
  readonly id: string;
  readonly title: string;
  /** Tells it from others at the same server. */
  readonly name: string;
  readonly is_expired: boolean;
}

/** Why the page opened: for a certain server, or for a teammate's request. */
export interface ConnectionReason {
  readonly connector?: string;
  readonly request?: string;
}

export interface ConnectionWish extends ConnectionReason {
  /** The account that is to be authorised anew. */
  readonly account?: string;
  /** The server's address, as they typed it. */
  readonly address?: string;
  readonly name: string;
  /** Where the person's own computer waits for the server's answer. */
  readonly port: number;
}

export interface ConnectionBeginning {
  /** The person has to agree there first. Absent once the account is connected. */
  readonly leave?: {
    readonly url: string;
    /** Comes back with the answer. */
    readonly state: string;
    readonly server: ChosenServer;
  };
}

/** What the server's page had the browser bring back. */
export interface ConnectionAnswer {
  readonly state: string;
  readonly code: string;
  /** Who says that they answered. */
  readonly issuers: readonly string[];
  /** The server's own word for why there is no code. */
  readonly error?: string;
  /** The teammate's request that waits for it. */
  readonly request?: string;
}

/** An account with its tools, for agents that work on its owner's own computer. */
export interface AccountWithTools {
  readonly id: string;
  readonly connector: string;
  readonly title: string;
  readonly name: string;
  readonly url: string;
  readonly tools: readonly {
    readonly name: string;
    readonly description: string;
    readonly inputSchema: Readonly<Record<string, unknown>>;
    /** Stands for all that the server says of the tool. */
    readonly print: string;
  }[];
}

export interface AccountCall {
  readonly print: string;
  readonly input: Readonly<Record<string, unknown>>;
}

export interface AccountCallAnswer {
  readonly outcome: "done" | "failed" | "stopped";
  readonly text: string;
  /** Their bytes are written in base 64. */
  readonly files: readonly {
    readonly name: string;
    readonly mimeType: string;
    readonly data: string;
  }[];
}
