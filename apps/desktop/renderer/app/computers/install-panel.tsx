// A command to run on another computer, in the two ways people run one: by an
// assistant that works there, or by hand in a terminal.

import { Check, Copy } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import { Spinner } from "../../design/message-status.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../design/tabs.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { hostSkillUrl, safeCommandOrigin } from "./host-commands.ts";

/**
 * The keys are also the values that the action prop takes. A new action needs its prompt here and
 * a text named "runtime_<action>_tab" for the tab.
 */
const prompts = {
  install: "runtime_prompt",
  restart: "runtime_prompt_restart",
  reconnect: "runtime_prompt_reconnect",
  upgrade: "runtime_prompt_upgrade",
} as const;

/**
 * Both words are parts of text keys as well, such as "runtime_prompt_hint" and
 * "runtime_command_label", and they pick the entry in copyLabels.
 */
type Way = "prompt" | "command";

interface RuntimeInstallPanelProps {
  readonly action: keyof typeof prompts;
  /** Empty until it is ready. */
  readonly command: string;
  /** Where the instructions are when the command names no service. */
  readonly origin: string;
  /**
   * Locks copying, and puts the spinner in place of the generate button while there is no command.
   */
  readonly busy?: boolean;
  /** Commands with a code of their own are made when they are asked for. */
  readonly onPrepare?: () => void;
}

export function RuntimeInstallPanel({
  action,
  command,
  origin,
  busy = false,
  onPrepare,
}: RuntimeInstallPanelProps) {
  const text = useNamespacedT("settings.agents.create");
  const [way, setWay] = useState<Way>("prompt");
  // Both tabs share one copied mark. It is cleared when the command or the tab changes, or else
  // the tick would speak for a text that wasn't copied.
  const { copied, copy, clear } = useCopied();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the marks are about this command
  useEffect(clear, [command]);

  // Stays empty as long as the command is. The origin matters only for commands without an
  // address, such as the start command; otherwise the skill is read from the service in the
  // command.
  const prompt =
    command &&
    text(prompts[action], { skill: hostSkillUrl(command, safeCommandOrigin(origin)), command });
  // The button appears only if the caller can make a command and isn't doing so already. Without
  // onPrepare the command is expected to arrive through the props, so the spinner shows even when
  // busy is false.
  const missing =
    onPrepare && !busy ? (
      <Button variant="outline" size="sm" onClick={onPrepare}>
        {text("runtime_generate")}
      </Button>
    ) : (
      <span className="flex items-center gap-2 text-muted-foreground">
        <Spinner size={14} /> {text("runtime_preparing")}
      </span>
    );
  // What is copied and what is drawn are passed separately, so both must come from the same
  // command. While busy, a command that is already there stays visible but can't be copied.
  const box = (own: Way, content: string, shown: ReactNode) => (
    <TabsContent value={own} className="flex flex-col gap-2">
      <p className="text-muted-foreground text-xs">{text(`runtime_${own}_hint`)}</p>
      <div className="overflow-hidden rounded-lg border">
        <div className="flex items-center justify-between border-b bg-muted/60 py-1 pr-1 pl-3 text-muted-foreground text-xs">
          {text(`runtime_${own}_label`)}
          <Button
            size="sm"
            variant="ghost"
            disabled={!command || busy}
            onClick={() => void copy(content, text("runtime_copy_failed"))}
          >
            {copied ? <Check className="text-success" /> : <Copy />}
            {text(copied ? "runtime_copied" : copyLabels[own])}
          </Button>
        </div>
        {command ? shown : <div className="p-3">{missing}</div>}
      </div>
    </TabsContent>
  );
  return (
    <div className="flex flex-col gap-2">
      <Tabs
        value={way}
        onValueChange={(next) => {
          // The cast holds because the two triggers below carry just the values of Way.
          setWay(next as Way);
          clear();
        }}
      >
        <TabsList aria-label={text("runtime_method")}>
          <TabsTrigger value="prompt">{text(`runtime_${action}_tab`)}</TabsTrigger>
          <TabsTrigger value="command">{text("runtime_command_tab")}</TabsTrigger>
        </TabsList>
        {box(
          "prompt",
          prompt,
          <p className="max-h-60 select-text overflow-y-auto whitespace-pre-wrap p-3 text-xs leading-5 [overflow-wrap:anywhere]">
            {prompt}
          </p>,
        )}
        {box("command", command, <ShellCommand command={command} />)}
      </Tabs>
      <span role="status" className="sr-only">
        {copied && text("runtime_copied")}
      </span>
      {action === "reconnect" && (
        <p className="text-muted-foreground text-xs">{text("runtime_reconnect_code_hint")}</p>
      )}
    </div>
  );
}

const copyLabels = { prompt: "runtime_copy_prompt", command: "runtime_copy" } as const;

/**
 * Colours the command without altering its text. The capturing group makes split keep what it
 * splits at: `curl -fsSL "…" | sh` gives "", "curl", " -fsSL ", the quoted part, " ", "|", " ",
 * "sh" and "". Quoted parts come first in the pattern, so the "sh" of "install.sh" inside the
 * quotes isn't taken for a program.
 */
function ShellCommand({ command }: { readonly command: string }) {
  const text = useNamespacedT("settings.agents.create");
  let at = 0;
  return (
    <section
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls sideways
      tabIndex={0}
      aria-label={text("runtime_command_label")}
      className="select-text overflow-x-auto whitespace-pre p-3 font-mono text-xs leading-5"
    >
      {command.split(/("[^"]*"|\b(?:curl|sh|node)\b|\|)/).map((piece) => {
        // The added 1 gives empty pieces a key of their own: "", "curl" and " -fsSL " get 0, 1 and
        // 6.
        const key = at;
        at += piece.length + 1;
        return (
          <span key={key} className={pieceColour(piece)}>
            {piece}
          </span>
        );
      })}
    </section>
  );
}

/**
 * Programs must match as a whole piece, so the text left between the separators keeps the normal
 * colour.
 */
function pieceColour(piece: string): string | undefined {
  if (piece.startsWith('"')) return "text-success";
  if (piece === "|") return "text-muted-foreground";
  return /^(?:curl|sh|node)$/.test(piece) ? "text-violet-600 dark:text-violet-400" : undefined;
}
