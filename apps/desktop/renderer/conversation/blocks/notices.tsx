/*
 * Draws the notices in a conversation: how a turn failed or stayed silent, where a message was
 * sent, and which limit was met. Words and layout are kept apart: useNoticeText gives most of the
 * words, and the switch on the block's key chooses the markup around them. What the reader can do
 * comes from outside, as props or through UiSubmitContext. Where such a function is missing, its
 * button or link is left out and the words still stand.
 */
import { remedyFor } from "@orvane/protocol/answer-troubles";
import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { CircleAlert, Info, UsersRound } from "lucide-react";
import { type ReactNode, useContext } from "react";
import type { CardNotice } from "../../cards/chat-card-switch.tsx";
import { LendModel } from "../../cards/models/lend-model.tsx";
import { UnsupportedCard } from "../../cards/unsupported-card.tsx";
import { resolveLink } from "../../data/web-origin.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { leavesWhenPressed } from "../../design/focus.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AppLink } from "../../prose/app-link.tsx";
import type { LinkNavigation } from "../../prose/prose-context.ts";
import { UiSubmitContext } from "../../prose/submit-context.ts";
import { useNoticeText } from "./notice-text.ts";

interface NoticeProps {
  readonly block: Exclude<NoticeBlock, CardNotice>;
  readonly currentWorkspaceId: string;
  readonly onNavigateLink?: ((link: LinkNavigation) => void) | undefined;
  /** Nothing was said after it. */
  readonly isLatest?: boolean;
  /** Leads to the agent's profile. */
  readonly onOpenProfile?: (() => void) | undefined;
}

export function NoticeBlockView({
  block,
  currentWorkspaceId,
  onNavigateLink,
  isLatest = false,
  onOpenProfile,
}: NoticeProps) {
  const { answerAgain } = useContext(UiSubmitContext);
  const { t } = useI18n();
  // The hook gives back a function, which is called at once. It has no words for a scheduled run,
  // so that case draws the block's own text instead.
  const text = useNoticeText()(block);
  // Without onNavigateLink the children come back as they are, so callers needn't ask first. The
  // path is also the key, because the links to several agents are drawn as an array.
  const link = (path: string, children: ReactNode) =>
    onNavigateLink ? (
      <AppLink
        key={path}
        href={path}
        target={resolveLink(path, currentWorkspaceId)}
        onNavigateLink={onNavigateLink}
        className="text-link hover:underline"
      >
        {children}
      </AppLink>
    ) : (
      children
    );
  const line =
    "flex flex-wrap items-center gap-1.5 text-muted-foreground text-ui [&_svg]:size-4 [&_svg]:shrink-0";
  switch (block.key) {
    case "sent_to_agents": {
      // Ids are encoded so that a slash in one can't add a part to the path: "a/b" becomes
      // "a%2Fb".
      const path = (agentId: string, sessionId: string) =>
        `/app/chat/${encodeURIComponent(agentId)}/${encodeURIComponent(sessionId)}`;
      const [only] = block.targets;
      // With one target that has a session, the whole sentence is the link. Otherwise the sentence
      // stays plain and callsigns follow it as links.
      if (block.targets.length === 1 && only?.sessionId) {
        return <p className={line}>{link(path(only.agentId, only.sessionId), text)}</p>;
      }
      // Targets without a session have no page to lead to and are dropped here, so the empty
      // default for sessionId below merely satisfies the type. When nothing can be navigated, no
      // callsigns are shown at all, as they would be bare words after the sentence.
      const linkable = onNavigateLink ? block.targets.filter(({ sessionId }) => sessionId) : [];
      return (
        <p className={line}>
          {text}
          {linkable.map(({ agentId, sessionId = "", callsign }) =>
            link(path(agentId, sessionId), callsign),
          )}
        </p>
      );
    }
    case "sent_to_group": {
      const { groupId, seq } = block.post;
      // Compared with undefined because 0 is a number too: a seq of 0 still gives "?msg=0".
      const message = seq === undefined ? "" : `?msg=${encodeURIComponent(seq)}`;
      return (
        <p className={line}>
          <UsersRound />
          {groupId ? link(`/app/chat/group/${encodeURIComponent(groupId)}${message}`, text) : text}
        </p>
      );
    }
    case "scheduled_run":
      return (
        <p dir="auto" className="whitespace-pre-wrap break-words text-muted-foreground">
          {block.text}
        </p>
      );
    case "turn_error": {
      // An older error gets a remedy only if it carries its own question. Without one, what was
      // said since may have moved on, so it keeps its words and loses the buttons.
      const remedy = isLatest || block.question ? remedyFor(block.code) : "none";
      // This is false when there is no remedy or no way to ask again, and React draws nothing for
      // false. The same button is handed to LendModel as its next step, so it is built before the
      // layout is chosen.
      const again = remedy !== "none" && answerAgain && (
        <Button
          {...leavesWhenPressed}
          size="sm"
          variant="outline"
          className="w-fit"
          onClick={() => answerAgain(block.question)}
        >
          {t("common.error_pages.error_retry")}
        </Button>
      );
      // The row of buttons hides itself when empty. Otherwise the column's gap would show below an
      // error that offers nothing.
      return (
        <div className="flex flex-col gap-2 text-ui">
          <p className={mergeClassNames(line, "flex-nowrap items-start")}>
            <CircleAlert className="mt-0.5 text-warning" />
            {text}
          </p>
          {remedy === "lender" ? (
            <LendModel workspaceId={currentWorkspaceId} next={again} />
          ) : (
            <div className="flex gap-2 empty:hidden">
              {remedy === "profile" && onOpenProfile && (
                <Button size="sm" onClick={onOpenProfile}>
                  {t("settings.scheduled.view_profile")}
                </Button>
              )}
              {again}
            </div>
          )}
          {block.recoveryHint && <ErrorRecoveryHint surface="direct" />}
        </div>
      );
    }
    case "silent_turn":
      return <p className="text-muted-foreground text-ui italic">{text}</p>;
    default:
      // A new key in the type without a case above fails the type check here. At run time a record
      // with an unknown key still gets a card.
      block satisfies never;
      return <UnsupportedCard />;
  }
}

