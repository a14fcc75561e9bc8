// Models by their vendors, and what "Default" stands for as an agent's thinking level.

import type { ModelEntry } from "@orvane/protocol/records/agents";
import { DEFAULT_MODEL_ID } from "../../data/models.ts";
import type { VendorMark } from "../../design/model-badge.tsx";
import { type NamespacedText, useNamespacedT } from "../../i18n/provider.tsx";

export const THINKING_LEVELS = ["minimal", "low", "medium", "high", "xhigh"] as const;

interface House {
  readonly label: string;
  readonly mark: VendorMark;
}

/** Each house goes by the name that the ids of its models begin with. */
const houses: ReadonlyMap<string, House> = new Map([
  ["anthropic", { label: "Anthropic", mark: "claude" }],
  ["openai", { label: "OpenAI", mark: "openai" }],
  ["google", { label: "Google", mark: "gemini" }],
  ["x-ai", { label: "xAI", mark: "xai" }],
  ["deepseek", { label: "DeepSeek", mark: "deepseek" }],
  ["z-ai", { label: "Z.ai", mark: "zai" }],
  ["moonshotai", { label: "Moonshot", mark: "moonshot" }],
  ["qwen", { label: "Qwen", mark: "qwen" }],
  ["minimax", { label: "MiniMax", mark: "minimax" }],
  ["inception", { label: "Inception", mark: "inception" }],
  ["orvane", { label: "Orvane", mark: "generic" }],
]);

function modelVendor({ id }: Pick<ModelEntry, "id">): string {
  const name = id.replace(/^~/, "");
  const slash = name.indexOf("/");
  return slash > 0 ? name.slice(0, slash) : name;
}

/** Whoever lends a service's models directly has them under its name. */
const houseOf = (vendor: string): House | undefined =>
  houses.get(vendor) ?? [...houses.values()].find(({ label }) => label === vendor.split(" ")[0]);

interface VendorGroup {
  readonly vendor: string;
  readonly label: string;
  readonly mark: VendorMark;
  readonly models: readonly ModelEntry[];
}

/** Vendors stand in the order in which the catalogue first names them. */
export function groupByVendor(models: readonly ModelEntry[]): readonly VendorGroup[] {
  return [...Map.groupBy(models, modelVendor)].map(([vendor, own]) => ({
    vendor,
    label: vendor,
    mark: "generic",
    ...houseOf(vendor),
    models: own,
  }));
}

export function defaultThinkingLevelFor(
  modelId: string | null | undefined,
  workspaceDefault: string | null | undefined,
): string {
  return !modelId || modelId === (workspaceDefault ?? DEFAULT_MODEL_ID) ? "low" : "high";
}

export function defaultLocalThinkingLevel(
  levels: readonly string[] | undefined,
  defaultLevel: string | null | undefined,
): string {
  const [first = "medium"] = levels ?? [];
  return levels?.includes("medium") || !levels?.length ? "medium" : defaultLevel || first;
}

/** A level that has no name here shows as the service calls it. */
export function thinkingLevelLabel(text: NamespacedText<"settings.agents">, level: string): string {
  const key = `thinking_level_${level}`;
  return text.has(key) ? text(key) : level;
}

export function useAgentText(): NamespacedText<"settings.agents"> {
  return useNamespacedT("settings.agents");
}
