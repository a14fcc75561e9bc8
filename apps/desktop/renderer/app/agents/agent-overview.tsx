// How an agent runs and what it reads, for those who may change it.

import type { AgentAssets, AgentRecord } from "@orvane/protocol/records/agents";
import { SlidersHorizontal } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { formatCredits } from "../../data/billing.ts";
import { Button } from "../../design/button.tsx";
import { FoldArrow } from "../../design/fold.tsx";
import { Fact, Facts } from "../../design/settings.tsx";
import { type PlainRestOf, useI18n } from "../../i18n/provider.tsx";
import { useUnsavedFiles } from "./agent-file-editor.tsx";
import { AgentFileSection } from "./agent-file-section.tsx";
import { AgentDangerZone } from "./danger-zone.tsx";
import { MEMORY_INDEX } from "./identity-files.ts";
import { useAgentText } from "./models.ts";
import type { FormPart } from "./profile-form.tsx";
import { ScriptedNote } from "./scripted-note.tsx";

/**
 * Draws the foldable section with an agent's setup, the files it reads and the danger zone.
 * `AgentOverview` decides from the agent's rights what is shown and whether the section starts
 * unfolded, and passes the props it doesn't need itself on to `Setup`, whose buttons call back to
 * the owner. This list gives the files their order and titles, and is also searched for drafts.
 * Two things scroll: the effect, for whoever came for the texts, and `toggle`, for whoever unfolds
 * the section by hand.
 */
const texts = [
  { path: "SOUL.md", title: "page_soul" },
  { path: "AGENTS.md", title: "page_rules" },
  { path: "USER.md", title: "page_people" },
  { path: MEMORY_INDEX, title: "page_long_memory" },
  { path: "TOOLS.md", title: "page_tool_notes" },
] as const;

interface AgentOverviewProps {
  readonly agent: AgentRecord;
  /** Whoever comes for them finds the texts unfolded, and in sight. */
  readonly atTexts: boolean;
  /**
   * Undefined until read. Until then the credits used and the built-in skills are left out of the
   * facts.
   */
  readonly assets: AgentAssets | undefined;
  /**
   * Without it the facts show a dash, and the line in the title leaves it out.
   */
  readonly modelLabel: string | undefined;
  readonly budgetLabel: string;
  /** The form has no limit for everybody, nor for every agent. */
  readonly canSetLimit: boolean;
  readonly computerName: string | undefined;
  readonly onEdit: (part: FormPart) => void;
  /** Only of an agent that works on somebody's computer. */
  readonly onOpenComputer: (() => void) | undefined;
}

