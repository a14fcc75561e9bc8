import { collectSubmissions, submissionTexts } from "@orvane/protocol/cards/form-submission";
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { type ReactNode, useMemo, useState } from "react";
import { useCoreCommand } from "../data/hooks.ts";
import { mergePreservingIdentity } from "../data/merge.ts";
import { useI18n } from "../i18n/provider.tsx";
import { type ToldTick, UiSubmitContext } from "../prose/submit-context.ts";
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
  const [known, setKnown] = useState<readonly string[]>([]);
  const texts = mergePreservingIdentity(known, submissionTexts(messages, outbox));
  if (texts !== known) setKnown(texts);
  const submissions = useMemo(() => collectSubmissions(texts), [texts]);
  const [knownTicks, setKnownTicks] = useState<readonly ToldTick[]>([]);
  const ticks = mergePreservingIdentity(knownTicks, toldTicks(messages, outbox));
  if (ticks !== knownTicks) setKnownTicks(ticks);
  const value = useMemo(() => {
    if (!writable) return { submissions, ticks };
    const send = async (content: string) => {
      const params = { workspaceId, convStreamId, content, entities: [], attachmentIds: [] };
      return (await execute(params)).ok;
    };
    const answerAgain = (question?: string) =>
      void ask({ workspaceId, convStreamId, ...(question && { question }) });
    return { submissions, ticks, send, answerAgain };
  }, [execute, ask, workspaceId, convStreamId, writable, submissions, ticks]);
  return <UiSubmitContext value={value}>{children}</UiSubmitContext>;
}
