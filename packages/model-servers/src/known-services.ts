// Services whose interface is the one that we speak. Whoever lends one needs no more than a key.

import type { ServerSettings } from "./settings.ts";

interface KnownService extends Pick<ServerSettings, "name" | "url"> {
  /**
   * Models for everyday work. Such services list dozens in no order, some of which hold no
   * conversation, and the first one answers for all who have chosen none.
   */
  readonly usual: RegExp;
}

export const knownServices: readonly KnownService[] = [
  { name: "DeepSeek", url: "https://api.deepseek.com/v1", usual: /^deepseek-chat$/ },
  {
    name: "Google Gemini",
    url: "https://generativelanguage.googleapis.com/v1beta/openai",
    usual: /^models\/gemini-[\d.]+-flash$/,
  },
  {
    name: "Groq",
    url: "https://api.groq.com/openai/v1",
    usual: /^(?:openai\/gpt-oss-\d+b|llama-.+-versatile)$/,
  },
  { name: "Mistral", url: "https://api.mistral.ai/v1", usual: /^mistral-(?:large|medium)-latest$/ },
  { name: "OpenAI", url: "https://api.openai.com/v1", usual: /^gpt-[\d.]+$/ },
  { name: "OpenRouter", url: "https://openrouter.ai/api/v1", usual: /^openrouter\/auto$/ },
  { name: "xAI", url: "https://api.x.ai/v1", usual: /^grok-[\d.]+$/ },
];

/** The latest of the usual ones comes first; the others keep their order. */
export function usualFirst<Listed extends { readonly name: string }>(
  server: string,
  models: readonly Listed[],
): readonly Listed[] {
  const usual = knownServices.find(({ url }) => url === server)?.usual;
  const [first] = models
    .filter(({ name }) => usual?.test(name))
    .sort((left, right) => right.name.localeCompare(left.name, "en", { numeric: true }));
  return first ? [first, ...models.filter((model) => model !== first)] : models;
}
