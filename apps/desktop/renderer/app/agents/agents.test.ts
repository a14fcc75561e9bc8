/*
 * Checks the plain functions behind the agent screens: the changes a profile form sends, the
 * activity list, the summaries of Markdown texts and the default thinking levels. Nothing is
 * rendered and no service is called; values go in and results are compared. The profile cases
 * share two records, one in the cloud and one on a computer. `draftOf` turns a record into a form
 * draft, a case overrides the fields it is about, and `profileChanges` compares the draft with the
 * record, so the expected result shows what that one edit causes.
 */
import type { AgentRecord } from "@orvane/protocol/records/agents";
import { describe, expect, test } from "vitest";
import { activityItems, stripMarkdown } from "./activity.ts";
import { firstParagraphSummary, withoutTitle } from "./file-summary.ts";
import { defaultLocalThinkingLevel, defaultThinkingLevelFor } from "./models.ts";
import { draftOf, ownFields, type ProfileDraft, profileChanges } from "./profile-changes.ts";

/**
 * The limit of 50 matters: removing it or setting it to 0 has to count as a change. The model is
 * null so that choosing one does too.
 */
const cloud: AgentRecord = {
  id: "fern",
  callsign: "Fern",
  tagline: "Grows",
  summary: "Grows",
  description: "",
  avatar: null,
  runtime_kind: "cloud",
  model: null,
  thinking_level: null,
  local_runtime_id: null,
  local_agent_driver: null,
  monthly_budget_credits: 50,
  archived_at: null,
  system_owned: false,
  created_by: null,
  created_at: 0,
  can: { edit: true, talk: true },
};
/**
 * Has a thinking level of its own, so that a move to another program can be seen to clear it.
 */
const local: AgentRecord = {
  ...cloud,
  runtime_kind: "local",
  model: "big",
  thinking_level: "high",
  local_runtime_id: "desk",
  local_agent_driver: "codex",
};
/**
 * These three are part of every set of changes, even when nobody touched them.
 */
const texts = { callsign: "Fern", tagline: "Grows", description: "" };
/**
 * Names the same computer as `local` but another program and model. The expected changes still
 * carry `local_runtime_id`, because the placement is sent as a whole.
 */
const other = { computerId: "desk", programId: "aider", modelId: "small", thinkingLevel: null };

describe("A saved profile sends what changed", () => {
  test.each<[string, AgentRecord, Partial<ProfileDraft>, object]>([
    ["the texts always, trimmed", cloud, { name: " Fern " }, texts],
    ["a chosen model", cloud, { model: "a/b" }, { ...texts, model: "a/b" }],
    ["no limit once its field is blank", cloud, { limit: " " }, { monthly_budget_credits: null }],
    ["no limit once it is off", cloud, { hasLimit: false }, { monthly_budget_credits: null }],
    ["a limit of nothing", cloud, { limit: "0" }, { monthly_budget_credits: 0 }],
    [
      "all of where a local agent runs, and that its level is gone",
      local,
      { local: other },
      {
        ...texts,
        local_runtime_id: "desk",
        local_agent_driver: "aider",
        model: "small",
        thinking_level: null,
      },
    ],
  ])("%s", (_name, agent, change, changes) => {
    // The last argument says whether this person may set the limit.
    const outcome = profileChanges(agent, { ...draftOf(agent), ...change }, true);
    // The texts are spread first, so a row about the limit need not repeat them.
    expect(outcome).toEqual({
      kind: "changes",
      changes: { ...texts, ...changes },
    });
  });

  test.each<[string, AgentRecord, Partial<ProfileDraft>]>([
    ["settings_name_required", cloud, { name: "  " }],
    ["settings_avatar_incomplete", cloud, { avatarReady: false }],
    ["field_monthly_budget_invalid", cloud, { limit: "12.5" }],
    ["field_monthly_budget_invalid", cloud, { limit: "-1" }],
    ["field_monthly_budget_invalid", { ...cloud, monthly_budget_credits: 1 }, { limit: "1.000" }],
    ["create.local_agent_required", local, { local: { ...other, modelId: "" } }],
  ])("or tells %s", (problem, agent, change) => {
    // The row with "1.000" starts from a limit of 1. Read as a number the text would equal it and
    // pass as unchanged, but it must be refused for how it is written.
    const draft = { ...draftOf(agent), ...change };
    expect(profileChanges(agent, draft, true)).toEqual({ kind: "invalid", problem });
  });

  test("and takes nothing back that a colleague changed since the form was opened", () => {
    const opened = draftOf(cloud);
    const latest = { ...cloud, callsign: "Ferny", model: "quick", monthly_budget_credits: null };
    // Compares the draft as opened with the draft as edited and keeps just the tagline. Laid over
    // a draft of the latest record, it leaves the colleague's name, model and missing limit in
    // place; model and limit then equal the record and are not sent.
    const own = ownFields(opened, { ...opened, tagline: "Rests" });
    const draft = { ...draftOf(latest), ...own };
    expect(profileChanges(latest, draft, true)).toEqual({
      kind: "changes",
      changes: { callsign: "Ferny", tagline: "Rests", description: "" },
    });
  });

  test("and never a limit from those who may not set one", () => {
    // The same "12.5" is refused above for somebody who may set a limit. Here it is neither
    // checked nor sent, so it can't block the other changes.
    const draft = { ...draftOf(cloud), limit: "12.5" };
    expect(profileChanges(cloud, draft, false)).toEqual({ kind: "changes", changes: texts });
  });
});

