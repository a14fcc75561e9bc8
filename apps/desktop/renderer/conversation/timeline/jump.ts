// Brings a message into view that a search, a link or a quote names.

import { type RefObject, useEffect, useRef, useState } from "react";
import type { MessageTarget } from "../../data/store/workbench.ts";
import type { Focus, ScrollKeeper } from "./scroll-keeper.ts";

const FRAMES_TO_APPEAR = 30;
const FRAMES_CENTRED = 16;
const MARKED_MS = 2500;

/** Each request is followed once, even when the list is made anew. */
const handled = new WeakSet<MessageTarget>();

interface JumpOptions {
  readonly keeper: ScrollKeeper;
  readonly target: MessageTarget | null;
  readonly ids: readonly string[];
  readonly hasOlder: boolean;
  readonly loadOlder: () => Promise<boolean>;
  readonly scrollerRef: RefObject<HTMLElement | null>;
  readonly setFocus: (focus: Focus) => void;
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

async function rowOnceDrawn(keeper: ScrollKeeper, messageId: string): Promise<HTMLElement | null> {
  for (let frame = 0; frame < FRAMES_TO_APPEAR && keeper.jumpTarget === messageId; frame += 1) {
    if (keeper.rowOf(messageId)) break;
    await nextFrame();
  }
  return keeper.rowOf(messageId);
}

/** The rows around it still take their real heights. */
async function keepCentred(keeper: ScrollKeeper, messageId: string): Promise<void> {
  for (let frame = 0; frame < FRAMES_CENTRED && keeper.jumpTarget === messageId; frame += 1) {
    keeper.centre(messageId);
    await nextFrame();
  }
}

/** For a message that may be far away and isn't to be marked. */
export async function goToMessage(keeper: ScrollKeeper, messageId: string): Promise<void> {
  keeper.pinned = false;
  keeper.jumpTarget = messageId;
  if (await rowOnceDrawn(keeper, messageId)) await keepCentred(keeper, messageId);
  keeper.endJump(messageId);
}

async function reveal(keeper: ScrollKeeper, messageId: string): Promise<void> {
  const row = await rowOnceDrawn(keeper, messageId);
  if (!row) {
    keeper.endJump(messageId);
    return;
  }
  row.dataset.jumped = "";
  await keepCentred(keeper, messageId);
  setTimeout(() => {
    delete row.dataset.jumped;
    keeper.endJump(messageId);
  }, MARKED_MS);
}

export function useJump({
  keeper,
  target,
  ids,
  hasOlder,
  loadOlder,
  scrollerRef,
  setFocus,
}: JumpOptions): void {
  const [attempt, setAttempt] = useState(0);
  const loading = useRef(false);
  const first = useRef(ids[0]);
  first.current = ids[0];
  // biome-ignore lint/correctness/useExhaustiveDependencies: the request is followed again only when older messages came
  useEffect(() => {
    if (!target || !scrollerRef.current || handled.has(target) || loading.current) return;
    const { messageId } = target;
    const isItem = ids.includes(messageId);
    if (isItem || keeper.rowOf(messageId)) {
      handled.add(target);
      keeper.pinned = false;
      keeper.jumpTarget = messageId;
      if (isItem) setFocus({ place: "middle", id: messageId });
      void reveal(keeper, messageId);
      return;
    }
    if (!hasOlder) {
      handled.add(target);
      return;
    }
    loading.current = true;
    const before = first.current;
    void loadOlder().then((loaded) => {
      loading.current = false;
      if (!loaded) handled.add(target);
      else if (first.current !== before) setAttempt((count) => count + 1);
    });
  }, [target, ids[0], hasOlder, attempt]);
}
