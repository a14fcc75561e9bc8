// The blocks of one message, each by its kind.

import { countHtmlNodes, specHasRoute } from "@orvane/protocol/cards/spec/contents";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { type ReactNode, useMemo } from "react";
import { GenerativeUiCard } from "../../cards/card/generative-card.tsx";
import { ChatCardSwitch, isCardNotice } from "../../cards/chat-card-switch.tsx";
import { UnsupportedCard } from "../../cards/unsupported-card.tsx";
import { findMapsDestination } from "../../prose/map-links.ts";
import { MessageProse } from "../../prose/message-prose.tsx";
import { MapsPlaceEmbed, useMapsEmbedKey } from "../../prose/place-embed.tsx";
import { type GridImage, ImageGrid } from "../files/image-grid.tsx";
import { AttachmentBlockView, pictureOfBlock } from "../files/message-attachments.tsx";
import {
  ApprovalBlockView,
  ChartBlockView,
  ImageBlockView,
  MetricBlockView,
  StepsBlockView,
  TableBlockView,
} from "./data-blocks.tsx";
import { BillingNotice, NoticeBlockView } from "./notices.tsx";
import type { MessageRowCallbacks } from "./row-callbacks.ts";
import { StoppedNote } from "./stopped-note.tsx";
import {
  CitationBlockView,
  CodeBlockView,
  DiffBlockView,
  HeadingBlockView,
  ListBlockView,
  QuoteBlockView,
  ReasoningBlockView,
} from "./text-blocks.tsx";

/**
 * What is the same for all blocks of a message. The list takes it as the rest of its props and
 * spreads it into each block's view.
 */
interface BlockContext {
  readonly variant: "agent" | "human";
  readonly rows: MessageRowCallbacks;
  readonly agentName?: string;
}

interface MessageBlockListProps extends BlockContext {
  readonly blocks: readonly MessageBlock[];
  readonly messageId: string;
  readonly isLatestMessage?: boolean;
  /** A map stands below the first text that links to a place. */
  readonly showsMap?: boolean;
}

/** Pictures that follow one another stand together. */
export function MessageBlockList({
  blocks,
  messageId,
  isLatestMessage = false,
  showsMap = false,
  ...context
}: MessageBlockListProps) {
  const { onOpenFile, cardSrc } = context.rows;
  const hasMaps = useMapsEmbedKey() !== "" && showsMap;
  // Remembered because finding the place looks through the texts for links, and the list is drawn
  // again for reasons that leave the blocks as they were.
  const mapBlock = useMemo(() => (hasMaps ? blockWithPlace(blocks) : undefined), [hasMaps, blocks]);
  // A plain list, since blocks and nodes don't match one to one: a row of pictures gives one node,
  // while a text can give three, namely itself, the note that it was stopped and the map.
  const shown: ReactNode[] = [];
  // The failure says by itself why there is no more.
  const hasFailed = blocks.some((block) => block.type === "notice" && block.key === "turn_error");
  for (let index = 0; index < blocks.length; index += 1) {
    const pictures = picturesFrom(blocks, index);
    const block = blocks[index];
    // A picture alone isn't put in a grid. It falls through to the view for its own kind of block.
    if (pictures.length > 1) {
      shown.push(
        <ImageGrid
          key={keyOf(blocks, index)}
          images={pictures}
          onOpenImage={({ url, name, sizeBytes }) =>
            onOpenFile({ url, name, kind: "image", sizeBytes })
          }
        />,
      );
      // The loop itself adds the last one. With pictures at 2, 3 and 4, the grid is made at 2, the
      // index is set to 4, and the next round begins at 5.
      index += pictures.length - 1;
    } else if (block) {
      const isLatest = isLatestMessage && index === blocks.length - 1;
      // A card numbers its pages by itself, but the address wants the number within the message,
      // so the pages of earlier cards are added in htmlSrc.
      const pagesBefore = htmlNodesBefore(blocks, index);
      shown.push(
        <MessageBlockView
          key={keyOf(blocks, index)}
          block={block}
          isLatest={isLatest}
          htmlSrc={(number) => cardSrc(messageId, pagesBefore + number)}
          {...context}
        />,
      );
      // A cut-off text without a word draws nothing itself, so this note is then all that is seen
      // of it.
      if (block.type === "text" && block.isCutOff && !hasFailed)
        shown.push(<StoppedNote key="stopped" />);
      // Compared by identity, so that of two texts with the same words just the one that was found
      // gets the map. The test of the type is there for the compiler, which can't tell that a
      // found block is a text.
      if (block === mapBlock && block.type === "text")
        shown.push(<MapsPlaceEmbed key="map" text={block.text} />);
    }
  }
  return shown;
}

/** The text of an answer stays what it is when files and notices come before and behind it. */
function keyOf(blocks: readonly MessageBlock[], index: number): string {
  // Counts the blocks of the same type that come before. In a notice, a text and a second text,
  // the keys are "notice 0", "text 0" and "text 1"; with a file put in front, both texts keep
  // theirs. React would otherwise build the text anew and lose its state. Another block of the
  // same type put in front does shift the numbers.
  const type = blocks[index]?.type;
  return `${type} ${blocks.slice(0, index).filter((block) => block.type === type).length}`;
}

/** The pages inside a message's cards are numbered through. */
function htmlNodesBefore(blocks: readonly MessageBlock[], index: number): number {
  // Other kinds don't ask for pages, so the specs needn't be counted for them. For the third card,
  // after cards with 2 and 1 pages, the result is 3.
  if (blocks[index]?.type !== "ui") return 0;
  return blocks
    .slice(0, index)
    .reduce((count, block) => count + (block.type === "ui" ? countHtmlNodes(block.spec) : 0), 0);
}

