// Each node of a card by its kind. What only shows something is drawn here; kinds
// that people use have files of their own.

import { uiCondition } from "@orvane/protocol/cards/expression/evaluate";
import type { UiNode, UiNodeKind } from "@orvane/protocol/cards/spec/nodes";
import { lazy, type ReactElement, Suspense } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { MessageProse } from "../../prose/message-prose.tsx";
import { UiHtmlFrame } from "../html/html-frame.tsx";
import { type NodeProps, type UiNodeEnv, uiTemplateText } from "../node-env.ts";
import { RouteCard } from "../route/route-card.tsx";
import { UiButton } from "./button.tsx";
import { UiChecklist } from "./checklist.tsx";
import { ProgressNode, StatNode, TableNode, TimelineNode } from "./data-nodes.tsx";
import { ChoiceInput, NumberInput, SelectInput, Slider, TextInput, Toggle } from "./inputs.tsx";
import { UiTabs } from "./tabs.tsx";
import { UI_TONE_SURFACES, UI_TONE_TEXT } from "./tones.ts";

/**
 * The lazy component and the idle timer below both call this. A module is loaded once however
 * often it is imported, so whichever call comes first does the work for the other.
 */
const loadChart = () => import("../chart/chart-card.tsx");
/**
 * It has to be made here and not in a render, where each pass would give React a new component
 * type and mount the chart afresh.
 */
const GenerativeUiChartLazy = lazy(loadChart);
/** The window has drawn what it begins with by then. */
const QUIET_AFTER_MS = 3000;
// Whoever opens a report finds its charts drawn, and not their empty frames.
setTimeout(() => requestIdleCallback(() => void loadChart()), QUIET_AFTER_MS);

/** These keep their own width in a row. */
const UI_INLINE_KINDS: readonly UiNodeKind[] = ["button", "badge", "toggle", "choice"];

interface UiNodeListProps {
  readonly nodes: readonly UiNode[];
  readonly env: UiNodeEnv;
  /**
   * RowNode sets this. It isn't handed on to deeper lists, so the children of a stack in a row are
   * laid out as in any other stack.
   */
  readonly inRow?: boolean;
}

/** A hidden node keeps its place, so that its neighbours keep what they hold. */
export function UiNodeList({ nodes, env, inRow = false }: UiNodeListProps) {
  // The index is counted before anything is hidden. If the second of three nodes is hidden, the
  // result is [first, null, third] and the third keeps key 2. Filtering first would give it key 1,
  // and React would take it for the second. The hidden node itself is unmounted and loses its own
  // component state.
  return nodes.map((node, index) => {
    if (!uiCondition(node.when, env.scope)) return null;
    // In a row with a stat and a badge, the stat gets a box that shares out the free width and the
    // badge is drawn bare. Outside a row nothing is wrapped.
    const fills = inRow && !UI_INLINE_KINDS.includes(node.type);
    return fills ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a node is its place
      <div key={index} className="flex min-w-48 flex-1 flex-col self-stretch *:grow">
        <UiNodeRenderer node={node} env={env} />
      </div>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a node is its place
      <UiNodeRenderer key={index} node={node} env={env} />
    );
  });
}

/**
 * Class names stand whole in these tables because Tailwind finds them by reading the source. A
 * name put together from "gap-" and a number would get no style.
 */
const gaps = { sm: "gap-1.5", md: "gap-3", lg: "gap-5" };
/**
 * The @ sizes measure the container around the card and not the window. Two and three columns
 * begin as one in a narrow card, while four begin as two.
 */
const columns = {
  2: "@sm:grid-cols-2",
  3: "@sm:grid-cols-2 @lg:grid-cols-3",
  4: "grid-cols-2 @xl:grid-cols-4",
};
const textSizes = { sm: "text-xs", md: "", lg: "text-sm" };

/**
 * Draws one node and leaves its "when" to UiNodeList, which is why containers send their children
 * back through that list. The switch has no default: under strict null checks, a new kind without
 * a case fails to compile, since the function must return an element.
 */
