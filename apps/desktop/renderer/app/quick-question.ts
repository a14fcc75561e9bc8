// A short question: whom it goes to, and what becomes of it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import type { SessionInboxRow } from "@orvane/protocol/records/inbox";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { useEffect, useMemo, useRef, useState } from "react";
import { outboxText, useTurnErrorText } from "../data/errors.ts";
import { useCoreCalls, useCoreCommand, useCoreSelection } from "../data/hooks.ts";
import { prepareSession } from "../data/open-conversation.ts";
import { useTyped } from "../data/typed-texts.ts";
import { useAgentMap, useInbox, useInboxRow } from "../data/workspace.ts";
import { useI18n } from "../i18n/provider.tsx";

interface SentQuestion {
  /** People go on to another one while they wait. */
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly messageId: string;
  readonly name: string;
  readonly avatar: SessionInboxRow["agent"]["avatar"];
  readonly at: number;
}

type Progress =
  | { readonly kind: "sent" | "asking" | "stopped" }
  | { readonly kind: "posted"; readonly post: OutboxItem }
  | { readonly kind: "answered"; readonly endedAt: number }
  | { readonly kind: "failed"; readonly endedAt: number; readonly code: string };

const delays = {
  asking: "desktop.conversation.waiting_for_answer",
  stopped: "desktop.conversation.step_stopped",
} as const;

export function useProgressText(): (progress: Progress, name: string) => string {
  const { t } = useI18n();
  const errorText = useTurnErrorText();
  return (progress, name) => {
    switch (progress.kind) {
      case "sent":
      case "answered":
        return t(`desktop.quick_ask.${progress.kind}`, { name });
      case "failed":
        return `${name}: ${errorText("", progress)}`;
      case "posted":
        return `${name}: ${outboxText(t, progress.post)}`;
      default:
        return `${name}: ${t(delays[progress.kind])}`;
    }
  };
}

/**
 * Without a connection the question waits, and may be refused later. It is answered once the
 * conversation ends with the agent's words, and nothing more is on its way. While the agent
 * asks something itself, it waits for the person, who may also stop it before its first word.
 */
function useProgress(sent: SentQuestion | null): Progress {
  const { workspaceId, convStreamId } = sent ?? { workspaceId: "", convStreamId: "" };
  return useCoreSelection<"conv.open", Progress, ChatSnapshot>(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId },
    ({ data }) => {
      const post = data?.outbox.find(({ local_id }) => local_id === sent?.messageId);
      if (post) return { kind: "posted", post };
      if (data?.streaming_preview?.stage === "asking") return { kind: "asking" };
      const last = data?.messages.at(-1);
      if (last && last.id === sent?.messageId && !data?.pending) return { kind: "stopped" };
      const endedAt = Date.parse(last?.createdAt ?? "");
      const isAnswered = last?.author === "agent" && !data?.pending && endedAt >= (sent?.at ?? 0);
      if (!isAnswered) return { kind: "sent" };
      const failure = last.blocks.find(
        (block) => block.type === "notice" && block.key === "turn_error",
      );
      return failure && "code" in failure
        ? { kind: "failed", endedAt, code: failure.code }
        : { kind: "answered", endedAt };
    },
    { enabled: sent !== null },
  );
}

const noAgent = { id: "", name: "", avatar: null };

interface Asked {
  readonly agent: SessionInboxRow["agent"];
  /** Absent where a question begins a conversation of its own. */
  readonly session_id?: string;
}

/** Those whom the person talks with, the latest first, and then all others who would answer. */
function useWhoAnswers(workspaceId: string): readonly Asked[] {
  const rows = useInbox(workspaceId).data?.rows;
  const agents = useAgentMap(workspaceId);
  return useMemo(() => {
    if (!rows) return [];
    const sessions = rows.filter(
      (row): row is SessionInboxRow =>
        row.kind === "session" && agents.get(row.agent.id)?.can.talk !== false,
    );
    const met = new Set(sessions.map(({ agent }) => agent.id));
    const others = [...agents.values()].filter(({ id, can }) => can.talk && !met.has(id));
    return [
      // Nobody looks for an answer below a reminder.
      ...sessions.map((row) => (row.is_planned ? { agent: row.agent } : row)),
      ...others.map(({ id, callsign, avatar }) => ({ agent: { id, name: callsign, avatar } })),
    ];
  }, [rows, agents]);
}

