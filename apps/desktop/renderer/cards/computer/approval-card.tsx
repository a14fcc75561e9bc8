// An agent asks to act on somebody's computer or browser. The card says exactly what
// would happen, and how far a yes reaches.

import type { ComputerApproval, ComputerApprovalNotice } from "@orvane/protocol/records/approvals";
import {
  AppWindow,
  File,
  Files,
  Folder,
  FolderLock,
  Globe,
  Hand,
  type LucideIcon,
  MessageSquarePlus,
  PencilLine,
  Save,
  Search,
  Settings2,
  Terminal,
  UserRound,
} from "lucide-react";
import { useMemo, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { Button } from "../../design/button.tsx";
import {
  type NamespacedText,
  type PlainRestOf,
  useI18n,
  useNamespacedT,
} from "../../i18n/provider.tsx";
import { isolateNames } from "../../i18n/right-to-left.ts";
import {
  ApprovalState,
  type Decision,
  DecisionButtons,
  useApproval,
} from "../actions/approval.tsx";
import { CardFrame, type Outcome, Waiting } from "../actions/card-frame.tsx";
import { Disclosure, RestButton } from "../actions/disclosure.tsx";
import { UnsupportedCard } from "../unsupported-card.tsx";
import { showControls } from "../visible-controls.ts";
import { type ApprovalPreviewModel, computerApprovalPreview } from "./change-preview.ts";
import { ApprovalPreview, approvalSubtitle } from "./change-view.tsx";
import { CommandDetails, CommandLines, InputBox } from "./command-details.tsx";
import { isRiskyCommand, shortenHomePath, splitDisplayPath } from "./path-text.ts";
import { SavedFileTile, SaveFolderLine } from "./saved-file.tsx";
import { type ToolInput, toolInput } from "./tool-input.ts";
import { Warning } from "./warning.tsx";

/** The tools that have a card. */
const icons = {
  read: File,
  list_dir: Folder,
  search_files: Search,
  use_files: Files,
  write: PencilLine,
  edit: PencilLine,
  exec: Terminal,
  save_file: Save,
  app: AppWindow,
  site: Globe,
  /** What its program obeys as soon as it starts. */
  settings: Settings2,
  /** What is its owner's alone, and asked for in their name from elsewhere. */
  own_folder: FolderLock,
  /** What a service tells an agent beside its owner's words. */
  own_words: MessageSquarePlus,
  /** To know of the accounts that somebody connected. */
  accounts: UserRound,
  /** Whatever a program asks for that is none of these. */
  other: Hand,
} as const satisfies Readonly<Record<string, LucideIcon>>;

type ToolName = keyof typeof icons;

/**
 * Object.hasOwn looks only at the object's own keys, so a tool named "toString" stays unknown,
 * where the `in` operator would let it through. The type guard is what allows `icons[tool]`
 * afterwards.
 */
const isKnownTool = (tool: string): tool is ToolName => Object.hasOwn(icons, tool);

/**
 * An unknown tool still gets a picture here, the hand, while the card itself refuses such a tool
 * and shows UnsupportedCard instead.
 */
export const toolIcon = (tool: string): LucideIcon => (isKnownTool(tool) ? icons[tool] : Hand);

/**
 * The notice is enough to draw the card at once: its id, tool and computer. Everything else comes
 * with the record that useApproval loads.
 */
interface ComputerApprovalCardProps {
  readonly approval: ComputerApprovalNotice;
  readonly workspaceId: string;
}

/**
 * Title, facts, body and decisions all read one object, `asked`, so they can't disagree about
 * names or input. Each value is taken from the loaded record first and from the notice until that
 * is there.
 */
export function ComputerApprovalCard({ approval, workspaceId }: ComputerApprovalCardProps) {
  const { t } = useI18n();
  const text = useNamespacedT("settings.computers.approval");
  const question = useApproval(
    "computer",
    { id: approval.id, workspaceId },
    {
      failed: text("error"),
      reasons: { already_decided: null, computer_off: t("desktop.setup.access_off") },
    },
  );
  const { data, outcome, busy, decide } = question;

  const tool = data?.tool ?? approval.tool;
  // The memo gives `input` a lasting identity. Without it, each render would make a new object,
  // and the preview below, which depends on it, would compare the file's lines again each time.
  const input = useMemo(() => toolInput(tool, data?.input), [tool, data?.input]);
  // Comparing lines can take up to half a second in a long file, so it runs only for the two tools
  // that change files, and only when tool or input change.
  const preview = useMemo(() => {
    const isChange = tool === "edit" || tool === "write";
    return isChange ? computerApprovalPreview({ tool, ...input }) : undefined;
  }, [tool, input]);
  // This return has to stay below every hook of the component: the tool may differ between the
  // notice and the loaded record, and React needs the same hooks in each render.
  if (!isKnownTool(tool)) return <UnsupportedCard />;
  const Icon = icons[tool];
  // What it is about stays with its person.
  const isElsewhere = data?.waits_for !== undefined;
  // Gates all details. While the record loads, or while `waits_for` names somebody else, the card
  // has a title but no facts, no body and no input.
  const isTold = data !== undefined && !isElsewhere;
  const summary = data?.summary && showControls(data.summary);
  // showControls comes before isolateNames, so control characters in a foreign name are dealt with
  // before the name is wrapped for its writing direction. An agent whose name is empty or not yet
  // loaded appears as an ellipsis.
  const asked = {
    text,
    tool,
    computer: isolateNames(showControls(data?.computer_name ?? approval.computer)),
    agent: isolateNames(showControls(data?.agent_name ?? "")) || "…",
    input,
    preview,
    ...(summary && { summary }),
  };
  // `asks` carries the id only while the request is pending and its details may be shown here.
  // `isOpen` is the absence of an outcome: once there is one, warnings go and changes fold away.
  return (
    <CardFrame
      icon={<Icon />}
      title={titleOf(asked)}
      asks={isTold && data.status === "pending" && approval.id}
      hint={
        isTold && (
          <>
            {data.asked_in && <AskedBy {...data} />}
            <Facts {...asked} isOpen={!outcome} />
          </>
        )
      }
    >
      <ApprovalState
        approval={question}
        unavailable={text("unavailable")}
        running={
          isElsewhere ? (
            t("settings.connectors.approval.running")
          ) : data?.outlives_answer ? (
            <StillRunning text={text} id={approval.id} workspaceId={workspaceId} />
          ) : (
            text("running")
          )
        }
        outcomeText={(end) => outcomeText(text, tool, end)}
        decisions={
          data?.waits_for === undefined ? (
            <Decisions
              {...asked}
              reach={data?.reach}
              busy={busy}
              onDecide={(given) => void decide(given)}
            />
          ) : (
            <Waiting text={text("waits_for", { name: data.waits_for, computer: asked.computer })} />
          )
        }
      >
        {isTold && (
          <>
            <Body {...asked} isOpen={!outcome} />
            <InputBox text={text}>{asked.input.others}</InputBox>
          </>
        )}
      </ApprovalState>
    </CardFrame>
  );
}

interface StillRunningProps extends Pick<Question, "text"> {
  readonly id: string;
  readonly workspaceId: string;
}

/** The answer is whole, and its "Stop" is gone with it. */
function StillRunning({ text, ...which }: StillRunningProps) {
  const { execute } = useCoreCommand("POST /api/app/computer-approvals/{id}/stop", {
    failed: text("error"),
  });
  return (
    <div className="flex flex-wrap items-center justify-between gap-3">
      <Waiting text={text("still_running")} />
      <Button variant="outline" onClick={() => void execute(which)}>
        {text("stop")}
      </Button>
    </div>
  );
}

type AskedByProps = Pick<ComputerApproval, "asked_by" | "asked_in">;

/** Others ask an agent for what is somebody's own. */
export function AskedBy({ asked_by: name, asked_in: place = "" }: AskedByProps) {
  const text = useNamespacedT("settings.computers.approval");
  const said = { place: isolateNames(showControls(place)) };
  return (
    <p className="break-words text-muted-foreground">
      {name
        ? text("asked_by", { ...said, name: isolateNames(showControls(name)) })
        : text("asked_in", said)}
    </p>
  );
}

/**
 * What the parts of the card share. `computer` and `agent` have been through showControls and
 * isolateNames already and go into texts as they are, but the fields of `input` are still raw and
 * each part isolates them itself.
 */
interface Question {
  readonly text: NamespacedText<"settings.computers.approval">;
  readonly tool: ToolName;
  readonly computer: string;
  readonly agent: string;
  readonly input: ToolInput;
  /** Only of a change to a file. */
  readonly preview: ApprovalPreviewModel | undefined;
  /** What a command does, in plain words. */
  readonly summary?: string;
}

function outcomeText(
  text: NamespacedText<"settings.computers.approval">,
  tool: ToolName,
  outcome: Outcome,
): string {
  // Only sites and apps have a "done" text of their own: a site that ends as "done" reads
  // `site_done`, while a finished command reads `done`. Other outcomes serve as text keys
  // directly.
  const isPlace = tool === "site" || tool === "app";
  return text(outcome === "done" && isPlace ? (`${tool}_done` as const) : outcome);
}

const hostOf = ({ origin }: ToolInput) => (URL.canParse(origin) ? new URL(origin).host : "");
/**
 * Without a host the origin is shown as it came, and without that an ellipsis, so the sentence has
 * no hole in it.
 */
const siteOf = (input: ToolInput) => hostOf(input) || input.origin || "…";

/**
 * An edit of "/home/ann/a.ts" takes `title_edit_file`; a path without a file name, such as "/",
 * takes `title_edit`. All placeholders are handed over whatever the title, so a new title text can
 * use them without a change here. `browser` is the same value as `computer`.
 */
function titleOf({ text, tool, computer, agent, input }: Question): string {
  const file = splitDisplayPath(input.path).fileName;
  const isNamed = (tool === "edit" || tool === "write") && file !== "";
  return text(isNamed ? `title_${tool}_file` : `title_${tool}`, {
    computer,
    agent,
    browser: computer,
    folder: isolateNames(shortenHomePath(input.folder)) || "…",
    file: isolateNames(file),
    site: siteOf(input),
    app: isolateNames(input.name || input.bundleId) || "…",
  });
}

interface PartProps extends Question {
  /** Nobody has decided yet, or it still runs. */
  readonly isOpen: boolean;
}

/** What stands under the title. */
function Facts({ text, tool, input, preview, summary, isOpen }: PartProps) {
  const mono = "break-all font-mono text-muted-foreground text-xs";
  switch (tool) {
    case "site":
      // The title already carries the host, so the origin gets a line of its own only where no
      // host could be read from it.
      return hostOf(input) ? null : <p className={mono}>{input.origin}</p>;
    case "save_file":
      return <SaveFolderLine input={input} text={text} />;
    case "edit":
    case "write":
      return (
        <p className="break-words text-muted-foreground">
          {approvalSubtitle(text, splitDisplayPath(input.path), preview)}
        </p>
      );
    // The risk is judged from the text and the argument list together, as either may hold the
    // command. The warning stands only until there is an outcome.
    case "exec":
      return (
        <>
          <CommandLines input={input} summary={summary} text={text} />
          {isOpen && isRiskyCommand(input.commandText, input.argv) && (
            <RiskWarning isFolded={Boolean(summary)} text={text} />
          )}
        </>
      );
    case "app":
      return null;
    default: {
      // Empty parts drop out before joining: a pattern "*.ts" without a query gives "pattern:
      // *.ts", with no separator left at the end.
      const wanted = [
        input.pattern && `pattern: ${input.pattern}`,
        input.query && `query: ${input.query}`,
      ];
      const search = tool === "search_files" ? wanted.filter(Boolean).join(" · ") : "";
      return (
        <>
          {input.path && (
            <p className={`whitespace-pre-wrap ${mono}`}>{isolateNames(input.path)}</p>
          )}
          {search && <p className={mono}>{search}</p>}
        </>
      );
    }
  }
}

/** Only a command that has a summary is folded away. */
function RiskWarning({ isFolded, text }: Pick<Question, "text"> & { readonly isFolded: boolean }) {
  const { t } = useI18n();
  return (
    <Warning>{isFolded ? text("exec_risk_warning") : t("desktop.computer.risky_command")}</Warning>
  );
}

/**
 * The larger part below the title. Tools that end in the default have nothing here, because Facts
 * already shows what they are about.
 */
function Body({ text, tool, input, preview, summary, isOpen }: PartProps) {
  switch (tool) {
    case "save_file":
      return <SavedFileTile input={input} text={text} isOpen={isOpen} />;
    case "exec":
      return <CommandDetails input={input} hasSummary={Boolean(summary)} text={text} />;
    case "edit":
    case "write": {
      // A preview is made for exactly these two tools, so the check is there for the type, which
      // allows undefined.
      const changes = preview && <FileChange preview={preview} path={input.path} text={text} />;
      // Before the outcome the change is in plain view, with a warning if a file is replaced.
      // Afterwards the same change moves behind a disclosure, and the warning, which has nothing
      // left to prevent, is dropped.
      return isOpen ? (
        <>
          {changes}
          {input.overwrites && (
            <Warning>
              {text("overwrite_warning_named", {
                name: isolateNames(splitDisplayPath(input.path).fileName),
              })}
            </Warning>
          )}
        </>
      ) : (
        <Disclosure show={text("show_changes")} hide={text("hide_changes")}>
          {changes}
        </Disclosure>
      );
    }
    default:
      return null;
  }
}

interface FileChangeProps extends Pick<Question, "text"> {
  readonly preview: ApprovalPreviewModel;
  readonly path: string;
}

/**
 * Holds whether the preview is expanded. The button depends on `hasMoreToExpand`, which is also
 * true for a short change whose path was shortened, since the full path appears only in the
 * expanded view.
 */
function FileChange({ preview, path, text }: FileChangeProps) {
  const [expanded, setExpanded] = useState(false);
  const { fullPath } = splitDisplayPath(path);
  return (
    <div className="flex min-w-0 flex-col items-start gap-1.5 *:first:w-full">
      <ApprovalPreview preview={preview} expanded={expanded} fullPath={fullPath} text={text} />
      {preview.hasMoreToExpand && (
        <RestButton expanded={expanded} onChange={setExpanded}>
          {text(expanded ? "hide_full_diff" : "show_full_diff")}
        </RestButton>
      )}
    </div>
  );
}

/**
 * The keys are of two kinds: tools (site, app, settings, accounts, own_words) and reaches (once,
 * same, protected), with `other` for whatever has no entry. Order counts, because Decisions gives
 * the first choice the most prominent look.
 */
const choices: Readonly<
  Record<string, readonly (readonly [Decision, PlainRestOf<"settings.computers.approval.">])[]>
> = {
  site: [
    ["conversation", "site_allow"],
    ["always", "site_allow_always"],
  ],
  app: [
    ["conversation", "app_allow"],
    ["computer", "app_allow_computer"],
  ],
  other: [
    ["once", "allow_once"],
    ["conversation", "allow_conversation"],
  ],
  settings: [["once", "settings_allow"]],
  accounts: [["same", "accounts_allow"]],
  own_words: [["once", "own_words_allow"]],
  once: [["once", "allow_once"]],
  protected: [["once", "allow_once"]],
  same: [
    ["once", "allow_once"],
    ["same", "allow_same"],
  ],
};

/**
 * Used only for tools without a hint of their own; Decisions asks for the tool first.
 */
const reachHints = {
  once: "hint_shared",
  same: "hint_same",
  protected: "hint_protected",
} as const;

interface DecisionsProps extends Question {
  readonly reach: ComputerApproval["reach"];
  readonly busy: Decision | undefined;
  readonly onDecide: (decision: Decision) => void;
}

/**
 * Turns tool and reach into buttons and one line that explains them. The buttons come from
 * `choices`, the line from the tool, the reach or the summary, in that order.
 */
function Decisions({
  text,
  tool,
  computer,
  agent,
  input,
  summary,
  reach,
  busy,
  onDecide,
}: DecisionsProps) {
  // For these three the reach of the record is ignored, so a broader reach can't add a button to
  // them.
  const isFixed = tool === "settings" || tool === "accounts" || tool === "own_words";
  // For other tools the reach goes before the tool: a site with reach "once" offers a single yes,
  // not the site's two. A read without a reach has no entry and gets `other`: once, or for the
  // conversation.
  const allowed = choices[isFixed ? tool : (reach ?? tool)] ?? choices.other ?? [];
  // Added here and not in the tables, so that no set of choices can lack a way to say no.
  const offered = [...allowed, ["reject", "reject"] as const];
  // Looks go by position. With two ways to say yes the refusal comes third and is "ghost"; with
  // one it comes second and is "outline".
  const looks = ["default", "outline", "ghost"] as const;
  const hint =
    tool === "site" ||
    tool === "app" ||
    tool === "settings" ||
    tool === "own_folder" ||
    tool === "own_words" ||
    tool === "accounts"
      ? (`${tool}_hint` as const)
      : reach
        ? reachHints[reach]
        : summary
          ? "hint_exec_summary"
          : "hint";
  return (
    <DecisionButtons
      choices={offered.map(([decision, label], index) => ({
        decision,
        label: text(label),
        look: looks[index] ?? "ghost",
        // Where more is offered than a yes for once, the line is about that.
        isExplained: decision !== "reject" && (decision !== "once" || allowed.length === 1),
      }))}
      reach={
        <p className="text-muted-foreground text-xs">
          {text(hint, { computer, agent, browser: computer, site: siteOf(input) })}
        </p>
      }
      busy={busy}
      onDecide={onDecide}
    />
  );
}
