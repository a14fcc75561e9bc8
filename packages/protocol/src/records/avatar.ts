/** What somebody chose as picture; null stands for the generated one. */
export type AvatarValue =
  | { readonly kind: "image"; readonly value: string; readonly color: null }
  | { readonly kind: "emoji" | "shape"; readonly value: string; readonly color: string | null };

export interface Pictured {
  readonly id: string;
  readonly name: string;
  readonly avatar: AvatarValue | null;
}
