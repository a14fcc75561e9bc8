// A markdown text as the body of a message. The renderer keeps the blocks that
// did not change while an answer streams in; it can only do so when it is handed
// the same option objects every time, so all of them are made once for the page.

import {
  type MouseEvent,
  memo,
  type ReactNode,
  type Ref,
  useDeferredValue,
  useMemo,
  useRef,
  type WheelEvent,
} from "react";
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
import { type Passage, passagesOf, stretchesOf } from "./passages.ts";
import {
  type MessageProseActions,
  MessageProseContext,
  type MessageProseScope,
} from "./prose-context.ts";
import { useProseTexts } from "./prose-texts.ts";
import { markdownSteps } from "./sparse-tables.ts";
import { TableHeading } from "./table-heading.tsx";
import { TaskListCheckbox } from "./task-checkbox.tsx";
import { writtenLineSteps } from "./written-lines.ts";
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
  th: TableHeading,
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

/** The page takes a text of more letters in steps. */
const HUGE = 1_000_000;
/** Far below the end of what a page can measure, everything would stand at one place. */
const MOST_LINES = 200_000;

/** Lines of a passage that takes longer to draw than a reader should wait for a page. */
const LARGE = 400;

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
  const stretches = useMemo(() => stretchesOf(passagesOf(content)), [content]);
  const mentions = useMemo(
    () =>
      streaming || !entities?.length
        ? noMentions
        : collectMentionRanges(content, entities, { viewerUserId, isOwnMessage }),
    [content, streaming, entities, viewerUserId, isOwnMessage],
  );
  const room = useMemo(() => {
    const lines = stretches.flat().reduce((sum, passage) => sum + passage.lines, 0);
    return Math.min(1, MOST_LINES / lines);
  }, [stretches]);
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
        {stretches.map((passages, index) => (
          <Stretch
            // biome-ignore lint/suspicious/noArrayIndexKey: text that arrives adds to the last
            key={index}
            passages={passages}
            variant={variant}
            mentions={mentions}
            isAlone={stretches.length === 1}
            isHuge={content.length > HUGE}
            room={room}
          />
        ))}
      </div>
    </MessageProseContext>
  );
});

interface StretchProps {
  readonly passages: readonly Passage[];
  readonly variant: "agent" | "human";
  readonly mentions: readonly MentionRange[];
  readonly isAlone: boolean;
  readonly isHuge: boolean;
  /** The part of its lines that it may take up while it is far off. */
  readonly room: number;
}

/** The passages of a long text that stand together; until they come near, they are one. */
function Stretch({ passages, variant, mentions, isAlone, isHuge, room }: StretchProps) {
  const element = useRef<HTMLDivElement>(null);
  const isNear = useNearView(element, isAlone);
  const isFilled = useDeferredValue(true, !isHuge);
  if (!isNear) {
    const written = passages.map(({ kind, text }) => (kind === "blank" ? "" : text));
    const lines = passages.reduce((sum, passage) => sum + passage.lines, 0);
    return (
      <WrittenPassage ref={element} lines={lines * room} isFar>
        {isFilled && <span>{written.join("")}</span>}
      </WrittenPassage>
    );
  }
  return passages.map(({ start, text, head = "", kind, lines }) => {
    if (kind === "blank") return null;
    if (kind === "markdown")
      return (
        <MarkdownPassage
          key={start}
          text={head + text}
          lines={lines}
          variant={variant}
          mentions={mentionsWithin(mentions, start, text.length, head.length)}
          isNearAtFirst={isAlone && passages.length === 1}
        />
      );
    return (
      <WrittenPassage key={start} lines={lines} isCode={kind === "code"}>
        {text}
      </WrittenPassage>
    );
  });
}

interface MarkdownPassageProps {
  readonly text: string;
  readonly lines: number;
  readonly variant: "agent" | "human";
  readonly mentions: readonly MentionRange[];
  readonly isNearAtFirst: boolean;
}

/** Until it comes near, a passage stands as it was written. */
function MarkdownPassage({ isNearAtFirst, lines, ...props }: MarkdownPassageProps) {
  const element = useRef<HTMLDivElement>(null);
  const isNear = useNearView(element, isNearAtFirst, lines > LARGE);
  if (isNear) return <DrawnPassage {...props} />;
  return (
    <WrittenPassage ref={element} lines={lines}>
      {props.text}
    </WrittenPassage>
  );
}

type DrawnPassageProps = Pick<MarkdownPassageProps, "text" | "variant" | "mentions">;

const DrawnPassage = memo(
  function DrawnPassage({ text, variant, mentions }: DrawnPassageProps) {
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
        {...(variant === "human" && { rehypePlugins: writtenLineSteps })}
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
  readonly children: ReactNode;
  readonly lines: number;
  readonly isCode?: boolean;
  /** Never laid out, unless somebody asks where a word of it stands. */
  readonly isFar?: boolean;
  readonly ref?: Ref<HTMLDivElement>;
}

/** The page lays it out only when it comes into sight, and knows its height by then. */
function WrittenPassage({
  children,
  lines,
  isCode = false,
  isFar = false,
  ref,
}: WrittenPassageProps) {
  return (
    <div
      ref={ref}
      className={mergeClassNames("whitespace-pre-wrap", isCode && "font-mono text-xs")}
      style={{
        contentVisibility: isFar ? "hidden" : "auto",
        containIntrinsicSize: `auto ${lines}lh`,
      }}
    >
      {children}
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
