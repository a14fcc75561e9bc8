// The cards by which agents ask for a decision, by the notice that brings them.

import type { NoticeBlock } from "@orvane/protocol/records/messages";
import type { LinkNavigation } from "../prose/prose-context.ts";
import { ComputerApprovalCard } from "./computer/approval-card.tsx";
import { BrowserSetupStatus, ComputerSetupCard } from "./computer/setup-cards.tsx";
import { ConnectorApprovalCard } from "./connectors/approval-card.tsx";
import type { OpenFile } from "./connectors/arguments-view.tsx";
import { ConnectorRequestCard } from "./connectors/request-card.tsx";
import { MarketplaceApprovalCard } from "./marketplace-approval-card.tsx";
import { ModelSetupCard } from "./models/lend-model.tsx";

const cardKeys: readonly NoticeBlock["key"][] = [
  "computer_approval",
  "connector_request",
  "connector_approval",
  "marketplace_approval",
  "setup_request",
];

export function isCardNotice({ key }: NoticeBlock): boolean {
  return cardKeys.includes(key);
}

interface ChatCardSwitchProps {
  readonly block: NoticeBlock;
  readonly workspaceId: string;
  readonly onNavigateLink: (navigation: LinkNavigation) => void;
  readonly onOpenFile?: OpenFile | undefined;
}

export function ChatCardSwitch({
  block,
  workspaceId,
  onNavigateLink,
  onOpenFile,
}: ChatCardSwitchProps) {
  switch (block.key) {
    case "computer_approval":
      return <ComputerApprovalCard approval={block.approval} workspaceId={workspaceId} />;
    case "connector_request":
      return <ConnectorRequestCard request={block.request} workspaceId={workspaceId} />;
    case "connector_approval":
      return <ConnectorApprovalCard approval={block.approval} {...{ workspaceId, onOpenFile }} />;
    case "marketplace_approval":
      return (
        <MarketplaceApprovalCard approval={block.approval} {...{ workspaceId, onNavigateLink }} />
      );
    case "setup_request":
      if (block.request.kind === "model") return <ModelSetupCard workspaceId={workspaceId} />;
      return block.request.kind === "browser" ? (
        <BrowserSetupStatus workspaceId={workspaceId} />
      ) : (
        <ComputerSetupCard workspaceId={workspaceId} />
      );
    default:
      return null;
  }
}
