// What a card gives to each of its nodes.

import { fillTemplate } from "@orvane/protocol/cards/expression/evaluate";
import type { UiState } from "@orvane/protocol/cards/expression/values";
import type { UiInputs } from "@orvane/protocol/cards/form-fields";
import type { UiNode, UiNodeKind, UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import type { UiSubmission } from "@orvane/protocol/records/messages";
import { type NamespacedText, useNamespacedT } from "../i18n/provider.tsx";
import type { LinkNavigation } from "../prose/prose-context.ts";
import type { ToldTick } from "../prose/submit-context.ts";

export interface UiNodeEnv {
  readonly scope: UiState;
  readonly set: (changes: UiState) => void;
  readonly checklists: readonly UiNode[];
  /** What people ticked or opened again, by the number of the checklist and that of the item. */
  readonly ticks: Readonly<Record<string, boolean>>;
  readonly tick: (item: string, isTicked: boolean) => void;
  readonly toldTicks: readonly ToldTick[];
  readonly inputs: UiInputs;
  /** Absent where the reader can't write. */
  readonly send?: ((text: string) => Promise<boolean>) | undefined;
  /** The agent still writes the card. */
  readonly streaming: boolean;
  readonly id?: string | undefined;
  readonly submitted?: UiSubmission | undefined;
  readonly locked: boolean;
  /** One of the card's buttons has answered its form, or is about to. */
  readonly isAnswering: boolean;
  readonly setAnswering: (isAnswering: boolean) => void;
  readonly htmlSrc?: ((node: UiNodeOf<"html">) => string | undefined) | undefined;
  readonly currentWorkspaceId?: string | undefined;
  readonly onNavigateLink?: ((navigation: LinkNavigation) => void) | undefined;
}

/** What draws a node of some kind is given. */
export interface NodeProps<Kind extends UiNodeKind> {
  readonly node: UiNodeOf<Kind>;
  readonly env: UiNodeEnv;
}

export function useThreadsText(): NamespacedText<"settings.threads"> {
  return useNamespacedT("settings.threads");
}

/** A text that still arrives may end within a template; that end isn't shown. */
export function uiTemplateText({ scope, streaming }: Pick<UiNodeEnv, "scope" | "streaming">) {
  return (text: string | undefined): string => {
    if (!text) return "";
    const open = streaming ? text.lastIndexOf("{{") : -1;
    const isUnfinished = open >= 0 && !text.includes("}}", open);
    return fillTemplate(isUnfinished ? text.slice(0, open) : text, scope);
  };
}
