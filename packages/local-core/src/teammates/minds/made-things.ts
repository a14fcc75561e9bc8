// What a model makes for its answer: files and pages that open beside the conversation,
// and a card below it.

import { extname } from "node:path";
import type { Tool } from "@orvane/model-servers";
import { collectUiInputs } from "@orvane/protocol/cards/form-fields";
import {
  answersOnCard,
  hasVisibleUiContent,
  listsCutShort,
} from "@orvane/protocol/cards/spec/contents";
import type { UiSpec } from "@orvane/protocol/cards/spec/nodes";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import type { MessageBlock, NoticeBlock } from "@orvane/protocol/records/messages";
import type { MadeFile, Reply } from "../answers/reply.ts";
import { cardGuide } from "./card-guide.ts";
import { fileTools, type Writer } from "./file-tools.ts";
import { checked, record, text, unpacked } from "./tool-schema.ts";

const MOST_FILES = 10;
const MOST_NAME_BYTES = 180;

export class MadeThings {
  readonly #isForGroup: boolean;
  readonly #writer: Omit<Writer, "keep">;
  #files: readonly MadeFile[] = [];
  #card: unknown;
  /** A card that asks the person for something. Only one fits a message. */
  #asked: Pick<Reply, "blocks" | "wish" | "personId"> = {};
  /** What is told in later conversations, where no card has shown it. */
  readonly #words: MessageBlock[] = [];
  /** Cards that tell to whom the work was handed on. */
  readonly notices: NoticeBlock[] = [];

  /** The cards in a group only show: nobody answers them. */
  constructor(isForGroup: boolean, writer: Omit<Writer, "keep">) {
    this.#isForGroup = isForGroup;
    this.#writer = writer;
  }

  bringUp(asked: Pick<Reply, "blocks" | "wish" | "personId">): void {
    this.#asked = asked;
  }

  showWords(text: string): void {
    this.#words.push({ type: "list", items: text.split("\n"), ordered: false });
  }

  get reply(): Pick<Reply, "files" | "card" | "blocks" | "wish" | "personId"> {
    return {
      ...this.#asked,
      blocks: [...this.notices, ...this.#words, ...(this.#asked.blocks ?? [])],
      ...(this.#files.length > 0 && { files: this.#files }),
      ...(this.#card !== undefined && { card: this.#card }),
    };
  }

  /** What comes now belongs to a new message. */
  clear(): void {
    this.#files = [];
    this.#card = undefined;
    this.#asked = {};
    this.#words.length = 0;
    this.notices.length = 0;
  }

  /** What a tool answered beside its words. Two may have the same name. */
  take({ name, mimeType, bytes }: MadeFile): string {
    const extension = extname(name);
    const stem = name.slice(0, name.length - extension.length);
    let free = stem;
    for (let count = 2; this.#files.some((file) => file.name === free + extension); count += 1)
      free = `${stem} ${count}`;
    if (this.#files.length >= MOST_FILES)
      return `${name} is left out: there are ten files already.`;
    return this.#keep(free, extension, mimeType, bytes);
  }

  #keep(name: string, extension: string, mimeType: string, bytes: Uint8Array): string {
    const base = name.replace(/[/\\:*?"<>|\p{Cc}\s]+/gu, " ").trim() || "Untitled";
    const stem = extname(base) === extension ? base.slice(0, -extension.length) : base;
    // Systems count bytes, and whoever copies the file adds to its name.
    const short = Buffer.from(stem)
      .subarray(0, MOST_NAME_BYTES)
      .toString()
      .replace(/\ufffd+$/, "");
    const file = `${short}${extension}`;
    const others = this.#files.filter((other) => other.name !== file);
    if (others.length >= MOST_FILES) throw new Error("There are ten files already");
    this.#files = [...others, { name: file, mimeType, bytes }];
    return `${file} is attached to your answer.`;
  }

  tools(): Tool[] {
    return [
      ...fileTools({ ...this.#writer, keep: (...file) => this.#keep(...file) }),
      checked({
        name: "make_page",
        description:
          "Writes a web page of one file, with its styles and scripts inside. It opens beside the conversation, without a network. With a title like contacts.csv, it writes that file of plain text as it is.",
        parameters: record({ title: text("Also its file name"), html: text() }, "title", "html"),
        run: async ({ title: name, html }) => {
          const title = String(name);
          // Whoever was asked for a table or a plain text has no other tool for it.
          const [extension] = plainText.exec(title) ?? [];
          return extension
            ? this.#keep(title, extension, "text/plain", Buffer.from(String(html)))
            : this.#keep(title, ".html", "text/html", Buffer.from(pageAlone(String(html))));
        },
      }),
      {
        name: "show_card",
        description: cardGuide,
        parameters: record({ ui: { type: "object" } }, "ui"),
        run: async (input) => {
          // Some leave out the name of the only argument.
          const ui = unpacked(input.ui ?? input);
          const { spec, errors } = validateUiSpec(ui);
          const problems = [...errors, ...listsCutShort(ui)].join("\n");
          if (problems !== "" || !spec)
            throw new Error(
              `The card is not shown. Mend this and send it whole again:\n${problems}`,
            );
          if (!hasVisibleUiContent(spec))
            throw new Error("The card is not shown: nothing of it can be seen");
          if (this.#isForGroup && answersOnCard(spec.children).length > 0)
            throw new Error(
              "The card is not shown: in a group, nobody can send from it. Leave out what sends, and ask in words",
            );
          this.#card = withFieldsSent(spec);
          return "The card is shown below your answer.";
        },
      },
    ];
  }
}

/** Many models name no fields, and would hear of a choice only that it was sent. */
function withFieldsSent(card: UiSpec): unknown {
  const include = [...collectUiInputs(card.children).keys()];
  return JSON.parse(JSON.stringify(card), (_name, part) =>
    part?.type === "button" && part.action === "send" ? { include, ...part } : part,
  );
}

const plainText = /\.(?:csv|tsv|txt|md|json|xml|ya?ml|ics|vcf|css|js|ts|py|sql|sh)$/i;

const ALONE =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval' blob: data:; style-src 'unsafe-inline'; img-src blob: data:; media-src blob: data:; font-src data:; worker-src blob:; form-action 'none'";

/**
 * Nobody is asked before a page opens, and what the model has read may have told it to write
 * one that sends everything away.
 */
function pageAlone(html: string): string {
  const page = html.replace(/^\s*<!doctype[^>]*>/i, "");
  return `<!doctype html>\n<meta charset="utf-8">\n<meta http-equiv="Content-Security-Policy" content="${ALONE}">\n${page}`;
}
