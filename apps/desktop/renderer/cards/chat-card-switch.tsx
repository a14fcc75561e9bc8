// The cards by which agents ask for a decision, by the notice that brings them.

import type { NoticeBlock } from "@orvane/protocol/records/messages";
import type { ReactElement } from "react";
import type { LinkNavigation } from "../prose/prose-context.ts";
import { CardId } from "./actions/card-frame.tsx";
import { ComputerApprovalCard } from "./computer/approval-card.tsx";
import { BrowserSetupStatus, ComputerSetupCard } from "./computer/setup-cards.tsx";
import { ConnectorApprovalCard } from "./connectors/approval-card.tsx";
import type { OpenFile } from "./connectors/arguments-view.tsx";
import { ConnectorRequestCard } from "./connectors/request-card.tsx";
import { MarketplaceApprovalCard } from "./marketplace-approval-card.tsx";
import { ModelSetupCard } from "./models/lend-model.tsx";
import { UnsupportedCard } from "./unsupported-card.tsx";

/** What an agent asks for is on a card; all other notices are lines of text. */
export type CardNotice = Extract<
  NoticeBlock,
  { readonly approval: unknown } | { readonly request: unknown }
>;

/**
 * This looks at the fields and not at the key, so a notice of an unknown kind still counts as a
 * card if it has one of them. The type above picks by the same two fields, and both must change
 * together.
 */
export const isCardNotice = (block: NoticeBlock): block is CardNotice =>
  "approval" in block || "request" in block;

/** Names the card in the page. */
export const cardIdOf = (block: CardNotice): string => {
  const asked = "approval" in block ? block.approval : block.request;
  // An approval with the id "7" gives "card-7". What has no id is named by its kind, as in
  // "card-model".
  return `card-${"id" in asked ? asked.id : asked.kind}`;
};

interface ChatCardSwitchProps {
  readonly block: CardNotice;
  readonly workspaceId: string;
  readonly onNavigateLink: (navigation: LinkNavigation) => void;
  readonly onOpenFile?: OpenFile | undefined;
}

/**
 * The name is set around the card here, so no branch of CardOf has to pass it on, not even the one
 * for unsupported cards.
 */
export function ChatCardSwitch(props: ChatCardSwitchProps): ReactElement {
  return (
    <CardId value={cardIdOf(props.block)}>
      <CardOf {...props} />
    </CardId>
  );
}

/**
 * The key decides which card is drawn, and it also narrows the block, so that each case can read
 * its own approval or request without a cast.
 */
function CardOf({
  block,
  workspaceId,
  onNavigateLink,
  onOpenFile,
}: ChatCardSwitchProps): ReactElement {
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
      // The model and the browser are asked for by name, and what remains is the computer. A
      // further kind needs its branch ahead of that.
      if (block.request.kind === "model") return <ModelSetupCard workspaceId={workspaceId} />;
      return block.request.kind === "browser" ? (
        <BrowserSetupStatus workspaceId={workspaceId} />
      ) : (
        <ComputerSetupCard workspaceId={workspaceId} />
      );
    // The check against never works at compile time only: a key added to the type without a case
    // here stops the build. While running, a block with an unknown key passes it and gets the
    // unsupported card.
    default:
      // A newer service may know more kinds than this application.
      block satisfies never;
      return <UnsupportedCard />;
  }
}
