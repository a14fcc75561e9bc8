// The service's web interface, route by route: what goes along, what comes back, and
// which refusals have a meaning of their own. Local core and pages are both typed by
// this table. A name in braces stands for an identifier; `{path...}` for all that follows.

import type { AccountDeletionCheck, AuthSessionRecord } from "./records/account.ts";
import type { ActivityFeed, ActivityFilter } from "./records/activity.ts";
import type {
  AgentAssets,
  AgentChanges,
  AgentLearning,
  AgentRecord,
  ModelCatalogue,
  NewAgent,
} from "./records/agents.ts";
import type {
  ComputerApproval,
  ConnectorApproval,
  ConnectorRequest,
  GroupConnectorCards,
  MarketplaceApproval,
} from "./records/approvals.ts";
import type { AvatarValue } from "./records/avatar.ts";
import type { BillingMembersPage, LedgerFilter, LedgerPage } from "./records/billing.ts";
import type {
  ComputerDeed,
  ComputerGrant,
  ComputerRecord,
  ComputersAnswer,
  HostUpdateAnswer,
  PairingDetails,
  UserBrowser,
  UserComputer,
} from "./records/computers.ts";
import type {
  AccountCall,
  AccountCallAnswer,
  AccountWithTools,
  ConnectionAnswer,
  ConnectionBeginning,
  ConnectionOffer,
  ConnectionReason,
  ConnectionWish,
  ConnectorAccount,
  ConnectorCatalogue,
  ConnectorServer,
} from "./records/connectors.ts";
import type { GroupChanges, GroupRecord, GroupVisibility } from "./records/groups.ts";
import type {
  MarketplaceConfig,
  MarketplacePage,
  MarketplaceTarget,
} from "./records/marketplace.ts";
import type { InviteJoin, InviteRequest, MemberView, WorkspaceInvite } from "./records/members.ts";
import type { OrphanedTask, ScheduledTask, ScheduledTaskRun } from "./records/scheduled-tasks.ts";
import type { Role } from "./records/workspace.ts";

/** An answer that says no more than that it was done. */
export type Done = Readonly<Record<string, never>>;

interface People {
  readonly agent_ids: readonly string[];
  readonly user_ids: readonly string[];
}

/** `workspace`: the request says on whose behalf it goes. */
interface Route {
  readonly workspace?: true;
  readonly query?: object;
  readonly body?: object;
  readonly answer: unknown;
  readonly errors?: string;
}

/** Why a server could not be connected. */
type ConnectionErrors =
  | "connector_failed"
  | "connector_server_url_invalid"
  | "connector_server_not_public"
  | "connector_server_unreachable"
  | "connector_server_not_mcp"
  | "connector_server_auth_unsupported"
  | "connector_server_registration_unsupported"
  | "connector_server_registration_failed"
  | "connector_server_led_on"
  | "connector_server_limit";

type Routes<Table extends Record<string, Route>> = Table;