/** A card with a route has a map of its own. */
function blockWithPlace(blocks: readonly MessageBlock[]): MessageBlock | undefined {
  // One such card anywhere in the message, even behind the text, is enough to leave out the map.
  if (blocks.some((block) => block.type === "ui" && specHasRoute(block.spec))) return undefined;
  // Takes the first text that fits. Texts that are still being written are passed over, as their
  // links may not be whole yet; the map can thus appear once the text is finished.
  return blocks.find(
    (block) =>
      block.type === "text" &&
      !block.billingNotice &&
      !isPreview(block) &&
      !block.streaming &&
      findMapsDestination(block.text) !== null,
  );
}

/**
 * The unbroken run of pictures from this place on. It is empty if the block there is no picture,
 * and ends at the first block that is none.
 */
function picturesFrom(blocks: readonly MessageBlock[], start: number): readonly GridImage[] {
  const pictures: GridImage[] = [];
  for (let index = start; index < blocks.length; index += 1) {
    const picture = pictureOfBlock(blocks[index]);
    if (!picture) break;
    pictures.push(picture);
  }
  return pictures;
}

/**
 * An empty string counts as well: what matters is that the field holds a string, not null or
 * nothing.
 */
function isPreview({ previewOf }: { readonly previewOf?: string | null }): boolean {
  return typeof previewOf === "string";
}

interface MessageBlockProps extends BlockContext {
  readonly block: MessageBlock;
  readonly isLatest: boolean;
  /** Where the shell serves the nth page inside the block's card. */
  readonly htmlSrc: (number: number) => string;
}

function MessageBlockView({
  block,
  variant,
  rows,
  isLatest,
  agentName,
  htmlSrc,
}: MessageBlockProps) {
  const { currentWorkspaceId, convStreamId, onNavigateLink, onOpenAgentProfile } = rows;
  // Undefined if no agent is found by that name, in which case a notice offers no way to a
  // profile.
  const agentId = rows.lookupAgent(null, agentName)?.id;
  switch (block.type) {
    case "text":
      // The notice takes the place of the text, which isn't drawn at all. This comes before the
      // test for a cut-off text, so a stopped block with a billing notice still shows the notice.
      if (block.billingNotice) {
        return (
          <BillingNotice
            notice={block.billingNotice}
            isLatest={isLatest}
            agentName={agentName}
            onTopUp={rows.onTopUp}
          />
        );
      }
      // It was stopped before its first word, and the note on that stands by itself.
      if (block.isCutOff && block.text === "") return null;
      // A preview is drawn as if it were still streaming, whatever its own flag says.
      return (
        <MessageProse
          content={block.text}
          variant={variant}
          streaming={block.streaming === true || isPreview(block)}
          isCutOff={block.isCutOff}
          currentWorkspaceId={currentWorkspaceId}
          onNavigateLink={onNavigateLink}
          onOpenImage={rows.onOpenFile}
        />
      );
    case "attachment":
      return (
        <AttachmentBlockView
          block={block}
          variant={variant}
          onOpen={rows.onOpenFile}
          onDownload={rows.onDownloadFile}
        />
      );
    case "notice":
      // Notices that are cards get the means to open files; the others get what they need to tell
      // whether they are the latest and to lead to the agent's profile.
      return isCardNotice(block) ? (
        <ChatCardSwitch
          block={block}
          workspaceId={currentWorkspaceId}
          onNavigateLink={onNavigateLink}
          onOpenFile={rows.onOpenFile}
        />
      ) : (
        <NoticeBlockView
          isLatest={isLatest}
          // A window of its own has no place for one.
          onOpenProfile={
            agentId && onOpenAgentProfile ? () => onOpenAgentProfile(agentId) : undefined
          }
          block={block}
          currentWorkspaceId={currentWorkspaceId}
          onNavigateLink={onNavigateLink}
        />
      );
    case "heading":
      return <HeadingBlockView block={block} />;
    case "quote":
      return <QuoteBlockView block={block} />;
    case "code":
      return <CodeBlockView block={block} variant={variant} />;
    case "diff":
      return <DiffBlockView block={block} />;
    case "approval":
      return <ApprovalBlockView block={block} />;
    case "list":
      return <ListBlockView block={block} />;
    case "table":
      return <TableBlockView block={block} />;
    case "metric":
      return <MetricBlockView block={block} />;
    case "chart":
      return <ChartBlockView block={block} />;
    case "steps":
      return <StepsBlockView block={block} />;
    case "reasoning":
      return <ReasoningBlockView block={block} />;
    case "citation":
      return <CitationBlockView block={block} />;
    case "image":
      return <ImageBlockView block={block} />;
    // For a card, being a preview is the one sign of streaming. The htmlSrc given here already
    // allows for the pages of earlier cards.
    case "ui":
      return (
        <GenerativeUiCard
          spec={block.spec}
          id={block.id}
          streaming={isPreview(block)}
          htmlSrc={htmlSrc}
          currentWorkspaceId={currentWorkspaceId}
          convStreamId={convStreamId}
          onNavigateLink={onNavigateLink}
        />
      );
    // The check is made by the compiler alone: a kind added to MessageBlock without a case above
    // fails there. At run time it does nothing, and an unknown kind goes on to the card below.
    default:
      // A newer service may know more kinds than this application.
      block satisfies never;
      return <UnsupportedCard />;
  }
}
