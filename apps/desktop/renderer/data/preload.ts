// The queries that a place needs, exactly as its views ask them, so that a switch
// can have them ready.

import { type ConvStreamId, containingConversation } from "@orvane/protocol/conv-stream-id";
import type { CoreTopic } from "@orvane/protocol/core-events";
import type { ConversationSnapshot } from "@orvane/protocol/records/conversation";
import { apiRequest, type ReadRouteName, type RouteArguments } from "@orvane/protocol/web-routes";
import type { QueryName } from "./live-query.ts";
import { acquireSharedQuery, sharedQueryEntry } from "./shared-queries.ts";
import { type CoreTransport, onePerTransport } from "./transport.ts";

export interface QueryPreloadSpec {
  readonly name: QueryName;
  readonly params: object;
  readonly topics: readonly CoreTopic[];
  /** Whether the data is good enough to show; any data is when absent. */
  readonly ready?: (data: unknown) => boolean;
}

export interface QueryPreloadHandle {
  /** Settles when all queries are ready, or when the time is up. */
  readonly ready: Promise<void>;
  data(index: number): unknown;
  release(): void;
}

export function preloadQueries(
  transport: CoreTransport,
  scopeKey: string,
  specs: readonly QueryPreloadSpec[],
  timeoutMs: number,
): QueryPreloadHandle {
  const entries = specs.map(({ name, params, topics }) =>
    sharedQueryEntry(transport, scopeKey, name, params, topics),
  );
  let holds = entries.map((entry) => acquireSharedQuery(transport, entry));
  const isReady = () =>
    entries.every(({ controller }, index) => {
      const { status, data } = controller.getSnapshot();
      return status === "error" || (status === "success" && (specs[index]?.ready?.(data) ?? true));
    });
  const ready = new Promise<void>((resolve) => {
    if (isReady()) return resolve();
    const stop: (() => void)[] = [];
    const settle = () => {
      clearTimeout(timer);
      for (const off of stop) off();
      resolve();
    };
    const timer = setTimeout(settle, timeoutMs);
    stop.push(
      ...entries.map(({ controller }) => controller.subscribe(() => isReady() && settle())),
    );
  });
  return {
    ready,
    data: (index) => entries[index]?.controller.getSnapshot().data,
    release() {
      for (const release of holds) release();
      holds = [];
    },
  };
}

export function apiQuerySpec<Name extends ReadRouteName>(
  name: Name,
  args: RouteArguments<Name>,
  topics: readonly CoreTopic[] = [],
) {
  const params = apiRequest(name, args);
  const list: CoreTopic = `list:${params.path.split("?", 1)[0]}`;
  return {
    name: "api.request",
    params,
    topics: [...topics, list, "shell", "network"],
  } satisfies QueryPreloadSpec;
}

/** Who is signed in, and how the window is to look. */
export const bootstrapSpec = {
  name: "auth.getBootstrap",
  params: {},
  topics: ["auth", "settings", "shell"],
} satisfies QueryPreloadSpec;

/** Where the last conversation in a workspace is kept. */
export const placeIn = (workspaceId: string) => `last place/${workspaceId}`;

export const INBOX_SPEC = 1;

export function workspacePreloadSpecs(workspaceId: string): QueryPreloadSpec[] {
  return [
    { name: "workspace.getShell", params: { workspaceId }, topics: ["shell"] },
    { name: "inbox.open", params: { workspaceId }, topics: [`inbox:${workspaceId}`] },
    apiQuerySpec("GET /api/app/groups", { workspaceId }),
    { name: "speech.getCapabilities", params: { workspaceId }, topics: ["network"] },
  ];
}

function isShowable(data: unknown): boolean {
  const { loading, messages } = data as ConversationSnapshot;
  return !loading || messages.length > 0;
}

/** A thread is shown beside its group. */
export function conversationPreloadSpecs(
  workspaceId: string,
  asked: ConvStreamId,
): QueryPreloadSpec[] {
  return [...new Set([containingConversation(asked), asked])].map((convStreamId) => {
    const params = { workspaceId, convStreamId };
    const topics = [`conv:${convStreamId}`] as const;
    return { name: "conv.open", params, topics, ready: isShowable };
  });
}

/** What people have written and not sent. */
export const draftsSpec = (accountKey: string) =>
  ({ name: "drafts.get", params: { accountKey }, topics: ["drafts"] }) satisfies QueryPreloadSpec;

/** What a window asked for first, until its views are drawn, or another account has the page. */
export const firstAnswersOf = onePerTransport(() => ({ release: (): void => undefined }));

/** Asks for what a window shows first. */
export function askForWindow(
  transport: CoreTransport,
  account: string,
  surface: string,
  workspaceId: string,
  conversation: ConvStreamId | null,
): void {
  const isAlone = surface === "detached" && conversation !== null;
  const specs = [
    draftsSpec(account),
    ...(isAlone ? [] : workspacePreloadSpecs(workspaceId)),
    ...(conversation ? conversationPreloadSpecs(workspaceId, conversation) : []),
  ];
  const { release } = preloadQueries(transport, account, specs, 0);
  const first = firstAnswersOf(transport);
  first.release();
  first.release = release;
}
