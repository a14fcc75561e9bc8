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

/**
 * Both lists are required, so whoever adds only agents still sends an empty user_ids.
 */
interface People {
  readonly agent_ids: readonly string[];
  readonly user_ids: readonly string[];
}

/**
 * What an entry of the tables must fit. Only the answer is required. An entry without a query or
 * body asks for none in RouteArguments, and one without errors makes RouteErrors never.
 */
interface Route {
  /**
   * Loose on purpose of the check: the exact type stays in the entry, and Part takes it from
   * there.
   */
  readonly query?: object;
  readonly body?: object;
  readonly answer: unknown;
  /**
   * A union of literal codes, which RouteErrors hands on to callers.
   */
  readonly errors?: string;
}

/** What is wrong with a server that somebody wants to connect. */
export type ServerTrouble =
  | "connector_server_url_invalid"
  | "connector_server_not_public"
  | "connector_server_unreachable"
  | "connector_server_not_mcp"
  | "connector_server_auth_unsupported"
  | "connector_server_registration_unsupported"
  | "connector_server_registration_failed"
  /** The person was led on to somebody else's sign-in page. */
  | "connector_server_led_on"
  | "connector_server_limit";
/**
 * Shared by the beginning and the finish of a connection, so a new ServerTrouble reaches both.
 */
type ConnectionErrors = ServerTrouble | "connector_failed";

/**
 * Gives back the table unchanged and only checks it against Route, so the literal names and exact
 * answers survive. Extra keys pass this check, so optional ones must be spelt exactly: codes under
 * "error" would be missing from RouteErrors. The tables are type literals because an interface
 * doesn't fit a Record with string keys.
 */
type Routes<Table extends Record<string, Route>> = Table;

