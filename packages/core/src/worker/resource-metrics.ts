// What loading a document cost: its size, the archive's usage and the time at each
// step. A recorder never fails the load that it watches.

import { copyResourceUsage, errorCode } from "../errors/coded-errors.ts";
import type { DocumentFormat, ResourceUsage } from "../errors/resource-limit-record.ts";
import {
  normalizeResourceLimits,
  type ResourceLimitOptions,
  type ResourcePolicy,
} from "./resource-policy.ts";
import type { WorksheetPolicy } from "./worksheet-policy.ts";

export type LoadMode = "main" | "worker";

/** How many of its units a loaded document has. */
export type LoadSummary =
  { readonly pages: number } | { readonly slides: number } | { readonly sheets: number };

/**
 * A snapshot of one load. Optional members are left out entirely when nothing is known, and are
 * not present as undefined.
 */
export interface ResourceMetrics {
  readonly format: DocumentFormat;
  readonly mode: LoadMode;
  readonly policy: ResourcePolicy;
  readonly formatLimits?: FormatLimits;
  readonly sourceBytes?: number;
  /** The largest counts that the parser has reported. */
  readonly usage?: ResourceUsage;
  /**
   * Each time counts from the creation of the recorder, not from the checkpoint before, so the
   * length of a step is the difference between two neighbours.
   */
  readonly checkpoints: readonly { readonly label: string; readonly elapsedMs: number }[];
  readonly outcome:
    | { readonly kind: "loading" }
    | { readonly kind: "succeeded"; readonly elapsedMs: number; readonly summary: LoadSummary }
    | { readonly kind: "failed"; readonly elapsedMs: number; readonly code?: string };
}

export interface FormatLimits {
  readonly xlsxWorksheetLimits: WorksheetPolicy;
}

export type ResourceMetricsCallback = (metrics: ResourceMetrics) => void;

export interface ResourceOptions extends ResourceLimitOptions {
  /** Called once for each load, when it has succeeded or failed. */
  readonly onResourceMetrics?: ResourceMetricsCallback;
  readonly debug?: boolean;
}

/**
 * Throws on limits that are not acceptable, so bad options are noticed here and not during the
 * load.
 */
export function resolveResourceOptions(options: ResourceOptions) {
  return {
    policy: normalizeResourceLimits(options),
    onResourceMetrics: options.onResourceMetrics,
    debug: options.debug,
  };
}

export interface ResourceMetricsSetup
  extends Pick<ResourceMetrics, "format" | "mode" | "policy" | "formatLimits"> {
  /**
   * When false, checkpoints are not collected, and neither the console nor the callback hears of
   * the result.
   */
  readonly enabled: boolean;
  readonly onMetrics?: ResourceMetricsCallback;
  readonly emitToConsole?: boolean;
}

/**
 * Collects figures while a load runs and hands them out once, at the first call of succeed or
 * fail. Until then the outcome reads as loading, and the metrics getter can be asked at any time
 * for the state so far.
 */
export class ResourceMetricsRecorder {
  readonly #setup: ResourceMetricsSetup;
  /**
   * The clock starts with construction, so a recorder has to be created before the work that it
   * measures.
   */
  readonly #startedAt = performance.now();
  readonly #checkpoints: { label: string; elapsedMs: number }[] = [];
  #mode: LoadMode;
  #sourceBytes: number | undefined;
  #usage: ResourceUsage | undefined;
  #outcome: ResourceMetrics["outcome"] = { kind: "loading" };

  constructor(setup: ResourceMetricsSetup) {
    this.#setup = setup;
    this.#mode = setup.mode;
  }

  /** Undefined while metrics are switched off. */
  get metrics(): ResourceMetrics | undefined {
    const { enabled, format, policy, formatLimits } = this.#setup;
    if (!enabled) return undefined;
    // The list of checkpoints is copied, so later ones do not appear in a snapshot already given
    // out. The source size is compared with undefined and not tested for truth, which keeps a size
    // of 0.
    return {
      format,
      mode: this.#mode,
      policy,
      ...(formatLimits && { formatLimits }),
      ...(this.#sourceBytes !== undefined && { sourceBytes: this.#sourceBytes }),
      ...(this.#usage && { usage: this.#usage }),
      checkpoints: [...this.#checkpoints],
      outcome: this.#outcome,
    };
  }

  setSourceBytes(byteLength: number): void {
    this.#sourceBytes = byteLength;
  }

  /** A load fell back to the page's own thread. */
  setMode(mode: LoadMode): void {
    // Only the mode changes; the clock and the checkpoints of the first attempt carry on.
    this.#mode = mode;
  }

  checkpoint(label: string): void {
    if (this.#setup.enabled) this.#checkpoints.push({ label, elapsedMs: this.#elapsedMs() });
  }

  /**
   * Keeps the maximum of each count on its own, so the result may match no single report: 5
   * entries with 10 distinct bytes, then 4 entries with 20, give 5 and 20. A missing report
   * changes nothing.
   */
  observeUsage(usage: ResourceUsage | undefined): void {
    if (!usage) return;
    // The first report is compared with itself and so passes through unchanged.
    const before = this.#usage ?? usage;
    // Here -1 stands for a size that was not reported. If both sides lack it the result stays -1
    // and the member is left out below, while a reported 0 is kept.
    const largestEntry = Math.max(
      before.largestInflatedEntryBytes ?? -1,
      usage.largestInflatedEntryBytes ?? -1,
    );
    this.#usage = copyResourceUsage({
      archiveEntryCount: Math.max(before.archiveEntryCount, usage.archiveEntryCount),
      declaredInflatedBytes: Math.max(before.declaredInflatedBytes, usage.declaredInflatedBytes),
      ...(largestEntry >= 0 && { largestInflatedEntryBytes: largestEntry }),
      distinctInflatedBytes: Math.max(before.distinctInflatedBytes, usage.distinctInflatedBytes),
      operationInflatedBytes: Math.max(before.operationInflatedBytes, usage.operationInflatedBytes),
    });
  }

  succeed(summary: LoadSummary): void {
    this.#finish({ kind: "succeeded", elapsedMs: this.#elapsedMs(), summary });
  }

  fail(error: unknown): void {
    // Only the code of the error goes into the metrics, not its message, and errors without a code
    // leave the member out.
    const code = errorCode(error);
    this.#finish({
      kind: "failed",
      elapsedMs: this.#elapsedMs(),
      ...(code !== undefined && { code }),
    });
  }

  #elapsedMs(): number {
    return performance.now() - this.#startedAt;
  }

  #finish(outcome: ResourceMetrics["outcome"]): void {
    // The first outcome stands. A fail after a succeed, or the reverse, neither changes it nor
    // calls the callback again.
    if (this.#outcome.kind !== "loading") return;
    // Must come before the metrics are read, since the getter copies this field and would
    // otherwise still report loading.
    this.#outcome = outcome;
    const { metrics } = this;
    if (!metrics) return;
    if (this.#setup.emitToConsole) console.info("[ooxml] resource metrics:", metrics);
    // The callback is the caller's code. If what it throws got out of here, it would surface in
    // succeed or fail and could break a load that went well.
    try {
      this.#setup.onMetrics?.(metrics);
    } catch (error) {
      console.error("[ooxml] onResourceMetrics callback failed:", error);
    }
  }
}