export function ErrorRecoveryHint({ surface }: { readonly surface: "group" | "direct" }) {
  const { t } = useI18n();
  // Used twice: as the name of the note for screen readers and as the hint on the icon.
  const label = t("settings.threads.error_recovery_hint.label");
  return (
    <div
      role="note"
      aria-label={label}
      className="flex max-w-[500px] gap-2 rounded-lg bg-muted px-3 py-2 text-muted-foreground text-ui"
    >
      <TooltipHint content={label}>
        <Info className="mt-0.5 size-4 shrink-0" />
      </TooltipHint>
      {t(`settings.threads.error_recovery_hint.${surface}`)}
    </div>
  );
}

interface CreditsStopProps {
  readonly agentName?: string | undefined;
  readonly onTopUp: () => void;
  /**
   * Without it the button to continue is left out, and topping up takes the filled look of the
   * main button.
   */
  readonly onContinue?: (() => void) | undefined;
}

export function CreditsStopNotice({ agentName, onTopUp, onContinue }: CreditsStopProps) {
  const { t } = useI18n();
  return (
    <div role="alert" className="max-w-[500px] rounded-xl bg-alert-soft px-4 py-3">
      <div className="font-medium">{t("desktop.credits.stop_title")}</div>
      <p className="mt-1 text-muted-foreground">
        {agentName
          ? t("desktop.credits.stop_hint_named", { name: agentName })
          : t("desktop.credits.stop_hint")}
      </p>
      <div className="mt-3 flex gap-2">
        {onContinue && (
          <Button onClick={onContinue}>{t("settings.threads.credits_stop.button_continue")}</Button>
        )}
        <Button variant={onContinue ? "outline" : "default"} onClick={onTopUp}>
          {t("settings.threads.credits_stop.button_more")}
        </Button>
      </div>
    </div>
  );
}

interface BillingProps {
  readonly notice: "credits_depleted" | "agent_limit" | "member_limit";
  readonly isLatest: boolean;
  readonly agentName?: string | undefined;
  readonly onTopUp: () => void;
}

export function BillingNotice({ notice, isLatest, agentName, onTopUp }: BillingProps) {
  const { t } = useI18n();
  const { send } = useContext(UiSubmitContext);
  // The card with buttons is for a credits stop that is still the last word. Limits, and stops
  // that the conversation has gone past, are a line of text.
  if (notice !== "credits_depleted" || !isLatest) {
    return <p className="whitespace-pre-wrap">{t(`settings.threads.billing_notice.${notice}`)}</p>;
  }
  // Continuing sends the words on the button as a message, in the reader's language.
  const resume = () => void send?.(t("settings.threads.credits_stop.button_continue"));
  // Without send this passes undefined and not a function that does nothing, so CreditsStopNotice
  // leaves the button out.
  return <CreditsStopNotice agentName={agentName} onTopUp={onTopUp} onContinue={send && resume} />;
}