function UiNodeRenderer({
  node,
  env,
}: {
  readonly node: UiNode;
  readonly env: UiNodeEnv;
}): ReactElement {
  const text = uiTemplateText(env);
  switch (node.type) {
    case "stack":
      return (
        <div className={mergeClassNames("flex min-w-0 flex-col", gaps[node.gap ?? "md"])}>
          <UiNodeList nodes={node.children} env={env} />
        </div>
      );
    case "row":
      return <RowNode node={node} env={env} />;
    // Grid items stretch to the height of their row. Badges are spans, so they and plain buttons
    // are held at the top in their own height.
    case "grid":
      return (
        <div
          className={mergeClassNames(
            "grid gap-3 [&>:is(span,button)]:self-start",
            columns[node.columns],
          )}
        >
          <UiNodeList nodes={node.children} env={env} />
        </div>
      );
    // The header is left out if there is neither title nor subtitle, because even an empty one
    // would add a gap above the children.
    case "card":
      return (
        <section
          className={mergeClassNames(
            "flex min-w-0 flex-col gap-3 rounded-lg border p-3",
            UI_TONE_SURFACES[node.tone ?? "default"],
          )}
        >
          {(node.title || node.subtitle) && (
            <header dir="auto">
              {node.title && <h4 className="font-semibold">{text(node.title)}</h4>}
              {node.subtitle && <p className="text-muted-foreground">{text(node.subtitle)}</p>}
            </header>
          )}
          <UiNodeList nodes={node.children} env={env} />
        </section>
      );
    // The tabs are handed the function that draws their children. Importing UiNodeList in tabs.tsx
    // would make the two modules import each other.
    case "tabs":
      return (
        <UiTabs
          node={node}
          env={env}
          renderNodes={(nodes) => <UiNodeList nodes={nodes} env={env} />}
        />
      );
    case "divider":
      return <hr />;
    // In this switch, only this text and the body of a callout are read as Markdown. Titles,
    // headings and badges are plain strings, so marks in them show as written.
    case "text":
      return (
        <Markdown
          env={env}
          content={text(node.text)}
          className={mergeClassNames(
            textSizes[node.size ?? "md"],
            node.muted && "text-muted-foreground",
          )}
        />
      );
    case "heading":
      return node.level === 2 ? (
        <h3 dir="auto" className="font-semibold text-base">
          {text(node.text)}
        </h3>
      ) : (
        <h4 dir="auto" className="font-semibold text-sm">
          {text(node.text)}
        </h4>
      );
    case "badge":
      return (
        <span
          dir="auto"
          className={mergeClassNames(
            "inline-flex w-fit items-center rounded-full border px-2 py-0.5 font-medium text-xs",
            UI_TONE_SURFACES[node.tone ?? "default"],
            UI_TONE_TEXT[node.tone ?? "default"],
          )}
        >
          {text(node.text)}
        </span>
      );
    case "stat":
      return <StatNode node={node} env={env} />;
    // Without a tone a callout is "info", where cards and badges are "default". The surface and
    // the title need the same fallback, or their colours part.
    case "callout":
      return (
        <div
          className={mergeClassNames(
            "rounded-lg border px-3 py-2.5",
            UI_TONE_SURFACES[node.tone ?? "info"],
          )}
        >
          {node.title && (
            <p
              dir="auto"
              className={mergeClassNames("font-semibold", UI_TONE_TEXT[node.tone ?? "info"])}
            >
              {text(node.title)}
            </p>
          )}
          <Markdown env={env} content={text(node.text)} />
        </div>
      );
    case "list":
      return <ListNode node={node} env={env} />;
    case "checklist":
      return <UiChecklist node={node} env={env} />;
    case "table":
      return <TableNode node={node} env={env} />;
    case "timeline":
      return <TimelineNode node={node} env={env} />;
    case "progress":
      return <ProgressNode node={node} env={env} />;
    // The placeholder is as high as the chart's drawing area, so what follows hardly moves when
    // the chart module arrives.
    case "chart":
      return (
        <Suspense fallback={<div className="h-52 w-full" />}>
          <GenerativeUiChartLazy node={node} scope={env.scope} streaming={env.streaming} />
        </Suspense>
      );
    case "slider":
      return <Slider node={node} env={env} />;
    case "number":
      return <NumberInput node={node} env={env} />;
    case "input":
      return <TextInput node={node} env={env} />;
    case "select":
      return <SelectInput node={node} env={env} />;
    case "choice":
      return <ChoiceInput node={node} env={env} />;
    case "toggle":
      return <Toggle node={node} env={env} />;
    case "button":
      return <UiButton node={node} env={env} />;
    case "html":
      return <UiHtmlFrame node={node} streaming={env.streaming} src={env.htmlSrc?.(node)} />;
    case "route":
      return <RouteCard node={node} streaming={env.streaming} />;
  }
}

interface MarkdownProps {
  readonly env: UiNodeEnv;
  readonly content: string;
  readonly className?: string;
}

function Markdown({ env, content, className = "" }: MarkdownProps) {
  return (
    <MessageProse
      content={content}
      variant="agent"
      tone="card"
      streaming={env.streaming}
      currentWorkspaceId={env.currentWorkspaceId}
      onNavigateLink={env.onNavigateLink}
      className={className}
    />
  );
}

/**
 * These show only on lines with room to spare. A child that fills takes up the free width, and
 * "end" or "between" then changes nothing.
 */
const alignments = {
  start: "items-center justify-start",
  center: "items-center justify-center",
  end: "items-center justify-end",
  between: "items-center justify-between",
};

/**
 * Children wrap when they no longer fit. Three that fill need 12rem each and two gaps of 0.75rem,
 * so below 37.5rem the third goes to the next line.
 */
function RowNode({ node, env }: NodeProps<"row">) {
  return (
    <div className={mergeClassNames("flex flex-wrap gap-3", alignments[node.align ?? "start"])}>
      <UiNodeList nodes={node.children} env={env} inRow />
    </div>
  );
}

function ListNode({ node, env }: NodeProps<"list">) {
  const text = uiTemplateText(env);
  // The capital letter matters: JSX would take a lowercase name for an HTML tag and not for this
  // variable.
  const List = node.ordered ? "ol" : "ul";
  return (
    <List
      dir="auto"
      className={mergeClassNames(
        "flex flex-col gap-1 ps-5 marker:text-muted-foreground",
        node.ordered ? "list-decimal" : "list-disc",
      )}
    >
      {node.items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an item is its place
        <li key={index}>{text(item)}</li>
      ))}
    </List>
  );
}
