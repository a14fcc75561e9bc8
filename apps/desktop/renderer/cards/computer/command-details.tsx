import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import type { NamespacedText } from "../../i18n/provider.tsx";
import { isolateNames, isolateWords } from "../../i18n/right-to-left.ts";
import { Disclosure } from "../actions/disclosure.tsx";
import { showGaps } from "../visible-gaps.ts";
import { gapWords, LongBox } from "./long-box.tsx";
import { shortenHomePath } from "./path-text.ts";
import type { ToolInput } from "./tool-input.ts";

type ApprovalText = NamespacedText<"settings.computers.approval">;

interface CommandBoxProps {
  readonly text: ApprovalText;
  readonly children: string;
}

function CommandBox({ text, children }: CommandBoxProps) {
  return (
    <div>
      <LongBox
        text={text}
        className="max-h-48 rounded-lg bg-muted px-3 py-2 font-mono text-[0.6875rem] leading-relaxed"
      >
        <pre
          className={mergeClassNames(
            "whitespace-pre-wrap break-words",
            // No line of a command can begin where the rest of a long one does, such as of a remark.
            children.includes("\n") && "[text-indent:3ch_each-line]",
          )}
        >
          {withWholeOptions(isolateWords(showGaps(children, gapWords(text))))}
        </pre>
      </LongBox>
    </div>
  );
}

/** Where a line ends behind its dashes, `--force` reads as two words. */
function withWholeOptions(command: string): readonly ReactNode[] {
  return command.split(/(?<!\S)(-{1,2}[^\s-])/u).map((part, index) =>
    index % 2 === 0 ? (
      part
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
      <span key={index} className="whitespace-nowrap">
        {part}
      </span>
    ),
  );
}

interface CommandProps {
  readonly input: ToolInput;
  readonly text: ApprovalText;
}

/** What a command does, or else where it runs. */
export function CommandLines({
  input: { cwd },
  summary,
  text,
}: CommandProps & { readonly summary: string | undefined }) {
  if (summary) return <p className="whitespace-pre-wrap text-muted-foreground">{summary}</p>;
  return cwd ? (
    <p className="break-all text-muted-foreground">
      {text("cwd", { cwd: isolateNames(shortenHomePath(cwd)) })}
    </p>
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
        <p className="break-all text-muted-foreground text-xs">
          {text("cwd", { cwd: isolateNames(cwd) })}
        </p>
      )}
      <CommandBox text={text}>{commandText}</CommandBox>
      {environment && <CommandBox text={text}>{environment}</CommandBox>}
      <InputBox text={text}>{stdin}</InputBox>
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

/** What a tool is given beside what its card has a place for. */
export function InputBox({ text, children }: CommandBoxProps) {
  return children === "" ? null : (
    <div className="flex flex-col gap-1.5">
      <p className="text-muted-foreground text-xs">{text("stdin")}</p>
      <CommandBox text={text}>{children}</CommandBox>
    </div>
  );
}
