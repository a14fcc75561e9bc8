// A file that an agent wants to put on the computer: which, and where.

import { sizedImageUrl, toMediaUrl } from "../../data/media-url.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { FileKindIcon } from "../../design/files/kind-icon.tsx";
import { fileTypeInfo } from "../../design/files/kinds.ts";
import { formatFileSize } from "../../design/files/sizes.ts";
import type { NamespacedText } from "../../i18n/provider.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { isolateNames } from "../../i18n/right-to-left.ts";
import { Disclosure } from "../actions/disclosure.tsx";
import { shortenHomePath, splitDisplayPath } from "./path-text.ts";
import type { ToolInput } from "./tool-input.ts";
import { Warning } from "./warning.tsx";

interface SavedFile {
  /**
   * Falls back to the given name where the path names no file, so it is empty when both are.
   */
  readonly shownName: string;
  /** What the file was called, where it gets another name. */
  readonly sourceName: string;
  /**
   * Shortened for display, and empty when the path has no separator; the tile and the folder line
   * both rely on this reading.
   */
  readonly folder: string;
}

/** A path that ends in a separator names the folder, and the file keeps its name. */
export function savedFile({ path, name }: Pick<ToolInput, "path" | "name">): SavedFile {
  // Trimmed first, so that a blank after the last separator doesn't turn a folder into a file
  // name.
  const trimmed = path.trim();
  if (/[\\/]$/.test(trimmed)) {
    // The whole run of separators at the end goes: "/Users/ann/Downloads/" becomes
    // "/Users/ann/Downloads" and then "~/Downloads". A path of nothing but separators would end up
    // empty, hence the "/" after it.
    const folder = shortenHomePath(trimmed.replace(/(?<![\\/])[\\/]+$/, "")) || "/";
    return { shownName: name, sourceName: "", folder };
  }
  // For a bare "a.png" the split gives "." as its folder, which nobody wrote, so the folder is
  // kept only if the path has a separator. The source name is told only when both names exist and
  // differ: "/Users/ann/Desktop/a.png" with "b.png" shows "a.png" and mentions "b.png".
  const { fileName, dirPath } = splitDisplayPath(path);
  return {
    shownName: fileName || name,
    sourceName: fileName && name && fileName !== name ? name : "",
    folder: /[\\/]/.test(trimmed) ? dirPath : "",
  };
}

interface SavedFileProps {
  readonly input: ToolInput;
  readonly text: NamespacedText<"settings.computers.approval">;
}

/**
 * Shows the folder in its short form and keeps the path as given within reach, since "~/Downloads"
 * doesn't say whose home is meant.
 */
export function SaveFolderLine({ input, text }: SavedFileProps) {
  const { folder } = savedFile(input);
  if (!folder) return null;
  const line = text("save_to_dir", { dir: isolateNames(folder) });
  const path = input.path.trim();
  // The two are equal where shortening changed nothing, as for "/", and then there is nothing to
  // unfold.
  return path === folder ? (
    <p className="break-all text-muted-foreground">{line}</p>
  ) : (
    <Disclosure show={line} hide={isolateNames(path)}>
      {null}
    </Disclosure>
  );
}

/**
 * The warning about overwriting needs both the flag and isOpen, so it goes away once isOpen is
 * false, though the file's name and facts stay.
 */
export function SavedFileTile({
  input,
  text,
  isOpen,
}: SavedFileProps & { readonly isOpen: boolean }) {
  const { shownName, sourceName } = savedFile(input);
  const { fileUrl, mimeType, overwrites } = input;
  const { formatNumber } = useI18n();
  const size = formatFileSize(input.size, formatNumber);
  const { iconKind, tileClass, extLabel } = fileTypeInfo(shownName, fileUrl, mimeType);
  // Becomes false for a type that isn't an image, and the tile then draws the icon of the file's
  // kind; an empty media URL leads there too.
  const picture = mimeType.startsWith("image/") && toMediaUrl(sizedImageUrl(fileUrl, 128));
  // A picture shows what it is, so its extension label is left out. Empty facts are filtered
  // before joining, so that no dot stands alone.
  const facts = picture ? size : [extLabel, size].filter(Boolean).join(" · ");
  return (
    <>
      <div className="flex items-center gap-3 rounded-lg bg-muted/60 p-2.5">
        {picture ? (
          <img src={picture} alt={shownName} className="size-12 rounded-md object-cover" />
        ) : (
          <span
            className={mergeClassNames(
              "flex size-10 shrink-0 items-center justify-center rounded-md",
              tileClass,
            )}
          >
            <FileKindIcon kind={iconKind} />
          </span>
        )}
        <div className="min-w-0">
          <p className="break-words font-medium">{isolateNames(shownName)}</p>
          {facts && <p className="text-muted-foreground text-xs">{facts}</p>}
          {sourceName && (
            <p className="break-words text-muted-foreground text-xs">
              {text("save_source_file", { name: isolateNames(sourceName) })}
            </p>
          )}
        </div>
      </div>
      {overwrites && isOpen && (
        <Warning>
          {shownName
            ? text("overwrite_warning_named", { name: isolateNames(shownName) })
            : text("overwrite_warning")}
        </Warning>
      )}
    </>
  );
}
