// What is typed for a conversation that is still on its way. If the page ends before it is there,
// the next page adds the words to the draft, and tries again until they are in it.

import { useEffect, useRef } from "react";
import { useCoreTransport } from "../../data/core-provider.tsx";
import { useLatest } from "../../data/latest.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import type { CoreTransport } from "../../data/transport.ts";
import { unsavedOf, useTyped } from "../../data/unsaved.ts";
import { catchStrayKeys } from "../../design/stray-keys.ts";
import { draftKeeperOf } from "./draft-keeper.ts";

const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;

/** True once nothing is left to do for these words. */
async function addToDraft(core: CoreTransport, at: string, words: string): Promise<boolean> {
  const [workspaceId = "", convStreamId = ""] = at.split(" ");
  const place = { workspaceId, convStreamId };
  // What a composer has of it belongs before them.
  const keeper = draftKeeperOf(core);
  await keeper.flush(convStreamId);
  if (keeper.waiting(convStreamId)) return false;
  const read = await core.query("conv.getDraft", place);
  if (!read.ok) return read.error.category === "not_found";
  const { text = "", entities = [], quote, reply_to: replyTo } = read.data.draft ?? {};
  const draft = { ...place, text: text + words, entities, quote, replyTo };
  return (await core.command("conv.saveDraft", draft)).ok;
}

export function useStrayKeys(): void {
  const { getState } = useWorkbenchActions();
  const core = useCoreTransport();
  /** By workspace and conversation. */
  const { typed, latest, type } = useTyped("typed ahead");
  /** Nobody may type into those drafts meanwhile. */
  const isAdding = useRef(Object.keys(typed).length > 0);

  /** True once all words are in their drafts. */
  const add = useLatest(async () => {
    isAdding.current = true;
    for (const [place, words] of Object.entries(latest()))
      if (words && (await addToDraft(core, place, words)))
        type({ [place]: latest()[place]?.slice(words.length) || undefined });
    isAdding.current = false;
    return Object.values(latest()).every((words) => !words);
  });
  const keep = useLatest((words: string) => {
    const { goingTo, activeWorkspaceId, activeConvStreamId } = getState();
    const convStreamId = goingTo ? goingTo.convStreamId : activeConvStreamId;
    if (words === "" || !convStreamId) return;
    const place = `${goingTo?.workspaceId ?? activeWorkspaceId} ${convStreamId}`;
    type({ [place]: (latest()[place] ?? "") + words });
  });

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let isLeft = false;
    const addWithin = async (retryMs: number) => {
      if ((await add()) || isLeft) return;
      timer = setTimeout(() => void addWithin(Math.min(retryMs * 2, LONGEST_RETRY_MS)), retryMs);
    };
    void addWithin(FIRST_RETRY_MS);
    const isLeaving = () => isAdding.current || getState().goingTo !== null;
    const keys = catchStrayKeys(isLeaving, (words) => {
      keep(words);
      clearTimeout(timer);
      if (!isAdding.current) void addWithin(FIRST_RETRY_MS);
    });
    const forgetKeys = unsavedOf(core).beforeLeaving(() => keep(keys.take()));
    return () => {
      isLeft = true;
      clearTimeout(timer);
      forgetKeys();
      keys.stop();
    };
  }, [add, core, getState, keep]);
}