test("Activity is sorted by time, and hides what an agent knows of people", () => {
  // Only the id and the time differ between sessions; the id doubles as the label in the expected
  // lists.
  const session = (id: string, at: number) => ({
    id,
    agent: { id: "fern", name: "Fern", avatar: null },
    title: id,
    preview: "",
    has_unread: false,
    running: false,
    channel: null,
    last_activity_at: at,
    owned_by_me: true,
    initiator_name: "Ada",
  });
  const sources = {
    learnings: [
      { created_at: 2, kind: "skill", text: "Prune" },
      { created_at: 3, kind: "person", text: "Bo" },
    ],
    sessions: [session("same moment", 2), session("later", 4)],
    tasks: [],
  } as const;
  // Reduces each item to its text or session id, so that order and presence can be compared at a
  // glance.
  const kinds = (showPersonal: boolean) =>
    activityItems({ ...sources, showPersonal }).map((item) =>
      item.kind === "learned" ? item.text : item.kind === "session" && item.session.id,
    );
  // Newest first: 4, 3, 2, 2. At the shared moment 2 the learning comes before the session.
  expect(kinds(true)).toEqual(["later", "Bo", "Prune", "same moment"]);
  expect(kinds(false)).toEqual(["later", "Prune", "same moment"]);
});

test("Titles lose their marks and their code", () => {
  // The fenced block goes together with its content, and the line breaks around it shrink to one
  // space.
  expect(stripMarkdown("# **Ship** it\n```js\ncode\n```\nnow")).toBe("Ship it now");
  expect(stripMarkdown("***")).toBe("");
  // An escaped star loses its backslash but stays a star, and a lone star between digits is no
  // mark.
  expect(stripMarkdown("Water \\*the\\* plants, 2*3 of them")).toBe(
    "Water *the* plants, 2*3 of them",
  );
});

// Headings, rules and comments don't count as a paragraph, lines of one paragraph are joined by a
// space, and of a list only the first item is taken. A text with nothing else gives an empty
// summary.
test.each([
  ["# Soul\n\n*Calm* and `plain`.\n- list", "Calm and plain."],
  ["One\ntwo\n\nthree", "One two"],
  ["# Only\n---\n<!-- a\nnote -->", ""],
  ["- first\n- second", "first"],
])("%j is summed up as %j", (text, summary) => {
  expect(firstParagraphSummary(text)).toBe(summary);
});

test("A file is shown without its title line", () => {
  // A comment above the title goes with it, as does the blank line below.
  expect(withoutTitle("<!-- note -->\n# Soul\n\nCalm")).toBe("Calm");
  // A file that is only a title keeps it, or nothing would be shown.
  expect(withoutTitle("# Soul")).toBe("# Soul");
});

test("Default stands for a level that the model has", () => {
  expect(defaultThinkingLevelFor("", "a/b")).toBe("low");
  expect(defaultThinkingLevelFor("a/b", "a/b")).toBe("low");
  expect(defaultThinkingLevelFor("a/c", "a/b")).toBe("high");
  // Medium wins wherever the list has it, even over the second argument. Without it the second
  // argument counts, with null the result here is the first level, and an empty list still gives
  // medium.
  expect(defaultLocalThinkingLevel(["low", "medium", "high"], "high")).toBe("medium");
  expect(defaultLocalThinkingLevel(["low", "high"], "high")).toBe("high");
  expect(defaultLocalThinkingLevel(["low", "high"], null)).toBe("low");
  expect(defaultLocalThinkingLevel([], "high")).toBe("medium");
});
