// The blocks of one message, each by its kind.

import type { ReactNode } from "react";
import type { MessageBlock } from "../../../shared/records/messages.ts";
import { type GridImage, ImageGrid } from "../files/image-grid.tsx";
import { AttachmentBlockView, pictureOfBlock } from "../files/message-attachments.tsx";
import { MessageProse } from "../prose/message-prose.tsx";
import type { MessageRowCallbacks } from "../rows/row-callbacks.ts";
import {
  ApprovalBlockView,
  ChartBlockView,
  ImageBlockView,
  MetricBlockView,
  StepsBlockView,
  TableBlockView,
} from "./data-blocks.tsx";
import { BillingNotice, NoticeBlockView } from "./notices.tsx";
import {
  CitationBlockView,
  CodeBlockView,
  DiffBlockView,
  HeadingBlockView,
  ListBlockView,
  QuoteBlockView,
  ReasoningBlockView,
} from "./text-blocks.tsx";
import { UnsupportedCard } from "./unsupported-card.tsx";

interface BlockContext {
  readonly variant: "agent" | "human";
  readonly rows: MessageRowCallbacks;
  readonly agentName?: string;
}

interface MessageBlockListProps extends BlockContext {
  readonly blocks: readonly MessageBlock[];
  readonly isLatestMessage?: boolean;
}

/** Pictures that follow one another stand together. */
export function MessageBlockList({
  blocks,
  isLatestMessage = false,
  ...context
}: MessageBlockListProps) {
  const { onOpenFile } = context.rows;
  const shown: ReactNode[] = [];
  for (let index = 0; index < blocks.length; index += 1) {
    const pictures = picturesFrom(blocks, index);
    const block = blocks[index];
    if (pictures.length > 1) {
      shown.push(
        <ImageGrid
          key={index}
          images={pictures}
          onOpenImage={({ url, name }) => onOpenFile({ url, name, kind: "image" })}
        />,
      );
      index += pictures.length - 1;
    } else if (block) {
      const isLatest = isLatestMessage && index === blocks.length - 1;
      shown.push(<MessageBlockView key={index} block={block} isLatest={isLatest} {...context} />);
    }
  }
  return shown;
}

function picturesFrom(blocks: readonly MessageBlock[], start: number): readonly GridImage[] {
  const pictures: GridImage[] = [];
  for (let index = start; index < blocks.length; index += 1) {
    const picture = pictureOfBlock(blocks[index]);
    if (!picture) break;
    pictures.push(picture);
  }
  return pictures;
}

interface MessageBlockProps extends BlockContext {
  readonly block: MessageBlock;
  readonly isLatest: boolean;
}

export function MessageBlockView({ block, variant, rows, isLatest, agentName }: MessageBlockProps) {
  const { currentWorkspaceId, onNavigateLink } = rows;
  switch (block.type) {
    case "text":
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
      return (
        <MessageProse
          content={block.text}
          variant={variant}
          streaming={block.streaming === true || block.previewOf !== undefined}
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
      return (
        <NoticeBlockView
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
    default:
      return <UnsupportedCard />;
  }
}
