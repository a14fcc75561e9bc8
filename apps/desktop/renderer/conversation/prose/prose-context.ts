// What a message body hands to the links, images and mentions inside it.

import { createContext } from "react";
import type { ResolvedLink } from "../../../shared/app-links.ts";

export interface LinkNavigation {
  readonly target: ResolvedLink;
  readonly openDetached: boolean;
}

export interface ProseImage {
  readonly url: string;
  readonly name: string;
  readonly kind: "image";
}

export interface MessageProseActions {
  readonly currentWorkspaceId?: string;
  readonly onNavigateLink?: (navigation: LinkNavigation) => void;
  readonly onOpenImage?: (image: ProseImage) => void;
}

export const MessageProseContext = createContext<MessageProseActions>({});
