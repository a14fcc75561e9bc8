// Plays the EMF+ records of an enhanced metafile, and reports those that it can't draw.

import {
  type Affine,
  identity,
  multiply,
  rotation,
  scaling,
  translation,
} from "../../canvas/affine.ts";
import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { radians } from "../../radians.ts";
import type { DeviceContext } from "../device-context.ts";
import { PlusDrawing } from "./plus-drawing.ts";
import { PIXEL_UNIT, PlusImages, type PlusPlacement } from "./plus-images.ts";
import { argbColor } from "./plus-objects.ts";
import type { PlusPictures } from "./plus-pictures.ts";
import {
  cursorOn,
  emfPlusRecords,
  type PlusRecord,
  PlusRecordType,
  plusName,
} from "./plus-records.ts";

const T = PlusRecordType;
const SOURCE_COPY = 1;

export class EmfPlusPlayer {
  /** The records of the plain metafile count until the next EMF+ record. */
  gdiAllowed = false;
  /** Something could not be drawn. */
  drawFailed = false;
  readonly #dc: DeviceContext;
  readonly #images: PlusImages;
  readonly #drawing: PlusDrawing;
  /**
   * Replaced as a whole by #set or by what the drawing returns, and not changed in place, so a
   * placement handed out earlier keeps its values.
   */
  #placement: PlusPlacement = {
    world: identity,
    pageUnit: PIXEL_UNIT,
    pageScale: 1,
    replaces: false,
  };

  constructor(dc: DeviceContext, pictures: PlusPictures) {
    this.#dc = dc;
    this.#images = new PlusImages(dc);
    this.#drawing = new PlusDrawing(dc, this.#images, pictures);
  }

  playComment(view: DataView, start: number, end: number): void {
    const { unsupported } = this.#dc;
    for (const record of emfPlusRecords(view, start, end, unsupported)) {
      // Each EMF+ record takes back what GET_DC allowed. It stays allowed after the comment only
      // if GET_DC was its last record.
      this.gdiAllowed = false;
      const continues = record.type === T.OBJECT && (record.flags & 0x8000) !== 0;
      // Pieces of one object must follow each other. Anything but an object record with flag
      // 0x8000 breaks the run, so what is pending is given up before the record is played.
      if (!continues) this.#images.abandonPending();
      const messages = unsupported.size;
      try {
        this.play(record);
      } catch (error) {
        // Going over an image limit has to end the playback, so this error is passed on. Others
        // cost just the one record: the next is found by its size, however far this one was read.
        if (isOoxmlDecodedImageLimitError(error)) throw error;
        unsupported.add(`${plusName(record.type)} (malformed)`);
      }
      // The set grows only by messages that are new to it, so comparing sizes shows whether this
      // record reported something, be it by an error or by itself.
      if (unsupported.size > messages) this.drawFailed = true;
    }
  }

  play(record: PlusRecord): void {
    const { type, flags, data } = record;
    // The drawing is asked first. A placement in return means that it dealt with the record, and
    // counts from now on; without one the switch below takes over.
    const placement = this.#drawing.play(record, this.#placement);
    if (placement) {
      this.#placement = placement;
      return;
    }
    const parameters = cursorOn(data);
    switch (type) {
      // Passed over without a message, so that these do not mark the drawing as failed.
      case T.HEADER:
      case T.EOF:
      case T.COMMENT:
      case T.SET_ANTI_ALIAS_MODE:
      case T.SET_TEXT_RENDERING_HINT:
      case T.SET_TEXT_CONTRAST:
      case T.SET_INTERPOLATION_MODE:
      case T.SET_PIXEL_OFFSET_MODE:
      case T.SET_COMPOSITING_QUALITY:
        return;
      case T.SET_COMPOSITING_MODE:
        this.#set({ replaces: (flags & 0xff) === SOURCE_COPY });
        return;
      case T.GET_DC:
        this.gdiAllowed = true;
        return;
      case T.OBJECT:
        this.#images.define(flags, data, (...object) => this.#drawing.define(...object));
        return;
      case T.CLEAR:
        this.#clear(parameters.u32());
        return;
      case T.RESTORE:
        // The drawing brings back what was saved, and leaves only the others to us.
        this.#dc.unsupported.add("EMF+ Restore of an unsaved graphics state");
        return;
      case T.SET_WORLD_TRANSFORM:
        this.#set({ world: parameters.transform() });
        return;
      case T.RESET_WORLD_TRANSFORM:
        this.#set({ world: identity });
        return;
      case T.MULTIPLY_WORLD_TRANSFORM:
        this.#transform(parameters.transform(), flags);
        return;
      case T.TRANSLATE_WORLD_TRANSFORM:
        // Arguments are evaluated from left to right, so the horizontal offset is read first, as
        // it is stored.
        this.#transform(translation(parameters.f32(), parameters.f32()), flags);
        return;
      case T.SCALE_WORLD_TRANSFORM:
        this.#transform(scaling(parameters.f32(), parameters.f32()), flags);
        return;
      case T.ROTATE_WORLD_TRANSFORM:
        this.#transform(rotation(radians(parameters.f32())), flags);
        return;
      case T.SET_PAGE_TRANSFORM:
        // The unit is in the low byte of the flags, the scale in the data.
        this.#set({ pageUnit: flags & 0xff, pageScale: parameters.f32() });
        return;
      default:
        // The message also makes playComment set drawFailed.
        this.#dc.unsupported.add(plusName(type));
    }
  }

  #set(change: Partial<PlusPlacement>): void {
    this.#placement = { ...this.#placement, ...change };
  }

  #transform(change: Affine, flags: number): void {
    const { world } = this.#placement;
    const isAfterwards = (flags & 0x2000) !== 0;
    // The right-hand matrix acts first. With a world that doubles and a change that moves by 10,
    // the point 0 lands at 20 without the flag, and at 10 with it.
    this.#set({ world: isAfterwards ? multiply(change, world) : multiply(world, change) });
  }

  #clear(color: number): void {
    const { ctx, width, height } = this.#dc;
    this.#dc.paintBudget.clear();
    // Wiping comes first, as a translucent colour would otherwise mix with what was there. The top
    // byte is the opacity: at 0 the canvas is left empty and does not count as drawn on.
    ctx.clearRect(0, 0, width, height);
    if (color >>> 24 === 0) return;
    ctx.fillStyle = argbColor(color);
    ctx.fillRect(0, 0, width, height);
    this.#dc.drew = true;
  }
}
