// Where the drawings (SVG) of strangers become pictures, and large pictures smaller ones. A few
// letters of one can keep a browser busy for ever, and nobody can tell by looking. So each is drawn
// in a frame out of sight, which has a process of its own and is watched like every guest: one that
// takes too long ends with its frame, and no window ever waits for it.

import { createHash, randomUUID } from "node:crypto";
import { COPY_WIDTH_HEADER } from "@orvane/protocol/bridge";
import { ARTIFACT_SITE } from "@orvane/protocol/origins";
import { putLast } from "@orvane/protocol/put-last";
import type { HostRequest, HostResponse, Page, View, Views, Windows } from "../../platform/host.ts";

export interface DrawingOrder {
  readonly markup: string;
  /** The picture is at least this large both ways, unless it would have too many dots. */
  readonly targetWidthPx: number;
  readonly targetHeightPx: number;
  readonly maxRetainedPixels: number;
  /** Whoever tries again after a failure names the try, and gets another one. */
  readonly attempt?: string | undefined;
}

/** A picture that is to be made smaller. */
interface CopyOrder {
  readonly original: Uint8Array;
  readonly mostWidth: number;
}

type Order = DrawingOrder | CopyOrder;

export interface DrawnPicture {
  /** A PNG of a drawing; a copy of a photo is a JPEG, and that of another picture a WebP. */
  readonly bytes: Uint8Array;
  /** As large as the drawing says that it is, whatever the dots of its picture. */
  readonly width: number;
  readonly height: number;
  /** It has a shape and no size: where it stands, it is as large as the room there. */
  readonly fillsRoom: boolean;
}

interface Job {
  readonly order: Order;
  /** Undefined for what can't be drawn, or not in time. */
  settle(picture: DrawnPicture | undefined): void;
}

/** A frame that draws one thing after the other. */
interface Desk {
  readonly owner: Page;
  view: View | undefined;
  /** Its page waits for a drawing. */
  giveJob: ((response: HostResponse) => void) | undefined;
  job: Job | undefined;
  hasStarted: boolean;
  timer: NodeJS.Timeout | undefined;
}

interface DrawingRoomParts {
  readonly views: Views;
  readonly windows: Pick<Windows, "all">;
  /** Answers for the program of the frame's page. */
  readonly viewerFile: (url: string) => Promise<HostResponse>;
}

const MOST_DESKS = 3;
/** Others get a desk of their own when one takes longer. */
const SLOW_MS = 300;
/** Honest drawings take a tenth of a second. The watch over guests comes later, and sees the memory. */
const PATIENCE_MS = 5000;
const IDLE_MS = 20_000;
/** A window that is just loading makes no frame, and says nothing. Each try may take twice as long. */
const FIRST_START_MS = 1000;
const LAST_START_MS = 8000;
/** The same faces show again and again. */
const MOST_KEPT = 100;
/** Somebody who tries again later may have a machine that is less busy. */
const FAILURE_KEPT_MS = 60_000;

const nothing: HostResponse = { status: 204, headers: [], body: null };

export class DrawingRoom {
  /** The last begins first, as people look at what was asked for last. */
  readonly #waiting: Job[] = [];
  readonly #desks = new Set<Desk>();
  readonly #owners = new WeakSet<Page>();
  /** By what was ordered. */
  readonly #kept = new Map<string, Promise<DrawnPicture | undefined>>();

  #startMs = FIRST_START_MS;

  readonly #parts: DrawingRoomParts;

  constructor(parts: DrawingRoomParts) {
    this.#parts = parts;
  }

