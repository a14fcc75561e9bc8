/*
 * Stacks the low-credit reminder, an optional notice and the message composer in one frame,
 * passing on to the composer whatever props it doesn't use itself.
 */
import type { BillingStatus } from "@orvane/protocol/records/workspace";
import type { ReactNode } from "react";
import { MessageComposer, type MessageComposerProps } from "../composer/composer.tsx";
import { ComposerFrame } from "../composer/frame.tsx";
import { LowCreditsReminder } from "./credits-notices.tsx";

interface ComposerDockProps extends MessageComposerProps {
  readonly billing?: BillingStatus | undefined;
  readonly notice?: ReactNode;
  readonly compact?: boolean;
}

/** The composer and what stands above it. */
export function ComposerDock({ billing, notice, compact = false, ...composer }: ComposerDockProps) {
  // The key gives each conversation stream a MessageComposer of its own. Without it, local state
  // of the composer would carry over when another conversation opens in the same dock.
  return (
    <ComposerFrame compact={compact}>
      {billing && <LowCreditsReminder status={billing} workspaceId={composer.workspaceId} />}
      {notice}
      <MessageComposer key={composer.convStreamId} {...composer} />
    </ComposerFrame>
  );
}
