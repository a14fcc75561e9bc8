// For whom an agent of this computer works in a service's workspace: its owner alone, or one
// group. Each such circle has a folder, sessions and yeses of its own, and none of them is there
// for another circle. Which group asks, a service tells; that the owner asks, it can't make true
// by telling: their questions are noted here, as they leave this computer.

import { mkdirSync } from "node:fs";
import type { WorkOrder } from "@orvane/protocol/records/computer-work";
import { freeFolder } from "../computer/linked-computers.ts";
import type { Store } from "../store/store.ts";

/** The circle of whoever lends the computer. */
export const OWN_CIRCLE = "own";

export interface Circle {
  readonly name: string;
  readonly folder: string;
  /** The session that this computer began for it. */
  readonly sessionId: string | null;
  keepSession(id: string): void;
}

interface Lent {
  /** The computer, as its workspace knows it. */
  readonly id: string;
  /** Holds the folders of its agents. */
  readonly folder: string;
}

/** An answer begins at once, or after the one before it. */
const OPEN_MS = 60 * 60_000;

interface OwnQuestion {
  readonly words: string;
  readonly askedAt: number;
}

/**
 * What the person asked from this computer, and no answer has taken up yet. Others than agents of
 * this computer may have answered it: it doesn't stay open for whoever names it later.
 */
export class OwnQuestions {
  readonly #open = new Map<string, Map<string, OwnQuestion>>();
  /** The agent of each conversation, as its person chose it or saw it last. */
  readonly #agents = new Map<string, string>();

  showAgent(conversationId: string, agentId: string): void {
    this.#agents.set(conversationId, agentId);
  }

  /** One that is sent again after a broken line is still the same. */
  note(conversationId: string, questionId: string, words: string): void {
    if (!isPrivate(conversationId)) return;
    const open = this.#open.get(conversationId) ?? new Map();
    const question = { words: words.trim(), askedAt: Date.now() };
    this.#open.set(conversationId, open.set(questionId, question));
  }

  /**
   * Each speaks for one answer, of the agent whom the person asked. Gives its words; undefined where
   * none is open.
   */
  take(conversationId: string, agentId: string): string | undefined {
    // One that waited for its connection may go out before any page shows its conversation.
    if ((this.#agents.get(conversationId) ?? agentId) !== agentId) return undefined;
    const open = this.#open.get(conversationId);
    for (const [id, { words, askedAt }] of open ?? []) {
      open?.delete(id);
      if (Date.now() - askedAt < OPEN_MS) return words;
    }
    return undefined;
  }
}

export const isPrivate = (conversationId: string) => conversationId.startsWith("session:");

/** The conversation with its owner alone that the service names; undefined in groups. */
export const privateConversation = ({ askedIn }: WorkOrder) =>
  isPrivate(askedIn) ? askedIn : undefined;

export const ownCircle = (store: Store, lent: Lent, order: WorkOrder): Circle =>
  circle(store, lent, order, OWN_CIRCLE);

/** The one of the conversation in which it is asked. */
export function circleOf(store: Store, lent: Lent, order: WorkOrder): Circle {
  // Whoever calls a conversation like the owner's circle doesn't get it by that.
  const name = order.askedIn === OWN_CIRCLE ? `unnamed:${order.id}` : order.askedIn;
  return circle(store, lent, order, name);
}

function circle(store: Store, lent: Lent, order: WorkOrder, name: string): Circle {
  const { agentId, sessionId } = order;
  const isOurs = store.has(
    `SELECT 1 FROM lent_sessions
     WHERE computer_id = ? AND agent_id = ? AND session_id = ? AND circle = ?`,
    lent.id,
    agentId,
    sessionId,
    name,
  );
  return {
    name,
    folder: folderOf(store, lent, order, name),
    sessionId: isOurs ? sessionId : null,
    keepSession: (id) =>
      store.run(
        "INSERT OR IGNORE INTO lent_sessions VALUES (?, ?, ?, ?)",
        lent.id,
        agentId,
        id,
        name,
      ),
  };
}

/** They lie side by side: programs obey what lies in the folders above their own. */
function folderOf(store: Store, lent: Lent, order: WorkOrder, name: string): string {
  const known = store.value<string>(
    "SELECT folder FROM lent_circles WHERE computer_id = ? AND agent_id = ? AND circle = ?",
    lent.id,
    order.agentId,
    name,
  );
  if (known !== undefined) return known;
  const wanted =
    name === OWN_CIRCLE ? order.agentName : `${order.agentName} - ${order.askedInName ?? ""}`;
  // One that was deleted by hand is still its circle's.
  const isTaken = (path: string) => store.has("SELECT 1 FROM lent_circles WHERE folder = ?", path);
  const folder = freeFolder(lent.folder, wanted, isTaken);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  store.run("INSERT INTO lent_circles VALUES (?, ?, ?, ?)", lent.id, order.agentId, name, folder);
  return folder;
}
