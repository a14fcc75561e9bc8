import { extensionOf } from "./names.ts";

const images = new Set([
  "avif",
  "bmp",
  "gif",
  "heic",
  "heif",
  "ico",
  "jpeg",
  "jpg",
  "png",
  "tif",
  "tiff",
  "webp",
]);
const videos = new Set(["m4v", "mkv", "mov", "mp4", "ogv", "webm"]);

/** How a file is shown, by its name or else by what it says it is. */
export function fileKindOf(name: string, mimeType = ""): "image" | "video" | "file" {
  const extension = extensionOf(name);
  if (images.has(extension)) return "image";
  if (videos.has(extension)) return "video";
  if (extension || mimeType === "image/svg+xml") return "file";
  return mimeType.startsWith("image/") ? "image" : mimeType.startsWith("video/") ? "video" : "file";
}
