import { placesIn } from "./prose/places.ts";

/** A text that was cut may end where its code begins. */
const begunCode = /\n(?:`{3,}|~{3,})[\w+#.-]*$/;

/** A text without the code that has lines of its own, or any. All else keeps its place. */
export function withCodeBlank(text: string, which: "lines" | "all" = "lines"): string {
  const parts: string[] = [];
  let done = 0;
  const whole = begunCode.test(text) ? `${text}\n.` : text;
  for (const { kind, start, end } of placesIn(whole, which === "all" ? /`|~{3}/ : /`{3}|~{3}/)) {
    if (kind !== "code" && (which === "lines" || kind !== "code among words")) continue;
    parts.push(text.slice(done, start));
    // In a quote, the line's end belongs to it.
    done = start + text.slice(start, end).trimEnd().length;
    parts.push(" ".repeat(done - start));
  }
  return parts.join("") + text.slice(done);
}
