// Equations as a tree, the same in documents and on slides. An absent script or
// limit counts as empty.

export type EnclosingLine =
  "top" | "bottom" | "left" | "right" | "rising" | "falling" | "level" | "upright";

export type MathNode =
  /** Signs that look the same; without any it stands for a part on the line before. `style` is upright, bold, italic or both; `script` is a kind of letters, such as "fraktur". */
  | {
      readonly kind: "run";
      readonly text: string;
      readonly style?: "p" | "b" | "i" | "bi";
      readonly script?: string;
      /** Where it isn't that of the whole equation. */
      readonly color?: string | undefined;
    }
  /** One thing over another. "lin" writes both in one line with a slash, "skw" beside a slanted line. */
  | {
      readonly kind: "fraction";
      readonly num: readonly MathNode[];
      readonly den: readonly MathNode[];
      readonly bar?: "bar" | "noBar" | "lin" | "skw";
    }
  | { readonly kind: "sup"; readonly base: readonly MathNode[]; readonly sup?: readonly MathNode[] }
  | { readonly kind: "sub"; readonly base: readonly MathNode[]; readonly sub?: readonly MathNode[] }
  | {
      /** With "sPre", both scripts stand before their base. */
      readonly kind: "subSup" | "sPre";
      readonly base: readonly MathNode[];
      readonly sub?: readonly MathNode[];
      readonly sup?: readonly MathNode[];
    }
  /** A sum, an integral or the like. `limLoc` puts the limits above and below the sign, or beside it. */
  | {
      readonly kind: "nary";
      readonly op: string;
      readonly sub?: readonly MathNode[];
      readonly sup?: readonly MathNode[];
      readonly body: readonly MathNode[];
      readonly limLoc?: "undOvr" | "subSup";
    }
  /** Things within brackets, with a sign between each two. */
  | {
      readonly kind: "delimiter";
      readonly begChar: string;
      readonly endChar: string;
      readonly sepChar?: string;
      readonly items: MathNode[][];
    }
  | {
      readonly kind: "radical";
      readonly index?: readonly MathNode[];
      readonly radicand: readonly MathNode[];
    }
  /** Something stands right below its base, or above it, as under "lim". */
  | {
      readonly kind: "limit";
      readonly base: readonly MathNode[];
      readonly lower?: readonly MathNode[];
      readonly upper?: readonly MathNode[];
    }
  /** Rows of cells. Where they are aligned, each second cell goes on where the one before it ends. */
  | {
      readonly kind: "array";
      readonly rows: MathNode[][][];
      readonly isAligned?: boolean;
      /** How the cells of each column stand; centred where nothing is said. */
      readonly columns?: readonly ("left" | "center" | "right")[];
    }
  /** A sign above or below its base: a brace over all of it, or a hat or an arrow. */
  | {
      readonly kind: "groupChr" | "accent";
      readonly char: string;
      readonly base: readonly MathNode[];
      readonly pos?: "top" | "bot";
    }
  | { readonly kind: "bar"; readonly base: readonly MathNode[]; readonly pos?: "top" | "bot" }
  | { readonly kind: "box"; readonly base: readonly MathNode[] }
  /** Lines around its base, or through it. Without a list it stands in a whole box. */
  | {
      readonly kind: "borderBox";
      readonly base: readonly MathNode[];
      readonly lines?: readonly EnclosingLine[] | undefined;
    }
  | { readonly kind: "func"; readonly name: readonly MathNode[]; readonly arg: readonly MathNode[] }
  | { readonly kind: "group"; readonly items: readonly MathNode[] }
  /** Takes the room of its base, and may leave it empty. */
  | { readonly kind: "phant"; readonly base: readonly MathNode[]; readonly show: boolean };
