// What an operation changed, told once the disk has it. All events of one change
// carry the same revision, larger than that of any result read before it.

import type { DomainEvent } from "../../../apps/desktop/shared/core-protocol.ts";

type Payload = Readonly<Record<string, unknown>>;

export class Changes {
  private readonly events = new Map<string, Omit<DomainEvent, "rev">>();

  tell(topic: string, kind: string, payload: Payload = {}): void {
    this.events.set(`${topic} ${kind}`, { topic, kind, payload });
  }

  conversation(convStreamId: string): void {
    this.tell(`conv:${convStreamId}`, "conversation_changed", { convStreamId });
  }

  inbox(workspaceId: string): void {
    this.tell(`inbox:${workspaceId}`, "inbox_changed");
    this.tell(`topics:${workspaceId}`, "topics_changed");
  }

  /** Records of the web interface by the paths that list or show them. */
  lists(...paths: string[]): void {
    for (const path of paths) this.tell(`list:${path}`, "list_changed");
  }

  get isEmpty(): boolean {
    return this.events.size === 0;
  }

  at(rev: number): DomainEvent[] {
    return [...this.events.values()].map((event) => ({ rev, ...event }));
  }
}
