// Hebrew and Arabic begin at the right. Which of them a text is in, its first letter tells.

import type { Root } from "hast";

const standAlone = new Set("p h1 h2 h3 h4 h5 h6 ul ol blockquote table".split(" "));

/** What lies inside goes the way of the whole: the marks of a list's items stand on one side. */
export const findDirections = () => (tree: Root) => {
  for (const child of tree.children)
    if (child.type === "element" && standAlone.has(child.tagName)) child.properties.dir = "auto";
};
