/*
 * Builds the object through which a page talks to the shell, on top of a host that can request an
 * answer, post without one and listen to a channel. Calls and topics of the core come from
 * createCoreChannel, and the rest is wired here. The host is listened to while the object is being
 * built, once for each channel; handlers that the page adds later are reached through those
 * listeners.
 */
import type { ArtifactViewBridge, DesktopBridge } from "@orvane/protocol/bridge";
import { Signal } from "@orvane/protocol/signal";
import type { BridgeHost } from "../../platform/host.ts";
import { createCoreChannel } from "./core-channel.ts";

export function createDesktopBridge(host: BridgeHost): DesktopBridge {
  return {
    ...createCoreChannel(host),
    platform: host.os,
    registerFile: (file) => host.request("upload:registerFile", file) as Promise<string | null>,
    artifactView: createArtifactView(host),
    popupMenu: (request) => host.request("ui:popupMenu", request) as Promise<string | null>,
    windowControls: {
      onCloseRequest: createCloseRequests(host),
    },
  };
}

/** The shell asks before it closes a window; the first handler that acts keeps it open. */
function createCloseRequests(host: BridgeHost): (handler: () => boolean) => () => void {
  const closeRequestHandlers = new Set<() => boolean>();
  host.listen("window:close-request", () => {
    // Handlers are asked in the order they were added, and `some` stops at the first that returns
    // exactly true, so later ones never hear of the request. Without handlers the answer is false.
    // The copy lets a handler remove itself while it is asked.
    const handled = [...closeRequestHandlers].some((handler) => handler() === true);
    host.post("window:close-response", handled);
  });
  return (handler) => {
    closeRequestHandlers.add(handler);
    return () => closeRequestHandlers.delete(handler);
  };
}

function createArtifactView(host: BridgeHost): ArtifactViewBridge {
  // Makes one Signal for a channel and hands out its `on`, by which the page adds callbacks. The
  // reason may be absent; the cast only quiets the type.
  const callbacksOf = (channel: string) => {
    const told = new Signal<[slotId: string, reason?: string]>();
    host.listen(channel, (slotId, reason) => told.fire(slotId as string, reason as string));
    return told.on;
  };
  return {
    // Waits so that a failure reaches the page, but drops the shell's answer.
    open: async (slotId, content) => void (await host.request("artifact:open", slotId, content)),
    place: (slotId, placement) => host.post("artifact:place", slotId, placement),
    snapshot: (slotId) => host.request("artifact:snapshot", slotId) as Promise<string | null>,
    close: (slotId) => host.post("artifact:close", slotId),
    onStopped: callbacksOf("artifact:stopped"),
    onEscape: callbacksOf("artifact:escape"),
    onPointerDown: callbacksOf("artifact:pointerdown"),
    onOutside: callbacksOf("artifact:outside"),
  };
}
