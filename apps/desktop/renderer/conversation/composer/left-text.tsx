/*
 * Shows words that can only be copied or deleted, with an optional line above them. It keeps no
 * state but the copy button's, so the words stay until the caller takes them away.
 */
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import { leavesWhenPressed } from "../../design/focus.ts";
import { useI18n } from "../../i18n/provider.tsx";

interface LeftTextProps {
  readonly words: string;
  readonly where?: string;
  /**
   * Called at the first press, with no question asked here; a caller that wants a confirmation has
   * to ask for it.
   */
  readonly onDelete: () => void;
}

/** What somebody wrote and can't send any more. They can still copy it. */
export function LeftText({ words, where, onDelete }: LeftTextProps) {
  const { t } = useI18n();
  // The button's label changes while this is true, which is how people learn that the copy was
  // made.
  const { copied, copy } = useCopied();
  return (
    <div className="rounded-lg border p-3">
      {where && <p className="mb-1 text-muted-foreground text-xs">{where}</p>}
      <p className="wrap-anywhere max-h-[30vh] select-text overflow-y-auto whitespace-pre-wrap">
        {words}
      </p>
      <div className="mt-2 flex gap-2">
        <Button size="sm" variant="outline" onClick={() => void copy(words)}>
          {t(copied ? "desktop.preview.copied" : "desktop.message.copy")}
        </Button>
        <Button {...leavesWhenPressed} size="sm" variant="ghost" onClick={onDelete}>
          {t("settings.threads.action_delete")}
        </Button>
      </div>
    </div>
  );
}
