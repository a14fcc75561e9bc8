// A markdown text as the body of a message. The renderer keeps the blocks that
// did not change while an answer streams in; it can only do so when it is handed
// the same option objects every time, so all of them are made once for the page.

import { type MouseEvent, memo, useMemo } from "react";
import { type Components, type ControlsConfig, Streamdown } from "streamdown";
import { mergeClassNames } from "../../design/class-names.ts";
import { MarkdownImage } from "./image.tsx";
import { MarkdownLink } from "./links.tsx";
import { useMarkdownPlugins } from "./math.ts";
import { withDollarMath } from "./math-delimiters.ts";
import { type MessageProseActions, MessageProseContext } from "./prose-context.ts";
import { useProseTexts } from "./prose-texts.ts";
import { TaskListCheckbox } from "./task-checkbox.tsx";
import "./message-prose.css";

export interface MessageProseProps extends MessageProseActions {
  readonly content: string;
  /** Who wrote the text. */
  readonly variant?: "agent" | "human";
  readonly tone?: "prose" | "body" | "card";
  readonly streaming?: boolean;
  readonly className?: string;
}

const humanComponents = { a: MarkdownLink, img: MarkdownImage } as Components;
const agentComponents = { ...humanComponents, input: TaskListCheckbox } as Components;
const controls: ControlsConfig = {
  table: true,
  code: true,
  mermaid: { fullscreen: true, panZoom: false, copy: false, download: false },
};
const linkSafety = { enabled: false };

export const MessageProse = memo(function MessageProse({
  content,
  variant = "agent",
  tone = variant === "human" ? "body" : "prose",
  className,
  currentWorkspaceId,
  onNavigateLink,
  onOpenImage,
}: MessageProseProps) {
  const plugins = useMarkdownPlugins(content);
  const texts = useProseTexts();
  const markdown = useMemo(() => withDollarMath(content), [content]);
  const actions = useMemo(
    () => ({ currentWorkspaceId, onNavigateLink, onOpenImage }) as MessageProseActions,
    [currentWorkspaceId, onNavigateLink, onOpenImage],
  );
  return (
    <MessageProseContext value={actions}>
      {/* biome-ignore lint/a11y: a shortcut to the diagram's own full-screen button, which has the keyboard */}
      <div
        className={mergeClassNames("message-prose", className)}
        data-prose-variant={variant}
        data-message-variant={variant}
        data-chat-tone={tone}
        onClick={openDiagram}
      >
        <Streamdown
          parseIncompleteMarkdown
          plugins={plugins}
          lineNumbers={variant !== "human"}
          linkSafety={linkSafety}
          controls={controls}
          components={variant === "agent" ? agentComponents : humanComponents}
          translations={texts}
        >
          {markdown}
        </Streamdown>
      </div>
    </MessageProseContext>
  );
});

/** Full screen is the one control that diagrams have. */
function openDiagram(event: MouseEvent<HTMLDivElement>) {
  const clicked = event.target as Element;
  if (clicked.closest("a, button")) return;
  const diagram = clicked.closest('[data-streamdown="mermaid-block"]');
  diagram
    ?.querySelector<HTMLButtonElement>('[data-streamdown="mermaid-block-actions"] button')
    ?.click();
}
