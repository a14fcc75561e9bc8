// Two ways to sort files: by what their icon and label show, and by how they are
// previewed. They differ on purpose: a table file looks like a sheet and opens as text.

import {
  type OfficeFormat,
  officeEndings,
  officeFormatOfEnding,
} from "@orvane/protocol/office-endings";
import type { ArtifactKind, AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import {
  addressExtension,
  candidateExtensions,
  codeNamed,
  fileExtension,
  isSvgFile,
} from "./names.ts";

/**
 * These lists are split at single spaces, so a doubled space would add an empty ending. Both the
 * preview map and the chip rules draw on them.
 */
const data = "json jsonl ndjson yaml yml toml xml";
const source =
  "css scss less ini conf env sql sh bash zsh fish ps1 js jsx ts tsx mjs cjs py rb go rs java kt kts c h cpp cc hpp cs php swift r lua pl dart scala ex exs vue svelte gradle proto graphql gql tf diff patch";
const models = "glb gltf stl obj";
const films = "mp4 m4v webm mov mkv";
const sounds = "mp3 wav m4a aac ogg oga flac opus";
const pictures = "png jpg jpeg gif webp bmp avif svg";

/**
 * Turned round into one entry for each ending, such as "mp4" to "video". If an ending stood in two
 * lists, the later kind would win.
 */
const previewKinds = new Map(
  Object.entries({
    image: pictures,
    pdf: "pdf",
    office: Object.values(officeEndings).flat().join(" "),
    model3d: models,
    video: films,
    audio: sounds,
    text: `txt md markdown log csv tsv html htm ${data} ${source}`,
  } satisfies Partial<Record<ArtifactKind, string>>).flatMap(([kind, extensions]) =>
    extensions.split(" ").map((extension) => [extension, kind as ArtifactKind] as const),
  ),
);

type KindFacts = Pick<AttachmentOpenRequest, "name" | "url" | "kind" | "mimeType">;

/** How a file is previewed. Its type counts only where no ending says anything. */
export function artifactKindOf(file: KindFacts): ArtifactKind {
  // The first candidate that the map knows decides, even against the `kind` that came with the
  // file.
  const extensions = candidateExtensions(file);
  for (const extension of extensions) {
    const kind = previewKinds.get(extension);
    if (kind) return kind;
  }
  if (codeNamed(file.name)) return "text";
  // An ending that nothing here knows still rules out the type: with video/mp4 and no `kind`, such
  // a file gives "none".
  if (file.kind || extensions.some(Boolean)) return file.kind ?? "none";
  // The part before the slash is itself the name of a kind: "image/png" gives "image", while
  // "application/pdf" or no type at all gives "none".
  return (/^(image|video|audio)\//.exec(file.mimeType ?? "")?.[1] ?? "none") as ArtifactKind;
}

/** Telephones, cameras and scanners write these, and no page can draw them. */
const undrawnPictures = new Set("heic heif tif tiff dng cr2 nef arw psd jp2 jxl".split(" "));

/**
 * One such ending among the candidates is enough to say no.
 */
export const canBeDrawn = (file: Pick<KindFacts, "name" | "url">): boolean =>
  !candidateExtensions(file).some((extension) => undrawnPictures.has(extension));

/** Pictures are shown among the messages. Drawings made of shapes open as files. */
export function isPicture(file: KindFacts): boolean {
  // Has to come before the look at the type, or a "heic" file sent as image/heic would pass as a
  // picture.
  if (isSvgFile(file) || !canBeDrawn(file)) return false;
  return artifactKindOf(file) === "image" || Boolean(file.mimeType?.startsWith("image/"));
}

/**
 * Goes by endings alone and answers null when no candidate belongs to an office format.
 */
export function officeFormatOf(file: Pick<KindFacts, "name" | "url">): OfficeFormat | null {
  for (const extension of candidateExtensions(file)) {
    const format = officeFormatOfEnding(extension);
    if (format) return format;
  }
  return null;
}

interface ChipRule {
  readonly extensions: string;
  readonly mime?: RegExp;
  /** Stands where the file has no ending. */
  readonly label?: string;
}

/**
 * The order matters, because the first rule that fits is taken. "sheet" and "web" stand before
 * "text", whose pattern also fits text/csv and text/html. "code" stands before it too, so a "json"
 * file sent as text/plain remains code.
 */
const chipRules = {
  pdf: { extensions: "pdf", mime: /^application\/pdf$/, label: "PDF" },
  doc: {
    extensions: `${officeEndings.docx.join(" ")} rtf odt pages`,
    mime: /wordprocessingml|^application\/msword$/,
  },
  sheet: {
    extensions: `${officeEndings.xlsx.join(" ")} csv tsv ods numbers`,
    mime: /spreadsheetml|^text\/csv$/,
  },
  slides: { extensions: `${officeEndings.pptx.join(" ")} key odp`, mime: /presentationml/ },
  web: { extensions: "html htm", mime: /^text\/html$/, label: "HTML" },
  code: { extensions: `${data} ${source}` },
  text: { extensions: "txt md markdown log", mime: /^text\//, label: "TXT" },
  model: { extensions: `${models} ply 3mf` },
  audio: { extensions: sounds, mime: /^audio\// },
  video: { extensions: films, mime: /^video\// },
  image: { extensions: `${pictures} heic`, mime: /^image\// },
  archive: {
    extensions: "zip tar gz tgz bz2 xz 7z rar dmg iso",
    mime: /zip|compressed|tar/,
  },
} satisfies Record<string, ChipRule>;

/**
 * Grows with the keys of the rules; "file" is for what no rule fits.
 */
export type ChipKind = keyof typeof chipRules | "file";

/**
 * Keeps the order of the rules and builds the sets once, when the module loads.
 */
const rules = Object.entries(chipRules).map(([kind, { extensions, ...rule }]) => ({
  kind: kind as ChipKind,
  extensions: new Set(extensions.split(" ")),
  ...(rule as Omit<ChipRule, "extensions">),
}));

const tiles: Partial<Record<ChipKind, string>> = {
  pdf: "bg-destructive-soft text-destructive",
  doc: "bg-primary-soft text-link",
  sheet: "bg-success-soft text-success",
  slides: "bg-warning-soft text-warning",
};

export interface FileTypeInfo {
  readonly iconKind: ChipKind;
  readonly tileClass: string;
  readonly extLabel: string;
}

/**
 * Ending and type are tried together on each rule, so the type of an earlier rule beats the ending
 * of a later one: a "json" file sent as text/csv becomes a sheet, though its label still reads
 * "JSON". With no ending, text/plain is labelled "TXT" by its rule, and image/png "FILE", since
 * the image rule has no label.
 */
export function fileTypeInfo(name: string, url = "", mimeType = ""): FileTypeInfo {
  const extension = fileExtension(name) || addressExtension(url);
  const mime = mimeType.toLowerCase();
  const rule = rules.find(
    ({ extensions, mime: known }) => extensions.has(extension) || known?.test(mime),
  );
  const iconKind = rule?.kind ?? "file";
  return {
    iconKind,
    tileClass: tiles[iconKind] ?? "bg-card text-foreground dark:bg-accent",
    extLabel: iconKind === "pdf" ? "PDF" : extension.toUpperCase() || (rule?.label ?? "FILE"),
  };
}