export type WebRoutes = Routes<{
  "GET /api/app/activity": {
    workspace: true;
    query: { readonly filter: ActivityFilter };
    answer: ActivityFeed;
  };
  "POST /api/app/activity/read": {
    workspace: true;
    body: { readonly filter: ActivityFilter; readonly q: ""; readonly snapshot: number };
    answer: Done;
  };

  "GET /api/app/groups": {
    workspace: true;
    answer: { readonly groups: readonly GroupRecord[] };
  };
  "POST /api/app/groups": {
    workspace: true;
    body: People & { readonly name: string; readonly visibility: GroupVisibility };
    answer: { readonly group: { readonly id: string } };
    errors: "foreign_member" | "computer_not_yours";
  };
  "PATCH /api/app/groups/{id}": { workspace: true; body: GroupChanges; answer: Done };
  "DELETE /api/app/groups/{id}": { workspace: true; answer: Done };
  "POST /api/app/groups/{id}/members": {
    workspace: true;
    body: People;
    answer: Done;
    errors: "foreign_member" | "computer_not_yours";
  };
  "DELETE /api/app/groups/{id}/members/{memberId}": {
    workspace: true;
    answer: Done;
    errors: "last_member";
  };
  "PUT /api/app/groups/{id}/seats/{agentId}": {
    workspace: true;
    body: { readonly muted: boolean };
    answer: Done;
  };
  "GET /api/app/groups/{id}/connector-cards": { workspace: true; answer: GroupConnectorCards };
  "DELETE /api/app/sessions/{id}": { workspace: true; answer: Done };

  "POST /api/app/workspaces": {
    body: { readonly name: string };
    answer: { readonly workspace: { readonly id: string; readonly name: string } };
    errors: "free_workspace_limit";
  };
  "PATCH /api/app/workspaces/{id}": {
    body: { readonly name?: string; readonly avatar?: AvatarValue | null };
    answer: Done;
  };
  "DELETE /api/app/workspaces/{id}": { answer: Done };
  "GET /api/app/workspaces/{id}/invites": {
    answer: { readonly invites: readonly WorkspaceInvite[] };
  };
  "POST /api/app/workspaces/{id}/invites": {
    body: InviteRequest;
    answer: { readonly invite: WorkspaceInvite };
  };
  "DELETE /api/app/workspaces/{id}/invites/{inviteId}": { answer: Done };
  "GET /api/app/workspaces/{id}/invite-joins": {
    answer: { readonly joins: readonly InviteJoin[] };
  };
  "PATCH /api/app/workspaces/{id}/members/{userId}": {
    body: { readonly role: Role };
    answer: Done;
    errors: "owner_role_locked" | "owner_must_transfer" | "free_workspace_limit";
  };
  "DELETE /api/app/workspaces/{id}/members/{userId}": {
    answer: Done;
    errors: "owner_must_transfer";
  };
  "GET /api/app/views/member/{userId}": {
    workspace: true;
    answer: MemberView;
    errors: "not_found";
  };

  "POST /api/app/agents": {
    workspace: true;
    body: NewAgent;
    answer: { readonly agent: AgentRecord };
    errors:
      | "callsign_taken"
      | "agent_limit_reached"
      | "computer_offline"
      | "computer_capability_missing"
      | "computer_not_yours";
  };
  "GET /api/app/agents/{id}": {
    workspace: true;
    answer: { readonly agent: AgentRecord };
    errors: "not_found";
  };
  "PATCH /api/app/agents/{id}": {
    workspace: true;
    body: AgentChanges;
    answer: Done;
    errors: "callsign_taken" | "system_agent";
  };
  "DELETE /api/app/agents/{id}": { workspace: true; answer: Done; errors: "system_agent" };
  "GET /api/app/agents/{id}/assets": { workspace: true; answer: AgentAssets };
  "GET /api/app/agents/{id}/asks": {
    workspace: true;
    query: { readonly locale: string };
    answer: { readonly asks: readonly string[] };
  };
  "GET /api/app/agents/{id}/learnings": {
    workspace: true;
    answer: { readonly learnings: readonly AgentLearning[] };
  };
  "GET /api/app/agents/{id}/resources": {
    workspace: true;
    answer: { readonly entries: readonly string[] };
  };
  "GET /api/app/agents/{id}/resources/{path...}": {
    workspace: true;
    answer: { readonly content: string };
  };
  "PUT /api/app/agents/{id}/resources/{path...}": {
    workspace: true;
    body: { readonly content: string };
    answer: Done;
  };
  "DELETE /api/app/agents/{id}/resources/{path...}": { workspace: true; answer: Done };
  "GET /api/app/models": { workspace: true; answer: ModelCatalogue };

  "GET /api/app/agent-marketplace/config": { answer: MarketplaceConfig };
  "GET /api/app/agent-marketplace": {
    query: {
      readonly locale: string;
      readonly filter?: string;
      readonly q?: string;
      readonly cursor?: string;
    };
    answer: MarketplacePage;
  };
  "POST /api/app/agent-marketplace/{id}/use": {
    workspace: true;
    body: { readonly locale: string; readonly name: string };
    answer: { readonly target: MarketplaceTarget };
    errors: "agent_limit_reached" | "not_found";
  };

  "GET /api/app/scheduled-tasks?orphaned=true": {
    workspace: true;
    answer: { readonly tasks: readonly OrphanedTask[] };
  };
  "GET /api/app/scheduled-tasks": {
    workspace: true;
    query: { readonly limit: number };
    answer: { readonly tasks: readonly ScheduledTask[] };
  };
  "PATCH /api/app/scheduled-tasks/{id}": {
    workspace: true;
    body: { readonly enabled: boolean };
    answer: Done;
    errors: "already_run" | "agent_archived";
  };
  "POST /api/app/scheduled-tasks/{id}/run": {
    workspace: true;
    answer: Done;
    errors: "already_running" | "agent_archived";
  };
  "DELETE /api/app/scheduled-tasks/{id}": { workspace: true; answer: Done };
  "GET /api/app/scheduled-tasks/{id}/runs": {
    workspace: true;
    /** The latest runs; `has_more` tells that there were others before them. */
    answer: { readonly runs: readonly ScheduledTaskRun[]; readonly has_more?: boolean };
  };

  "GET /api/app/computers": {
    workspace: true;
    answer: ComputersAnswer;
  };
  "POST /api/app/computers": {
    workspace: true;
    answer: PairingDetails & { readonly computer_id: string };
  };
  "PATCH /api/app/computers/{id}": {
    workspace: true;
    body: Pick<ComputerRecord, "name" | "description" | "logo_url">;
    answer: Done;
  };
  "DELETE /api/app/computers/{id}": { workspace: true; answer: Done };
  "POST /api/app/computers/{id}/reconnect": { workspace: true; answer: PairingDetails };
  "POST /api/app/computers/{id}/refresh": {
    workspace: true;
    answer: { readonly computer: ComputerRecord };
  };
  "POST /api/app/computers/{id}/update": {
    workspace: true;
    body: { readonly force: boolean };
    answer: HostUpdateAnswer;
    errors: "computer_busy" | "computer_busy_elsewhere";
  };
  "PUT /api/app/computers/{id}/auto-allow": {
    workspace: true;
    body: { readonly enabled: boolean };
    answer: Done;
  };
  "POST /api/app/computers/{id}/agents": {
    workspace: true;
    body: { readonly executable: string };
    answer: Done;
    errors: "computer_capability_missing";
  };
  "DELETE /api/app/computers/{id}/agents/{agentId}": {
    workspace: true;
    answer: Done;
    errors: "in_use";
  };

  "GET /api/app/me/computers": {
    answer: { readonly computers: readonly UserComputer[] };
  };
  "PATCH /api/app/me/computers/{id}": {
    body: Partial<Pick<UserComputer, "auto_allow_read" | "auto_allow_all" | "screen_enabled">>;
    answer: Done;
  };
  "GET /api/app/me/browsers": {
    answer: {
      readonly browsers: readonly UserBrowser[];
      /** False where agents have none in the cloud either. */
      readonly agents_have_browsers?: boolean;
    };
  };
  "PUT /api/app/me/browsers/{id}/auto-allow": {
    body: { readonly enabled: boolean };
    answer: Done;
  };
  "DELETE /api/app/me/browsers/{id}/sites": {
    query: { readonly origin: string };
    answer: Done;
  };
  "DELETE /api/app/me/browsers/{id}": { answer: Done };

  "GET /api/app/computer-approvals/{id}": { workspace: true; answer: ComputerApproval };
  "POST /api/app/computer-approvals/{id}/approve": {
    workspace: true;
    body?: { readonly remember: "conversation" | "computer" | "always" | "same" };
    answer: ComputerApproval;
    errors: "already_decided" | "computer_off";
  };
  "POST /api/app/computer-approvals/{id}/reject": {
    workspace: true;
    answer: ComputerApproval;
    errors: "already_decided";
  };
  /** Stops what was allowed, and runs on after its answer. */
  "POST /api/app/computer-approvals/{id}/stop": { workspace: true; answer: ComputerApproval };
  "GET /api/app/computer-grants": {
    workspace: true;
    answer: {
      readonly grants: readonly ComputerGrant[];
      /** Only of a computer that is lent to a service's workspace. */
      readonly deeds?: readonly ComputerDeed[];
    };
  };
  "DELETE /api/app/computer-grants/{id}": { workspace: true; answer: Done };
  "GET /api/app/connector-approvals/{id}": { workspace: true; answer: ConnectorApproval };
  "POST /api/app/connector-approvals/{id}/approve": {
    workspace: true;
    body?: { readonly remember: "account" | "tool" };
    answer: ConnectorApproval;
    errors: "already_decided";
  };
  "POST /api/app/connector-approvals/{id}/reject": {
    workspace: true;
    answer: ConnectorApproval;
    errors: "already_decided";
  };
  "GET /api/app/connector-requests/{id}": { workspace: true; answer: ConnectorRequest };
  "POST /api/app/connector-requests/{id}/open": {
    workspace: true;
    answer: { readonly url: string; readonly request: ConnectorRequest };
    errors: "connector_request_done";
  };
  "POST /api/app/connector-requests/{id}/cancel": {
    workspace: true;
    answer: ConnectorRequest;
    errors: "connector_request_done";
  };
  "POST /api/app/connector-requests/{id}/recheck": { workspace: true; answer: ConnectorRequest };
  "GET /api/app/marketplace-approvals/{id}": { workspace: true; answer: MarketplaceApproval };
  "POST /api/app/marketplace-approvals/{id}/approve": {
    workspace: true;
    answer: MarketplaceApproval;
    errors: "already_decided";
  };
  "POST /api/app/marketplace-approvals/{id}/reject": {
    workspace: true;
    answer: MarketplaceApproval;
    errors: "already_decided";
  };

  "GET /api/app/connectors": { answer: ConnectorCatalogue };
  "GET /api/app/connector-accounts": {
    workspace: true;
    answer: { readonly accounts: readonly ConnectorAccount[] };
  };
  /** Gone at once; the answer says whether its server could be told as well. */
  "DELETE /api/app/connector-accounts/{id}": {
    workspace: true;
    answer: { readonly told: boolean };
  };
  "GET /api/app/connector-servers": {
    workspace: true;
    answer: { readonly servers: readonly ConnectorServer[] };
  };
  "DELETE /api/app/connector-grants/{id}": { workspace: true; answer: Done };
  "GET /api/app/connector-tools": {
    workspace: true;
    answer: { readonly accounts: readonly AccountWithTools[] };
  };
  /** Their own computer has asked the account's owner. */
  "POST /api/app/connector-accounts/{id}/call": {
    workspace: true;
    body: AccountCall;
    answer: AccountCallAnswer;
  };
  "GET /api/app/connection": {
    workspace: true;
    query: ConnectionReason;
    answer: ConnectionOffer;
  };
  "POST /api/app/connection": {
    workspace: true;
    body: ConnectionWish;
    answer: ConnectionBeginning;
    errors: ConnectionErrors;
  };
  /** A state works once, for the sign-in that began with it. */
  "POST /api/app/connection/finish": {
    workspace: true;
    body: ConnectionAnswer;
    answer: Done;
    errors: ConnectionErrors;
  };

  "GET /api/app/billing/ledger": {
    workspace: true;
    query: { readonly filter: LedgerFilter; readonly cursor?: string };
    answer: LedgerPage;
  };
  "GET /api/app/billing/members": { workspace: true; answer: BillingMembersPage };
  "PATCH /api/app/billing/members/{userId}": {
    workspace: true;
    body: { readonly monthly_budget_credits: number | null };
    answer: Done;
  };

  "PATCH /api/app/me": {
    body: { readonly name?: string; readonly image?: string | null };
    answer: Done;
  };
  "GET /api/app/me/deletion": { answer: AccountDeletionCheck };
  "DELETE /api/app/me": { answer: Done; errors: "owner_must_transfer" };
  "GET /api/auth/list-sessions": { answer: readonly AuthSessionRecord[] };
  "POST /api/auth/revoke-session": { body: { readonly token: string }; answer: Done };
  "POST /api/auth/revoke-other-sessions": { answer: Done };
  /** Its link signs whoever has it in to this account, once. Only services have it. */
  "POST /api/auth/sign-in-link": { answer: { readonly code: string } };
}>;

