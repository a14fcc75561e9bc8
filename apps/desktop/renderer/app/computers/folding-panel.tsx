// A heading that unfolds what to do, and the steps below it that are taken by a command.

import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { Collapsible } from "../../design/collapsible.tsx";
import { useFold } from "../../design/fold.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";

interface FoldingPanelProps {
  readonly icon?: LucideIcon;
  readonly title: string;
  /**
   * Drawn within the heading's button, so it must not bring links or buttons of its own: HTML
   * allows no interactive content there.
   */
  readonly hint?: ReactNode;
  /**
   * Handed to the fold as its starting value; the panel reads the current state from what the hook
   * returns.
   */
  readonly initiallyOpen?: boolean;
  readonly children: ReactNode;
}

export function FoldingPanel({
  icon: Icon,
  title,
  hint,
  initiallyOpen = false,
  children,
}: FoldingPanelProps) {
  const text = useNamespacedT("settings.computers");
  // All three belong together: the button's props control the fold, and the id and open state go
  // to the collapsible part below. Taking them from separate calls would part the button from what
  // it unfolds.
  const { open, id, button } = useFold(initiallyOpen);
  return (
    <div className="rounded-xl border bg-card">
      <button
        {...button}
        className="flex w-full items-start gap-3 rounded-xl px-3.5 py-3 text-left hover:bg-muted/60"
      >
        {Icon && <Icon className="mt-0.5 size-4 shrink-0 text-muted-foreground" />}
        <span className="min-w-0 grow">
          <span className="block font-medium">{title}</span>
          {hint && <span className="block text-muted-foreground text-xs">{hint}</span>}
        </span>
        <span className="shrink-0 text-link text-xs leading-5">
          {text(open ? "recovery_collapse" : "recovery_expand")}
        </span>
      </button>
      <Collapsible id={id} open={open} lazy>
        <div className="flex flex-col gap-4 border-t px-3.5 py-3.5">{children}</div>
      </Collapsible>
    </div>
  );
}

interface CommandStepProps {
  readonly title: string;
  readonly description: string;
  readonly children: ReactNode;
}

/**
 * Keeps no state and knows nothing of the command: whoever uses it passes the command or its
 * controls as children, which stand below the heading and description.
 */
export function CommandStep({ title, description, children }: CommandStepProps) {
  return (
    <div className="flex flex-col gap-2">
      <div>
        <h3 className="font-medium">{title}</h3>
        <p className="text-muted-foreground text-xs">{description}</p>
      </div>
      {children}
    </div>
  );
}
