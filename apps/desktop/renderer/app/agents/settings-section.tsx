/*
 * Lays out one titled block of settings: a header with icon, title and an optional description
 * above a dividing line, then whatever children the caller passes.
 */
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";

interface SettingsSectionProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly description?: string;
  /**
   * With `danger` the icon drops its muted class and so takes the red text colour of the heading
   * around it.
   */
  readonly tone?: "default" | "danger";
  readonly children: ReactNode;
}

export function SettingsSection({
  icon: Icon,
  title,
  description,
  tone = "default",
  children,
}: SettingsSectionProps) {
  const isDanger = tone === "danger";
  return (
    <section>
      <header className="mb-5 border-b pb-4">
        <h2
          className={mergeClassNames(
            "flex items-center gap-2 font-semibold text-base",
            isDanger && "text-destructive",
          )}
        >
          <Icon className={mergeClassNames("size-4.5", !isDanger && "text-muted-foreground")} />
          {title}
        </h2>
        {description && <p className="mt-1 text-muted-foreground">{description}</p>}
      </header>
      {children}
    </section>
  );
}
