/** Links of these kinds lead outside of a document in every program that shows them. */
export function isWebOrMail(address: string): boolean {
  return /^(?:https?|mailto):/i.test(address);
}
