// What each of 500 people costs a service, with all of them there and 2,000 conversations in
// the house. They show what pages show, and ask again when an event doesn't say it all.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Caller } from "@orvane/local-core/caller";
import { LocalCore } from "@orvane/local-core/core";
import type { DomainEvent } from "@orvane/protocol/core-events";
import { withNews } from "@orvane/protocol/news";
import { afterAll, beforeAll, bench, describe } from "vitest";
import { fillHouse, type House, type HousePerson } from "./test-house.ts";

/**
 * The house is filled with this many, and `anybody` draws its index below it, so each index drawn
 * has a person.
 */
const PEOPLE = 500;
const CONTEXT = JSON.stringify({ windowId: "main", traceId: "t" });

let folder: string;
let core: LocalCore;
let house: House;
/**
 * In the order of `house.people`, so one index finds both a person and what they have open.
 */
let present: Present[];
/** What those who heard something ask for. */
const asking: Promise<unknown>[] = [];

/**
 * Somebody signed in with pages open. The answers lie in `#shown` by topic, each beside its
 * question; an event on that topic either brings the answer up to date or has the question asked
 * again.
 */
class Present {
  readonly #caller: Caller;
  readonly #shown = new Map<string, { name: string; args: object; data: unknown }>();
  readonly #listener: unknown;

  constructor({ id }: HousePerson) {
    const signIn = core.store.value<string>("SELECT handle FROM sign_ins WHERE account_id = ?", id);
    this.#caller = core.join(signIn ?? "", () => undefined);
    this.#listener = core.onEvent((text) => this.#hear(JSON.parse(text)), this.#caller);
    core.windowFocused("main", this.#caller);
  }

  async show(convStreamId: string): Promise<void> {
    const { workspaceId } = house;
    // This answer is dropped, so no event is applied to it; the four below are kept.
    await this.ask("workspace.getShell", {});
    await this.#keep(`inbox:${workspaceId}`, "inbox.open", { workspaceId });
    await this.#keep(`members:${workspaceId}`, "members.get", { workspaceId });
    await this.#keep(`agents:${workspaceId}`, "agents.get", { workspaceId });
    await this.#keep(`conv:${convStreamId}`, "conv.open", { workspaceId, convStreamId });
  }

  async #keep(topic: string, name: string, args: object): Promise<void> {
    const { data } = JSON.parse(await this.ask(name, args)) as { readonly data: unknown };
    this.#shown.set(topic, { name, args, data });
  }

  #hear(event: DomainEvent): void {
    const shown = this.#shown.get(event.topic);
    if (!shown) return;
    // Undefined means that the event doesn't say enough. The listener doesn't wait for the new
    // answer: its promise goes to `asking`, and `run` waits for it.
    const data = withNews(shown.name, shown.data, event);
    if (data === undefined) asking.push(this.#keep(event.topic, shown.name, shown.args));
    else shown.data = data;
  }

  ask = (name: string, args: object) =>
    core.query(CONTEXT, name, JSON.stringify(args), this.#caller);

  async run(name: string, args: object): Promise<void> {
    await core.command(CONTEXT, name, JSON.stringify(args), this.#caller);
    // `splice(0)` empties the list before the wait, so what is asked meanwhile lands in it anew
    // and gets another round. The list is shared by all who are present, so a command is timed
    // together with everybody's questions that follow from it.
    while (asking.length > 0) await Promise.all(asking.splice(0));
  }

  /**
   * Without this, each round of the morning bench would leave one more listener behind, and the
   * later benches would measure a larger crowd.
   */
  leave(): void {
    core.removeEventListener(this.#listener);
    core.leave(this.#caller);
  }
}

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "orvane-crowd-"));
  const about = { stage: "dev", version: "1.0.0", build: 100, systemLanguages: ["en"] };
  core = new LocalCore({ v2DataDir: folder, ...about, isShared: true });
  house = fillHouse(core, PEOPLE);
  present = house.people.map((person) => new Present(person));
  for (const [index, one] of present.entries())
    await one.show(house.people[index]?.groups[0] ?? "");
}, 60_000);
afterAll(async () => {
  await core.shutdown();
  rmSync(folder, { recursive: true, force: true });
});

const anybody = () => Math.floor(Math.random() * PEOPLE);
const write = (convStreamId: string, index: number) =>
  present[index]?.run("conv.sendMessage", {
    workspaceId: house.workspaceId,
    convStreamId,
    content: "One more thing",
    entities: [],
    attachmentIds: [],
  });

describe("one of 500 people", () => {
  // They come a second time, beside the `Present` that `beforeAll` made for them.
  bench("comes in the morning", async () => {
    const person = house.people[anybody()] as HousePerson;
    const one = new Present(person);
    await one.show(person.groups[0] ?? "");
    one.leave();
  });
  // Takes `groups[1]`, where `show` opened `groups[0]`. It calls `ask` directly, so the answer
  // isn't kept and later events don't touch it.
  bench("opens a conversation", async () => {
    const index = anybody();
    const convStreamId = house.people[index]?.groups[1];
    await present[index]?.ask("conv.open", { workspaceId: house.workspaceId, convStreamId });
  });
  bench("writes to ten", async () => {
    const index = anybody();
    await write(house.people[index]?.groups[0] ?? "", index);
  });
  bench("writes to all", async () => {
    await write(house.everybody, anybody());
  });
  // The random number makes each name a new one, so each round has a change to tell.
  bench("takes another name", async () => {
    const body = { name: `Person ${Math.random()}` };
    const { workspaceId } = house;
    const request = { method: "PATCH", path: "/api/app/me", workspaceId, body };
    await present[anybody()]?.run("api.request", request);
  });
});
