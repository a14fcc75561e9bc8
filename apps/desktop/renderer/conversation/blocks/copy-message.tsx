/*
 * Draws the button that copies a message, formatted according to whether an agent wrote it. The
 * state from useCopied chooses label, shortcut and icon together, so they change as one.
 */
import { Check, Copy } from "lucide-react";
import { useCopied } from "../../design/copied.ts";
import { HintedButton, hoverButton } from "../../design/icon-button.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { formattedText } from "../../prose/formatted-text.ts";

interface CopyMessageButtonProps {
  readonly text: string;
  readonly isByAgent: boolean;
  readonly copyShortcut: string;
}

export function CopyMessageButton({ text, isByAgent, copyShortcut }: CopyMessageButtonProps) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  const label = t(copied ? "desktop.preview.copied" : "desktop.message.copy");
  // Stands after the hooks, because React needs the same hooks to run in each render, with or
  // without a text.
  if (!text) return null;
  return (
    <HintedButton
      label={label}
      shortcut={copied ? undefined : copyShortcut}
      onClick={() => void copy(formattedText(text, isByAgent))}
      className={hoverButton}
    >
      {copied ? <Check className="text-success" /> : <Copy />}
    </HintedButton>
  );
}
