// Tools that people name: "use create_page title: Tea". What a tool needs is written
// beside its name, line by line or comma by comma, or as one JSON record.

import { isRecord } from "@orvane/protocol/raw-record";
import { account } from "../bring-up.ts";
import { type OfferedTool, wishFor } from "../offered-tools.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer, Question, Reply } from "./reply.ts";

/**
 * With 15 tools, the list has twelve lines and one more that counts the other three.
 */
const MOST_LISTED = 12;

type Input = Readonly<Record<string, unknown>>;

/** A server that the person names to a teammate. In groups, others could name one. */
export function newServerAnswer(question: Question): Reply | undefined {
  const { content, inGroup, locale } = question;
  // The command and one address have to be the whole message; a word after the address makes it an
  // ordinary sentence.
  const [, typed = ""] = /^(?:please )?connect (?:to )?(https?:\/\/\S+)$/i.exec(content) ?? [];
  // Without a match `typed` is empty, which is no URL, so that case leaves here too.
  if (inGroup || !URL.canParse(typed)) return undefined;
  // A refused address is thrown as an error, and its message becomes the reason in the reply.
  try {
    return { text: say(locale, "tool.new"), ...account.card(typed, question) };
  } catch (error) {
    return { text: say(locale, "tool.refused", { reason: (error as Error).message }) };
  }
}

/** Undefined when the message names no tool that there is. */
export function toolAnswer({ content, tools, locale }: Question): Reply | undefined {
  // The `s` flag lets `rest` run over several lines. "use create_page title: Tea" gives the name
  // "create_page" and the rest " title: Tea".
  const [, name = "", rest = ""] =
    /^(?:please\s+)?(?:use|call)\s+(?:the\s+tool\s+)?([\w.\-/]+)(?![\w.\-/])(.*)$/is.exec(
      content,
    ) ?? [];
  // The name under which a tool is offered goes before the tool's own name. If several servers
  // have a tool of that own name, the first in the list is taken.
  const offered =
    tools.find((one) => one.name === name) ?? tools.find(({ tool }) => tool.name === name);
  // Ordinary sentences end here as well: "use the blue one" looks for a tool called "the".
  if (!offered) return undefined;
  const {
    tool,
    account: { title },
  } = offered;
  const input = readInput(rest, tool.inputSchema);
  // A name counts as given once it is there, even with an empty value, as after "title:".
  const missing = namesIn(tool.inputSchema.required).filter((one) => !(one in input));
  if (missing.length > 0) {
    // The separator closes and reopens bold type between two names; the outer marks are not added
    // here.
    const about = { title, missing: missing.join("**, **"), example: exampleOf(offered) };
    return { text: say(locale, "tool.more", about) };
  }
  // Nothing runs yet: the wish carries the tool and its input until somebody says yes.
  return { text: say(locale, "tool.use", { tool: tool.name }), wish: wishFor(offered, input) };
}

export const toolListAnswer: Answer = (question) => {
  const { tools, locale } = question;
  // With no tools there is nothing to list, so a card for connecting a server comes instead.
  if (tools.length === 0)
    return { text: say(locale, "tool.none"), ...account.card("other", question) };
  const [first] = tools;
  const lines = tools
    .slice(0, MOST_LISTED)
    .map(({ account: { title }, tool: { name: tool } }) => say(locale, "tool.in", { tool, title }));
  const count = tools.length - lines.length;
  const all = count > 0 ? [...lines, say(locale, "tool.others", { count })] : lines;
  const list = all.map((line) => `- ${line}`).join("\n");
  return { text: say(locale, "tool.list", { list, example: first ? exampleOf(first) : "" }) };
};

export function connectedReply(
  tools: readonly OfferedTool[],
  title: string,
  locale: string,
): Reply {
  const [first] = tools;
  if (!first) return { text: say(locale, "tool.empty", { title }) };
  const about = { title, count: tools.length, example: exampleOf(first) };
  return { text: say(locale, "tool.connected", about) };
}

/**
 * Shows the required names, or the optional ones if none is required, five at most. The lines have
 * the form that `toolAnswer` and `readInput` read, so the example can be copied and filled in.
 */
function exampleOf({ tool }: OfferedTool): string {
  const { properties, required } = tool.inputSchema;
  const all = isRecord(properties) ? Object.keys(properties) : [];
  const wanted = namesIn(required);
  const shown = (wanted.length > 0 ? wanted : all).slice(0, 5).map((name) => `${name}: …`);
  return `\`\`\`text\nuse ${[tool.name, ...shown].join("\n")}\n\`\`\``;
}

/**
 * A schema can hold anything here, so whatever is not a list gives no names.
 */
const namesIn = (value: unknown): readonly string[] =>
  Array.isArray(value) ? value.filter((one) => typeof one === "string") : [];

function readInput(words: string, schema: Input): Input {
  const text = words.replace(/^\s*(?:with|:)?\s*/i, "").trim();
  if (text.startsWith("{")) {
    try {
      const given: unknown = JSON.parse(text);
      // A JSON record is taken as it is, without the conversion by `typed` below.
      if (isRecord(given)) return given;
    } catch {
      // The text is no JSON, but words that begin with a brace.
    }
  }
  const properties = isRecord(schema.properties) ? schema.properties : {};
  const names = Object.keys(properties);
  const input: Record<string, unknown> = {};
  // The name whose value is being read. If it is still undefined after the loop, the text named no
  // field.
  let last: string | undefined;
  // The group in the pattern keeps the separators among the parts, so a value that runs on gets
  // its own commas and line ends back: "title: Tea, milk" becomes "Tea, milk" again.
  for (const part of text.split(/(\n|,\s)/)) {
    // The first colon or equals sign divides name and value, so "time: 9:30" keeps "9:30" whole.
    const at = part.search(/[:=]/);
    const name = names.find((one) => one === part.slice(0, at).trim());
    // Without a sign `at` is -1 and the slice above drops the last letter, so "titles" would pass
    // for "title"; `at > 0` rules that out. An unknown name counts as part of the value before it.
    if (at > 0 && name) {
      input[name] = part.slice(at + 1).trim();
      last = name;
    } else if (last) {
      // A comma or a line end within what was said before.
      input[last] += part;
    }
  }
  // A single required field takes the unnamed text, and otherwise the first property does. "use
  // create_page Tea" then fills the title.
  const [only] = namesIn(schema.required).length === 1 ? namesIn(schema.required) : names;
  if (last === undefined && text !== "" && only) input[only] = text;
  // Values are converted last, when their parts have been joined.
  return Object.fromEntries(
    Object.entries(input).map(([name, value]) => [name, typed(value, properties[name])]),
  );
}

/** Numbers, switches and lists, where the tool wants them. */
function typed(value: unknown, schema: unknown): unknown {
  const text = String(value).trim();
  const type = isRecord(schema) ? schema.type : undefined;
  // Text stays text, so "007" keeps its zeros where the tool wants a string or names no type.
  if (type === undefined || type === "string") return text;
  try {
    // "5" becomes a number and "true" a switch. Whether the result has the wanted type is not
    // checked.
    return JSON.parse(text);
  } catch {
    // A list may be written plainly: "a, b" becomes two entries. Other text that is no JSON is
    // passed on as it was typed.
    return type === "array" ? text.split(/\s*,\s*/) : text;
  }
}
