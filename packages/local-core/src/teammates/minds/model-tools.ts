// What a model can do beside talking: make things, look them up, remember, hand work on,
// and, after a yes, use the computer and the accounts of the person.

import { isAbsolute } from "node:path";
import { readText, truePath } from "@orvane/agent-host";
import type { Tool } from "@orvane/model-servers";
import { isPaused } from "../../computer/installation.ts";
import { linkOf } from "../../computer/links.ts";
import type { LocalPrograms } from "../../computer/programs.ts";
import { runCommand, writeWhole } from "../../computer/run-command.ts";
import { findMessages } from "../../conversation/search.ts";
import type { CoreWith } from "../../core-base.ts";
import type { Reply } from "../answers/reply.ts";
import { askerOf } from "../asker.ts";
import type { TeammateTools } from "../tools.ts";
import type { AnswerDraft } from "./answer-draft.ts";
import { attachedPicture, readingAttachments } from "./attachments.ts";
import { type HandingOnNeeds, handingOn, scheduling } from "./handing-on.ts";
import { MadeThings } from "./made-things.ts";
import { memoryTools } from "./memory-tools.ts";
import type { ComputerWish, Draft, Sheet, Task } from "./mind.ts";
import { type Input, record, text } from "./tool-schema.ts";

const MOST_READ = 60_000;

export interface ModelToolNeeds extends HandingOnNeeds {
  readonly programs: LocalPrograms;
  readonly tools: TeammateTools;
}

export class ModelTools {
  readonly #core: CoreWith<ModelToolNeeds>;
  readonly #task: Task;
  readonly #sheet: Sheet;
  readonly #draft: AnswerDraft;
  readonly made: MadeThings;
  #steps = 0;
  /** The step that its question tells of; both would say the same. */
  #askedStep: string | undefined;

  constructor(core: CoreWith<ModelToolNeeds>, task: Task, sheet: Sheet, draft: AnswerDraft) {
    this.#core = core;
    this.#task = task;
    this.#sheet = sheet;
    this.#draft = draft;
    this.made = new MadeThings(task.place.conversation.kind === "group", {
      author: task.agent.callsign,
      personId: askerOf(core.store, task) ?? "",
      personLanguages: core.config.systemLanguages,
      pictureNamed: (name) => attachedPicture(core, task, name),
    });
  }

