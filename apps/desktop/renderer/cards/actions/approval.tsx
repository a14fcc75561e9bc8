// A question that waits for somebody's yes: its record, the decision on its way to the
// core, and the end that it came to. Cards only add what is asked, and in which words.

import type {
  ApprovalStatus,
  ComputerApproval,
  ConnectorApproval,
  DoneBefore,
  MarketplaceApproval,
} from "@orvane/protocol/records/approvals";
import { type PointerEvent, type ReactNode, useEffect, useId, useRef, useState } from "react";
import type { FailureTexts } from "../../data/failures.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { leavesWhenPressed } from "../../design/focus.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { showControls } from "../visible-controls.ts";
import { type ApiResource, useApiResource } from "./api-resource.ts";
import {
  CardDetails,
  type Outcome,
  OutcomeLine,
  outcomeOf,
  useCardActions,
  useCardDetailsId,
  useEndAloud,
  Waiting,
} from "./card-frame.tsx";

interface Approvals {
  readonly computer: ComputerApproval;
  readonly connector: ConnectorApproval;
  readonly marketplace: MarketplaceApproval;
}

/** No, this once, or how far a yes reaches. */
export type Decision =
  "reject" | "once" | "conversation" | "computer" | "always" | "same" | "account" | "tool";

export interface Approval<Answer> extends Pick<ApiResource<Answer>, "data" | "error" | "isError"> {
  readonly outcome: Outcome | undefined;
  readonly busy: Decision | undefined;
  /** Answers the record once it is decided. */
  readonly decide: (decision: Decision) => Promise<Answer | undefined>;
}

const isOpen = (status: ApprovalStatus | undefined) =>
  status === undefined || status === "pending" || status === "running";

export function useApproval<Kind extends keyof Approvals>(
  kind: Kind,
  which: { readonly id: string; readonly workspaceId: string },
  failure: FailureTexts,
): Approval<Approvals[Kind]> {
  // The three kinds share their paths, and differ only in what they answer.
  const path = `/api/app/${kind as "computer"}-approvals/{id}` as const;
  const { data, error, isError, mutate, refetch } = useApiResource(`GET ${path}`, which, {
    topics: ["connectors"],
    poll: (record) => isOpen(record?.status),
  });
  const { execute: approve } = useCoreCommand(`POST ${path}/approve`, failure);
  const { execute: reject } = useCoreCommand(`POST ${path}/reject`, failure);
  const { busy, run } = useCardActions<Decision>();
  const decide = async (decision: Decision) => {
    let decided: ComputerApproval | undefined;
    await run(decision, async () => {
      const remember = decision as "conversation";
      const result =
        decision === "reject"
          ? await reject(which)
          : await approve({ ...which, ...(decision !== "once" && { body: { remember } }) });
      if (result.ok) {
        decided = result.data;
        mutate(result.data);
      } else {
        // It may have been answered elsewhere, or have lapsed: the card shows how.
        await refetch();
      }
    });
    return decided as Approvals[Kind] | undefined;
  };
  const record = data as Approvals[Kind] | undefined;
  return { data: record, error, isError, outcome: outcomeOf(data?.status), busy, decide };
}

export const DONE_BEFORE = "settings.connectors.approval.done_before";

export const doneBefore = ({ agent_name: agent, count }: DoneBefore) => ({
  agent: showControls(agent),
  count,
});

interface ApprovalStateProps {
  readonly approval: Omit<
    Approval<{ readonly status: ApprovalStatus; readonly before?: DoneBefore }>,
    "decide"
  >;
  /** Instead of a record that could not be read. */
  readonly unavailable: string;
  readonly running: ReactNode;
  readonly outcomeText: (outcome: Outcome) => string;
  /** What is asked, once the record tells. */
  readonly children: ReactNode;
  readonly decisions: ReactNode;
  /** This stands beside the outcome. */
  readonly afterwards?: ReactNode;
}

