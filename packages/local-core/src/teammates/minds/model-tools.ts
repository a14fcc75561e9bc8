// What a model can do beside talking: make files and cards, look things up, remember, come
// back later, and, after a yes, use the computer and the accounts of the person.

import { extname, isAbsolute } from "node:path";
import { readText, truePath } from "@orvane/agent-host";
import type { Tool } from "@orvane/model-servers";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import { isPaused } from "../../computer/installation.ts";
import { linkOf } from "../../computer/links.ts";
import { runCommand, writeWhole } from "../../computer/run-command.ts";
import { findMessages } from "../../conversation/search.ts";
import type { LocalCore } from "../../core.ts";
import { DOCUMENT_TYPE, type DocumentBlock, textDocument } from "../../office/document.ts";
import { presentation, SLIDES_TYPE, type Slide } from "../../office/slides.ts";
import { WORKBOOK_TYPE, workbook } from "../../office/workbook.ts";
import type { MadeFile, Reply } from "../answers/reply.ts";
import { askerOf } from "../asker.ts";
import { noteLearnings } from "../learnings.ts";
import { nextTime } from "../schedule.ts";
import type { AnswerDraft } from "./answer-draft.ts";
import { cardGuide } from "./card-guide.ts";
import type { ComputerWish, Sheet, Task } from "./mind.ts";
import { sheetFrom } from "./model-sheet.ts";

type Input = Readonly<Record<string, unknown>>;
type Schema = Readonly<Record<string, unknown>>;

const text = (description?: string): Schema => ({
  type: "string",
  ...(description && { description }),
});
const listOf = (items: Schema): Schema => ({ type: "array", items });
const record = (properties: Readonly<Record<string, Schema>>, ...required: string[]): Schema => ({
  type: "object",
  properties,
  ...(required.length > 0 && { required }),
});

const MOST_FILES = 10;
const MOST_READ = 60_000;

export class ModelTools {
  readonly #core: LocalCore;
  readonly #task: Task;
  readonly #sheet: Sheet;
  readonly #draft: AnswerDraft;
  #files: readonly MadeFile[] = [];
  #card: unknown;
  #scheduled: Reply["task"];
  #steps = 0;

  constructor(core: LocalCore, task: Task, sheet: Sheet, draft: AnswerDraft) {
    this.#core = core;
    this.#task = task;
    this.#sheet = sheet;
    this.#draft = draft;
  }

