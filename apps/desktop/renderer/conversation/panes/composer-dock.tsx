import type { DraftData } from "@orvane/protocol/records/drafts";
import type { BillingStatus } from "@orvane/protocol/records/workspace";
import { type ReactNode, useRef, useState } from "react";
import type { QueryResult } from "../../data/hooks.ts";
import { MessageComposer, type MessageComposerProps } from "../composer/composer.tsx";
import { ComposerFrame, ComposerSkeleton } from "../composer/frame.tsx";
import { LowCreditsReminder } from "./credits-notices.tsx";

interface ComposerDockProps extends Omit<MessageComposerProps, "initialDraft" | "staged"> {
  readonly draft: QueryResult<DraftData>;
  readonly billing?: BillingStatus | undefined;
  readonly notice?: ReactNode;
  readonly compact?: boolean;
}

/** The composer and what stands above it. */
export function ComposerDock({
  draft,
  billing,
  notice,
  compact = false,
  ...composer
}: ComposerDockProps) {
  const { data } = draft;
  // A draft that could only be read later takes the place of one nobody has touched.
  const touched = useRef(false);
  const [shown, setShown] = useState(data !== undefined);
  if (data !== undefined && !shown && !touched.current) setShown(true);
  return (
    <ComposerFrame compact={compact}>
      {billing && <LowCreditsReminder status={billing} workspaceId={composer.workspaceId} />}
      {notice}
      {draft.isLoading && !data ? (
        <ComposerSkeleton />
      ) : (
        <div
          onInput={() => {
            touched.current = true;
          }}
        >
          <MessageComposer
            key={`${composer.convStreamId} ${shown}`}
            {...composer}
            initialDraft={shown ? (data?.draft ?? null) : undefined}
            staged={data?.staged}
          />
        </div>
      )}
    </ComposerFrame>
  );
}
