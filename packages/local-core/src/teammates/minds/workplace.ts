// Where an agent's program works.

import type { AgentSession, PromptPart, Step } from "@orvane/agent-host";
import { AgentFolder } from "../../computer/agent-folder.ts";
import { type AskForSettings, agreeToSettings } from "../../computer/folder-settings.ts";
import { isPaused } from "../../computer/installation.ts";
import type { LocalPrograms } from "../../computer/programs.ts";
import type { CoreWith } from "../../core-base.ts";
import { fail } from "../../failure.ts";
import type { FileRow } from "../../store/rows.ts";
import type { TeammateTools, UseTool } from "../tools.ts";
import type { ComputerWish } from "../wish.ts";
import type { Task } from "./mind.ts";
import type { NewFiles } from "./new-files.ts";

/** What needs a yes beside the steps of the program. */
interface WorkplaceAsks {
  readonly useTool: UseTool;
  readonly askForSettings: AskForSettings;
}

export interface Workplace {
  /** The code that tells why nothing may be done there. */
  refusal(): string | undefined;
  open(sessionId: string | null, stopped: AbortSignal, asks: WorkplaceAsks): Promise<AgentSession>;
  /** Brings what somebody attached to where the agent works. */
  attach(file: FileRow): Promise<PromptPart>;
  /** What a step would do, as its question says it. */
  wishOf(step: Step): Promise<ComputerWish>;
  /** The files that the agent made while it worked. */
  made(): NewFiles;
}

export interface WorkplaceNeeds {
  readonly programs: LocalPrograms;
  readonly tools: TeammateTools;
}

export function thisWorkplace(core: CoreWith<WorkplaceNeeds>, task: Task): Workplace {
  const { id, model, thinking_level: thinkingLevel, program } = task.agent;
  const folder = new AgentFolder(
    task.agent.folder ?? fail("internal", "not_found", "The agent has no folder"),
  );
  return {
    refusal: () => (isPaused(core) ? "local_computer_off" : undefined),
    open: async (sessionId, _stopped, { useTool, askForSettings }) => {
      await agreeToSettings(core, folder.path, askForSettings);
      return core.programs.host.open({
        programId: program ?? "",
        folder: folder.path,
        sessionId,
        model,
        thinkingLevel,
        toolServers: await core.tools.serve(
          `${id} ${task.place.streamId}`,
          () => core.tools.offered(task),
          useTool,
        ),
      });
    },
    attach: (file) =>
      folder.attach({ ...file, mimeType: file.mime_type }, (path) => core.files.saveAs(file, path)),
    wishOf: (step) => folder.wishOf(step),
    made: () => folder.made(task.place.conversation.kind === "group"),
  };
}
