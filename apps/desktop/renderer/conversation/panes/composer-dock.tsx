import type { DraftData } from "@orvane/protocol/records/drafts";
import type { BillingStatus } from "@orvane/protocol/records/workspace";
import type { ReactNode } from "react";
import type { QueryResult } from "../../data/hooks.ts";
import { MessageComposer, type MessageComposerProps } from "../composer/composer.tsx";
import { ComposerFrame } from "../composer/frame.tsx";
import { LowCreditsReminder } from "./credits-notices.tsx";

interface ComposerDockProps extends Omit<MessageComposerProps, "coreDraft" | "staged"> {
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
  const { data, rev } = draft;
  return (
    <ComposerFrame compact={compact}>
      {billing && <LowCreditsReminder status={billing} workspaceId={composer.workspaceId} />}
      {notice}
      <MessageComposer
        key={composer.convStreamId}
        {...composer}
        coreDraft={draft.isLoading && !data ? undefined : { draft: data?.draft, rev }}
        staged={data?.staged}
      />
    </ComposerFrame>
  );
}
