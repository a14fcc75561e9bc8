import { Check, Copy } from "lucide-react";
import { useCopied } from "../../design/copied.ts";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export const hoverButton =
  "flex size-7 items-center justify-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground data-popup-open:bg-accent [&_svg]:size-4";

interface CopyMessageButtonProps {
  readonly text: string;
  readonly copyShortcut: string;
}

export function CopyMessageButton({ text, copyShortcut }: CopyMessageButtonProps) {
  const { t } = useI18n();
  const [copied, copy] = useCopied(1400);
  const label = t(copied ? "desktop.preview.copied" : "desktop.message.copy");
  if (!text) return null;
  return (
    <TooltipHint content={label} shortcut={copied ? undefined : copyShortcut}>
      <button type="button" aria-label={label} onClick={() => copy(text)} className={hoverButton}>
        {copied ? <Check className="text-success" /> : <Copy />}
      </button>
    </TooltipHint>
  );
}
