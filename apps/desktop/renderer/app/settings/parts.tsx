// What the pages of the settings are made of.

import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";

interface AccountSettingsSectionProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly description?: string;
  readonly children?: ReactNode;
}

/**
 * Takes the icon as a component and renames it to Icon, since JSX reads a lower-case tag as a
 * plain HTML element. Without a description its paragraph is left out, and the children follow
 * below the border of the header.
 */
export function AccountSettingsSection({
  icon: Icon,
  title,
  description,
  children,
}: AccountSettingsSectionProps) {
  return (
    <section>
      <header className="border-b pb-4">
        <h2 className="flex items-center gap-2 font-semibold text-base">
          <Icon className="size-4.5 text-muted-foreground" /> {title}
        </h2>
        {description && <p className="mt-1 max-w-prose text-muted-foreground">{description}</p>}
      </header>
      {children}
    </section>
  );
}

interface PreferenceRowProps {
  readonly label: string;
  readonly hint?: string;
  /**
   * Undefined may be passed outright, so a caller can hand over the result of a condition as it
   * is.
   */
  readonly note?: string | undefined;
  readonly children: ReactNode;
}

/**
 * Hint and note go through one loop, and whichever is missing is skipped. Each text serves as its
 * own key, so the two have to differ when both are given.
 */
export function PreferenceRow({ label, hint, note, children }: PreferenceRowProps) {
  return (
    <div className="flex flex-col justify-between gap-3 border-b py-4 last:border-0 sm:flex-row sm:items-center">
      <div className="min-w-0">
        <div className="font-medium">{label}</div>
        {[hint, note].map(
          (text) =>
            text && (
              <p key={text} className="max-w-prose text-muted-foreground text-xs">
                {text}
              </p>
            ),
        )}
      </div>
      {children}
    </div>
  );
}

interface PageHeaderProps {
  readonly title: string;
  readonly description?: string;
  readonly actions?: ReactNode;
}

/**
 * The actions get their wrapper only when there are some. They keep their width in a narrow
 * window, while the side of the title may shrink.
 */
export function PageHeader({ title, description, actions }: PageHeaderProps) {
  return (
    <div className="flex items-end justify-between gap-4">
      <div className="min-w-0">
        <h1 className="font-semibold text-lg">{title}</h1>
        {description && <p className="text-muted-foreground text-ui">{description}</p>}
      </div>
      {actions && <div className="flex shrink-0 gap-2">{actions}</div>}
    </div>
  );
}
