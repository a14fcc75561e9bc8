// What is typed for a conversation that is still on its way. If the page ends before it is there,
// the next page adds the words to the draft.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { useEffect, useRef } from "react";
import { useCoreTransport } from "../../data/core-provider.tsx";
import { useLatest } from "../../data/latest.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { unsavedOf, useTyped } from "../../data/unsaved.ts";
import { catchStrayKeys } from "../../design/stray-keys.ts";

interface TypedAhead {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly text: string;
}

export function useStrayKeys(): void {
  const { getState } = useWorkbenchActions();
  const core = useCoreTransport();
  const { typed, type, forget } = useTyped<keyof TypedAhead>("typed ahead");
  /** Nobody may type into that draft meanwhile. */
  const isAdding = useRef(typed.text !== undefined);

  const add = useLatest(async ({ text, ...place }: TypedAhead) => {
    const read = await core.query("conv.getDraft", place);
    if (read.ok) {
      const { text: before = "", entities = [], quote, reply_to: replyTo } = read.data.draft ?? {};
      const draft = { ...place, text: before + text, entities, quote, replyTo };
      await core.command("conv.saveDraft", draft);
    }
    forget();
    isAdding.current = false;
  });
  const keep = useLatest((text: string) => {
    const { goingTo, activeWorkspaceId, activeConvStreamId } = getState();
    const workspaceId = goingTo?.workspaceId ?? activeWorkspaceId;
    const convStreamId = goingTo ? goingTo.convStreamId : activeConvStreamId;
    if (text !== "" && convStreamId) type({ workspaceId, convStreamId, text });
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, with what the last page left
  useEffect(() => {
    if (isAdding.current) void add(typed as TypedAhead);
  }, []);
  useEffect(() => {
    const keys = catchStrayKeys(() => isAdding.current || getState().goingTo !== null);
    const forgetKeys = unsavedOf(core).beforeLeaving(() => keep(keys.take()));
    return () => {
      forgetKeys();
      keys.stop();
    };
  }, [core, getState, keep]);
}
