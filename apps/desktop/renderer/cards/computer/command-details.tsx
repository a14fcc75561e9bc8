import type { NamespacedText } from "../../i18n/provider.tsx";
import { Disclosure } from "../actions/disclosure.tsx";
import { shortenHomePath } from "./path-text.ts";
import type { ToolInput } from "./tool-input.ts";

function CommandBox({ children }: { readonly children: string }) {
  return (
    <pre className="max-h-48 overflow-y-auto whitespace-pre-wrap break-words rounded-lg bg-muted px-3 py-2 font-mono text-[0.6875rem] leading-relaxed">
      {children}
    </pre>
  );
}

interface CommandProps {
  readonly input: ToolInput;
  readonly text: NamespacedText<"settings.computers.approval">;
}

/** What a command does, or else where it runs. */
export function CommandLines({
  input: { cwd },
  summary,
  text,
}: CommandProps & { readonly summary: string | undefined }) {
  if (summary) return <p className="whitespace-pre-wrap text-muted-foreground">{summary}</p>;
  return cwd ? (
    <p className="break-all text-muted-foreground">{text("cwd", { cwd: shortenHomePath(cwd) })}</p>
  ) : null;
}

/** The command itself always can be read; a summary only comes before it. */
export function CommandDetails({
  input,
  hasSummary,
  text,
}: CommandProps & { readonly hasSummary: boolean }) {
  const { commandText, environment, stdin, cwd } = input;
  const boxes = (
    <div className="flex flex-col gap-1.5">
      {hasSummary && cwd && (
        <p className="break-all text-muted-foreground text-xs">{text("cwd", { cwd })}</p>
      )}
      <CommandBox>{commandText}</CommandBox>
      {environment && <CommandBox>{environment}</CommandBox>}
      {stdin && (
        <>
          <p className="text-muted-foreground text-xs">{text("stdin")}</p>
          <CommandBox>{stdin}</CommandBox>
        </>
      )}
    </div>
  );
  return hasSummary ? (
    <Disclosure show={text("show_command")} hide={text("hide_command")}>
      {boxes}
    </Disclosure>
  ) : (
    boxes
  );
}
