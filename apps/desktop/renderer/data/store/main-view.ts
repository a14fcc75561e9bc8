/** What the main area shows. */
export type MainView =
  | { readonly kind: "conversation" | "members" | "marketplace" | "scheduled" }
  | { readonly kind: "agent-detail"; readonly agentId: string }
  | { readonly kind: "agent-form"; readonly mode: "create" | "edit"; readonly agentId?: string }
  | { readonly kind: "person-detail"; readonly userId: string };

/**
 * Shown in the main window's viewer or not, `kind` tells a picture from a film.
 */
export interface MediaItem {
  readonly url: string;
  readonly name: string;
  readonly kind: "image" | "video";
  readonly sizeBytes?: number | undefined;
  readonly mimeType?: string | undefined;
}

/**
 * Has no `kind`, so it can stand for a file of another sort. A MediaItem fits here as well.
 */
export interface ForwardTarget {
  readonly url: string;
  readonly name: string;
  readonly mimeType?: string | undefined;
  readonly sizeBytes?: number | undefined;
}