export function AgentOverview({ agent, atTexts, ...facts }: AgentOverviewProps) {
  const text = useAgentText();
  const unsaved = useUnsavedFiles(agent.id);
  // Worked out once, at the first render. A draft in one of the files unfolds the section, as it
  // would otherwise stay out of sight; giving up that draft later doesn't fold it again.
  const [open, setOpen] = useState(
    () => atTexts || texts.some(({ path }) => unsaved(path) !== undefined),
  );
  const section = useRef<HTMLElement>(null);
  // Lies inside the fold and is null while that is closed, so the effect below then scrolls
  // nowhere.
  const reading = useRef<HTMLDivElement>(null);
  // What stands above them may still grow until they are read.
  const areRead = facts.assets !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once more when the texts are there
  useEffect(() => {
    if (atTexts) reading.current?.scrollIntoView({ block: "start" });
  }, [atTexts, areRead]);
  // Whoever may manage the agent but not edit it gets just the danger zone, and everybody else
  // without the right to edit gets nothing. This has to stay below the hooks, which must run on
  // every render.
  if (!agent.can.edit) return agent.can.manage ? <AgentDangerZone agent={agent} /> : null;
  const toggle = () => {
    // `open` keeps this render's value after the call, so `!open` below means that the section is
    // about to unfold. The scroll waits for the next frame, since the content isn't on the page
    // before React has rendered it.
    setOpen(!open);
    // The title stands last on the page: what it opens would be out of sight.
    if (!open) requestAnimationFrame(() => section.current?.scrollIntoView({ block: "nearest" }));
  };
  const { modelLabel, budgetLabel, assets } = facts;
  // The filter drops a missing label before the join, so that no dot is left standing alone in the
  // title.
  return (
    <section ref={section} id="advanced" className="border-t pt-4">
      <h2>
        <button
          type="button"
          aria-expanded={open}
          onClick={toggle}
          className="-mx-2 flex w-[calc(100%+1rem)] items-center gap-2 rounded-lg px-2 py-2 text-left hover:bg-accent/60"
        >
          <SlidersHorizontal className="size-4 text-muted-foreground" />
          <span className="shrink-0 font-semibold text-sm">{text("page_advanced")}</span>
          <span className="min-w-0 grow truncate text-right text-muted-foreground text-xs">
            {[modelLabel, budgetLabel].filter(Boolean).join(" · ")}
          </span>
          <FoldArrow open={open} className="text-muted-foreground" />
        </button>
      </h2>
      {open && (
        <div className="mt-3 flex flex-col gap-6">
          <Setup {...facts} />
          <div ref={reading} className="scroll-mt-4">
            <h3 className="font-semibold text-ui">{text("page_raw_title")}</h3>
            <p className="mt-0.5 mb-2.5 text-muted-foreground text-xs">
              {text("page_raw_hint", { name: agent.callsign })}
            </p>
            <div className="mb-2.5 empty:hidden">
              <ScriptedNote agentIds={[agent.id]} />
            </div>
            <ul className="divide-y overflow-hidden rounded-xl border">
              {texts.map(({ path, title }) => (
                <AgentFileSection
                  key={path}
                  agent={agent}
                  assets={assets}
                  relPath={path}
                  title={text(title)}
                  empty={text("page_empty")}
                />
              ))}
            </ul>
          </div>
          <AgentDangerZone agent={agent} bare />
        </div>
      )}
    </section>
  );
}

/**
 * Checks no right to edit: `AgentOverview` has already returned for those without it.
 */
function Setup({
  assets,
  modelLabel,
  budgetLabel,
  canSetLimit,
  computerName,
  onEdit,
  onOpenComputer,
}: Omit<AgentOverviewProps, "agent" | "atTexts">) {
  const text = useAgentText();
  const { locale } = useI18n();
  // Zero credits are shown before the limit, while undefined leaves the limit alone there.
  const used = assets?.credits_used;
  // Also 0 while `assets` is missing; the fact is left out in both cases.
  const builtin = assets?.skills.filter((skill) => skill.builtin).length ?? 0;
  const button = (key: PlainRestOf<"settings.agents.">, run: () => void) => (
    <Button variant="outline" size="sm" onClick={run}>
      {text(key)}
    </Button>
  );
  // The computer is listed when there is one to open, or when the assets are there and
  // `has_computer` isn't false, so a missing value counts as yes. Without a name, an agent with
  // `onOpenComputer` gets a dash and any other the cloud text.
  return (
    <Facts>
      <Fact term={text("field_model")} action={button("page_change", () => onEdit("model"))}>
        {modelLabel ?? "—"}
      </Fact>
      <Fact
        term={text("field_monthly_budget")}
        action={canSetLimit && button("page_change", () => onEdit("limit"))}
      >
        {used !== undefined && `${formatCredits(used, locale, "up")} / `}
        {budgetLabel}
      </Fact>
      {(onOpenComputer || (assets && assets.has_computer !== false)) && (
        <Fact
          term={text("page_computer")}
          action={onOpenComputer && button("page_open", onOpenComputer)}
        >
          {computerName ?? (onOpenComputer ? "—" : text("page_computer_cloud"))}
        </Fact>
      )}
      {builtin > 0 && (
        <Fact term={text("page_builtin_title")}>
          {text("page_builtin_only", { count: builtin })}
        </Fact>
      )}
    </Facts>
  );
}
