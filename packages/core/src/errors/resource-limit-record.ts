// What a parser or worker says when a document passes a resource limit: which
// limit of which resource, at which stage, and what the archive had used by then.
// Parsers write the record as JSON behind a text prefix; page and workers accept
// it only when it keeps to the table of known limits.

import { isCount, isIdentifier, isPlainText, isRecord } from "./record-checks.ts";

export type DocumentFormat = "docx" | "xlsx" | "pptx";

export type ResourceStage =
  "container" | "decompression" | "parsing" | "serialization" | "layout" | "rendering" | "worker";

/** Counters of the archive, each a whole number from 0 to 2^53 − 1. */
export interface ResourceUsage {
  readonly archiveEntryCount: number;
  /** What the package's directory declares. */
  readonly declaredInflatedBytes: number;
  readonly largestInflatedEntryBytes?: number;
  /** Inflated so far, each entry counted once. */
  readonly distinctInflatedBytes: number;
  readonly operationInflatedBytes: number;
}

/** A package that is not open has used nothing. */
export const noResourceUsage: ResourceUsage = {
  archiveEntryCount: 0,
  declaredInflatedBytes: 0,
  distinctInflatedBytes: 0,
  operationInflatedBytes: 0,
};

export interface ResourceLimitViolation {
  readonly format: DocumentFormat;
  readonly operation: string;
  readonly resource: string;
  readonly metric: string;
  /** The package part concerned, as a relative path. */
  readonly part?: string;
  readonly limit: number;
  readonly observed: number;
  /** A caller may set this limit. */
  readonly configurable: boolean;
  /** The limit grows with `internalLimitScale`. */
  readonly scalable: boolean;
  readonly usage: ResourceUsage;
}

export interface ResourceLimitDetails {
  readonly stage: ResourceStage;
  readonly violation: ResourceLimitViolation;
}

interface ResourceLimitRule {
  readonly stage: ResourceStage;
  readonly part: "required" | "forbidden" | "optional";
  /** Where a flag is missing, the violation may say either. */
  readonly configurable?: false;
  readonly scalable?: false;
}

const fixed = { configurable: false } as const;
const fixedDepth = { configurable: false, scalable: false } as const;

/** Keyed by resource, colon and metric. */
export const resourceLimitRules: ReadonlyMap<string, ResourceLimitRule> = new Map<
  string,
  ResourceLimitRule
>([
  ["archive-entry:declared-inflated-bytes", { stage: "container", part: "required" }],
  ["archive-entry:actual-inflated-bytes", { stage: "decompression", part: "required" }],
  ["archive:entry-count", { stage: "container", part: "forbidden" }],
  ["archive:central-directory-bytes", { stage: "container", part: "forbidden", ...fixed }],
  ["archive:distinct-inflated-bytes", { stage: "decompression", part: "required" }],
  ["xml-event:bytes", { stage: "parsing", part: "optional", ...fixed }],
  ["xml-context:bytes", { stage: "parsing", part: "optional", ...fixed }],
  ["image-effect:work", { stage: "parsing", part: "forbidden", ...fixed }],
  ["chartex-allocation:elements", { stage: "parsing", part: "forbidden", ...fixed }],
  ["chartex-allocation:bytes", { stage: "parsing", part: "forbidden", ...fixed }],
  ["chart-cache:points", { stage: "parsing", part: "forbidden", ...fixed }],
  ["numbering-marker:bytes", { stage: "parsing", part: "forbidden", ...fixed }],
  ["chart-style-formats:entries", { stage: "parsing", part: "required", ...fixed }],
  ["chart-custom-number-formats:entries", { stage: "parsing", part: "required", ...fixed }],
  ["chart-number-format-bytes:bytes", { stage: "parsing", part: "required", ...fixed }],
  ["xml-tree:depth", { stage: "parsing", part: "optional", ...fixedDepth }],
  ["worksheet-row:projected-bytes", { stage: "parsing", part: "optional", ...fixed }],
  ["worksheet-shell:projected-bytes", { stage: "parsing", part: "optional", ...fixed }],
  ["theme-style-reparse:bytes", { stage: "parsing", part: "forbidden", ...fixed }],
  ["style-inheritance:depth", { stage: "parsing", part: "required", ...fixedDepth }],
  ["complex-field:depth", { stage: "parsing", part: "forbidden", ...fixedDepth }],
]);

const ruleNames = [...resourceLimitRules.keys()].map((key) => key.split(":"));
const knownResources = new Set(ruleNames.map(([resource]) => resource));
const knownMetrics = new Set(ruleNames.map(([, metric]) => metric));

const formats: ReadonlySet<unknown> = new Set<DocumentFormat>(["docx", "xlsx", "pptx"]);
const stages: ReadonlySet<unknown> = new Set<ResourceStage>([
  "container",
  "decompression",
  "parsing",
  "serialization",
  "layout",
  "rendering",
  "worker",
]);

export function validateResourceLimitDetails(value: unknown): value is ResourceLimitDetails {
  if (!isRecord(value) || !stages.has(value.stage) || !isViolation(value.violation)) return false;
  const { violation } = value;
  const rule = resourceLimitRules.get(`${violation.resource}:${violation.metric}`);
  if (!rule) {
    // Limits defined elsewhere pass; known names in a pairing of their own do not.
    return !(knownResources.has(violation.resource) && knownMetrics.has(violation.metric));
  }
  const hasPart = "part" in violation;
  return (
    value.stage === rule.stage &&
    (rule.configurable ?? violation.configurable) === violation.configurable &&
    (rule.scalable ?? violation.scalable) === violation.scalable &&
    (rule.part === "optional" || hasPart === (rule.part === "required"))
  );
}

function isViolation(value: unknown): value is ResourceLimitViolation {
  return (
    isRecord(value) &&
    formats.has(value.format) &&
    isPlainText(value.operation, 256) &&
    isIdentifier(value.resource) &&
    isIdentifier(value.metric) &&
    (!("part" in value) || isPartPath(value.part)) &&
    isCount(value.limit) &&
    isCount(value.observed) &&
    typeof value.configurable === "boolean" &&
    typeof value.scalable === "boolean" &&
    !(value.configurable && value.scalable) &&
    isResourceUsage(value.usage)
  );
}

function isPartPath(value: unknown): boolean {
  return (
    isPlainText(value, 4096) &&
    !/[\\?#]|:\/\/|^[a-z]:/i.test(value) &&
    value.split("/").every((segment) => segment !== "" && segment !== "." && segment !== "..")
  );
}

export function isResourceUsage(value: unknown): value is ResourceUsage {
  return (
    isRecord(value) &&
    isCount(value.archiveEntryCount) &&
    isCount(value.declaredInflatedBytes) &&
    (value.largestInflatedEntryBytes === undefined || isCount(value.largestInflatedEntryBytes)) &&
    isCount(value.distinctInflatedBytes) &&
    isCount(value.operationInflatedBytes)
  );
}

export function resourceLimitMessage({ stage, violation }: ResourceLimitDetails): string {
  const { part, resource, metric, observed, limit } = violation;
  const where = part ? ` for ${part}` : "";
  return `OOXML resource limit exceeded${where} (${resource}, ${stage}): ${metric} ${observed} > ${limit}`;
}