export type WebRouteName = keyof WebRoutes;
export type ReadRouteName = Extract<WebRouteName, `GET ${string}`>;

export type RouteAnswer<Name extends WebRouteName> = WebRoutes[Name]["answer"];
export type RouteErrors<Name extends WebRouteName> = WebRoutes[Name] extends {
  readonly errors: infer Code extends string;
}
  ? Code
  : never;

type NamesIn<Path extends string> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? (Name extends `${infer Bare}...` ? Bare : Name) | NamesIn<Rest>
  : never;
/** The identifiers of a route's path, each under its own name. */
export type RouteParams<Name extends WebRouteName> = Readonly<Record<NamesIn<Name>, string>>;

type Part<Name extends WebRouteName, Key extends "query" | "body"> = {
  readonly [Given in keyof WebRoutes[Name] as Given extends Key
    ? Given
    : never]: WebRoutes[Name][Given];
};

/** All that goes along with a request: identifiers, query, body and workspace. */
export type RouteArguments<Name extends WebRouteName> = RouteParams<Name> &
  Part<Name, "query"> &
  Part<Name, "body"> &
  (WebRoutes[Name] extends { readonly workspace: true }
    ? { readonly workspaceId: string }
    : { readonly workspaceId?: string });

/** The arguments of `api.request`. */
export interface ApiRequest {
  readonly path: string;
  readonly workspaceId?: string;
  readonly query?: object;
  readonly body?: object;
  readonly method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
}

const encodePath = (path: string) => path.split("/").map(encodeURIComponent).join("/");

export function routePath<Name extends WebRouteName>(
  name: Name,
  params: RouteParams<Name>,
): string {
  const given: Readonly<Record<string, string>> = params;
  return name
    .slice(name.indexOf(" ") + 1)
    .replace(/\{(\w+)(\.{3})?\}/g, (_braces, key: string, rest?: string) =>
      (rest ? encodePath : encodeURIComponent)(given[key] ?? ""),
    );
}

export function apiRequest<Name extends WebRouteName>(
  name: Name,
  args: RouteArguments<Name>,
): ApiRequest {
  const { workspaceId, query, body } = args as Pick<ApiRequest, "workspaceId" | "query" | "body">;
  return {
    path: routePath(name, args),
    ...(workspaceId !== undefined && { workspaceId }),
    ...(query && { query }),
    ...(body && { body }),
    method: name.slice(0, name.indexOf(" ")) as ApiRequest["method"],
  };
}