  /** What belongs to the answer beside its words. */
  get made(): Pick<Reply, "files" | "card" | "task"> {
    return {
      ...(this.#files.length > 0 && { files: this.#files }),
      ...(this.#card !== undefined && { card: this.#card }),
      ...(this.#scheduled && { task: this.#scheduled }),
    };
  }

  offered(): readonly Tool[] {
    return [...this.#making(), ...this.#knowing(), ...this.#acting(), ...this.#connected()].map(
      (tool) => ({ ...tool, run: (input) => this.#follow(tool, input) }),
    );
  }

  /** The person sees what is being done, and how it went. */
  async #follow({ name, run }: Tool, input: Input): Promise<string> {
    const id = `${this.#steps++}`;
    const named = ["title", "query", "path", "command"].map((key) => input[key]);
    const about = named.find((value) => typeof value === "string") ?? "";
    const title = `${name.replaceAll("_", " ")} ${about}`.trim().slice(0, 200);
    const tell = (state: "running" | "done" | "failed") => {
      const step = {
        id,
        title,
        kind: "other",
        state,
        paths: [],
        changes: [],
        command: null,
        cwd: null,
        input: null,
      } as const;
      this.#draft.add({ kind: "step", step });
      this.#sheet.show(this.#draft.current());
    };
    tell("running");
    try {
      const answer = await run(input);
      tell("done");
      return answer;
    } catch (error) {
      tell("failed");
      throw error;
    }
  }

  #keep(name: string, extension: string, mimeType: string, bytes: Uint8Array): string {
    if (this.#files.length >= MOST_FILES) throw new Error("There are ten files already");
    const base = name.replace(/[/\\:*?"<>|\p{Cc}]/gu, " ").trim() || "Untitled";
    const file = extname(base) === extension ? base : `${base.slice(0, 120)}${extension}`;
    this.#files = [
      ...this.#files.filter((other) => other.name !== file),
      { name: file, mimeType, bytes },
    ];
    return `${file} is attached to your answer.`;
  }

  #making(): Tool[] {
    const title = text("Also its file name");
    return [
      {
        name: "make_document",
        description:
          "Writes a text document (.docx). Blocks are one of {heading}, {text}, {bullets}, {table}; the first row of a table is its header. The same title replaces an earlier one.",
        parameters: record(
          {
            title,
            subtitle: text(),
            blocks: listOf(
              record({
                heading: text(),
                text: text(),
                bullets: listOf(text()),
                table: listOf(listOf(text())),
              }),
            ),
          },
          "title",
          "blocks",
        ),
        run: async ({ title: name, subtitle, blocks }) =>
          this.#keep(
            String(name),
            ".docx",
            DOCUMENT_TYPE,
            textDocument(String(name), String(subtitle ?? ""), list(blocks).flatMap(documentBlock)),
          ),
      },
      {
        name: "make_sheet",
        description:
          'Writes a spreadsheet (.xlsx). Cells are text, numbers, or formulas like "=B2*1.2" with their result: {formula, result}. A chart draws one column over the first.',
        parameters: record(
          {
            title,
            columns: listOf(
              record(
                { title: text(), format: { type: "string", enum: ["number", "percent", "money"] } },
                "title",
              ),
            ),
            rows: listOf(listOf({})),
            chart: record({ title: text(), column: { type: "integer" } }, "title", "column"),
          },
          "title",
          "columns",
          "rows",
        ),
        run: async (input) =>
          this.#keep(String(input.title), ".xlsx", WORKBOOK_TYPE, workbook(sheetFrom(input))),
      },
      {
        name: "make_slides",
        description: "Writes a presentation (.pptx): a cover, and slides of a title and points.",
        parameters: record(
          {
            title,
            subtitle: text(),
            slides: listOf(record({ title: text(), points: listOf(text()) }, "title", "points")),
          },
          "title",
          "slides",
        ),
        run: async ({ title: name, subtitle, slides }) => {
          const cover = { title: String(name), subtitle: String(subtitle ?? "") };
          const pages = list(slides).map((slide): Slide => {
            const { title: heading = "", points } = (slide ?? {}) as Input;
            return { title: String(heading), points: list(points).map(String) };
          });
          return this.#keep(cover.title, ".pptx", SLIDES_TYPE, presentation(cover, pages));
        },
      },
      {
        name: "make_page",
        description:
          "Writes a web page of one file, with its styles and scripts inside. It opens beside the conversation, without a network.",
        parameters: record({ title, html: text() }, "title", "html"),
        run: async ({ title: name, html }) =>
          this.#keep(String(name), ".html", "text/html", Buffer.from(String(html))),
      },
      {
        name: "show_card",
        description: cardGuide,
        parameters: record({ ui: { type: "object" } }, "ui"),
        run: async ({ ui }) => {
          const { spec, errors } = validateUiSpec(ui);
          if (errors.length > 0 || !spec)
            return `The card is not shown. Mend this and send it whole again:\n${errors.join("\n")}`;
          this.#card = ui;
          return "The card is shown below your answer.";
        },
      },
    ];
  }

  #knowing(): Tool[] {
    const { store } = this.#core;
    const { agent, place } = this.#task;
    const { conversation } = place;
    const readerId = askerOf(store, this.#task) ?? "";
    const memory = (path: unknown) => `memory/${String(path).replace(/^memory\//, "")}`;
    return [
      {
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
          const hits = findMessages(store, readerId, wanted);
          return hits.length > 0 ? JSON.stringify(hits) : "Nothing was found.";
        },
      },
      {
        name: "remember",
        description:
          "Writes a file of your memory, which you are told in every conversation, and which everybody in the workspace can read. Keep it short, and keep secrets out of it. Empty content deletes it.",
        parameters: record({ path: text('As in "people.md"'), content: text() }, "path", "content"),
        run: async ({ path, content }) => {
          // What somebody says in a group is not for all of an agent's conversations.
          if (conversation.kind === "group") return "Only in a conversation of two.";
          const file = memory(path).slice(0, 200);
          const after = String(content).slice(0, 20_000);
          this.#core.change((changes) => {
            const before = store.value<string>(
              "SELECT content FROM agent_files WHERE agent_id = ? AND path = ?",
              agent.id,
              file,
            );
            store.run(
              "INSERT OR REPLACE INTO agent_files (agent_id, path, content) VALUES (?, ?, ?)",
              agent.id,
              file,
              after,
            );
            noteLearnings(store, agent.id, readerId, { before: before ?? "", after });
            changes.agentFile(agent.id, file);
          });
          return "Kept.";
        },
      },
      {
        name: "schedule_task",
        description:
          'Has you do something later or again and again. The schedule has five fields: minute, hour, day of the month, month, weekday, as in "0 9 * * 1".',
        parameters: record(
          { title: text(), prompt: text("What you are told to do then"), schedule: text() },
          "title",
          "prompt",
          "schedule",
        ),
        run: async ({ title, prompt, schedule }) => {
          const when = String(schedule);
          if (nextTime(when, Date.now()) === null) return "That schedule never comes round.";
          this.#scheduled = { title: String(title), prompt: String(prompt), schedule: when };
          return "It is planned with your answer.";
        },
      },
    ];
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

  async #allowed(tool: string, input: Input, act: () => Promise<string>): Promise<string> {
    const wish: ComputerWish = { kind: "computer", tool, summary: "", input };
    const said = { ...this.#draft.reply(), ...this.made };
    const { isAllowed, report } = await this.#sheet.ask(said, wish, () => {
      this.#draft.clear();
      this.#files = [];
      this.#card = undefined;
      this.#scheduled = undefined;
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

const list = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

function documentBlock(value: unknown): DocumentBlock[] {
  const { heading, text: words, bullets, table } = (value ?? {}) as Input;
  if (typeof heading === "string") return [{ heading }];
  if (typeof words === "string") return [{ text: words }];
  if (Array.isArray(bullets)) return [{ bullets: bullets.map(String) }];
  if (Array.isArray(table)) return [{ table: table.map((row) => list(row).map(String)) }];
  return [];
}