/** Two quick questions begin one conversation. */
function useSessionWith(workspaceId: string, answering: readonly Asked[]) {
  const core = useCoreCalls();
  const begun = useRef(new Map<string, Promise<ConvStreamId | undefined>>());
  useEffect(() => {
    // From here on the list tells of it, also that it was deleted.
    for (const { agent, session_id } of answering)
      if (session_id !== undefined) begun.current.delete(agent.id);
  }, [answering]);
  return async ({ agent, session_id }: Asked): Promise<ConvStreamId | undefined> => {
    if (session_id !== undefined) return `session:${session_id}`;
    const session = begun.current.get(agent.id) ?? prepareSession(core, workspaceId, agent);
    begun.current.set(agent.id, session);
    const convStreamId = await session;
    if (!convStreamId) begun.current.delete(agent.id);
    return convStreamId;
  };
}

export function useQuickQuestion(workspaceId: string) {
  const { t } = useI18n();
  const answering = useWhoAnswers(workspaceId);
  const sessionWith = useSessionWith(workspaceId, answering);
  const [chosen, setChosen] = useState<string>();
  // Some desktops can't hide the panel, so it closes meanwhile. Another one's answer may come
  // first by then: it is kept as well to whom the person began to write.
  const { typed, latest, type, forget } = useTyped<"question" | "addressee">(
    `quick-ask/${workspaceId}`,
  );
  const { question: text = "", addressee } = typed;
  const find = (wanted: string | undefined) => answering.find(({ agent }) => agent.id === wanted);
  const asked = find(chosen) ?? (text ? find(addressee) : undefined) ?? answering[0];
  const agent = asked?.agent ?? noAgent;
  const [sent, setSent] = useState<SentQuestion | null>(null);
  const progress = useProgress(sent);
  const endedAt = "endedAt" in progress ? progress.endedAt : Number.POSITIVE_INFINITY;
  const readElsewhere = useInboxRow(
    sent?.workspaceId ?? workspaceId,
    (row) =>
      row.kind === "session" &&
      `session:${row.session_id}` === sent?.convStreamId &&
      // The list may hear of the answer later than the conversation.
      row.last_activity_at >= endedAt &&
      !row.unread,
  );
  useEffect(() => {
    if (readElsewhere) setSent(null);
  }, [readElsewhere]);
  const { execute: sendMessage, pending } = useCoreCommand(
    "conv.sendMessage",
    t("settings.chat.send_failed"),
  );
  const batches = useRef(new Map<string, { onTheirWay: number; refused: string[] }>());

  const send = async () => {
    const content = text.trim();
    if (!content || !asked) return;
    // What is typed from here on is the next question.
    forget();
    const messageId = crypto.randomUUID();
    const at = Date.now();
    const batch = batches.current.get(workspaceId) ?? { onTheirWay: 0, refused: [] };
    batches.current.set(workspaceId, batch);
    batch.onTheirWay += 1;
    const convStreamId = await sessionWith(asked);
    const question = { workspaceId, messageId, content, entities: [], attachmentIds: [] };
    const isSent =
      convStreamId !== undefined && (await sendMessage({ ...question, convStreamId })).ok;
    batch.onTheirWay -= 1;
    const { name, avatar } = agent;
    setSent(isSent ? { workspaceId, convStreamId, messageId, name, avatar, at } : null);
    if (!isSent) batch.refused.push(text);
    // They come back together: one by one, the last would come to stand first.
    if (batch.onTheirWay > 0 || batch.refused.length === 0) return;
    const { question: since, addressee: next } = latest();
    const returned = batch.refused.splice(0);
    type({
      question: (since ? [...returned, since] : returned).join("\n"),
      addressee: (since && next) || agent.id,
    });
  };
  return {
    agents: answering.map((one) => one.agent),
    agent,
    choose(id: string) {
      setChosen(id);
      if (text) type({ addressee: id });
    },
    text,
    write: (question: string) => type({ question, ...(!text && { addressee: agent.id }) }),
    canSend: text.trim() !== "" && asked !== undefined,
    send,
    pending,
    sent,
    progress,
    forgetSent: () => setSent(null),
  };
}
