/*
 * Draws a titled section with an icon, an optional note beside the heading and the children below.
 * The heading's id is built from the section's, "asks" giving "asks-title", so each id may occur
 * only once on a page.
 */
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";

interface ProfileSectionProps {
  readonly id: string;
  readonly icon: LucideIcon;
  readonly title: string;
  readonly aside?: ReactNode;
  readonly children: ReactNode;
}

export function ProfileSection({ id, icon: Icon, title, aside, children }: ProfileSectionProps) {
  return (
    <section id={id} aria-labelledby={`${id}-title`} className="border-t pt-6">
      <header className="mb-3 flex items-center gap-2">
        <Icon className="size-4 text-muted-foreground" />
        <h2 id={`${id}-title`} className="grow font-semibold text-sm">
          {title}
        </h2>
        {aside && <span className="text-muted-foreground text-xs tabular-nums">{aside}</span>}
      </header>
      {children}
    </section>
  );
}