  /**
   * Undefined for what can't be drawn, or takes too long. The picture is kept for others who ask
   * for the same.
   */
  draw(order: DrawingOrder): Promise<DrawnPicture | undefined> {
    const key = createHash("sha256").update(JSON.stringify(order)).digest("base64");
    const known = this.#kept.get(key);
    const picture = known ?? this.drawOnce(order);
    if (!known) {
      const forget = () => this.#kept.delete(key);
      void picture.then((drawn) => drawn ?? setTimeout(forget, FAILURE_KEPT_MS).unref());
    }
    putLast(this.#kept, key, picture, MOST_KEPT);
    return picture;
  }

  /** For whoever keeps the picture. */
  drawOnce(order: Order): Promise<DrawnPicture | undefined> {
    return new Promise((settle) => {
      this.#waiting.push({ order, settle });
      this.#handOut();
    });
  }

  #handOut(): void {
    for (const desk of this.#desks) {
      const job = desk.giveJob && this.#waiting.pop();
      if (!job) continue;
      desk.job = job;
      desk.giveJob?.(asResponse(job.order));
      desk.giveJob = undefined;
      clearTimeout(desk.timer);
      desk.timer = setTimeout(() => this.#leaveBehind(desk), SLOW_MS);
    }
    if (this.#desks.size === 0) this.#openDesk();
  }

  /** What waits behind a slow drawing is drawn elsewhere. */
  #leaveBehind(desk: Desk): void {
    desk.timer = setTimeout(() => desk.view?.end("slow"), PATIENCE_MS);
    this.#openDesk();
  }

  #openDesk(): void {
    const isComing = [...this.#desks].some(({ hasStarted }) => !hasStarted);
    if (this.#waiting.length === 0 || isComing || this.#desks.size === MOST_DESKS) return;
    const windows = this.#parts.windows.all();
    const owner = (windows.find((window) => window.isVisible()) ?? windows[0])?.page;
    if (!owner) {
      this.#giveUpWaiting();
      return;
    }
    this.#closeWithOwner(owner);
    const desk: Desk = {
      owner,
      view: undefined,
      giveJob: undefined,
      job: undefined,
      hasStarted: false,
      timer: undefined,
    };
    this.#desks.add(desk);
    const host = `${randomUUID()}.${ARTIFACT_SITE}`;
    desk.view = this.#parts.views.create({
      owner,
      host,
      background: "transparent",
      content: "viewer",
      escape: "taken",
      answer: (request) => this.#answer(desk, request),
    });
    desk.view.onGone((reason) => {
      console.warn(`[Orvane Main] a drawing was given up: ${reason}`);
      this.#close(desk);
      // No other would come further.
      if (!desk.hasStarted) this.#giveUpWaiting();
      this.#handOut();
    });
    desk.timer = setTimeout(() => this.#startAgain(desk), this.#startMs);
    void desk.view.load("/sandbox/drawing.html");
  }

  #startAgain(desk: Desk): void {
    this.#close(desk);
    const isLast = this.#startMs >= LAST_START_MS;
    this.#startMs = isLast ? FIRST_START_MS : this.#startMs * 2;
    if (isLast) this.#giveUpWaiting();
    this.#openDesk();
  }

  async #answer(desk: Desk, request: HostRequest): Promise<HostResponse> {
    const { pathname, searchParams } = new URL(request.url);
    if (pathname === "/picture") {
      const { job } = desk;
      desk.job = undefined;
      const [width, height] = [searchParams.get("width"), searchParams.get("height")].map(Number);
      const isDrawn = request.body && width && height;
      const fillsRoom = searchParams.has("fills");
      job?.settle(isDrawn ? { bytes: request.body, width, height, fillsRoom } : undefined);
      return nothing;
    }
    if (pathname !== "/drawing") return this.#parts.viewerFile(request.url);
    desk.hasStarted = true;
    this.#startMs = FIRST_START_MS;
    clearTimeout(desk.timer);
    desk.timer = setTimeout(() => this.#close(desk), IDLE_MS).unref();
    return new Promise((resolve) => {
      desk.giveJob = resolve;
      this.#handOut();
    });
  }

  #close(desk: Desk): void {
    if (!this.#desks.delete(desk)) return;
    clearTimeout(desk.timer);
    desk.giveJob?.(nothing);
    desk.job?.settle(undefined);
    desk.view?.close();
  }

  /** Its frames are gone then, and what they were drawing begins anew in another window. */
  #closeWithOwner(owner: Page): void {
    if (this.#owners.has(owner)) return;
    this.#owners.add(owner);
    const leave = () => {
      for (const desk of [...this.#desks].filter((each) => each.owner === owner)) {
        if (desk.job) this.#waiting.push(desk.job);
        desk.job = undefined;
        this.#close(desk);
      }
      if (this.#waiting.length > 0) this.#handOut();
    };
    owner.onDestroyed(leave);
    owner.onNewDocument(leave);
  }

  #giveUpWaiting(): void {
    for (const { settle } of this.#waiting.splice(0)) settle(undefined);
  }
}

function asResponse(order: Order): HostResponse {
  if ("original" in order) {
    const headers = [[COPY_WIDTH_HEADER, String(order.mostWidth)]] as const;
    return { status: 200, headers, body: order.original };
  }
  const headers = [["Content-Type", "application/json"]] as const;
  return { status: 200, headers, body: new TextEncoder().encode(JSON.stringify(order)) };
}
