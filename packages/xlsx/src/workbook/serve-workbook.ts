// What every worker does that reads workbooks, whatever format they are stored in: it
// opens one file, hands out its sheets in pieces, and its pictures by name.

import { readResourceUsage } from "@orvane/core/errors/resource-limit-record";
import type { PullIdentity } from "@orvane/core/worker/pull-protocol";
import type { PullDriver } from "@orvane/core/worker/pull-session-host";
import { PullSessions } from "@orvane/core/worker/pull-sessions";
import type { ResourcePolicy } from "@orvane/core/worker/resource-policy";
import { ownBuffer, serveDocument } from "@orvane/core/worker/serve-document";
import type { WorksheetLimits } from "@orvane/core/worker/worksheet-policy";

/** An opened workbook. Its records are UTF-8 JSON. */
export interface SheetArchive {
  /**
   * Called before parse() and before a cursor is opened. The limits arrive as plain numbers and
   * are turned into bigint for this call.
   */
  set_worksheet_limits(
    maxRows: bigint,
    maxCells: bigint,
    maxOwnedUtf8Bytes: bigint,
    maxJsonBytes: bigint,
  ): void;
  parse(): Uint8Array;
  open_sheet_cursor(sheetIndex: number, sheetName: string): void;
  /**
   * The literal type fixes the size of a step: callers can ask for 128 rows and nothing else.
   */
  pull_sheet_cursor(rows: 128): Uint8Array;
  /**
   * Asked after a pull, and again when that pull is acknowledged.
   */
  sheet_cursor_pull_finished(): boolean;
  acknowledge_sheet_cursor_terminal(): void;
  cancel_sheet_cursor(): void;
  close_sheet_cursor(): void;
  extract_image(path: string): Uint8Array;
  /**
   * An archive may lack this; its sessions then report no usage.
   */
  sheet_cursor_resource_usage?(): Uint8Array;
}

export type WorkbookCalls = {
  parse(input: {
    readonly file: ArrayBuffer;
    readonly resourcePolicy: ResourcePolicy;
    readonly worksheetLimits: WorksheetLimits;
  }): ArrayBuffer;
  /** Begins a pull session; its chunks are the units of the sheet. */
  openSheet(sheet: { readonly index: number; readonly name: string }): PullIdentity;
  extractImage(path: string): ArrayBuffer;
};

interface OpenFile {
  readonly archive: SheetArchive;
  readonly sessions: PullSessions;
}

/**
 * Keeps the opened archive and its pull sessions between calls. parse() has to come first: until
 * then, opening a sheet, taking a picture or answering a pull command throws "Workbook not
 * loaded".
 */
export function serveWorkbook(
  open: (bytes: Uint8Array, limits: ResourcePolicy) => SheetArchive,
): void {
  // A later parse() replaces both archive and sessions together, so sessions are not carried over
  // to another file.
  let file: OpenFile | undefined;
  const loaded = () => {
    if (!file) throw new Error("Workbook not loaded");
    return file;
  };

  serveDocument<WorkbookCalls>(
    {
      parse({ file: bytes, resourcePolicy, worksheetLimits }) {
        const archive = open(new Uint8Array(bytes), resourcePolicy);
        const { maxRows, maxCells, maxOwnedUtf8Bytes, maxJsonBytes } = worksheetLimits;
        archive.set_worksheet_limits(
          BigInt(maxRows),
          BigInt(maxCells),
          BigInt(maxOwnedUtf8Bytes),
          BigInt(maxJsonBytes),
        );
        file = { archive, sessions: new PullSessions(resourcePolicy.internalLimitScale) };
        return ownBuffer(archive.parse());
      },
      openSheet({ index, name }) {
        const { archive, sessions } = loaded();
        // The cursor is opened before the session begins, because the driver names no sheet: it
        // pulls from whatever cursor the archive has open.
        archive.open_sheet_cursor(index, name);
        return sessions.begin(() => sheetDriver(archive));
      },
      extractImage: (path) => ownBuffer(loaded().archive.extract_image(path)),
    },
    (command) => loaded().sessions.answer(command),
  );
}

/**
 * Translates the steps of a pull session into calls on the archive's cursor. It holds no state of
 * its own.
 */
function sheetDriver(archive: SheetArchive): PullDriver {
  return {
    pull() {
      const unit = archive.pull_sheet_cursor(128);
      // The flag is read after the pull, so it speaks of the unit just taken.
      return { payload: ownBuffer(unit), done: archive.sheet_cursor_pull_finished() };
    },
    acknowledge() {
      // Units before the last need no word to the archive; only the end of the cursor is
      // acknowledged.
      if (archive.sheet_cursor_pull_finished()) archive.acknowledge_sheet_cursor_terminal();
    },
    cancel: () => archive.cancel_sheet_cursor(),
    close: () => archive.close_sheet_cursor(),
    resourceUsage: () => {
      const usage = archive.sheet_cursor_resource_usage?.();
      // Without a usage record the result stays undefined and nothing is decoded.
      return usage && readResourceUsage(usage);
    },
  };
}
