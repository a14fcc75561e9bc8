// The displays, as far as windows are concerned. Only a window can ask for them.

import type { Rect } from "../host.ts";
import type { DevToolsSession, ProtocolRecord } from "./devtools.ts";

/** So much of a window must be on some display for a person to get hold of it. */
const VISIBLE_WIDTH = 120;
const VISIBLE_HEIGHT = 80;

export class Screens {
  workAreas: readonly Rect[] | undefined;

  async ask(session: DevToolsSession): Promise<void> {
    const answer = await session.call("Emulation.getScreenInfos").catch(() => undefined);
    this.workAreas = answer?.screenInfos.map((screen: ProtocolRecord) => ({
      x: screen.availLeft,
      y: screen.availTop,
      width: screen.availWidth,
      height: screen.availHeight,
    }));
  }

  shows(window: Rect): boolean {
    return this.workAreas === undefined || this.workAreas.some((area) => overlaps(area, window));
  }

  centered({ width, height }: Rect): Rect {
    const area = this.workAreas?.[0] ?? { x: 0, y: 0, width, height };
    return {
      x: area.x + Math.max(0, Math.round((area.width - width) / 2)),
      y: area.y + Math.max(0, Math.round((area.height - height) / 2)),
      width,
      height,
    };
  }
}

function overlaps(area: Rect, window: Rect): boolean {
  const shared = (start: number, size: number, otherStart: number, otherSize: number) =>
    Math.min(start + size, otherStart + otherSize) - Math.max(start, otherStart);
  return (
    shared(area.x, area.width, window.x, window.width) >= VISIBLE_WIDTH &&
    shared(area.y, area.height, window.y, window.height) >= VISIBLE_HEIGHT
  );
}
