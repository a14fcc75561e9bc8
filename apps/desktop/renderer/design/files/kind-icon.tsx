/*
 * Draws the icon for a file's chip kind, looked up in a table, except for PDF, which gets a
 * drawing of its own.
 */
import {
  AppWindow,
  Archive,
  AudioLines,
  Box,
  CodeXml,
  File,
  FileText,
  Image,
  type LucideIcon,
  type LucideProps,
  Presentation,
  SquarePlay,
  Table2,
  TextAlignStart,
} from "lucide-react";
import { mergeClassNames } from "../class-names.ts";
import type { ChipKind } from "./kinds.ts";

/**
 * The record type demands an entry for each kind but "pdf", so a new chip rule without an icon
 * fails the type check.
 */
const icons: Record<Exclude<ChipKind, "pdf">, LucideIcon> = {
  doc: FileText,
  sheet: Table2,
  slides: Presentation,
  web: AppWindow,
  code: CodeXml,
  text: TextAlignStart,
  model: Box,
  audio: AudioLines,
  video: SquarePlay,
  image: Image,
  archive: Archive,
  file: File,
};

interface FileKindIconProps {
  readonly kind: ChipKind;
  readonly className?: string;
}

export function FileKindIcon({ kind, className }: FileKindIconProps) {
  const Icon = kind === "pdf" ? PdfIcon : icons[kind];
  return (
    <Icon
      aria-hidden="true"
      strokeWidth={1.8}
      className={mergeClassNames("size-4.5 shrink-0", className)}
    />
  );
}

/**
 * The outline takes the caller's stroke width of 1.8, while the letters set their own 1.2 and stay
 * thinner.
 */
function PdfIcon(props: LucideProps) {
  return (
    <File {...props}>
      <path
        d="M7.5 18v-5h1a1.4 1.4 0 0 1 0 2.8h-1M11.4 13v5h.6a2 2 0 0 0 2-2v-1a2 2 0 0 0-2-2zM16.2 18v-5h1.6M16.2 15.4h1.2"
        strokeWidth={1.2}
      />
    </File>
  );
}
