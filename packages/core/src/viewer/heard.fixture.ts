/** What is heard of a text layer: a line for each element that says what it is, or holds text. */
export function heard(element: Element, depth = 0): string[] {
  const { role, ariaLevel, ariaLabel } = element;
  const isText = element.matches("[data-run-index]");
  const own = [role, ariaLevel, isText ? element.textContent.trim() : ariaLabel];
  const line = own.filter(Boolean).join(" ");
  const inner = [...element.children].flatMap((child) => heard(child, depth + (line ? 1 : 0)));
  return line ? [`${"  ".repeat(depth)}${line}`, ...inner] : inner;
}