/** Each request says in which workspace it is made. */
type WorkspaceRoutes = Routes<{
  "GET /api/app/activity": { query: { readonly filter: ActivityFilter }; answer: ActivityFeed };
  "POST /api/app/activity/read": {
    body: { readonly filter: ActivityFilter; readonly q: ""; readonly snapshot: number };
    answer: Done;
  };

  "GET /api/app/groups": { answer: { readonly groups: readonly GroupRecord[] } };
  "POST /api/app/groups": {
    /**
     * The intersection makes one flat body: agent_ids, user_ids, name and visibility side by side.
     */
    body: People & { readonly name: string; readonly visibility: GroupVisibility };
    /**
     * Only the id comes back; whole records come from the GET route for groups.
     */
    answer: { readonly group: { readonly id: string } };
    errors: "foreign_member" | "computer_not_yours";
  };
  "PATCH /api/app/groups/{id}": { body: GroupChanges; answer: Done };
  "DELETE /api/app/groups/{id}": { answer: Done };
  "POST /api/app/groups/{id}/members": {
    body: People;
    answer: Done;
    /**
     * The same codes as for a new group, whose body names People as well.
     */
    errors: "foreign_member" | "computer_not_yours";
  };
  "DELETE /api/app/groups/{id}/members/{memberId}": { answer: Done; errors: "last_member" };
  "PUT /api/app/groups/{id}/seats/{agentId}": { body: { readonly muted: boolean }; answer: Done };
  "GET /api/app/groups/{id}/connector-cards": { answer: GroupConnectorCards };
  "DELETE /api/app/sessions/{id}": { answer: Done };
  "GET /api/app/views/member/{userId}": { answer: MemberView; errors: "not_found" };

  "POST /api/app/agents": {
    body: NewAgent;
    answer: { readonly agent: AgentRecord };
    /**
     * Callers can match just these five by type. A code that isn't listed here doesn't exist for
     * RouteErrors.
     */
    errors:
      | "callsign_taken"
      | "agent_limit_reached"
      | "computer_offline"
      | "computer_capability_missing"
      | "computer_not_yours";
  };
  "GET /api/app/agents/{id}": { answer: { readonly agent: AgentRecord }; errors: "not_found" };
  "PATCH /api/app/agents/{id}": {
    body: AgentChanges;
    answer: Done;
    /**
     * Deleting an agent can be refused with system_agent too, but not with callsign_taken.
     */
    errors: "callsign_taken" | "system_agent";
  };
  "DELETE /api/app/agents/{id}": { answer: Done; errors: "system_agent" };
  "GET /api/app/agents/{id}/assets": { answer: AgentAssets };
  "GET /api/app/agents/{id}/asks": {
    query: { readonly locale: string };
    answer: { readonly asks: readonly string[] };
  };
  "GET /api/app/agents/{id}/learnings": {
    answer: { readonly learnings: readonly AgentLearning[] };
  };
  "GET /api/app/agents/{id}/resources": { answer: { readonly entries: readonly string[] } };
  "GET /api/app/agents/{id}/resources/{path...}": { answer: { readonly content: string } };
  "PUT /api/app/agents/{id}/resources/{path...}": {
    /**
     * The caller gives the place as `path`, without the dots, and its slashes stay slashes.
     */
    body: { readonly content: string };
    answer: Done;
  };
  "DELETE /api/app/agents/{id}/resources/{path...}": { answer: Done };
  "GET /api/app/models": { answer: ModelCatalogue };

  "POST /api/app/agent-marketplace/{id}/use": {
    body: { readonly locale: string; readonly name: string };
    answer: { readonly target: MarketplaceTarget };
    errors: "agent_limit_reached" | "not_found";
  };

  "GET /api/app/scheduled-tasks?orphaned=true": {
    /**
     * The query is part of the name here, which gives this list an answer type of its own.
     * routePath keeps everything behind the method, so "?orphaned=true" ends up in the path and
     * the caller passes no query.
     */
    answer: { readonly tasks: readonly OrphanedTask[] };
  };
  "GET /api/app/scheduled-tasks": {
    /**
     * Required, unlike the route above, which is a different key although both go to the same
     * path.
     */
    query: { readonly limit: number };
    answer: { readonly tasks: readonly ScheduledTask[] };
  };
  "PATCH /api/app/scheduled-tasks/{id}": {
    body: { readonly enabled: boolean };
    answer: Done;
    /**
     * Not to be mixed up with already_running, which only the run route below can answer.
     */
    errors: "already_run" | "agent_archived";
  };
  "POST /api/app/scheduled-tasks/{id}/run": {
    answer: Done;
    errors: "already_running" | "agent_archived";
  };
  "DELETE /api/app/scheduled-tasks/{id}": { answer: Done };
  "GET /api/app/scheduled-tasks/{id}/runs": {
    /** The latest runs; `has_more` tells that there were others before them. */
    answer: { readonly runs: readonly ScheduledTaskRun[]; readonly has_more?: boolean };
  };

  "GET /api/app/computers": { answer: ComputersAnswer };
  "POST /api/app/computers": { answer: PairingDetails & { readonly computer_id: string } };
  "PATCH /api/app/computers/{id}": {
    /**
     * Picked from the record, so the types of these fields follow it. Pick adds no question marks:
     * a field that the record requires has to be sent even if it stays as it was.
     */
    body: Pick<ComputerRecord, "name" | "description" | "logo_url">;
    answer: Done;
  };
  "DELETE /api/app/computers/{id}": { answer: Done };
  "POST /api/app/computers/{id}/reconnect": { answer: PairingDetails };
  "POST /api/app/computers/{id}/refresh": { answer: { readonly computer: ComputerRecord } };
  "POST /api/app/computers/{id}/update": {
    body: { readonly force: boolean };
    answer: HostUpdateAnswer;
    errors: "computer_busy" | "computer_busy_elsewhere";
  };
  "PUT /api/app/computers/{id}/auto-allow": { body: { readonly enabled: boolean }; answer: Done };
  "POST /api/app/computers/{id}/agents": {
    body: { readonly executable: string };
    answer: Done;
    errors: "computer_capability_missing";
  };
  "DELETE /api/app/computers/{id}/agents/{agentId}": { answer: Done; errors: "in_use" };

  "GET /api/app/computer-approvals/{id}": { answer: ComputerApproval };
  "POST /api/app/computer-approvals/{id}/approve": {
    /**
     * The body itself is optional, and Part keeps that question mark, so an approval can be sent
     * without one. If it is sent, remember must be in it.
     */
    body?: { readonly remember: "conversation" | "computer" | "always" | "same" };
    answer: ComputerApproval;
    errors: "already_decided" | "computer_off";
  };
  "POST /api/app/computer-approvals/{id}/reject": {
    answer: ComputerApproval;
    errors: "already_decided";
  };
  /** Stops what was allowed, and runs on after its answer. */
  "POST /api/app/computer-approvals/{id}/stop": { answer: ComputerApproval };
  "GET /api/app/computer-grants": {
    /**
     * Two lists in one answer; a caller has to allow for the second being absent.
     */
    answer: {
      readonly grants: readonly ComputerGrant[];
      /** Only of a computer that is lent to a service's workspace. */
      readonly deeds?: readonly ComputerDeed[];
    };
  };
  "DELETE /api/app/computer-grants/{id}": { answer: Done };
  "GET /api/app/connector-approvals/{id}": { answer: ConnectorApproval };
  "POST /api/app/connector-approvals/{id}/approve": {
    /**
     * Other choices than for a computer's approval, so the two bodies can't stand in for each
     * other.
     */
    body?: { readonly remember: "account" | "tool" };
    answer: ConnectorApproval;
    errors: "already_decided";
  };
  "POST /api/app/connector-approvals/{id}/reject": {
    answer: ConnectorApproval;
    errors: "already_decided";
  };
  "GET /api/app/connector-requests/{id}": { answer: ConnectorRequest };
  "POST /api/app/connector-requests/{id}/open": {
    /**
     * The request comes back beside the address, so its new state needs no second call.
     */
    answer: { readonly url: string; readonly request: ConnectorRequest };
    errors: "connector_request_done";
  };
  "POST /api/app/connector-requests/{id}/cancel": {
    answer: ConnectorRequest;
    errors: "connector_request_done";
  };
  "POST /api/app/connector-requests/{id}/recheck": { answer: ConnectorRequest };
  "GET /api/app/marketplace-approvals/{id}": { answer: MarketplaceApproval };
  "POST /api/app/marketplace-approvals/{id}/approve": {
    answer: MarketplaceApproval;
    errors: "already_decided";
  };
  "POST /api/app/marketplace-approvals/{id}/reject": {
    answer: MarketplaceApproval;
    errors: "already_decided";
  };

  "GET /api/app/connector-accounts": { answer: { readonly accounts: readonly ConnectorAccount[] } };
  /** Gone at once; the answer says whether its server could be told as well. */
  "DELETE /api/app/connector-accounts/{id}": { answer: { readonly told: boolean } };
  "GET /api/app/connector-servers": { answer: { readonly servers: readonly ConnectorServer[] } };
  "DELETE /api/app/connector-grants/{id}": { answer: Done };
  "GET /api/app/connector-tools": { answer: { readonly accounts: readonly AccountWithTools[] } };
  /** Their own computer has asked the account's owner. */
  "POST /api/app/connector-accounts/{id}/call": { body: AccountCall; answer: AccountCallAnswer };
  "GET /api/app/connection": { query: ConnectionReason; answer: ConnectionOffer };
  "POST /api/app/connection": {
    body: ConnectionWish;
    answer: ConnectionBeginning;
    /**
     * Both steps can fail with the same codes, so one handler can serve them.
     */
    errors: ConnectionErrors;
  };
  /** A state works once, for the sign-in that began with it. */
  "POST /api/app/connection/finish": {
    body: ConnectionAnswer;
    answer: Done;
    errors: ConnectionErrors;
  };

  "GET /api/app/billing/ledger": {
    query: { readonly filter: LedgerFilter; readonly cursor?: string };
    answer: LedgerPage;
  };
  "GET /api/app/billing/members": { answer: BillingMembersPage };
  "PATCH /api/app/billing/members/{userId}": {
    /**
     * Null is a value to be sent, not the same as leaving the key out, which the type refuses.
     */
    body: { readonly monthly_budget_credits: number | null };
    answer: Done;
  };
}>;

