import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ChatMessage, OutboxItem } from "@orvane/protocol/records/messages";
import { type ReactNode, useMemo } from "react";
import { useCoreCommand } from "../data/hooks.ts";
import { useI18n } from "../i18n/provider.tsx";
import { UiSubmitContext } from "../prose/submit-context.ts";
import { collectSubmissions } from "./form-submission.ts";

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
  const submissions = useMemo(() => collectSubmissions(messages, outbox), [messages, outbox]);
  const value = useMemo(() => {
    if (!writable) return { submissions };
    const send = async (content: string) => {
      const params = { workspaceId, convStreamId, content, entities: [], attachmentIds: [] };
      return (await execute(params)).ok;
    };
    return { submissions, send };
  }, [execute, workspaceId, convStreamId, writable, submissions]);
  return <UiSubmitContext value={value}>{children}</UiSubmitContext>;
}
