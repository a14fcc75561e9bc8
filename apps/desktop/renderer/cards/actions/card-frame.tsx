// What the cards that ask for something have in common: their outline, and how a
// question ends.

import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import { Check, CircleStop, X } from "lucide-react";
import {
  type ClipboardEvent,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useRef,
  useState,
} from "react";
import { Spinner } from "../../design/message-status.tsx";
import { say } from "../../design/spoken.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { withoutIsolation } from "../../i18n/right-to-left.ts";

interface CardFrameProps {
  readonly icon: ReactNode;
  readonly title: ReactNode;
  readonly hint?: ReactNode;
  /** The question that waits for this person's answer, by a name of its own in the message. */
  readonly asks?: string | false | undefined;
  readonly children?: ReactNode;
}

/** The parts of a card have names in the page that begin with this one. A message gives it to its own. */
export const CardId = createContext<string | undefined>(undefined);

/** The parts that tell what a card asks, and how that ended. */
export const wordsOfCard = (cardId: string) => `${cardId}-words ${cardId}-end`;

/** The rest of what a card asks about. The first button that says yes to it names it, too. */
export const useCardDetailsId = () => `${useContext(CardId)}-details`;

export function CardDetails({ children }: { readonly children: ReactNode }) {
  return (
    <div id={useCardDetailsId()} className="contents">
      {children}
    </div>
  );
}

/** Cards come and go while a conversation scrolls. */
const asked = new Set<string>();

/** Whoever listens hears once that a question waits, and which one. */
function useAskedAloud(asks: CardFrameProps["asks"]) {
  const { t } = useI18n();
  const words = useRef<HTMLDivElement>(null);
  const waiting = t("desktop.conversation.waiting_for_answer");
  // biome-ignore lint/correctness/useExhaustiveDependencies: a question is told when it comes up
  useEffect(() => {
    const message = words.current?.closest<HTMLElement>("[data-message-id]")?.dataset.messageId;
    const question = `${message} ${asks}`;
    if (!asks || !words.current || asked.has(question)) return undefined;
    asked.add(question);
    // biome-ignore lint/performance/useDomNodeTextContent: its paragraphs would be one word there
    const text = words.current.innerText;
    return say(t("desktop.message.row", { name: waiting, text }));
  }, [asks]);
  return words;
}

/** Whoever listens hears how a question ended that was open here, and which one it was. */
export function useEndAloud(isOpen: boolean, end: string | undefined): void {
  const id = useContext(CardId);
  const wasOpen = useRef(false);
  useEffect(() => {
    if (isOpen) wasOpen.current = true;
    if (isOpen || !end || !wasOpen.current) return undefined;
    wasOpen.current = false;
    const question = document.getElementById(`${id}-words`)?.querySelector("h2")?.textContent;
    return say([question, end].filter(Boolean).join(" "));
  }, [id, isOpen, end]);
}

interface CardEndProps {
  readonly className: string;
  readonly children: ReactNode;
}

/** How a question ended, which its message tells, too. */
export function CardEnd({ className, children }: CardEndProps) {
  return (
    <p id={`${useContext(CardId)}-end`} className={className}>
      {children}
    </p>
  );
}

function copyAsWritten(event: ClipboardEvent): void {
  const selected = String(getSelection());
  const text = withoutIsolation(selected);
  if (text === selected) return;
  event.clipboardData.setData("text/plain", text);
  event.preventDefault();
}

export function CardFrame({ icon, title, hint, asks, children }: CardFrameProps) {
  const ownId = useId();
  const id = useContext(CardId) ?? ownId;
  const words = useAskedAloud(asks);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div
      role="group"
      data-asks={asks ? "" : undefined}
      aria-labelledby={`${id}-words`}
      onCopy={copyAsWritten}
      className="wrap-anywhere flex w-full max-w-[500px] flex-wrap gap-3 rounded-xl border bg-card p-4 text-ui"
    >
      <span className="flex size-9 shrink-0 items-center justify-center rounded-lg bg-muted text-muted-foreground [&_svg]:size-4.5">
        {icon}
      </span>
      <div className="flex min-w-0 grow basis-56 flex-col gap-2.5">
        {/* Two blanks in the name of a file make another file. */}
        <div
          ref={words}
          id={`${id}-words`}
          className="flex min-w-0 flex-col gap-0.5 whitespace-pre-wrap"
        >
          <h2 className="font-medium text-sm">{title}</h2>
          {typeof hint === "string" ? <p className="text-muted-foreground">{hint}</p> : hint}
        </div>
        <CardId value={id}>{children}</CardId>
      </div>
    </div>
  );
}

export function Waiting({ text }: { readonly text?: string }) {
  return (
    <p role="status" className="flex items-center gap-2 text-muted-foreground">
      <Spinner size={14} /> {text}
    </p>
  );
}

export type Outcome = Exclude<ApprovalStatus, "pending" | "running">;

export function outcomeOf(status: string | undefined): Outcome | undefined {
  return (["done", "failed", "stopped", "rejected", "expired"] as const).find(
    (known) => known === status,
  );
}

const outcomeTones: Partial<Record<Outcome, string>> = {
  done: "text-success",
  failed: "text-destructive",
};

interface OutcomeLineProps {
  readonly outcome: Outcome;
  readonly text: string;
}

export function OutcomeLine({ outcome, text }: OutcomeLineProps) {
  const Icon = outcome === "done" ? Check : outcome === "stopped" ? CircleStop : X;
  return (
    <CardEnd
      className={`flex items-center gap-1.5 ${outcomeTones[outcome] ?? "text-muted-foreground"}`}
    >
      {outcome !== "expired" && <Icon className="size-4 shrink-0" />}
      {text}
    </CardEnd>
  );
}

export interface CardActions<Action> {
  /** The one that runs; no other can begin meanwhile. */
  readonly busy: Action | undefined;
  readonly run: (action: Action, work: () => Promise<unknown>) => Promise<void>;
}

export function useCardActions<Action>(): CardActions<Action> {
  const [busy, setBusy] = useState<Action>();
  const isBusy = useRef(false);
  const run = async (action: Action, work: () => Promise<unknown>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    setBusy(action);
    try {
      await work();
    } finally {
      isBusy.current = false;
      setBusy(undefined);
    }
  };
  return { busy, run };
}
