// A markdown text as the body of a message. The renderer keeps the blocks that
// did not change while an answer streams in; it can only do so when it is handed
// the same option objects every time, so all of them are made once for the page.

import { type MouseEvent, memo, type Ref, useMemo, useRef, type WheelEvent } from "react";
import { type Components, type ControlsConfig, Streamdown } from "streamdown";
import { mergeClassNames } from "../design/class-names.ts";
import { useTheme } from "../design/theme.tsx";
import { type EntityBlocks, entityAwareBlocks } from "./entity-blocks.ts";
import { EntitySpan } from "./entity-span.tsx";
import { MarkdownImage } from "./image.tsx";
import { MarkdownLink } from "./links.tsx";
import { ENTITY_TAG } from "./mark-entities.ts";
import { useMarkdownPlugins } from "./math.ts";
import { withDollarMath } from "./math-delimiters.ts";
import { collectMentionRanges, type MentionRange } from "./mentions/ranges.ts";
import { useNearView } from "./near-view.ts";
import { passagesOf } from "./passages.ts";
import {
  type MessageProseActions,
  MessageProseContext,
  type MessageProseScope,
} from "./prose-context.ts";
import { useProseTexts } from "./prose-texts.ts";
import { markdownSteps } from "./sparse-tables.ts";
import { TaskListCheckbox } from "./task-checkbox.tsx";
import "./message-prose.css";

export interface MessageProseProps extends MessageProseActions {
  readonly content: string;
  /** Who wrote the text. */
  readonly variant?: "agent" | "human";
  readonly tone?: "prose" | "body" | "card";
  /** The text is still arriving, and shows no mentions yet. */
  readonly streaming?: boolean;
  /** The message's mentions, as the core keeps them. */
  readonly entities?: readonly unknown[] | undefined;
  readonly viewerUserId?: string | undefined;
  readonly isOwnMessage?: boolean;
  readonly className?: string;
}

const humanComponents = {
  a: MarkdownLink,
  img: MarkdownImage,
  [ENTITY_TAG]: EntitySpan,
} as Components;
const agentComponents = { ...humanComponents, input: TaskListCheckbox } as Components;
const controls: ControlsConfig = {
  table: true,
  code: true,
  mermaid: { fullscreen: true, panZoom: false, copy: false, download: false },
};
/** A diagram is drawn anew for another theme. */
const diagramLooks = {
  light: { config: { theme: "default" } },
  dark: { config: { theme: "dark" } },
} as const;
const linkSafety = { enabled: false };
/** The conversation scrolls; a table in it that did too would catch the wheel. */
const wholeTables = { tableMaxHeight: 0 };

const noMentions: readonly MentionRange[] = [];

export const MessageProse = memo(function MessageProse({
  content,
  variant = "agent",
  tone = variant === "human" ? "body" : "prose",
  streaming = false,
  entities,
  viewerUserId,
  isOwnMessage = false,
  className,
  ...actions
}: MessageProseProps) {
  const passages = useMemo(() => passagesOf(content), [content]);
  const mentions = useMemo(
    () =>
      streaming || !entities?.length
        ? noMentions
        : collectMentionRanges(content, entities, { viewerUserId, isOwnMessage }),
    [content, streaming, entities, viewerUserId, isOwnMessage],
  );
  return (
    <MessageProseContext value={useScope(actions, mentions)}>
      {/* biome-ignore lint/a11y: a shortcut to the diagram's own full-screen button, which has the keyboard */}
      <div
        className={mergeClassNames("message-prose", className)}
        data-prose-variant={variant}
        data-message-variant={variant}
        data-chat-tone={tone}
        onClick={openDiagram}
        onWheel={keepDiagramWheel}
      >
        {passages.map(({ start, text, head = "", kind }) =>
          kind === "markdown" ? (
            <MarkdownPassage
              key={start}
              text={head + text}
              variant={variant}
              mentions={mentionsWithin(mentions, start, text.length, head.length)}
              isNearAtFirst={passages.length === 1}
            />
          ) : (
            <WrittenPassage key={start} text={text} isCode={kind === "code"} />
          ),
        )}
      </div>
    </MessageProseContext>
  );
});

interface MarkdownPassageProps {
  readonly text: string;
  readonly variant: "agent" | "human";
  readonly mentions: readonly MentionRange[];
  readonly isNearAtFirst: boolean;
}

