// Keeps installed families out of what is asked of web fonts.

import { normalizeFamilyKey } from "./family-key.ts";
import { type FamilyPresence, probeInstalledFamilies } from "./installed-fonts.ts";

/** The part of a font demand that the filter reads. */
export interface DemandedFamilies {
  readonly families?: readonly string[];
}

type Answer = "installed" | "absent" | "unsettled";

export class InstalledFamilyFilter {
  readonly #answers = new Map<string, Promise<Answer>>();
  /** Families that nobody could judge yet, by key; the next demand asks for them too. */
  readonly #postponed = new Map<string, string>();

  readonly #probe: (names: readonly string[]) => Promise<FamilyPresence>;

  constructor(
    probe: (names: readonly string[]) => Promise<FamilyPresence> = probeInstalledFamilies,
  ) {
    this.#probe = probe;
  }

  /** The same demand when every family is known to be missing on this machine. */
  async exclude<Demand extends DemandedFamilies>(demand: Demand): Promise<Demand> {
    const families = this.#withPostponed(demand.families ?? []);
    this.#ask(families);
    const answers = await Promise.all(
      families.map((family) => this.#answers.get(normalizeFamilyKey(family))),
    );
    families.forEach((family, index) => {
      if (answers[index] === "unsettled") this.#postponed.set(normalizeFamilyKey(family), family);
    });
    const missing = families.filter((_, index) => answers[index] === "absent");
    const asked = demand.families?.length ?? 0;
    if (missing.length === families.length && missing.length === asked) return demand;
    return Object.freeze({ ...demand, families: Object.freeze(missing) });
  }

  #withPostponed(families: readonly string[]): readonly string[] {
    const keys = new Set(families.map(normalizeFamilyKey));
    const postponed = [...this.#postponed].filter(([key]) => !keys.has(key));
    this.#postponed.clear();
    return [...families, ...postponed.map(([, family]) => family)];
  }

  /** Stores the answers before they are there, so that nobody asks twice. */
  #ask(families: readonly string[]): void {
    const unknown = new Map<string, string>();
    for (const family of families) {
      const key = normalizeFamilyKey(family);
      if (!this.#answers.has(key)) unknown.set(key, family);
    }
    if (unknown.size === 0) return;
    // A probe that fails settles nothing; the families are asked for again later.
    const presence = this.#probe([...unknown.values()]).catch(() => undefined);
    for (const key of unknown.keys()) {
      const answer = presence.then((found): Answer => {
        if (!found?.checked.has(key)) return "unsettled";
        return found.installed.has(key) ? "installed" : "absent";
      });
      this.#answers.set(key, answer);
      void answer.then((settled) => {
        if (settled === "unsettled" && this.#answers.get(key) === answer) this.#answers.delete(key);
      });
    }
  }
}
