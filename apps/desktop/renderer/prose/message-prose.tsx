// A markdown text as the body of a message. The renderer keeps the blocks that
// did not change while an answer streams in; it can only do so when it is handed
// the same option objects every time, so all of them are made once for the page.

import { type Block, blocksOf } from "@orvane/protocol/prose/blocks";
import { stretchesOf } from "@orvane/protocol/prose/passages";
import {
  isSamePassage,
  type NoteNumbers,
  type ProseNote,
  type ProsePassage,
  readProse,
} from "@orvane/protocol/prose/prose-text";
import { ENTITY_TAG } from "@orvane/protocol/prose/tags";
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
import type { Components, ControlsConfig } from "streamdown";
import { useSame } from "../data/merge.ts";
import { mergeClassNames } from "../design/class-names.ts";
import { copyWithMarks } from "./copied-text.ts";
import { DrawnMarkdown } from "./drawn-markdown.tsx";
import { EntitySpan } from "./entity-span.tsx";
import { Formula } from "./formula.tsx";
import { MarkdownImage } from "./image.tsx";
import { MarkdownLink } from "./links.tsx";
import { useMarkdownPlugins } from "./markdown-plugins.ts";
import { collectMentionRanges, isMentionText, type MentionRange } from "./mentions/ranges.ts";
import { useNearView } from "./near-view.ts";
import { Note, NoteContext, NoteMark } from "./notes.tsx";
import { NumberedList } from "./numbered-list.tsx";
import { formulaTag, noteTag, partInHtml } from "./part-elements.ts";
import { type MessageProseActions, MessageProseContext } from "./prose-context.ts";
import { useProseTexts } from "./prose-texts.ts";
import { TableHeading } from "./table-heading.tsx";
import { TaskListCheckbox } from "./task-checkbox.tsx";
import { treeSteps } from "./written-lines.ts";
import "./message-prose.css";

export interface MessageProseProps extends MessageProseActions {
  readonly content: string;
  /** Who wrote the text. */
  readonly variant?: "agent" | "human";
  readonly tone?: "prose" | "body" | "card";
  /** The text is still arriving, and shows no mentions yet. */
  readonly streaming?: boolean;
  /** Its writer was stopped in the middle of it. */
  readonly isCutOff?: boolean | undefined;
  /** The message's mentions, as the core keeps them. */
  readonly entities?: readonly unknown[] | undefined;
  readonly viewerUserId?: string | undefined;
  readonly isOwnMessage?: boolean;
  readonly className?: string;
}

const humanComponents = {
  a: MarkdownLink,
  img: MarkdownImage,
  ol: NumberedList,
  th: TableHeading,
  [formulaTag]: Formula,
  [noteTag]: NoteMark,
  [ENTITY_TAG]: EntitySpan,
} as Components;
const agentComponents = { ...humanComponents, input: TaskListCheckbox } as Components;
const controls: ControlsConfig = { table: true, code: true };
const linkSafety = { enabled: false };
/** The conversation scrolls; a table in it that did too would catch the wheel. */
const wholeTables = { tableMaxHeight: 0 };

/** The page takes a text of more letters in steps. */
const HUGE = 1_000_000;
/** Far below the end of what a page can measure, everything would stand at one place. */
const MOST_LINES = 200_000;

/** Lines of a passage that takes longer to draw than a reader should wait for a page. */
const LARGE = 400;

/** More of them are drawn when the reader comes there. */
const FEW_NOTES = 50;

const noMentions: readonly MentionRange[] = [];

export const MessageProse = memo(function MessageProse({
  content,
  variant = "agent",
  tone = variant === "human" ? "body" : "prose",
  streaming = false,
  isCutOff,
  entities,
  viewerUserId,
  isOwnMessage = false,
  className,
  ...actions
}: MessageProseProps) {
  const prose = useMemo(
    () => readProse(content, streaming, isCutOff),
    [content, streaming, isCutOff],
  );
  const stretches = useMemo(() => stretchesOf(prose.passages), [prose]);
  const noteNumbers = useSameNumbers(prose.noteNumbers);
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
  const scope = useSame({ ...actions, entities: mentions });
  return (
    <MessageProseContext value={scope}>
      <NoteContext value={noteNumbers}>
        {/* biome-ignore lint/a11y: a shortcut to the diagram's own full-screen button, which has the keyboard */}
        <div
          className={mergeClassNames("message-prose", className)}
          data-prose-variant={variant}
          data-message-variant={variant}
          data-chat-tone={tone}
          onClick={openDiagram}
          onCopy={copyWithMarks}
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
          {prose.notes.length > 0 && (
            <ProseNotes notes={prose.notes} variant={variant} mentions={mentions} />
          )}
        </div>
      </NoteContext>
    </MessageProseContext>
  );
});

