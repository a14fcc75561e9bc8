/*
 * Holds the place of a conversation that is not there yet, and offers a way on when it could not
 * be opened. The store's `goingTo.retry` decides which: without it the placeholder header and
 * bubbles are drawn, with it an error state that can try again or turn back. The composer frame
 * stays below in both cases.
 */
import { useObjection } from "../../data/objection.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Skeleton } from "../../design/skeleton.tsx";
import { EmptyState } from "../../design/states.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { BoxAhead } from "../composer/box-ahead.tsx";
import { ComposerFrame } from "../composer/frame.tsx";

/**
 * Each string is also the React key of its bubble, so no two may be alike.
 */
const bubbles = ["w-3/5 h-16", "w-2/5 h-10 self-end", "w-4/5 h-24", "w-1/3 h-10 self-end"];

export function BubblesSkeleton() {
  return (
    <div
      aria-hidden="true"
      className="mx-auto flex w-full max-w-[800px] grow flex-col justify-end gap-5 px-5 pb-6"
    >
      {bubbles.map((bubble) => (
        <Skeleton key={bubble} className={mergeClassNames("rounded-2xl", bubble)} />
      ))}
    </div>
  );
}

export function HeaderSkeleton() {
  return (
    <div aria-hidden="true" className="flex h-12 items-center gap-3 border-b px-3">
      <Skeleton className="size-8 rounded-full" />
      <Skeleton className="h-3.5 w-24" />
      <Skeleton className="h-3.5 w-32" />
    </div>
  );
}

/** Stands for a conversation that is still being found or made, or could not be. */
export function ConversationAhead() {
  const { t } = useI18n();
  const { turnBack } = useWorkbenchActions();
  // Undefined both when nothing is being opened and when the attempt has not failed, so both show
  // the placeholders.
  const retry = useWorkbenchState(({ goingTo }) => goingTo?.retry);
  // Nobody but this page has the words for it.
  useObjection(retry !== undefined);
  // The placeholders are hidden from screen readers, so `aria-busy` is what tells them of the
  // wait.
  return (
    <section className="flex min-w-0 grow flex-col" aria-busy={!retry}>
      {retry ? (
        <EmptyState
          kind="failed"
          onRetry={retry}
          // Not every window has a list with other places.
          action={
            <Button size="sm" variant="secondary" onClick={turnBack}>
              {t("settings.chat.aria_back")}
            </Button>
          }
          className="min-h-0 grow"
        />
      ) : (
        <>
          <HeaderSkeleton />
          <BubblesSkeleton />
        </>
      )}
      <ComposerFrame>
        <BoxAhead />
      </ComposerFrame>
    </section>
  );
}
