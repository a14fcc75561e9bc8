// What an agent's empty conversation begins with.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { SessionMeta } from "@orvane/protocol/records/conversation";
import { ArrowUpRight, ChevronRight } from "lucide-react";
import type { RefObject } from "react";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** If there is no name, its place goes, with the comma that led to it. */
function applyGreetingName(greeting: string, name: string): string {
  // A name of nothing but blanks counts as none.
  const known = name.trim();
  // A function is passed because a replacement string would give "$&" and the like in a name a
  // special meaning.
  if (known) return greeting.replace(/\{(?:userName|name)\}/g, () => known);
  // "Hi, {name}!" becomes "Hi!". In "{name}, welcome" the comma comes after the place, so the
  // second step takes it off and leaves "welcome".
  return greeting
    .replace(/,?[ \t]*\{(?:userName|name)\}/g, "")
    .replace(/^\s*,\s*/, "")
    .trim();
}

interface StarterPromptsProps {
  readonly prompts?: readonly string[] | undefined;
  readonly onSelect: (prompt: string) => void;
}

/**
 * Shows one button for each prompt and hands its whole text to onSelect. The text is also the key,
 * so the list should hold no prompt twice.
 */
export function StarterPrompts({ prompts = [], onSelect }: StarterPromptsProps) {
  if (prompts.length === 0) return null;
  return (
    <div className="flex w-full flex-col gap-2">
      {prompts.map((prompt) => (
        <button
          key={prompt}
          type="button"
          onClick={() => onSelect(prompt)}
          className="flex items-center justify-between gap-3 rounded-xl border px-3.5 py-2.5 text-left hover:bg-accent/60"
        >
          <span dir="auto" className="grow">
            {prompt}
          </span>
          <ArrowUpRight className="size-4 shrink-0 text-muted-foreground" />
        </button>
      ))}
    </div>
  );
}

interface AgentIntroProps {
  readonly agent: SessionMeta["agent"];
  /**
   * While it is undefined, the name and avatar come from agent, and the summary, greeting,
   * description and prompts are left out.
   */
  readonly record: AgentRecord | undefined;
  readonly userName: string;
  /**
   * Without it neither the prompts nor the hint to start writing is shown.
   */
  readonly canWrite: boolean;
  /**
   * Holds the function that takes a chosen prompt. It is read at the click, not while rendering,
   * so it may be filled later; while it is null, a click does nothing.
   */
  readonly setTextRef: RefObject<((text: string) => void) | null>;
}

/**
 * Each part stands only if it has text. The closing hint is for those who can write and have
 * neither a greeting nor prompts to begin with.
 */
export function AgentIntro({ agent, record, userName, canWrite, setTextRef }: AgentIntroProps) {
  const { t } = useI18n();
  // Uses || and not ??, so that an empty tagline gives way to the summary too.
  const summary = record?.tagline || record?.summary || "";
  // May come out empty even when the record has a greeting, as with "{name}" alone and no name.
  // The paragraph is then left out, and the hint may take its place.
  const greeting = applyGreetingName(record?.greeting ?? "", userName);
  // Compared with the summary below, so that an agent whose two texts are the same doesn't show
  // one twice.
  const description = record?.description.trim() ?? "";
  const prompts = record?.starter_prompts ?? [];
  return (
    <div className="flex min-h-0 grow overflow-y-auto">
      <div className="m-auto flex w-full max-w-md flex-col items-center gap-4 px-5 py-8 text-center">
        <AgentAvatar
          name={agent.name}
          avatar={record?.avatar ?? agent.avatar}
          size="lg"
          className={record?.archived_at ? "opacity-65 grayscale" : ""}
        />
        <div>
          <h2 className="wrap-anywhere font-semibold text-lg">{agent.name}</h2>
          {summary && <p className="text-muted-foreground">{summary}</p>}
        </div>
        {greeting && (
          <p dir="auto" className="whitespace-pre-wrap text-prose">
            {greeting}
          </p>
        )}
        {description && description !== summary && (
          <details className="group/about w-full text-left">
            <summary className="flex cursor-default list-none items-center justify-center gap-1 text-muted-foreground">
              {t("settings.agents.field_description")}
              <ChevronRight className="size-3.5 transition-transform group-open/about:rotate-90" />
            </summary>
            <p
              dir="auto"
              className="mt-2 whitespace-pre-wrap rounded-xl bg-muted/60 px-4 py-3 text-start"
            >
              {description}
            </p>
          </details>
        )}
        {canWrite && (
          <StarterPrompts prompts={prompts} onSelect={(prompt) => setTextRef.current?.(prompt)} />
        )}
        {canWrite && !greeting && prompts.length === 0 && (
          <p className="text-muted-foreground">{t("settings.chat.new_topic_hint")}</p>
        )}
      </div>
    </div>
  );
}
