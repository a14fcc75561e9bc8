// Pictures, films and files that dialogs of the workbench show.

export interface MediaItem {
  readonly url: string;
  readonly name: string;
  readonly kind: "image" | "video";
  readonly sizeBytes?: number | undefined;
  readonly mimeType?: string | undefined;
}

export interface ForwardTarget {
  readonly url: string;
  readonly name: string;
  readonly mimeType?: string | undefined;
  readonly sizeBytes?: number | undefined;
}