  offered(): readonly Tool[] {
    const { made } = this;
    const shown = [...made.tools(), ...handingOn(this.#core, this.#task, made)];
    const others = [
      this.#search(),
      readingAttachments(this.#core, this.#task),
      ...memoryTools(this.#core, this.#task),
      scheduling(this.#core, this.#task, made),
      ...this.#acting(),
      ...this.#connected(),
    ];
    return [
      ...shown.map((tool) => this.#followed(tool, true)),
      ...others.map((tool) => this.#followed(tool, false)),
    ];
  }

  /** The person sees what is being done, and afterwards what came of it. */
  #followed(tool: Tool, isShown: boolean): Tool {
    const run = async (input: Input) => {
      const id = `${this.#steps++}`;
      const title = titleOf(tool.name, input);
      const tell = (state: "running" | "done" | "failed") => {
        const step = { id, title, state, kind: "other", ...noDetails } as const;
        this.#draft.add({ kind: "step", step });
        this.#sheet.show(this.current());
      };
      tell("running");
      try {
        const answer = await tool.run(input);
        tell("done");
        return answer;
      } catch (error) {
        tell("failed");
        throw error;
      } finally {
        if (isShown || this.#askedStep === id) this.#draft.leaveOut(id);
      }
    };
    return { ...tool, run };
  }

  #search(): Tool {
    const { store } = this.#core;
    const { conversation } = this.#task.place;
    return {
      name: "search_messages",
      description: "Finds messages of the workspace that hold all these words.",
      parameters: record({ query: text() }, "query"),
      run: async ({ query }) => {
        const wanted = {
          workspaceId: conversation.workspace_id,
          query: String(query),
          limit: 20,
          toldIn: conversation.id,
        };
        const hits = findMessages(store, askerOf(store, this.#task) ?? "", wanted);
        return hits.length > 0 ? JSON.stringify(hits) : "Nothing was found.";
      },
    };
  }

  /** The tools of connected accounts ask for themselves. */
  #connected(): Tool[] {
    const { agent, place } = this.#task;
    const user = { agent, place, personId: askerOf(this.#core.store, this.#task) ?? "" };
    return this.#core.tools.offered(user).map(({ name, tool }) => ({
      name,
      description: tool.description.slice(0, 2000),
      parameters: tool.inputSchema,
      run: async (input) => {
        const answer = await this.#core.tools.callTool(user, name, input);
        return answer.isError ? `That did not work: ${answer.text}` : answer.text || "Done.";
      },
    }));
  }

  #acting(): Tool[] {
    const { store } = this.#core;
    const link = linkOf(store, this.#task.agent.workspace_id);
    // Only its owner could be asked, and nobody in a group.
    const canAsk = link?.account_id === this.#task.place.conversation.owner_id;
    if (!link || !canAsk || isPaused(this.#core)) return [];
    const path = text("Absolute");
    return [
      {
        name: "run_command",
        description: `Runs a shell command on the person's computer, in ${link.folder}, after they said yes.`,
        parameters: record({ command: text() }, "command"),
        run: ({ command }) => {
          const input = { command: String(command), cwd: link.folder };
          return this.#allowed("exec", input, () =>
            runCommand(this.#core, input, this.#sheet.stopped),
          );
        },
      },
      {
        name: "read_file",
        description: "Reads a text file of the person's computer, after they said yes.",
        parameters: record({ path }, "path"),
        run: async ({ path: wanted }) => {
          const place = await placeOf(wanted);
          return this.#allowed("read", { path: place }, async () =>
            (await readText(await unmoved(place))).slice(0, MOST_READ),
          );
        },
      },
      {
        name: "write_file",
        description: "Writes a text file on the person's computer, after they said yes.",
        parameters: record({ path, content: text() }, "path", "content"),
        run: async ({ path: wanted, content }) => {
          const input = { path: await placeOf(wanted), content: String(content) };
          return this.#allowed("write", input, async () => {
            await writeWhole(await unmoved(input.path), input.content);
            return "Written.";
          });
        },
      },
    ];
  }

  /** As it grows, with its card. */
  current(): Draft {
    const { reply, ...draft } = this.#draft.current();
    const { card } = this.made.reply;
    return { ...draft, reply: { ...reply, ...(card !== undefined && { card }) } };
  }

  /** All that there is by now. */
  reply(askedStep?: string): Reply {
    const reply = this.#draft.reply(askedStep);
    const { reply: made, notices } = this.made;
    return { ...reply, ...made, blocks: [...(reply.blocks ?? []), ...notices] };
  }

  async #allowed(tool: string, input: Input, act: () => Promise<string>): Promise<string> {
    const wish: ComputerWish = { kind: "computer", tool, summary: "", input };
    const id = `${this.#steps - 1}`;
    const { isAllowed, report } = await this.#sheet.ask(this.reply(id), wish, () => {
      this.#askedStep = id;
      this.#draft.clear();
      this.made.clear();
    });
    if (!isAllowed) return "The person said no. Nothing was done.";
    // It may have been turned off while the question was open.
    if (isPaused(this.#core)) throw new Error("Access to this computer is off");
    try {
      const answer = await act();
      report(true);
      return answer;
    } catch (error) {
      report(false);
      throw error;
    }
  }
}

const noDetails = { paths: [], changes: [], command: null, cwd: null, input: null } as const;

function titleOf(name: string, input: Input): string {
  const told = ["title", "query", "name", "path", "command", "names", "group"].map(
    (key) => input[key],
  );
  const about = told.find((value) => typeof value === "string" || Array.isArray(value)) ?? "";
  const words = name.replaceAll("_", " ");
  return `${words.charAt(0).toUpperCase()}${words.slice(1)}: ${about}`
    .replace(/: $/, "")
    .slice(0, 200);
}

/** The file itself is asked about, and not the link that leads to it. */
async function placeOf(path: unknown): Promise<string> {
  if (typeof path !== "string" || !isAbsolute(path)) throw new Error("The path is not absolute");
  return truePath(path);
}

/** A link may have taken its place while the question was open. */
async function unmoved(place: string): Promise<string> {
  if ((await truePath(place)) !== place) throw new Error(`${place} leads elsewhere by now`);
  return place;
}
