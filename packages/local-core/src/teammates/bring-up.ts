// What teammates can bring up when they lack something: a card that connects a computer or an
// account, or that adds a colleague. Written answers take their cards from here, and models get
// a tool for each.

import { knownServers } from "@orvane/connectors";
import type { SetupRequestNotice } from "@orvane/protocol/records/approvals";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { serverAt } from "../connect-pages/server-choice.ts";
import type { Question, Reply } from "./answers/reply.ts";
import { searchEntries } from "./catalogue.ts";
import { record, text } from "./minds/tool-schema.ts";
import { say } from "./spoken/spoken.ts";

type Situation = Pick<Question, "content" | "locale" | "inGroup" | "atService" | "hasComputer">;

type Card = Pick<Reply, "blocks" | "wish">;

interface BroughtUp {
  /** The tool by which models bring it up. */
  readonly name: string;
  readonly description: string;
  readonly parameters: Readonly<Record<string, unknown>>;
  isPossible(situation: Situation): boolean;
  /** What is asked for comes from whoever thinks, and may be anything. */
  card(wanted: unknown, situation: Situation): Card;
}

/** The card itself knows how things stand. */
export const setupCard = (kind: SetupRequestNotice["kind"]): MessageBlock => ({
  type: "notice",
  key: "setup_request",
  request: { kind },
});

const connections = ["computer", "model"] as const;

const choice = (from: readonly string[]) =>
  record({ what: { type: "string", enum: from } }, "what");

const connecting: BroughtUp = {
  name: "ask_to_connect",
  description:
    "Shows a card by which the person connects what you need: their computer, for its files, folders and programs, or another model. Use it as soon as they ask for something there that no tool of yours reaches. You are asked again once a computer is connected.",
  parameters: choice(connections),
  // The computers of a service's members are connected in the settings.
  isPossible: ({ inGroup, atService }) => !inGroup && !atService,
  card(wanted, { hasComputer }) {
    const kind = connections.find((one) => one === wanted);
    if (!kind) throw new Error(`There are: ${connections.join(", ")}`);
    if (kind === "computer" && hasComputer) throw new Error("The computer is connected already");
    return { blocks: [setupCard(kind)] };
  },
};

const servicesNamed = knownServers.map(({ title }) => title).join(", ");

export const account: BroughtUp = {
  name: "ask_for_account",
  description: `Shows a card by which the person connects an account of theirs, so that you get its tools. Use it as soon as they ask for something in a service that no tool of yours reaches. Known are ${servicesNamed}; "other" lets them name any other server.`,
  parameters: record(
    { what: text("A known service, other, or an address that they wrote") },
    "what",
  ),
  isPossible: () => true,
  card(wanted, { content, inGroup, locale }) {
    const name = String(wanted).trim();
    const known = knownServers.find(({ title }) => title.toLowerCase() === name.toLowerCase());
    // A page or a file may name a server as well. In groups, so may others.
    const isAddress = /^https?:/i.test(name) && !inGroup && content.includes(name);
    if (!known && !isAddress)
      return {
        wish: {
          kind: "request",
          ask: "connect",
          connector: "",
          title: say(locale, "tool.server"),
        },
      };
    const { url: address, ...server } = serverAt(known?.address ?? name);
    return { wish: { kind: "request", ask: "add_server", ...server, address } };
  },
};

const colleagues = searchEntries("", "", "en");

export const colleague: BroughtUp = {
  name: "propose_colleague",
  description: `Shows a card by which the person adds a ready-made colleague. Use it when they want somebody new, or for what nobody here does. ${colleagues
    .map(({ id, name, description }) => `${id}: ${name}. ${description}`)
    .join(" ")}`,
  parameters: choice(colleagues.map(({ id }) => id)),
  isPossible: ({ inGroup }) => !inGroup,
  card(wanted) {
    const found = colleagues.find(({ id, name }) => id === wanted || name === wanted);
    if (!found) throw new Error(`There are: ${colleagues.map(({ id }) => id).join(", ")}`);
    return { wish: { kind: "marketplace", entryId: found.id } };
  },
};

export const allBroughtUp: readonly BroughtUp[] = [connecting, account, colleague];
