// What an agent is doing right now.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { ScreenAction, StreamingPreview } from "@orvane/protocol/records/messages";
import { Square } from "lucide-react";
import { type ComponentProps, type RefObject, useEffect, useState } from "react";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { leavesWhenPressed } from "../../design/focus.ts";
import { say } from "../../design/spoken.ts";
import { hasText } from "../../i18n/catalogs/page-catalogs.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentPopover } from "../../prose/people/agent-card.tsx";
import { rowGap } from "./row-frame.tsx";
import { screenActionText } from "./screen-actions.ts";

const STALE_AFTER_MS = 30_000;
/** What passes sooner isn't worth a word: the answer itself is heard next. */
const SETTLED_MS = 1000;

export interface AgentLook {
  readonly avatar?: AvatarValue | null | undefined;
  /** The row above has the agent's face already. */
  readonly continues?: boolean;
  readonly agentProfile?: ComponentProps<typeof AgentPopover>["agent"] | undefined;
  readonly onMessageAgent?: ((agentId: string) => void) | undefined;
  readonly onOpenAgentProfile?: ((agentId: string) => void) | undefined;
}

function AgentColumn({
  name,
  avatar,
  continues,
  agentProfile,
  ...actions
}: AgentLook & { readonly name: string }) {
  const face = <AgentAvatar name={name} avatar={avatar} size="sm" busy alone />;
  const trigger = (
    <button type="button" aria-label={name}>
      {face}
    </button>
  );
  const card = agentProfile && <AgentPopover agent={agentProfile} trigger={trigger} {...actions} />;
  return <div className="w-8 shrink-0">{!continues && (card ?? face)}</div>;
}

function TypingDots() {
  return (
    <span
      aria-hidden="true"
      className="inline-flex h-7 items-center gap-1 rounded-full bg-muted px-2.5"
    >
      {[0, 160, 320].map((delay) => (
        <span
          key={delay}
          className="size-1.5 animate-typing rounded-full bg-muted-foreground motion-reduce:animate-none"
          style={{ animationDelay: `${delay}ms` }}
        />
      ))}
    </span>
  );
}

function useIsStale(stage: string, steps: number, heardAt?: RefObject<number>): boolean {
  const [changedAt, setChangedAt] = useState(Date.now);
  const [now, setNow] = useState(Date.now);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the work starts the wait anew
  useEffect(() => {
    setChangedAt(Date.now());
    setNow(Date.now());
  }, [stage, steps]);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return now - Math.max(changedAt, heardAt?.current ?? 0) >= STALE_AFTER_MS;
}

interface AgentProgressRowProps extends AgentLook {
  readonly agentName: string;
  readonly stage?: string;
  readonly screen?: readonly ScreenAction[] | undefined;
  /** Several agents may be at work, each with a row like the group's messages. */
  readonly group?: boolean;
  /** Whose decision it waits for. Without this, it is the viewer's. */
  readonly waiting?: string | undefined;
  readonly onStop?: (() => void) | undefined;
  /** Leads to the card that waits for a decision: what is typed is none. */
  readonly onShowQuestion?: (() => void) | undefined;
  /** When there was news of its words or thoughts, which draw nothing anew here. */
  readonly heardAt?: RefObject<number>;
}

/** While a question waits, nothing but its answer brings the work on. */
const ASKING = "asking";

export function AgentProgressRow({
  agentName,
  stage = "working",
  screen = [],
  group = false,
  waiting,
  onStop,
  onShowQuestion,
  heardAt,
  ...look
}: AgentProgressRowProps) {
  const { t } = useI18n();
  const isStale = useIsStale(stage, screen.length, heardAt);
  const key = `settings.threads.progress_${stage}`;
  const doing =
    stage !== ASKING
      ? t(hasText(key) ? key : "settings.threads.progress_working")
      : onShowQuestion
        ? t("desktop.conversation.waiting_for_decision")
        : (waiting ?? t("desktop.conversation.waiting_for_answer"));
  const isToldByCard = stage === ASKING && onShowQuestion !== undefined;
  useEffect(() => (isToldByCard ? undefined : say(doing, SETTLED_MS)), [doing, isToldByCard]);
  return (
    <div
      role="status"
      aria-live="off"
      aria-label={t("settings.threads.typing_label", { agent: agentName })}
      className={mergeClassNames(
        "flex gap-3",
        rowGap(group ? "group-turn" : look.continues ? "turn-part" : "dm-turn"),
      )}
    >
      <AgentColumn name={agentName} {...look} />
      <div className="min-w-0 grow text-muted-foreground text-ui">
        <div className="flex h-8 items-center gap-2.5">
          <TypingDots />
          {isToldByCard ? (
            <button type="button" onClick={onShowQuestion} className="text-link hover:underline">
              {doing}
            </button>
          ) : (
            <span>{doing}</span>
          )}
          {onStop && (
            <Button {...leavesWhenPressed} size="sm" variant="outline" onClick={onStop}>
              <Square className="fill-current" /> {t("desktop.conversation.stop")}
            </Button>
          )}
        </div>
        {screen.length > 0 && (
          <ul className="flex flex-col gap-0.5 pt-1">
            {screen.map((action, index) => (
              <li
                // biome-ignore lint/suspicious/noArrayIndexKey: a step is its place
                key={index}
                className={mergeClassNames(
                  "truncate",
                  index === screen.length - 1 ? "text-foreground" : "opacity-60",
                )}
              >
                {screenActionText(t, action)}
              </li>
            ))}
          </ul>
        )}
        {isStale && !group && stage !== ASKING && (
          <p aria-live="polite" className="pt-1">
            {t("settings.threads.progress_stale")}
          </p>
        )}
      </div>
    </div>
  );
}

export type AnswerProgress = Pick<StreamingPreview, "sender_name" | "stage" | "screen"> & {
  /** Its first words are there, in a message above. */
  readonly hasBegun: boolean;
};

interface StreamingPreviewTailProps extends AgentLook {
  readonly preview: AnswerProgress;
  readonly onStop?: (() => void) | undefined;
  readonly onShowQuestion?: (() => void) | undefined;
  readonly heardAt?: RefObject<number>;
}

/** This stands below the answer while it is written, and in its place before. */
export function StreamingPreviewTail({
  preview: { sender_name: name, stage, screen, hasBegun },
  continues = false,
  ...row
}: StreamingPreviewTailProps) {
  return (
    <AgentProgressRow
      agentName={name}
      stage={stage || (hasBegun ? "responding" : "working")}
      screen={screen}
      continues={hasBegun || continues}
      {...row}
    />
  );
}