/** Of the person, or of a workspace that the path names. */
type OtherRoutes = Routes<{
  "POST /api/app/workspaces": {
    body: { readonly name: string };
    answer: { readonly workspace: { readonly id: string; readonly name: string } };
    errors: "free_workspace_limit";
  };
  "PATCH /api/app/workspaces/{id}": {
    /**
     * Either key may be missing. For the avatar, absent, null and a value are three different
     * requests.
     */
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
    /**
     * Removing a member shares only owner_must_transfer, and making a workspace shares only
     * free_workspace_limit.
     */
    errors: "owner_role_locked" | "owner_must_transfer" | "free_workspace_limit";
  };
  "DELETE /api/app/workspaces/{id}/members/{userId}": {
    answer: Done;
    errors: "owner_must_transfer";
  };

  "GET /api/app/agent-marketplace/config": { answer: MarketplaceConfig };
  "GET /api/app/agent-marketplace": {
    /**
     * Only the locale is required; a call without the other three is complete.
     */
    query: {
      readonly locale: string;
      readonly filter?: string;
      readonly q?: string;
      readonly cursor?: string;
    };
    answer: MarketplacePage;
  };

  "GET /api/app/me/computers": { answer: { readonly computers: readonly UserComputer[] } };
  "PATCH /api/app/me/computers/{id}": {
    /**
     * Partial lets a caller send one switch alone, where the workspace's route for a computer
     * picks its fields without it.
     */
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
  "PUT /api/app/me/browsers/{id}/auto-allow": { body: { readonly enabled: boolean }; answer: Done };
  "DELETE /api/app/me/browsers/{id}/sites": { query: { readonly origin: string }; answer: Done };
  "DELETE /api/app/me/browsers/{id}": { answer: Done };

  "GET /api/app/connectors": { answer: ConnectorCatalogue };

  "PATCH /api/app/me": {
    /**
     * As with a workspace's avatar, a null image is different from none given.
     */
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

/**
 * Joins both tables under one set of names. They stay apart as types because RouteArguments asks
 * which of them a name is from: moving a route to the other table changes whether its callers must
 * give a workspaceId.
 */
export interface WebRoutes extends WorkspaceRoutes, OtherRoutes {}

/**
 * A union of literal names, so a misspelt route fails to compile.
 */
export type WebRouteName = keyof WebRoutes;
/**
 * Picked by the text before the path, so a new GET route belongs to it without being listed.
 */
export type ReadRouteName = Extract<WebRouteName, `GET ${string}`>;

/**
 * For a union of names this is the union of their answers.
 */
export type RouteAnswer<Name extends WebRouteName> = WebRoutes[Name]["answer"];
/**
 * The entry is tested as a whole, not name by name. Given a union in which one route has no
 * errors, the result is never, even if the others have some; ask for one name at a time.
 */
export type RouteErrors<Name extends WebRouteName> = WebRoutes[Name] extends {
  readonly errors: infer Code extends string;
}
  ? Code
  : never;

/**
 * Takes the text between the first pair of braces and goes on with the rest. "PUT
 * /api/app/groups/{id}/seats/{agentId}" gives "id", then "agentId" from "/seats/{agentId}", then
 * never, which adds nothing to the union. "{path...}" loses its dots and gives "path". A name
 * without braces gives never, and so RouteParams without keys.
 */
type NamesIn<Path extends string> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? (Name extends `${infer Bare}...` ? Bare : Name) | NamesIn<Rest>
  : never;
/** The identifiers of a route's path, each under its own name. */
export type RouteParams<Name extends WebRouteName> = Readonly<Record<NamesIn<Name>, string>>;

/**
 * Keeps the one key if the entry has it, and is an empty object type if not, so that
 * RouteArguments can join the pieces without asking for a query or body that the route doesn't
 * take. Going through the entry's own keys also keeps their question marks; a plain Record would
 * make an optional body required.
 */
type Part<Name extends WebRouteName, Key extends "query" | "body"> = {
  readonly [Given in keyof WebRoutes[Name] as Given extends Key
    ? Given
    : never]: WebRoutes[Name][Given];
};

/** All that goes along with a request: identifiers, query, body and workspace. */
export type RouteArguments<Name extends WebRouteName> = RouteParams<Name> &
  Part<Name, "query"> &
  Part<Name, "body"> &
  (Name extends keyof WorkspaceRoutes
    ? { readonly workspaceId: string }
    : { readonly workspaceId?: string });

/** The arguments of `api.request`. */
export interface ApiRequest {
  /**
   * The braces are filled and the values escaped already, so escaping it again would spoil it:
   * "%2F" would become "%252F".
   */
  readonly path: string;
  readonly workspaceId?: string;
  /**
   * Only `object`, as the exact type was checked where apiRequest was called.
   */
  readonly query?: object;
  readonly body?: object;
  /**
   * apiRequest casts to this list and doesn't check it. The tables take any string as a name, so a
   * route with another method needs it added here by hand.
   */
  readonly method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
}

/**
 * Escapes piece by piece, since encodeURIComponent on the whole would turn the slashes into "%2F".
 * "memory/team notes.md" becomes "memory/team%20notes.md".
 */
const encodePath = (path: string) => path.split("/").map(encodeURIComponent).join("/");

/**
 * Fills the braces of a route's name. It reads only the keys that the name mentions, which is why
 * apiRequest can hand over all its arguments, query and body included.
 */
export function routePath<Name extends WebRouteName>(
  name: Name,
  params: RouteParams<Name>,
): string {
  // The pattern below finds keys as plain strings, and those can't index RouteParams while Name is
  // open.
  const given: Readonly<Record<string, string>> = params;
  // For "GET /api/app/agents/{id}" the space is at 3, so the path starts at 4. The second group
  // matches only the three dots: with them the value goes through encodePath, without them through
  // encodeURIComponent. A missing value leaves its place empty instead of writing "undefined".
  return name
    .slice(name.indexOf(" ") + 1)
    .replace(/\{(\w+)(\.{3})?\}/g, (_braces, key: string, rest?: string) =>
      (rest ? encodePath : encodeURIComponent)(given[key] ?? ""),
    );
}

/**
 * Sorts one flat object into a request: identifiers go into the path, and the other three keys go
 * beside it. They share one level, so no identifier in a route may be called workspaceId, query or
 * body.
 */
export function apiRequest<Name extends WebRouteName>(
  name: Name,
  args: RouteArguments<Name>,
): ApiRequest {
  // While Name is open the compiler can't tell which of these keys exist, so the cast names all
  // three, each possibly absent.
  const { workspaceId, query, body } = args as Pick<ApiRequest, "workspaceId" | "query" | "body">;
  // Spreading false or undefined adds no key, so what wasn't given is absent from the request and
  // not present as undefined. An empty {} counts as given and goes along.
  return {
    path: routePath(name, args),
    ...(workspaceId !== undefined && { workspaceId }),
    ...(query && { query }),
    ...(body && { body }),
    method: name.slice(0, name.indexOf(" ")) as ApiRequest["method"],
  };
}
