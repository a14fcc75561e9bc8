// A card that an agent wrote: it shows and changes a state of its own, and may send
// it back as an answer. Once answered, the card folds up and shows what was sent.

import { fillTemplate } from "@orvane/protocol/cards/expression/evaluate";
import type { UiState } from "@orvane/protocol/cards/expression/values";
import { collectUiInputs, restoreUiState } from "@orvane/protocol/cards/form-fields";
import {
  firstUiTitle,
  hasVisibleUiContent,
  numberHtmlNodes,
  textOfCard,
} from "@orvane/protocol/cards/spec/contents";
import { childLists, type UiNode, type UiSpec } from "@orvane/protocol/cards/spec/nodes";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { wordsOf } from "@orvane/protocol/prose/words";
import { isRecord } from "@orvane/protocol/raw-record";
import { CircleCheck } from "lucide-react";
import { type ComponentProps, useContext, useEffect, useMemo, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { FoldArrow, useFold } from "../../design/fold.tsx";
import { say } from "../../design/spoken.ts";
import { UiCardErrorBoundary } from "../../prose/error-boundaries.tsx";
import type { LinkNavigation } from "../../prose/prose-context.ts";
import { UiSubmitContext } from "../../prose/submit-context.ts";
import { type UiNodeEnv, useThreadsText } from "../node-env.ts";
import { UiNodeList } from "./nodes.tsx";
import { type KeptCard, shownStates, useKeptCard } from "./state-cache.ts";

export interface GenerativeUiCardProps {
  /** The card as the agent sent it. */
  readonly spec: unknown;
  /**
   * Ties the card to its submission, its reported ticks and its kept choices. Without it no
   * submission is looked up, so the card doesn't fold.
   */
  readonly id?: string | undefined;
  readonly streaming?: boolean;
  /** The address of the card's nth html node. */
  readonly htmlSrc?: ((index: number) => string) | undefined;
  readonly currentWorkspaceId?: string | undefined;
  readonly convStreamId?: ConvStreamId | undefined;
  readonly onNavigateLink?: ((navigation: LinkNavigation) => void) | undefined;
}

/** A card that can't be drawn leaves the rest of its message alone. */
export function GenerativeUiCard(props: GenerativeUiCardProps) {
  return (
    <UiCardErrorBoundary spec={props.spec}>
      <ValidatedCard {...props} />
    </UiCardErrorBoundary>
  );
}

/**
 * Decides whether there is a card to draw. A spec that is invalid or empty shows nothing while
 * streaming, as more may come, and a notice afterwards. A valid spec without visible content shows
 * nothing at all.
 */
function ValidatedCard(props: GenerativeUiCardProps) {
  const { spec: raw, streaming = false } = props;
  const text = useThreadsText();
  // Validated again only when the raw object changes. The memos further down depend on the
  // identity of this result, and so does the map from nodes to html numbers.
  const spec = useMemo(() => validateUiSpec(raw).spec, [raw]);
  if (!spec || spec.children.length === 0)
    return streaming ? null : <p className="text-muted-foreground">{text("ui_unavailable")}</p>;
  return hasVisibleUiContent(spec) ? (
    <LiveCard {...props} raw={raw} spec={spec} streaming={streaming} />
  ) : null;
}

interface LiveCardProps extends Omit<GenerativeUiCardProps, "spec"> {
  /**
   * Kept beside the validated spec, because the shown state is filed under the object as it was
   * received.
   */
  readonly raw: unknown;
  readonly spec: UiSpec;
  readonly streaming: boolean;
}

/**
 * Joins the card's state with the submit context and hands both to the nodes as one env. Nodes
 * read values from scope and change them through set, which draws the card anew with the next
 * scope.
 */
function LiveCard({ raw, spec, id, streaming, htmlSrc, convStreamId, ...links }: LiveCardProps) {
  const { send, submissions, ticks: told } = useContext(UiSubmitContext);
  const submitted = id === undefined ? undefined : submissions?.get(id);
  const { scope, set, ticks, tick } = useCardState(
    spec,
    useKeptCard(id, convStreamId),
    submitted?.fields,
  );
  // Lets code outside the card, such as cardAsShown, find the current state by the raw spec. Only
  // a record can serve as the key, and raw may be anything.
  useEffect(() => {
    if (isRecord(raw)) shownStates.set(raw, scope);
  }, [raw, scope]);
  useSpokenResults(spec, scope, streaming);
  // One flag for the whole card, so that a pending send from one button can hold back the others.
  const [isAnswering, setAnswering] = useState(false);
  const inputs = useMemo(() => collectUiInputs(spec.children), [spec]);
  const numbers = useMemo(() => numberHtmlNodes(raw, spec.children), [raw, spec]);
  const checklists = useMemo(() => checklistsIn(spec.children), [spec]);
  // The fallback is inside the memo, so a card without reports keeps the same empty list from one
  // render to the next.
  const toldTicks = useMemo(() => told?.filter(({ card }) => card === id) ?? [], [told, id]);
  const env: UiNodeEnv = {
    ...links,
    scope,
    set,
    ticks,
    tick,
    checklists,
    toldTicks,
    inputs,
    send,
    streaming,
    id,
    submitted,
    locked: submitted !== undefined,
    isAnswering,
    setAnswering,
    // Compared with undefined because an index of 0 is a number like any other. A node without a
    // number has no address.
    htmlSrc: (node: UiNode) => {
      const number = numbers.get(node);
      return number === undefined ? undefined : htmlSrc?.(number);
    },
  };
  // A submitted card that is still streaming stays unfolded, though its controls are already
  // locked.
  if (submitted && !streaming) return <SubmittedCard nodes={spec.children} env={env} />;
  return (
    <UiCardFrame
      className={mergeClassNames("flex flex-col gap-3 p-4", streaming && "animate-appear")}
    >
      <UiNodeList nodes={spec.children} env={env} />
    </UiCardFrame>
  );
}

/**
 * Collects the checklists in the order of the card, at any depth. For a checklist itself the
 * search goes no deeper.
 */
function checklistsIn(nodes: readonly UiNode[]): readonly UiNode[] {
  return nodes.flatMap((node) =>
    node.type === "checklist" ? [node] : childLists(node).flatMap(checklistsIn),
  );
}

type Fields = Parameters<typeof restoreUiState>[0];

/** The initial state, under what was submitted or else what the reader changed. */
function useCardState(spec: UiSpec, kept: KeptCard, submitted: Fields | undefined) {
  // React calls the reader only on the first render, so what is kept later doesn't flow back into
  // a mounted card.
  const [first] = useState(kept.read);
  const [changes, setChanges] = useState(first.state);
  const [ticks, setTicks] = useState(first.ticks);
  const isSubmitted = submitted !== undefined;
  // Once an answer exists, the kept changes are of no more use, as the submitted values take their
  // place. Ticks are not part of the answer and are left alone. Reading first avoids a write when
  // there is nothing to forget.
  const forgetState = useLatest(() => {
    if (Object.keys(kept.read().state).length > 0) kept.remember(() => ({ state: {} }));
  });
  useEffect(() => {
    if (isSubmitted) forgetState();
  }, [isSubmitted, forgetState]);
  // Submitted fields replace the reader's changes entirely; the two are not mixed. Only names that
  // the spec declares get through: with an initial state of guests 2 and changes of guests 5 and
  // an unknown name, the scope is guests 5 alone.
  const scope = useMemo(() => {
    const initial = spec.state ?? {};
    const overlay = submitted ? restoreUiState(submitted, spec.children, initial) : changes;
    const declared = Object.entries(overlay).filter(([name]) => Object.hasOwn(initial, name));
    return { ...initial, ...Object.fromEntries(declared) };
  }, [spec, submitted, changes]);
  // Builds on the changes of the current render, so values that change together belong in one
  // call. After a submission nothing more is kept.
  const set = (next: UiState) => {
    const merged = { ...changes, ...next };
    setChanges(merged);
    if (!submitted) kept.remember(() => ({ state: merged }));
  };
  // Both updates start from the newest ticks rather than those of this render, so a late call,
  // such as taking back a refused tick, leaves the others as they are.
  const tick = (item: string, isTicked: boolean) => {
    setTicks((before) => ({ ...before, [item]: isTicked }));
    kept.remember((choices) => ({ ticks: { ...choices.ticks, [item]: isTicked } }));
  };
  return { scope, set, ticks, tick };
}

/** Whoever types a number or moves a slider hears what comes of it once they pause. */
const PAUSE_MS = 500;

/** Says the texts of the card that are others since the reader changed something. */
function useSpokenResults(spec: UiSpec, scope: UiState, streaming: boolean): void {
  // The state that the reader last heard about. It moves on only when something is said, so going
  // from 2 over 1 to 12 compares 12 with 2.
  const heard = useRef(scope);
  useEffect(() => {
    // What changes during streaming is the agent's doing and counts as heard.
    if (streaming) heard.current = scope;
    if (heard.current === scope) return undefined;
    // What say returns becomes the effect's cleanup, which runs before the next change is handled,
    // so a quick series of changes is spoken of once.
    return say(() => {
      const linesWith = (state: UiState) => textOfCard({ ...spec, state }).split("\n");
      // Lines are compared by their text and not by position. A line that only moved is not said
      // again, and one that vanished is not mentioned.
      const before = new Set(linesWith(heard.current));
      heard.current = scope;
      const changed = linesWith(scope).filter((line) => !before.has(line));
      return wordsOf(changed.join("\n")).text;
    }, PAUSE_MS);
  }, [spec, scope, streaming]);
}

interface SubmittedCardProps {
  readonly nodes: readonly UiNode[];
  readonly env: UiNodeEnv;
}

/**
 * Starts with the title and a check mark and mounts the nodes only while open. They use the same
 * env, which by now holds the submitted values and is locked.
 */
function SubmittedCard({ nodes, env }: SubmittedCardProps) {
  const text = useThreadsText();
  const { open, id, button } = useFold();
  // A card without a title gives an empty text, and then the separating dot is left out as well.
  const title = fillTemplate(firstUiTitle(nodes) ?? "", env.scope);
  return (
    <UiCardFrame>
      <button
        {...button}
        className="flex w-full items-center gap-2 rounded-xl px-4 py-2.5 text-left hover:bg-muted/60"
      >
        <CircleCheck className="size-4 shrink-0 text-success" />
        <span className="truncate">
          {title && `${title} · `}
          {text("ui_submitted")}
        </span>
        <FoldArrow open={open} className="ml-auto text-muted-foreground" />
      </button>
      {open && (
        <div id={id} className="flex flex-col gap-3 border-t p-4">
          <UiNodeList nodes={nodes} env={env} />
        </div>
      )}
    </UiCardFrame>
  );
}

/**
 * Screen readers ask the list of messages what is selected in it, and would hear of an option or
 * tab of a card with every arrow key, if the browser didn't leave out what is within an article.
 */
function UiCardFrame({ className, ...props }: ComponentProps<"article">) {
  // The class name is taken out of the props so that a caller adds to the frame's own classes
  // instead of replacing them. Breaking anywhere keeps a long word from widening the card.
  return (
    <article
      {...props}
      className={mergeClassNames(
        "wrap-anywhere @container w-full rounded-xl border bg-card text-ui",
        className,
      )}
    />
  );
}
