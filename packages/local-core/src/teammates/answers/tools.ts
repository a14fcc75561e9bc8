// Tools that people name: "use create_page title: Tea". What a tool needs is written
// beside its name, line by line or comma by comma, or as one JSON record.

import { isRecord } from "@orvane/protocol/raw-record";
import { serverAt } from "../../connect-pages/server-choice.ts";
import type { OfferedTool } from "../offered-tools.ts";
import { wishFor } from "../tool-wish.ts";
import type { Answer, Question, Reply } from "./reply.ts";

const MOST_LISTED = 12;

type Input = Readonly<Record<string, unknown>>;

/** A server that the person names to a teammate. In groups, others could name one. */
export function newServerAnswer({ content, inGroup }: Question): Reply | undefined {
  const [, typed = ""] = /^(?:please )?connect (?:to )?(https?:\/\/\S+)$/i.exec(content) ?? [];
  if (inGroup || !URL.canParse(typed)) return undefined;
  try {
    const { connector, title, address } = serverAt(typed);
    return {
      text: "I can use that once you connect it. You'll see where it leads, and what it asks for.",
      wish: { kind: "request", ask: "add_server", connector, title, address: address.href },
    };
  } catch (error) {
    return { text: `I can't connect that. ${(error as Error).message}.` };
  }
}

/** Undefined when the message names no tool that there is. */
export function toolAnswer({ content, tools }: Question): Reply | undefined {
  const [, name = "", rest = ""] =
    /^(?:please\s+)?(?:use|call)\s+(?:the\s+tool\s+)?([\w.\-/]+)(?![\w.\-/])(.*)$/is.exec(
      content,
    ) ?? [];
  const offered =
    tools.find((one) => one.name === name) ?? tools.find(({ tool }) => tool.name === name);
  if (!offered) return undefined;
  const { account, tool } = offered;
  const input = readInput(rest, tool.inputSchema);
  const missing = namesIn(tool.inputSchema.required).filter((one) => !(one in input));
  if (missing.length > 0)
    return {
      text: `${account.title} needs a little more for that: **${missing.join("**, **")}**. Write it like this:\n\n${exampleOf(offered)}`,
    };
  return { text: `I'd use \`${tool.name}\` for that.`, wish: wishFor(offered, input) };
}

export const toolListAnswer: Answer = ({ tools }) => {
  if (tools.length === 0)
    return {
      text: "None yet. Connect a service that you use, and I can work with its tools. I ask you before each one.",
      wish: { kind: "request", ask: "connect", connector: "", title: "service" },
    };
  const [first] = tools;
  const lines = tools
    .slice(0, MOST_LISTED)
    .map(({ account, tool }) => `- \`${tool.name}\` in ${account.title}`);
  const more = tools.length - lines.length;
  const end = more > 0 ? `\n- and ${more} more` : "";
  return {
    text: `These are the tools that I may ask you for:\n\n${lines.join("\n")}${end}\n\nName one, and say what it needs:\n\n${first ? exampleOf(first) : ""}`,
  };
};

export function connectedReply(tools: readonly OfferedTool[], title: string): Reply {
  const [first] = tools;
  if (!first) return { text: `${title} is connected, but it offers no tools that I could use.` };
  const count = tools.length === 1 ? "one tool" : `${tools.length} tools`;
  return {
    text: `${title} is connected, with ${count}. Try one:\n\n${exampleOf(first)}`,
  };
}

/** Of a service by what it is for, when people ask for that and not for a tool. */
export function toolFor(tools: readonly OfferedTool[], purpose: RegExp): OfferedTool | undefined {
  return tools.find(({ tool }) => purpose.test(tool.name.replaceAll("_", " ")));
}

export function exampleOf({ tool }: OfferedTool): string {
  const { properties, required } = tool.inputSchema;
  const all = isRecord(properties) ? Object.keys(properties) : [];
  const wanted = namesIn(required);
  const shown = (wanted.length > 0 ? wanted : all).slice(0, 5).map((name) => `${name}: …`);
  return `\`\`\`text\nuse ${[tool.name, ...shown].join("\n")}\n\`\`\``;
}

const namesIn = (value: unknown): readonly string[] =>
  Array.isArray(value) ? value.filter((one) => typeof one === "string") : [];

function readInput(words: string, schema: Input): Input {
  const text = words.replace(/^\s*(?:with|:)?\s*/i, "").trim();
  if (text.startsWith("{")) {
    try {
      const given: unknown = JSON.parse(text);
      if (isRecord(given)) return given;
    } catch {
      // Then it is words that begin with a brace.
    }
  }
  const properties = isRecord(schema.properties) ? schema.properties : {};
  const names = Object.keys(properties);
  const input: Record<string, unknown> = {};
  let last: string | undefined;
  for (const part of text.split(/(\n|,\s)/)) {
    const at = part.search(/[:=]/);
    const name = names.find((one) => one === part.slice(0, at).trim());
    if (at > 0 && name) {
      input[name] = part.slice(at + 1).trim();
      last = name;
    } else if (last) {
      // A comma or a line end within what was said before.
      input[last] += part;
    }
  }
  const [only] = namesIn(schema.required).length === 1 ? namesIn(schema.required) : names;
  if (last === undefined && text !== "" && only) input[only] = text;
  return Object.fromEntries(
    Object.entries(input).map(([name, value]) => [name, typed(value, properties[name])]),
  );
}

/** Numbers, switches and lists, where the tool wants them. */
function typed(value: unknown, schema: unknown): unknown {
  const text = String(value).trim();
  const type = isRecord(schema) ? schema.type : undefined;
  if (type === undefined || type === "string") return text;
  try {
    return JSON.parse(text);
  } catch {
    return type === "array" ? text.split(/\s*,\s*/) : text;
  }
}
