import { Check, Copy } from "lucide-react";
import { useCopied } from "../../design/copied.ts";
import { hoverButton } from "../../design/icon-button-look.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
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
  if (!text) return null;
  return (
    <TooltipHint content={label} shortcut={copied ? undefined : copyShortcut}>
      <button
        type="button"
        aria-label={label}
        onClick={() => void copy(formattedText(text, isByAgent))}
        className={hoverButton}
      >
        {copied ? <Check className="text-success" /> : <Copy />}
      </button>
    </TooltipHint>
  );
}
