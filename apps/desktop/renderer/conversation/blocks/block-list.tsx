// The blocks of one message, each by its kind.

import type { MessageBlock } from "../../../shared/records/messages.ts";
import { AttachmentBlockView } from "../files/message-attachments.tsx";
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

export function MessageBlockList({
  blocks,
  isLatestMessage = false,
  ...context
}: MessageBlockListProps) {
  return blocks.map((block, index) => (
    <MessageBlockView
      // biome-ignore lint/suspicious/noArrayIndexKey: blocks are only ever added at the end
      key={index}
      block={block}
      isLatest={isLatestMessage && index === blocks.length - 1}
      {...context}
    />
  ));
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