export function ApprovalState({
  approval: { data, isError, outcome },
  unavailable,
  running,
  outcomeText,
  children,
  decisions,
  afterwards,
}: ApprovalStateProps) {
  const { t } = useI18n();
  const end = outcome && outcomeText(outcome);
  useEndAloud(data !== undefined && !outcome, end);
  if (!data) return isError ? <p className="text-muted-foreground">{unavailable}</p> : <Waiting />;
  const { status, before } = data;
  return (
    <>
      <CardDetails>
        {status === "pending" && before && (
          <p className="text-warning">{t(DONE_BEFORE, doneBefore(before))}</p>
        )}
        {children}
      </CardDetails>
      {status === "pending" && decisions}
      {status === "running" && (typeof running === "string" ? <Waiting text={running} /> : running)}
      {end && (
        <div className="flex flex-wrap items-center gap-3">
          <OutcomeLine outcome={outcome} text={end} />
          {afterwards}
        </div>
      )}
    </>
  );
}

export interface Choice {
  readonly decision: Decision;
  readonly label: string;
  readonly look: "default" | "outline" | "ghost" | "link";
  readonly disabled?: boolean;
  /** The line about how far a yes reaches is about this one. */
  readonly isExplained?: boolean;
}

interface DecisionButtonsProps {
  readonly choices: readonly Choice[];
  /** How far a yes reaches. */
  readonly reach?: ReactNode;
  readonly busy: Decision | undefined;
  readonly onDecide: (decision: Decision) => void;
}

/** Presses that come quickly after each other are all for what stood there before. */
const FRESH_MS = 500;
/** A hand that presses moves the pointer by less. */
const AIMED_PX = 8;

interface Point {
  readonly clientX: number;
  readonly clientY: number;
}

const distance = (one: Point, other: Point) =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);

/**
 * Cards move: one above ends, or a page within a message grows. Whoever presses what came under
 * a resting pointer meant something else.
 */
function useAim() {
  const pointer = useRef<Point>(undefined);
  const arrival = useRef<Point & { readonly at: number }>(undefined);
  useEffect(() => {
    const follow = (event: MouseEvent) => {
      pointer.current = event;
      if (arrival.current && distance(arrival.current, event) > AIMED_PX)
        arrival.current = undefined;
    };
    window.addEventListener("pointermove", follow, true);
    return () => window.removeEventListener("pointermove", follow, true);
  }, []);
  return {
    /** Comes before the move that it belongs to. */
    onPointerEnter({ clientX, clientY }: PointerEvent) {
      const place = { clientX, clientY };
      const isResting = pointer.current !== undefined && distance(pointer.current, place) === 0;
      arrival.current = isResting ? { ...place, at: performance.now() } : undefined;
    },
    isAimed(): boolean {
      const now = performance.now();
      if (!arrival.current || now - arrival.current.at >= FRESH_MS) return true;
      arrival.current = { ...arrival.current, at: now };
      return false;
    },
  };
}

export function DecisionButtons({ choices, reach, busy, onDecide }: DecisionButtonsProps) {
  const [isFresh, setFresh] = useState(true);
  const { isAimed, onPointerEnter } = useAim();
  const reachId = useId();
  const detailsId = useCardDetailsId();
  useEffect(() => {
    if (!isFresh) return undefined;
    let timer: ReturnType<typeof setTimeout>;
    const begin = () => {
      clearTimeout(timer);
      timer = setTimeout(() => setFresh(false), FRESH_MS);
    };
    begin();
    window.addEventListener("pointerdown", begin, true);
    return () => {
      clearTimeout(timer);
      window.removeEventListener("pointerdown", begin, true);
    };
  }, [isFresh]);
  return (
    <>
      <div
        className="flex select-none flex-wrap gap-2"
        onPointerEnter={isFresh ? undefined : onPointerEnter}
      >
        {choices.map(({ decision, label, look, disabled = false, isExplained }, index) => (
          <Button
            {...leavesWhenPressed}
            key={decision}
            variant={look}
            aria-describedby={
              [index === 0 && detailsId, reach && isExplained && reachId]
                .filter(Boolean)
                .join(" ") || undefined
            }
            // A button that can't be pressed would swallow the press, and nobody heard of it.
            className={mergeClassNames(
              "disabled:pointer-events-none",
              look === "link" && "ml-auto px-0 text-xs",
            )}
            loading={busy === decision}
            disabled={busy !== undefined || disabled || (isFresh && decision !== "reject")}
            onClick={() => {
              if (isAimed()) onDecide(decision);
            }}
          >
            {label}
          </Button>
        ))}
      </div>
      {reach && (
        <div id={reachId} className="contents">
          {reach}
        </div>
      )}
    </>
  );
}
