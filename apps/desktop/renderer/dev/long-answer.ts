// An answer of 20 KB, as agents write them: paragraphs and code.

export const paragraph =
  "The launch needs a **plan**, a page and `some code`. Here's a [link](https://a.example) too.\n\n";
export const code = `\`\`\`ts
const tree = plant({ kind: "apple", height: 3 });
for (const leaf of tree.leaves) console.log(leaf.colour);
\`\`\`

`;
export const longAnswer = (paragraph.repeat(3) + code).repeat(60).slice(0, 20_000);
