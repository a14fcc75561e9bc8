/** How a file is previewed; "none" is left to other applications. */
export type ArtifactKind =
  "image" | "pdf" | "office" | "model3d" | "video" | "audio" | "text" | "none";

/** A file that the user opens, downloads or looks for. */
export interface AttachmentOpenRequest {
  readonly url: string;
  readonly name: string;
  /** Holds where neither name nor address tells. */
  readonly kind?: ArtifactKind | undefined;
  readonly sizeBytes?: number | undefined;
  readonly mimeType?: string | undefined;
  /** Where the file lies on the computer that it came from. */
  readonly localPath?: string | undefined;
  readonly computerId?: string | undefined;
}
