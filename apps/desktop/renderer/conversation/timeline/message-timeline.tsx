// The scrolling list of messages: only the rows near the view are drawn.

import type { NewerMessages } from "@orvane/protocol/records/conversation";
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  startTransition,
  useCallback,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { useLatest } from "../../data/latest.ts";
import type { MessageTarget } from "../../data/store/workbench.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { ContextMenu, ContextMenuTrigger } from "../../design/menu.tsx";
import { Spinner } from "../../design/message-status.tsx";
import { copyWithMarks } from "../../prose/copied-text.ts";
import { GoingToMessage, JumpToLatestButton } from "./furniture.tsx";
import { isAwaited, useJump } from "./jump.ts";
import { MessageKeyBar } from "./key-bar.tsx";
import { useMessageListKeyboard } from "./list-keyboard.ts";
import type { MessageActions, QuoteRequest } from "./message-actions.ts";
import { MessageContextMenu } from "./message-menu.tsx";
import { useNewBelow } from "./new-below.ts";
import { LOAD_WITHIN, usePages } from "./pages.ts";
import type { Reading } from "./reading-place.ts";
import { ScrollKeeper } from "./scroll-keeper.ts";
import { SelectionToolbar } from "./selection-toolbar.tsx";
import { useSpokenNews, useTelling } from "./spoken-news.ts";
import { OVERSCAN, type RowRange, rowsAround } from "./virtual-rows.ts";
import "./message-timeline.css";

/** What the surface around a timeline decides, whatever its messages look like. */
export interface TimelineWiring {
  /** The pane owns it. */
  readonly scrollerRef: RefObject<HTMLDivElement | null>;
  /** Leads to the latest message. */
  readonly goToEndRef?: RefObject<(() => void) | null>;
  readonly cacheKey: string;
  readonly hasOlder: boolean;
  /** Absent where the latest messages show. */
  readonly newer?: NewerMessages | undefined;
  /** Null asks for the latest messages, the first or last of these for those next to it. */
  readonly onLoadOlder: (around?: string | null) => Promise<boolean>;
  readonly target?: MessageTarget | null;
  /**
   * Only a rise takes the view to the latest message. A fall is just remembered, so going from 1
   * to 0 moves nothing.
   */
  readonly outboxCount?: number;
  readonly onQuote?: ((quote: QuoteRequest) => void) | undefined;
}

export interface MessageTimelineProps extends TimelineWiring {
  readonly items: readonly { readonly id: string }[];
  /**
   * The index counts through all of `items`, not through the drawn slice. The key bar is undefined
   * for every row but the chosen one.
   */
  readonly renderItem: (index: number, keyBar: ReactNode) => ReactNode;
  readonly estimateSize: (index: number) => number;
  readonly loadLabel: string;
  readonly actionsOf: (id: string) => MessageActions | null;
  readonly rootId?: string | undefined;
  readonly className?: string;
  /**
   * Only the function form can show a key bar, which it is given while the message of `rootId` is
   * the chosen one.
   */
  readonly head?: ReactNode | ((keyBar: ReactNode) => ReactNode);
  readonly tail?: ReactNode;
}

/**
 * Turns the reading place into the rows to draw, `from` included and `to` left out. With 200 ids,
 * a reader at the end is anchored on row 199; one whose line is row 40 has that row anchored at
 * the top.
 */
function rowsToDraw(
  reading: Reading,
  ids: readonly string[],
  starts: Float64Array,
  viewHeight: number,
  beyond: number,
): RowRange {
  // For an empty list the anchor passed on is -1, so `rowsAround` has to cope with it.
  if (reading.at === "end") return rowsAround(starts, ids.length - 1, "end", viewHeight, beyond);
  // What isn't in the list stands above it.
  const index = Math.max(0, ids.indexOf(reading.id));
  return rowsAround(starts, index, reading.at === "line" ? "top" : "middle", viewHeight, beyond);
}

/** A list shows what is in sight at once, and draws the rows around it when that is painted. */
function useRowsBeyond(): number {
  const [beyond, setBeyond] = useState(0);
  useEffect(() => {
    // The wider range is set as a transition, so drawing the extra rows gives way to more urgent
    // updates. Unmounting before the frame cancels it.
    const frame = requestAnimationFrame(() => startTransition(() => setBeyond(OVERSCAN)));
    return () => cancelAnimationFrame(frame);
  }, []);
  return beyond;
}