/** The same record while it says the same. */
function useSameNumbers(numbers: NoteNumbers): NoteNumbers {
  const latest = useRef(numbers);
  if ([...latest.current].join() !== [...numbers].join()) latest.current = numbers;
  return latest.current;
}

interface StretchProps {
  readonly passages: readonly ProsePassage[];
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
      <WrittenPassage ref={element} lines={lines * room} start={passages[0]?.start} isFar>
        {isFilled && <span>{written.join("")}</span>}
      </WrittenPassage>
    );
  }
  return passages.map((passage) => {
    const { start, text, kind, lines } = passage;
    if (kind === "blank") return null;
    if (kind === "markdown")
      return (
        <MarkdownPassage
          key={start}
          passage={passage}
          variant={variant}
          mentions={mentionsWithin(mentions, passage)}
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

interface ProseNotesProps {
  readonly notes: readonly ProseNote[];
  readonly variant: "agent" | "human";
  readonly mentions: readonly MentionRange[];
}

function ProseNotes({ notes, variant, mentions }: ProseNotesProps) {
  return (
    <section data-notes="">
      <ol>
        {notes.map(({ name, number, passage, spokenOfAt }, index) => (
          <Note
            key={name}
            name={name}
            number={number === (notes[index - 1]?.number ?? 0) + 1 ? undefined : number}
            spokenOfAt={spokenOfAt}
          >
            <MarkdownPassage
              passage={passage}
              variant={variant}
              mentions={mentionsWithin(mentions, passage)}
              isNearAtFirst={notes.length <= FEW_NOTES}
            />
          </Note>
        ))}
      </ol>
    </section>
  );
}

interface DrawnPassageProps {
  readonly passage: ProsePassage;
  readonly variant: "agent" | "human";
  readonly mentions: readonly MentionRange[];
}

interface MarkdownPassageProps extends DrawnPassageProps {
  readonly isNearAtFirst: boolean;
}

/** Until it comes near, a passage stands as it was written. */
function MarkdownPassage({ isNearAtFirst, ...props }: MarkdownPassageProps) {
  const { start, text, lines } = props.passage;
  const element = useRef<HTMLDivElement>(null);
  const isNear = useNearView(element, isNearAtFirst, lines > LARGE);
  if (isNear) return <DrawnPassage {...props} />;
  return (
    <WrittenPassage ref={element} lines={lines} start={start}>
      {text}
    </WrittenPassage>
  );
}

const DrawnPassage = memo(
  function DrawnPassage({ passage, variant, mentions }: DrawnPassageProps) {
    const latest = useRef<readonly Block[]>([]);
    const blocks = useMemo(() => {
      const reading = { isByPerson: variant === "human", mentions, inHtml: partInHtml };
      latest.current = blocksOf(passage, reading, latest.current);
      return latest.current;
    }, [passage, variant, mentions]);
    const plugins = useMarkdownPlugins(blocks.some(({ tree }) => tree.data?.hasFormula));
    const texts = useProseTexts();
    return (
      <DrawnMarkdown
        blocks={blocks}
        plugins={plugins}
        rehypePlugins={treeSteps[variant]}
        lineNumbers={variant !== "human"}
        linkSafety={linkSafety}
        controls={controls}
        {...wholeTables}
        components={variant === "agent" ? agentComponents : humanComponents}
        translations={texts}
      />
    );
  },
  (before, after) =>
    isSamePassage(before.passage, after.passage) &&
    before.variant === after.variant &&
    keyOf(before.mentions) === keyOf(after.mentions),
);

interface WrittenPassageProps {
  readonly children: ReactNode;
  readonly lines: number;
  readonly isCode?: boolean;
  /** Where it begins in the text. */
  readonly start?: number | undefined;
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
  start,
  ref,
}: WrittenPassageProps) {
  return (
    <div
      ref={ref}
      dir={isCode ? "ltr" : "auto"}
      data-passage={start}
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

/** A note's lines may have lost the blanks that they began with. */
const mentionsWithin = (mentions: readonly MentionRange[], { start, text }: ProsePassage) =>
  mentions.filter(({ data, ...mention }) =>
    isMentionText(
      text.slice(Math.max(0, mention.start - start), Math.max(0, mention.end - start)),
      data.kind,
      data.name,
      true,
    ),
  );

const keyOf = (mentions: readonly MentionRange[]) =>
  mentions.map(({ index, start, end }) => [index, start, end].join(":")).join();

const diagramOf = (event: { readonly target: EventTarget }) =>
  (event.target as Element).closest("[data-diagram]");

/** Full screen is the one control that diagrams have. */
function openDiagram(event: MouseEvent<HTMLDivElement>) {
  if ((event.target as Element).closest("a, button")) return;
  diagramOf(event)?.querySelector("button")?.click();
}

/** The page scrolls over a diagram; nothing else may take the wheel for itself. */
function keepDiagramWheel(event: WheelEvent<HTMLDivElement>) {
  if (diagramOf(event)) event.stopPropagation();
}
