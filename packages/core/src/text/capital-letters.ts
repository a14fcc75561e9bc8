// Capitals of letters that runs show so. The length may change, as "ß" becomes "SS".

/** There "i" keeps its dot, and "ı" is another letter. */
const dottedCapitals = /^(?:tr|az)\b/i;

export function capitalLetters(text: string, language: string | undefined): string {
  return language && dottedCapitals.test(language)
    ? text.toLocaleUpperCase("tr")
    : text.toUpperCase();
}
