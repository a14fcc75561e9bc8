/*
 * Fills the place of a conversation that can't be shown, has no messages yet or doesn't exist. One
 * state asks the core for the conversation and tells one that is gone from one that failed to
 * load. The other two are plain greetings, one of them with a way to the members page.
 */
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { isGone } from "../../data/errors.ts";
import { useCoreEvents, useCoreQuery } from "../../data/hooks.ts";
import { useGoTo } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { FailedPlace } from "../../design/load-failure.tsx";
import { EmptyState } from "../../design/states.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useSpeechCapabilities } from "../voice/speech-capabilities.ts";

interface NoConversationProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
}

/** Says why a conversation can't be shown. */
export function NoConversation({ workspaceId, convStreamId }: NoConversationProps) {
  // Uses the "conv.open" query for its error and its refetch; the conversation itself isn't
  // rendered here.
  const opened = useCoreQuery([`conv:${convStreamId}`], "conv.open", {
    workspaceId,
    convStreamId,
  });
  // Nobody hears news of a conversation that they can't see: whoever may see it again finds it in
  // their list.
  useCoreEvents([`inbox:${workspaceId}`], ({ kind, payload }) => {
    // An inbox change with an empty payload names nothing in particular, so it may concern this
    // conversation and is worth another try. Changes that carry details are passed over, which
    // spares a request for each of them.
    if (kind === "inbox_changed" && Object.keys(payload).length === 0) void opened.refetch();
  });
  // FailedPlace gets the query itself; it is kept for errors that don't mean the conversation is
  // gone.
  return opened.error === null || isGone(opened.error) ? (
    <EmptyState kind="gone" className="min-h-0 grow" />
  ) : (
    <FailedPlace query={opened} className="min-h-0 grow" />
  );
}

interface StartConversationProps {
  readonly workspaceId: string;
  readonly name: string;
}

export function StartConversation({ workspaceId, name }: StartConversationProps) {
  const { t } = useI18n();
  // Until the capabilities are known, speech is undefined and the hint speaks of typing alone.
  const speech = useSpeechCapabilities(workspaceId);
  return (
    <EmptyState
      kind="empty"
      title={t("desktop.conversation.empty_title", { name })}
      description={t(
        speech?.enabled
          ? "desktop.conversation.empty_hint"
          : "desktop.conversation.empty_hint_typed",
      )}
      className="min-h-0 grow"
    />
  );
}

/** Greets whoever joined a workspace in which no conversation is open to them. */
export function NothingYet() {
  // The members page is offered because there is no conversation in the list to go to.
  const { t } = useI18n();
  const goTo = useGoTo();
  return (
    <EmptyState
      kind="empty"
      title={t("settings.chat.empty_title")}
      description={t("settings.chat.empty_sub")}
      action={
        <Button size="sm" variant="secondary" onClick={() => goTo({ page: { kind: "members" } })}>
          {t("settings.chat.nav_members")}
        </Button>
      }
      className="min-h-0 grow"
    />
  );
}
