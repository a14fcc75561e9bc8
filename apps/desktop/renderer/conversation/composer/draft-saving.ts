// The draft goes to the core a moment after the last change, and at once when the
// conversation is left.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { ComposerMention, ReplyTarget } from "@orvane/protocol/records/drafts";
import { useCallback, useEffect, useRef } from "react";
import { useCoreTransport } from "../../data/core-provider.tsx";

const SAVE_AFTER_MS = 200;

export interface ComposerDraft {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly text: string;
  readonly entities: readonly ComposerMention[];
  readonly quote: string | null;
  readonly replyTo: ReplyTarget | null;
}

interface DraftSaving {
  /** Sends what waits, and resolves when the core has it. */
  readonly flush: () => Promise<void>;
  readonly save: (draft: ComposerDraft) => void;
}

/** Without `ready` nothing is saved until the draft differs from its first state. */
export function useDraftSaving(draft: ComposerDraft, ready: boolean): DraftSaving {
  const transport = useCoreTransport();
  const pending = useRef<ComposerDraft>(undefined);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const send = useCallback(
    async (next: ComposerDraft) => {
      await transport.command("conv.saveDraft", { ...next });
    },
    [transport],
  );
  const flush = useCallback(async () => {
    clearTimeout(timer.current);
    const waiting = pending.current;
    pending.current = undefined;
    if (waiting) await send(waiting);
  }, [send]);

  const key = JSON.stringify(draft);
  const savedKey = useRef(ready ? undefined : key);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key tells when the draft has changed
  useEffect(() => {
    if (savedKey.current === key) return;
    savedKey.current = key;
    pending.current = draft;
    clearTimeout(timer.current);
    timer.current = setTimeout(() => void flush(), SAVE_AFTER_MS);
  }, [key, flush]);
  useEffect(() => () => void flush(), [flush]);

  const save = useCallback(
    (next: ComposerDraft) => {
      clearTimeout(timer.current);
      pending.current = undefined;
      void send(next);
    },
    [send],
  );
  return { flush, save };
}
