// Files beside drafts, on their way to a service. Whatever cuts one short, it goes on by itself from
// what waits on this disk. Pages know it by one name all along, and so does the service: it may be
// told of a file twice. Services from before give names of their own.

import { randomUUID } from "node:crypto";
import type { CoreResult } from "@orvane/protocol/core-protocol";
import type { StagedAttachment } from "@orvane/protocol/records/drafts";
import { CoreFailureError } from "../failure.ts";
import { type Arguments, record, text } from "../input.ts";
import { type SentFiles, toldFile } from "./sent-files.ts";
import type { WaitingFiles } from "./waiting-files.ts";

type Staged = readonly StagedAttachment[];

export interface FileService {
  isConnected(): boolean;
  /** Undefined when it doesn't hear of it. */
  command(name: string, args: Arguments, context?: string): Promise<string | undefined>;
  /** Asks for the draft: its list of files then comes to `settle`. */
  look(place: Arguments): Promise<void>;
  /** Pages are to ask for the draft again. */
  changed(streamId: string): void;
  /** The service has all of it. */
  arrived(file: StagedAttachment, source: Arguments): void;
}

export class DraftFiles {
  /** Those whose bytes are on their way, or have left: the service says next whether it has them. */
  readonly #underWay = new Map<string, "sending" | "sent">();
  /** The names that pages know, by those of the service. */
  readonly #ownNames = new Map<string, string>();
  #isGoingOn = false;

  readonly #waiting: WaitingFiles;
  readonly #files: SentFiles;
  readonly #service: FileService;

  constructor(waiting: WaitingFiles, files: SentFiles, service: FileService) {
    this.#waiting = waiting;
    this.#files = files;
    this.#service = service;
  }

