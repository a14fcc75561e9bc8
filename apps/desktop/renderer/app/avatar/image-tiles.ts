// The pictures of an upload list. Each upload has a key: of several for one tile only
// the latest counts, in whatever order they end.

import { useEffect, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { isSvgFile } from "../../design/files/names.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { type PictureOwner, uploadTargetOf, useUploadFile } from "./upload-file.ts";

export interface ImageUploadItem {
  readonly id: string;
  /** An object URL of the picked file, then the uploaded address. Drawings have only that. */
  readonly preview: string;
  /**
   * Missing while a tile uploads and after a failure, so its presence means that the picture has
   * an address to save.
   */
  readonly url?: string | undefined;
  readonly status: "uploading" | "uploaded" | "error";
  readonly size?: number | undefined;
}

/**
 * The key stays inside the hook: `apply` takes it off before the owner sees the items. Preset
 * tiles have none.
 */
interface Tile extends ImageUploadItem {
  readonly uploadKey?: string;
}

interface ImageTilesOptions {
  readonly limit: number;
  readonly maxSizeMB: number;
  readonly defaultPreviews: readonly string[];
  readonly owner: PictureOwner;
  readonly onChange: (items: readonly ImageUploadItem[]) => void;
}

const isImage = (file: File) => file.type.startsWith("image/");

/**
 * The index keeps the ids apart when the same address is given twice.
 */
function presetTiles(urls: readonly string[]): readonly Tile[] {
  return urls.map((url, index) => ({
    id: `preset-${url}-${index}`,
    preview: url,
    url,
    status: "uploaded",
  }));
}

/**
 * An object URL keeps its file in memory until it is revoked. Uploaded addresses and the empty
 * preview of a drawing need no release.
 */
function release(tile: Tile | undefined): void {
  if (tile?.preview.startsWith("blob:")) URL.revokeObjectURL(tile.preview);
}

export function useImageTiles({
  limit,
  maxSizeMB,
  defaultPreviews,
  owner,
  onChange,
}: ImageTilesOptions) {
  const { t } = useI18n();
  const toast = useToast();
  const { upload: uploadFile } = useUploadFile(t("common.components.image_upload_failed"));
  const [tiles, setTiles] = useState(() => presetTiles(defaultPreviews));
  // Uploads end at any time, and must see the tiles that are there by then.
  const latest = useRef(tiles);
  const report = useLatest(onChange);
  // Changes to the tiles go through here. The ref is written at once, so a second change before
  // the next render, as when `add` replaces several tiles in a loop, builds on the first and
  // doesn't lose it.
  const apply = (next: readonly Tile[]) => {
    latest.current = next;
    setTiles(next);
    report(next.map(({ uploadKey: _, ...item }) => item));
  };

  // The cleanup reads the ref when it runs, so it frees the previews that exist on unmounting and
  // not those of the first render.
  useEffect(() => () => latest.current.forEach(release), []);

  // Joined into one text because callers may pass a new array with the same addresses on each
  // render.
  const given = defaultPreviews.join("\n");
  const seen = useRef(given);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only other pictures matter here
  useEffect(() => {
    if (seen.current === given) return;
    seen.current = given;
    // Tiles without an address are left out. When an upload ends with "/a", the owner passes
    // ["/a"] back; that equals this list, so the tile stays as it is, with its size. While the
    // upload runs, the owner passes an empty list, which matches too and leaves the upload alone.
    const own = latest.current.flatMap(({ url }) => (url ? [url] : []));
    // The owner gives back what it was told a moment ago.
    if (own.join("\n") === given) return;
    latest.current.forEach(release);
    apply(presetTiles(given ? given.split("\n") : []));
  }, [given]);

  const upload = async (id: string, uploadKey: string, file: File) => {
    const settle = (change: Partial<Tile>) => {
      const tile = latest.current.find((known) => known.id === id);
      // A replaced tile has a new key and a removed one isn't found. Either way the result came
      // too late and is dropped.
      if (tile?.uploadKey !== uploadKey) return;
      // The object URL is freed only when the uploaded address takes its place. After a failure
      // the tile goes on showing the picked picture.
      if (change.preview) release(tile);
      apply(latest.current.map((known) => (known === tile ? { ...tile, ...change } : known)));
    };
    const url = await uploadFile(file, uploadTargetOf(owner), owner.workspaceId);
    settle(url ? { preview: url, url, status: "uploaded" } : { status: "error" });
  };
  const tileOf = (id: string, file: File) => ({
    id,
    preview: isSvgFile({ url: "", name: file.name, mimeType: file.type })
      ? ""
      : URL.createObjectURL(file),
    status: "uploading" as const,
    size: file.size,
    uploadKey: crypto.randomUUID(),
  });
  // The tile keeps its id and so its place in the list, while the new key makes any upload still
  // running for it stale. The old preview is released first, as it can't be reached once the tile
  // is swapped.
  const replace = (id: string, file: File) => {
    const tile = tileOf(id, file);
    release(latest.current.find((known) => known.id === id));
    apply(latest.current.map((known) => (known.id === id ? tile : known)));
    void upload(id, tile.uploadKey, file);
  };
  // Gives the message for an unusable file, or undefined. A file of exactly the limit passes: with
  // 10 MB that is 10,485,760 bytes.
  const refusal = (file: File, notImage: string): string | undefined => {
    if (!isImage(file)) return notImage;
    return file.size > maxSizeMB * 1024 * 1024
      ? t("common.components.image_too_large", { name: file.name, mb: maxSizeMB })
      : undefined;
  };

  return {
    tiles,
    replaceWith(id: string, file: File) {
      const problem = refusal(file, t("common.components.image_only"));
      if (problem) toast.error(problem);
      else replace(id, file);
    },
    /** Adds while there is room; a full list swaps its last pictures. */
    add(files: readonly File[]) {
      const usable = files.filter((file) => {
        const problem = refusal(file, t("common.components.image_not_image", { name: file.name }));
        if (problem) toast.error(problem);
        return !problem;
      });
      const room = limit - latest.current.length;
      // Presets may outnumber the limit, and a negative end would make `slice` count from the back
      // and let files through.
      const accepted = usable.slice(0, Math.max(0, room));
      if (accepted.length === 0) {
        // Pairs the files with the tiles from the end. In a full list A, B, C the files X and Y
        // give A, Y, X, and files beyond the number of tiles are dropped. If no file was usable,
        // the loop does nothing.
        const last = latest.current.toReversed();
        for (const [index, file] of usable.entries()) {
          const tile = last[index];
          if (tile) replace(tile.id, file);
        }
        return;
      }
      if (room < files.length)
        toast.message(t("common.components.image_limit", { count: accepted.length }));
      // Name and date repeat when the same file is added twice, so a random part keeps the ids
      // apart.
      const added = accepted.map((file) => ({
        file,
        tile: tileOf(`${file.name}-${file.lastModified}-${Math.random()}`, file),
      }));
      // The tiles are listed before their uploads start, since a result whose tile isn't found is
      // dropped.
      apply([...latest.current, ...added.map(({ tile }) => tile)]);
      for (const { file, tile } of added) void upload(tile.id, tile.uploadKey, file);
    },
    remove(id: string) {
      // An upload in progress isn't stopped; its result is ignored later because the tile is gone.
      release(latest.current.find((known) => known.id === id));
      apply(latest.current.filter((known) => known.id !== id));
    },
  };
}
