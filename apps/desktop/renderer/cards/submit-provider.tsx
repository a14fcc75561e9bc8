/*
 * Gathers from messages and outbox what was submitted and ticked, and hands it down by context
 * together with the ways to answer. Items still in the outbox count too, so an answer can show
 * before it is a message. The context value is kept through useSame, since a new one would render
 * each reader again.
 */
import { collectSubmissions, submissionTexts } from "@orvane/protocol/cards/form-submission";
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { type ReactNode, useMemo } from "react";
import { useCoreCommand } from "../data/hooks.ts";
import { useLatest } from "../data/latest.ts";
import { useSame } from "../data/merge.ts";
import { useI18n } from "../i18n/provider.tsx";
import { UiSubmitContext } from "../prose/submit-context.ts";
import { toldTicks } from "./told-ticks.ts";

interface UiSubmitProviderProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly messages: readonly ChatMessage[];
  readonly outbox: readonly OutboxItem[];
  readonly writable: boolean;
  readonly children: ReactNode;
}

/** Lets what stands inside messages answer them. */
export function UiSubmitProvider({
  workspaceId,
  convStreamId,
  messages,
  outbox,
  writable,
  children,
}: UiSubmitProviderProps) {
  const { t } = useI18n();
  const { execute } = useCoreCommand("conv.sendMessage", t("settings.chat.send_failed"));
  const { execute: ask } = useCoreCommand("conv.answerAgain");
  // Every card follows the answers, so they stay the same while a message grows.
  const texts = useSame(submissionTexts(messages, outbox));
  // Depends on texts keeping its identity; without useSame above, this would be computed on each
  // render.
  const submissions = useMemo(() => collectSubmissions(texts), [texts]);
  const ticks = useSame(toldTicks(messages, outbox));
  // Resolves to whether the command went through, so the caller can tell a failed sending.
  const send = useLatest(async (content: string) => {
    const params = { workspaceId, convStreamId, content, entities: [], attachmentIds: [] };
    return (await execute(params)).ok;
  });
  // A missing or empty question is left out of the command.
  const answerAgain = useLatest((question?: string) => {
    void ask({ workspaceId, convStreamId, ...(question && { question }) });
  });
  // Where nobody may write, both functions are absent, not just without effect.
  const value = useSame({ submissions, ticks, ...(writable && { send, answerAgain }) });
  return <UiSubmitContext value={value}>{children}</UiSubmitContext>;
}
