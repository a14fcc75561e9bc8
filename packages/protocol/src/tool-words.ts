// Names of tools and of what they take, as words that people can read.

function splitWords(text: string): string[] {
  return text
    .replace(/([a-z\d])([A-Z])/g, "$1 $2")
    .split(/[^\p{L}\p{M}\p{N}]+/u)
    .filter((word) => word !== "")
    .map((word) => word.toLowerCase());
}

/** startTime, start-time and START_TIME are all start_time. */
export function snakeKey(text: string): string {
  return splitWords(text).join("_");
}

function sentenceCase(words: readonly string[]): string {
  const text = words.join(" ");
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function humanizeKey(key: string): string {
  return sentenceCase(splitWords(key)) || key;
}

export function connectorPrefix(tool: string, connector: string): string {
  return connector || tool.slice(0, Math.max(0, tool.indexOf(".")));
}

export function humanizeToolName(tool: string, connector = ""): string {
  const prefix = connectorPrefix(tool, connector);
  const own = prefix && tool.startsWith(`${prefix}.`) ? tool.slice(prefix.length + 1) : tool;
  const words = splitWords(own);
  return sentenceCase(withoutConnector(words, prefix)) || tool;
}

/** Many tools repeat the connector's name, in one word or in several. */
function withoutConnector(words: readonly string[], prefix: string): readonly string[] {
  const name = splitWords(prefix).join("");
  let spelled = "";
  for (const [index, word] of words.slice(0, -1).entries()) {
    spelled += word;
    if (spelled === name) return words.slice(index + 1);
    if (!name.startsWith(spelled)) break;
  }
  return words;
}
