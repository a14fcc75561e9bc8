// A place names itself: it is always a workspace, with a conversation or a page of it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";

/** What the main area can show over the open conversation. */
export type Page =
  | { readonly kind: "members" | "marketplace" | "scheduled" }
  | {
      readonly kind: "agent-detail";
      readonly agentId: string;
      /** The page opens at the texts that the agent reads, and not at its top. */
      readonly atTexts?: boolean;
    }
  | { readonly kind: "person-detail"; readonly userId: string };

interface AtMessage {
  readonly messageId?: string | undefined;
  /** What was looked for, and stands in the message. */
  readonly words?: string | undefined;
}

/** Something within a workspace. */
export type Spot =
  | (AtMessage & {
      readonly convStreamId: ConvStreamId;
      /** Opens beside its group. What is typed next is still for the group. */
      readonly thread?: ConvStreamId | null | undefined;
    })
  /** A conversation that must be found or made first. Without one nobody goes anywhere. */
  | (AtMessage & {
      /** Null where it was refused, and its person asked once more. */
      readonly find: () => Promise<ConvStreamId | null | undefined>;
      /**
       * What is being made. Words for it are for nobody else: where it can't be, they wait in its
       * place until its person tries again, or chooses another.
       */
      readonly makes?: string;
    })
  /** No page stands for the open conversation, or for the one that the workspace opens with. */
  | { readonly page: Page | null };

export type Place = Spot & { readonly workspaceId: string };