  /** Gives the service's answer, or without one the files as they wait for it. */
  async stage(context: string, args: Arguments): Promise<string | Staged | undefined> {
    const sources = (Array.isArray(args.files) ? args.files : []).map(
      (source): Arguments => ({ ...record(source), localId: randomUUID() }),
    );
    let kept: Staged | undefined;
    let trouble: unknown;
    try {
      kept = this.#waiting.keep(args, sources);
    } catch (error) {
      if (error instanceof CoreFailureError) throw error;
      // A full disk keeps no file from its service.
      trouble = error;
    }
    const answer = await this.#tell(args, sources, context);
    if (answer === undefined) {
      if (trouble) throw trouble;
      if (!kept) return undefined;
      this.#service.changed(text(args, "convStreamId"));
      // The service may have come back meanwhile.
      void this.goOn();
      return kept;
    }
    const result = JSON.parse(answer) as CoreResult<Staged>;
    if (!result.ok) {
      for (const { localId } of sources) this.#waiting.drop(String(localId));
      return answer;
    }
    const wanted = await this.#noteTold(args, sources, result.data, kept !== undefined);
    this.#sendAll(args, wanted).catch((error) =>
      console.warn("[Core] files could not be sent:", error),
    );
    const data = result.data.map((file, index) => ({
      ...file,
      local_id: sources[index]?.localId ?? file.local_id,
    }));
    return JSON.stringify({ ...result, data });
  }

  #tell(args: Arguments, sources: readonly Arguments[], context?: string) {
    const files = sources.map((source) => toldFile(source, String(source.localId)));
    return this.#service.command("conv.stageAttachment", { ...args, files }, context);
  }

  /** Gives those that nobody has taken out meanwhile. */
  async #noteTold(
    { workspaceId, convStreamId }: Arguments,
    sources: readonly Arguments[],
    staged: Staged,
    areKept: boolean,
  ): Promise<readonly Arguments[]> {
    const wanted: Arguments[] = [];
    for (const [index, { local_id: name }] of staged.entries()) {
      const source = sources[index];
      const localId = String(source?.localId);
      if (!source) continue;
      if (name !== localId) this.#ownNames.set(name, localId);
      if (!areKept || this.#waiting.noteTold(localId, name)) wanted.push(source);
      else await this.#cancel({ workspaceId, convStreamId, localId: name });
    }
    return wanted;
  }

  #cancel(file: Arguments) {
    return this.#service.command("conv.cancelStagedAttachment", file);
  }

  /** One after the other, as the service waits for them. */
  async #sendAll(args: Arguments, sources: readonly Arguments[]): Promise<void> {
    const localIds = sources.map(({ localId }) => String(localId));
    for (const localId of localIds) this.#underWay.set(localId, "sending");
    for (const [index, source] of sources.entries()) {
      if (await this.#send(args, source)) continue;
      for (const localId of localIds.slice(index)) this.#underWay.delete(localId);
      return this.goOn();
    }
  }

  /** False when the line broke. The application may have ended as well, and its store with it. */
  async #send(args: Arguments, source: Arguments): Promise<boolean> {
    const localId = String(source.localId);
    const sent = await this.#files.send(source, localId, args.convStreamId);
    if (sent === "lost" || !this.#service.isConnected()) return false;
    if (sent === "refused") this.#fail(localId, args);
    else {
      this.#underWay.set(localId, "sent");
      await this.#service.look(args);
    }
    return true;
  }

  /** Its person can have it tried again, or take it out. */
  #fail(localId: string, args: Arguments): void {
    this.#underWay.delete(localId);
    this.#waiting.mark(localId, "failed");
    this.#service.changed(text(args, "convStreamId"));
  }

  /** Whatever was sent last may not have arrived. */
  reconnected(): void {
    for (const [localId, state] of this.#underWay)
      if (state === "sent") this.#underWay.delete(localId);
    void this.goOn();
  }

  /** Sends what waits and isn't on its way, in its order. */
  async goOn(): Promise<void> {
    if (this.#isGoingOn) return;
    this.#isGoingOn = true;
    try {
      while (this.#service.isConnected()) {
        const next = this.#waiting.coming.find((localId) => !this.#underWay.has(localId));
        if (next === undefined) return;
        await this.#sendAgain(next);
      }
    } catch (error) {
      console.warn("[Core] files could not be sent on:", error);
    } finally {
      this.#isGoingOn = false;
    }
  }

  async #sendAgain(localId: string): Promise<void> {
    const before = this.#waiting.find(localId);
    // It may have arrived, or have been sent or taken out elsewhere.
    if (before?.serviceName) await this.#service.look(before.args);
    const file = this.#waiting.find(localId);
    if (!file) return;
    const { args, source, serviceName } = file;
    const { workspaceId, convStreamId } = args;
    if (serviceName !== null && serviceName !== localId)
      await this.#cancel({ workspaceId, convStreamId, localId: serviceName });
    const answer = await this.#tell(args, [source]);
    if (answer === undefined) return;
    const result = JSON.parse(answer) as CoreResult<Staged>;
    if (result.ok) {
      await this.#sendAll(args, await this.#noteTold(args, [source], result.data, true));
      return;
    }
    this.#fail(localId, args);
    if (result.error.category === "not_found") this.#waiting.drop(localId);
  }

  /** Those that the service knows of by now. What it lists later says what has become of them. */
  toldIn(streamId: string): ReadonlyMap<string, string> {
    return this.#waiting.toldIn(streamId);
  }

  settle(told: ReadonlyMap<string, string>, staged: Staged): void {
    for (const [name, localId] of told)
      try {
        this.#settle(
          localId,
          staged.find(({ local_id }) => local_id === name),
        );
      } catch (error) {
        // On a full disk it is asked for again at the next start.
        console.warn("[Core] a file that has arrived is still kept:", error);
      }
  }

  #settle(localId: string, file: StagedAttachment | undefined): void {
    const isOver = !file || file.attachment_id !== undefined;
    const hasFailed = file?.status === "failed" && this.#underWay.get(localId) === "sent";
    const waiting = isOver || hasFailed ? this.#waiting.find(localId) : undefined;
    if (!waiting) return;
    if (hasFailed) this.#fail(localId, waiting.args);
    else this.#waiting.drop(localId);
    this.#underWay.delete(localId);
    if (file?.attachment_id) this.#service.arrived(file, waiting.source);
  }

  /** The service has news of a draft, which nobody may have open. */
  heardOf(streamId: string): void {
    for (const localId of this.#waiting.toldIn(streamId).values())
      if (this.#underWay.get(localId) === "sent") {
        const { args = {} } = this.#waiting.find(localId) ?? {};
        void this.#service.look(args);
        return;
      }
  }

  /** What the service lists, and what it doesn't have yet. */
  listed(streamId: string, staged: Staged): Staged {
    const told = this.#waiting.toldIn(streamId);
    const waiting = this.#waiting.of(streamId);
    const own = staged.map((file) => {
      const { local_id: name } = file;
      const local_id = told.get(name) ?? this.#ownNames.get(name) ?? name;
      const before = waiting.find((one) => one.local_id === local_id);
      return before && !file.attachment_id ? before : { ...file, local_id };
    });
    const names = new Set(own.map(({ local_id }) => local_id));
    return [...own, ...waiting.filter(({ local_id }) => !names.has(local_id))];
  }

  retry(localId: string): boolean {
    const file = this.#waiting.find(localId);
    if (!file) return false;
    this.#waiting.mark(localId, "uploading");
    this.#service.changed(text(file.args, "convStreamId"));
    void this.goOn();
    return true;
  }

  /** Gives the service's name for it, or undefined for one that only waited here. */
  drop(localId: string): string | undefined {
    const file = this.#waiting.find(localId);
    if (file) this.#waiting.drop(localId);
    if (file) return file.serviceName ?? undefined;
    for (const [name, own] of this.#ownNames) if (own === localId) return name;
    return localId;
  }

  dropAbout(placeId: string): void {
    this.#waiting.dropAbout(placeId);
  }
}
