// The page's listeners by topic. However many parts of a page listen to a topic,
// the shell hears of one subscription: the first listener makes it, the last one
// ends it.

import type { DesktopBridge, DomainEventListener } from "@orvane/protocol/bridge";
import type { DomainEvent } from "@orvane/protocol/core-events";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import type { BridgeHost } from "../../platform/host.ts";

/**
 * The slice of the page's bridge that deals with the core. Taking the types from DesktopBridge
 * keeps the signatures here in step with what pages are promised.
 */
type CoreChannel = Pick<
  DesktopBridge,
  "query" | "subscribeAndQuery" | "command" | "subscribe" | "pushAudio"
>;

/**
 * What one subscription holds: the topics it must ask the shell for, and the way to undo its own
 * entry in the listeners.
 */
interface Attached {
  readonly newlyAddedTopics: readonly string[];
  /** Answers the topics that nobody listens to any more. Works once. */
  detachLocal(): readonly string[];
}

export function createCoreChannel(host: BridgeHost): CoreChannel {
  // A topic has an entry only while its set holds a listener, so a missing entry means that the
  // shell has to be asked.
  const listeners = new Map<string, Set<DomainEventListener>>();

  // Enters the listener under each topic before the shell is asked, so an event that arrives while
  // the request is under way already finds it. Both callers remove repeated topics first.
  const attachLocalListener = (
    topics: readonly string[],
    listener: DomainEventListener,
  ): Attached => {
    const newlyAddedTopics: string[] = [];
    for (const topic of topics) {
      let known = listeners.get(topic);
      if (!known) {
        known = new Set();
        listeners.set(topic, known);
        newlyAddedTopics.push(topic);
      }
      known.add(listener);
    }
    let attached = true;
    const detachLocal = () => {
      // A second call answers an empty list, so release sends nothing twice.
      if (!attached) return [];
      attached = false;
      return topics.filter((topic) => {
        const known = listeners.get(topic);
        known?.delete(listener);
        // Dropping the empty set makes the next listener count as the first again. If one
        // subscription holds a and b and another holds b, the first to leave gets back only a,
        // because the set of b still has one member.
        return known?.size === 0 && listeners.delete(topic);
      });
    };
    return { newlyAddedTopics, detachLocal };
  };

  const release = ({ detachLocal }: Attached) => {
    const released = detachLocal();
    if (released.length === 0) return;
    // A page that is going has nobody left to tell of a failure.
    host.request("core:unsubscribe", released).catch(() => undefined);
  };

  host.listen("core:event", (data) => {
    const event = data as DomainEvent;
    // The copy fixes who hears this event: a listener that leaves or joins while it is handed out
    // changes only the next one.
    for (const listener of [...(listeners.get(event.topic) ?? [])]) listener(event);
  });

  return {
    query: (name, params) => host.request("core:query", name, params) as Promise<CoreResult>,
    command: (...asked) => host.request("core:command", ...asked) as Promise<CoreResult>,
    pushAudio: (streamId, frames) => host.post("speech:audio", streamId, frames),

    async subscribe(wanted, listener) {
      const attached = attachLocalListener([...new Set(wanted)], listener);
      try {
        if (attached.newlyAddedTopics.length > 0) {
          await host.request("core:subscribe", attached.newlyAddedTopics);
        }
      } catch (error) {
        // The listener was entered before the request, so a refusal has to take it out again.
        // Topics left empty are given up with the shell too.
        release(attached);
        throw error;
      }
      return () => release(attached);
    },

    async subscribeAndQuery(wanted, name, params, listener) {
      const topics = [...new Set(wanted)];
      const attached = attachLocalListener(topics, listener);
      try {
        // The shell gets each wanted topic here, also those that another listener already holds.
        // Giving up still covers only the topics that nobody else listens to.
        const result = await host.request("core:subscribeAndQuery", topics, name, params);
        return { result: result as CoreResult, unsubscribe: () => release(attached) };
      } catch (error) {
        release(attached);
        throw error;
      }
    },
  };
}
