// The tools of the accounts that a person connected. A service may have dozens, and to tell a
// model of all of them takes room and money with every question: those that go beyond their
// share are named, and looked up when they are needed.

import { cutText } from "@orvane/protocol/cut-text";
import { humanizeToolName } from "@orvane/protocol/tool-words";
import type { CoreWith } from "../../core-base.ts";
import { accountWords, type OfferedTool, wishFor } from "../offered-tools.ts";
import type { TeammateTools } from "../tools.ts";
import type { AskedWish } from "../wish.ts";
import type { MadeThings } from "./made-things.ts";
import type { Task } from "./mind.ts";
import { type Input, type OwnTool, record, type Told, text, unpacked } from "./tool-schema.ts";
import { FAILED } from "./tool-uses.ts";

/**
 * Room for what the model is told of these tools, in characters. `accountTools` takes a quarter of
 * `memory` where that is less: a memory of 20,000 leaves 5,000.
 */
const MOST_CHARACTERS = 12_000;
const MOST_NAMES = 2000;
const MOST_DESCRIPTION = 2000;
const MOST_FOUND = 20;

export interface Way {
  readonly made: MadeThings;
  /**
   * The account is called only inside `act`, so whether and when that happens lies with the
   * implementation. The signal it hands over goes on to the call.
   */
  underYes(wish: AskedWish, act: (stopped: AbortSignal) => Promise<Told>): Promise<Told>;
}

/** `memory`: how much the model is told of a conversation, in characters. */
export function accountTools(
  core: CoreWith<{ tools: TeammateTools }>,
  task: Task,
  way: Way,
  memory: number,
): OwnTool[] {
  const use = async (offered: OfferedTool, input: Input) => {
    const wish = wishFor(offered, input);
    return way.underYes(wish, async (stopped) => {
      const { outcome, answer } = await core.tools.call(task, wish, stopped);
      const kept = answer.files.map((file) => way.made.take(file));
      // Empty parts fall out before the rest is joined, so an answer with neither text nor files
      // is told as "Done." and not as an empty string.
      const told = [answer.text, ...kept].filter(Boolean).join("\n\n") || "Done.";
      return {
        outcome,
        pictures: answer.files,
        text: outcome === "failed" ? FAILED + told : told,
      };
    });
  };
  const tools = core.tools.offered(task).map((offered) => toolOf(offered, use));
  let left = Math.min(MOST_CHARACTERS, memory / 4);
  const isTold = new Set<OwnTool>();
  for (const tool of tools) {
    // JSON leaves functions out, so `run` isn't counted: the size is that of name, title,
    // description and parameters.
    const size = JSON.stringify(tool).length;
    // A tool that is too large is passed over, and smaller ones after it may still fit. With 5,000
    // left, sizes of 4,000, 3,000 and 900 let in the first and the third.
    if (size > left) continue;
    left -= size;
    isTold.add(tool);
  }
  const others = tools.filter((tool) => !isTold.has(tool));
  return others.length === 0 ? tools : [...isTold, lookingUp(others)];
}

function toolOf(
  offered: OfferedTool,
  use: (offered: OfferedTool, input: Input) => Promise<Told>,
): OwnTool {
  const { name, tool, account } = offered;
  return {
    name,
    title: humanizeToolName(tool.name, account.connector),
    description: `(${accountWords(offered)}) ${cutText(tool.description, MOST_DESCRIPTION)}`,
    parameters: tool.inputSchema,
    run: (input) => use(offered, input),
  };
}

function lookingUp(tools: readonly OwnTool[]): OwnTool {
  const names = tools.map(({ name }) => name).join(", ");
  // Only this list is cut. `run` searches all of `tools`, so a name beyond the cut can still be
  // found and used.
  const told =
    names.length > MOST_NAMES
      ? `${cutText(names, MOST_NAMES)}… and more: ask with a part of the name`
      : names;
  return {
    name: "use_account_tool",
    description: `Uses one more tool of the person's accounts. With its name alone, this tells what it takes. There are: ${told}.`,
    parameters: record({ name: text(), input: { type: "object" } }, "name"),
    run: async ({ name, input }) => {
      const wanted = String(name).toLowerCase();
      const tool = tools.find((one) => one.name.toLowerCase() === wanted);
      if (!tool) {
        // A part of a name, in capitals or not, is enough for suggestions but never runs a tool.
        // If nothing matches, the first 20 of all are named.
        const found = tools.filter((one) => one.name.toLowerCase().includes(wanted));
        const like = (found.length > 0 ? found : tools).slice(0, MOST_FOUND);
        throw new Error(
          `There is no such tool. There are: ${like.map((one) => one.name).join(", ")}`,
        );
      }
      const { description, parameters } = tool;
      const given = unpacked(input);
      // An object runs the tool, even an empty one, which is how a tool without parameters is
      // used. Anything else gets the description and schema back. `null` is tested for by itself
      // because its `typeof` is "object" too.
      return typeof given === "object" && given !== null
        ? tool.run(given as Input)
        : JSON.stringify({ name: tool.name, description, input: parameters });
    },
  };
}
