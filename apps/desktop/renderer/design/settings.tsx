// What pages of settings are made of: a heading, sections, and boxes of rows that hold
// one control each. Where a row is too narrow, its control goes below the text.

import type { LucideIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { mergeClassNames } from "./class-names.ts";

interface PageHeaderProps {
  /** Pages of the settings have the one by which they are listed there, and a line below. */
  readonly icon?: LucideIcon;
  readonly title: string;
  readonly description?: string;
  readonly actions?: ReactNode;
}

export function PageHeader({ icon: Icon, title, description, actions }: PageHeaderProps) {
  return (
    <div
      className={mergeClassNames(
        "flex flex-wrap items-end justify-between gap-x-4 gap-y-2",
        Icon && "border-b pb-4",
      )}
    >
      <div className="min-w-0 flex-1 basis-64">
        <h1 className="flex items-center gap-2 font-semibold text-lg">
          {Icon && <Icon className="size-4.5 shrink-0 text-muted-foreground" />}
          {title}
        </h1>
        {description && (
          <p className="mt-1 max-w-prose text-muted-foreground text-ui">{description}</p>
        )}
      </div>
      {actions && <div className="flex flex-wrap gap-2">{actions}</div>}
    </div>
  );
}

interface SettingsSectionProps {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly description?: string;
  readonly tone?: "default" | "danger";
  readonly children?: ReactNode;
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
    <section className="flex flex-col gap-5">
      <header className="border-b pb-4">
        <h2
          className={mergeClassNames(
            "flex items-center gap-2 font-semibold text-lg",
            isDanger && "text-destructive",
          )}
        >
          <Icon
            className={mergeClassNames("size-4.5 shrink-0", !isDanger && "text-muted-foreground")}
          />
          {title}
        </h2>
        {description && <p className="mt-1 max-w-prose text-muted-foreground">{description}</p>}
      </header>
      {children}
    </section>
  );
}

/** Rows in a frame, with lines between them. */
export function SettingsBox({ className, ...props }: ComponentProps<"div">) {
  return (
    <div className={mergeClassNames("divide-y rounded-xl border bg-card", className)} {...props} />
  );
}

interface LabeledControlRowProps {
  readonly label?: ReactNode;
  readonly hint?: string | undefined;
  readonly note?: string | undefined;
  readonly children: ReactNode;
}

export function LabeledControlRow({ label, hint, note, children }: LabeledControlRowProps) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 px-3.5 py-2.5">
      <div className="min-w-0 flex-1 basis-52">
        {label && <div className="font-medium">{label}</div>}
        {hint && <p className="max-w-prose text-muted-foreground text-xs">{hint}</p>}
        {note && <p className="max-w-prose text-muted-foreground text-xs">{note}</p>}
      </div>
      <div className="flex max-w-full flex-wrap items-center gap-2">{children}</div>
    </div>
  );
}

/** What is known, in a frame: a term and its value a line. */
export function Facts({ className, ...props }: ComponentProps<"dl">) {
  return (
    <dl className={mergeClassNames("divide-y rounded-xl border bg-card", className)} {...props} />
  );
}

interface FactProps {
  readonly term: ReactNode;
  readonly children: ReactNode;
  /** What can be done about it. */
  readonly action?: ReactNode;
  /** Names that machines give are set like this. */
  readonly mono?: boolean;
}

export function Fact({ term, children, action, mono = false }: FactProps) {
  return (
    <div className="flex min-h-10 flex-wrap items-center justify-between gap-x-4 gap-y-1 px-3.5 py-2">
      <dt className="flex min-w-28 items-center gap-2.5 text-muted-foreground">{term}</dt>
      <dd className="flex min-w-0 max-w-full items-center gap-3">
        <span
          className={mergeClassNames("wrap-anywhere min-w-0", mono && "font-mono text-[0.6875rem]")}
        >
          {children}
        </span>
        {action}
      </dd>
    </div>
  );
}
