// Equations as a tree, the same in documents and on slides. An absent script or
// limit counts as empty.

export type MathNode =
  | {
      readonly kind: "run";
      readonly text: string;
      readonly style?: "p" | "b" | "i" | "bi";
      readonly script?: string;
    }
  | {
      readonly kind: "fraction";
      readonly num: readonly MathNode[];
      readonly den: readonly MathNode[];
      readonly bar?: "bar" | "noBar" | "lin" | "skw";
    }
  | { readonly kind: "sup"; readonly base: readonly MathNode[]; readonly sup?: readonly MathNode[] }
  | { readonly kind: "sub"; readonly base: readonly MathNode[]; readonly sub?: readonly MathNode[] }
  | {
      readonly kind: "subSup";
      readonly base: readonly MathNode[];
      readonly sub?: readonly MathNode[];
      readonly sup?: readonly MathNode[];
    }
  | {
      readonly kind: "sPre";
      readonly base: readonly MathNode[];
      readonly sub?: readonly MathNode[];
      readonly sup?: readonly MathNode[];
    }
  | {
      readonly kind: "nary";
      readonly op: string;
      readonly sub?: readonly MathNode[];
      readonly sup?: readonly MathNode[];
      readonly body: readonly MathNode[];
      readonly limLoc?: "undOvr" | "subSup";
    }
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
  | {
      readonly kind: "limit";
      readonly base: readonly MathNode[];
      readonly lower?: readonly MathNode[];
      readonly upper?: readonly MathNode[];
    }
  | { readonly kind: "array"; readonly rows: MathNode[][][] }
  | {
      readonly kind: "groupChr" | "accent";
      readonly char: string;
      readonly base: readonly MathNode[];
      readonly pos?: "top" | "bot";
    }
  | { readonly kind: "bar"; readonly base: readonly MathNode[]; readonly pos?: "top" | "bot" }
  | { readonly kind: "box" | "borderBox"; readonly base: readonly MathNode[] }
  | { readonly kind: "func"; readonly name: readonly MathNode[]; readonly arg: readonly MathNode[] }
  | { readonly kind: "group"; readonly items: readonly MathNode[] }
  | { readonly kind: "phant"; readonly base: readonly MathNode[]; readonly show: boolean };