/** Until it comes near, a passage stands as it was written. */
function MarkdownPassage({ isNearAtFirst, ...props }: MarkdownPassageProps) {
  const element = useRef<HTMLDivElement>(null);
  const isNear = useNearView(element, isNearAtFirst);
  return isNear ? <DrawnPassage {...props} /> : <WrittenPassage ref={element} text={props.text} />;
}

const DrawnPassage = memo(
  function DrawnPassage({ text, variant, mentions }: Omit<MarkdownPassageProps, "isNearAtFirst">) {
    const plugins = useMarkdownPlugins(text);
    const texts = useProseTexts();
    const { resolvedTheme } = useTheme();
    const markdown = useMemo(() => withDollarMath(text), [text]);
    const key = keyOf(mentions);
    // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the mentions
    const blocks = useMemo(
      () => (mentions.length > 0 ? entityAwareBlocks(mentions) : undefined),
      [key],
    );
    return (
      <Streamdown
        key={key}
        parseIncompleteMarkdown
        plugins={plugins}
        remarkPlugins={markdownSteps}
        lineNumbers={variant !== "human"}
        linkSafety={linkSafety}
        controls={controls}
        mermaid={diagramLooks[resolvedTheme]}
        {...wholeTables}
        components={variant === "agent" ? agentComponents : humanComponents}
        translations={texts}
        {...(blocks && rendererParts(blocks))}
      >
        {markdown}
      </Streamdown>
    );
  },
  (before, after) =>
    before.text === after.text &&
    before.variant === after.variant &&
    keyOf(before.mentions) === keyOf(after.mentions),
);

interface WrittenPassageProps {
  readonly text: string;
  readonly isCode?: boolean;
  readonly ref?: Ref<HTMLDivElement>;
}

const LETTERS_A_LINE = 80;

/** The page lays it out only when it comes into sight, and knows its height by then. */
function WrittenPassage({ text, isCode = false, ref }: WrittenPassageProps) {
  const lines = text.length / LETTERS_A_LINE + text.split("\n").length;
  return (
    <div
      ref={ref}
      className={mergeClassNames("whitespace-pre-wrap", isCode && "font-mono text-xs")}
      style={{ contentVisibility: "auto", containIntrinsicSize: `auto ${Math.ceil(lines)}lh` }}
    >
      {text}
    </div>
  );
}

function mentionsWithin(
  mentions: readonly MentionRange[],
  start: number,
  length: number,
  offset: number,
): readonly MentionRange[] {
  if (mentions.length === 0) return mentions;
  return mentions
    .filter((mention) => mention.start >= start && mention.end <= start + length)
    .map((mention) => ({
      ...mention,
      start: mention.start - start + offset,
      end: mention.end - start + offset,
    }));
}

/** The same record as long as what it holds is the same. */
function useScope(
  {
    currentWorkspaceId,
    onNavigateLink,
    onOpenImage,
    personProfile,
    agentProfile,
  }: MessageProseActions,
  entities: readonly MentionRange[],
): MessageProseScope {
  return useMemo(
    () => ({
      currentWorkspaceId,
      onNavigateLink,
      onOpenImage,
      personProfile,
      agentProfile,
      entities,
    }),
    [currentWorkspaceId, onNavigateLink, onOpenImage, personProfile, agentProfile, entities],
  );
}

/** Other mentions need a renderer of their own: the old one remembers its blocks. */
function keyOf(mentions: readonly MentionRange[]): string | undefined {
  const parts = mentions.map(({ index, start, end, pill }) => [index, start, end, pill].join(":"));
  return parts.join() || undefined;
}

const rendererParts = ({ split, Block }: EntityBlocks) => ({
  parseMarkdownIntoBlocksFn: split,
  BlockComponent: Block,
});

const diagramOf = (event: { readonly target: EventTarget }) =>
  (event.target as Element).closest('[data-streamdown="mermaid-block"]');

/** Full screen is the one control that diagrams have. */
function openDiagram(event: MouseEvent<HTMLDivElement>) {
  if ((event.target as Element).closest("a, button")) return;
  diagramOf(event)
    ?.querySelector<HTMLButtonElement>('[data-streamdown="mermaid-block-actions"] button')
    ?.click();
}

/** The page scrolls over a diagram; nothing else may take the wheel for itself. */
function keepDiagramWheel(event: WheelEvent<HTMLDivElement>) {
  if (diagramOf(event)) event.stopPropagation();
}
