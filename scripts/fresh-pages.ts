// Files of tests follow each other in one page. Each begins with it as it was at first.

localStorage.clear();
sessionStorage.clear();
document.body.replaceChildren();
for (const element of [document.documentElement, document.body])
  for (const name of element.getAttributeNames())
    if (name !== "lang") element.removeAttribute(name);
