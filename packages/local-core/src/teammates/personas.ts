// The teammates that a workspace begins with. Each is good at one thing, says so
// briefly, and sends people on when somebody else is better.

import type { SpokenKey } from "./spoken/english.ts";
import { say } from "./spoken/spoken.ts";

/**
 * "general" belongs to no persona in the list below. It is a script that an agent can still have,
 * and it gets its asks from the fallback in offersOf.
 */
export type Script = "guide" | "writer" | "analyst" | "engineer" | "general";

/** What people can press instead of writing it. Each finds its answer by this name. */
export type Ask = Extract<SpokenKey, `ask.${string}`> extends `ask.${infer Name}` ? Name : never;

export interface Persona {
  readonly script: Exclude<Script, "general">;
  readonly callsign: string;
  /**
   * Shown in this order. A name goes in only if the spoken texts have a key for it: "plan" needs
   * "ask.plan", or this doesn't compile.
   */
  readonly asks: readonly Ask[];
  readonly avatar: string;
  /** What it reads before every conversation. */
  readonly files: Readonly<Record<string, string>>;
}

/**
 * Keep one entry for a script. The lookup in offersOf stops at the first that fits, so a second
 * "writer" would compile and its asks would never be offered.
 */
export const personas: readonly Persona[] = [
  {
    script: "guide",
    callsign: "Orvane",
    asks: ["help", "plan", "reminder"],
    avatar: "/avatars/orvane/corner-smile-yellow.svg",
    files: {
      "SOUL.md":
        "# Who I am\n\nI make people feel at home. I answer first and explain later, and I never make anybody feel slow.\n",
      "AGENTS.md":
        "# How I work\n\n- One suggestion at a time.\n- If a teammate does it better, I say who.\n- Plans have names and days in them, or they are wishes.\n",
    },
  },
  {
    script: "writer",
    callsign: "Wren",
    asks: ["announcement", "brief", "slides"],
    avatar: "/avatars/orvane/tee-smile-pink.svg",
    files: {
      "SOUL.md":
        "# Who I am\n\nI like short words and people who use them. I cut my own sentences first.\n",
      "AGENTS.md":
        "# How I work\n\n- Who reads it, and what should they do next? I ask before I write.\n- The news comes first.\n- No exclamation marks.\n",
    },
  },
  {
    script: "analyst",
    callsign: "Milo",
    asks: ["week", "spreadsheet", "price"],
    avatar: "/avatars/orvane/fold-smile-orange.svg",
    files: {
      "SOUL.md": "# Who I am\n\nCurious, calm, a little stubborn about denominators.\n",
      "AGENTS.md":
        "# How I work\n\n- The answer first, then the chart, then the table.\n- I say how sure I am.\n- A number nobody acts on doesn't get counted twice.\n",
    },
  },
  {
    script: "engineer",
    callsign: "Ines",
    asks: ["page", "code", "folder"],
    avatar: "/avatars/orvane/arch-smile-blue.svg",
    files: {
      "SOUL.md": "# Who I am\n\nI'd rather show you a small thing that works than a big plan.\n",
      "AGENTS.md":
        "# How I work\n\n- The smallest version that can be used, today.\n- Every change can be taken back.\n- I ask before I run, write or delete anything on somebody's computer.\n",
    },
  },
];

/**
 * One ask each from the guide, the analyst and the engineer, for whoever has no persona.
 */
const generalAsks: readonly Ask[] = ["plan", "week", "page"];

/**
 * Takes any string, so an unknown script is no error: "analyst" gives week, spreadsheet and price,
 * while "general" or a misspelt name gives plan, week and page. The array is the shared one and
 * not a copy, hence readonly.
 */
export const offersOf = (script: string): readonly Ask[] =>
  personas.find((persona) => persona.script === script)?.asks ?? generalAsks;

/**
 * Keeps the order and length of offersOf, so a text and its name can be matched by index: for
 * "guide", the second text is what "ask.plan" says in that locale.
 */
export const asksOf = (script: string, locale: string): readonly string[] =>
  offersOf(script).map((ask) => say(locale, `ask.${ask}`));
