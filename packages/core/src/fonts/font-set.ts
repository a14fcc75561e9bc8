// The font set that decides what a text is drawn with. Workers have one of their
// own; Node has none, and everything that asks for one must do without.

/** The font set of the page, or of the worker, that this code runs in. */
export function defaultFontSet(): FontFaceSet | undefined {
  const realm = globalThis as { document?: Partial<Document>; fonts?: FontFaceSet };
  return realm.document?.fonts ?? realm.fonts;
}

/** The font set of the document that the context's canvas belongs to. */
export function contextFontSet(context: { readonly canvas?: unknown }): FontFaceSet | undefined {
  const canvas = context.canvas as { ownerDocument?: Partial<Document> | null } | undefined;
  return canvas?.ownerDocument?.fonts ?? defaultFontSet();
}

export function canCreateFontFaces(): boolean {
  return typeof globalThis.FontFace === "function";
}