const asRow = { role: "row" };
const asCell = { role: "gridcell" };

/** Screen readers take the list for a grid, whose rows hold one cell each. */
function OneCell({ children, ...row }: ComponentProps<"div">) {
  return (
    <div {...asRow} {...row}>
      <div {...asCell}>{children}</div>
    </div>
  );
}

/** Whoever writes into a card, or presses a button of it, stays where they are. */
const scrolls = ({ key, target, currentTarget }: KeyboardEvent) =>
  /^(?:Arrow|Page|Home|End|Tab)/.test(key) || (key === " " && target === currentTarget);

/** What opens a menu or a card over the list has a popup. */
const unfolding =
  "[data-fold-expand], [aria-expanded=false]:not([aria-haspopup]), details:not([open]) > summary";

/**
 * Each render lays out all ids through the keeper, picks a range from the reading place and draws
 * that slice. Layout effects then hand the elements and the first drawn index back to the keeper,
 * whose subscriptions cause the next render. Paging, jumping, speech and keyboard all work from
 * the same `ids` and share the keeper, `jumpedTo` and the loading state.
 */
export function MessageTimeline({
  scrollerRef,
  goToEndRef,
  cacheKey,
  items,
  renderItem,
  estimateSize,
  hasOlder,
  newer,
  onLoadOlder,
  loadLabel,
  target = null,
  onQuote,
  actionsOf,
  rootId,
  outboxCount = 0,
  className = "mx-auto w-full max-w-[800px] px-5",
  head,
  tail,
}: MessageTimelineProps) {
  const content = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const rows = useRef<HTMLDivElement>(null);
  // The initializer runs on mount only, so one keeper serves the component for life, even when
  // `cacheKey` changes. That key goes to `layOut` on every render instead.
  const [keeper] = useState(() => new ScrollKeeper());

  const ids = useMemo(() => items.map(({ id }) => id), [items]);
  const endsEarlier = newer !== undefined;
  // Written during render, ahead of the layout and the readings below, so the keeper doesn't work
  // through them with the previous render's value.
  keeper.endsEarlier = endsEarlier;
  const starts = keeper.layOut(cacheKey, ids, estimateSize);
  const reading = useSyncExternalStore(keeper.subscribe, keeper.getReading);
  const isFarUp = useSyncExternalStore(keeper.subscribe, keeper.getIsFarUp);
  // The value is dropped on purpose: subscribing makes a change in it render again, which runs the
  // layout and the choice of rows anew.
  useSyncExternalStore(keeper.subscribe, keeper.getShortfalls);
  const beyond = useRowsBeyond();
  // From 30 to 45 means fifteen rows, 30 through 44. Row numbers in the markup add `from` back to
  // the place within the slice.
  const { from, to } = rowsToDraw(reading, ids, starts, keeper.viewHeight, beyond);
  const drawn = ids.slice(from, to);

  const older = usePages({
    edgeId: ids[0],
    isNear: from <= LOAD_WITHIN,
    hasMore: hasOlder,
    onLoad: onLoadOlder,
  });
  // Mirrors the paging above at the bottom edge through the same callback, where the edge id says
  // which side is wanted. With 100 ids, it is near once `to` reaches 100 less `LOAD_WITHIN`.
  const later = usePages({
    edgeId: ids.at(-1),
    isNear: to >= ids.length - LOAD_WITHIN,
    hasMore: endsEarlier,
    onLoad: onLoadOlder,
  });
  const hasMore = hasOlder || endsEarlier;
  const tell = useTelling();
  // Shared with the keyboard hook: set when a jump arrives, cleared on the way to the end. As a
  // ref, it changes without a render.
  const jumpedTo = useRef<string | null>(null);
  const onArrive = (id: string) => {
    jumpedTo.current = id;
    const label = actionsOf(id)?.label;
    if (label) tell(label);
  };
  const isJumping = useJump({ keeper, target, ids, hasMore, load: older.load, onArrive });
  // True from asking for the latest messages until they are in the list and that commit's effects
  // have run, or until the load reports failure. Meanwhile it counts as paging.
  const isReturning = useRef(false);
  // Depends on the two functions rather than on the paging objects, so the callback changes only
  // when one of them does.
  const isPaging = useCallback(
    () => isReturning.current || older.isLoading() || later.isLoading(),
    [older.isLoading, later.isLoading],
  );
  const isBusy = useCallback(
    () => keeper.getReading().at === "end" || isPaging(),
    [keeper, isPaging],
  );
  // The button also shows at the very bottom of the loaded rows when newer messages exist beyond
  // them.
  const offersEnd = isFarUp || endsEarlier;
  const [newBelow, resetNewBelow] = useNewBelow({
    ids,
    following: newer?.count ?? 0,
    pillShown: offersEnd,
    ignored: isBusy,
  });
  useSpokenNews({ tell, ids, actionsOf, isPaging });

  useLayoutEffect(() => {
    const elements = {
      scroller: scrollerRef.current,
      content: content.current,
      list: list.current,
      rows: rows.current,
    };
    if (!elements.scroller || !elements.content || !elements.list || !elements.rows)
      return undefined;
    // Checking the four fields one by one doesn't narrow the object's type, hence the cast. What
    // `attach` returns becomes the effect's cleanup.
    return keeper.attach(elements as { [Name in keyof typeof elements]: HTMLDivElement });
  }, [keeper, scrollerRef]);
  // Has no dependency list because it must run after every commit. It stands below the attaching
  // effect, since effects run in order and the keeper needs its elements first.
  useLayoutEffect(() => keeper.drawn(from));

  // With the latest messages loaded, this scrolls at once. Otherwise it only asks for them, and
  // the scroll waits for the layout effect below, which runs when `newer` has gone.
  const goToEnd = useLatest(() => {
    jumpedTo.current = null;
    resetNewBelow();
    if (!endsEarlier) {
      keeper.toEnd();
      return;
    }
    // Raised before the call, so whatever the load sets off already sees paging. Success leaves it
    // up for the effects below to use and lower.
    isReturning.current = true;
    void onLoadOlder(null).then((isDone) => {
      if (!isDone) isReturning.current = false;
    });
  });
  useImperativeHandle(goToEndRef, () => goToEnd, [goToEnd]);
  // A layout effect, so the view is at the end before the newly loaded rows are painted.
  useLayoutEffect(() => {
    if (!endsEarlier && isReturning.current) keeper.toEnd();
  }, [endsEarlier, keeper]);
  // Kept apart from the scroll above because passive effects run after layout effects. Lowering
  // the flag there would make this commit's passive effects take the loaded rows for news instead
  // of paging.
  useEffect(() => {
    if (!endsEarlier) isReturning.current = false;
  }, [endsEarlier]);
  // `useRef` keeps the value of the first render only: whether the timeline opened without a
  // target still to be reached.
  const beginsAtEnd = useRef(!isAwaited(target));
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever opens the conversation, be it again, wants the latest
  useEffect(() => {
    // On opening, an awaited target holds this back so that the jump can happen. Later only a
    // target turned null leads to the end. With the latest messages already loaded, nothing is
    // done here.
    if (endsEarlier && (beginsAtEnd.current || !target)) goToEnd();
    beginsAtEnd.current = false;
  }, [target]);
  // Starts at the current count, so messages already waiting on mount don't count as a rise.
  const outboxBefore = useRef(outboxCount);
  useEffect(() => {
    if (outboxCount > outboxBefore.current) goToEnd();
    outboxBefore.current = outboxCount;
  }, [outboxCount, goToEnd]);

  const keyboard = useMessageListKeyboard({
    listRef: scrollerRef,
    ids,
    drawn,
    actionsOf,
    rootId,
    jumpedTo,
    hasOlder,
    loadOlder: older.load,
    // The keyboard may choose a row that isn't drawn. A row the keeper has an element for is shown
    // directly; any other is reached by its id.
    scrollTo: (index) => {
      const id = ids[index] ?? "";
      const row = keeper.rowOf(id);
      if (row) keeper.show(row);
      else keeper.toMessage(id);
    },
    // Has no way round through the id: if the keeper has no row for the root, nothing moves.
    scrollToRoot: () => {
      const row = keeper.rowOf(rootId ?? "");
      if (row) keeper.show(row);
    },
  });
  const { chosen, chosenActions, picking, setPicking } = keyboard;
  // Actions that offer none of these four give no bar, even though the row is chosen.
  const hasBar =
    chosenActions &&
    (chosenActions.reply || chosenActions.quote || chosenActions.thread || chosenActions.react);
  const keyBar = hasBar ? (
    <MessageKeyBar
      actions={chosenActions}
      onEnter={() => chosen !== null && keyboard.enter(chosen)}
      picking={picking}
      onPickingChange={setPicking}
      listRef={scrollerRef}
    />
  ) : undefined;
  const keyBarOf = (id: string | undefined) =>
    id !== undefined && id === chosen ? keyBar : undefined;

  return (
    <div className="relative min-h-0 grow">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a grid, by the properties it is given */}
      <div
        ref={scrollerRef}
        {...keyboard.listProps}
        onScroll={keeper.scrolled}
        onWheel={keeper.touch}
        onKeyDown={(event) => {
          // The keeper hears of the key before the list's own handler can scroll. ArrowDown counts
          // as scrolling, a letter doesn't, and a space does only when the scroller itself has the
          // focus.
          keeper.work(scrolls(event));
          keyboard.onKeyDown(event);
        }}
        onPointerDown={(event) => {
          // A press that lands on the scroller itself, as one on its scrollbar does, is told apart
          // from a press on something inside it. Touch counts wherever it lands, since a finger
          // can drag the list from any row.
          keeper.press(event.target === event.currentTarget || event.pointerType === "touch");
          // Button 1 is the middle one, which starts autoscrolling in some browsers.
          if (event.button === 1) keeper.roam();
          keyboard.onPointerDown(event);
        }}
        onContextMenu={keyboard.onContextMenu}
        onCopy={copyWithMarks}
        onClickCapture={(event) => {
          // Caught in the capture phase, so the keeper knows before the control's own handler
          // changes the height of a row. `closest` also finds the control when the click lands on
          // an icon within it.
          if ((event.target as Element).closest(unfolding)) keeper.unfold();
        }}
        className="h-full select-text overflow-y-auto bg-background overflow-x-hidden outline-none [overflow-anchor:none] [scrollbar-gutter:stable_both-edges]"
      >
        <SelectionToolbar
          containerRef={scrollerRef}
          onQuote={
            onQuote &&
            ((text, messageId, senderName) =>
              onQuote({ text, messageId: messageId ?? "", senderName }))
          }
        />
        <div
          ref={content}
          role="presentation"
          className={mergeClassNames(
            "@container isolate flex min-h-full flex-col justify-end pb-6",
            className,
          )}
        >
          <div role="presentation">
            {hasOlder && (
              <OneCell className="flex h-10 shrink-0 items-center justify-center text-muted-foreground">
                {older.state === "loading" && <Spinner size={16} />}
                {older.state === "needsHand" && (
                  <button
                    type="button"
                    onClick={() => void older.load()}
                    className="rounded-md px-2 py-1 text-ui hover:bg-accent"
                  >
                    {loadLabel}
                  </button>
                )}
              </OneCell>
            )}
            {head && (
              <OneCell {...(rootId && keyboard.rowProps(rootId))}>
                {typeof head === "function" ? head(keyBarOf(rootId)) : head}
              </OneCell>
            )}
          </div>
          <div ref={list} role="presentation" className="relative shrink-0">
            <div ref={rows} role="presentation" className="absolute inset-x-0 top-0">
              {drawn.map((id, place) => (
                <OneCell
                  key={id}
                  data-index={from + place}
                  data-key={id}
                  {...keyboard.rowProps(id)}
                  className="relative flow-root"
                >
                  {renderItem(from + place, keyBarOf(id))}
                </OneCell>
              ))}
            </div>
          </div>
          <OneCell className="has-[>:empty]:hidden">{!endsEarlier && tail}</OneCell>
        </div>
      </div>
      <ContextMenu onOpenChangeComplete={(open) => !open && keyboard.onMenuClosed()}>
        <ContextMenuTrigger ref={keyboard.menuTrigger} className="absolute size-0" />
        {keyboard.menuActions && (
          <MessageContextMenu actions={keyboard.menuActions} onReact={keyboard.reactFromMenu} />
        )}
      </ContextMenu>
      <div
        aria-hidden="true"
        className="pointer-events-none absolute inset-x-0 top-0 h-5 bg-linear-to-b from-background to-transparent"
      />
      {isJumping && <GoingToMessage />}
      {offersEnd && (
        <div className="pointer-events-none absolute inset-x-0 bottom-0 flex h-17 items-end justify-center bg-linear-to-t from-55% from-background to-transparent pb-3">
          <JumpToLatestButton unreadCount={newBelow} onClick={goToEnd} />
        </div>
      )}
    </div>
  );
}
